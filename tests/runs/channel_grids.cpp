#include "channel_grids.h"

#include <sstream>
#include <stdexcept>

#include "datafile/zelb.h"
#include "support/test_grids.h"

namespace kor {

const std::vector<channel_grid>& channel_grids() {
    static const std::vector<channel_grid> grids = {
        {"Cartesian",
         "GRID_FILE case_grid.h5\nBATHYMETRY_DATASET case_grid.h5 \"TestGrid/Datasets/Depth\"\n"
         "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\n",
         "CELLSTRING ends.bid 1", "CELLSTRING ends.bid 2"},
        {"telescoping", "TELESCOPING case.tel\n", "CELLSTRING ends.bid 1", "CELLSTRING ends.bid 2"},
        {"mesh", "GRID_FILE case.2dm\n", "NODESTRING case.2dm 1", "NODESTRING case.2dm 2"},
    };
    return grids;
}

void channel_grid::write(const temp_folder& folder, const profile& depth) const {
    const std::string kind = name;
    test_grid_options options{.depth = [&](double x, double y) { return depth(kind == "mesh" ? y : x); },
                              .cell_size = 100.0,
                              .uniform = true};
    if (kind == "mesh") {
        folder.write("case.2dm", mesh_grid_text(3, 15, options));
    } else if (kind == "telescoping") {
        folder.write("case.tel", telescoping_grid_text(15, 3, options));
        folder.write("ends.bid", "2 strings\n3 cells\n1 16 46\n3 cells\n15 45 60\n");
    } else {
        write_cartesian_grid(folder.file("case_grid.h5"), 15, 3, options);
        folder.write("ends.bid", "2 strings\n3 cells\n1 16 31\n3 cells\n15 30 45\n");
    }
}

std::vector<double> channel_grid::places(const temp_folder& folder) const {
    std::vector<double> places;
    const std::string kind = name;
    if (kind == "Cartesian") {
        for (int cell = 0; cell < 45; ++cell) places.push_back(100.0 * (cell % 15) + 50.0);
        return places;
    }
    std::istringstream lines(read_text_file(folder.file(kind == "mesh" ? "case.2dm" : "case.tel")));
    std::string line, word;
    double number, x, y;
    if (kind == "telescoping") std::getline(std::getline(lines, line), line);
    while (std::getline(lines, line)) {
        std::istringstream values(line);
        if (kind == "telescoping") {
            values >> number >> x;
            places.push_back(x);
        } else if (values >> word >> number >> x >> y && word == "ND") {
            places.push_back(y);
        }
    }
    return places;
}

void channel_grid::write_field(const temp_folder& folder, const std::string& field,
                               const profile& value) const {
    std::vector<float> values;
    for (const double s : places(folder)) values.push_back(float(value(s)));
    zl_file file;
    zl_group group, dataset;
    if (zlCreateFile(folder.file("fields.h5"), file.out(), true) < 0 ||
        zlCreateGenericGroup(file, "Fields", group.out()) < 0 ||
        zlCreateScalarDataset(group, field, "none", "hours", -1, dataset.out()) < 0 ||
        zlWriteScalarTimestep(dataset, 0.0, int(values.size()), values.data()) < 0)
        throw std::runtime_error("the field was not written");
}

std::string boundary_cards(const std::string& string, const std::string& forcing) {
    return "BOUNDARY_BEGIN\n" + string + "\n" + forcing + "\nBOUNDARY_END\n";
}

}  // namespace kor
