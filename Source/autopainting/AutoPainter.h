// Automatic painting: covers the picture with strokes that take their colours from a photograph, the clone source.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "Source/autopainting/Styles.h"

#include <span>

struct AutoPaintingSettings {
    // The first of these that is on says what a run does; with none, random strokes.
    bool source_copy = false, smart_strokes = true, random_strokes = false;
    bool smart_settings = true; // smart strokes go through the levels of the style
    SmartStrokesStyle smart_style = built_in_smart_strokes();
    RandomStrokes random;
    Fixed speed = kFixedOne;
};

class AutoPainting : public AutoPaintingSettings {
public:
    static AutoPainting& instance();
    static bool currently_photopainting(); // from the source that the document carries

    void play(); // to the end, or until the user clicks
    void stop(); // shows that it has stopped
    bool isPlaying() const { return playing_; }

    void generateNextStroke() const;  // the stored stroke becomes a variation of the shape
    bool YeldToSpeedSettings() const; // waits while playing; false when the user stopped it
    float NumberOfRandomStrokes(int width, int height) const;

private:
    void Run();

    bool playing_ = false;
    std::vector<BrushSavePnt> shape_;
};

bool test_cancel();      // a button is down, or Escape waits
void do_auto_playback(); // of the stored stroke, at random places
void inner_auto_playback(bool scripted, int32_t count);
void record_a_stroke(); // the next one becomes the stored one
bool now_cloning();

// --- What a run borrows

BrushName current_brush_name();
void use_brush_named(const BrushName& name); // the current one stays when there is no such brush

// A brush that bends is too slow for thousands of strokes.
class StiffBrush {
public:
    StiffBrush();
    ~StiffBrush();
    StiffBrush(const StiffBrush&) = delete;

private:
    bool bends_;
};

class KeepStoredStroke {
public:
    KeepStoredStroke();
    ~KeepStoredStroke();
    KeepStoredStroke(const KeepStoredStroke&) = delete;

private:
    std::vector<BrushSavePnt> points_;
};
