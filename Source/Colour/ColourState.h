// The chosen colours and how their numbers are shown.
#pragma once

bool get_color_info_hsv(); // the colour palette says hue, saturation and value
bool get_report_rgb();
