// Telling the controls of an update category that what they show has changed.
#pragma once

#include "Platform/Basics/Types.h"

namespace UpdateCategory {
enum : int16_t {
    CloneTiling = 0,
    AutoSelectLayer = 3,
    BackgroundColor = 4,
    BuiltBrush = 19,
    BrushCaution = 21,
    View = 23, // zoom or current document
    BrushDryout = 44,
    BrushGrain = 49,
    LiquidInkType = 52,
    BrushOpacity = 75,
    BrushSize = 80,
    BrushSource = 84,
    BrushTip = 87,
    PageRotation = 96,
    DrawStyle = 42, // freehand or straight lines
    CloneType = 102,
    Blue = 103, // or value
    Green = 104, // or saturation
    Hue = 105,
    Red = 107, // or hue
    Saturation = 108,
    Value = 110,
    ColorVariabilityType = 111,
    CloneCopiesSelection = 114,
    CurrentBrush = 134,
    CurrentColor = 136,
    FillPreview = 138,
    CurrentPaper = 143,
    ScriptSelector = 146,
    ToolboxChoice = 147,
    DabType = 155,
    DepthMethod = 185,
    CompositeMethod = 186,
    LayerList = 192,
    CurrentColor2 = 212,
    ImpastoDepthMethod = 215,
    ImpastoDrawTo = 216,
    MaskList = 222,
    CloneObeysSelection = 253,
    PaperBrightness = 256,
    PaperColumns = 257,
    PaperContrast = 258,
    DirectionalGrain = 259,
    PaperInverted = 261,
    PaperName = 262,
    PaperSquare = 263,
    PaperRows = 264,
    PaperScale = 265,
    ClonePoints = 281,
    PickUpUnderlyingColor = 285,
    PrintableColors = 289,
    PreserveTransparency = 290,
    ScriptPause = 298,
    ScriptPlay = 299,
    ScriptRecord = 300,
    ScriptStep = 301,
    ShapeFill = 312,
    StrokeType = 316,
    UseCloneColor = 336,
    WindDirection = 356,
    ZoomMenu = 358,
    CurrentVariant = 363,
    VariantLabel = 364,
    InfoPreview = 365,
    DocumentSize = 366,
    InfoPosition = 367,
    InfoTopLeft = 369, // or the colour's red, green and blue
    InfoBottomRight = 370,
    FillSelector = 375,
    UseCloneColorButton = 401,
    AlignToPath = 406,
    OilTip = 407,
    CloneSource = 482,
    TracingPaper = 485,
};
}

void update_void_dispatcher(int16_t category, bool redraw);
void update_bool_dispatcher(int16_t category, bool value, bool redraw);
void update_short_dispatcher(int16_t category, int16_t value, bool redraw);
void update_fixed_dispatcher(int16_t category, Fixed value, bool redraw);
void update_text_dispatcher(int16_t category, const unsigned char* text, bool redraw);
void update_pixel_dispatcher(int16_t category, uint32_t rgb, bool redraw);
void enable_disable_objects_in_updt_cat(bool enable, int16_t category, bool redraw);
