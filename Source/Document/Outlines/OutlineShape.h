// Closed contours of cubic curves in 16.16, nested as outlines, holes and islands; and the flattening of one curve.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

#include <functional>
#include <list>
#include <span>
#include <vector>

// A point and the two controls of the segment that leaves it.
struct TControlPoint {
    static constexpr uint32_t kSegment = 0x00010000; // a segment leaves it
    static constexpr uint32_t kCorner = 0x00100000;

    uint32_t flags = 0;
    CFixedPoint2 point, out_wing, next_in_wing;
};

// The bounds of a segment's four points.
void BezierBounds(const TControlPoint* cp, const TControlPoint* next, CBounds* out);
// How the edge from b to a crosses the ray from p to the right: 1 upwards, -1 downwards, or 0.
int FindCrossing(const CFixedPoint2& p, const CFixedPoint2& a, const CFixedPoint2& b);

class CBezierEvaluator {
public:
    // A curve is halved at most level - 1 times.
    explicit CBezierEvaluator(int16_t level = 9) : fLevel(level) {}
    void Evaluate(CFixedPoint2 b0, CFixedPoint2 b1, CFixedPoint2 b2, CFixedPoint2 b3, Fixed flatness);
    // From b0 to b3; good until the next Evaluate.
    std::span<const CFixedPoint2> GetBezier() const { return fPoints; }

private:
    void Subdivide(CFixedPoint2 q0, CFixedPoint2 q1, CFixedPoint2 q2, CFixedPoint2 q3, Fixed flatness, int depth);

    std::vector<CFixedPoint2> fPoints;
    int16_t fLevel;
};
extern CBezierEvaluator* const the_bezier_evaluator;

class CShape;

enum ShapeProcsFlags : uint16_t {
    kProcsStop = 1,          // a callback that answers true ends the walk
    kProcsInvert = 2,        // a walk that is not stopped answers true
    kProcsControlPoints = 4, // call fCPProc
    kProcsPoints = 8,        // flatten, and call fFPProc and fNPProc
    kProcsNoChildren = 32,
    kProcsClose = 64, // an open contour ends with its first point
};

// What a walk over a tree of contours calls; empty callbacks are skipped.
struct TShapeProcs {
    explicit TShapeProcs(uint16_t flags) : fFlags(flags) {}

    uint16_t fFlags;
    std::function<void(CShape&)> fStartProc, fEndProc;
    std::function<void(CShape& child, CShape& parent)> fUpProc;
    std::function<void(CShape&)> fFirstProc; // in place of fFPProc when nothing is flattened
    std::function<bool(CShape&)> fLastProc;
    // With the wing that arrives at the point; null at the start of an open contour.
    std::function<bool(const TControlPoint&, const CFixedPoint2* in_wing)> fCPProc;
    std::function<bool(const CFixedPoint2&)> fFPProc, fNPProc; // the first and every next point
    Fixed fFlatness = kFixedOne;

    int32_t fHitIndex = -1; // the segment at which the walk was stopped
    CShape* fHitShape = nullptr;
};

enum ContourFlags : uint32_t {
    kShapeOpen = 1,
    kShapeFilled = 2,
    kShapeStroked = 4,
    kShapeEvenOdd = 8,
    kShapeFailed = 16, // it has too many points, and takes no more
};
// As seen on the screen.
inline constexpr int16_t kContourClockwise = 0;
inline constexpr int16_t kContourAnticlockwise = 1;

class CShape {
public:
    // Building: AddStart, one AddMoveTo, the curves, and AddEnd, which closes and measures.
    void AddStart();
    void AddMoveTo(const CFixedPoint2& p);
    void AddCurveTo(const CFixedPoint2& c1, const CFixedPoint2& c2, const CFixedPoint2& p);
    void ClosePath();
    void AddEnd();
    void UpdateRectangle(const CBounds* bounds); // makes a new contour that rectangle

    void ComputeBounds();
    bool Process(TShapeProcs& procs);
    bool ProcessEdgeList(TShapeProcs& procs); // without the children

    int16_t BoundaryOrientation();
    void ReverseBoundary();
    void Orient(int16_t direction); // children run against their parent
    bool PtInside(const CFixedPoint2& p);
    bool Inside(CShape* other); // all its points lie in the other
    float Area();               // children are not subtracted

    TControlPoint& operator[](int32_t i) { return fPoints[i]; }
    const TControlPoint& operator[](int32_t i) const { return fPoints[i]; }

    std::vector<TControlPoint> fPoints; // once closed there is one more than fCount, a copy of the first
    int16_t fCount = 0;
    uint32_t fFlags = kShapeOpen | kShapeFilled;
    uint8_t fCapJoin = 0; // the join is in the high half
    CPixel fFillColor;
    Fixed fFillOpacity = kFixedOne;
    Fixed fStrokeWidth = kFixedOne;
    Fixed fMiterLimit = kFixedOne;
    std::list<CShape> fChildren;
    CBounds fBounds{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};

private:
    void QuickOutlineBounds();
    double DoubledArea();
};

// From a corner to the tip of its mitred stroke; false when there is no corner or the tip is beyond the limit. `before`
// is the record of the segment that arrives.
bool MiterTip(const TControlPoint& before, const TControlPoint& cp, Fixed width, Fixed limit, CFixedPoint2& tip);
