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
    static void prepare_photograph();      // that source, after a change of how it is prepared
    static void follow_source_layer();     // the same, when its layer was painted on, or came or went
    static void prepare_photographs();     // those of all documents

    // Beside the cards for photographs, and for a run. Other strokes bring a photograph's own colours.
    bool prepares_photograph = false;

    // To the end, or until the user clicks. A script tells after how many strokes that was, and its random numbers.
    struct Recorded {
        int32_t strokes, seed;
    };
    void play(std::optional<Recorded> recorded = {});
    void stop(); // shows that it has stopped
    bool isPlaying() const { return playing_; }
    int32_t Seed() const { return seed_; }

    void generateNextStroke() const;   // the stored stroke becomes a variation of the shape
    bool YeldToSpeedSettings() const;  // waits while playing; false when the user stopped it
    bool stopped(bool scripted) const; // by the user, between two strokes; scripts neither wait nor heed the pointer
    float NumberOfRandomStrokes(int width, int height) const;

private:
    void Run(std::optional<Recorded> recorded);

    bool playing_ = false;
    int32_t seed_ = 0; // what the run began with
    std::vector<BrushSavePnt> shape_;
};

bool test_cancel();                                     // a button is down, or Escape or the desktop waits
void do_auto_playback();                                // of the stored stroke, at random places
void inner_auto_playback(std::optional<int32_t> count); // as many strokes as a script asks for
void record_a_stroke();                                 // the next one becomes the stored one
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
