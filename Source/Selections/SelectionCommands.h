#pragma once

struct canvas;

void do_selection_none(canvas* doc);
