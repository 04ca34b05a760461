// A run of a small grid inside the solution of a larger one must find the same sea.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <complex>
#include <cstdio>
#include <numbers>

#include "boundary/tides/adcirc_mesh.h"
#include "io/datasets.h"
#include "state/grid_def.h"
#include "support/program_run.h"
#include "support/test_grids.h"

namespace kor {
namespace {

// A bay of uneven depth on the map, 15 km by 10 km, with a tide at its western and eastern ends.
struct placed_grid {
    int ni, nj;
    test_grid_options options;
    placed_grid(int ni, int nj, double size, double angle, double x0, double y0)
        : ni(ni), nj(nj), options{.cell_size = size, .uniform = true, .angle = angle, .x0 = x0, .y0 = y0} {
        const double a = angle * std::numbers::pi / 180.0;
        options.depth = [=](double x, double y) {
            const double east = x0 + x * std::cos(a) - y * std::sin(a),
                         north = y0 + x * std::sin(a) + y * std::cos(a);
            return 8.0 + 2.0 * std::sin(east / 3000.0) * std::cos(north / 2500.0);
        };
    }
    std::string cards() const {
        return "GRID_FILE case_grid.h5\nBATHYMETRY_DATASET case_grid.h5 \"TestGrid/Datasets/Depth\"\n"
               "GRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\nGRID_ANGLE " +
               std::to_string(360.0 - options.angle) + "\nGRID_ORIGIN_X " + std::to_string(options.x0) +
               "\nGRID_ORIGIN_Y " + std::to_string(options.y0) + "\n";
    }
    void make() const { make_cartesian_grid(ni, nj, options); }
};
const placed_grid bay(30, 20, 500.0, 10.0, 2000.0, 1000.0), harbour(24, 18, 160.0, 35.0, 8000.0, 5000.0);

constexpr const char* physics =
    "AVERAGE_LATITUDE 35\nMANNINGS_N_CONSTANT 0.04\nDURATION_RAMP 1 hrs\nNUM_THREADS 2\n"
    "WSE_OUT_TIMES_LIST 1\nVEL_OUT_TIMES_LIST 1\n";
constexpr const char* map_projection =
    "HORIZONTAL_PROJECTION_BEGIN\nCOORDINATE_DATUM NAD83\nCOORDINATE_SYSTEM UTM\nCOORDINATE_ZONE 18\n"
    "COORDINATE_UNITS METERS\nHORIZONTAL_PROJECTION_END\n";

void run_case(const temp_folder& folder, const placed_grid& grid, const std::string& cards) {
    write_cartesian_grid(folder.file("case_grid.h5"), grid.ni, grid.nj, grid.options);
    folder.write("case.korcards", grid.cards() + physics + cards + "END_PARAMETERS\n");
    const program_run result = run_kor(folder, "case.korcards");
    ASSERT_EQ(result.status, 0) << result.console;
}

// The harbour's outline as one boundary. Its first cell takes part twice, once for each of its outer sides.
std::string harbour_outline() {
    const int ni = harbour.ni, nj = harbour.nj;
    std::string ring = "1\n" + std::to_string(2 * (ni + nj) - 3) + "\n";
    const auto add = [&](int i, int j) { ring += std::to_string(i + (j - 1) * ni) + " "; };
    for (int i = 1; i <= ni; ++i) add(i, 1);
    for (int j = 2; j <= nj; ++j) add(ni, j);
    for (int i = ni - 1; i >= 1; --i) add(i, nj);
    for (int j = nj - 1; j >= 1; --j) add(1, j);
    return ring + "\n";
}

// One record of a run's solution.
struct solution_record {
    float hours = 0.0f;
    cell_array<float> eta, u, v;
    solution_record(const placed_grid& on, const temp_folder& folder, int record) {
        on.make();
        eta = u = v = cell_array<float>(grid.ncells_total);
        const std::string file = folder.file("case_sol.h5");
        EXPECT_EQ(dset_read_scalar_at(file, "Simulation/Water_Elevation", record, hours, eta), dset_ok);
        EXPECT_EQ(dset_read_vector_at(file, "Simulation/Current_Velocity", record, hours, u, v), dset_ok);
    }
};

// Points and vectors of the plane are complex numbers here, so that the comparison owes nothing to the
// program's own stencils and rotations.
using plane = std::complex<double>;
plane x_axis(const placed_grid& on) { return std::polar(1.0, on.options.angle * std::numbers::pi / 180.0); }

// A field of the bay at the centre of a cell of the harbour, bilinear between the bay's centres.
double bay_value(const cell_array<float>& field, int harbour_cell) {
    const auto origin = [](const placed_grid& on) { return plane(on.options.x0, on.options.y0); };
    const plane centre((harbour_cell - 1) % harbour.ni + 0.5, (harbour_cell - 1) / harbour.ni + 0.5);
    const plane on_map = origin(harbour) + centre * harbour.options.cell_size * x_axis(harbour);
    const plane at = (on_map - origin(bay)) / x_axis(bay) / bay.options.cell_size - plane(0.5, 0.5);
    const int i = int(at.real()), j = int(at.imag()), c = 1 + i + j * bay.ni;
    const double s = at.real() - i, t = at.imag() - j;
    return (1 - t) * ((1 - s) * field(c) + s * field(c + 1)) +
           t * ((1 - s) * field(c + bay.ni) + s * field(c + bay.ni + 1));
}

class NestedRun : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        bay_folder_ = new temp_folder;
        // The tide at the eastern end is late, which drives a current through the bay.
        std::string ends = "2\n", boundaries;
        for (const int end : {1, 2}) {
            ends += std::to_string(bay.nj) + "\n";
            for (int j = 0; j < bay.nj; ++j)
                ends += std::to_string(end == 1 ? 1 + j * bay.ni : (j + 1) * bay.ni) + " ";
            ends += "\n";
            boundaries +=
                "BOUNDARY_BEGIN\nCELLSTRING ends.bid " + std::to_string(end) +
                "\nWSE_BEGIN\nWSE_CONSTITUENTS HARMONIC\nWSE_END\nHARMONIC_BEGIN\nHARMONIC 30 0.5 " +
                (end == 1 ? "0" : "40") + "\nHARMONIC_END\nBOUNDARY_END\n";
        }
        bay_folder_->write("ends.bid", ends);
        run_case(*bay_folder_, bay,
                 "STARTING_DATE_TIME \"2020-03-01 00:00:00\"\nHYDRO_TIMESTEP 5 min\nDURATION_RUN 8\n"
                 "TIME_LIST_1 1 0 8 0.25\n" +
                     boundaries);
    }
    static void TearDownTestSuite() { delete bay_folder_; }

    // Runs the harbour, which begins two hours after the bay, with all its sides open, and compares it with
    // the bay: levels everywhere, currents away from the sides.
    void expect_bay_in_harbour(const std::string& parent_block, bool velocities,
                               const std::string& cards = "") {
        const temp_folder folder;
        folder.write("ring.bid", harbour_outline());
        run_case(folder, harbour,
                 cards +
                     "STARTING_DATE_TIME \"2020-03-01 02:00:00\"\nHYDRO_TIMESTEP 5 min\nDURATION_RUN 5\n"
                     "TIME_LIST_1 1 0 5 0.5\nBOUNDARY_BEGIN\nCELLSTRING ring.bid 1\n"
                     "WSE_BEGIN\nWSE_SOLUTION\nWSE_END\n" +
                     (velocities ? "VEL_BEGIN\nVEL_SOLUTION\nVEL_END\n" : "") + "PARENT_BEGIN\n" +
                     parent_block + "PARENT_END\nBOUNDARY_END\n");
        if (HasFatalFailure()) return;

        double level_error = 0.0, velocity_error = 0.0, highest = 0.0, fastest = 0.0;
        for (int half_hours = 6; half_hours <= 10; ++half_hours) {
            const solution_record sea(bay, *bay_folder_, 9 + 2 * half_hours);
            const solution_record found(harbour, folder, 1 + half_hours);
            ASSERT_NEAR(sea.hours, found.hours + 2.0f, 1e-4f);
            for (int i = 1; i <= harbour.ni * harbour.nj; ++i) {
                const double level = bay_value(sea.eta, i);
                level_error = std::max(level_error, std::abs(found.eta(i) - level));
                highest = std::max(highest, std::abs(level));
                if (!in_the_middle(i)) continue;
                const plane current = plane(bay_value(sea.u, i), bay_value(sea.v, i)) * x_axis(bay);
                velocity_error = std::max(
                    velocity_error, std::abs(plane(found.u(i), found.v(i)) * x_axis(harbour) - current));
                fastest = std::max(fastest, std::abs(current));
            }
        }
        std::printf("Largest differences: %.4f m of %.3f m, %.4f m/s of %.3f m/s\n", level_error, highest,
                    velocity_error, fastest);
        EXPECT_GT(highest, 0.45);
        EXPECT_GT(fastest, 0.4);
        EXPECT_LT(level_error, 0.005);
        // Water that enters over a given level alone brings no current along the boundary, and the levels
        // hold at the cells outside: the slope is a little too small.
        EXPECT_LT(velocity_error, velocities ? 0.025 : 0.07);
    }

    static bool in_the_middle(int i) {
        const int column = (i - 1) % harbour.ni, row = (i - 1) / harbour.ni;
        return column >= harbour.ni / 4 && column < harbour.ni - harbour.ni / 4 && row >= harbour.nj / 4 &&
               row < harbour.nj - harbour.nj / 4;
    }
    static std::string control_file() {
        return "CONTROL_FILE \"" + bay_folder_->file("case.korcards") + "\"\n";
    }

    static temp_folder* bay_folder_;
};
temp_folder* NestedRun::bay_folder_;

// The bay's solution as a model on triangles leaves it: at the centres of the bay's cells, in seconds, with
// velocities to the east and north.
std::string write_adcirc_files(const temp_folder& bay_folder, const temp_folder& folder) {
    bay.make();
    adcirc_mesh mesh;
    for (auto [from, to] :
         {std::pair{&grid.xglobal, &mesh.x}, {&grid.yglobal, &mesh.y}, {&grid.zb, &mesh.z}}) {
        to->alloc(grid.ncells);
        std::copy_n(from->begin(), grid.ncells, to->begin());
    }
    for (float& depth : mesh.z) depth = -depth;
    std::vector<std::array<int, 3>> elements;
    for (int j = 1; j < bay.nj; ++j)
        for (int i = 1; i < bay.ni; ++i) {
            const int c = i + (j - 1) * bay.ni, north = c + bay.ni;
            elements.push_back({c, c + 1, north + 1});
            elements.push_back({c, north + 1, north});
        }
    mesh.elem.alloc(3, int(elements.size()));
    for (int e = 1; e <= mesh.elem.extent(2); ++e) std::copy_n(elements[e - 1].begin(), 3, &mesh.elem(1, e));
    adcirc_write_grid(folder.file("bay.14"), "bay", mesh);

    std::string levels = "bay\n33 " + std::to_string(grid.ncells) + " 3600.0 60 1\n", velocities = levels;
    for (int step = 1; step <= 33; ++step) {
        const auto [hours, eta, u, v] = solution_record(bay, bay_folder, step);
        const std::string time = std::to_string(3600.0f * hours) + " " + std::to_string(step) + "\n";
        levels += time;
        velocities += time;
        for (int i = 1; i <= grid.ncells; ++i) {
            levels += std::to_string(i) + " " + std::to_string(eta(i)) + "\n";
            const plane current = plane(u(i), v(i)) * x_axis(bay);
            velocities += std::to_string(i) + " " + std::to_string(current.real()) + " " +
                          std::to_string(current.imag()) + "\n";
        }
    }
    const auto card = [](const std::string& name, const std::string& file) {
        return name + " \"" + file + "\"\n";
    };
    return card("GRID_FILE", folder.file("bay.14")) + card("WSE_FILE", folder.write("fort.63", levels)) +
           card("VEL_FILE", folder.write("fort.64", velocities)) + "RELATIVE_START_TIME -2 hrs\n" +
           map_projection;
}

TEST_F(NestedRun, FindsTheSeaFromLevels) { expect_bay_in_harbour(control_file(), false); }
TEST_F(NestedRun, FindsTheSeaFromLevelsAndVelocities) { expect_bay_in_harbour(control_file(), true); }

TEST_F(NestedRun, FindsTheSameInTheFilesOfAnotherModel) {
    const temp_folder folder;
    const std::string parent = write_adcirc_files(*bay_folder_, folder);
    for (const bool velocities : {false, true}) expect_bay_in_harbour(parent, velocities, map_projection);
}

}  // namespace
}  // namespace kor
