// What the host of the pool does about memory while it rests.
#pragma once

// Buffers that no picture needs go back to the machine, but for some that the next picture will want.
void give_back_spare_buffers();

// Set when paint begins to take the last memory, since the disk has no room for it: soon some will be lost. The host
// says so and clears it. It isn't set again before there has been room.
extern bool memory_runs_out;
