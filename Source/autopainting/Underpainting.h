// Prepares a picture before it is painted from: a colour scheme, tones, a smart blur and a faded edge. The result is a
// preview until it is applied or taken back.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/ToneEffects/EffectFrame.h"
#include "Source/autopainting/ColourMatch.h"

#include <array>
#include <functional>
#include <vector>

void ApplyUnderpainting(); // keeps a pending preview
void ResetUnderpainting(); // takes it back
void DoUnderpainting();    // on the clone source, whenever a document has made its own anew; beside the cards that
                           // show its settings, and for automatic painting
void UpdateUnderpaintingControls();
void InitUnderpaintingStyles(); // lists the presets of the workspace

// As presets store it.
struct UnderpaintStyle {
    double brightness = 50, contrast = 50; // 0 to 100
    double hue = 0, saturation = 0, value = 0;
    double smartBlur = 0;

    bool operator==(const UnderpaintStyle& other) const; // to a hundredth
};

enum EdgeType : int16_t { kNoEdge, kRectangularEdge, kOvalEdge, kJaggedEdge };
// Round a rectangle and back to its first corner. The same amount gives the same outline.
std::vector<CFixedPoint2> jagged_outline(const Rect& inner, int jag, double amount);

inline constexpr int kSampleSide = 4;

struct UnderpaintingSettings {
    UnderpaintStyle mStyle;
    int16_t mColorScheme = 0;          // see DoColorMatch
    ColourStatistics mRecordedColours; // of the picture that a script took its scheme from, which may not be here
    int16_t mEdgeType = kNoEdge;
    double mEdgeAmount = 0.25;
};

class CUnderpaintingMgr : public UnderpaintingSettings {
public:
    // After changes by the user: a document that is painted from a photograph prepares that anew.
    void SelectColorScheme(int16_t scheme);
    void SetEdgeEffectType(int16_t type);
    void SetEdgeAmount(double amount);
    bool DoEffectIfStyleChanged(); // true when it had

    // What the scheme and the tones make of a small chart of colours, row by row.
    std::array<uint32_t, kSampleSide * kSampleSide> SampleColours() const;

    // Always from the pixels before the first preview.
    bool Preview(canvas& doc);
    bool IsPending() const { return pending_.has_value(); }
    void ApplyEffect();
    void ApplyIfNeeded(bool force); // also when another layer has become current
    void ResetEffect();

private:
    bool HasEdge() const;
    bool InitEffect(canvas& doc);
    void DoEffect();
    void DoEdgeEffect();
    void PutBack() const;
    void PostEffect() const;
    void Finish();

    UnderpaintStyle mAppliedStyle;
    std::optional<EffectPass> pending_;
    Rect saved_; // of the target, in mBackup: more than the effect's own when an edge fades all around a selection
    picture_database mBackup;
    bool working_ = false; // the steps of an effect close undo steps, which must not apply it half done
};
extern CUnderpaintingMgr g_underpaint;

// Also whether it counts for strokes by hand.
void rec_underpainting();
std::function<void()> keep_underpainting();
