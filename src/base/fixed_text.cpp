#include "base/fixed_text.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace kor {

namespace {

std::string in_width(std::string text, int width) {
    if (int(text.size()) > width) return std::string(std::size_t(width), '*');
    return std::string(std::size_t(width) - text.size(), ' ') + text;
}

template <class... Args>
std::string printed(const char* format, Args... args) {
    char buffer[400];
    const int n = std::snprintf(buffer, sizeof buffer, format, args...);
    return std::string(buffer, std::size_t(n));
}

std::string not_finite(double value, int width) {
    return in_width(std::isnan(value) ? "NaN"
                    : value < 0       ? "-Infinity"
                    : width < 8       ? "Inf"
                                      : "Infinity",
                    width);
}

// The exponent's letter gives way when it needs three digits.
std::string exponent_text(int power) {
    return std::abs(power) < 100 ? printed("E%+03d", power) : printed("%+04d", power);
}

}  // namespace

std::string fixed(double value, int width, int decimals) {
    if (!std::isfinite(value)) return not_finite(value, width);
    std::string text = printed("%.*f", decimals, value);
    if (int(text.size()) > width) {
        const std::size_t zero = text[0] == '-' ? 1 : 0;
        if (text.compare(zero, 2, "0.") == 0) text.erase(zero, 1);
    }
    return in_width(text, width);
}

std::string integer(long long value, int width, int digits) {
    return in_width(value < 0 ? printed("-%0*lld", digits, -value) : printed("%0*lld", digits, value), width);
}

std::string scientific(double value, int width, int decimals) {
    if (!std::isfinite(value)) return not_finite(value, width);
    const std::string text = printed("%.*e", decimals, value);
    const std::size_t e = text.find('e');
    return in_width(text.substr(0, e) + exponent_text(std::atoi(text.c_str() + e + 1)), width);
}

std::string exponent(double value, int width, int decimals) {
    if (!std::isfinite(value)) return not_finite(value, width);
    // The digits of d.ddd moved behind the point: 0.dddd with the exponent one higher.
    const std::string text = printed("%.*e", decimals > 0 ? decimals - 1 : 0, std::abs(value));
    const std::size_t e = text.find('e');
    std::string digits;
    for (char c : text.substr(0, e))
        if (c != '.') digits += c;
    const int power = value == 0.0 ? 0 : std::atoi(text.c_str() + e + 1) + 1;
    std::string result = (std::signbit(value) ? "-0." : "0.") + digits + exponent_text(power);
    if (int(result.size()) > width) result.erase(result.find('0'), 1);
    return in_width(result, width);
}

std::string left(std::string_view text, int width) {
    std::string field(text.substr(0, std::size_t(width)));
    field.resize(std::size_t(width), ' ');
    return field;
}

namespace {

template <class Number>
std::string shortest(Number value) {
    char buffer[64];
    return std::string(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
}

}  // namespace

std::string free_form(float value) { return shortest(value); }
std::string free_form(double value) { return shortest(value); }
std::string free_form(int value) { return shortest(value); }
std::string free_form(long long value) { return shortest(value); }

}  // namespace kor
