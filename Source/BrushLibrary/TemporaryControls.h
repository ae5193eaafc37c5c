// The brush controls in the property bar.
#pragma once

void UpdateBrushPropBar(); // shows the brush in force
