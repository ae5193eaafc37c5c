// Effects that exist only as tokens: scripts that hold them are read, shown and played, and their settings kept, but no
// pixel changes.
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"

// Two tables describe the same numbers. The stored form has no keywords for maximum and minimum
// and holds them to 0 to 8; the text form names them, lifts those limits and prints five decimals.
// Both point into the static dye, which keeps the settings from call to call.
bool proc_adjust_dye(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static struct S {
        double maximum = 1, minimum = 0.5;
        int16_t source = 1;
    } dye;
    static constexpr token_field kStored[] = {
        {nullptr, kDoubleField, offsetof(S, maximum), 0, 8, {32, list_row::kSlider}},
        {nullptr, kDoubleField, offsetof(S, minimum), 0, 8, {33, list_row::kSlider}},
        {"using", kShortField, offsetof(S, source), 1, 8, {122, list_row::kPopup}}};
    static constexpr token_field kText[] = {unlimited(kStored[0], "maximum", "%8.5f"),
                                            unlimited(kStored[1], "minimum", "%8.5f"), kStored[2]};
    return handle_settings(token_adjust_dye, kStored, kText, dye, mode, channel, header, cursor, alternate);
}

// Does by hand what the other settings tokens here leave to handle_settings, because the number of
// fields written depends on whether there is a seed. The values are read into a local, and the
// static blobs is replaced in play mode alone, after the read has succeeded.
bool proc_blobs(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static struct S {
        int16_t count = 40;
        float smallest = 50, largest = 70;
        int16_t subsample = 4, method = 2;
        int32_t seed = 0;
    } blobs;
    static constexpr token_field kFields[] = {
        {"n", kShortField, offsetof(S, count), 1, 30000, {8}},
        {"min_size", kFloatField, offsetof(S, smallest), 0.0999, 1000, {9}},
        {"max_size", kFloatField, offsetof(S, largest), 0.0999, 1000, {10}},
        {"subsample", kShortField, offsetof(S, subsample), 1, 30000, {11}},
        {"method", kShortField, offsetof(S, method), 1, 3, {2, list_row::kPopup}, true},
        {"seed", kLongField, offsetof(S, seed), 1, 0, {246}, true}};
    // A token that leaves out the method means 1, not the 2 that blobs starts with.
    S values{.method = 1};
    // A seed of 0 means that there is none, and the list is then cut from six fields to five. This
    // works because seed is the last entry. The lambda holds values by reference, so it sees the
    // seed that was read and not the initial 0.
    const auto present = [&] { return token_fields(kFields).first(std::size(kFields) - !values.seed); };
    if (mode == kParseMode) {
        if (!parse_fields(kFields, &values, cursor)) return false;
        rec_fields(token_blobs, present(), &values, false, channel);
        return true;
    }
    // Print mode goes in as play mode so that the fields are merely read here; the line is printed
    // below with the list that present() gives. List mode passes through unchanged.
    if (!handle_fields(token_blobs, kFields, &values, mode == kListMode ? mode : int16_t{kPlayMode}, channel, header,
                       cursor, alternate))
        return false;
    if (mode == kPrintMode) print_line("blobs", present(), &values);
    if (mode != kPlayMode) return true;
    blobs = values;
    // rnd() is called for its effect on the engine's global seed, which is then stored, so blobs
    // keeps a definite number where the token gave none.
    if (!blobs.seed) rnd(), blobs.seed = seed;
    return true;
}

// Stored and text forms need the same keywords and limits here, so one table is passed for both.
bool proc_color_overlay(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static struct S {
        double opacity = 1;
        int16_t source = 2, model = 0;
    } overlay;
    static constexpr token_field kFields[] = {
        {"opacity", kDoubleField, offsetof(S, opacity), 0, 1, {62, list_row::kSlider}, false, "%8.5f"},
        {"using", kShortField, offsetof(S, source), 1, 5, {121, list_row::kPopup}},
        {"model", kShortField, offsetof(S, model), 0, 1, {63, list_row::kRadioButtons, 2}}};
    return handle_settings(token_color_overlay, kFields, kFields, overlay, mode, channel, header, cursor, alternate);
}

bool proc_video_legal(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // A bare number instead of a struct, which is why its field lies at offset 0.
    static int16_t vl_system = 1;
    static constexpr token_field kFields[] = {{"system", kShortField, 0, 1, 2, {124, list_row::kPopup}}};
    return handle_settings(token_video_legal, kFields, kFields, vl_system, mode, channel, header, cursor, alternate);
}

// The head has to be read before the body, since its size says how much body follows. Nothing is
// kept between calls: both live in locals.
bool proc_path_blur(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    struct Head {
        double bias = 0.1;
        int32_t size = 0;
    } head;
    static constexpr token_field kHead[] = {
        {"bias", kDoubleField, offsetof(Head, bias), 0, 1, {134, list_row::kSlider}, false, "%8.5f"},
        {"size", kLongField, offsetof(Head, size), 0, 1e8, {0, list_row::kNone}}};
    constexpr body_token kForm{token_path_blur, kHead};
    std::vector<uint8_t> body;
    if (!handle_head(kForm.token, kHead, &head, mode, channel, cursor) ||
        !handle_body(kForm, &head, head.size, body, mode, channel, header, cursor))
        return false;
    // Playing has no other effect than to record the token again with the same head and body.
    if (mode == kPlayMode) rec_body(kForm, &head, body);
    return true;
}

bool proc_image_warp(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    struct Field {
        int16_t type = 0;
        Fract x = 0, y = 0, dx = 0, dy = 0, radius = 0;
    };
    // Holds the vector fields of the token played last. Each token is read into a local list first
    // and moved here once it is complete, so a failed read leaves the earlier fields in place.
    static std::vector<Field> fields;
    static constexpr token_field kHead[] = {{"fields", kShortField, 0, 0, 255, {148}}};
    static constexpr token_field kField[] = {
        {"type", kShortField, offsetof(Field, type), 0, 255, {149, list_row::kRadioButtons, 3}},
        {"x", kFractField, offsetof(Field, x), -1, 2, {152}},
        {"y", kFractField, offsetof(Field, y), -1, 2, {153}},
        {"dx", kFractField, offsetof(Field, dx), -2, 2, {154}},
        {"dy", kFractField, offsetof(Field, dy), -2, 2, {155}},
        {"radius", kFractField, offsetof(Field, radius), 0, 3, {156}}};
    constexpr listing_token kForm{token_image_warp, kHead, kField, "  vector_field", "end_image_warp"};
    int16_t count = 0;
    std::vector<Field> read;
    // The head supplies the count that handle_items needs, so the order of these two calls
    // matters; a failed head stops before any item is read.
    if (!handle_head(kForm.token, kHead, &count, mode, channel, cursor) ||
        !handle_items(kForm, &count, count, read, mode, channel, cursor))
        return false;
    if (mode == kPlayMode) fields = std::move(read);
    return true;
}
