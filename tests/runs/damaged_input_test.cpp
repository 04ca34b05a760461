// Whatever has happened to its input files, a run ends by itself with status 0 or 1, and one that stops says
// why: files cut short, emptied, replaced by another, with bytes, numbers or lines changed. Here are the
// files of the flow itself; the tests of each other subsystem bring theirs.
#include "damaged_input.h"

#include <gtest/gtest.h>
#include <hdf5.h>

#include <filesystem>

#include "base/calendar.h"
#include "datafile/zelb.h"
#include "io/series.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// ---- Cases

constexpr const char* clock_cards =
    "STARTING_DATE_TIME \"2020-03-01 06:00:00\"\nHYDRO_TIMESTEP 300 sec\nDURATION_RUN 0.25\nNUM_THREADS 1\n"
    "TIME_LIST_1 1 0 1 0.25 hrs\nWSE_OUT_TIMES_LIST 1\n";

void write_tide(const temp_folder& folder) {
    folder.write("tide.xys", "XYS 1 4 \"tide\"\n0.0 0.0\n1.0 0.2\n2.0 0.1\n3.0 -0.1\n");
}

void write_cartesian_case(const temp_folder& folder) {
    write_cartesian_grid(folder.file("case_grid.h5"), 7, 5, {.cell_size = 100.0});
    folder.write("sides.bid", "2 strings\n3 cells\n1 8 15\n2 cells\n7 14\n");
    write_tide(folder);

    zl_file forcing;
    zl_group river;
    const int cells[] = {7, 14};
    const float hours[] = {-1.0f, 100.0f}, discharge[] = {5.0f, 5.0f};
    zlCreateFile(folder.file("river.h5"), forcing.out(), true);
    zlCreateGenericGroup(forcing, "River", river.out());
    zlWriteIntProperty(river, "Cells", 2, cells, -1);
    zlWriteFloatProperty(river, "Times", 2, hours, -1);
    zlWriteFloatProperty(river, "Flow", 2, discharge, -1);
    river.reset();
    forcing.reset();

    zl_group rough;
    const std::vector<float> manning(35, 0.03f);
    zlCreateFile(folder.file("bed.h5"), forcing.out(), true);
    zlCreateScalarDataset(forcing, "Manning", "none", "hours", -1, rough.out());
    zlWriteScalarTimestep(rough, 0.0, 35, manning.data());

    folder.write("case.korcards",
                 std::string("KOR_VERSION 4.1\nGRID_FILE case_grid.h5\n"
                             "BATHYMETRY_DATASET case_grid.h5 \"TestGrid/Datasets/Depth\"\n"
                             "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\n") +
                     clock_cards +
                     "MANNINGS_N_DATASET bed.h5 Manning\nQDRIVER_CELLSTRING river.h5 River\n"
                     "BOUNDARY_BEGIN\nCELLSTRING sides.bid 1\nWSE_BEGIN\nWSE_CURVE tide.xys\n"
                     "WSE_END\nBOUNDARY_END\nTIME_LIST_1 1 0 1 0.25 hrs\n"
                     "WSE_OUT_TIMES_LIST 1\nVEL_OUT_TIMES_LIST 1\n");
}

void write_telescoping_case(const temp_folder& folder) {
    folder.write("case.tel", telescoping_grid_text(6, 4, {.cell_size = 100.0}));
    folder.write("sides.bid", "1 string\n4 cells\n1 7 19 25\n");
    array1<float> row(4, 0.1f);
    tsd_write_header(folder.file("level.tsd"), "Level", "m", 4, 2, cal2realday({2020, 3, 1, 6, 0, 0}));
    for (const float time : {0.0f, 86400.0f}) tsd_write_row(folder.file("level.tsd"), 4, time, row);
    folder.write("case.korcards",
                 std::string("KOR_VERSION 4.1\n") + clock_cards +
                     "TIME_LIST_1 2 0 1 0.1 1 2 0.5 hrs\nWSE_OUT_TIMES_LIST 1\n"
                     "BOUNDARY_BEGIN\nCELLSTRING sides.bid 1\nWSE_BEGIN\nWSE_DATA level.tsd\n"
                     "WSE_END\nBOUNDARY_END\nEND_PARAMETERS\n");
}

void write_mesh_case(const temp_folder& folder) {
    folder.write("case.2dm", mesh_grid_text(5, 4, on_the_map({.cell_size = 100.0})));
    write_tide(folder);
    folder.write("case.korcards", std::string("KOR_VERSION 4.1\nGRID_FILE case.2dm\n") + clock_cards +
                                      "BOUNDARY_BEGIN\nNODESTRING case.2dm 1\nWSE_BEGIN\nWSE_CURVE tide.xys\n"
                                      "WSE_END\nBOUNDARY_END\n"
                                      "BOUNDARY_BEGIN\nNODESTRING case.2dm 2\nFLUX_BEGIN\nFLUX_VALUE 5 "
                                      "\"m^3/s\"\nFLUX_END\nBOUNDARY_END\nTIME_LIST_1 1 0 1 0.1 hrs\n"
                                      "WSE_OUT_TIMES_LIST 1\nEND_PARAMETERS\n");
}

// The cartesian case has run in these waters before: its files describe the parent.
void write_nested_case(const temp_folder& folder) {
    write_cartesian_case(folder);
    folder.write("case.korcards", read_text_file(folder.file("case.korcards")) + "DURATION_RUN 1\n");
    if (run_kor(folder, "case.korcards").status != 0) throw std::runtime_error("no parent simulation");
    for (const char* name : {"case.korcards", "case_grid.h5", "case_wse.h5", "case_vel.h5"})
        std::filesystem::rename(folder.file(name), folder.file(std::string("parent") + (name + 4)));
    for (const char* name : {"bed.h5", "river.h5", "sides.bid", "tide.xys", "KOR_DIAG.txt", "console.txt"})
        std::filesystem::remove(folder.file(name));
    folder.write(
        "parent.korcards",
        "KOR_VERSION 4.1\nGRID_FILE parent_grid.h5\nGRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\n"
        "STARTING_DATE_TIME \"2020-03-01 06:00:00\"\nGRID_ANGLE 360\nGRID_ORIGIN_X 0\n"
        "HORIZONTAL_PROJECTION_BEGIN\nDATUM LOCAL\nHORIZONTAL_PROJECTION_END\n");
    folder.write("case.tel", telescoping_grid_text(4, 3, {.cell_size = 50.0, .uniform = true}));
    folder.write("sides.bid", "1 string\n3 cells\n1 5 12\n");
    folder.write("case.korcards",
                 std::string("KOR_VERSION 4.1\n") + clock_cards +
                     "GRID_ORIGIN_X 100\nGRID_ORIGIN_Y 100\n"
                     "BOUNDARY_BEGIN\nCELLSTRING sides.bid 1\nWSE_BEGIN\nWSE_NEST\nWSE_END\n"
                     "VEL_BEGIN\nVEL_NEST\nVEL_END\nPARENT_BEGIN\nCONTROL_FILE parent.korcards\n"
                     "PARENT_END\nBOUNDARY_END\nEND_PARAMETERS\n");
}

// A grid on the map, with tides from an ocean model and from databases
void write_ocean_case(const temp_folder& folder) {
    folder.write("case.2dm", mesh_grid_text(5, 4, on_the_map({.cell_size = 100.0})));
    // and its western side
    folder.write("case.2dm", read_text_file(folder.file("case.2dm")) + "NS 7 13 -19\n");
    const std::string mesh =
        "ocean\n2 4\n1 -77 35 10\n2 -73 35 10\n3 -73 39 10\n4 -77 39 10\n1 3 1 2 3\n2 3 1 3 4\n";
    folder.write("fort.14", mesh);
    folder.write("ec2001.grd", mesh);
    std::string levels = "ocean\n3 4 3600 60 1\n", currents = levels, tides = "1\n0.000140519 1 0 M2\n4\n",
                columns = "-76 -47\n36 38\n1 1\n30 3\n999 999\n";
    for (const char* time : {"0 0\n", "3600 1\n", "7200 2\n", "10800 3\n"}) {
        levels += time, currents += time;
        for (const char* node : {"1", "2", "3", "4"}) {
            levels += node + std::string(" 0.1\n");
            currents += node + std::string(" 0.01 0.02\n");
        }
    }
    for (const char* node : {"1", "2", "3", "4"}) tides += node + std::string(" 0.3 20\n0.01 30\n0.02 40\n");
    for (int line = 0; line < 18; ++line) columns += "20 21 22 23 24 25 26 27 28 29\n";
    folder.write("fort.63", levels);
    folder.write("fort.64", currents);
    folder.write("ec2001.tdb", tides);
    folder.write("M2.legi", columns);

    const std::string start = "BOUNDARY_BEGIN\nNODESTRING case.2dm ", end = "BOUNDARY_END\n";
    folder.write("case.korcards",
                 std::string("KOR_VERSION 4.1\nGRID_FILE case.2dm\n") + clock_cards +
                     "HORIZONTAL_PROJECTION_BEGIN\nDATUM NAD83\nCOORDINATE_SYSTEM UTM\nZONE 18\n"
                     "HORIZONTAL_PROJECTION_END\n" +
                     start +
                     "1\nWSE_BEGIN\nWSE_NEST\nWSE_END\nVEL_BEGIN\nVEL_NEST\nVEL_END\nPARENT_BEGIN\n"
                     "GRID_FILE fort.14\nWSE_FILE fort.63\nVEL_FILE fort.64\nPARENT_END\n" +
                     end + start +
                     "2\nWSE_BEGIN\nWSE_CONSTITUENTS TIDAL_DATABASE\nWSE_END\nTIDAL_DATABASE_BEGIN\n"
                     "NAME EC2001\nPATH \"./\"\nTIDAL_DATABASE_END\n" +
                     end + start +
                     "3\nWSE_BEGIN\nWSE_CONSTITUENTS TIDAL_DATABASE\nWSE_END\nTIDAL_DATABASE_BEGIN\n"
                     "NAME LEPROVOST\nPATH \"./\"\nCONSTITUENTS 1 M2\nTIDAL_DATABASE_END\n" +
                     end + "END_PARAMETERS\n");
}

struct damaged_case {
    std::string cards;  // name of the card file
    input_files files;
};

std::vector<damaged_case> example_cases() {
    std::vector<damaged_case> cases;
    for (const std::string name : {"flume", "inlet", "river_mouth"}) {
        const temp_folder folder;
        copy_example(folder, name);
        // A few steps are enough.
        std::string cards = read_text_file(folder.file(name + ".korcards"));
        for (const char* card : {"DURATION_RUN", "DURATION_RAMP", "HYDRO_TIMESTEP"})
            cards = without_line(cards, card);
        folder.write(name + ".korcards", "DURATION_RUN 20 sec\nHYDRO_TIMESTEP 10 sec\n" + cards);
        cases.push_back({name + ".korcards", read_files(folder)});
    }
    return cases;
}

std::vector<damaged_case> all_cases() {
    std::vector<damaged_case> cases = example_cases();
    for (const auto write_case : {write_cartesian_case, write_telescoping_case, write_mesh_case,
                                  write_nested_case, write_ocean_case}) {
        const temp_folder folder;
        write_case(folder);
        cases.push_back({"case.korcards", read_files(folder)});
    }
    return cases;
}

// ---- Runs

// What no file survives: emptied, cut short, replaced by another of its case.
std::vector<input_file> ruined_versions(const input_file& file, const input_files& files) {
    std::vector<input_file> versions;
    for (const std::size_t percent : {0, 10, 50, 90})
        versions.push_back({"cut at " + std::to_string(percent) + " %",
                            file.content.substr(0, file.content.size() * percent / 100)});
    for (const input_file& other : files)
        if (other.name != file.name) versions.push_back({"replaced by " + other.name, other.content});
    return versions;
}

TEST(DamagedInput, ARuinedFileOfAnExampleDoesNotPassForAWholeOne) {
    for (const auto& [cards, files] : example_cases())
        for (std::size_t which = 0; which < files.size(); ++which)
            for (const auto& [how, content] : ruined_versions(files[which], files)) {
                input_files damaged = files;
                damaged[which].content = content;
                const program_run run = run_case(cards, damaged);
                const bool stopped = run.status == 1 && ended_well(run, files, files[which]);
                // The first cards of a file may describe a run of their own.
                const bool warned = run.status == 0 && contains(run.console, "ends without END_PARAMETERS");
                EXPECT_TRUE(stopped || warned) << files[which].name << " " << how << run.console;
            }
}

// Random damage seldom meets the few bytes of a data file that hold a size.
TEST(DamagedInput, TheSizeOfATextReservesNoMemory) {
    const temp_folder folder;
    write_cartesian_case(folder);
    const hid_t file = H5Fopen(folder.file("bed.h5").c_str(), H5F_ACC_RDWR, H5P_DEFAULT);
    const hid_t text = H5Tcopy(H5T_C_S1);
    H5Tset_size(text, std::size_t{1} << 30);
    const hsize_t one = 1;
    const hid_t space = H5Screate_simple(1, &one, nullptr);
    ASSERT_GE(H5Ldelete(file, "File Type", H5P_DEFAULT), 0);
    ASSERT_GE(H5Dclose(H5Dcreate2(file, "File Type", text, space, H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT)), 0);
    H5Sclose(space), H5Tclose(text), H5Fclose(file);

    const program_run run = run_case("case.korcards", read_files(folder));
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(contains(run.console, "Could not open file:\nbed.h5")) << run.console;
}

TEST(DamagedInput, EndsTheRunWithAMessage) {
    for (const auto& [cards, files] : all_cases()) expect_damage_is_survived(cards, files);
}

}  // namespace
}  // namespace kor
