#pragma once

extern bool full_playback; // a script plays at full speed, and the screen need not follow
