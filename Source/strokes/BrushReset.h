// Bringing all brush controls into line with the current brush.
#pragma once

void reset_interface();
