// What photographs from other programs bring along: the colours that their numbers stand for, and which way up they
// are.
#pragma once

#include "Source/Colour/ColourManagement.h"

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

// Turns pixels into the program's colours by the profile of their file. Without one they are taken as they are.
class ImportedColours {
public:
    ImportedColours(std::span<const uint8_t> profile, CMMSpace space);
    // False when the pixels were left alone.
    bool Convert(std::vector<uint32_t>& pixels) const;

private:
    const CMMSpace space_;
    bool works_ = false;
};

// Cameras write pictures as the sensor saw them, and a number from 1 to 8 that tells how they are to be turned.
// 5 and above lie on their side.
constexpr bool is_on_its_side(int orientation) { return orientation >= 5 && orientation <= 8; }
// The number in a camera's notes, which are laid out like a TIFF file; 1 when there is none.
int orientation_of_notes(std::span<const uint8_t> notes);

// Takes rows as the file has them, and puts them upright in pieces.
template <class Pixel>
class UprightRows {
public:
    using Put = std::function<void(int row, int column, std::span<const Pixel>)>;
    UprightRows(int orientation, int width, int height, Put put)
        : orientation_(orientation), width_(width), height_(height), put_(std::move(put)) {}

    void Add(std::span<const Pixel> row) {
        if (!is_on_its_side(orientation_)) {
            std::vector<Pixel> turned(row.begin(), row.end());
            if (orientation_ == 2 || orientation_ == 3) std::ranges::reverse(turned);
            put_(orientation_ == 3 || orientation_ == 4 ? height_ - 1 - row_ : row_, 0, turned);
            ++row_;
            return;
        }
        held_.insert(held_.end(), row.begin(), row.end());
        ++row_;
        if (held_.size() == size_t{kBlock} * width_ || row_ == height_) PutBlock();
    }
    // For files that have fewer rows than they say.
    void End() {
        if (!held_.empty()) PutBlock();
    }

private:
    static constexpr int kBlock = 240; // rows at a time become columns

    void PutBlock() {
        const int count = static_cast<int>(held_.size() / width_), first = row_ - count;
        const bool from_right = orientation_ == 6 || orientation_ == 7, from_below = orientation_ >= 7;
        std::vector<Pixel> piece(count);
        for (int x = 0; x < width_; ++x) {
            for (int i = 0; i < count; ++i)
                piece[from_right ? count - 1 - i : i] = held_[size_t{static_cast<size_t>(i)} * width_ + x];
            put_(from_below ? width_ - 1 - x : x, from_right ? height_ - row_ : first, piece);
        }
        held_.clear();
    }

    const int orientation_, width_, height_;
    const Put put_;
    int row_ = 0;
    std::vector<Pixel> held_;
};
