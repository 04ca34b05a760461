// Constituents from databases of every kind, written here from a tide whose two components are linear in
// space: what comes back at any point is known exactly.
#include "boundary/tides/tidal_database.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <filesystem>

#include "base/text.h"
#include "lattice_mesh.h"
#include "state/flow_state.h"
#include "state/grid_def.h"
#include "support/fatal_message.h"
#include "support/temp_folder.h"

namespace kor {
namespace {

constexpr double degree = 0.017453292519943295;

struct tide_vector {
    double amp, phase;  // degrees, 0 to 360
};
// In metres or m/s; `part` tells apart constituents and components.
tide_vector known_tide(double lon, double lat, int part) {
    const double c = 0.6 - 0.05 * part + 0.08 * (lon + 75.0) + 0.03 * (lat - 35.0);
    const double s = -0.1 + 0.02 * part + 0.06 * (lon + 75.0) - 0.04 * (lat - 35.0);
    const double phase = std::atan2(s, c) / degree;
    return {std::hypot(c, s), phase < 0 ? phase + 360 : phase};
}

// The databases write files into the working directory.
class TidalDatabase : public testing::Test {
  protected:
    TidalDatabase() {
        std::filesystem::current_path(folder_.path());
        grid = {};
        grid.grid_proj = geographic_nad83();
        grid.grid_angle = 330.0f;
        timing = {};
        timing.start_date[0] = 2000;
    }
    ~TidalDatabase() override { std::filesystem::current_path(before_); }

    template <class Record>
    Record boundary(const char* name, const std::vector<std::pair<float, float>>& cells) const {
        Record record;
        record.db_name = name;
        record.db_path = folder_.file("") + "\\";
        record.db_proj = geographic_nad83();
        record.ncells = int(cells.size());
        record.cell_x.alloc(record.ncells);
        record.cell_y.alloc(record.ncells);
        for (int j = 1; j <= record.ncells; ++j) std::tie(record.cell_x(j), record.cell_y(j)) = cells[j - 1];
        return record;
    }

    void write_mesh_database(const std::string& base, double m2_speed = 28.9841042,
                             int missing_node = 0) const {
        const adcirc_mesh mesh = lattice_mesh(10, 10, -77.0, 33.0, 0.5);
        adcirc_write_grid(folder_.file(base + ".grd"), "mesh", mesh);
        std::string text = "2\n";
        char line[200];
        for (const auto& [name, speed] : {std::pair{"M2", m2_speed}, {"STEADY", 0.0}}) {
            std::snprintf(line, sizeof line, "%.12f 1.0 0.0 %s\n", speed / 206264.8, name);
            text += line;
        }
        text += std::to_string(mesh.x.extent()) + "\n";
        for (int n = 1; n <= mesh.x.extent(); ++n)
            for (int component = 0; component < 3; ++component) {
                if (component == 0) text += std::to_string(n == missing_node ? 9999 : n);
                for (int c = 0; c < 2; ++c) {
                    const tide_vector tide = known_tide(mesh.x(n), mesh.y(n), 2 * component + c);
                    std::snprintf(line, sizeof line, " %.7f %.5f", tide.amp, tide.phase);
                    text += line;
                }
                text += "\n";
            }
        folder_.write(base + ".tdb", text);
    }

    // Columns from lon0 on; the last one is not in the file when a record has no room for it.
    void write_lonlat(
        const std::string& name, double lon0, double dlon, int nlon, int extra_records, int part,
        const std::function<bool(int i, int j)>& land = [](int, int) { return false; }) const {
        constexpr int nlat = 5;
        std::string text, amp, phase;
        char value[200];
        std::snprintf(value, sizeof value, "%g %g\n33 37\n%g 1\n%d %d\n999 999\n", lon0,
                      lon0 + dlon * (nlon - 1), dlon, nlon, nlat);
        text = value;
        for (int j = 1; j <= nlat; ++j) {
            for (int block = 0; block < nlon / 30; ++block) {
                amp = phase = "";
                for (int i = 30 * block + 1; i <= 30 * block + 30; ++i) {
                    double lon = lon0 + (i - 1) * dlon;
                    if (lon > 180) lon -= 360;
                    tide_vector tide = known_tide(lon, 32 + j, part);
                    if (land(i, j)) tide = {9.99, 999};
                    const char* separator = i % 10 == 0 ? "\n" : " ";
                    std::snprintf(value, sizeof value, "%.5f%s", 100 * tide.amp, separator);
                    amp += value;
                    std::snprintf(value, sizeof value, "%.5f%s", tide.phase, separator);
                    phase += value;
                }
                text += amp + phase;
            }
            for (int k = 0; k < extra_records; ++k) text += "no values here\n";
        }
        folder_.write(name, text);
    }

    const std::filesystem::path before_ = std::filesystem::current_path();
    const temp_folder folder_;
};

void expect_tide(const array2<float>& amp, const array2<float>& phase, int j, int c, tide_vector tide) {
    EXPECT_NEAR(amp(j, c), tide.amp, 2e-5) << j;
    EXPECT_NEAR(std::remainder(phase(j, c) - tide.phase * degree, 2 * M_PI), 0.0, 1e-4) << j;
}

const std::vector<std::pair<float, float>> coast = {{-75.3f, 35.1f}, {-75.2f, 35.1f}, {-74.0f, 36.0f}};

TEST_F(TidalDatabase, MeshDatabasesGiveLevelsAndCurrents) {
    for (const auto& [name, base] : {std::pair{"EC2001", "ec2001"}, {"ENPAC2003", "EnPac2003"}}) {
        write_mesh_database(base);
        auto with_currents = boundary<bnd_tdb_wsevel_rec>(name, coast);
        bound_tidal_db_init(with_currents);
        auto levels = boundary<bnd_tdb_wse_rec>(name, coast);
        for (float& longitude : levels.cell_x) longitude += 360.0f;
        levels.cons_req = {"K1"};  // these databases give all that they have
        bound_tidal_db_init(levels);

        EXPECT_EQ(with_currents.cons_name, (std::vector<std::string>{"M2", "STEADY"}));
        for (const bnd_tdb_wse_rec* tide :
             std::initializer_list<const bnd_tdb_wse_rec*>{&with_currents, &levels}) {
            ASSERT_EQ(tide->ncons, 2);
            EXPECT_NEAR(tide->speed(1), 0.505868f, 1e-6f);
            EXPECT_FLOAT_EQ(tide->nodal_f(1), 1.022f);
            EXPECT_NEAR(tide->eq_arg(1), 134.705 * degree, 1e-4);
            EXPECT_EQ(tide->speed(2), 0.0f);
            EXPECT_EQ(tide->nodal_f(2), 1.0f);
            for (int j = 1; j <= 3; ++j)
                for (int c = 1; c <= 2; ++c)
                    expect_tide(tide->amp, tide->phase, j, c,
                                known_tide(coast[j - 1].first, coast[j - 1].second, c - 1));
        }
        for (int j = 1; j <= 3; ++j) {
            const auto [lon, lat] = coast[j - 1];
            expect_tide(with_currents.u_amp, with_currents.u_phase, j, 2, known_tide(lon, lat, 3));
            expect_tide(with_currents.v_amp, with_currents.v_phase, j, 1, known_tide(lon, lat, 4));
        }
        EXPECT_EQ(with_currents.vel_angle, 330.0f);
    }
}

TEST_F(TidalDatabase, CellsInOneElementOrOutsideTheMesh) {
    write_mesh_database("ec2001");
    // Both cells lie on one meridian, in one element whose corners are far away; the third lies in none.
    const std::vector<std::pair<float, float>> cells = {{-74.8f, 35.1f}, {-74.8f, 35.12f}};
    auto levels = boundary<bnd_tdb_wse_rec>("EC2001", cells);
    bound_tidal_db_init(levels);
    expect_tide(levels.amp, levels.phase, 2, 1, known_tide(-74.8, 35.12, 0));
    auto outside = boundary<bnd_tdb_wse_rec>("EC2001", {cells[0], {-60.0f, 35.0f}});
    bound_tidal_db_init(outside);
    for (int j : {1, 2}) expect_tide(outside.amp, outside.phase, j, 1, known_tide(-74.8, 35.1, 0));

    auto far_away = boundary<bnd_tdb_wsevel_rec>("EC2001", {{10.0f, 55.0f}, {10.1f, 55.0f}});
    testing::internal::CaptureStdout();
    bound_tidal_db_init(far_away);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("EC2001\n  Cells: 2 of 2\n  They have no tide"),
              std::string::npos);
    for (const auto* amp : {&far_away.amp, &far_away.u_amp, &far_away.v_amp}) EXPECT_EQ((*amp)(2, 2), 0.0f);
}

TEST_F(TidalDatabase, LonLatDatabasesGiveTheirConstituents) {
    const struct {
        const char *name, *ending;
        double lon0;
        int extra_records;
        std::vector<std::string> constituents;
    } kinds[] = {
        {"LEPROVOST",
         ".legi",
         -90,
         0,
         {"M2", "S2", "N2", "K1", "O1", "NU2", "MU2", "2N2", "Q1", "T2", "P1", "L2", "K2"}},
        {"FES952", ".fes95.2", 270, 0, {"M2", "S2", "N2", "K1", "O1", "2N2", "Q1", "K2"}},
        {"FES2004",
         "_fes2004.asc",
         270,
         2,
         {"M2", "S2", "N2", "K1", "M4", "O1", "2N2", "S1", "MM", "MF", "Q1", "P1", "K2"}},
    };
    for (const auto& kind : kinds) {
        int part = 0;
        for (const std::string& name : kind.constituents)
            write_lonlat(name + kind.ending, kind.lon0, 1.0, 30, kind.extra_records, part++);
        auto levels = boundary<bnd_tdb_wse_rec>(kind.name, coast);
        bound_tidal_db_init(levels);
        EXPECT_EQ(levels.cons_name, kind.constituents);
        EXPECT_NEAR(levels.speed(1), 0.505868f, 1e-6f);
        EXPECT_NEAR(levels.speed(4), 15.041069 * degree, 1e-6f);
        for (int c = 1; c <= levels.ncons; ++c)
            for (int j = 1; j <= 3; ++j)
                expect_tide(levels.amp, levels.phase, j, c,
                            known_tide(coast[j - 1].first, coast[j - 1].second, c - 1));
    }
    const std::string extract = read_text_file("FES2004_M2_Amp.xyz");
    EXPECT_EQ(extract.substr(0, 9 + 9), "  -90.000   33.000");
}

// Databases write Mf and Mm, and some systems all names in one case.
TEST_F(TidalDatabase, FilesAndConstituentsAreFoundInAnyCase) {
    const struct {
        const char *database, *requested;
        std::vector<const char*> files;  // the first is the right one
        double speed;
    } cases[] = {
        {"FES2004", "MF", {"Mf_fes2004.asc"}, 1.0980331},
        {"FES2004", "Mm", {"MM_FES2004.ASC"}, 0.5443747},
        {"LEPROVOST", "k1", {"k1.legi", "K1.legi"}, 15.041069},
        {"LEPROVOST", "Steady", {"STE.legi"}, 0.0},
    };
    for (const auto& test : cases) {
        for (int part = 0; const char* file : test.files)
            write_lonlat(file, -90, 1, 30, std::string_view(test.database) == "FES2004" ? 2 : 0, part++);
        auto levels = boundary<bnd_tdb_wse_rec>(test.database, {{-75.0f, 35.0f}});
        levels.cons_req = {test.requested};
        bound_tidal_db_init(levels);
        expect_tide(levels.amp, levels.phase, 1, 1, known_tide(-75, 35, 0));
        EXPECT_NEAR(levels.speed(1), test.speed * degree, 1e-7) << test.requested;
    }
}

TEST_F(TidalDatabase, GridsAroundTheEarthAndLand) {
    const auto level_at = [&](float lon, float lat, const char* name = "M2") {
        auto levels = boundary<bnd_tdb_wse_rec>("LEPROVOST", {{lon, lat}});
        levels.cons_req = {name};
        bound_tidal_db_init(levels);
        return levels.amp(1, 1) * std::cos(levels.phase(1, 1));
    };
    const auto cosine = [](double lon, double lat) {
        const tide_vector tide = known_tide(lon, lat, 0);
        return tide.amp * std::cos(tide.phase * degree);
    };
    for (int nlon : {30, 31}) {  // with and without a last column that repeats the first
        write_lonlat("M2.legi", 0, 12, nlon, 0, 0);
        EXPECT_NEAR(level_at(-3.0f, 35.0f), 0.25 * cosine(-12, 35) + 0.75 * cosine(0, 35), 1e-5) << nlon;
        EXPECT_NEAR(level_at(357.0f, 37.0f), 0.25 * cosine(-12, 37) + 0.75 * cosine(0, 37), 1e-5) << nlon;
    }
    write_lonlat("M2.legi", -90, 1, 30, 0, 0, [](int i, int j) { return i == 11 && j == 3; });
    EXPECT_NEAR(level_at(-80.0f, 34.0f), cosine(-80, 34), 1e-5);  // on a node
    EXPECT_NEAR(level_at(-80.5f, 34.5f), (cosine(-81, 34) + cosine(-80, 34) + cosine(-81, 35)) / 3, 1e-5);
    EXPECT_EQ(level_at(-80.0f, 35.0f), 0.0f);  // land, with no other cell beside it
    EXPECT_EQ(level_at(-60.5f, 35.0f), 0.0f);  // beyond the last column
    EXPECT_EQ(level_at(-80.0f, 37.5f), 0.0f);
    write_lonlat("2SM.legi", -90, 1, 30, 0, 0);
    EXPECT_NEAR(level_at(-80.0f, 34.0f, "2SM2"), cosine(-80, 34), 1e-5);
}

TEST_F(TidalDatabase, CellsOnLandTakeTheTideOfTheNearestCell) {
    write_lonlat("M2.legi", -90, 1, 30, 0, 0, [](int i, int) { return i <= 11; });  // west of 79 degrees
    auto levels = boundary<bnd_tdb_wse_rec>(
        "LEPROVOST", {{-82.0f, 35.0f}, {-81.0f, 35.0f}, {-78.5f, 35.0f}, {-77.0f, 35.0f}});
    levels.cons_req = {"M2"};
    bound_tidal_db_init(levels);
    for (int j : {1, 2, 3}) expect_tide(levels.amp, levels.phase, j, 1, known_tide(-78.5, 35, 0));
    expect_tide(levels.amp, levels.phase, 4, 1, known_tide(-77, 35, 0));
}

TEST_F(TidalDatabase, SmoothAlongTheBoundary) {
    write_mesh_database("ec2001");
    auto levels =
        boundary<bnd_tdb_wse_rec>("EC2001", {{-75, 35}, {-74, 35}, {-75, 35}, {-74, 35}, {-75, 35}});
    levels.ssmooth_iter = 1;
    levels.ssmooth_width = 4;
    bound_tidal_db_init(levels);
    EXPECT_EQ(levels.ssmooth_width, 5);
    expect_tide(levels.amp, levels.phase, 1, 1, known_tide(-75, 35, 0));  // the ends stay
    expect_tide(levels.amp, levels.phase, 2, 1, known_tide(-75 + 1.0 / 3.0, 35, 0));
    expect_tide(levels.amp, levels.phase, 3, 1, known_tide(-75 + 2.0 / 5.0, 35, 0));
}

TEST_F(TidalDatabase, WhatDoesNotFitStopsTheRun) {
    const auto message = [&](const char* name, std::vector<std::string> requested = {"M2"}) {
        auto levels = boundary<bnd_tdb_wse_rec>(name, coast);
        levels.cons_req = std::move(requested);
        const std::string text = fatal_message([&] { bound_tidal_db_init(levels); });
        return trimmed(text.substr(0, text.find('\n')));
    };
    write_mesh_database("ec2001", 28.99);
    EXPECT_EQ(message("EC2001"), "Invalid tidal constituent");
    write_mesh_database("ec2001", 28.9841042, 45);
    EXPECT_EQ(message("EC2001"), "Tidal database without values for a node of its grid");
    folder_.write("ec2001.tdb", "39\n");
    EXPECT_EQ(message("EC2001"), "Maximum number of constituents exceeded in");
    folder_.write("ec2001.tdb", "0\n");
    EXPECT_EQ(message("EC2001"), "Problem reading tidal database file:");
    EXPECT_EQ(message("NONE"), "Invalid Tidal Database Name");
    EXPECT_EQ(message("FES99", {}), "Invalid Tidal Database Name");
    EXPECT_EQ(message("LEPROVOST").substr(0, 36), "Could not find tidal database file: ");
    for (const char* header : {"0 9\n0 4\n0 1\n30 5\n9 9\n", "0 9\n0 4\n1 1\n1 5\n9 9\n",
                               "0 9\n0 4\n1 1\n40 5\n9 9\n", "0 9\n0 4\n1 1\n30 1000000000\n9 9\n"}) {
        folder_.write("M2.legi", header);
        EXPECT_EQ(message("LEPROVOST"), "Problem reading tidal database file:") << header;
    }
    folder_.write("M2.legi", "0 9\n0 4\n1 1\n30 5\n9 8\n");
    EXPECT_EQ(message("LEPROVOST"), " FATAL ERROR: UNDEFa <> UNDEFp");
    EXPECT_EQ(message("TPXO"), "");  // accepted, without any tide
}

TEST_F(TidalDatabase, ConstituentsThatTheProgramDoesNotKnow) {
    for (const char* file : {"STE.legi", "Mtm.legi"}) write_lonlat(file, -90, 1, 30, 0, 0);
    auto levels = boundary<bnd_tdb_wse_rec>("LEPROVOST", coast);
    levels.db_proj = {};  // taken for longitude and latitude
    levels.cons_req = {"STEADY"};
    bound_tidal_db_init(levels);
    EXPECT_EQ(levels.speed(1), 0.0f);
    EXPECT_EQ(levels.db_proj.horizontal_units, 4);
    levels.cons_req = {"STEADY", "Mtm"};  // its speed is not in the files
    const std::string message = fatal_message([&] { bound_tidal_db_init(levels); });
    EXPECT_TRUE(message.starts_with("Tidal constituent without a known speed\n  Name: Mtm\n")) << message;

    write_mesh_database("ec2001");  // here they are
    std::string tides = read_text_file("ec2001.tdb");
    folder_.write("ec2001.tdb", tides.replace(tides.find("M2"), 2, "Mtm"));
    levels = boundary<bnd_tdb_wse_rec>("EC2001", coast);
    bound_tidal_db_init(levels);
    EXPECT_NEAR(levels.speed(1), 0.505868f, 1e-6f);
    EXPECT_EQ(levels.nodal_f(1), 1.0f);
}

}  // namespace
}  // namespace kor
