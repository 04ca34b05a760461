// A text input held whole in memory, and the one reader for its free-form fields.
//
// Free form: fields are separated by blanks or commas; two commas with nothing between them leave a value as
// it was; after a slash nothing more is read; between '...' or "..." none of these characters has such a
// meaning; "3*1.5" stands for three fields. A reading that needs more fields than a line holds goes on
// with the next lines.
#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <vector>

namespace kor {

class text_stream {
  public:
    text_stream() = default;
    // Reads the whole file; a file that cannot be read is a fatal error.
    explicit text_stream(std::string_view file_name);
    static text_stream from_text(std::string text, std::string name = "");

    // The next line, without its end characters; false at the end.
    bool next_line(std::string_view& line);
    void step_back();  // the last line is delivered again
    void rewind() { next_ = 0; }
    bool at_end() const { return next_ >= line_count(); }

    const std::string& name() const { return name_; }
    int line_number() const { return next_; }  // of the last delivered line, from 1; 0 before the first
    int line_count() const { return int(starts_.size()) - 1; }
    std::string_view line(int number) const;  // any line, from 1
    std::string place() const;                // "FILE, line N", for messages

  private:
    void find_lines();

    std::string name_, text_;
    std::vector<std::size_t> starts_ = {0};
    int next_ = 0;  // lines delivered so far
};

enum class read_status { ok = 0, end_of_data = -1, bad_value = 1 };

// Takes fields one by one. Once a reading has failed or ended, all further values stay as they are.
class free_reader {
  public:
    explicit free_reader(text_stream& in) : in_(&in) {}  // from the next line on, over as many as needed
    explicit free_reader(std::string_view line) : line_(line) {}  // from one line alone

    bool read(std::string& value);
    bool read(int& value);
    bool read(long long& value);
    bool read(float& value);
    bool read(double& value);
    template <class First, class Second, class... More>
    bool read(First& first, Second& second, More&... more) {
        return read(first) && read(second, more...);
    }
    template <class Container>
    requires requires(Container& c) {
        c.begin(), c.end();
    } &&(!std::same_as<Container, std::string>)bool read(Container& values) {
        for (auto& value : values)
            if (!read(value)) return false;
        return true;
    }

    // A slash that ends the reading is no failure here: read() returns false and the status stays ok.
    read_status status() const { return status_; }
    // Whether a slash has cut a value short: a path without quotation marks, or a fraction such as 1/40.
    bool cut_by_slash() const { return cut_; }
    // What stands on the line behind the fields that have been read; nothing after a slash.
    std::string_view rest_of_line() const { return slash_ ? std::string_view() : line_; }

  private:
    enum class field { value, unchanged, none };
    field next_field(std::string_view& text, bool& quoted);
    template <class Number>
    bool read_number(Number& value);

    text_stream* in_ = nullptr;
    std::string_view line_;
    std::string unquoted_;  // a quoted field with doubled quotation marks
    std::string_view repeated_;
    int repeats_ = 0;
    bool repeated_quoted_ = false;
    bool slash_ = false, cut_ = false;
    bool after_value_ = false;  // a comma now only ends the field before it
    read_status status_ = read_status::ok;
};

template <class... Values>
read_status read_free(text_stream& in, Values&... values) {
    free_reader reader(in);
    reader.read(values...);
    return reader.status();
}
template <class... Values>
read_status read_free(std::string_view line, Values&... values) {
    free_reader reader(line);
    reader.read(values...);
    return reader.status();
}

// The first word of a line as a card name: at most 37 characters; empty when the line gives none.
std::string first_word(std::string_view line);

}  // namespace kor
