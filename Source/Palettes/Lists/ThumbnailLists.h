// What the lists of layers and masks have in common: rows with small pictures.
#pragma once

#include "Platform/Events/ClickMemory.h"
#include "Source/Palettes/Lists/ListBuddies.h"

// A list of rows with thumbnails.
class CThumbListUmbrane : public CPalettedBuddy {
public:
    void OnDraw(WindowRef window, const Rect& area) override;
    bool HasContextMenu() const override { return true; }

    virtual int16_t GetItemHeight() = 0;
    virtual int16_t GetStartIndex() = 0;
    virtual int16_t GetLastIndex() = 0; // one after the last
    virtual bool IsItemThumbDirty(int16_t index) { return true; }
    // `area` is that of the whole list; RowOf gives the item's.
    virtual void OnDrawItem(int16_t index, Rect area, WindowRef window) = 0;
    virtual void OnResizeHeight(int16_t height) = 0;

protected:
    Rect RowOf(int index, const Rect& area);
    void DrawItemBackground(bool selected, const Rect& row);
    void DrawTextLabel(const unsigned char* text, const Rect& rect);
    void DrawPixMap(PixMapHandle map, int16_t size, Point topLeft); // centred in a square; the map may be null
    void DrawBox(const Rect& rect, bool highlighted, bool emphasised, bool filled);
    // At the left of a row; `rect` becomes the place of the eye.
    void DrawEyeBox(WindowRef window, Rect& rect, bool highlighted, bool open);
    bool IsDoubleClick(Point where, int16_t index);
    // The second press of a double click is for the item of the first, though that may lie in another row since.
    int16_t PressedIndex(Point where, int16_t index) const;

private:
    ClickMemory last_click;
    int16_t last_index = -1;
};

// How large layers and masks show theirs: 0 not at all, 1 small, 2 medium, 3 large.
class CThumbListSettings {
public:
    static CThumbListSettings* GetThumbListSettings();
    void Init(); // from the settings file
    void WriteSettings() const;

    int16_t GetFloaterMenuMode() const { return layers; }
    int16_t GetMaskMenuMode() const { return masks; }
    int16_t GetFloaterThumbnailSize() const { return kSizes[layers]; }
    int16_t GetMaskThumbnailSize() const { return kSizes[masks]; }
    void FloatersThumbnailModeChange(int16_t mode);
    void MasksThumbnailModeChange(int16_t mode);

private:
    static constexpr int16_t kSizes[] = {14, 32, 64, 96};
    int16_t layers = 1, masks = 1;
};
inline int layer_thumbnail_mode() { return CThumbListSettings::GetThumbListSettings()->GetFloaterMenuMode(); }
inline int mask_thumbnail_mode() { return CThumbListSettings::GetThumbListSettings()->GetMaskMenuMode(); }
