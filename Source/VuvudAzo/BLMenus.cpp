/*
 * Chooses what lies behind the strokes on the brush creator's scratch pad and paints it there, and
 * swaps the menu bar and keys as the creator comes and goes. A menu command ends in
 * set_background, which stores the kind of fill and has refill_scratch_pad clear the pad and paint
 * it anew. The list of documents, made when the creator's bar goes up, turns a menu item into a
 * canvas. That canvas may have been closed by the time it is wanted, so the refill looks for it
 * among the open buffers before reading it.
 */
#include "Source/VuvudAzo/BLMenus.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/EditFill.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/PixelEdit.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/VuvudAzo/BLView/BLPreviews.h"
#include "Source/brushcontrols/WaterControls.h"

uint32_t bl_user_color = 0xFF0000;

namespace {

enum Background : int16_t { kNone = 1, kColour, kChecks, kPattern, kPicture };

const std::string kDocumentList = "0C34D59D-2000-46AA-82D3-921EC4D03D57";
const std::string kSetBackgroundImage = "6B5ED643-605E-4F1A-9ED5-AEA318B7DBFC";

Background bl_canvas_current_fill = kNone;
// These may have been closed since.
std::vector<canvas*> listed_documents;
// Kept as an address alone; refill_scratch_pad asks is_open about it before reading through it.
canvas* selected_document = nullptr;

// Compares addresses and doesn't look into doc, so a pointer to a closed document can be passed.
bool is_open(const canvas* doc) { return std::ranges::count(buffers, doc); }

// Goes through the windows from front to back and leaves out the creator's own. Menu items and
// listed_documents are cleared and filled together: item n must stay entry n - 1, or a command
// would pick another document.
void list_documents() {
    const MenuRef menu = GetMenuInfo(kDocumentList).menu;
    if (!menu) return;
    DeleteMenuItems(menu, 1, CountMenuItems(menu));
    listed_documents.clear();
    for (WindowRef window = FrontWindow(); window; window = GetNextWindow(window)) {
        const UmbrEditArea* area = UmbrEditArea::GetFromWindow(window);
        if (!area || area->vuvudAzo) continue;
        Str255 title;
        GetWTitle(window, title);
        AppendMenuItemText(menu, title);
        listed_documents.push_back(area->GetCanvas());
        SetMenuItemGuid(menu, static_cast<int16_t>(listed_documents.size()), kSetBackgroundImage);
    }
}

// Calls pixel(y, x) for each place of the whole pad, row by row, and commits the result as one
// fill.
template <class Pixel>
void cover(canvas& pad, Pixel pixel) {
    PixelEdit edit(PixelTarget(pad, pad), DocumentRect(pad.whole()), token_fill);
    edit.change_rows([&](int y, std::span<uint32_t> row) {
        for (int x = 0; uint32_t & place : row)
            place = pixel(y, x++);
    });
    edit.commit();
}

// Stretches the document over the pad by taking the nearest earlier pixel, without blending. With
// 1000 rows for a pad 500 high, y = 3 reads row 3 * 1000 / 500 = 6. The product is divided before
// it is multiplied by the row's bytes, so that each read starts at a whole row; y stays below
// pad.height, so the row stays below rows.
void fill_with_document(canvas& pad, canvas& source) {
    constexpr int32_t kPixelsForOne = 4; // are enough to choose from
    int16_t rows = 0, columns = 0;
    double scale = 1;
    const int32_t wanted = pad.width * pad.height * kPixelsForOne;
    const bool large = source.width * source.height > wanted;
    const PixMapHandle map = canvas_to_pixmap(&source, &rows, &columns, &scale, large ? wanted * 4 : 0);
    if (!map) return;
    cover(pad, [&](int y, int x) {
        const auto* row =
            reinterpret_cast<const uint32_t*>(GetPixBaseAddr(map) + y * rows / pad.height * GetPixRowBytes(map));
        return row[x * columns / pad.width];
    });
    free_pixmap(map);
}

// Does nothing unless the current area is the creator's, so these commands can't wipe an ordinary
// document.
void set_background(Background background) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area || !area->vuvudAzo) return;
    bl_canvas_current_fill = background;
    refill_scratch_pad(*area->GetCanvas());
}

} // namespace

void VuvudAzoToggleMenuBar(bool on) {
    RemoveMenuBar(on ? kMainBar : kBrushCreatorBar);
    AddMenuBar(on ? kBrushCreatorBar : kMainBar);
    CSCKManager::SwitchTable(on ? kBrushCreatorKeys : kMainKeys);
    if (on) list_documents();
    DrawMenuBar();
}

int16_t brush_creator_background() { return bl_canvas_current_fill; }

int16_t brush_creator_background_item() {
    const auto found = std::ranges::find(listed_documents, selected_document);
    if (bl_canvas_current_fill != kPicture || found == listed_documents.end()) return 0;
    return static_cast<int16_t>(found - listed_documents.begin() + 1);
}

// Drops what floats and the selection before painting, so that the fill isn't held to a part of
// the pad. A picture whose document has been closed turns into no background here, and the menus
// then show that too.
void refill_scratch_pad(canvas& pad) {
    constexpr int16_t kCloneSource = 2;
    const RecordingPause pause;
    if (bl_canvas_current_fill == kPicture && !is_open(selected_document)) bl_canvas_current_fill = kNone;
    do_drop_all();
    do_selection_none(&pad);
    bool ask = false;
    dry_digital_wet_dialog(&pad, ask);
    // Set before the fills, since the last branch covers the pad with it; checks, pictures and
    // patterns lie over white paper.
    pad.paper_color = bl_canvas_current_fill == kColour ? bl_user_color : kWhitePixel;
    if (bl_canvas_current_fill == kChecks) {
        fill_with_creator_checks(pad);
    } else if (bl_canvas_current_fill == kPicture) {
        fill_with_document(pad, *selected_document);
    } else if (bl_canvas_current_fill == kPattern) {
        // The user's fill opacity comes back at the end of this branch.
        const ScopedValue opaque(fill_opacity, 1.0);
        do_fill(kCloneSource, false);
    } else {
        cover(pad, [&](int, int) { return pad.paper_color; });
    }
    pad.Invalidate();
}

void CMDCanvasNone(const CMDParams&) { set_background(kNone); }
void CMDCanvasColor(const CMDParams&) { set_background(kColour); }
void CMDCanvasCheckeredBox(const CMDParams&) { set_background(kChecks); }
void CMDCanvasPattern(const CMDParams&) { set_background(kPattern); }

// Cancelling leaves all as it was. A new colour is kept for later, and the pad is wiped only if a
// colour lies behind it now.
void CMDCanvasSelectColor(const CMDParams&) {
    constexpr int16_t kPrompt = 19;
    uint32_t chosen = 0;
    if (!choose_local_color(bl_user_color, chosen, PStr(IndexedString(kCreatorTexts, kPrompt)))) return;
    bl_user_color = chosen & kWhitePixel;
    if (bl_canvas_current_fill == kColour) set_background(kColour);
}

// Items count from 1, so item 3 is entry 2; numbers outside the list are ignored.
void CMDSetVuvudAzoBackgroundImage(const CMDParams& params) {
    if (params.menuItem < 1 || params.menuItem > std::ssize(listed_documents)) return;
    selected_document = listed_documents[params.menuItem - 1];
    set_background(kPicture);
}
