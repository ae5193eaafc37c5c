/*
 * Builds the creator's three pages and turns messages from their views into new brushes. The
 * randomizer and the transposer each keep a starting brush and work out a grid of variations from
 * it, as many as the page's height allows; a click on a cell makes its brush the current one
 * through BLCommonTab. Changing the size or the amount reuses the kept brushes, while the button
 * at the top takes the current brush afresh. The stroke designer instead joins a list of cards to
 * the palette that shows their controls.
 */
#include "Source/VuvudAzo/BLTabs.h"

#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/VuvudAzo/BLSettings.h"
#include "Source/VuvudAzo/Enumerator/Engines.h"

namespace {

// Of kCreatorTexts.
constexpr int16_t kRandomizeTip = 27, kAmountTip = 31, kTransposeTip = 35, kFirstCategory = 36, kFirstVariant = 37,
                  kAmountLabel = 42;
constexpr int kHeadHeight = 35, kSelectorSide = 30;
constexpr int kLevels = 10;

// The division drops the fraction, so the label shows whole levels: 8.6 reads as 8.
void randomizer_amount_report_proc(Fixed value, unsigned char* text, bool) {
    SetPascal(text, std::to_string(value / kFixedOne));
}

// The ground of a row's two icons.
class FrameView : public BLView {
    using BLView::BLView;
    void updateSelf() override { Look::well(rect, {}); }
};

} // namespace

// Links the selectors before the first sync, so that what the sync sends out already reaches the
// variant selector, the label and the page. The page must therefore be ready for messages by then.
// Selectors at the bottom keep to the lower edge when the page is resized.
BLCommonTab::Selectors BLCommonTab::createBrushSelectors(int top, int right, bool atBottom) {
    const int edge = atBottom ? BLEdge::Bottom : 0, left = rect.left + 1, bottom = top + kSelectorSide;
    const Selectors made{addView<BLBrushSelector>(edge, make_rect(top, left, bottom, left + 48), !atBottom),
                         addView<BLVariantSelector>(edge, make_rect(top, left + 52, bottom, left + 100), !atBottom)};
    auto* label = addView<BLVariantLabel>(edge, make_rect(top, left + 107, bottom, right));
    made.category->addListener(made.variant);
    made.category->addListener(label);
    made.variant->addListener(label);
    made.variant->addListener(this);
    made.category->syncToGlobalBrush(true);
    return made;
}

void BLCommonTab::createHead() {
    addView<BLSeparator>(0,
                         make_rect(rect.top + kHeadHeight - 1, rect.left + 1, rect.top + kHeadHeight, rect.right - 1));
    // The 40 pixels left free at the right hold the button of the other createHead, which is 30
    // wide.
    own = createBrushSelectors(rect.top, rect.right - 40, false);
}

void BLCommonTab::createHead(const char* icon, int16_t tip, BLMessage message) {
    const Rect place = make_rect(rect.top, rect.right - kSelectorSide - 1, rect.top + kSelectorSide, rect.right - 1);
    auto* button = addView<BLBevelButton>(0, place, "", icon);
    button->setValueMessage(message, this);
    button->setToolTip(tip);
    createHead();
}

// Handles clicks on grid cells for the pages that pass their messages on. CellChosen must come
// from a BLGridItem, as the cast to a reference throws for any other sender.
void BLCommonTab::listenToMessage(BLMessage message, BLBroadcaster& sender) {
    if (message != BLMessage::CellChosen) return;
    const BLTrackerItem& chosen = dynamic_cast<BLGridItem&>(sender).getBrush();
    chosen.takeVariant(); // another may have been taken since
    BLBrushController::instance().setCurrentBrush(chosen.brush, true, 0);
}

// --- The randomizer

void BLRandomizer::create() {
    createHead("dice", kRandomizeTip, BLMessage::Randomize);
    // The slider writes straight into level_, from 1 to 10 in 16.16, with a tick for each whole
    // level.
    const BLSlider::Setup setup{kAmountLabel, kFixedOne, kLevels * kFixedOne, &level_, randomizer_amount_report_proc,
                                nullptr,      kLevels};
    auto* amount = addView<BLSlider>(
        BLEdge::Bottom, make_rect(rect.bottom - 30, rect.left + 1, rect.bottom - 4, rect.right - 1), setup);
    amount->setValueMessage(BLMessage::AmountChanged, this);
    amount->setToolTip(kAmountTip);
    updateGrid();
}

void BLRandomizer::resizeSelf(int dh, int dv) {
    BLView::resizeSelf(dh, dv);
    updateGrid();
}

// Fits two columns of cells to the height: 365 pixels give (365 - 65) / 50 = 6 rows, so 12 cells.
// Surplus cells go from the end and new ones are added there, so those that stay keep their
// brushes. Only cells from the old count on are randomized; after shrinking that lies past the end
// and nothing is done.
void BLRandomizer::updateGrid() {
    constexpr int kPitch = 50, kCellHeight = 43, kGap = 8, kHeadAndFoot = 65;
    const size_t wanted = 2 * std::max(0, (RectHeightOf(rect) - kHeadAndFoot) / kPitch), before = cells_.size();
    for (; cells_.size() > wanted; cells_.pop_back())
        removeView(cells_.back().view);
    const int width = (RectWidthOf(rect) + kGap) / 2;
    for (int i = static_cast<int>(cells_.size()); cells_.size() < wanted; ++i) {
        const int top = rect.top + kHeadHeight + 3 + kPitch * (i / 2), left = rect.left + width * (i % 2);
        auto* view = addView<BLGridItem>(0, make_rect(top, left, top + kCellHeight, left + width - kGap + 1), 2);
        view->setValueMessage(BLMessage::CellChosen, this);
        cells_.push_back({view, {}});
    }
    randomize(before);
}

// Draws new random brushes for the cells from first on, then mixes them with the base. The random
// ones are stored so that the amount can change later without another draw.
void BLRandomizer::randomize(size_t first) {
    const RandomizerEngine engine(base_.brush, 0, 0);
    for (size_t i = first; i < cells_.size(); ++i)
        engine.DoRandomize(cells_[i].random);
    calculateBrushes(first);
}

// Maps levels 1 to 10 onto 0 to 1, by whole levels: level 8 gives 7 / 9, about 0.78.
float BLRandomizer::amount() const { return static_cast<float>(level_ / kFixedOne - 1) / (kLevels - 1); }

// Starts from a copy of the base, so that what isn't transposed stays as in the base. Without a
// base brush the cells are left as they are.
void BLRandomizer::calculateBrushes(size_t first) {
    BLTrackerItem varied = base_;
    for (size_t i = first; !!base_.brush && i < cells_.size(); ++i) {
        TransposerEngine(base_.brush, cells_[i].random).DoTranspose(amount(), varied.brush);
        cells_[i].view->setBrush(varied);
    }
}

// The button takes the current brush as the new base and redraws every cell; the slider only mixes
// the stored brushes again. Clicks on cells are left to BLCommonTab.
void BLRandomizer::listenToMessage(BLMessage message, BLBroadcaster& sender) {
    if (message == BLMessage::Randomize) {
        base_ = BLTrackerItem::ofCurrentBrush();
        randomize(0);
    }
    if (message == BLMessage::AmountChanged) calculateBrushes(0);
    BLCommonTab::listenToMessage(message, sender);
}

void BLRandomizer::getSettings(BLSettings& settings) const { settings.randomizer_amount = amount(); }

void BLRandomizer::setSettings(const BLSettings& settings) {
    // Put as a negation so that a NaN from the file is refused too, since it fails both
    // comparisons.
    if (!(settings.randomizer_amount >= 0 && settings.randomizer_amount <= 1)) return;
    // Undoes amount: 0.78 * 9 rounds to 7, and 1 more gives level 8.
    level_ = static_cast<Fixed>(std::lround(settings.randomizer_amount * (kLevels - 1)) + 1) * kFixedOne;
    calculateBrushes(0);
}

// --- The transposer

void BLTransposer::create() {
    createHead("transpose", kTransposeTip, BLMessage::Transpose);
    addView<BLSeparator>(BLEdge::Bottom, make_rect(rect.bottom - 37, rect.left + 1, rect.bottom - 36, rect.right - 1));
    // Must come before updateGrid, whose icons are tied to the category selectors of both ends.
    target_ = createBrushSelectors(rect.bottom - kSelectorSide - 1, rect.right - 1, true);
    updateGrid();
}

void BLTransposer::resizeSelf(int dh, int dv) {
    BLView::resizeSelf(dh, dv);
    updateGrid();
}

// Adds or removes rows at the end to suit the height: 370 pixels give (370 - 76) / 49 = 6. Every
// row is then worked out again, since its share depends on how many there are, but from the ends
// already kept, not from the selectors.
void BLTransposer::updateGrid() {
    constexpr int kPitch = 49, kCellHeight = 44, kHeadAndFoot = 76;
    const size_t wanted = std::max(0, (RectHeightOf(rect) - kHeadAndFoot) / kPitch);
    for (; rows_.size() > wanted; rows_.pop_back()) {
        // The icons were added to the frame, so they have no removal of their own.
        removeView(rows_.back().view);
        removeView(rows_.back().frame);
    }
    while (rows_.size() < wanted) {
        const int top = rect.top + kHeadHeight + 4 + kPitch * static_cast<int>(rows_.size());
        auto* frame = addView<FrameView>(0, make_rect(top, rect.left + 1, top + kCellHeight, rect.left + 82));
        const auto icon = [&](int left, const Selectors& of) {
            const Rect place = make_rect(top + 7, left, top + 7 + kSelectorSide, left + kSelectorSide);
            return frame->addView<BLTransposerIcon>(0, place, *of.category);
        };
        auto* view = addView<BLGridItem>(0, make_rect(top, rect.left + 86, top + kCellHeight, rect.right), 3);
        view->setValueMessage(BLMessage::CellChosen, this);
        rows_.push_back({view, frame, icon(rect.left + 8, own), icon(rect.left + 44, target_)});
    }
    transpose(false);
}

// The target is read from its file, so that the current brush needn't be put away for it.
void BLTransposer::transpose(bool fromSelectors) {
    constexpr int kFading = 40;
    if (fromSelectors) {
        from_ = BLTrackerItem::ofCurrentBrush();
        const BrushKeys keys{brush_library_name, target_.category->GetSelectedKey(), target_.variant->GetSelectedKey()};
        // A variant that can't be opened is replaced by bdef, so there is always an end to work
        // towards.
        to_ = open_base_variant_file(keys).value_or(bdef);
    }
    TransposerEngine engine(from_.brush, to_);
    BLTrackerItem between = from_;
    const int count = static_cast<int>(rows_.size());
    for (int i = 0; i < count; ++i) {
        // The first row is the start and the last the target: five rows take 0, 0.25, 0.5, 0.75
        // and 1. A single row divides by 1 instead of 0 and shows the start.
        engine.DoTranspose(static_cast<float>(i) / static_cast<float>(std::max(count - 1, 1)), between.brush);
        rows_[i].view->setBrush(between);
        // The icons' values run in opposite directions down the page: with five rows, from goes 0,
        // 8, 16, 24, 32 and to goes 68 less than nothing lost at first, 100, 92, 84, 76, 68.
        rows_[i].from->updateIcon(kFading * i / count);
        rows_[i].to->updateIcon((100 * count - kFading * i) / count);
    }
}

void BLTransposer::listenToMessage(BLMessage message, BLBroadcaster& sender) {
    if (message == BLMessage::Transpose) transpose(true);
    BLCommonTab::listenToMessage(message, sender);
}

void BLTransposer::getSettings(BLSettings& settings) const {
    // A Str63 holds a length byte and 63 characters, so longer keys are cut.
    SetPascal(settings.target_category, target_.category->GetSelectedKey(), sizeof(Str63) - 1);
    SetPascal(settings.target_variant, target_.variant->GetSelectedKey(), sizeof(Str63) - 1);
}

// Chooses the category first, because the variant selector listens to it and a variant is looked
// for within its category. Stored keys are held to 63 characters, all that the field has room for.
void BLTransposer::setSettings(const BLSettings& settings) {
    const auto key = [](const Str63& stored) { return std::string(TextOf(stored).substr(0, sizeof stored - 1)); };
    target_.category->choose(key(settings.target_category));
    target_.variant->choose(key(settings.target_variant));
    transpose(true);
}

void BLTransposer::getDefaults() {
    target_.category->choose(IndexedString(kCreatorTexts, kFirstCategory));
    target_.variant->choose(IndexedString(kCreatorTexts, kFirstVariant));
    transpose(true);
}

// --- The stroke designer

void BLStrokeDesigner::create() {
    const int top = rect.top + kHeadHeight, middle = rect.right - 201;
    auto* controls = addView<BLSwitchingPalette>(BLEdge::Height, make_rect(top, middle, rect.bottom, rect.right - 1));
    controls->addListener(this);
    list_ =
        addView<BLVerticalTab>(BLEdge::Height, make_rect(top, rect.left + 1, rect.bottom - 1, middle - 4), *controls);
    createHead();
}

// Passes changes of the brush on to the page's own listeners. The list is repainted after any
// message, since which cards are greyed depends on the current brush.
void BLStrokeDesigner::listenToMessage(BLMessage message, BLBroadcaster&) {
    if (message == BLMessage::BrushChanged) broadcastMessage(message);
    list_->invalidate();
}
