// The head of a bending brush: a few simulated spines, between which all its bristles are blended.
#pragma once

#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"
#include "RIPLib/Source/StrokeBrushes/Spines.h"

#include <memory>

struct HeadSettings {
    int32_t kind = 0; // the dab type
    int32_t profile_type = 0;
    double size = 0, fanness = 0, roundness = 0, profile = 0, length = 0, rigidity = 0, friction = 0;

    bool IsKnife() const;
    bool IsFlat() const;
};

struct HeadPose { // shares of their whole ranges
    double bearing = 0, tilt = 0, rotation = 0;
};

// How much each of the four spines round a brush, and its middle one, moves a bristle at (u, v), both -1 to 1.
using SpineWeights = std::array<double, 5>;
SpineWeights GetWeights(double u, double v);

// Shows a head while it paints, as an aid for tuning it. Places are pixels from the head, y upwards.
class IHeadOverlay {
public:
    enum Line : uint8_t { kRedLine, kBristle, kBlade, kHandle };

    virtual ~IHeadOverlay() = default;
    virtual void Initialize(int size) = 0;
    virtual double Clear() = 0; // answers the zoom
    virtual void DrawLine(Line, CPoint2D from, CPoint2D to) = 0;
    virtual void DrawFerule(CVector2D lean, float width, float height, float angle) = 0;
    virtual void Update(CPoint2D head_in_picture) = 0;
};

class CDeformableMedia {
public:
    // Bristles by their places from the brush's middle. Without any, the head is one spine.
    CDeformableMedia(const HeadSettings&, std::span<const CVector2D> bristles,
                     std::unique_ptr<IHeadOverlay> overlay = nullptr);

    void Reset();
    // `spread` narrows the tips round the middle one. With `jump` the head takes the pose at once; else it lags.
    void Update(HeadPoint position, HeadPose, double spread, bool display, bool jump);

    const HeadSettings& Settings() const { return settings_; }
    double Height() const { return settings_.size * settings_.length; }
    const HeadPoint& Position() const { return position_; }
    HeadPoint LastMove() const { return position_ - previous_position_; }
    Transfo GetTransfo(double length) const; // of the head as it leans

    size_t BristleCount() const { return bristles_.size(); }
    const HeadPoint& GetSpineTipPos(size_t spine) const { return spines_[spine].Tip(); }
    const HeadPoint& GetInterpolatedSpineTipPos(size_t bristle) const { return bristles_[bristle].tip; }
    double GetInterpolatedSpineProfile(size_t bristle) const { return bristles_[bristle].profile; }
    HeadPoint GetCenterSpineTrans() const; // from the head to the mean of all tips

private:
    struct CInterpolatedSpine {
        SpineWeights weights;
        double profile;
        HeadPoint tip;
    };

    double Radius() const;
    CInterpolatedSpine MakeBristle(CVector2D offset) const;
    template <typename Place>
    HeadPoint Blend(const CInterpolatedSpine&, Place place_of_spine) const;
    void UpdateSpines(const HeadPoint& position, bool optimize);
    void Display(double zoom) const;

    HeadSettings settings_;
    std::vector<CSpine> spines_; // the last is the middle one of a round brush
    std::vector<CInterpolatedSpine> bristles_;
    HeadPoint position_, previous_position_;
    HeadPose pose_;
    std::unique_ptr<IHeadOverlay> overlay_;
};
