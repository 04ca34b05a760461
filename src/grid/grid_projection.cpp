// The projection as the grid file describes it: codes for units and vertical datum, and a well-known text.
#include <cstdlib>
#include <filesystem>
#include <tuple>

#include "datafile/zelb.h"
#include "grid/grid.h"

namespace kor {

namespace {

struct named_code {
    int code;
    const char* name;
};
// By the number in the file.
constexpr named_code length_units[3] = {{1, "US ft"}, {1, "Intl ft"}, {2, "m"}};
constexpr named_code vertical_datums[3] = {{9, "Local"}, {8, "NGVD29"}, {7, "NAVD88"}};
constexpr int file_metres = 2, file_local_datum = 0;

// The first quoted text behind a keyword.
std::string quoted_after(const std::string& text, const char* keyword) {
    const std::size_t key = text.find(keyword);
    const std::size_t from = key == std::string::npos ? key : text.find('"', key);
    const std::size_t to = from == std::string::npos ? from : text.find('"', from + 1);
    return to == std::string::npos ? "" : text.substr(from + 1, to - from - 1);
}

int first_number(const std::string& text) {
    const std::size_t from = text.find_first_of("0123456789");
    return from == std::string::npos ? 0 : std::atoi(text.substr(from, 6).c_str());
}

}  // namespace

void proj_from_wkt() {
    zl_file file;
    zl_group grid_group, coordinates;
    zl_id status = 0;
    const std::filesystem::path cell_types = grid.grid_celltype_path;
    zelb_open_file(grid.grid_file, zelb_read_only, file, status);
    if (status >= 0)
        zelb_open_group(file, cell_types.parent_path().parent_path().string(), grid_group, status);
    if (status >= 0) zelb_open_coordinate_group(grid_group, coordinates, status);
    if (status < 0) {
        grid.hproj_text = grid.vproj_text = "\"Local, m\"";
        return;
    }

    proj_record& proj = grid.grid_proj;
    // The usual number stands for one that is missing or unknown.
    const auto take_code = [&](const auto& read, const named_code(&codes)[3], int usual, int& code) {
        int number = usual;
        read(coordinates, number, status);
        const named_code& found = codes[status >= 0 && number >= 0 && number <= 2 ? number : usual];
        code = found.code;
        return std::string(found.name);
    };
    const std::string hunits =
        take_code(zelb_read_horizontal_units, length_units, file_metres, proj.horizontal_units);
    const std::string vunits =
        take_code(zelb_read_vertical_units, length_units, file_metres, proj.vertical_units);
    const std::string vdatum =
        take_code(zelb_read_vertical_datum, vertical_datums, file_local_datum, proj.vertical_datum);

    std::string wkt, datum = "Local", system, zone;
    zelb_read_wkt(coordinates, wkt, status);
    if (status >= 0 && !wkt.empty()) {
        const std::string name = quoted_after(wkt, "PROJCS");
        const std::size_t cut = name.find('_');
        system = name.substr(0, cut);
        if (cut != std::string::npos) zone = name.substr(cut + 1);
        if (system.starts_with("UTM")) {
            proj.coordinate_system = system_utm;
            proj.coordinate_zone = first_number(zone);
        } else if (system.starts_with("NAD83") || system.starts_with("NAD27")) {
            proj.coordinate_system = system_state_plane;
            proj.coordinate_zone = spzone_code(zone);
        }
        datum = quoted_after(wkt.substr(0, wkt.find("SPHEROID")), "DATUM");
        for (const auto& [short_name, long_name, code] :
             {std::tuple{"NAD83", "D_NORTH_AMERICAN_1983", datum_nad83},
              std::tuple{"NAD27", "D_NORTH_AMERICAN_1927", datum_nad27}})
            if (datum == short_name || datum == long_name) {
                datum = short_name;
                proj.horizontal_datum = code;
            }
    }
    grid.hproj_text = "\"" + datum + ", " + system + ", " + zone + ", " + hunits + "\"";
    grid.vproj_text = "\"" + vdatum + ", " + vunits + "\"";
}

}  // namespace kor
