// The layout maker: palettes, cards and icons from their sources. Resources/Palettes/README.md tells the form.
#pragma once

#include "Source/Palettes/PackedRecords.h"
#include "Tools/ResourceMaker/Records.h"

// What a palette, or one of its states, holds.
struct ControlList {
    BigWriter groups, controls;
    int16_t group_count = 0, control_count = 0;
};

class PaletteMaker {
public:
    explicit PaletteMaker(Output& output) : output_(output) {}

    // Icons first. The elements must last until Finish.
    void AddIcon(const std::string& name, const Element& svg);
    void AddEntry(const Element& entry);
    void Finish();

    struct IconRecord {
        int16_t id;
        int width, height;
    };
    IconRecord IconNamed(const Element& e, const std::string& attribute) const;
    int16_t MenuOf(const Element& e); // makes one of its items; 0 when it has none

private:
    struct State {
        packed_palette_state record;
        ControlList list;
    };
    void AddCard(const Element& e);
    void AddPalette(const Element& e);
    void WritePalette(const Element& source, packed_palette record, const ControlList& common,
                      const std::vector<State>& states);

    Output& output_;
    std::map<std::string, IconRecord> icons_;
    std::vector<State> cards_;
    std::multimap<int, packed_card_place> places_;
    std::map<int16_t, std::multimap<int, const Element*>> bars_;
    const Element* first_ = nullptr;
    int16_t next_menu_ = 24000;
};

// Lays the children of an element out in a column from `top`, and answers where they end.
int LayOutColumn(PaletteMaker& maker, const Element& parent, int width, int margin, int top, ControlList& list);
// The same in a row, whose gaps and places the program reckons when it has measured the texts.
void LayOutBar(PaletteMaker& maker, const std::vector<const Element*>& parts, ControlList& list);
