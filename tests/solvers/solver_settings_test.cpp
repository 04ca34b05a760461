#include <gtest/gtest.h>

#include "solvers/solver_def.h"
#include "state/grid_def.h"
#include "support/take_cards.h"

namespace kor {
namespace {

TEST(SolverSettings, CardsSetTheirFields) {
    solver_names();
    EXPECT_EQ(solver.solver_index, solver_gmres);
    for (const char* line : {"MATRIX_SOLVER 'ICCGSTAB'", "SOLVER_TYPE iccg", "MATRIX_SOLVER LU",
                             "PRES_ITER 12", "VEL_ITER 6", "SEDIMENT_TRANSPORT_ITERATIONS 2",
                             "SOLVER_MAX_ITER 44", "PRES_RELAX 0.7", "VEL_RELAX 0.6", "SOR_CONSTANT 1.5"})
        EXPECT_TRUE(take_cards(solver_cards, line).empty()) << line;
    EXPECT_FALSE(take_cards(solver_cards, "MAX_ITER 3").empty());
    EXPECT_EQ(solver.solver_index, solver_iccgstab);
    const int limits[] = {0, 12, 6, 6, 5, 0};
    for (int ieq = 1; ieq <= 5; ++ieq) {
        EXPECT_EQ(solver.maxit[ieq], limits[ieq]);
        EXPECT_EQ(solver.maxit_base[ieq], limits[ieq]);
    }
    EXPECT_EQ(solver.outer_maxit_base, 44);
    EXPECT_EQ(solver.relax[8], 0.7f);
    EXPECT_EQ(solver.relax[eq_pressure], 1.0f);
    EXPECT_EQ(solver.relax[eq_v], 0.6f);
    EXPECT_EQ(solver.sor_constant, 1.5f);
}

TEST(SolverSettings, LimitsFollowTheSolverWhereNoCardGaveThem) {
    const struct {
        int solver_index, pressure, velocity, sediment, salinity, outer;
    } cases[] = {{0, 40, 10, 10, 10, 0}, {1, 100, 30, 15, 15, 35}, {2, 80, 20, 15, 15, 35},
                 {3, 15, 5, 5, 5, 22},   {4, 20, 5, 3, 3, 22},     {5, 20, 5, 3, 3, 22},
                 {6, 30, 7, 5, 5, 22},   {7, 30, 7, 5, 5, 22},     {8, 30, 7, 5, 5, 22}};
    grid = grid_def{};
    grid.ncells = grid.ncells_total = 25000;
    grid.cell2cell.alloc(4, grid.ncells, grid.ncells + 1);
    for (const auto& c : cases) {
        for (const bool with_cards : {false, true}) {
            solver_names();
            solver.solver_index = c.solver_index;
            take_cards(solver_cards, "PRES_ITER 0");  // counts as not given
            if (with_cards) {
                take_cards(solver_cards, "VEL_ITER 9");
                take_cards(solver_cards, "SEDIMENT_TRANSPORT_ITERATIONS 8");
            }
            solver_init();
            EXPECT_EQ(solver.solver_index, c.solver_index);
            EXPECT_EQ(solver.maxit[eq_pressure], c.pressure);
            EXPECT_EQ(solver.maxit[eq_v], with_cards ? 9 : c.velocity);
            EXPECT_EQ(solver.maxit_base[eq_sediment], with_cards ? 8 : c.sediment);
            EXPECT_EQ(solver.maxit[eq_salinity], c.salinity);  // whatever the sediment was given
            EXPECT_EQ(solver.outer_maxit, c.outer);
        }
    }
}

TEST(SolverSettings, FivePointSolversNeedACartesianOrderOfTheCells) {
    grid = grid_def{};
    grid.ncells = 2;
    grid.cell2cell.alloc(4, 2, 3);
    const auto settled = [](int index) {
        solver_names();
        solver.solver_index = index;
        solver_init();
        return solver.solver_index;
    };
    grid.cell2cell(1, 1) = 2, grid.cell2cell(3, 2) = 1;
    EXPECT_EQ(settled(solver_sip), solver_sip);
    grid.njoint_cells = 1;
    EXPECT_EQ(settled(solver_sip), solver_gmres);
    EXPECT_EQ(solver.maxit[eq_u], 5);
    EXPECT_EQ(settled(solver_iccg), solver_gmres);
    EXPECT_EQ(settled(solver_iccgstab), solver_iccgstab);
    grid.njoint_cells = 0;
    grid.cell2cell.fill(3);
    grid.cell2cell(3, 1) = 2, grid.cell2cell(1, 2) = 1;  // numbered from the north
    EXPECT_EQ(settled(solver_iccg), solver_gmres);
    grid.cell2cell.fill(3);
    grid.ncells_mesh = 2;
    EXPECT_EQ(settled(solver_sip), solver_gmres);
}

}  // namespace
}  // namespace kor
