// Which brush is in force: the user's, or the one of a tool that paints with a brush of its own.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

struct BrushDefinition;

class BrushSubstitution {
public:
    static BrushSubstitution& instance();

    // The brush of the current tool, or null when it paints with the user's. It takes part only between these two:
    void setSubstitution(BrushDefinition* brush);
    void switchToSubstitution(); // a stroke begins
    void switchToMain();         // it has ended; the tool's brush keeps what changed meanwhile
    void stopSubstitution();

    BrushDefinition* getSubstitution() const; // null without one
    BrushDefinition* getCurrentBrush() const;
    BrushDefinition* getMainBrush() const;

private:
    BrushSubstitution();
    ~BrushSubstitution();

    BrushDefinition* substitution = nullptr;
    std::unique_ptr<BrushDefinition> saved_main; // while the substitution is in force
};

// Dodge, burn, cloner, rubber stamp and eraser.
std::unique_ptr<Tessary::Umbrane::Tools::CTool> MakeSubstitutedBrushTool(int16_t id);

// In older settings and scripts the eraser's opacity is that of each dab, and 30 % took everything away. Returns what
// one stroke takes.
float eraser_opacity_from_dabs(float opacity);

// The eraser and the rubber stamp have a hard and a soft brush each.
void SetHardMode(int16_t tool, bool hard);
void rec_hard_mode(int16_t tool); // if it is one of them
std::pair<bool, bool> hard_modes();
void set_hard_modes(const std::pair<bool, bool>& modes);

// The cloner tool has taken the brush library to its category: back to the one before.
void leave_cloner_category();
bool cloner_keeps_tool(); // while brushes of that category are chosen; others bring back the brush tool

// Before the stroke of an eraser on a layer of liquid ink, and after each stroke: it takes ink away with a dab that
// such layers know.
void take_ink_eraser_dab();
void return_ink_eraser_dab();

// The current tool's brush, for strokes that no pen draws.
class ToolBrushInForce {
public:
    ToolBrushInForce();
    ToolBrushInForce(const ToolBrushInForce&) = delete;
    ToolBrushInForce& operator=(const ToolBrushInForce&) = delete;
    ~ToolBrushInForce();
};
