// Reads datasets written as text.
#include <algorithm>

#include "base/messages.h"
#include "base/text.h"
#include "io/ascii_datasets.h"
#include "io/free_values.h"

namespace kor {

namespace {

template <class T>
bool read_card(std::string_view line, T& value) {
    std::string card;
    return free_reader(line).read(card, value);
}

bool read_text_card(std::string_view line, std::size_t width, std::string& text) {
    if (!read_card(line, text)) return false;
    text = trimmed(text.substr(0, width));
    return true;
}

// Gathers the steps of a block, whose number shows only at its end.
class block_reader {
  public:
    block_reader(text_stream& in, int ncomp) : in_(in) { set_.ncomp = ncomp; }

    // False when a value is missing or wrong, or the file ends within the block.
    bool read() {
        std::string_view line;
        while (in_.next_line(line)) {
            const std::string card = first_word(line);
            if (card == "ENDDS") return true;
            if (!read_item(card, line)) return false;
        }
        return false;
    }

    const std::string& name() const { return set_.name; }

    ascii_dataset take() {
        set_.ntimes = int(times_.size());
        set_.times.alloc(set_.ntimes);
        std::copy(times_.begin(), times_.end(), set_.times.begin());
        if (set_.istat == 1) {
            set_.flags.alloc(set_.nd, set_.ntimes);
            std::copy(flags_.begin(), flags_.end(), set_.flags.begin());
        }
        set_.values.alloc(set_.nd, set_.ncomp, set_.ntimes);
        auto next = values_.begin();  // the components of a value stand side by side in the file
        for (int t = 1; t <= set_.ntimes; ++t)
            for (int j = 1; j <= set_.nd; ++j)
                for (int c = 1; c <= set_.ncomp; ++c) set_.values(j, c, t) = *next++;
        return std::move(set_);
    }

  private:
    bool read_item(const std::string& card, std::string_view line) {
        if (card == "OBJTYPE") return read_card(line, set_.objtype);
        if (card == "ND") return read_step_size(line);
        if (card == "NC") return read_card(line, set_.nc);
        if (card == "NAME") return read_text_card(line, 50, set_.name);
        if (card == "RT_JULIAN") return set_.rt_given = read_card(line, set_.rt_julian);
        if (card == "TIMEUNITS") return read_text_card(line, 10, set_.timeunits);
        if (card == "TS") return read_step(line);
        free_reader fields(line);
        return !has_surplus(fields);  // of the step before
    }

    // All steps have the same points.
    bool read_step_size(std::string_view line) {
        const int before = set_.nd;
        return read_card(line, set_.nd) && set_.nd >= 0 && (times_.empty() || set_.nd == before);
    }

    bool read_step(std::string_view line) {
        std::string card;
        float time = 0.0f;
        free_reader fields(line);
        if (!fields.read(card, set_.istat) || !read_value(fields, time) || set_.nd == 0) return false;
        times_.push_back(time);

        if (set_.istat == 1) {
            flags_.resize((times_.size() - 1) * set_.nd, 1);  // of steps without flags
            free_reader flags(in_);
            for (int j = 1, flag = 1; j <= set_.nd; ++j) {
                if (!flags.read(flag)) return false;
                flags_.push_back(flag);
            }
        }
        free_reader values(in_);
        return read_values(values, 1LL * set_.nd * set_.ncomp, values_);
    }

    text_stream& in_;
    ascii_dataset set_;
    std::vector<float> times_, values_;
    std::vector<int> flags_;
};

void read_block(text_stream& in, int ncomp, std::vector<ascii_dataset>& datasets, const char* problem) {
    block_reader block(in, ncomp);
    if (!block.read()) diag_print_error(problem, block.name(), "  " + in.place());
    datasets.push_back(block.take());
}

template <class ReadScalar, class ReadVector>
void scan(const std::string& file, ReadScalar read_scalar, ReadVector read_vector) {
    text_stream in(file);
    std::string_view line;
    while (in.next_line(line)) {
        const std::string card = first_word(line);
        if (card == "BEGSCL") read_scalar(in);
        if (card == "BEGVEC") read_vector(in);
    }
}

}  // namespace

void dset_ascii_read(const std::string& file, std::vector<ascii_dataset>& scalars,
                     std::vector<ascii_dataset>& vectors) {
    scan(
        file, [&](text_stream& in) { dset_ascii_read_scalar(in, scalars); },
        [&](text_stream& in) { dset_ascii_read_vector(in, vectors); });
}

std::vector<ascii_dataset> dset_ascii_read_all(const std::string& file) {
    std::vector<ascii_dataset> datasets;
    scan(
        file, [&](text_stream& in) { dset_ascii_read_block(in, 1, datasets); },
        [&](text_stream& in) { dset_ascii_read_block(in, 2, datasets); });
    return datasets;
}

void dset_ascii_read_scalar(text_stream& in, std::vector<ascii_dataset>& scalars) {
    read_block(in, 1, scalars, "Problem reading scalar dataset: ");
}

void dset_ascii_read_vector(text_stream& in, std::vector<ascii_dataset>& vectors) {
    read_block(in, 2, vectors, "Problem reading vector dataset: ");
}

void dset_ascii_read_block(text_stream& in, int ncomp, std::vector<ascii_dataset>& datasets) {
    read_block(in, ncomp, datasets, "Problem reading dataset: ");
}

}  // namespace kor
