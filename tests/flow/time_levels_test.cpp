#include <gtest/gtest.h>

#include <cmath>

#include "base/messages.h"
#include "flow/flow.h"
#include "grid/grid.h"
#include "state/sal_state.h"
#include "state/sed_state.h"

namespace kor {
namespace {

class TimeLevels : public testing::Test {
  protected:
    void allocate(float implicit_weight) {
        grid = grid_def{};
        grid.ncells = 5;
        grid.ncells_total = 7;
        grid.grid_ni = 3, grid.grid_nj = 2;
        flow = flow_state{};
        timing = time_state{};
        timing.implicit_weight = implicit_weight;
        flow_alloc();
    }
    ~TimeLevels() override {
        sed = sed_state{};
        salinity = sal_state{};
        flow = flow_state{};
        timing = time_state{};
        grid = grid_def{};
    }
};

TEST_F(TimeLevels, HoldTheLastThreeStates) {
    allocate(1.0f);
    const int n = grid.ncells_total;
    sed.calc_sedtrans = salinity.calc_salinity = true;
    sed.single_grain_size = false;
    grid.zb.alloc(n);
    sed.zb1.alloc(n);
    for (array2<float>* a : {&sed.Ctk, &sed.Ctk1, &sed.Ctk2, &sed.btk, &sed.btk1, &sed.btk2, &sed.pbk1})
        a->alloc(n, 2);
    sed.pbk.alloc(n, 2, 3);
    for (array2<float>* a : {&sed.db, &sed.db1}) a->alloc(n, 3);
    for (cell_array<float>* a : {&salinity.sal, &salinity.sal1, &salinity.sal2}) a->alloc(n);

    // State s has the value 1000 s + place in every array.
    const auto fill = [](auto& field, int s) {
        float place = 0;
        for (float& value : field) value = 1000.0f * float(s) + ++place;
    };
    for (int s = 1; s <= 3; ++s) {
        for (auto* a :
             {&flow.u, &flow.v, &flow.p, &flow.h, &flow.pp, &flow.dppx, &flow.dppy, &grid.zb, &salinity.sal})
            fill(*a, s);
        for (auto* a : {&flow.flux, &sed.Ctk, &sed.btk, &sed.db}) fill(*a, s);
        fill(sed.pbk, s);
        flow.iwet.fill(s % 2);
        flow_update();
    }
    const auto is_state = [](const auto& field, int s) {
        float place = 0;
        for (float value : field)
            if (value != 1000.0f * float(s) + ++place) return false;
        return !field.empty();
    };
    for (auto* a : {&flow.u1, &flow.v1, &flow.p1, &flow.h1, &sed.zb1, &salinity.sal1})
        EXPECT_TRUE(is_state(*a, 3));
    for (auto* a : {&flow.u2, &flow.v2, &flow.p2, &flow.h2, &salinity.sal2}) EXPECT_TRUE(is_state(*a, 2));
    for (auto* a : {&flow.flux1, &sed.Ctk1, &sed.btk1, &sed.db1, &sed.pbk1}) EXPECT_TRUE(is_state(*a, 3));
    for (auto* a : {&sed.Ctk2, &sed.btk2}) EXPECT_TRUE(is_state(*a, 2));
    EXPECT_EQ(flow.iwet1(7), 1);
    EXPECT_EQ(flow.pp(7) + flow.dppx(1) + flow.dppy(4), 0.0f);
    EXPECT_EQ(flow.u(7), 3007.0f);
}

TEST_F(TimeLevels, AreTwoInATwoLevelRunAndInExplicitSchemes) {
    for (int scheme : {0, 1}) {
        allocate(0.0f);
        timing.solution_scheme = scheme;
        timing.implicit_weight = float(scheme);
        flow.u.fill(2.0f);
        flow.pp.fill(1.0f);
        flow_update();
        EXPECT_EQ(flow.u1(7), 2.0f);
        EXPECT_TRUE(flow.u2.empty());
        EXPECT_EQ(flow.pp(1), float(scheme));  // explicit schemes keep it
    }
}

// Row 1 of the grid misses one of its cells, row 3 has none.
TEST_F(TimeLevels, RowAveragesLeaveOutPositionsWithoutACell) {
    allocate(0.0f);
    timing.make_flow_1d = 1;
    grid.full2active.alloc_range(0, 6);
    const int active[] = {0, 1, 2, 0, 0, 3, 0};
    std::copy(std::begin(active), std::end(active), grid.full2active.begin());
    for (int i = 1; i <= 3; ++i) flow.u(i) = flow.v(i) = flow.p(i) = float(i);
    flow_make_1d();
    EXPECT_EQ(flow.u(1), 1.0f);
    EXPECT_EQ(flow.u(2), 2.5f);
    EXPECT_EQ(flow.p(3), 2.5f);
    EXPECT_FLOAT_EQ(flow.uv(3), 2.5f * std::sqrt(2.0f));
}

}  // namespace
}  // namespace kor
