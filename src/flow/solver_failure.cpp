// What the person needs who has to find out why a model broke down: the state of the cell in which an
// equation could not be solved. A label line names the values of the line below it.
#include <string>

#include "base/fixed_text.h"
#include "base/messages.h"
#include "flow/flow.h"
#include "solvers/solver_def.h"
#include "state/fric_state.h"
#include "state/grid_def.h"
#include "state/sed_state.h"
#include "state/steer_state.h"
#include "state/wave_forcing.h"

namespace kor {

namespace {

class cell_report {
  public:
    void text(const std::string& line) { lines_.push_back(line.empty() ? line : " " + line); }

    template <class... Values>
    void values(std::string_view label, Values... values) {
        text(std::string(label));
        std::string line;
        ((line += " " + free_form(values)), ...);
        lines_.push_back(line);
    }

    // value(k) for k = 1..n
    template <class Value>
    void list(std::string_view label, int n, Value value) {
        text(std::string(label));
        std::string line;
        for (int k = 1; k <= n; ++k) line += " " + free_form(value(k));
        lines_.push_back(line);
    }

    void print() const { diag_print_message(lines_); }

  private:
    message_lines lines_;
};

void add_header(cell_report& report, int i, int equation) {
    static constexpr const char* names[] = {"",           "pressure",           "U-momentum",
                                            "V-momentum", "sediment transport", "salinity transport"};
    report.text("");
    if (equation >= eq_pressure && equation <= eq_salinity)
        report.text("ERROR in solving the " + std::string(names[equation]) + " equation");
    report.text("Iteration: " + free_form(timing.flow_iter));
    report.text("Cell ID: " + free_form(grid_input_number(i)));
    if (grid.grid_type == grid_cartesian) {
        report.text("Global Coordinates:  " + free_form(grid.xglobal(i)) + " " + free_form(grid.yglobal(i)));
        report.text(" i:  " + free_form(grid.cell_i(i)) + " , j:  " + free_form(grid.cell_j(i)));
    } else {
        report.text("Global Coordinates:  " + free_form(grid.x(i)) + " " + free_form(grid.y(i)));
    }
}

void add_flow(cell_report& report, int i) {
    const flow_state& f = flow;
    const int n = grid.ncface(i);
    const auto neighbour = [i](int k) { return grid.cell2cell(k, i); };
    const auto faces = [&](std::string_view label, const face_array<float>& field) {
        report.list(label, n, [&](int k) { return field(k, i); });
    };
    const auto neighbours = [&](std::string_view label, const auto& field) {
        report.list(label, n, [&](int k) { return field(neighbour(k)); });
    };
    report.values("iwet(i),iwet1(i)", f.iwet(i), f.iwet1(i));
    report.values("u(i),v(i),uv(i),u1(i),v1(i)", f.u(i), f.v(i), f.uv(i), f.u1(i), f.v1(i));
    report.values("zb(i),p(i)*gravinv,pp(i),h(i),h1(i)", grid.zb(i), f.p(i) * gravinv, f.pp(i), f.h(i),
                  f.h1(i));
    report.list("cell2cell(1:ncface(i),i)", n, [&](int k) { return grid_input_number(neighbour(k)); });
    neighbours("iwet(cell2cell(1:ncface(i),i))", f.iwet);
    neighbours("pp(cell2cell(1:ncface(i),i)", f.pp);
    neighbours("h(cell2cell(1:ncface(i),i)", f.h);
    neighbours("p(cell2cell(1:ncface(i),i)", f.p);
    faces("(flux(k,i),k=1,ncface(i))", f.flux);
    faces("(acoef(k,i),k=1,ncface(i))", f.acoef);
    faces("(hk(k,i),k=1,ncface(i))", f.hk);
    faces("(dsxy(k,i),k=1,ncface(i))", grid.dsxy);
    faces("(visk(k,i),k=1,ncface(i))", f.visk);
    report.values("su(i),sp(i)", f.su(i), f.sp(i));
    report.values("cfrict(i)", fric.cfrict(i));
    report.values("vis(i),uelwc(i)", f.vis(i), fric.uelwc(i));
    report.values("dpx(i),dpy(i)", f.dpx(i), f.dpy(i));
    report.values("dppx(i),dppy(i)", f.dppx(i), f.dppy(i));
    report.values("dux(i),duy(i),dvx(i),dvy(i)", f.dux(i), f.duy(i), f.dvx(i), f.dvy(i));
}

void add_single_size_sediment(cell_report& report, int i) {
    const sed_state& s = sed;
    report.values("alphat(i),dzb(i)", s.alphat(i), s.dzb(i));
    report.values("wsfall(1),varsigma(i,1),Sb(i,1)", s.wsfall(1), s.varsigma(i, 1), s.Sb(i, 1));
    report.values("btk(i,1),btk1(i,1)", s.btk(i, 1), s.btk1(i, 1));
    report.values("CtstarP(i,1),Ctkstar(i,1)", s.CtstarP(i, 1), s.Ctkstar(i, 1));
    report.values("Ctk(i,1),Ctk1(i,1)", s.Ctk(i, 1), s.Ctk1(i, 1));
}

void add_sediment_classes(cell_report& report, int i) {
    const sed_state& s = sed;
    const auto classes = [&](std::string_view label, const array2<float>& field) {
        report.list(label, s.nsed, [&](int ks) { return field(i, ks); });
    };
    report.values("alphat(i),dzb(i)", s.alphat(i), s.dzb(i));
    classes("(dzbk(i,ks),ks=1,nsed)", s.dzbk);
    report.list("(wsfall(ks),ks=1,nsed)", s.nsed, [&](int ks) { return s.wsfall(ks); });
    classes("(Sb(i,ks),ks=1,nsed)", s.Sb);
    classes("(varsigma(i,ks),ks=1,nsed)", s.varsigma);
    classes("(CtstarP(i,ks),ks=1,nsed)", s.CtstarP);
    classes("(btk(i,ks),ks=1,nsed)", s.btk);
    classes("(btk1(i,ks),ks=1,nsed)", s.btk1);
    classes("(Ctk(i,ks),ks=1,nsed)", s.Ctk);
    classes("(Ctk1(i,ks),ks=1,nsed)", s.Ctk1);
    report.list("(pbk(i,ks,1),ks=1,nsed)", s.nsed, [&](int ks) { return s.pbk(i, ks, 1); });
    classes("(pbk1(i,ks),ks=1,nsed)", s.pbk1);
    report.values("db(i,1),db1(i,1)", s.db(i, 1), s.db1(i, 1));
    classes("(rsk(i,ks),ks=1,nsed)", s.rsk);
}

void add_waves(cell_report& report, int i) {
    const wave_forcing_state& w = wave_forcing;
    report.values("Whgt(i),Wper(i),Wlen(i)", w.Whgt(i), w.Wper(i), w.Wlen(i));
    report.values("wavestrx(i),wavestry(i)", w.wavestrx(i), w.wavestry(i));
    report.values("wunitx(i),wunity(i)", w.wunitx(i), w.wunity(i));
    report.values("Worb(i),Worbrep(i)", w.Worb(i), w.Worbrep(i));
    report.values("us(i),vs(i)", flow.us(i), flow.vs(i));
}

}  // namespace

void diag_solver_failure(int i, int equation) {
    cell_report report;
    add_header(report, i, equation);
    add_flow(report, i);
    if (equation == eq_sediment && sed.single_grain_size) add_single_size_sediment(report, i);
    if (equation == eq_sediment && !sed.single_grain_size) add_sediment_classes(report, i);
    if (steer.steer_run_mode >= run_steered) add_waves(report, i);
    report.print();
}

}  // namespace kor
