// Boundaries in the solution of a parent simulation: the parent's description and grid, its records in time,
// and what reaches the boundary cells.
#include "boundary/nesting/nesting.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>

#include "base/calendar.h"
#include "boundary/nesting/nested_solution.h"
#include "io/datasets.h"
#include "io/series.h"
#include "lattice_mesh.h"
#include "open_basin.h"
#include "support/fatal_message.h"

namespace kor {
namespace {

// ---- A parent's card file

struct control_case {
    const char* cards;
    std::function<void(const bnd_parent_rec& parent, std::optional<double> start_day,
                       const std::string& folder)>
        check;
};

TEST(ParentControl, CardsDescribeTheParent) {
    const control_case cases[] = {
        {"GRID_FILE grid.h5\nSTARTING_DATE_TIME 2005-05-03 06:00:00\n",
         [](const auto& parent, std::optional<double> start_day, const std::string& folder) {
             EXPECT_EQ(parent.grid_file, folder + "grid.h5");
             EXPECT_EQ(parent.origin_x, 0.0f);
             EXPECT_EQ(parent.par_angle, 0.0f);
             EXPECT_FALSE(parent.telescoping);
             EXPECT_EQ(start_day, cal2realday({2005, 5, 3, 6}));
             EXPECT_EQ(parent.wse_sol_file, folder + "bay_sol.h5");
             EXPECT_EQ(parent.wse_sol_path, "Simulation/Water_Elevation");
             EXPECT_EQ(parent.vel_sol_file, "");  // not needed
         }},
        {"TELESCOPING bay.tel\nGRID_FILE grid.h5\nGRID_ANGLE 30\nGRID_ORIGIN_X 2 km\nGRID_ORIGIN_Y -7\n"
         "SIMULATION_LABEL Bay\nANY_OTHER_CARD 5\nSTARTING_JDATE 05123\nSTARTING_JDATE_HOUR 6\n"
         "END_PARAMETERS\nGRID_ANGLE 50\n",
         [](const auto& parent, std::optional<double> start_day, const std::string& folder) {
             EXPECT_EQ(parent.grid_file, folder + "bay.tel");
             EXPECT_TRUE(parent.telescoping);
             EXPECT_EQ(parent.par_angle, 330.0f);
             EXPECT_EQ(parent.origin_x, 2000.0f);
             EXPECT_EQ(parent.origin_y, -7.0f);
             EXPECT_EQ(parent.wse_sol_path, "Bay/Water_Elevation");
             EXPECT_EQ(start_day, cal2realday({2005, 5, 3, 6}));
         }},
        {"STARTING_JDATE 99032\nWSE_OUT_FILE other.h5\nGRID_CELL_TYPES \"Grid/PROPERTIES/CellTypes\"\n",
         [](const auto& parent, std::optional<double> start_day, const std::string& folder) {
             EXPECT_EQ(parent.wse_sol_file, folder + "other.h5");
             EXPECT_EQ(parent.celltypes_path, "Grid/PROPERTIES/CellTypes");
             EXPECT_EQ(start_day, cal2realday({1999, 2, 1}));
         }},
        {"!OLD_BEGIN\nGRID_FILE grid.h5\n!OLD_END\nBOUNDARY_BEGIN\n!WSE_END\n!VEL_END\nPARENT_BEGIN\n"
         "GRID_FILE sea.h5\nHORIZONTAL_PROJECTION_BEGIN\n"
         "DATUM NAD83\nHORIZONTAL_PROJECTION_END\nPARENT_END\nBOUNDARY_END\nANY_BEGIN\nGRID_ANGLE 30\n"
         "END_PARAMETERS\nANY_END\n",
         [](const auto& parent, std::optional<double>, const std::string& folder) {  // nested itself
             EXPECT_EQ(parent.grid_file, folder + "grid.h5");
             EXPECT_EQ(parent.par_proj.horizontal_datum, int(datum_local));
             EXPECT_EQ(parent.par_angle, 330.0f);
         }},
        {"GLOBAL_WATER_LEVEL_OUTPUT never_written.h5\n",
         [](const auto& parent, std::optional<double> start_day, const std::string& folder) {
             EXPECT_EQ(parent.wse_sol_file, folder + "bay_sol.h5");
             EXPECT_FALSE(start_day);
         }},
    };
    grid = {};
    for (const control_case& test : cases) {
        const temp_folder folder;
        folder.write("bay_sol.h5", "");
        folder.write("other.h5", "");
        bnd_parent_rec parent;
        parent.control_file = folder.write("bay.korcards", test.cards);
        const std::optional<double> start_day = nest_read_control(parent);
        test.check(parent, start_day, folder.file(""));
    }
}

TEST(ParentControl, ATelescopingGridNamedAfterTheCardFileGoesFirst) {
    const temp_folder folder;
    for (const char* name : {"bay_sol.h5", "other_sol.h5", "bay.tel"}) folder.write(name, "");
    grid = {};
    const std::pair<const char*, const char*> cases[] = {{"bay.korcards", "bay.tel"},
                                                         {"other.korcards", "fine.tel"}};
    for (const auto& [cards, grid_file] : cases) {
        bnd_parent_rec parent;
        parent.control_file = folder.write(cards, "GRID_FILE fine.tel\n");
        nest_read_control(parent);
        EXPECT_TRUE(parent.telescoping);
        EXPECT_EQ(parent.grid_file, folder.file(grid_file));
    }
}

TEST(ParentControl, ItsNamesMeanItsOwnFilesWhereThisRunHasTheSame) {
    const temp_folder parents, own;
    for (const temp_folder* folder : {&parents, &own}) folder->write("grids/fine.tel", "");
    parents.write("bay_sol.h5", "");
    bnd_parent_rec parent;
    parent.control_file = parents.write("bay.korcards", "GRID_FILE 'grids\\fine.tel'\n");
    grid = {};
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(own.path());
    nest_read_control(parent);
    std::filesystem::current_path(before);
    EXPECT_EQ(parent.grid_file, parents.file("grids/fine.tel"));
}

TEST(ParentControl, ProjectionsMustFitAndSolutionsExist) {
    const temp_folder folder;
    bnd_parent_rec parent;
    parent.control_file = folder.write("bay.korcards", "GRID_FILE grid.h5\n");
    const auto message = [&] {
        const std::string text = fatal_message([&] { nest_read_control(parent); });
        return text.substr(0, text.find('\n'));
    };
    grid = {};
    EXPECT_EQ(message(), "Could not find parent wse solution file:");
    folder.write("bay_wse.h5", "");
    EXPECT_EQ(message(), "");
    parent.need_vel = true;
    EXPECT_EQ(message(), "Could not find parent velocity solution file:");
    grid.grid_proj = geographic_nad83();
    EXPECT_EQ(message(), "If the child KOR-Flow simulation does not have a local projection");
    parent.par_proj = geographic_nad83();
    grid.grid_proj = {};
    EXPECT_EQ(message(), "If the child KOR-Flow simulation has a local projection");
    parent.control_file = "none.korcards";
    EXPECT_EQ(message(), "Could not find parent control file:");
}

// ---- Its grid

TEST(ParentGrid, CartesianCellsWithTheirNeighbours) {
    const temp_folder folder;
    bnd_parent_rec parent;
    parent.grid_file = folder.file("grid.h5");
    parent.celltypes_path = test_celltype_path;
    parent.depth_path = test_depth_path;
    write_cartesian_grid(parent.grid_file, {10, 20, 40}, {5, 10}, {1, 0, 3, 1, 1, 1}, {1, 2, 3, 4, 5, 6});
    nest_read_grid_zelb(parent);
    EXPECT_EQ(parent.par_zb(3), -3.0f);
    EXPECT_GT(parent.par_zb(2), 100.0f);  // land, whatever its depth
    EXPECT_EQ(parent.npar, 6);
    EXPECT_EQ(parent.nactive, 5);
    EXPECT_EQ(parent.active(2), 0);
    EXPECT_EQ(parent.dx(3), 20.0f);
    EXPECT_EQ(parent.par_x(3), 30.0f);
    const int expected[2][4] = {{6, 0, 0, 2}, {0, 5, 1, 0}};
    for (int k = 1; k <= 4; ++k) {
        EXPECT_EQ(parent.nbr(k, 3), expected[0][k - 1]);
        EXPECT_EQ(parent.nbr(k, 4), expected[1][k - 1]);
    }
    parent.celltypes_path = "Nothing/CellTypes";
    EXPECT_EQ(fatal_message([&] { nest_read_grid_zelb(parent); }).substr(0, 29),
              "Could not read from grid file");
}

TEST(ParentGrid, TelescopingCellsListWhatIsThere) {
    const temp_folder folder;
    bnd_parent_rec parent;
    parent.grid_file = folder.write("grid.tel",
                                    "title\n0 0 0 4\n"
                                    "1 5 5 10 10  2 0 3 0 0 0 4 0  -998\n2 5 15 10 10 0 0 0 0 1 0 0 0 3\n"
                                    "3 15 5 10 10 0 0 0 0 0 0 1 0 -999\n4 -5 5 10 10 0 0 1 0 0 0 0 0 3\n");
    nest_read_grid(parent);
    EXPECT_EQ(parent.nface(1), 3);
    EXPECT_EQ(parent.par_zb(2), -3.0f);
    const int nbr[] = {2, 3, 4}, side[] = {1, 2, 4};
    for (int k = 1; k <= 3; ++k) {
        EXPECT_EQ(parent.nbr(k, 1), nbr[k - 1]);
        EXPECT_EQ(parent.nbr_side(k, 1), side[k - 1]);
    }
    EXPECT_EQ(parent.active(1), 1);
    EXPECT_EQ(parent.active(3), 0);
    EXPECT_EQ(parent.nactive, 3);
    parent.grid_file = "none.tel";
    EXPECT_EQ(fatal_message([&] { nest_read_grid(parent); }).substr(0, 26), "Could not find parent grid");
}

// ---- From its solution to a boundary

// A sea whose level is linear in space and quadratic in time, with a current linear in both, on the map.
float sea_level(double x, double y, double hours) {
    return float(0.3 + 1e-4 * x - 2e-4 * y + 0.05 * hours - 0.01 * hours * hours);
}
struct current {
    double east, north;
};
current sea_current(double x, double y, double hours) {
    return {0.5 + 2e-4 * y - 0.02 * hours, -0.2 + 1e-4 * x + 0.03 * hours};
}
// Its components on axes turned counter-clockwise.
current turned(const current& c, double degrees) {
    const double a = degrees * M_PI / 180.0;
    return {c.east * std::cos(a) + c.north * std::sin(a), c.north * std::cos(a) - c.east * std::sin(a)};
}

constexpr int parent_hours = 15;

// The parent began two hours before this run and wrote a record every hour.
constexpr double hours_before = 2.0;

// Writes the solution of the parent on the present grid as every run writes its own.
void write_sea(const temp_folder& folder) {
    cell_array<float> eta(grid.ncells_total), u = eta, v = eta;
    for (int hour = 0; hour <= parent_hours; ++hour) {
        for (int i = 1; i <= grid.ncells; ++i) {
            const double x = grid.xglobal(i), y = grid.yglobal(i), t = hour - hours_before;
            const current c = turned(sea_current(x, y, t), grid.grid_angle);
            eta(i) = sea_level(x, y, t);
            u(i) = float(c.east);
            v(i) = float(c.north);
        }
        dset_write_scalar(folder.file("sea_sol.h5"), "Simulation/", "Water_Elevation", eta, "m", float(hour),
                          1);
        dset_write_vector(folder.file("sea_sol.h5"), "Simulation/", "Current_Velocity", u, v, "m/s",
                          float(hour), 1);
    }
}

std::string sea_cards(const char* grid_card) {
    return std::string(grid_card) +
           "GRID_ANGLE 340\nGRID_ORIGIN_X 1000\nGRID_ORIGIN_Y -500\n"
           "STARTING_DATE_TIME 2009-12-31 22:00:00\n";
}

const test_grid_options sea_options = {
    .cell_size = 200, .uniform = true, .angle = 20, .x0 = 1000, .y0 = -500};

void cartesian_sea(const temp_folder& folder, bnd_parent_rec& parent) {
    make_cartesian_grid(12, 10, sea_options);
    write_cartesian_grid(folder.file("sea.h5"), 12, 10, sea_options);
    write_sea(folder);
    parent.control_file = folder.write(
        "sea.korcards", sea_cards("GRID_FILE sea.h5\nGRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\n"));
}

void telescoping_sea(const temp_folder& folder, bnd_parent_rec& parent) {
    make_telescoping_grid(12, 10, sea_options);
    folder.write("sea.tel", telescoping_grid_text(12, 10, sea_options));
    write_sea(folder);
    parent.control_file = folder.write("sea.korcards", sea_cards("TELESCOPING sea.tel\n"));
}

void adcirc_sea(const temp_folder& folder, bnd_parent_rec& parent) {
    const adcirc_mesh mesh = lattice_mesh(20, 20, -1000, -1500, 250);
    parent.grid_file = folder.file("sea.14");
    adcirc_write_grid(parent.grid_file, "sea", mesh);
    std::string levels = "sea\n15 " + std::to_string(mesh.x.extent()) + " 3600.0 60 1\n", currents = levels;
    char line[100];
    for (int hour = 0; hour <= parent_hours; ++hour) {
        std::snprintf(line, sizeof line, "%d %d\n", 3600 * hour, hour);
        levels += line;
        currents += line;
        for (int n = 1; n <= mesh.x.extent(); ++n) {
            const double t = hour - hours_before;
            const current c = sea_current(mesh.x(n), mesh.y(n), t);
            std::snprintf(line, sizeof line, "%d %.7f%s", n, sea_level(mesh.x(n), mesh.y(n), t),
                          n % 3 == 0 ? "\n" : " ");
            levels += line;
            std::snprintf(line, sizeof line, "%d %.7f %.7f\n", n, c.east, c.north);
            currents += line;
        }
        levels += "\n";
    }
    parent.wse_sol_file = folder.write("fort.63", levels);
    parent.vel_sol_file = folder.write("fort.64", currents);
    parent.time_offset = float(-hours_before);
    parent.par_proj = {
        .horizontal_datum = datum_nad83, .coordinate_system = system_utm, .coordinate_zone = 18};
}

// A small grid inside that sea, turned against it, with a boundary on its west side and on its south side.
void make_child(const temp_folder& folder, const bnd_parent_rec& parent, double x0 = 1600, double y0 = 900) {
    make_cartesian_grid(4, 3, {.cell_size = 100, .uniform = true, .angle = 305, .x0 = x0, .y0 = y0});
    if (parent.control_file.empty()) grid.grid_proj = parent.par_proj;
    fill_basin();
    timing.start_daynum = cal2realday({2010, 1, 1});
    bound_default();
    bnd.parents = {parent};
    bnd.parents[0].need_vel = true;
    bnd.parents[0].torder = 2;
    const std::string strings = write_strings(folder, {{1, 5, 9}, {1, 2, 3, 4}});
    auto& levels = on_string(bnd.nest_wse.emplace_back(), strings, 1);
    auto& both = on_string(bnd.nest_wsevel.emplace_back(), strings, 2);
    levels.parent = both.parent = 1;
    levels.torder = both.torder = 2;
    bound_init();
}

void expect_sea(const bnd_nest_wse_rec& boundary, double hours) {
    for (int j = 1; j <= boundary.ncells; ++j)
        EXPECT_NEAR(boundary.wse_now(j), sea_level(boundary.cell_x(j), boundary.cell_y(j), hours), 2e-5)
            << hours;
}

TEST(NestedBoundary, FollowsTheParentInSpaceAndTime) {
    for (auto* write_parent : {cartesian_sea, telescoping_sea, adcirc_sea}) {
        const temp_folder folder;
        bnd_parent_rec parent;
        write_parent(folder, parent);
        make_child(folder, parent);
        const auto& both = bnd.nest_wsevel[0];
        // Also over several records at once, and back again after a step that failed
        for (const float hours : {0.0f, 0.25f, 1.0f, 1.5f, 5.7f, 5.2f, 6.0f, 10.9f}) {
            timing.time_hrs = hours;
            bound_eval();
            expect_sea(bnd.nest_wse[0], hours);
            expect_sea(both, hours);
            for (int j = 1; j <= both.ncells; ++j) {
                const current c = turned(sea_current(both.cell_x(j), both.cell_y(j), hours), grid.grid_angle);
                EXPECT_NEAR(both.u_now(j), c.east, 1e-5) << hours;
                EXPECT_NEAR(both.v_now(j), c.north, 1e-5) << hours;
            }
        }
        const bool known_before = write_parent != adcirc_sea;  // its text files are read as the clock goes
        for (const auto& [end, reached] : {std::pair{11.9f, true}, {12.0f, !known_before}})
            EXPECT_EQ(fatal_message([&] { nest_check_span(end); }).empty(), reached) << end;
        timing.time_hrs = 12.5f;
        const std::string message = fatal_message(bound_eval);  // the parent ends too early
        EXPECT_EQ(message.substr(0, message.find('\n')), write_parent == adcirc_sea
                                                             ? "Could not read time stamp information in"
                                                             : "Dataset not found:");
        EXPECT_NE(message.find("Record 17 is needed at hour 12.5"), std::string::npos) << message;
    }
}

// Levels at points of the map, in the projection of the present grid, as a boundary there would get them.
std::vector<float> levels_at(bnd_parent_rec parent, std::vector<float> x, std::vector<float> y, float hours) {
    bnd_nest_wse_rec boundary;
    boundary.ncells = int(x.size());
    boundary.cell_x.alloc(boundary.ncells);
    boundary.cell_y.alloc(boundary.ncells);
    std::copy(x.begin(), x.end(), boundary.cell_x.begin());
    std::copy(y.begin(), y.end(), boundary.cell_y.begin());
    (parent.control_file.empty() ? nest_setup_adcirc : nest_setup_kor)(parent, boundary);
    parent.wse_times.alloc(2);
    parent.wse_buf.alloc(parent.npar, 2);
    timing.time_hrs = hours;
    nest_read_wse(parent);
    EXPECT_FLOAT_EQ(parent.wse_times(1), hours);
    std::vector<float> levels(x.size());
    nest_interp_stencil(boundary, no_level, parent.wse_buf.data(), levels.data());
    return levels;
}

TEST(NestedBoundary, AParentWithLandInAnotherProjection) {
    const temp_folder folder;
    // 3 x 3 cells of 10 km, the first row of them land; the level counts the kilometres east and north.
    write_cartesian_grid(folder.file("sea.h5"), {1e4f, 2e4f, 3e4f}, {1e4f, 2e4f, 3e4f},
                         {0, 0, 0, 1, 1, 1, 1, 1, 1}, std::vector<float>(9, 10.0f));
    grid = {};
    read_cartesian_grid(folder.file("sea.h5"));
    fill_basin();
    cell_array<float> eta(grid.ncells_total);
    for (int i = 1; i <= grid.ncells; ++i) eta(i) = 1e-3f * grid.xglobal(i) + 2e-3f * grid.yglobal(i);
    for (const float hour : {0.0f, 1.0f})
        dset_write_scalar(folder.file("sea_sol.h5"), "Simulation/", "Water_Elevation", eta, "m", hour, 1);
    bnd_parent_rec parent;
    parent.control_file = folder.write(
        "sea.korcards",
        "GRID_FILE sea.h5\nGRID_CELL_TYPES \"TestGrid/PROPERTIES/CellTypes\"\nGRID_ORIGIN_X 480000\n"
        "GRID_ORIGIN_Y 3850000\nHORIZ_PROJ_BEGIN\nDATUM NAD83\nSYSTEM UTM\nZONE 18\nUNITS METERS\n"
        "HORIZ_PROJ_END\n");
    grid.grid_proj = geographic_nad83();
    grid.grid_latitude = 35.0f;
    // 75 W, 35 N is 500000 E, 3873043 N; the second point lies between land and water, the third outside.
    const auto levels = levels_at(parent, {-75.0f, -75.0f, -76.0f}, {35.0f, 34.9f, 35.0f}, 0.0f);
    EXPECT_NEAR(levels[0], 20.0f + 2.0f * 23.043f, 0.005f);
    EXPECT_NEAR(levels[1], 20.0f + 2.0f * 15.0f, 0.005f);
    EXPECT_EQ(levels[2], no_level);
}

TEST(NestedBoundary, AnOceanMeshInDegreesAndItsStart) {
    const temp_folder folder;
    const adcirc_mesh mesh = lattice_mesh(39, 60, -98.0, -12.5, 1.0);  // across the equator
    bnd_parent_rec parent;
    parent.grid_file = folder.file("ocean.14");
    adcirc_write_grid(parent.grid_file, "ocean", mesh);
    std::string text = "ocean\n8\n";
    for (int hour = 0; hour < 8; ++hour) {
        text += std::to_string(3600 * hour) + "\n";
        for (int n = 1; n <= mesh.x.extent(); ++n)
            text += "1 " + std::to_string(hour + 0.1 * (mesh.x(n) + 75.0) + 0.2 * (mesh.y(n) - 35.0)) + "\n";
    }
    parent.wse_sol_file = folder.write("fort.63", text);
    grid = {};
    grid.grid_proj = {
        .horizontal_datum = datum_nad83, .coordinate_system = system_utm, .coordinate_zone = 18};
    grid.grid_latitude = 35.0f;
    timing.start_daynum = cal2realday({2010, 1, 1, 12});
    const auto level = [&] { return levels_at(parent, {500000.0f}, {3873043.0f}, 2.0f).front(); };

    testing::internal::CaptureStdout();
    EXPECT_NEAR(level(), 2.0f, 1e-4f);  // starts together with this run
    const std::string console = testing::internal::GetCapturedStdout();
    for (const char* warning : {"Missing RELATIVE_START_TIME", "Assuming Geographic, NAD83, Degrees"})
        EXPECT_NE(console.find(warning), std::string::npos) << console;
    parent.par_start_day = cal2realday({2010, 1, 1, 9});
    EXPECT_NEAR(level(), 5.0f, 1e-4f);
}

TEST(NestedBoundary, CellsOfAMeshLieWhereTheyAreOnTheMap) {
    const temp_folder folder;
    bnd_parent_rec parent;
    cartesian_sea(folder, parent);
    make_mesh_grid(4, 3, {.cell_size = 100, .angle = 305, .x0 = 1600, .y0 = 900});
    fill_basin();
    timing.start_daynum = cal2realday({2010, 1, 1});
    bound_default();
    bnd.parents = {parent};
    bnd.parents[0].need_vel = true;
    auto& both = on_string(bnd.nest_wsevel.emplace_back(), "child.2dm", 1, 2);
    both.parent = 1;
    bound_init();
    bound_eval();
    ASSERT_GE(both.ncells, 4);
    for_each_face(both, [&](int j, int, int, int dummy) {  // the level acts there
        const double x = grid.x(dummy), y = grid.y(dummy);
        EXPECT_NEAR(both.wse_now(j), sea_level(x, y, 0.0), 2e-5);
        EXPECT_NEAR(both.u_now(j), sea_current(x, y, 0.0).east, 1e-5);
        EXPECT_NEAR(both.v_now(j), sea_current(x, y, 0.0).north, 1e-5);
    });
}

// There the levels act outside the parent: those at the cells' centres count.
TEST(NestedBoundary, AStringOnItsParentsOwnEdgeTakesTheLevelsBesideIt) {
    const struct {
        void (*write_parent)(const temp_folder&, bnd_parent_rec&);
        test_grid_options child;
        double inwards;  // m, from the edge
    } cases[] = {{adcirc_sea, {.cell_size = 100, .uniform = true, .x0 = -1000, .y0 = -1500}, 50.0},
                 {cartesian_sea, sea_options, 100.0}};
    for (const auto& [write_parent, child, inwards] : cases) {
        const temp_folder folder;
        bnd_parent_rec parent;
        write_parent(folder, parent);
        make_cartesian_grid(12, 10, child);
        if (parent.control_file.empty()) grid.grid_proj = parent.par_proj;
        fill_basin();
        timing.start_daynum = cal2realday({2010, 1, 1});
        bound_default();
        bnd.parents = {parent};
        auto& south = on_string(bnd.nest_wse.emplace_back(), write_strings(folder, {{2, 3, 4, 5}}), 1);
        south.parent = 1;
        bound_init();
        bound_eval();
        const double angle = child.angle * M_PI / 180.0;
        for (int j = 1; j <= 4; ++j) {
            const double along = child.cell_size * (j + 0.5);
            const double x = child.x0 + along * std::cos(angle) - inwards * std::sin(angle);
            const double y = child.y0 + along * std::sin(angle) + inwards * std::cos(angle);
            EXPECT_NEAR(south.wse_now(j), sea_level(x, y, 0.0), 5e-5) << inwards;
        }
    }
}

TEST(NestedBoundary, WhatTheParentCannotServeKeepsItsOwnLevel) {
    const temp_folder folder;
    bnd_parent_rec parent;
    cartesian_sea(folder, parent);
    make_child(folder, parent);
    bnd_nest_wse_rec& boundary = bnd.nest_wse[0];
    for (auto* sources : {&boundary.interp_idx, &boundary.idx_at_cell}) sources->fill(0);
    flow.p.fill(9.81f * 0.7f);
    flow.iwet.fill(1);
    flow.iwet(boundary.cells(2)) = 0;
    timing.ramp = 0.5f;
    testing::internal::CaptureStdout();
    for (int step = 0; step < 3; ++step) bound_eval();
    const std::string console = testing::internal::GetCapturedStdout(), gap = "Could not fill-in gap";
    EXPECT_NE(console.find(gap), console.npos);
    EXPECT_EQ(console.find(gap), console.rfind(gap)) << console;
    for (const float level : boundary.wse_now) EXPECT_NEAR(level, 0.7f, 1e-6f);
}

// The time for which the next waves want the level may lie behind the parent's last record, and before the
// clock after a hot start.
TEST(NestedBoundary, LooksAheadAndLeavesTheRunAlone) {
    for (auto* write_parent : {cartesian_sea, telescoping_sea, adcirc_sea}) {
        const temp_folder folder;
        bnd_parent_rec parent;
        write_parent(folder, parent);
        make_child(folder, parent);
        const bnd_nest_wse_rec &levels = bnd.nest_wse[0], &both = bnd.nest_wsevel[0];
        const auto sea_then = [&](double hours) {
            double sum = 0.0;
            for (const bnd_nest_wse_rec* boundary : {&levels, &both}) {
                const int middle = boundary->ncells / 2;
                sum += sea_level(boundary->cell_x(middle), boundary->cell_y(middle), hours);
            }
            return sum / 2.0;
        };
        constexpr float end = float(parent_hours - hours_before);
        const std::pair<float, float> times[] = {{1.5f, 1.0f}, {1.5f, 1.5f},  {1.5f, 4.0f},  {4.1f, 4.1f},
                                                 {4.1f, 8.3f}, {8.5f, 12.0f}, {8.5f, 13.5f}, {8.5f, 30.0f}};
        for (const auto& [clock, asked] : times) {
            timing.time_hrs = clock;
            bound_eval();
            const array1<float> now = levels.wse_now;
            EXPECT_NEAR(bound_wse_at_time(3600.0 * asked), sea_then(std::min(asked, end)), 3e-5) << asked;
            bound_eval();
            EXPECT_TRUE(std::ranges::equal(now, levels.wse_now)) << clock;
            expect_sea(levels, clock);
        }
        timing.ramp = 0.25f;
        EXPECT_NEAR(bound_wse_at_time(3600.0 * 8.3), 0.25 * sea_then(8.3), 3e-5);
    }
}

// The parent's western edge crosses the small grid.
TEST(NestedBoundary, CellsOutsideTheParentAreCountedBeforeTheStart) {
    const temp_folder folder;
    bnd_parent_rec parent;
    cartesian_sea(folder, parent);
    testing::internal::CaptureStdout();
    make_child(folder, parent, 571, 30);
    const std::string console = testing::internal::GetCapturedStdout();
    for (const char* number : {"2 of 3", "4 of 4"})
        EXPECT_NE(console.find(std::string("lie outside its parent\n  ") + number), std::string::npos)
            << console;
}

TEST(NestedBoundary, FastCurrentsAreReportedAndKept) {
    const temp_folder folder;
    bnd_parent_rec parent;
    cartesian_sea(folder, parent);
    make_child(folder, parent);
    bound_eval();
    bnd_nest_wsevel_rec& both = bnd.nest_wsevel[0];
    both.u_buf(2, 1) = 3.5f;
    both.v_buf(3, 1) = -3.0f;
    testing::internal::CaptureStdout();
    nest_interp_vel(bnd.parents[0], both, timing.time_hrs);
    const std::string console = testing::internal::GetCapturedStdout();
    for (const char* heading : {"velocities", "velocities found"})
        EXPECT_NE(console.find(std::string("Large forcing ") + heading + "\n   Cell: 2\n   Velocities: 3.5"),
                  std::string::npos)
            << console;
    EXPECT_EQ(console.find("Cell: 3"), std::string::npos);
    EXPECT_EQ(both.u_now(2), 3.5f);
}

TEST(NestedBoundary, OneCallDoesTheSame) {
    for (auto* write_parent : {cartesian_sea, adcirc_sea}) {
        const temp_folder folder;
        bnd_parent_rec parent;
        write_parent(folder, parent);
        make_child(folder, parent);
        const bnd_nest_wse_rec& expected = bnd.nest_wse[0];
        bnd_nest_wse_rec boundary;
        boundary.ncells = expected.ncells;
        boundary.cell_x = expected.cell_x;
        boundary.cell_y = expected.cell_y;
        const bool flow_model = !parent.control_file.empty();
        const float angle =
            flow_model ? nest_setup_kor(parent, boundary) : nest_setup_adcirc(parent, boundary);
        EXPECT_NEAR(angle, (flow_model ? 285 : 305) * M_PI / 180, 1e-5);
        const auto equal = [](const auto& a, const auto& b) {
            return std::equal(a.begin(), a.end(), b.begin(), b.end());
        };
        EXPECT_TRUE(equal(boundary.interp_idx, expected.interp_idx));
        EXPECT_TRUE(equal(boundary.interp_coef, expected.interp_coef));
        if (flow_model) continue;
        parent.wse_sol_file = folder.write("sol.h5", "");
        bnd_parent_rec of_a_run = parent;
        bound_setup(of_a_run);
        EXPECT_EQ(of_a_run.wse_sol_path, "Datasets/Water Surface Elevation (63)");
        parent.wse_sol_file = "none.63";
        EXPECT_EQ(fatal_message([&] { nest_setup_adcirc(parent, boundary); }),
                  "Could not find parent water level solution file:\nnone.63\n");
    }
}

TEST(NestedBoundary, WritesItsLevelsToLookAt) {
    const temp_folder folder;
    bnd_parent_rec parent;
    cartesian_sea(folder, parent);
    make_child(folder, parent);
    bnd_nest_wsevel_rec& both = bnd.nest_wsevel[0];
    both.wse_out = both.vel_out = true;
    both.wse_out_file = folder.file("levels.tsd");
    both.vel_out_file = folder.file("currents.tsd");
    for (const float hours : {0.0f, 1.5f, 2.5f}) {
        timing.time_hrs = hours;
        bound_eval();
    }
    const auto times = [](const std::string& file) {
        std::vector<float> found;
        text_stream in(file);
        std::string_view line;
        in.next_line(line);
        in.next_line(line);
        while (in.next_line(line)) read_free(line, found.emplace_back());
        return found;
    };
    EXPECT_EQ(times(both.wse_out_file), (std::vector<float>{0, 3600, 7200, 10800, 14400}));
    EXPECT_EQ(times(both.vel_out_file), (std::vector<float>{0, 3600, 7200, 10800}));
    // As a boundary with a series for each cell takes them: along this grid's axes
    const tsd_series written = tsd_read(both.vel_out_file);
    for (int j = 1; j <= both.ncells; ++j) {
        const current c = turned(sea_current(both.cell_x(j), both.cell_y(j), 0.0), grid.grid_angle);
        EXPECT_NEAR(written.values(1, 2 * j - 1), c.east, 1e-4);
        EXPECT_NEAR(written.values(1, 2 * j), c.north, 1e-4);
    }
}

// The parent's western edge crosses the small grid: one cell of the first string lies inside, none of the
// second.
TEST(NestedBoundary, WrittenLevelsHaveNoGaps) {
    const temp_folder folder;
    bnd_parent_rec parent;
    cartesian_sea(folder, parent);
    make_child(folder, parent, 571, 30);
    auto &levels = bnd.nest_wse[0], &outside = static_cast<bnd_nest_wse_rec&>(bnd.nest_wsevel[0]);
    levels.wse_out = outside.wse_out = true;
    levels.wse_out_file = folder.file("levels.tsd");
    outside.wse_out_file = folder.file("outside.tsd");
    testing::internal::CaptureStdout();
    for (int step = 0; step < 3; ++step) bound_eval();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");  // the set-up has said it
    const tsd_series written = tsd_read(levels.wse_out_file);
    for (int j = 1; j <= levels.ncells; ++j) EXPECT_NEAR(written.values(1, j), levels.wse_now(j), 1e-4f);
    EXPECT_EQ(text_stream(outside.wse_out_file).line_count(), 2);  // its heading
}

TEST(ParentSolution, BuffersTheRecordsAroundTheClock) {
    const temp_folder folder;
    bnd_parent_rec parent;
    cartesian_sea(folder, parent);
    make_child(folder, parent);
    const struct {
        int order;
        float offset, clock;
        std::vector<float> times;
    } cases[] = {
        {1, 0, 0.999f, {0, 1}}, {1, 0, 1, {1, 2}},          {2, 0, 0, {0, 1, 2}}, {2, -2, 0, {0, 1, 2}},
        {2, -2, 3, {3, 4, 5}},  {3, 0, 1.5f, {0, 1, 2, 3}}, {1, 2, 0, {2, 3}},  // the parent begins later
    };
    for (const auto& test : cases) {
        parent = bnd.parents[0];
        parent.wse_times.alloc(test.order + 1);
        parent.wse_buf.alloc(parent.npar, test.order + 1);
        parent.time_offset = test.offset;
        timing.time_hrs = test.clock;
        nest_read_wse(parent);
        for (int k = 0; k <= test.order; ++k) EXPECT_FLOAT_EQ(parent.wse_times(k + 1), test.times[k]);
    }
    parent = bnd.parents[0];
    parent.wse_sol_file = "sea.H5";
    EXPECT_EQ(fatal_message([&] { nest_read_wse(parent); }), "Format not understood for file:\nsea.H5\n");
}

TEST(ParentSolution, OneOfAnotherGridIsRefused) {
    const struct {
        void (*write_parent)(const temp_folder&, bnd_parent_rec&);
        std::function<void(const temp_folder&)> write_other_grid;
        const char* sizes;
    } cases[] = {
        {cartesian_sea,
         [](const temp_folder& folder) { write_cartesian_grid(folder.file("sea.h5"), 11, 10, sea_options); },
         "Values: 120, cells or nodes: 110"},
        {adcirc_sea,
         [](const temp_folder& folder) {
             adcirc_write_grid(folder.file("sea.14"), "sea", lattice_mesh(20, 19, -1000, -1500, 250));
         },
         "Values: 400, cells or nodes: 380"},
    };
    for (const auto& test : cases) {
        const temp_folder folder;
        bnd_parent_rec parent;
        test.write_parent(folder, parent);
        test.write_other_grid(folder);
        make_child(folder, parent);
        const std::string message = fatal_message(bound_eval);
        EXPECT_TRUE(message.starts_with("The parent solution does not belong to the parent grid")) << message;
        EXPECT_NE(message.find(test.sizes), std::string::npos) << message;
    }
}

TEST(ParentSolution, OneThatBeginsAfterTheRunIsReported) {
    for (auto* write_parent : {cartesian_sea, adcirc_sea})
        for (const auto& [start, warnings] : {std::pair{24.0f, 0}, {30.0f, 2}}) {  // of levels and currents
            const temp_folder folder;
            bnd_parent_rec parent;
            write_parent(folder, parent);
            parent.time_offset = start;
            make_child(folder, parent);
            timing.time_end = 24.0f * 3600.0f;
            testing::internal::CaptureStdout();
            nest_check_span(24.0f);
            const std::string console = testing::internal::GetCapturedStdout();
            EXPECT_EQ(count_of(console, "A series begins after the end of the run:\n  " + folder.file("")),
                      warnings);
            EXPECT_EQ(count_of(console, "It spans 30 h and later, the run 0 to 24 h"), warnings) << console;
        }
}

TEST(ParentSolution, RepeatedTimesCountOnce) {
    const temp_folder folder;
    bnd_parent_rec parent;
    parent.npar = 1;
    parent.time_scale = 1.0 / 3600.0;
    parent.wse_times.alloc(3);
    parent.wse_buf.alloc(1, 3);
    std::string text = "continued twice\n1\n";
    for (int hour : {0, 0, 1, 2, 1, 2, 3, 4}) text += std::to_string(3600 * hour) + "\n1 0.5\n";
    parent.wse_sol_file = folder.write("fort.63", text);
    for (float hours : {0.0f, 1.5f}) {
        timing.time_hrs = hours;
        nest_read_wse(parent);
        for (int k = 1; k <= 3; ++k) EXPECT_FLOAT_EQ(parent.wse_times(k), std::floor(hours) + k - 1);
    }
}

// Files end within a record, or with times that have come before.
TEST(ParentSolution, ItsLastWholeRecordHoldsForThoseWhoLookAhead) {
    for (const char* tail : {"", "10800\n1", "3600\n1 0.1\n7200\n1 0.2\n"}) {
        const temp_folder folder;
        bound_default();
        bnd_parent_rec& parent = bnd.parents.emplace_back();
        parent.npar = 1;
        parent.time_scale = 1.0 / 3600.0;
        parent.wse_times.alloc(3);
        parent.wse_buf.alloc(1, 3);
        parent.wse_sol_file =
            folder.write("fort.63", std::string("sea\n1\n0\n1 0.0\n3600\n1 0.1\n7200\n1 0.2\n") + tail);
        bnd_nest_wse_rec boundary;
        boundary.parent = boundary.ncells = 1;
        boundary.interp_idx.alloc_range(0, 3, 1, 1, 1);
        boundary.interp_coef.alloc(3, 1, 1.0f);
        boundary.wse_times.alloc(3);
        boundary.wse_buf.alloc(1, 3);
        boundary.wse_now.alloc(1);
        for (const auto& [hours, level] :
             {std::pair{0.5f, 0.05f}, {1.5f, 0.15f}, {2.5f, 0.2f}, {99.0f, 0.2f}}) {
            nest_look_ahead(boundary, hours);
            EXPECT_NEAR(boundary.wse_now(1), level, 1e-6f) << hours << tail;
        }
    }
}

// ---- Missing values

TEST(NestedInterpolation, ParentCellsWithoutAValueDoNotCount) {
    bnd_nest_wse_rec boundary;
    boundary.ncells = 1;
    boundary.interp_idx.alloc_range(0, 4, 1, 1);
    boundary.interp_coef.alloc(4, 1, 0.25f);
    for (int k = 0; k <= 4; ++k) boundary.interp_idx(k, 1) = k == 0 ? 4 : k;
    const auto mean = [&](std::array<float, 4> parent) {
        float value = 0.0f;
        nest_interp_stencil(boundary, no_level, parent.data(), &value);
        return value;
    };
    EXPECT_FLOAT_EQ(mean({1, -999, 2, 3}), 2.0f);
    EXPECT_EQ(mean({-999, -999, -999, -999}), no_level);
    boundary.interp_coef.fill(1e-5f);
    EXPECT_EQ(mean({1, 1, 1, 1}), no_level);
}

// Outside the edge lie a listed cell on land and a flat; the boundary cell lies in deep water.
TEST(NestedInterpolation, WaterOnAFlatAboveTheSeaDoesNotCount) {
    enum { land = 1, flat, deep };
    bnd_nest_wse_rec boundary;
    boundary.ncells = 1;
    boundary.interp_idx.alloc_range(0, 2, 1, 1);
    boundary.idx_at_cell.alloc_range(0, 2, 1, 1);
    for (auto* coef : {&boundary.interp_coef, &boundary.coef_at_cell}) coef->alloc(2, 1, 0.5f);
    boundary.coef_at_cell(2, 1) = 0.6f;
    for (const auto& [k, outside, at_cell] : {std::array{0, 2, 2}, {1, land, flat}, {2, flat, deep}}) {
        boundary.interp_idx(k, 1) = outside;
        boundary.idx_at_cell(k, 1) = at_cell;
    }
    const struct {
        float on_flat, at_sea, expected;
        float sea_bed = -6.0f;
    } cases[] = {{1.0f, 1.1f, 1.0f},
                 {0.46f, -1.0f, -1.0f},
                 {-999.0f, -1.0f, -1.0f},
                 {0.46f, -1.0f, 0.46f, 6.0f}};  // a bed above its own water tells nothing
    for (const auto& c : cases) {
        const float levels[] = {-999.0f, c.on_flat, c.at_sea};
        float value = 0.0f;
        nest_interp_stencil(boundary, no_level, levels, &value, list({999.0f, 0.4f, c.sea_bed}));
        EXPECT_FLOAT_EQ(value, c.expected);
    }
}

// Between two cells in deep water lies a flat, where neighbours of the parent's cells still drain at 0.4 m.
TEST(NestedInterpolation, WhereTheParentIsDryTheRestOfTheStringCounts) {
    constexpr float dry = -999.0f, draining = 0.4f;
    bnd_nest_wse_rec boundary;
    boundary.ncells = 4;
    boundary.cells = list({1, 2, 3, 4});
    boundary.idx_at_cell.alloc_range(0, 1, 1, 4, 1);
    boundary.coef_at_cell.alloc(1, 4, 1.0f);
    for (int j = 1; j <= 4; ++j) boundary.idx_at_cell(1, j) = j;
    const array1<float> beds = list({-5.0f, 0.3f, 0.1f, -5.0f});
    const struct {
        std::array<float, 4> parent, own_beds, expected;
    } cases[] = {{{-1, dry, dry, -1}, {-5, -2, 0.2f, -5}, {-1, -1, 0.2f, -1}},  // the second is a gully here
                 {{1, dry, dry, 1}, {-5, 0, 0, -5}, {1, 0.3f, 0.1f, 1}},
                 {{dry, dry, dry, dry}, {0, 0, 0, 0}, {draining, draining, draining, draining}}};
    for (const auto& c : cases) {
        grid.zb.alloc(4, 4);
        std::ranges::copy(c.own_beds, grid.zb.begin());
        std::array<float, 4> levels = c.parent;
        std::ranges::replace(levels, dry, draining);
        nest_drain_flats(boundary, c.parent.data(), levels.data(), beds);
        EXPECT_EQ(levels, c.expected) << c.parent[0];
    }
}

TEST(NestedInterpolation, GapsTakeTheLevelsBesideThem) {
    const float x = no_level;
    const std::pair<std::vector<float>, std::vector<float>> cases[] = {
        {{1, x, x, 4, x}, {1, 2, 3, 4, 4}},
        {{x, x, 5}, {5, 5, 5}},
        {{x, x}, {x, x}},
    };
    for (const auto& [given, expected] : cases) {
        array1<float> levels(int(given.size()));
        std::copy(given.begin(), given.end(), levels.begin());
        nest_fill_gaps(levels);
        EXPECT_EQ(std::vector<float>(levels.begin(), levels.end()), expected);
    }
}

TEST(NestedInterpolation, ARecordWithoutALevelIsBridged) {
    bnd_parent_rec parent;
    parent.wse_times = list({0.0f, 1.0f, 2.0f});
    parent.wse_buf.alloc(1, 3);
    flow.iwet.alloc(1, 1);
    const auto level = [&](std::array<float, 3> records, float hours) {
        std::copy(records.begin(), records.end(), parent.wse_buf.begin());
        bnd_nest_wse_rec boundary;
        boundary.ncells = 1;
        boundary.cells.alloc(1, 1);
        boundary.interp_idx.alloc_range(0, 3, 1, 1, 1);
        boundary.interp_coef.alloc(3, 1, 1.0f);
        boundary.wse_times.alloc(3);
        boundary.wse_buf.alloc(1, 3);
        boundary.wse_now.alloc(1);
        nest_interp_wse(parent, boundary, hours);
        return boundary.wse_now(1);
    };
    const float x = no_level;
    EXPECT_NEAR(level({1.0f, x, 1.2f}, 0.9f), 1.09f, 1e-6f);
    EXPECT_EQ(level({x, 1.0f, 1.2f}, 0.5f), 1.0f);
    EXPECT_EQ(level({1.0f, x, x}, 0.5f), 1.0f);
    EXPECT_NEAR(level({0.0f, 1.0f, 4.0f}, 0.5f), 0.25f, 1e-6f);
}

}  // namespace
}  // namespace kor
