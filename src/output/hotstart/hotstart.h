// The parts of a hot start, as they call one another.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "base/array.h"
#include "base/files.h"
#include "datafile/files.h"

namespace kor {

// On a mesh, datasets hold values at the nodes, which round off those of the cells. So a saved state has the
// cells' own values too, each dataset's as an array in this group, one component after the other, in the
// order of the elements.
inline constexpr const char* own_values_group = "Cells";
// The diameters of several size classes, mm
inline constexpr const char *classes_group = "Size_Classes", *diameters_name = "Diameter";
// The bed of the run's grid file, m below the reference level, beside a saved bed that may differ from it;
// the active cells in the order of that file
inline constexpr const char *grid_group = "Grid", *grid_depths_name = "Depth";

// What cells get back from the nodes.
cell_array<float> rounded_by_nodes(const cell_array<float>& values);

// The last step of each dataset in the initial-condition file. It is read from a copy, since another run may
// replace the file at any time. A damaged dataset, or one of another grid, stops the run.
class saved_state {
  public:
    saved_state();

    // False when there is no such dataset. Dummy cells keep their values, and so do cells without data (-999)
    // unless that is a value too, or an error.
    enum gaps { gaps_keep, gaps_count, no_gaps };
    bool read(const std::string& name, cell_array<float>& values, gaps rule = gaps_keep);
    bool read(const std::string& name, cell_array<float>& x, cell_array<float>& y);
    // A share of another dataset, which has been read from that path
    bool read_share(const std::string& name, const std::string& whole, cell_array<float>& values);

    bool has(const std::string& dataset) const;
    // An array beside the datasets; empty when there is none.
    array1<float> array_of(const std::string& group, const std::string& name) const;
    // What the cells of a mesh themselves had, by component, whatever has become of the nodes' dataset since;
    // empty when the file doesn't tell.
    std::vector<cell_array<float>> own_values(const std::string& name, std::size_t components) const;

    // Of the dataset read last
    const std::string& path() const { return path_; }
    double time() const { return time_; }            // h
    double start_day() const { return start_day_; }  // Julian, from which that time counts; 0 if not given
    int steps() const { return steps_; }
    bool is_rounded(int i) const { return rounded_(i); }  // cell i, by the way over the nodes of a mesh

    [[noreturn]] void refuse(const std::string& reason) const;

  private:
    bool find(const std::string& name);
    void find_own_values(const std::string& name, std::initializer_list<cell_array<float>*> components);
    void take(const cell_array<float>& stored, cell_array<float>& values, gaps rule) const;

    temporary_file copy_;
    zl_file file_;
    std::string path_;
    double time_ = -999.0, start_day_ = 0.0;
    int steps_ = 0;
    cell_array<bool> rounded_;
};

void hotstart_read();                            // from a data file
void hotstart_read_bed(saved_state& file);       // with or without sediment transport
void hotstart_read_sediment(saved_state& file);  // its composition and concentrations
void ic_read_ascii();                            // from a text file

// A data file to which a hot start adds its results is no input if it holds those of an earlier run, or the
// initial condition.
void note_if_continued(const std::string& name);
// Stops the run when a solution file that it would go on with is damaged or belongs to another grid.
void check_solution_files();
// The last time in the solution files: that of the water level, or of what they have first without it.
struct earlier_results {
    std::string file;
    double last_time = -1.0;  // h; -1: there are none
};
earlier_results find_earlier_results();

// The numbers of a layer, and of a class in it, as they end the names of datasets.
inline std::string layer_suffix(int layer) { return "(" + std::to_string(layer) + ")"; }
inline std::string fraction_name(int size_class, int layer) {
    return "Fraction_" + std::to_string(size_class) + layer_suffix(layer);
}
inline std::string concentration_name(int size_class) {
    return "Concentration_" + std::to_string(size_class);
}
inline std::string load_correction_name(int size_class) {
    return "Load_Correction_" + std::to_string(size_class);
}

}  // namespace kor
