// The units that the system knows: one table holds the words, the size and the kind of each. The
// conversion factors follow from the sizes, which are written by their definitions where they have one.

#include "geo/units.h"

#include "base/messages.h"

namespace kor {
namespace {

constexpr double pi = 3.141592653589793;
constexpr double inch = 0.0254;                      // m
constexpr double foot = 0.3048;                      // m
constexpr double yard = 0.9144;                      // m
constexpr double pound = 0.45359237;                 // kg
constexpr double ounce = pound / 16;                 // kg
constexpr double long_ton = 2240 * pound;            // kg
constexpr double gallon = 231 * inch * inch * inch;  // m3
constexpr double cubic_foot = foot * foot * foot;    // m3

enum unit_kind {
    no_unit,
    angle,
    duration,
    length,
    velocity,
    temperature,
    mass,
    density,
    pressure,
    concentration,
    flow_rate,
    viscosity
};

struct unit_def {
    int kind;
    int index;
    double size;              // in the kind's reference unit
    std::string_view words;   // in lower case, parted by '|'
    double zero_shift = 0.0;  // temperatures: added to a value it gives the absolute temperature
};

// The degree sign on cards is the single byte 0xBA (octal 272).
constexpr unit_def units[] = {
    {angle, 1, 1.0, "rad|radian|radians"},
    {angle, 2, pi / 180, "deg|\272|degree|degrees"},

    {duration, 1, 1.0, "s|sec|second|seconds"},
    {duration, 2, 60.0, "min|minute|minutes"},
    {duration, 3, 3600.0, "h|hr|hrs|hour|hours"},
    {duration, 4, 86400.0, "d|dy|day|days"},
    {duration, 5, 604800.0, "w|wk|week|weeks"},
    {duration, 6, 365 * 86400.0, "y|yr|yrs|year|years"},

    {length, 1, 1e-6, "um|micron|microns"},
    {length, 2, 1e-3, "mm|millimeter|millimeters"},
    {length, 3, 1e-2, "cm|centimeter|centimeters"},
    {length, 4, 1.0, "m|meter|meters"},
    {length, 5, 1000.0, "km|kilometer|kilometers"},
    {length, 6, inch, "in|inch|inches"},
    {length, 7, foot, "ft|feet|foot"},
    {length, 8, yard, "yd|yds|yard|yards"},

    {velocity, 1, 1e-3, "mmps|mm/s|mm/sec|millimeter/second|millimeters/second"},
    {velocity, 2, 1e-2, "cmps|cm/s|cm/sec|centimeter/second|centimeters/second"},
    {velocity, 3, 1.0, "mps|m/s|m/sec|meter/second|meters/second"},
    {velocity, 4, 1 / 3.6, "kph|km/hr|km/h|kilometer/hour|kilometers/hour"},
    {velocity, 5, foot, "fps|ftps|ft/s|ft/sec|feet/sec|feet/second|foot/second"},
    {velocity, 6, 1852.0 / 3600, "knot|knots"},
    {velocity, 7, 0.44704, "mph|mile/hr|mi/hr|miles/hour|mile/hour"},
    {velocity, 8, 1.0 / 60, "m/min|meter/minute|meters/minute"},
    {velocity, 9, 1.0 / 3600, "m/hr|m/hrs|meter/hour|meters/hour|meters/hours"},
    {velocity, 10, foot / 60, "ft/min|fpm|feet/min|foot/min"},
    {velocity, 11, foot / 3600, "ft/hr|ft/hour|feet/hr|feet/hour"},

    {temperature, 1, 1.0, "\272c|c|celsius|celcius|cel|centigrade|cen", 273.15},
    {temperature, 2, 5.0 / 9, "\272f|f|fahrenheit|fah", 459.67},
    {temperature, 3, 1.0, "\272k|k|kelvin|kel"},
    {temperature, 4, 5.0 / 9, "\272r|r|rankine|ran"},

    {mass, 1, 1e-6, "mg|milligram"},
    {mass, 2, 1e-5, "cg|centigram"},
    {mass, 3, 1e-3, "g|gram"},
    {mass, 4, 1.0, "kg|kilogram"},
    {mass, 5, ounce, "oz|ounce|once"},
    {mass, 6, pound, "lb|pound"},
    {mass, 7, long_ton, "ton"},

    {density, 1, 1000.0, "g/cm^3|gram/cm^3|gram/centimeter^3"},
    {density, 2, 1e-3, "g/m^3|gram/meter^3"},
    {density, 3, 1.0, "kg/m^3|kilogram/meter^3"},
    {density, 4, ounce / gallon, "oz/gal"},
    {density, 5, ounce / (inch * inch * inch), "oz/in^3"},
    {density, 6, pound / (inch * inch * inch), "lb/in^3"},
    {density, 7, pound / cubic_foot, "lb/ft^3"},
    {density, 8, pound / (yard * yard * yard), "lb/yd^3"},
    {density, 9, long_ton / (yard * yard * yard), "ton/yd^3"},

    {pressure, 1, 1.0, "pa|pascal|pascals"},
    {pressure, 2, 100.0, "hpa|heptopascal|heptopascals"},
    {pressure, 3, 1000.0, "kpa|kilopascal|kilopascals"},
    {pressure, 4, 98066.5, "kg/cm^2"},
    {pressure, 5, 9.80665, "kg/m^2"},
    {pressure, 6, 100.0, "mb|millibar|milibar"},
    {pressure, 7, 1e5, "b|bar"},
    {pressure, 8, 133.322, "mmhg"},
    {pressure, 9, 3386.39, "inhg"},
    {pressure, 10, 47.8803, "psf|lb/ft^2|lb/foot^2"},
    {pressure, 11, 6894.76, "psi|lb/in^2|lb/inch^2"},

    {concentration, 1, 1e-3, "ppt|g/kg"},
    {concentration, 2, 1e-6, "ppm|mg/kg"},
    {concentration, 3, 1.0, "kg/kg|g/g"},
    {concentration, 4, 1e-2, "%"},

    {flow_rate, 1, 1.0, "cms|m^3/s|cu m/s|m^3/sec|meter^3/second|meter^3/seconds"},
    {flow_rate, 2, 1.0 / 60, "cmm|m^3/min|cu m/min|m^3/minute|meter^3/minute|meter^3/minutes"},
    {flow_rate, 3, 1.0 / 3600, "cmh|m^3/hr|cu m/hr|m^3/hour|meter^3/hour|meter^3/hours"},
    {flow_rate, 4, cubic_foot, "cfs|ft^3/s|cu ft/s|ft^3/sec|feet^3/second|feet^3/seconds"},
    {flow_rate, 5, cubic_foot / 60, "cfm|ft^3/min|cu ft/min|ft^3/minute|feet^3/minute|feet^3/minutes"},
    {flow_rate, 6, cubic_foot / 3600, "cfh|ft^3/hr|cu ft/hr|ft^3/hour|feet^3/hour|feet^3/hours"},

    {viscosity, 1, 1.0, "m^2/s|m^2/sec"},
    {viscosity, 2, 1e-4, "cm^2/s|cm^2/sec"},
    {viscosity, 3, cubic_foot / foot, "ft^2/s|ft^2/sec"},
};

char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

bool same_word(std::string_view word, std::string_view lower_word) {
    if (word.size() != lower_word.size()) return false;
    for (std::size_t i = 0; i < word.size(); ++i)
        if (lower(word[i]) != lower_word[i]) return false;
    return true;
}

bool is_one_of(std::string_view word, std::string_view words) {
    while (true) {
        const std::size_t end = words.find('|');
        if (same_word(word, words.substr(0, end))) return true;
        if (end == std::string_view::npos) return false;
        words.remove_prefix(end + 1);
    }
}

// The unit's row, or null for "no unit" and unknown words.
const unit_def* find_unit(std::string_view word, bool& known) {
    word = word.substr(0, word.find_last_not_of(' ') + 1);
    known = true;
    if (word.empty() || is_one_of(word, "!|#|-")) return nullptr;
    for (const unit_def& unit : units)
        if (is_one_of(word, unit.words)) return &unit;
    known = false;
    return nullptr;
}

}  // namespace

unit_code unitconv_parse(std::string_view word) {
    unit_code code;
    if (const unit_def* unit = find_unit(word, code.known)) {
        code.kind = unit->kind;
        code.index = unit->index;
    }
    return code;
}

float unitconv_factor(const std::string& from, const std::string& to, float* offset) {
    bool known;
    const unit_def* a = find_unit(from, known);
    if (!known) diag_print_error("Unit conversion error", "    Unknown \"from\" unit type: " + from);
    const unit_def* b = find_unit(to, known);
    if (!known) diag_print_error("Unit conversion error", "    Unknown \"to\" unit type: " + to);
    if ((a ? a->kind : no_unit) != (b ? b->kind : no_unit))
        diag_print_error("Unit conversion error", "   \"To\" and \"from\" units do not match",
                         "    \"To\" Units: " + to, "    \"From\" Units: " + from);
    if (offset) *offset = a ? static_cast<float>(a->zero_shift * a->size / b->size - b->zero_shift) : 0.0f;
    return a ? static_cast<float>(a->size / b->size) : 1.0f;
}

void unitconv_scal(const std::string& from, const std::string& to, float& value) {
    unitconv_vec(from, to, 1, &value);
}

void unitconv_vec(const std::string& from, const std::string& to, int n, float* values) {
    float offset;
    const float factor = unitconv_factor(from, to, &offset);
#pragma omp parallel for schedule(static) if (n > 5000)
    for (int i = 0; i < n; ++i) values[i] = values[i] * factor + offset;
}

}  // namespace kor
