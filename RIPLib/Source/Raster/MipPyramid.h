// A picture in ever smaller sizes, for sampling without stray pixels when it is shown or painted much reduced. The
// picture is a grid of equal cells (an image hose's images), each with levels of its own; level 0 is the cell itself,
// each further level half as large.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <array>

class IMip {
public:
    virtual ~IMip() = default;
    virtual uint32_t MipSample(Fixed x, Fixed y, Fixed level, int32_t cell) = 0;
};

class Mip : public IMip {
public:
    // Lays the levels out; Update or UpdateAll computes them. weighted: clear pixels give no colour.
    void Create(picture* source, bool weighted, int32_t across, int32_t down);
    void Destroy();

    // After the source has changed; null stands for all of the cell.
    void Update(const Rect* changed, int32_t cell);
    void UpdateAll(const Rect* changed);

    // Between four pixels of the nearest level; x and y count from the cell's corner in pixels of level 0.
    uint32_t MipSample(Fixed x, Fixed y, Fixed level, int32_t cell) override;

    int32_t LevelCount() const { return count_; }
    // Where a cell's level lies in the levels picture, or level 0 in the source.
    CRect LevelRect(int32_t level, int32_t cell) const;
    IPictureDatabase* Levels() const { return levels_; }

private:
    static constexpr int kMostLevels = 13;
    struct Level {
        int32_t row = 0; // the first row within the band
        int32_t width = 0;
        int32_t height = 0;
        int32_t extent_x = 0; // the exact size of the cell, 16.16
        int32_t extent_y = 0;
    };

    PictureView LevelsView(const PictureView& source) const;
    void ComputeLevel(const PictureView& source, const PictureView& levels, int32_t level, int32_t cell);

    picture* source_ = nullptr;
    bool weighted_ = false;
    int32_t across_ = 0;
    int32_t down_ = 0;
    int32_t count_ = 0;
    std::array<Level, kMostLevels> level_;
    // The cells' levels lie side by side in bands, since positions end at 32767.
    int32_t cells_in_band_ = 0;
    int32_t band_height_ = 0;
    int32_t levels_width_ = 0;
    int32_t levels_height_ = 0;
    picture_database levels_;
};
