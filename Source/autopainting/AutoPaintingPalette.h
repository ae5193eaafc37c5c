// The card of automatic painting.
#pragma once

class ControlTables;

void show_auto_painting_state();
void add_auto_painting_buttons(ControlTables& t); // those that are drawn here
