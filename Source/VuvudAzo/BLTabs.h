// The brush creator's three pages: random variations of the current brush, steps from it to another, and its controls.
#pragma once

#include "Source/VuvudAzo/BLView/BLControls.h"
#include "Source/VuvudAzo/BLView/BLPreviews.h"
#include "Source/VuvudAzo/BLView/BLSelectors.h"

// Each has selectors at its top that follow the current brush.
class BLCommonTab : public BLView, public BLListener, public BLBroadcaster {
public:
    using BLView::BLView;
    void updateBrushSelectors(bool refill) { own.category->syncToGlobalBrush(refill); }
    virtual void getSettings(BLSettings& settings) const = 0;
    virtual void setSettings(const BLSettings& settings) = 0;

protected:
    struct Selectors {
        BLBrushSelector* category = nullptr;
        BLVariantSelector* variant = nullptr;
    };
    Selectors createBrushSelectors(int top, int right, bool atBottom); // those at the bottom aren't linked
    void createHead();
    void createHead(const char* icon, int16_t tip, BLMessage message); // with a button
    void listenToMessage(BLMessage message, BLBroadcaster& sender) override;

    Selectors own;
};

class BLRandomizer : public BLCommonTab {
public:
    using BLCommonTab::BLCommonTab;
    void getSettings(BLSettings& settings) const override;
    void setSettings(const BLSettings& settings) override;

private:
    struct GridItem {
        BLGridItem* view;
        BrushDefinition random;
    };
    void create() override;
    void resizeSelf(int dh, int dv) override;
    void listenToMessage(BLMessage message, BLBroadcaster& sender) override;
    void updateGrid();
    void randomize(size_t first);
    void calculateBrushes(size_t first); // between the base and their random ones, by the amount
    float amount() const;

    std::vector<GridItem> cells_;
    BLTrackerItem base_ = BLTrackerItem::ofCurrentBrush();
    Fixed level_ = 8 * kFixedOne; // of the slider, from 1 to 10
};

class BLTransposer : public BLCommonTab {
public:
    using BLCommonTab::BLCommonTab;
    void getSettings(BLSettings& settings) const override;
    void setSettings(const BLSettings& settings) override;
    void getDefaults();

private:
    struct GridItem {
        BLGridItem* view;
        BLView* frame; // around the icons
        BLTransposerIcon *from, *to;
    };
    void create() override;
    void resizeSelf(int dh, int dv) override;
    void listenToMessage(BLMessage message, BLBroadcaster& sender) override;
    void updateGrid();
    void transpose(bool fromSelectors);

    std::vector<GridItem> rows_;
    BLTrackerItem from_ = BLTrackerItem::ofCurrentBrush();
    BrushDefinition to_ = bdef;
    Selectors target_;
};

class BLStrokeDesigner : public BLCommonTab {
public:
    using BLCommonTab::BLCommonTab;
    void getSettings(BLSettings& settings) const override { list_->getSettings(settings); }
    void setSettings(const BLSettings& settings) override { list_->setSettings(settings); }

private:
    void create() override;
    void listenToMessage(BLMessage message, BLBroadcaster& sender) override;

    BLVerticalTab* list_ = nullptr;
};
