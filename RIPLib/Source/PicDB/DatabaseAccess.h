// A cursor over one row of a picture database that points straight into its tiles.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <span>

// Set up by IPictureDatabase::pb_get_scanline. Its tiles stay locked until it is set up again or destroyed. Writing
// through it marks only tiles that were constant as changed: load the others for writing first.
class ScanLineIter {
public:
    ScanLineIter() = default;
    ~ScanLineIter() { ReleaseTiles(); }
    ScanLineIter(const ScanLineIter&) = delete;
    ScanLineIter& operator=(const ScanLineIter&) = delete;

    // The current cell; a dummy cell past the end.
    operator uint32_t*() { return segment_ < n_segments_ ? cur_ : &dummy_; }
    void operator++(int) { *this += 1; }
    void operator+=(int n);
    // The cell k (0 to 239) ahead.
    uint32_t* operator[](int k);
    uint32_t* operator()(int k) { return (*this)[k]; }

    // Back to the first cell.
    void Reset();

    // Releases what it holds and makes room for n segments.
    void Init(unsigned n);
    void ReleaseTiles();

private:
    friend class IPictureDatabase;
    struct Segment {
        uint32_t* begin;
        uint32_t* end;
        ITile* tile; // null for cells of the caller's buffer
    };
    void Add(uint32_t* begin, uint32_t* end, ITile* tile) { segments_[n_segments_++] = {begin, end, tile}; }

    static constexpr unsigned kInline = 20;
    static uint32_t dummy_;

    Segment inline_[kInline];
    std::unique_ptr<Segment[]> heap_;
    Segment* segments_ = inline_;
    unsigned capacity_ = kInline;
    int n_segments_ = 0;
    int segment_ = 0;
    uint32_t* cur_ = &dummy_;
    uint32_t* end_ = &dummy_;
};
