#include "Source/ContentLibraries/LibraryTokens.h"

#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

struct item_names {
    Str255 library = {}, item = {};
};
constexpr token_field kPaper[] = {
    {nullptr, kStringField, offsetof(item_names, library), 1, 0, {225}},
    {nullptr, kStringField, offsetof(item_names, item), 1, 0, {226}},
};

// The recorded library is no longer asked for: the user has one set of papers, which others are copied over.
bool play_paper(const std::string& paper, const playback_state& state) {
    constexpr int16_t kNoPaper = 15;
    if (CPaperSelector::getInstance()->GetIndexByKey(paper) < 0) {
        stop_alert(kNoPaper);
        aborted = true;
        return false;
    }
    if (paper != cur_grain_name) new_paper_grain(paper);
    if (state.mapping) {
        paper_state.scale = state.scale_x;
        load_fill_pattern(paper);
    }
    rec_paper_change(grain_file_name, cur_grain_name);
    return true;
}

} // namespace

void rec_paper_change(const std::string& library, const std::string& paper) {
    item_names names;
    SetPascal(names.library, library);
    SetPascal(names.item, paper);
    rec_fields(token_paper_change, kPaper, &names);
}

void rec_current_paper() {
    if (cur_grain_name.empty()) return;
    rec_paper_change(grain_file_name, cur_grain_name);
    rec_short_parameter_change(parameter_invert_check_box, paper_state.inverted);
    rec_short_parameter_change(parameter_dirgrain_checkbox, directional_grain);
    rec_long_parameter_change(parameter_scale_slider, paper_state.scale);
    rec_long_parameter_change(parameter_pp_brightness_slider, paper_state.brightness);
    rec_long_parameter_change(parameter_pp_contrast_slider, paper_state.contrast);
}

bool proc_paper_change(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    item_names names;
    if (!handle_fields(token_paper_change, kPaper, &names, mode, channel, header, cursor, alternate)) return false;
    return mode != kPlayMode || play_paper(std::string(TextOf(names.item)), played_state(cursor));
}
