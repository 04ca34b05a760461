// Small wave simulations for tests: their input files as text, and a folder in which they run.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "support/temp_folder.h"

namespace kor {

using cell_function = std::function<double(int i, int j)>;

// Rows of a field, top row first; with a second function, pairs of values.
std::string field_rows(int ni, int nj, const cell_function& value, const cell_function& second = {});

// Spectra of 35 directions on equally spaced frequencies.
struct test_sea {
    double height = 1.0, peak = 0.1;  // m, Hz; height 0: no energy
    double direction = 0.0;           // degrees
    double narrowness = 20.0;         // power of the cosine of the direction
    int frequencies = 5;
    double lowest = 0.08, step = 0.01;  // Hz

    std::string header(const std::string& more = "") const;  // more: the rest of a nested file's first line
    std::string record(const std::string& first_line) const;
};

// All numbers of a text, in their order.
std::vector<double> numbers_in(const std::string& text);

// A folder with case.sim, which names case.std, case.dep, case.eng and so on. It begins with one spectrum of
// test_sea over a level bed of 6 by 5 cells, 10 m deep, and is the working directory while it lives.
class wave_case {
  public:
    wave_case();
    ~wave_case();

    void write(const std::string& name, const std::string& text) const { folder.write(name, text); }
    std::string read(const std::string& name) const { return read_text_file(folder.file(name)); }
    void place_grid(const std::string& origin_and_angle, const std::string& sim_name = "case.sim") const;
    void depths(int ni, int nj, double width, const cell_function& depth) const;
    void options(const std::string& names_and_values) const;  // "iprp 0 irs 1", without diffraction

    // These run the wave model in this process and return its console lines, also when it stops with an
    // error.
    std::string run(const std::string& sim_name = "case.sim");
    std::string run_steered(int count);
    bool stopped = false;

    temp_folder folder;

  private:
    std::string call_wave_model(void (*calls)());

    std::filesystem::path outer_folder_;
    int outer_threads_;
};

}  // namespace kor
