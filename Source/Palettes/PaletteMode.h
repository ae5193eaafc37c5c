// The two palettes of cards that are docked at the right edge, of which one shows, as data sources that layouts bind.
#pragma once

#include "Source/Framework/DataSource.h"

struct palette;

class PaletteModeTabHandler : Tessary::Umbrane::Framework::IDataListener {
public:
    enum PaletteModes : int16_t { kPainting, kAutoPainting };

    static PaletteModeTabHandler& instance();
    void setPaletteMode(int16_t mode); // applies it also when it is the present one
    int16_t getPaletteMode() const { return source; }
    void show(const palette* docked); // the mode in which it shows
    void follow_palettes();           // after a layout has shown and hidden them

private:
    PaletteModeTabHandler();
    void onSourceChanged(const Tessary::Umbrane::Framework::IDataSource*) override;

    Tessary::Umbrane::Framework::DataSource<int16_t> source;
    int16_t applied = kPainting;
};

class PaletteModeVisibilityHandler : Tessary::Umbrane::Framework::IDataListener {
public:
    static PaletteModeVisibilityHandler& instance();
    bool isVisible() const { return source; }
    void setVisible(bool visible) { source = visible; }
    void updateTooltip();

private:
    PaletteModeVisibilityHandler();
    void onSourceChanged(const Tessary::Umbrane::Framework::IDataSource*) override;

    Tessary::Umbrane::Framework::DataSource<bool> source;
    Tessary::Umbrane::Framework::DataSource<std::wstring> tooltip;
};
bool any_cards_in_sight();
void toggle_all_palettes(); // those with cards; they come back as they were

// Where the middle of the docked palette is, for what stands beside it.
class BinPosition : public Tessary::Umbrane::Framework::DataSource<int32_t> {
public:
    static BinPosition& instance();
    void update();

private:
    BinPosition();
};

// The mode of automatic painting, in which a click gives the document a source.
bool palette_mode_wants_source();
