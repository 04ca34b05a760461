// The size classes of the sand over a hard bottom. The layers end at the rock. Where the mixing layer would
// reach further, all the sand is one mixed cover: nothing crosses its lower boundary, and its thickness
// follows the bed.
#pragma once

namespace kor {

// At the start of the step, m; only above a hard bottom
float cover_thickness(int i);
float class_in_cover(int i, int k);

// ---- The parts of a step of a sorted bed, in their order

// Ends the layers at the rock and finds the mixed covers, once db(i, 1) is set.
void fit_layers_to_cover();
// One iteration: dzb, dzbk and the fractions. Returns the largest change of a fraction, as a share of the
// usual mixing layer.
float sort_mixed_covers();
// The thickness and the fractions that follow from dzb and dzbk; also where the step has eroded so much that
// the mixing layer reaches the rock.
void settle_mixed_covers();
// What slides from one cell to another, m3, takes its grains along where the layers end at the rock.
void slide_grains(int from, int to, float volume);

}  // namespace kor
