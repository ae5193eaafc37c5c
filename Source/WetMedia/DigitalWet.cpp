#include "Source/WetMedia/DigitalWet.h"

#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/brushcontrols/WaterControls.h"
#include "Source/strokes/StrokeDriver.h"

#include "Frameworks/Renderer/Renderer.h"

#include <array>

namespace {

constexpr uint32_t kFrozen = 0x02000000; // paint that has spread already
constexpr uint32_t kEven = 0x41000000;   // the top byte of paint without an edge
constexpr uint32_t kNoPaint = 0xFFFFFFFF;
constexpr int kReach = 2; // paint moves this far in a pass

struct WetPicture {
    picture* target;
    canvas* doc;
    bool by_selection;           // paint flows only where the document is selected
    bool preserves_transparency; // and only where the layer has pixels
};

// The rows around the one from which paint flows, as they were before and as they become.
class Window {
public:
    static constexpr int kRows = 2 * kReach + 1;

    Window(const WetPicture& wet, int left, int right)
        : wet_(wet), left_(left - kReach), count_(right - left + 2 * kReach) {
        for (Row& row : rows_)
            row = {std::vector<uint32_t>(count_), std::vector<uint32_t>(count_), std::vector<uint8_t>(count_),
                   std::vector<uint8_t>(count_, 255)};
    }

    // Puts the upmost row back and takes in the one below.
    void MoveTo(int row) {
        Store(0);
        std::rotate(rows_.begin(), rows_.begin() + 1, rows_.end());
        top_ = row - kReach;
        Load(rows_.back(), row + kReach);
    }
    void Start(int row) {
        top_ = row - kReach;
        for (int i = 0; i < kRows; ++i)
            Load(rows_[i], top_ + i);
    }
    void Finish() {
        for (int i = 0; i < kRows; ++i)
            Store(i);
    }

    int count() const { return count_; }
    uint32_t before(int v, int h) const { return rows_[v + kReach].before[h]; }
    uint32_t& after(int v, int h) { return rows_[v + kReach].after[h]; }
    int grain(int v, int h) const { return rows_[v + kReach].grain[h]; }
    int selected(int v, int h) const { return rows_[v + kReach].selected[h]; }

private:
    struct Row {
        std::vector<uint32_t> before, after;
        std::vector<uint8_t> grain, selected;
    };

    // Beyond its edges a picture goes on as it ends.
    void Load(Row& row, int v) {
        const picture& p = *wet_.target;
        const int inside = std::clamp(v, 0, p.height - 1);
        const int from = std::max(left_, 0), to = std::min(left_ + count_, int{p.width}), skipped = from - left_;
        p.digital_wet_plane->pb_get(inside, from, to - from, &row.after[skipped]);
        std::fill_n(row.after.begin(), skipped, row.after[skipped]);
        std::fill(row.after.begin() + (to - left_), row.after.end(), row.after[to - left_ - 1]);
        std::ranges::replace_copy(row.after, row.before.begin(), 0u, kNoPaint);
        grain_get(static_cast<int16_t>(v), static_cast<int16_t>(left_), static_cast<int16_t>(count_), row.grain.data());
        if (wet_.by_selection || wet_.preserves_transparency) LoadSelection(row, inside);
    }
    void LoadSelection(Row& row, int v) {
        const picture& p = *wet_.target;
        const bool layer = !p.is_document;
        std::vector<uint32_t> pixels(count_);
        std::ranges::fill(row.selected, 255);
        if (wet_.by_selection) {
            wet_.doc->color_plane->pb_get_extended(v + (layer ? p.offset_v : 0), left_ + (layer ? p.offset_h : 0),
                                                   count_, pixels.data());
            const int flip = wet_.doc->selection_inverted ? 255 : 0;
            std::ranges::transform(pixels, row.selected.begin(),
                                   [flip](uint32_t pixel) { return static_cast<uint8_t>((pixel >> 24) ^ flip); });
        }
        if (!layer || !wet_.preserves_transparency) return;
        p.color_plane->pb_get_extended(v, left_, count_, pixels.data());
        for (int h = 0; h < count_; ++h)
            if (pixels[h] >> 24 == 255 && row.before[h] >> 24 == 0) row.selected[h] = 0;
    }
    void Store(int i) {
        const picture& p = *wet_.target;
        const int v = top_ + i, from = std::max(left_, 0), to = std::min(left_ + count_, int{p.width});
        if (v >= 0 && v < p.height) p.digital_wet_plane->pb_put(v, from, to - from, &rows_[i].after[from - left_]);
    }

    const WetPicture& wet_;
    int left_, count_, top_ = 0;
    std::array<Row, kRows> rows_;
};

int channel(uint32_t pixel, int i) { return static_cast<int>(pixel >> (8 * i) & 255); }

struct Step {
    int v = 0, h = 0;
};

// Where paint flows from a pixel: to lighter places, and into the hollows of the paper. Nowhere: (0, 0).
Step find_way(const Window& w, int h, bool by_selection) {
    const uint32_t here = w.before(0, h);
    const auto attraction = [&](Step to) {
        const uint32_t there = w.before(to.v, h + to.h);
        int most = -256;
        for (int i = 0; i < 3; ++i)
            most = std::max(most, channel(there, i) - channel(here, i));
        const int grain = w.grain(to.v, h + to.h) - w.grain(0, h);
        if (by_selection) return most > 4 ? most + grain / 2 : most;
        return most + (grain >> 1);
    };
    struct Best {
        int cost;
        Step to;
    };
    const auto best_of = [&](const std::array<Step, 4>& steps) {
        Best best{by_selection ? 2 : -256, {}};
        for (const Step& to : steps)
            if (const int cost = attraction(to); cost > best.cost) best = {cost, to};
        return best;
    };
    const Best straight = best_of({{{-2, 0}, {0, 2}, {2, 0}, {0, -2}}});
    const Best aslant = best_of({{{-2, -2}, {-2, 2}, {2, 2}, {2, -2}}});
    if (aslant.to.v == 0 || 4 * aslant.cost <= 5 * straight.cost) return straight.to;
    // Beside the corner, to the side with the higher grain.
    const Step upright{aslant.to.v, aslant.to.h / 2}, flat{aslant.to.v / 2, aslant.to.h};
    return w.grain(upright.v, h + upright.h) > w.grain(flat.v, h + flat.h) ? upright : flat;
}

void move_paint(Window& w, int h, Step to) {
    constexpr int kShare = 6; // of 16
    const int16_t* absorption = pBSR->absorption_table;
    const uint8_t* density = pBSR->density_table;
    uint32_t &source = w.after(0, h), &target = w.after(to.v, h + to.h);
    uint32_t new_source = 0, new_target = 0;
    for (int i = 0; i < 3; ++i) {
        const auto pigment = [&](uint32_t pixel) { return absorption[pixel ? channel(pixel, i) : 255]; };
        const int more = absorption[channel(w.before(0, h), i)] - absorption[channel(w.before(to.v, h + to.h), i)];
        const int moved = std::max(0, more) * kShare >> 4;
        const auto light = [&](int amount) {
            return uint32_t{density[std::clamp(amount, 0, Renderer::kDensityEntries - 1)]} << (8 * i);
        };
        new_source |= light(pigment(source) - moved);
        new_target |= light(pigment(target) + moved);
    }
    const auto blend = [](uint32_t& pixel, uint32_t fresh, int selected) {
        if (selected == 0) return;
        if (selected < 255) fresh = mix_colors(pixel ? pixel : kNoPaint, fresh, static_cast<uint16_t>(selected * 257));
        pixel = (fresh & 0xFFFFFF) | kEven;
    };
    blend(source, new_source, w.selected(0, h));
    blend(target, new_target, w.selected(to.v, h + to.h));
}

// Passes of spreading; the area has grown by what they reach.
void wet_diffuse(const WetPicture& wet, const Rect& area, int passes) {
    Window w(wet, area.left, area.right);
    const bool masked = wet.by_selection || wet.preserves_transparency;
    for (int pass = 0; pass < passes; ++pass) {
        w.Start(area.top);
        for (int v = area.top; v < area.bottom; ++v) {
            if (v > area.top) w.MoveTo(v);
            for (int h = kReach; h < w.count() - kReach; ++h) {
                const uint32_t paint = w.before(0, h);
                if (paint == kNoPaint || paint & kFrozen || w.selected(0, h) == 0) continue;
                const Step to = find_way(w, h, masked);
                if (to.v != 0 || to.h != 0) move_paint(w, h, to);
            }
        }
        w.Finish();
    }
}

// Calls change(pixel) for all wet paint in the tiles that an area touches.
template <typename Change>
void for_wet_paint(picture* p, const Rect& area, Change change) {
    std::vector<uint32_t> row(static_cast<size_t>(p->width));
    for (int v = std::max<int>(area.top, 0); v < std::min(area.bottom, p->height); ++v) {
        p->digital_wet_plane->pb_get(v, 0, p->width, row.data());
        for (uint32_t& pixel : row)
            if (pixel != 0) change(pixel);
        p->digital_wet_plane->pb_put(v, 0, p->width, row.data());
    }
}

} // namespace

DigitalWet::DigitalWet(picture* p, int16_t command) : undo_command(command), wet_rect{} {
    if (p->digital_wet_plane.valid())
        SetWetRect(p);
    else
        picture_database::new_database(p->digital_wet_plane, p, p->width, p->height, 0, kPixelData, false, 0, 0);
}

void DigitalWet::SetWetRect(picture* p) {
    Rect found{p->height, p->width, 0, 0};
    std::vector<uint32_t> row(static_cast<size_t>(p->width));
    all_dry = true;
    for (int16_t v = 0; v < p->height; ++v) {
        p->digital_wet_plane->pb_get(v, 0, p->width, row.data());
        const auto wet = [](uint32_t pixel) { return pixel != 0; };
        const auto first = std::ranges::find_if(row, wet);
        if (first == row.end()) continue;
        const auto last = std::find_if(row.rbegin(), row.rend(), wet).base();
        all_dry = false;
        found.top = std::min(found.top, v);
        found.bottom = v;
        found.left = std::min(found.left, static_cast<int16_t>(first - row.begin()));
        found.right = std::max(found.right, static_cast<int16_t>(last - row.begin() - 1));
    }
    wet_rect = all_dry ? Rect{} : found;
}

void DigitalWet::Translate(int dx, int dy) {
    OffsetRect(&wet_rect, static_cast<int16_t>(dx), static_cast<int16_t>(dy));
}

void DigitalWet::ApplyEffects(picture* p, canvas* doc, const Rect& painted, bool diffuse, bool batch,
                              bool preserve_transparency) {
    if (!p || !doc || !p->digital_wet_plane.valid()) return;
    Rect area = batch ? painted : p->whole();
    const int passes = std::clamp<int>(bdef.post_diffuse, 0, 1000);
    if (diffuse && passes > 0) {
        const Rect all = p->whole();
        InsetRect(&area, static_cast<int16_t>(-kReach * passes), static_cast<int16_t>(-kReach * passes));
        if (SectRect(&area, &all, &area)) {
            if (batch)
                save_pixels_for_undo(doc, p, &area, false);
            else if (p->is_document)
                save_for_undo(doc, &area, undo_command);
            else
                save_floating_for_undo(doc, p, &area, undo_command);
            wet_diffuse({p, doc, doc->selection_masks, preserve_transparency}, area, passes);
            for_wet_paint(p, area, [](uint32_t& pixel) { pixel |= kFrozen; });
            if (!batch) done_with_undo();
        }
        pending = false;
    }
    if (batch) {
        output_point_update(&area, 0, true);
        if (wet_rect.left == wet_rect.right)
            wet_rect = area;
        else
            UnionRect(&wet_rect, &area, &wet_rect);
    } else {
        doc->Invalidate();
    }
    all_dry = false;
}

void DigitalWet::PostDiffuse(picture* p, canvas* doc, bool preserve_transparency) {
    for_wet_paint(p, p->whole(), [](uint32_t& pixel) { pixel &= ~kFrozen; });
    ApplyEffects(p, doc, doc->bounds, true, false, preserve_transparency);
}

void DigitalWet::ApplyWetPaint(uint32_t* color, const uint32_t* wet, int32_t count, Fixed fringe) {
    Renderer::applyWetPaint(color, wet, count, static_cast<float>(fringe) / 65536);
}
void DigitalWet::ApplyWetPaintLayer(uint32_t* color, const uint32_t* wet, int32_t count, Fixed fringe) {
    Renderer::applyWetPaintLayer(color, wet, count, static_cast<float>(fringe) / 65536);
}

void DigitalWet::DryAll(picture* p, Fixed fringe) {
    if (!p || !p->digital_wet || !p->digital_wet_plane.valid()) return;
    std::vector<uint32_t> color(static_cast<size_t>(p->width)), wet(color.size());
    const std::vector<uint32_t> dry(color.size());
    for (int v = 0; v < p->height; ++v) {
        p->digital_wet_plane->pb_get(v, 0, p->width, wet.data());
        if (std::ranges::all_of(wet, [](uint32_t pixel) { return pixel == 0; })) continue;
        p->color_plane->pb_get(v, 0, p->width, color.data());
        (p->is_document ? ApplyWetPaint : ApplyWetPaintLayer)(color.data(), wet.data(), p->width, fringe);
        p->color_plane->pb_put(v, 0, p->width, color.data());
        p->digital_wet_plane->pb_put(v, 0, p->width, dry.data());
    }
    p->digital_wet->all_dry = true;
    p->digital_wet->wet_rect = {};
    rec_dry();
}
