// The roller's fields of each wave run, as four datasets in the wave model's data file.
#include <cmath>

#include "coupling/exchange.h"
#include "state/steer_state.h"
#include "wave/results/data_file.h"

namespace kor {

void roller_output_zelb() {
    wave_dataset energy{"Roller_Energy", {}}, magnitude{"Roller_Stress_Mag", {}},
        dissipation{"Dissipation", {}};
    wave_dataset stress{
        .name = "Roller_Stress", .values = {}, .components = 2, .location_i = 3, .location_j = 4};
    for (int j = 1; j <= exchange.WNJ; ++j) {
        for (int i = 1; i <= exchange.WNI; ++i) {
            const float x = roller.roller_strx(i, j), y = roller.roller_stry(i, j);
            energy.values.push_back(0.5f * roller.roller_energy(i, j));  // E is twice the kinetic energy
            magnitude.values.push_back(std::sqrt(x * x + y * y));
            dissipation.values.push_back(exchange.wg_diss(i, j));
            stress.values.insert(stress.values.end(), {x, y});
        }
    }
    wave_write_datasets({energy, magnitude, dissipation, stress}, !exchange.roller_written);
    exchange.roller_written = true;
}

}  // namespace kor
