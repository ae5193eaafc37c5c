// Layers on which watercolour flows.
#pragma once

#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/BrushEngine/SelectionEdge.h"
#include "RIPLib/Source/BrushEngine/WaterSheet.h"
#include "Source/Document/Picture.h"

#include <memory>

// How the water of a layer flows: for a copy, and for Undo, which brings water back.
struct WaterWays {
    std::vector<WaterSettings> waters;
    std::vector<uint8_t> numbers = {};    // which of them each pixel of an area has; empty for one water
    Rect area{};                          // in the document
    std::vector<uint8_t> paint_left = {}; // there, too, where some was lifted
    DyeBelow below = {};                  // there, too

    uint8_t PaintLeft(Point) const;
    void FadeLights(const WaterWays& before, double share); // towards those that were there
};

struct water_color_layer : layer {
    ~water_color_layer() override;
    // A layer over a rectangle, linked nowhere; null when memory runs out.
    static water_color_layer* Create(canvas* doc, const Rect* r);
    // Puts an image layer in its place, with undo records; false when nothing has changed.
    bool Commit();

    std::vector<WaterSettings> waters; // each flows as the brush that brought it says, whichever is in hand by now
    bool delayed = false;              // it flows only some time after the last stroke
    uint32_t last_output_ticks = 0;    // when that was

    bool dry() const { return waters.empty(); } // nothing flows
    void add_wet_rect(const Rect& r);           // paint landed there
    uint8_t* PaintLeft(int y, int x);           // from a pixel on; null while nothing is to be noted

    // One step of flowing and drying; what changed, in the layer's own pixels.
    bool suspension_loop(std::vector<Rect>* changed);
    // After a stroke there: the selection's edge is as smooth as it was. False when it has none.
    bool SmoothSelectedEdge(const Rect& painted);
    // Makes the visible pixels of a part anew; null for all.
    void draw_R(const Rect* r, bool touch_undo);
    void FlowAndShow();            // one step, in the active document
    void RunDry();                 // all steps that are left
    void BeginToDry();             // the same, while the painter goes on
    bool DryOn(double pixels);     // so much of that; true when all is dry
    const canvas* DriesIn() const; // null while it doesn't
    void draw_icon();              // shows in the list of layers whether it flows
    WaterWays Ways();
    // After its planes were read or exchanged. Without ways, its water flows as the brush in hand says.
    void FindWater(const WaterWays& = {});
    void StopFlow() override;
    void KeepWaterInPlace(const Rect& old_planes) override;
    std::shared_ptr<const WaterWays> WaterForUndo() override { return std::make_shared<WaterWays>(Ways()); }

private:
    struct Pace;
    struct Turn;
    struct Drying;

    uint8_t NumberOf(const WaterSettings&);
    WetRows NextWater(int most);
    Turn BeginTurn(int steps);
    bool Step(Turn&);
    CRect PutBack(Turn&, std::vector<Rect>* changed);
    void EndTurn(const CRect& left);
    void Show(const std::vector<Rect>& changed);
    void ForgetWater();
    size_t PixelAt(int y, int x) const { return static_cast<size_t>(y) * width + x; }
    void TakeUpPaint();
    std::vector<CutPixel> FindCutPixels(const CRect& area);
    void FindDyeBelow(); // before paint comes to a dry layer: while it is wet, the selection stays the same
    void ShareWithEdge(const std::vector<CutPixel>&);
    void OpenLights(const Rect& fresh);
    void LearnLevels(const WetRows&);
    void Settle();     // all dye stays where it is
    void NoteSpread(); // when its paint lies still: the thumbnail has waited for that
    double WorkToDry() const;

    Rect wet_area{}; // in the layer's own pixels
    // A large sheet flows in turns, some rows at a time.
    int16_t next_row = 0;               // 0 when all are done
    Rect still_wet{};                   // of those that had their turn
    int rounds = 0;                     // since somebody painted there
    std::vector<uint8_t> water_numbers; // which of the waters each pixel has; empty while there is only one
    std::vector<uint8_t> water_levels;  // how much water each had after its last step: what is above was painted since
    std::vector<uint8_t> paint_left;    // by brushes that lifted some while it is wet; empty as long as none did
    DyeBelow below;                     // the wash, where the selection that holds it fades
    Rect painted{};                     // since then
    uint8_t painting = 0;               // the number of that water
    std::unique_ptr<Drying> drying;     // begun and not ended
};

// Adds one to the current document, to paint on.
void do_new_water_color_layer(bool first, bool floating);

// On the current layer, when it is one of these: all dye settles where it is, or is lifted into fresh water.
void dry_water_color_layer();
void wet_entire_water_color_layer();
// Moves the canvas's colours into the current layer, or a new one, as dye.
void load_background_into_water_color_layer(bool record);
