// What the magic wand keeps with a document.
#pragma once

struct canvas;

void destroy_wand_info(canvas* doc);
