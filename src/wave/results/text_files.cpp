// Which text files a wave run writes, whether it begins or continues them, and their headers.
#include "wave/results/text_files.h"

#include "base/text.h"
#include "state/wave_state.h"
#include "wave/wave_messages.h"

namespace kor {

namespace {

using file = wave_text_files::file;

// Negative values of iwet.
constexpr int swell_and_sea = -1, total_alone = -2, total_swell_and_sea = -3;

void write_grid_header(text_output& out) { out.line(free_record(wave.ni, wave.nj, wave.dx)); }

void open_field_file(file& out, const std::string& name, bool continued = false) {
    out.emplace(name, continued ? text_output::at_end : text_output::anew);
    if (!continued) write_grid_header(*out);
}

void write_frequencies(text_output& out) {
    write_in_lines(out, {wave.freq_in.data(), std::size_t(wave.nf_in)}, 5,
                   [](float frequency) { return exponent(frequency, 15, 7); });
}

void open_nest_file(file& out, const std::string& name, bool continued = false) {
    out.emplace(name, continued ? text_output::at_end : text_output::anew);
    if (continued || wave.inest < 1) return;
    out->line(free_record(wave.nf_in, wave.nd_in, wave.inest, wave.wave_grid_angle));
    write_frequencies(*out);
}

}  // namespace

void wave_text_files::open_fields(const cycle_label& label) {
    if (wave.izelb > 0) return;
    if (wave.izelb == 0) open_field_file(waves, wave.wave_file);
    if (wave.ibk >= 1) open_field_file(breaking, wave.break_file);

    // A file that is there asks to be written.
    if (file_exists("total.wav")) wave.iwet = total_alone;
    if (file_exists("swell.wav")) wave.iwet = total_swell_and_sea;
    if (wave.iwet < 0 && wave.iwet != swell_and_sea)
        open_field_file(total, "total.wav", label.continues_series());
    if (wave.iwet < 0 && wave.iwet != total_alone) {
        open_field_file(swell, "swell.wav", label.continues_series());
        open_field_file(sea, "sea.wav", label.continues_series());
    }

    if (wave.kout < 0 || wave.irs < 1 || wave.izelb != 0) return;
    open_field_file(forcing, wave.rads_file);
    if (wave.irs < 2) return;
    const bool continued = wave.iwet == total_alone && !label.is_cycle(1);
    open_field_file(setup, wave.setup_file, continued);
    if (continued && !label.labelled) write_grid_header(*setup);
}

void wave_text_files::open_points(const cycle_label& label) {
    if (wave.kout != 0 && wave.izelb != 2) table.emplace(wave.selht_file);
    if (wave.kout >= 1 && wave.izelb != 2) {
        spectra.emplace(wave.obse_file);
        spectra->line(free_record(wave.nf_in, wave.nd_in));
        write_frequencies(*spectra);
    }
    if (wave.inest != 0) open_nest_file(nest, wave.nest_file);
    if (wave.inest < 1) return;
    if (wave.iview >= 1)
        open_nest_file(nest_second_pass, "wav.spc", label.continues_series() && file_exists("wav.spc"));
    if (label.is_cycle(1) || file_exists("nst.dat"))
        open_nest_file(nest_series, "nst.dat", !label.is_cycle(1));
}

void wave_text_files::flush() {
    for (file* out : {&waves, &breaking, &forcing, &total, &swell, &sea, &setup, &spectra, &table, &nest,
                      &nest_series, &nest_second_pass})
        if (*out) (*out)->flush();
}

}  // namespace kor
