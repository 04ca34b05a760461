// Everything that goes into a data file or a text dataset is a row of a table: solution, hot-start file,
// statistics and the dump of a failed step. A row says when it is wanted, how it is named and where its
// values come from; these are formed only when it is written.
#pragma once

#include <concepts>
#include <functional>
#include <string>
#include <vector>

#include "base/array.h"
#include "state/grid_def.h"
#include "state/written_cells.h"

namespace kor {

// A value for every cell: an array of the model, or a formula of the cell's number.
class cell_field {
  public:
    using filler = std::function<void(cell_array<float>& values)>;

    cell_field(const cell_array<float>& stored) : fill_([&stored](auto& values) { values = stored; }) {}
    template <std::invocable<int> Formula>
    cell_field(Formula value)
        : fill_([value](auto& values) {
              for (int i = 1; i <= grid.ncells_total; ++i) values(i) = float(value(i));
          }) {}
    // By a routine that works on all cells at once; those that it leaves out are 0.
    static cell_field filled_by(filler fill) { return cell_field(std::move(fill), {}); }

    cell_array<float> values() const {
        cell_array<float> values(grid.ncells_total);
        fill_(values);
        return values;
    }

  private:
    struct by_routine {};
    cell_field(filler fill, by_routine) : fill_(std::move(fill)) {}
    filler fill_;
};

cell_field uniform(float value);
cell_field scaled(float factor, const cell_array<float>& values);
cell_field magnitude(const cell_array<float>& x, const cell_array<float>& y);
cell_field column(const array2<float>& values, int k);  // of a class or layer

inline constexpr bool always = true;

struct dataset_row {
    bool wanted;
    std::string name, units;
    written_cells cells;                 // the others have no value in the data file, but do in the text file
    std::vector<cell_field> components;  // one, or the two of a vector along the grid's axes
    std::string tag = "";                // ends the name of its text file; empty: it has none
    std::string text_name = "";          // its name in there, if that is another
    bool may_be_no_number = false;       // as in the dump of a failed step
};
using dataset_table = std::vector<dataset_row>;

void append(dataset_table& table, const dataset_table& more);

// Adds a step at a time, h, to every wanted dataset below a group, whose name ends with "/". False, after a
// warning, when one could not be written or holds a value that is no number.
bool write_datasets(const dataset_table& table, const std::string& file, const std::string& group,
                    double time);
// The same at the present time for those that have a text file.
void write_text_datasets(const dataset_table& table);

std::string solution_group();  // holds the datasets of a run in each of its files; with its "/"
std::string case_prefix();     // begins the names of the files that stay beside the card file

}  // namespace kor
