// A rectangle in a token.
#pragma once

#include "Source/Scripting/TokenFields.h"

// Gives a rectangle's edges as a table of token fields and as a parser of text, both in the order
// top, left, bottom, right and within -32767 to 32767.
inline constexpr token_field kRectFields[] = {{"top", kShortField, offsetof(Rect, top), -32767, 32767, {82}},
                                              {"left", kShortField, offsetof(Rect, left), -32767, 32767, {83}},
                                              {"bottom", kShortField, offsetof(Rect, bottom), -32767, 32767, {84}},
                                              {"right", kShortField, offsetof(Rect, right), -32767, 32767, {85}}};

// For lines that go on after it.
inline bool parse_rect_fields(char** cursor, Rect* r) {
    // Stops at the first edge that fails; those before it may already be in r.
    return kw_short(cursor, "top", &r->top, -32767, 32767) && kw_short(cursor, "left", &r->left, -32767, 32767) &&
           kw_short(cursor, "bottom", &r->bottom, -32767, 32767) && kw_short(cursor, "right", &r->right, -32767, 32767);
}
