#pragma once

extern bool display_item_marquee; // selected layers show their outline
