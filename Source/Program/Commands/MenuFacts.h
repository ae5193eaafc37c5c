// The facts behind the menu categories, asked of the documents and the program whenever they are wanted.
#pragma once

#include "Platform/Basics/Types.h"

#include <algorithm>
#include <span>

// The tables of menu items and rules name facts by these numbers.
namespace MenuFact {
enum : int16_t {
    Always = 0,
    DocumentOpen = 2,
    LayerUnlocked = 3, // the current one
    SelectedLayersUnlocked = 4,
    AllLayersUnlocked = 5,
    Unsaved = 6,
    Movie = 7,
    Pattern = 8, // "Define Pattern" was chosen
    HasFile = 9,
    ImpastoShown = 10,
    TracingPaperShown = 11,
    Never = 13,
    Selection = 16,
    SeveralLayersSelected = 17,
    RectangularSelection = 18,
    MarqueeShown = 19,
    SelectionPaths = 20, // shown as the selection
    FreeSelection = 21,
    CanReselect = 22,
    CanFloat = 23, // selected pixels, at most of one picture layer
    Channels = 24,
    ChannelCurrent = 25, // any channel but the picture itself
    TransparencyCurrent = 26,
    SelectionOrLayer = 27,
    WholePictureLayer = 28, // no selection within it
    AttachedToLayer = 29,   // the current one belongs to an image layer
    HasAttachedLayers = 30,
    Layers = 31,
    LayerSelected = 32,
    GroupSelected = 33,
    OneKindSelected = 34, // shapes, pictures or plug-in layers, or one group of anything
    LayerLocked = 35,
    CanExpand = 36,      // plug-in layers may refuse
    ReferenceLayer = 37, // the current layer stands for a picture that is being transformed
    PluginLayer = 38,
    TextLayer = 39,
    NotPlainLayer = 40,        // anything but an image layer
    PluginLayerCanRevert = 41, // its plug-in can undo it
    PluginHasSelection = 42,   // what the chosen kind of plug-in layer works on
    LayerHasOptions = 43,
    LayerMarqueeShown = 44,
    DropKeepsMask = 45,
    ShapesSelected = 46,
    OnlyShapesSelected = 47,
    CanConvertShapes = 48,
    CanJoinEndPoints = 49,
    CanAveragePoints = 50,
    CanBlendShapes = 51,
    CanMakeCompound = 52,
    CanReleaseCompound = 53,
    ShapeMarqueeShown = 54,
    ScriptShown = 55,
    ScriptItemSelected = 56,
    ScriptItemsCopied = 57,
    Recording = 58,
    ToolsShown = 59,
    BrushesShown = 60,
    ControlsShown = 61,
    StandardColors = 62,
    CompactColors = 63,
    RGBColors = 64,
    ColorSetShown = 65,
    ColorSetLocked = 66,
    PalettesShown = 67,
    BrushUnchanged = 68,
    AutoBuildBrush = 69,
    BrushCanAutoPaint = 72,
    PluginBrushOptions = 74,
    ComputedBrush = 75,
    PluginLayerKind = 76, // one is chosen
    Clipboard = 77,
    WatercolorLayer = 78,
    WetPaint = 79,
    Depth = 81,
    StrokeRecorded = 82,
    StrokePlays = 83,
    TracingPaper = 84,
    Rulers = 85,
    SnapsToRulers = 86,
    RulersShown = 87,
    Guides = 88,
    SnapsToGuides = 89,
    GuidesShown = 90,
    GridShown = 91,
    PerspectiveGridShown = 92,
    SnapsToGrid = 93,
    FullScreen = 94,
    AnnotationsShown = 95,
    CanSaveGradient = 96,
    WeaveChanged = 97,
    ColorManagement = 98,
    CanUndo = 99,
    CanFade = 100,
    CanRedo = 101,
    ReadoutInRGB = 102,
    BrushUsesCloneColor = 103,
    UsesStrokeData = 104,
    DefinedAsPattern = 105,
    BrushCreatorActive = 107,
    NewFile = 108, // this and the next four never apply
    AcquirePlugin = 109,
    OpenFile = 110,
    PageSetup = 111,
    Quit = 112,
    LastEffect = 113,
    SecondLastEffect = 114,
    NewFramesStartEmpty = 115,
    CanCollapse = 116,
    NoRenderedPaths = 117,
    NoOpenGroup = 118,
    InfoInBytes = 119,
    InfoInPercent = 120,
    InfoInHex = 121,
    InfoShowsCanvas = 122, // its preview
    InfoShowsLayout = 123,
    ColorWheelShown = 124, // from here on the cards, see CardCommands.inc
    CloneSource = 138,
    ColorExpressionShown = 146,
    LayersShown = 148,
    UnderpaintingShown = 160,
    QuickGuideShown = 162,
    AutoPaintingShown = 163,
    SourceImageShown = 166,
    CanLoadSelection = 167,
    ColorInfoInHSV = 168,
    ColorSetGridShown = 169,
    ColorSetNamesShown = 170,
    TakesNoLayerMask = 171,
    TakesNoMaskFromTransparency = 172,
    NoLayerMask = 173,
    LayerMaskEnabled = 174, // the layer has a mask
    LayerMaskCurrent = 175,
    OwnVariant = 176, // never applies
    GroupOrSeveralSelected = 177,
    BrushLook = 178,
};
}

// How a command depends on a fact, which may also not apply, like those about a layer where there is none.
enum class FactEffect : uint8_t {
    none,
    needs,       // it can be chosen while that is so, or does not apply
    unless,      // while that is not so, or does not apply
    only_if,     // while that is so
    only_if_not, // while that is not so
    checked_by,  // its item has a check mark while that is so
    text_by      // its item's text follows
};
struct FactUse {
    int16_t fact = 0;
    FactEffect effect = FactEffect::none;
};
struct FactUses {
    FactUse uses[9];
    constexpr std::span<const FactUse> Used() const {
        return {uses, std::ranges::find(uses, FactEffect::none, &FactUse::effect)};
    }
};
constexpr FactUse needs(int16_t fact) { return {fact, FactEffect::needs}; }
constexpr FactUse unless(int16_t fact) { return {fact, FactEffect::unless}; }
constexpr FactUse only_if(int16_t fact) { return {fact, FactEffect::only_if}; }
constexpr FactUse only_if_not(int16_t fact) { return {fact, FactEffect::only_if_not}; }
constexpr FactUse checked_by(int16_t fact) { return {fact, FactEffect::checked_by}; }
constexpr FactUse text_by(int16_t fact) { return {fact, FactEffect::text_by}; }

// 1 yes, 0 no, 2 does not apply now.
int16_t get_update_cat_value(int16_t category);

// What an item says that follows the fact, "Show Grid" or "Hide Grid". Leaves the text alone when there is nothing to
// say.
void menu_category_text(int16_t category, unsigned char* text);
// Beyond the categories, for items that only have a text.
inline constexpr int16_t kGoldenSectionText = 1001;
inline constexpr int16_t kLayoutGridText = 1002;
inline constexpr int16_t kDeleteLayerText = 1003; // it deletes the mask when that is chosen
inline constexpr int16_t kDropText = 1004;        // a floating selection goes back to its layer
