// The records of the text files that hold fields over the grid. Whatever corner the waves were marched from,
// a block lists the file's grid, top row first.
#include "wave/results/text_files.h"
#include "wave/wave_messages.h"
#include "wave/wave_stamp.h"

namespace kor {

namespace {

constexpr std::size_t values_per_line = 16;

auto in_columns(int width, int decimals) {
    return [=](float value) {
        return decimals > 0 ? fixed(value, width, decimals) : fixed(value, width - 1, 0) + ".";
    };
}

// Hands over the computational cells of each row of the file's grid.
template <class Write>
void for_each_file_row(Write write) {
    const wave_orientation turn = wave.orientation();
    std::vector<wave_cell> cells(std::size_t(wave.ni));
    for (int j = wave.nj; j >= 1; --j) {
        for (int i = 1; i <= wave.ni; ++i) cells[i - 1] = turn.to_comp({i, j});
        write(cells);
    }
}

// The field is an array or a function of (i, j).
template <class Field, class Format>
void write_block(text_output& out, const Field& field, Format format,
                 std::size_t per_line = values_per_line) {
    std::vector<float> row;
    for_each_file_row([&](const std::vector<wave_cell>& cells) {
        row.clear();
        for (const auto [i, j] : cells) row.push_back(float(field(i, j)));
        write_in_lines(out, row, per_line, format);
    });
}

// The files that a series of runs continues number their records by its cycle.
std::string series_stamp(const std::string& otherwise) {
    return wave.is_in_series() && stamp_has_short_time() ? free_record(wave.iidate) : otherwise;
}

void write_waves(wave_text_files::file& out, const std::string& stamp, const array2<float>& height,
                 const array2<float>& period, const array2<float>& direction) {
    if (!out) return;
    out->line(stamp);
    write_block(*out, height, in_columns(7, 3));
    write_block(*out, period, in_columns(5, 1));
    write_block(*out, direction, in_columns(6, 1));
}

std::size_t block_lines() { return std::size_t(wave.nj) * lines_for(wave.ni, values_per_line); }

}  // namespace

std::size_t wave_record_lines() { return 1 + 3 * block_lines(); }
std::size_t breaking_record_lines() {
    return 1 + (wave.ibk == breaking_marks ? block_lines() : std::size_t(wave.nj));
}
std::size_t forcing_record_lines() { return 1 + std::size_t(wave.nj); }

void write_dissipation_and_forcing(wave_text_files& files) {
    if (files.breaking && wave.writes_dissipation()) {
        files.breaking->line(wave_stamp_text());
        write_block(
            *files.breaking, wave.brk_diss, [](float value) { return free_record(value); },
            std::size_t(wave.ni));
    }
    if (!files.forcing) return;
    files.forcing->line(wave_stamp_text());
    for_each_file_row([&](const std::vector<wave_cell>& cells) {
        std::string line;
        for (const auto [i, j] : cells) {
            const wave_vector force =
                wave.orientation().vec_to_file({wave.rs_gradx(i, j), wave.rs_grady(i, j)});
            line += free_record(force.x + 0.0f, force.y + 0.0f);  // no negative zeros
        }
        files.forcing->numbers(line);
    });
}

void write_setup_stamp(wave_text_files& files) {
    if (files.setup) files.setup->line(series_stamp(wave_date_text(10)));
}

// Columns and rows run backwards, which is the order of the second pass's grid.
void write_setup_exchange() {
    text_output out(setup_exchange_name);
    out.line(free_record(wave.first.stamp));
    const auto write = [&](const auto& field, int width, int decimals) {
        std::vector<float> column(std::size_t(wave.nj_c));
        for (int i = wave.ni_c; i >= 1; --i) {
            for (int j = wave.nj_c; j >= 1; --j) column[wave.nj_c - j] = float(field(i, j));
            write_in_lines(out, column, values_per_line, in_columns(width, decimals));
        }
    };
    write(wave.first.wv_setup, 7, 3);
    write(wave.first.setup_level, 9, 4);
    write(wave.first.brk_flag, 6, 0);
    out.close();
}

void write_wave_fields(wave_text_files& files) {
    if (files.breaking && wave.ibk == breaking_marks) {
        files.breaking->line(wave_stamp_text());
        write_block(*files.breaking, wave.brk_flag, [](float flag) { return integer(int(flag), 5); });
    }
    write_waves(files.waves, wave_stamp_text(), wave.wv_height, wave.wv_period, wave.wv_dir);
    const std::string stamp = series_stamp(wave_stamp_text(1));
    write_waves(files.total, stamp, wave.wv_height, wave.wv_period, wave.wv_dir);
    write_waves(files.swell, stamp, wave.swell_height, wave.swell_period, wave.swell_dir);
    write_waves(files.sea, stamp, wave.sea_height, wave.sea_period, wave.sea_dir);

    if (!files.setup) return;
    const auto setup_direction = [](int i, int j) {
        return wave.wv_dir(i, j) - (wave.wv_setup(i, j) >= 0.0f ? 0.0f : 180.0f);
    };
    write_block(*files.setup, wave.wv_setup, in_columns(7, 3));
    write_block(*files.setup, wave.setup_level, in_columns(9, 4));
    write_block(*files.setup, setup_direction, in_columns(6, 0));
}

}  // namespace kor
