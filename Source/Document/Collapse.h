#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct cruiser_group;

bool collapsable_group(cruiser_group* group); // it can become one layer

// Makes image layers of all that a document holds, also in groups, except its text; in one undo step of that command.
void commit_layers(canvas* doc, int16_t command);
