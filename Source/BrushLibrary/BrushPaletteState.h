// What the program remembers of the chosen brush from run to run.
#pragma once

// Opens the library of last time and takes the brush that was used last; at the first start, the standard ones.
void init_brushes();
void save_MRUB(); // remembers the category; each category remembers its variant itself
