#pragma once

struct canvas;

void destroy_wand_info(canvas* doc);
