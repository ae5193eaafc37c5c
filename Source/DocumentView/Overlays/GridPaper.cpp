// The token that carries a whole grid. Playing it only keeps the grid.
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"

grid_def grid_paper_definition;

namespace {

// The field tables reach values by offset and by kind, and the flag is stored as a short while
// grid_def keeps a bool, so it has its own place here. Playing copies it into the grid.
struct grid_paper {
    grid_def grid;
    int16_t transparent = 0;
};

#define AT(field) offsetof(grid_paper, grid.field)
constexpr token_field kStored[] = {
    {nullptr, kFloatField, AT(offset_x), 1, 0, {172}},
    {nullptr, kFloatField, AT(offset_y), 1, 0, {173}},
    {nullptr, kFloatField, AT(spacing_x), 1, 100000, {174}},
    {nullptr, kFloatField, AT(spacing_y), 1, 100000, {175}},
    {nullptr, kFloatField, AT(thickness), 1, 10000, {176}},
    {"color", kColourField, AT(line_color), 1, 0, {177}},
    {"background_color", kColourField, AT(background_color), 1, 0, {178}},
    {nullptr, kShortField, AT(kind), 1, 0, {1338, list_row::kPopup}},
    {nullptr, kShortField, AT(units_x), 1, 0, {117, list_row::kPopup}},
    {nullptr, kShortField, AT(units_y), 1, 0, {118, list_row::kPopup}},
    {nullptr, kShortField, AT(units_thickness), 1, 0, {119, list_row::kPopup}},
    {nullptr, kShortField, offsetof(grid_paper, transparent), 1, 0, {179, list_row::kCheckBox}},
};
// The order of the rows is the order of the words in the script line. The names y and thickness
// come twice, so only their place tells which value follows.
constexpr token_field kFirstLine[] = {
    {"kind", kShortField, AT(kind), 0, 10},
    {"offset x", kFloatField, AT(offset_x), 1, 0, {}, false, "%8.3f"},
    {"y", kFloatField, AT(offset_y), 1, 0, {}, false, "%8.3f"},
    {"spacing x", kFloatField, AT(spacing_x), 0, 100000, {}, false, "%8.3f"},
    {"y", kFloatField, AT(spacing_y), 0, 100000, {}, false, "%8.3f"},
    {"thickness", kFloatField, AT(thickness), 0, 10000, {}, false, "%8.3f"},
    {"units x", kShortField, AT(units_x), 0, 10},
    {"y", kShortField, AT(units_y), 0, 10},
    {"thickness", kShortField, AT(units_thickness), 0, 10},
};
#undef AT
// Counted from zero, rows 5 and 6 of kStored are the two colours. Rows put in before them would
// shift the second line to other fields.
constexpr token_fields kSecondLine = token_fields(kStored).subspan(5, 2);

bool parse(grid_paper& paper, char** cursor) {
    if (!parse_fields(kFirstLine, &paper, cursor, false)) return false;
    paper.transparent = kw_optional(cursor, "transparent");
    return continuation_line(cursor, "grid_paper2") && parse_fields(kSecondLine, &paper, cursor);
}

} // namespace

bool proc_grid_paper(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Starts with the defaults of grid_def. The token has no perspective fields, so a played grid
    // has perspective false and its points at their defaults.
    grid_paper paper;
    if (mode == kParseMode) {
        if (!parse(paper, cursor)) return false;
        rec_fields(token_grid_paper, kStored, &paper, false, channel);
    } else if (mode == kPrintMode) {
        if (!read_fields(kStored, &paper, channel, false)) return false;
        // The word goes at the end of the first line, where parse looks for it.
        print_line("grid_paper", kFirstLine, &paper, paper.transparent ? " transparent" : "");
        print_line("grid_paper2", kSecondLine, &paper);
    } else {
        if (!handle_fields(token_grid_paper, kStored, &paper, mode, channel, header, cursor, alternate)) return false;
        paper.grid.transparent = paper.transparent;
        if (mode == kPlayMode) grid_paper_definition = paper.grid;
    }
    return true;
}
