// Scaling the current document with its layers, masks and channels.
#pragma once

// One step of undo. False when there is no document, a layer stays what cannot be scaled, or memory is short.
bool resize_the_image(double scale);
