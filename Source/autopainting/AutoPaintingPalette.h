// The card of automatic painting.
#pragma once

void show_auto_painting_state();
