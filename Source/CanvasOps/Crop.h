#pragma once

struct canvas;

void destroy_crop_info(canvas* doc);
