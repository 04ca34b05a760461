// The code of every cell for the march (dry, beside land, blocked), and the cells that reflect waves: forward
// where land lies beside them, backward where it lies ahead.
#include "base/files.h"
#include "wave/input/reading.h"
#include "wave/local_files.h"
#include "wave/pass/wave_pass.h"
#include "wave/wave_cells.h"
#include "wave/wave_messages.h"

namespace kor {

namespace {

// The cells of "block.dat" that lie on the computational grid. The file may change from spectrum to spectrum.
std::vector<wave_cell> read_blocked_cells() {
    std::vector<wave_cell> cells;
    wave.block_on = file_exists(local_files::blocked_cells);
    if (!wave.block_on) return cells;
    wave_say_lines({" *** block.dat FILE FOUND ***", "     Read block cell file", " "});
    text_stream in(local_files::blocked_cells);
    int count = 0;
    if (read_free(in, count) != read_status::ok)
        stop_at_line(in, "Could not read the number of blocked cells");
    for (int n = 0; n < count; ++n) {
        wave_cell cell;
        if (read_free(in, cell.i, cell.j) != read_status::ok)
            stop_at_line(in, "Could not read a blocked cell");
        if (cell.i >= 1 && cell.i <= wave.ni_c && cell.j >= 1 && cell.j <= wave.nj_c) cells.push_back(cell);
    }
    return cells;
}

int cell_code(int i, int j) {
    const auto is_land = [](int column, int row) { return wave.tot_depth(column, row) <= 0.0f; };
    if (is_land(i, j)) return cell_dry;
    const bool behind = i > 1 && is_land(i - 1, j);
    if (j == 1 || j == wave.nj_c) return behind ? cell_side_land_behind : cell_side;
    if (i == 1) return cell_wet;
    if (is_land(i, j + 1)) return behind ? cell_land_behind_above : cell_land_above;
    if (is_land(i, j - 1)) return behind ? cell_land_behind_below : cell_land_below;
    return behind ? cell_land_behind : cell_wet;
}

// The slant of the shore, from the neighbours that touch land too. A later rule goes before an earlier one.
float forward_angle(int i, int j) {
    const auto shore = [&](int di, int dj) { return wave.wet_mask(i + di, j + dj) >= cell_land_below; };
    float angle = 0.0f;
    if (shore(-1, -1) && !shore(1, -1)) angle = 45.0f;
    if (shore(-1, 1) && !shore(1, 1)) angle = -45.0f;
    if (shore(1, -1) && !shore(-1, -1)) angle = -45.0f;
    if (shore(1, 1) && !shore(-1, 1)) angle = 45.0f;
    if (shore(-1, 0) && shore(1, 1)) angle = 30.0f;
    if (shore(-1, 0) && shore(1, -1)) angle = -30.0f;
    if (shore(1, 0) && shore(-1, 1)) angle = -30.0f;
    if (shore(1, 0) && shore(-1, -1)) angle = 30.0f;
    return angle;
}

float backward_angle(int i, int j) {
    const int below = std::max(j - 1, 1), above = std::min(j + 1, wave.nj_c);
    const auto dry = [](int column, int row) { return wave.wet_mask(column, row) == cell_dry; };
    if (j == wave.nj_c) return dry(i - 1, below) ? 45.0f : dry(i, below) ? 30.0f : 0.0f;
    if (j == 1) return dry(i - 1, above) ? -45.0f : dry(i, above) ? -30.0f : 0.0f;
    if (dry(i, above) && !dry(i, below)) return dry(i + 1, below) ? 30.0f : 45.0f;
    if (dry(i, below) && !dry(i, above)) return dry(i + 1, above) ? -30.0f : -45.0f;
    if (dry(i + 1, above) != dry(i + 1, below)) return dry(i + 1, above) ? 30.0f : -30.0f;
    return 0.0f;
}

// A value above 1 in a field stands for the constant.
float coefficient(const array2<float>& field, float constant, int i, int j) {
    if (field.empty()) return constant;
    const wave_cell cell = wave.orientation().to_file({i, j});
    return field(cell.i, cell.j) > 1.0f ? constant : field(cell.i, cell.j);
}

void check_list(std::vector<wave_reflection>& list, int capacity, bool is_on, const std::string& total,
                const std::string& equals) {
    const int count = std::min(int(list.size()), capacity + 1);
    list.resize(std::size_t(std::min(count, capacity)));
    if (!is_on) return;
    wave_say(total + equals, count);
    if (count > capacity)
        diag_print_error(total + " >" + free_record(capacity), "Need to increase total reflection cells",
                         "allowed -- Stop run");
    wave_say(" ");
}

}  // namespace

void wave_classify_cells() {
    const std::vector<wave_cell> blocked = read_blocked_cells();
    auto& code = wave.wet_mask;
    for (const auto [i, j] : blocked)
        if (i != 1) wave.tot_depth(i, j) = 0.0f;
    for_each_wave_cell([&](int i, int j) { code(i, j) = cell_code(i, j); });
    for (const auto [i, j] : blocked) {
        code(i, j) = cell_blocked;
        if (code(i, j + 1) == cell_land_below) code(i, j + 1) = cell_side;
        if (code(i, j - 1) == cell_land_above) code(i, j - 1) = cell_side;
    }
}

// The last column of the open water before the first shallow shore.
int wave_march_start() {
    for (int j = 1; j <= wave.nj_c; ++j)
        if (wave.tot_depth(1, j) <= 1.0f) return 1;
    for (int i = 2; i <= wave.ni_c; ++i)
        for (int j = 2; j < wave.nj_c; ++j) {
            const int code = wave.wet_mask(i, j);
            if (code != cell_wet && code != cell_blocked && wave.tot_depth(i, j) < 5.0f) return i - 1;
        }
    return wave.ni_c;
}

void wave_list_reflections() {
    for_each_wave_cell([](int i, int j) {
        if (i == 1 || i == wave.ni_c) return;
        const int code = wave.wet_mask(i, j);
        if (code == cell_land_below || code == cell_land_above)
            wave.fwd_refl_cells.push_back(
                {{i, j}, coefficient(wave.fref_coef, wave.ark, i, j), forward_angle(i, j)});
        if (code != cell_dry && wave.wet_mask(i + 1, j) == cell_dry)
            wave.bwd_refl_cells.push_back(
                {{i, j}, coefficient(wave.bref_coef, wave.arkr, i, j), backward_angle(i, j)});
    });
    check_list(wave.fwd_refl_cells, 10000, wave.fwd_refl_on, "Total forward reflection cells", "  =");
    check_list(wave.bwd_refl_cells, 5000, wave.bwd_refl_on, "Total backward reflection cells", " =");
}

}  // namespace kor
