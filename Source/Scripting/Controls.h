// Recording and playing scripts from the palette.
#pragma once

extern bool full_recording; // a script is being recorded
