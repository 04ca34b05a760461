// The sediment's input in whole runs: a layered bed from datasets, a hard bottom and a series of inflow.
#include <gtest/gtest.h>

#include "damaged_input.h"
#include "datafile/zelb.h"
#include "support/test_grids.h"

namespace kor {
namespace {

void write_bed_datasets(const temp_folder& folder) {
    zl_file file;
    zlCreateFile(folder.file("bed.h5"), file.out(), true);
    const std::pair<const char*, float> fields[] = {{"D16", 0.15f},      {"D50", 0.25f},  {"D84", 0.4f},
                                                    {"Thickness", 0.2f}, {"Rock", 5.01f}, {"Length", 50.0f}};
    for (const auto& [name, value] : fields) {
        zl_group dataset;
        const std::vector<float> values(35, value);
        zlCreateScalarDataset(file, name, "none", "hours", -1, dataset.out());
        zlWriteScalarTimestep(dataset, 0.0, 35, values.data());
    }
}

void write_river(const temp_folder& folder) {
    zl_file file;
    zl_group river;
    const int cells[] = {7, 14};
    const float hours[] = {-1.0f, 100.0f}, discharge[] = {200.0f, 200.0f}, sand[] = {8.0f, 8.0f};
    zlCreateFile(folder.file("river.h5"), file.out(), true);
    zlCreateGenericGroup(file, "River", river.out());
    zlWriteIntProperty(river, "Cells", 2, cells, -1);
    for (const auto& [name, values] :
         {std::pair{"Times", hours}, {"Flow", discharge}, {"Sed_Times", hours}, {"Sediment", sand}})
        zlWriteFloatProperty(river, name, 2, values, -1);
}

input_files sandy_river() {
    const temp_folder folder;
    write_cartesian_grid(folder.file("case_grid.h5"), 7, 5, {.cell_size = 100.0});
    write_bed_datasets(folder);
    write_river(folder);
    folder.write("sea.bid", "1\n3\n1 8 15\n");
    folder.write(
        "case.korcards",
        "KOR_VERSION 4.1\nGRID_FILE case_grid.h5\nBATHYMETRY_DATASET case_grid.h5 "
        "\"TestGrid/Datasets/Depth\"\n"
        "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\n"
        "HYDRO_TIMESTEP 300 sec\nDURATION_RUN 0.5\nDURATION_RAMP 0.25 hrs\nNUM_THREADS 1\nQDRIVER_CELLSTRING "
        "river.h5 River\nTIME_LIST_1 1 0 0.5 0.5\nWSE_OUT_TIMES_LIST 1\n"
        "BOUNDARY_BEGIN\nCELLSTRING sea.bid 1\nWSE_BEGIN\nWSE_CONSTANT 0\nWSE_END\nBOUNDARY_END\n"
        "CALC_SEDIMENT_TRANSPORT ON\nGLOBAL_SEDIMENT_BUDGET ON\nSEDIMENT_DENSITY 2650\nSEDIMENT_POROSITY "
        "0.4\n"
        "MANNINGS_N_CONSTANT 0.025\nMORPH_ACCEL_FACTOR 2\nREPOSE_ANGLE 30\nHARDBOTTOM_DATASET bed.h5 Rock\n"
        "ADAPTATION_METHOD_TOTAL SPATIAL_LENGTH\nADAPTATION_LENGTH_DATASET bed.h5 Length\n"
        "CONSTANT_WAVE_HEIGHT 0.5\nCONSTANT_WAVE_PERIOD 6\nWAVE_INDUCED_SED_TRANS ON\n"
        "SEDIMENT_SIZE_CLASS_DIAMETERS 2 0.15 0.3\n"
        "SEDIMENT_SIZE_CLASS_BEGIN\nDIAMETER 0.6\nFALL_VELOCITY 0.08\nSHIELDS 0.03\nSEDIMENT_SIZE_CLASS_END\n"
        "BED_LAYERS_MAX_NUMBER 6\nBED_LAYER_MIN_THICKNESS 0.02\nBED_LAYER_MAX_THICKNESS 0.3\n"
        "BED_LAYER_BEGIN\nTHICKNESS_DATASET bed.h5 Thickness\nD16_DATASET bed.h5 D16\nD50_DATASET bed.h5 "
        "D50\n"
        "D84_DATASET bed.h5 D84\nBED_LAYER_END\n"
        "BED_LAYER_BEGIN\nLAYER 3\nTHICKNESS 0.1\nFRACTIONS 3 0 1 3\nBED_LAYER_END\nEND_PARAMETERS\n");
    return read_files(folder);
}

TEST(SedimentInput, ARiverBringsItsSeriesOntoALayeredBed) {
    const program_run run = run_case("case.korcards", sandy_river());
    ASSERT_EQ(run.status, 0) << run.console;
    EXPECT_FALSE(contains(run.console, "not found") || contains(run.console, "\nWARNING: ")) << run.console;
    const std::string label = "Calculated Total Inflow Sediment Transport Rate: ";
    EXPECT_NEAR(std::stod(run.console.substr(run.console.rfind(label) + label.size())), 8.0, 1e-4);
}

TEST(DamagedInput, Sediment) { expect_damage_is_survived("case.korcards", sandy_river()); }

}  // namespace
}  // namespace kor
