// The arrays of the coupling, on the flow grid and on the wave grid.
#include "coupling/exchange_state.h"
#include "coupling/steering.h"
#include "state/flow_state.h"
#include "state/wave_forcing.h"

namespace kor {

void steer_alloc() {
    const int n = grid.ncells_total;
    wave_forcing_state& w = wave_forcing;
    for (interpolated_waves* waves : {static_cast<interpolated_waves*>(&w), &w.prev, &w.next}) {
        for (auto* field : {&waves->Whgt, &waves->wdiss, &waves->wbreak, &waves->wavestrx, &waves->wavestry,
                            &waves->wunitx, &waves->wunity})
            field->alloc(n);
        waves->Wper.alloc(n, 1.0f);
    }
    for (auto* field : {&w.Wang, &w.Worb, &w.Worbrep, &w.rol_energy, &w.wave_wet_hist}) field->alloc(n);
    w.Wlen.alloc(n, 1.0f);
    for (int i = 1; i <= grid.ncells; ++i) w.wave_wet_hist(i) = -grid.zb(i) > flow.drying_depth ? 1.0f : 0.0f;
    exchange.w2f_idx.alloc(2, n);
    exchange.w2f_wts.alloc(4, n);
}

}  // namespace kor
