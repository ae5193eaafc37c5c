// The path along which a text is set, with its handles. Its start is the text's place, also while it is not used.
#pragma once

#include "Platform/Basics/Endian.h"
#include "Source/Text/TextParameters.h"

class CPicture;

// A piece of a curve, from the end of the one before.
struct DTBezier {
    enum Kind : int32_t { kAsMade, kSmooth, kCorner };
    Vector2D fControl1, fControl2, fEnd;
    int32_t fSmooth = kAsMade; // at its end

    bool operator==(const DTBezier&) const = default;
};

// A curve as it is stored: from (0, 0), and not yet turned.
struct DTCurve {
    float fAngle = 0;
    float fTextPos = 0;
    std::vector<DTBezier> fBeziers{{{70, -70}, {130, -70}, {200, 0}}};

    static constexpr int32_t kHeadSize = 12, kPieceSize = 28, kMostPieces = 1000;
    bool IsSound() const;
    bool IsAsMade() const; // nobody has bent or turned it, though it may be longer or flatter
    // Makes a curve that is as made as long as a longer text, without rising higher than there is room, or becoming a
    // straight line.
    void Fit(float length, float room);
    Vector2D WayTo(float share) const; // from its start to a place on the straight way to its end, in whole numbers
    void PackData(BigWriter& out) const;
    // False for a damaged block. The oldest ones have their floats with the low byte first.
    bool UnpackData(BigReader& in, bool hostOrderFloats);
};

class DTCurveTransformation {
public:
    DTCurveTransformation() { RebuildCurve(); }

    const DTCurve& GetCurve() const { return fBaseCurve; }
    void SetCurve(const DTCurve& curve);
    void Follow(const text_parameters& text); // its place, mode, offset and angle
    Vector2D GetCenter() const { return fStart; }
    float Length() const { return fSegments.back().length; }
    void RotateCurve(double delta);

    // From a laid-out text into the picture. Letters that turn as they are go where their point `ref` goes.
    Vector2D Transform(Vector2D p, Vector2D ref) const;

    // Handles 0 to n are the anchors, n + 1 and n + 2 the controls before and behind the selected one; -1 is none.
    int FindHandle(Vector2D p, float zoom) const;
    bool SelectBezierPoint(int anchor); // true when that is news; a control keeps its anchor selected
    // With `toggle` a control's anchor turns from smooth to corner or back; `mirror` makes both controls as long.
    void MoveHandle(int id, Vector2D to, bool mirror, bool toggle);

    DTBounds BezierPictureBounds() const;
    void RenderBezierIntoPicture(CPicture* picture, const CRect& rect, const DTAffine2D& view) const;

private:
    struct Sample {
        Vector2D point, tangent; // from the start
        float length;
    };
    struct DTHandle {
        int id;
        Vector2D where;
    };

    int Count() const { return static_cast<int>(fBaseCurve.fBeziers.size()); }
    Vector2D Anchor(int i) const { return i == 0 ? Vector2D() : fBaseCurve.fBeziers[i - 1].fEnd; }
    Vector2D InPicture(Vector2D base) const { return fStart + Turned(base, fBaseCurve.fAngle); }
    std::vector<DTHandle> Handles() const;
    void MoveAnchor(int id, Vector2D to);
    void MoveControl(bool leaving, Vector2D to, bool mirror, bool toggle);
    void RebuildCurve();
    void AddBezier(const struct DTCubic& curve, int depth);

    DTCurve fBaseCurve;
    Vector2D fStart;
    std::vector<Sample> fSegments;
    int fSelected = -1;
    int32_t fCurveMode = kNoCurve;
    Vector2D fGlyphDirection{0, 1};
};
