// Menus that one area fills and another shows.
#pragma once

#include "Platform/Menus/Menus.h"

extern MenuRef apple_menu, file_menu, help_menu;
extern MenuRef interface_palettes_menu;
extern int16_t first_cust_pal_menu_id; // its item of the first custom palette
extern MenuRef palette_layout_menu;
extern int16_t first_pal_layout_menu_id; // its item of the line above the saved layouts
extern MenuRef tool_menu, zoom_factor_menu, stroke_type_menu, dab_types_menu, source_menu;
extern MenuRef floaters_group_menu, floaters_command_menu, colorset_create_menu;
extern MenuRef hBrushSelectorMenu, hGradSelectorMenu, hPaperSelectorMenu, hPatternSelectorMenu, hWeaveSelectorMenu,
    hLookSelectorMenu, hNozzleSelectorMenu, hScriptSelectorMenu, hVariantSelectorMenu, hBrushSimpleSelectorMenu,
    hColorSelectorMenu, hGoldenGridPresetSelectorMenu, hLayoutGridPresetSelectorMenu;
extern MenuRef hAutoPaintingStrokeFlyoutMenu, hUnderPaintingColorScheme, hAutoPaintingStyle, hAutoPaintingColor;
extern MenuID MenuIDPFloaters; // -1 until there are plug-in layers to choose from
