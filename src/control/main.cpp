// The main program: chooses the run and hands it to the flow model or to the wave model alone.
#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <exception>

#include "base/messages.h"
#include "base/result_check.h"
#include "base/run_files.h"
#include "base/run_state.h"
#include "control/control.h"
#include "coupling/steering.h"
#include "flow/flow.h"
#include "state/output_state.h"
#include "wave/wave.h"

namespace kor {

namespace {

// Results too small for a normal number count as zero; threads started later work likewise.
void flush_small_numbers() {
#ifdef __SSE2__
    constexpr unsigned flush_to_zero = 0x8000, denormals_are_zero = 0x0040;
    _mm_setcsr(_mm_getcsr() | flush_to_zero | denormals_are_zero);
#endif
}

void run_wave_alone() {
    run_start_stamp();
    steer.steering_interval = 3.0f;
    timing.time_sec = 0.0f;
    hotstart.cold_start = true;
    wave_main();
    run_end_summary();
}

void run_program(const std::vector<std::string>& arguments) {
    const file_watch no_input_is_lost;
    flush_small_numbers();
    run_default();
    steer_default();
    get_input_files(arguments);
    print_banner();
    if (steer.steer_run_mode == run_wave || steer.steer_run_mode == run_steered)
        claim_file(steer.wave_dir + steer.wave_sim_file);  // for all that the wave model writes
    if (steer.steer_run_mode == run_wave)
        run_wave_alone();
    else
        flow_driver();
    log_flush();
    stop_if_results_are_no_numbers();
    diag_stop_if_results_lost();
}

}  // namespace

}  // namespace kor

int main(int argc, char** argv) {
    using namespace kor;
    try {
        try {
            run_program({argv + 1, argv + argc});
            return 0;
        } catch (const fatal_stop&) {
            throw;  // already reported
        } catch (const std::exception& error) {
            diag_print_error(error.what());
        }
    } catch (const fatal_stop&) {
        return 1;
    }
}
