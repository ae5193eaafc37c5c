/*
 * Runs a drawing window as the brush creator: a tree of light views under one root takes the
 * window's events, and a mode changes palettes, tool and menus for as long as it lasts. The first
 * activation enters that mode, after noting the state it is about to change; leaving it, at the
 * latest on destruction, puts that state back. Changes to the brush arrive as messages, or are
 * noticed by a timer that compares brush, variant and zoom with what was last seen. The same timer
 * works on waiting previews while the user is doing nothing else.
 */
#include "Source/VuvudAzo/BLWindow.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Tools/PenEnds.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Shell/MenuBar.h"
#include "Source/VuvudAzo/BLMenus.h"
#include "Source/VuvudAzo/BLSettings.h"
#include "Source/VuvudAzo/BLTabs.h"

namespace {

using Tessary::Umbrane::Tools::CToolSelector;

// In the settings file: the record, the palettes of the brush creator, and those from before it.
constexpr ResType kSettingsType = 'BLSE';
// The settings record has id 0 of the same type, so layout ids must stay clear of it.
constexpr int16_t kOwnLayout = 1, kLayoutBefore = 2;

// Of kCreatorTexts.
constexpr int16_t kPaintsOnCanvas = 20, kPaintsOnInk = 21, kPaintsOnWater = 22, kClear = 24, kFirstTabTitle = 28,
                  kClearTip = 32, kZoomTip = 33, kSizeTip = 34;
// Counted from 0, in the order in which createTabs adds the pages.
constexpr int kStrokeDesignerTab = 2;

// Only the tools and the colour stay.
void switch_to_brush_lab() {
    // A toggle would reverse a palette that is already right, so its visibility is asked first.
    if (palette* brushes = CPaletteMgr::GetAt(PaletteNumber::Brushes); brushes && is_palette_visible(brushes))
        toggle_palette(brushes);
    if (palette* tools = CPaletteMgr::GetAt(PaletteNumber::Tools); tools && !is_palette_visible(tools))
        toggle_palette(tools);
    for (const palette* p : all_palettes())
        for (score_card_object* card : score_cards(p))
            if (card->card_number != CardNumber::Colour && card->Visible()) card->Hide(true);
    if (score_card_object* colour = find_score_card(CardNumber::Colour)) ShowHideScoreCard(colour, true, true);
}

// Zooms that the scratch pad's own slider doesn't reach, and controls that make no sense there.
void allow_document_controls(bool allow) {
    constexpr int kSmallest = 8, kLargest = 17; // choices: 25 and 800 %
    // With allow false only choices 8 to 17 stay enabled, both ends included; with true the limits
    // don't count and the whole menu comes back.
    enable_popup_items(UpdateCategory::ZoomMenu,
                       [=](int choice) { return allow || (choice >= kSmallest && choice <= kLargest); });
    enable_disable_objects_in_updt_cat(allow, UpdateCategory::AlignToPath, false);
    enable_disable_objects_in_updt_cat(allow, UpdateCategory::ConvertSelectionToShape, false);
}

// Holds the area by reference and gives its own address to the timer and the brush controller, so
// the area must outlive it and it must stay where it was made.
class BrushCreator final : public BLEventHandler, BLListener {
public:
    // The order matters: restoreSettings fills the pages that createTabs makes, and
    // currentBrushChanged needs the text, preview and size slider from createControls. The window
    // is shown last, when its size and contents are settled. Palettes and tool are left alone
    // until the first activation.
    BrushCreator(UmbrEditArea& area, bool keepLayout) : area_(area), root_(area.GetWindow()), keep_layout_(keepLayout) {
        BLBrushController::instance().addListener(this);
        createControls();
        createTabs();
        restoreSettings();
        currentBrushChanged();
        if (brush_creator_background() != 1) clearScratchPad();
        const auto tick = [](EventLoopTimerRef, void* self) { static_cast<BrushCreator*>(self)->idle(); };
        InstallEventLoopTimer(GetMainEventLoop(), 0, kIdleSeconds, tick, this, &timer_);
        ShowWindow(root_.getWindow());
    }
    ~BrushCreator() override {
        // The timer holds a bare pointer to this object, so it has to go first. The call after it
        // does nothing if the mode was left earlier.
        RemoveEventLoopTimer(timer_);
        deactivate_brush_lab_ui();
    }

    void activate_event(bool active, bool) override {
        if (!active && in_modal_menu_state) return; // behind a dialog the settings stay in sight
        // May come again with each activation, since in_mode_ turns a second entry away. Losing
        // activation only reaches the views; the mode itself lasts until deactivate_brush_lab_ui.
        if (active) activate_brush_lab_ui();
        root_.activate_event(active);
        root_.invalidate();
    }

    void update_event(RgnHandle visible) override {
        const PortGuard port(GetWindowPort(root_.getWindow()));
        const ClipGuard clip;
        const PenGuard pen;
        applyForeBackColor();
        root_.update_event(*visible);
        // Spares waiting previews the rest of the 0.2 seconds by making the timer due at once.
        if (root_.isActive() && BLPreviewButton::hasWaitingPreview()) SetEventLoopTimerNextFireTime(timer_, 0);
    }

    bool mouse_down_event(const EventRecord& event) override {
        // Views may draw while they follow a press, so port, clip and background are prepared as
        // for an update.
        const PortGuard port(GetWindowPort(root_.getWindow()));
        const ClipGuard clip;
        const PenGuard pen;
        ClipRect(&root_.getViewRect());
        applyForeBackColor();
        return root_.mouse_down_event(event);
    }

    bool track_cursor(const EventRecord& event) override { return root_.track_cursor(event); }
    void mouse_up_event(const EventRecord& event) override { root_.mouse_up_event(event); }
    void resize(int dw, int dh) override { root_.resize(dw, dh); }
    Rect getViewRect() const override { return root_.getViewRect(); }
    void applyForeBackColor() override {
        const RGBColor ground = Look::rgb(Look::colours().panel);
        RGBBackColor(&ground);
    }
    void ShowToolTip(Point local) override {
        if (BLView::sLastMousedView) BLView::sLastMousedView->ShowToolTip(local);
    }
    int16_t getSaveTool() const override { return saved_tool_; }
    void clearScratchPad() override { refill_scratch_pad(*area_.GetCanvas()); }

    void activate_brush_lab_ui() override {
        if (std::exchange(in_mode_, true)) return;
        allow_document_controls(false);
        // Has to come before any palette is touched, as this is the layout that leaving the mode
        // brings back.
        save_interface_data(kLayoutBefore, "", kSettingsType);
        // The creator's own arrangement needs both the wish for it and a stored copy; failing
        // either, the standard one is made.
        if (!keep_layout_ || !restore_palette_layout(kSettingsType, kOwnLayout)) switch_to_brush_lab();
        had_grid_ = std::exchange(grid_tracing, false);
        if (had_tracing_paper_ = clone_tracing; clone_tracing) toggle_tracing_paper(true);
        AddCurrentBrushToRecent();
        // The eraser is noted before it is put away, and the tool before the brush replaces it; in
        // another order the user's own choice would be lost.
        had_eraser_ = pen_erases();
        put_eraser_away();
        saved_tool_ = CToolSelector::CurrentTool();
        set_tool(ToolNumber::Brush);
        VuvudAzoToggleMenuBar(true);
        followBrush();
    }

    void deactivate_brush_lab_ui() override {
        if (!std::exchange(in_mode_, false)) return;
        root_.activate_event(false);
        saveSettings();
        allow_document_controls(true);
        VuvudAzoToggleMenuBar(false);
        // The present arrangement must be stored before the next line replaces it with the earlier
        // one.
        if (keep_layout_) save_interface_data(kOwnLayout, "", kSettingsType);
        restore_palette_layout(kSettingsType, kLayoutBefore);
        // Counts an eraser taken up before the mode or during it, and is asked before the tool
        // changes.
        const bool erases = had_eraser_ || pen_erases();
        // The 0 left behind makes getSaveTool answer that there is no tool to go back to.
        set_tool(std::exchange(saved_tool_, 0));
        if (erases) take_up_pen();
        // Being a toggle, it is used only if the tracing paper was on before and is off now; if
        // the user has turned it on meanwhile, a call would take it away.
        if (had_tracing_paper_ && !clone_tracing) toggle_tracing_paper(true);
        grid_tracing = had_grid_;
        inval_all_buffers();
    }

private:
    static constexpr double kIdleSeconds = 0.2;

    // Two columns: tabs and preview lie between 10 and 369, and the pad starts at 379 from the
    // left. The pad is tied to all edges and so takes up the change in width.
    void createControls() {
        using namespace BLEdge;
        const Rect r = root_.getViewRect();
        const int pad = r.left + 379;
        root_.addView<BLScratchPad>(All, make_rect(r.top + 33, pad, r.bottom - 32, r.right - 7), *area_.GetCanvas());
        zoom_ = root_.addView<BLScaleSlider>(Right | Bottom,
                                             make_rect(r.bottom - 26, r.right - 219, r.bottom - 6, r.right - 9), area_);
        zoom_->setToolTip(kZoomTip);
        layer_text_ = root_.addView<BLStaticText>(0, make_rect(r.top + 9, pad, r.top + 29, r.right - 224));
        size_ = root_.addView<BLBrushSizeSlider>(Right, make_rect(r.top + 9, r.right - 219, r.top + 29, r.right - 9));
        // Naming this object as listener brings the slider's changes to listenToMessage, which
        // then treats them like those from the controller.
        size_->setValueMessage(BLMessage::BrushChanged, this);
        size_->setToolTip(kSizeTip);
        auto* clear = root_.addView<BLBevelButton>(Bottom, make_rect(r.bottom - 28, pad, r.bottom - 6, pad + 65),
                                                   creator_text(kClear), "");
        clear->setValueMessage(BLMessage::ClearPad, this);
        clear->setToolTip(kClearTip);
        preview_ = root_.addView<BLMainPreview>(Bottom, make_rect(r.bottom - 96, 10, r.bottom - 6, 369));
    }

    // Titles are texts 28, 29 and 30 in this order. The stored current tab counts by the same
    // order, so a page put in between would make old settings open another one.
    void createTabs() {
        tabs_ = root_.addView<BLTabControl>(BLEdge::Height, make_rect(9, 10, root_.getViewRect().bottom - 104, 369));
        pages_.push_back(tabs_->addTab<BLRandomizer>(creator_text(kFirstTabTitle)));
        pages_.push_back(transposer_ = tabs_->addTab<BLTransposer>(creator_text(kFirstTabTitle + 1)));
        pages_.push_back(tabs_->addTab<BLStrokeDesigner>(creator_text(kFirstTabTitle + 2)));
        for (BLCommonTab* page : pages_)
            page->addListener(this);
    }

    // The sender makes no difference, and messages other than these two are ignored.
    void listenToMessage(BLMessage message, BLBroadcaster&) override {
        if (message == BLMessage::BrushChanged) currentBrushChanged();
        if (message == BLMessage::ClearPad) clearScratchPad();
    }

    void currentBrushChanged() {
        // Noting the brush here keeps followBrush from handling the same change again.
        seen_brush_ = bdef;
        // Wet is asked first, so a brush that is both wet and liquid ink counts as wet.
        layer_text_->setText(creator_text(bdef.is_wet_brush()          ? kPaintsOnWater
                                          : bdef.is_liquid_ink_brush() ? kPaintsOnInk
                                                                       : kPaintsOnCanvas));
        preview_->recalculatePreview();
        size_->invalidate();
    }

    // The brush also changes by keys, menus and the property bar.
    void followBrush() {
        const BrushKeys keys = CurrentBrushSelection::keys();
        const std::string variant = keys.library + '/' + keys.category + '/' + keys.variant;
        // seen_variant_ starts empty while the joined name holds two slashes at least, so the
        // first call updates the selectors in any case. Later a mere change of size leaves the
        // name equal, and only the comparison with seen_brush_ notices it.
        if (std::exchange(seen_variant_, variant) != variant)
            for (BLCommonTab* page : pages_)
                page->updateBrushSelectors(true);
        if (seen_brush_ != bdef) currentBrushChanged();
        preview_->recalculatePreview(); // in another colour
    }

    // Never in the middle of a stroke, a drag or a dialog: a preview borrows the brush.
    void idle() {
        if (!root_.isActive() || !area_.IsCurrent() || Button() || in_modal_menu_state ||
            CToolSelector::GetCurrentTool()->IsActive())
            return;
        followBrush();
        // The zoom can change without the slider, which is redrawn only for a new value and not at
        // each tick.
        if (const Fixed zoom = area_.GetCanvas()->log_zoom; std::exchange(seen_zoom_, zoom) != zoom)
            zoom_->invalidate();
        BLPreviewButton::processNextPreview();
    }

    // Each page adds its part to one record, which is then written whole.
    void saveSettings() const {
        BLSettings settings;
        settings.current_tab = tabs_->getCurrentTab();
        for (const BLCommonTab* page : pages_)
            page->getSettings(settings);
        GetWindowBounds(root_.getWindow(), kWindowContentRgn, &settings.window_bounds);
        settings.user_color = bl_user_color;
        int16_t id = 0;
        add_resource(SettingsFile(), sizeof settings, &settings, kSettingsType, id, PStr(""), true);
    }

    void restoreSettings() {
        BLSettings settings;
        // Without a usable record the window keeps the place it was made with, and only tab and
        // transposer get defaults.
        if (!read_resource(SettingsFile(), sizeof settings, &settings, kSettingsType, int16_t{0}) ||
            settings.version < 1) {
            tabs_->setCurrentTab(kStrokeDesignerTab);
            return transposer_->getDefaults();
        }
        tabs_->setCurrentTab(settings.current_tab);
        for (BLCommonTab* page : pages_)
            page->setSettings(settings);
        // Keeps the lower 24 bits: 0x01336699 becomes 0x336699.
        bl_user_color = settings.user_color & 0xFFFFFF;
        // Whole and in sight: the screen may have been another, and the window partly beside it.
        const Rect& last = settings.window_bounds;
        Rect space, made;
        GetMaxEditWindowRect(space);
        GetWindowBounds(root_.getWindow(), kWindowContentRgn, &made); // at the top left of the space
        // The size the window was made with is the least, even where the space is smaller. With
        // made.left 20, space.right 1020 and a made width of 700, a last width of 1200 becomes
        // 1000.
        const int width = std::max(RectWidthOf(made), std::min(RectWidthOf(last), space.right - made.left));
        const int height = std::max(RectHeightOf(made), std::min(RectHeightOf(last), space.bottom - made.top));
        // In the same space a window 800 wide that was last at 500 moves to 220, where its right
        // side just fits.
        const int left = std::max<int>(made.left, std::min<int>(last.left, space.right - width));
        const int top = std::max<int>(made.top, std::min<int>(last.top, space.bottom - height));
        const Rect bounds = make_rect(top, left, top + height, left + width);
        SetWindowBounds(root_.getWindow(), kWindowContentRgn, &bounds);
        area_.GetDocWindow()->BoundsChanged();
        Rect port;
        GetWindowPortBounds(root_.getWindow(), &port);
        // The difference is measured afresh, so it is 0 if the views have already followed the
        // window.
        resize(port.right - getViewRect().right, port.bottom - getViewRect().bottom);
    }

    UmbrEditArea& area_;
    BLWindow root_;
    // The views belong to the tree under root_; these pointers only borrow them.
    BLMainPreview* preview_ = nullptr;
    BLSlider *size_ = nullptr, *zoom_ = nullptr;
    BLStaticText* layer_text_ = nullptr;
    BLTabControl* tabs_ = nullptr;
    BLTransposer* transposer_ = nullptr;
    std::vector<BLCommonTab*> pages_;
    EventLoopTimerRef timer_ = nullptr;

    // What was last shown, for followBrush and idle to compare with.
    BrushDefinition seen_brush_;
    std::string seen_variant_;
    Fixed seen_zoom_ = 0;

    bool keep_layout_, in_mode_ = false;
    // Found on entering the mode and used to undo it.
    bool had_grid_ = false, had_tracing_paper_ = false, had_eraser_ = false;
    int16_t saved_tool_ = 0;
};

} // namespace

std::unique_ptr<BLEventHandler> MakeBLEventHandler(UmbrEditArea& area, bool keepLayout) {
    return std::make_unique<BrushCreator>(area, keepLayout);
}

bool is_brush_lab_window(WindowRef window) {
    // A window without a drawing area gives null here and counts as no.
    const UmbrEditArea* area = UmbrEditArea::GetFromWindow(window);
    return area && area->vuvudAzo;
}

void CMDVuvudAzo(const CMDParams&) { do_brush_lab(); }
