#include "base/text_stream.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <limits>

#include "base/files.h"
#include "base/messages.h"
#include "base/run_files.h"
#include "base/text.h"

namespace kor {

text_stream::text_stream(std::string_view file_name) : name_(trimmed(file_name)) {
    note_input(file_name);
    const std::filesystem::path path = system_path(file_name);
    std::error_code error;
    const bool regular = std::filesystem::is_regular_file(path, error);
    const auto size = regular ? std::filesystem::file_size(path, error) : 0;
    std::ifstream in(path, std::ios::binary);
    if (!regular || error || !in) diag_print_error("Could not open file: ", name_);
    text_.resize(size);
    in.read(text_.data(), std::streamsize(size));
    text_.resize(std::size_t(in.gcount()));
    if (text_.starts_with(byte_order_mark)) text_.erase(0, byte_order_mark.size());
    find_lines();
}

text_stream text_stream::from_text(std::string text, std::string name) {
    text_stream in;
    in.text_ = std::move(text);
    in.name_ = std::move(name);
    in.find_lines();
    return in;
}

void text_stream::find_lines() {
    starts_.assign(1, 0);
    for (std::size_t at = 0; at < text_.size();) {
        const void* end = std::memchr(text_.data() + at, '\n', text_.size() - at);
        at = end ? std::size_t(static_cast<const char*>(end) - text_.data()) + 1 : text_.size();
        starts_.push_back(at);
    }
}

std::string_view text_stream::line(int number) const {
    std::string_view line(text_.data() + starts_[number - 1], starts_[number] - starts_[number - 1]);
    while (!line.empty() && (line.back() == '\n' || line.back() == '\r')) line.remove_suffix(1);
    return line;
}

bool text_stream::next_line(std::string_view& line_text) {
    if (at_end()) return false;
    line_text = line(++next_);
    return true;
}

void text_stream::step_back() { next_ = std::max(next_ - 1, 0); }

std::string text_stream::place() const { return name_ + ", line " + std::to_string(next_); }

namespace {

bool is_blank(char c) { return c == ' ' || c == '\t' || c == '\r'; }
bool ends_field(char c) { return is_blank(c) || c == ',' || c == '/'; }

void skip_blanks(std::string_view& line) {
    while (!line.empty() && is_blank(line.front())) line.remove_prefix(1);
}

// A number may have a leading plus sign, and an exponent with D or without a letter.
template <class Number>
bool convert(std::string_view text, Number& value) {
    if (!text.empty() && text.front() == '+') text.remove_prefix(1);
    Number result{};
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), result);
    // "nan" and "inf" are no numbers here.
    if (error == std::errc{} && end == text.data() + text.size() && std::isfinite(double(result))) {
        value = result;
        return true;
    }
    if constexpr (std::is_floating_point_v<Number>) {
        char buffer[64];
        int n = 0;
        for (char c : text) {
            if (n > 60) return false;
            const bool sign = c == '+' || c == '-';
            if (sign && n > 0 &&
                (std::isdigit(static_cast<unsigned char>(buffer[n - 1])) || buffer[n - 1] == '.'))
                buffer[n++] = 'e';
            buffer[n++] = c == 'd' || c == 'D' ? 'e' : c;
        }
        buffer[n] = '\0';
        // strtod also takes hexadecimal numbers and words.
        if (n == 0 || std::strspn(buffer, "0123456789.eE+-") != std::size_t(n)) return false;
        char* stop = nullptr;
        const double wide = std::strtod(buffer, &stop);
        if (stop != buffer + n || std::abs(wide) > std::numeric_limits<Number>::max()) return false;
        value = Number(wide);
        return true;
    }
    return false;
}

}  // namespace

// The next field's text. Empty fields count as "unchanged"; "none" ends the reading.
free_reader::field free_reader::next_field(std::string_view& text, bool& quoted) {
    if (status_ != read_status::ok || slash_) return field::none;
    if (repeats_ > 0) {
        --repeats_;
        text = repeated_;
        quoted = repeated_quoted_;
        return repeated_.data() ? field::value : field::unchanged;
    }
    skip_blanks(line_);
    if (after_value_ && !line_.empty() && line_.front() == ',') {
        line_.remove_prefix(1);
        skip_blanks(line_);
    }
    after_value_ = false;
    while (line_.empty()) {
        if (!in_ || !in_->next_line(line_)) {
            status_ = read_status::end_of_data;
            return field::none;
        }
        skip_blanks(line_);
    }
    if (line_.front() == '/') {
        slash_ = true;
        return field::none;
    }
    if (line_.front() == ',') {
        line_.remove_prefix(1);
        return field::unchanged;
    }
    after_value_ = true;

    // A repeat count: digits and an asterisk before the field. Readers store what they get, so that a count
    // without limit would fill the memory.
    constexpr int most_repeats = 10'000'000;
    std::size_t digits = 0;
    while (digits < line_.size() && line_[digits] >= '0' && line_[digits] <= '9') ++digits;
    int count = 1;
    if (digits > 0 && digits < line_.size() && line_[digits] == '*' &&
        std::from_chars(line_.data(), line_.data() + digits, count).ec == std::errc{} && count > 0 &&
        count <= most_repeats)
        line_.remove_prefix(digits + 1);
    else
        count = 1, digits = 0;

    if (digits > 0 && (line_.empty() || ends_field(line_.front()))) {
        repeated_ = {};
        repeats_ = count - 1;
        return field::unchanged;
    }
    quoted = line_.front() == '\'' || line_.front() == '"';
    if (quoted) {
        const char mark = line_.front();
        unquoted_.clear();
        std::size_t at = 1;
        for (; at < line_.size(); ++at) {
            if (line_[at] == mark) {
                if (at + 1 >= line_.size() || line_[at + 1] != mark) break;
                ++at;  // a doubled mark stands for one
            }
            unquoted_ += line_[at];
        }
        line_.remove_prefix(std::min(at + 1, line_.size()));
        text = unquoted_;
    } else {
        std::size_t length = 0;
        while (length < line_.size() && !ends_field(line_[length])) ++length;
        text = line_.substr(0, length);
        line_.remove_prefix(length);
    }
    repeated_ = text;
    repeated_quoted_ = quoted;
    repeats_ = count - 1;
    return field::value;
}

bool free_reader::read(std::string& value) {
    std::string_view text;
    bool quoted = false;
    const field found = next_field(text, quoted);
    if (found == field::value) {
        value = text;
        cut_ |= !quoted && !line_.empty() && line_.front() == '/';
    }
    return found != field::none;
}

template <class Number>
bool free_reader::read_number(Number& value) {
    std::string_view text;
    bool quoted = false;
    const field found = next_field(text, quoted);
    if (found == field::value && (quoted || !convert(text, value))) {
        status_ = read_status::bad_value;
        return false;
    }
    const std::string_view behind = line_.substr(0, 2);
    cut_ |= found == field::value && behind.starts_with('/') && behind.find_first_of(".0123456789") == 1;
    return found != field::none;
}

bool free_reader::read(int& value) { return read_number(value); }
bool free_reader::read(long long& value) { return read_number(value); }
bool free_reader::read(float& value) { return read_number(value); }
bool free_reader::read(double& value) { return read_number(value); }

std::string first_word(std::string_view line) {
    std::string word;
    free_reader(line).read(word);
    return trimmed(std::string_view(word).substr(0, card_name_width));
}

}  // namespace kor
