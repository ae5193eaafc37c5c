// Brushes can be loaded with several colours from the mixer. Scripts keep them with the strokes.
#pragma once

// To be called before a stroke is recorded. Records the colours that the brush in hand has taken up, when a replay
// would not have them yet.
void rec_loaded_paint();
// A replay has none at this point: the recording begins, or a plain colour is taken.
void forget_loaded_paint();
// After a stroke: dirty brushes have changed the colours, and will do so in a replay.
void keep_loaded_paint();
