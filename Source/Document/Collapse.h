#pragma once

struct cruiser_group;

bool collapsable_group(cruiser_group* group); // it can become one layer
