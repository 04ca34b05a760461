// What the sediment step offers to the set-up, the hot start and the output besides sed_imp itself.
#pragma once

namespace kor {

// The integrals of the concentration profiles, which the total-load correction reads; built once.
void sedprof_tables();

// sed.varsigma of every active cell and class, from the present bed. hiding_exposure calls the run's choice.
void hiding_exposure();
void hidexpegiazaroff();
void hidexpparker();
void hidexpwu();
void hidexpashidamichiue();
void hidexphayashi();

// sed.CtstarP and sed.rsk of every active cell and class. They need no step before them, but fric_eval and
// the slopes of the bed; wave fields that do not exist yet count as no waves. sed_capacity calls the run's
// choice.
void sed_capacity();
void sedcapac_lund();
void sedcapac_vanrijn();
void sedcapac_watanabe();
void sedcapac_soulsby();
void sedcapac_wu();

// The quasi-3-D mode, which nothing switches on: the program has no vertical velocity profiles.
inline constexpr bool q3d_mode = false;

}  // namespace kor
