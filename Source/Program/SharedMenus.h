// Menus that one area fills and another shows.
#pragma once

#include "Platform/Menus/Menus.h"

extern MenuRef apple_menu, file_menu, help_menu;
extern MenuRef interface_palettes_menu;
extern int16_t first_cust_pal_menu_id; // its item of the first custom palette
extern MenuRef palette_layout_menu;
extern int16_t first_pal_layout_menu_id; // its item of the line above the saved layouts
extern MenuRef hGradSelectorMenu, hPaperSelectorMenu, hPatternSelectorMenu, hWeaveSelectorMenu, hLookSelectorMenu,
    hNozzleSelectorMenu, hScriptSelectorMenu, hVariantSelectorMenu, hBrushSimpleSelectorMenu, hColorSelectorMenu;
extern MenuID MenuIDPFloaters; // -1 until there are plug-in layers to choose from
