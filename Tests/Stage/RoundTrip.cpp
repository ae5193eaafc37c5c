/*
 * Checks that a change to a document survives Undo and Redo, saving and opening, and playback from
 * its recorded script. StartRoundTrip keeps the state before the change in `started` and begins a
 * recording; CheckRoundTrip takes both out again and hands them to Check, which compares
 * DocumentState snapshots after each way back. The checks reach the document through Document(),
 * so the same ones work on a saved copy opened in another window. ScenarioOfTable turns the rows
 * of a table into scenario lines that run a deed between these two verbs.
 */
#include "Tests/Stage/RoundTrip.h"

#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourSet.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedSettings.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Shell/MenuBar.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Tests/Stage/DocumentState.h"
#include "Tests/Stage/ScriptTrials.h"

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

namespace {

// Relative names, so the files land in the current directory.
constexpr const char *kStartFile = "start.rif", *kEndFile = "end.rif", *kScriptText = "round-trip.txt";

// Asks for the main buffer at each call instead of keeping it, since WithOpened puts another
// document in its place for a while.
canvas& Document() {
    if (!canvas::main_buffer) throw StageFailure{"no document is open"};
    return *canvas::main_buffer;
}

// With `roughlyFrom`, the start state is handed to the rough comparison as well, for results that
// rounded numbers have led to.
void Expect(const DocumentState& wanted, const std::string& when, const DocumentState* roughlyFrom = nullptr) {
    const DocumentState found(Document());
    const std::string differences =
        roughlyFrom ? found.RoughDifferencesFrom(wanted, *roughlyFrom) : found.DifferencesFrom(wanted);
    if (!differences.empty()) throw StageFailure{when + " the document has" + differences};
}

// The document keeps its own name and kind.
void SaveCopy(const char* file) {
    canvas& doc = Document();
    // Kept before the setters below replace them, to be put back after writing.
    const TQzStringUTF8 folder = doc.getPathPOSIX(), name = doc.getNameOnDisk();
    const int16_t kind = doc.file_type->GetFileType();
    doc.file_type->SetFileType(UmbrFileType::Riff);
    doc.setPathPOSIX(TQzStringUTF8::FromUTF8(std::filesystem::current_path().string() + "/"));
    doc.setNameOnDisk(TQzStringUTF8::FromUTF8(file));
    // The result is held back until the name, folder and kind are restored, so that a failed write
    // leaves them as they were too.
    const bool written = write_out_file(&doc, true, true, false, false) == 0;
    doc.setPathPOSIX(folder);
    doc.setNameOnDisk(name);
    doc.file_type->SetFileType(kind);
    if (!written) throw StageFailure{"the document can't be saved"};
}

// Runs a check on a file in a window of its own.
void WithOpened(const char* file, const std::function<void()>& check) {
    // Opening a file changes the main buffer, so the document under test is remembered here and
    // made active again at the end.
    canvas* own = canvas::main_buffer;
    FSSpec spec;
    if (SpecFromPath(std::filesystem::absolute(file).string(), &spec) != noErr || !open_file(&spec, true, true, false))
        throw StageFailure{"the saved document can't be opened"};
    check();
    close_file(false);
    make_buffer_active(own);
}

// What commands act on. Neither Undo nor a file brings it back.
class Chosen {
public:
    Chosen() = default;
    explicit Chosen(canvas& doc) {
        // Marks are kept by position and not by pointer. A Chosen can therefore be restored in the
        // start file opened anew, whose layers are other objects in the same order.
        const std::vector<cruiser*> items = AllItems(doc);
        for (size_t i = 0; i < items.size(); ++i) {
            marks_.push_back({items[i]->selected, items[i]->open});
            if (items[i] == doc.current_layer) current_ = i;
        }
        // Counts the lines above the selected one: with the second of three selected, `mask_` is
        // 1. With none selected it ends at 3, which matches no line in Restore.
        for (const mask_entry* line : mask_lines(&doc)) {
            showsMask_ = mask_is_visible(line);
            if (line->selected) break;
            ++mask_;
        }
    }

    void Restore(canvas& doc) const {
        const std::vector<cruiser*> items = AllItems(doc);
        // Both bounds are needed, as the document may by now have more or fewer items than were
        // marked.
        for (size_t i = 0; i < items.size() && i < marks_.size(); ++i)
            std::tie(items[i]->selected, items[i]->open) = marks_[i];
        // When there was no current layer, `current_` is SIZE_MAX, which is never below the size,
        // so null is set.
        set_floating_picture(&doc, current_ < items.size() ? items[current_] : nullptr);
        int number = 0;
        for (mask_entry* line : mask_lines(&doc)) {
            if (number++ != mask_) continue;
            if (!line->selected) select_mask(&doc, line);
            // The click flips the visibility, so it is sent only when that differs from the
            // remembered one.
            if (mask_is_visible(line) != showsMask_) handle_item_click(line, true);
        }
        menu_update();
    }

private:
    // Lists a group before its members, at any depth: a group G with A and B, followed by C, gives
    // G, A, B, C. The constructor and Restore both rely on this order.
    static std::vector<cruiser*> AllItems(cruiser_group& group) {
        std::vector<cruiser*> items;
        for (cruiser* item : listed<cruiser>(group.children)) {
            items.push_back(item);
            if (auto* members = dynamic_cast<cruiser_group*>(item))
                std::ranges::copy(AllItems(*members), std::back_inserter(items));
        }
        return items;
    }

    std::vector<std::pair<bool, bool>> marks_; // selected, open
    size_t current_ = SIZE_MAX;
    int mask_ = 0;
    bool showsMask_ = true;
};

// Built by position in StartRoundTrip, so the order of the fields matters there. The recording is
// owned, which is why a Start can be moved but not copied.
struct Start {
    DocumentState state;
    Chosen chosen;
    std::array<int, std::extent_v<decltype(canvas::name_counters)>> nameCounters;
    int16_t maskNameCounter;
    std::tuple<bool, int16_t, int16_t> tiles; // of a pattern, across whose edges strokes go on
    uint32_t undone;                          // a step that waits for Redo
    // UndoTo goes back until the undo pool reports this value again.
    void* checkpoint;
    std::unique_ptr<session_channel> recording;

    // Puts back what UndoTo leaves alone. Without the counters, a replay would go on numbering
    // where the first run stopped.
    void Restore(canvas& doc) const {
        chosen.Restore(doc);
        std::ranges::copy(nameCounters, doc.name_counters);
        doc.mask_name_counter = maskNameCounter;
        std::tie(doc.wrap_on, doc.wrap_kind, doc.wrap_shift) = tiles;
    }
};
// Filled from "start" to "round-trip" and empty otherwise.
std::optional<Start> started;

// How many times it took.
int UndoTo(const Start& start) {
    int count = 0;
    for (; get_undo_checkpoint() != start.checkpoint; ++count) {
        // Without this the loop would never end once the steps that lead to the checkpoint have
        // been dropped.
        if (!newest_undo_step(&Document())) throw StageFailure{"the undo steps from before the start are gone"};
        undo(false);
    }
    // Each return to the start is itself a check, so callers needn't compare again.
    Expect(start.state, "after Undo");
    return count;
}

// The first change of the document drops it, in whatever way it is made. Returns its stamp, 0 for none.
uint32_t LeaveStepToRedo(canvas& doc) {
    // A step that already waits for Redo is left alone, and so is a document in which watercolour
    // still flows.
    if (!emptyqueue(&doc.redo_queue) || flowing_layer(doc)) return 0;
    const CChangesBool was_changed = doc.dirty;
    if (!init_other_undo(&doc, kUndoRecords, token_fill, false)) return 0;
    done_with_undo();
    // The stamp is read before Undo moves the step to the redo queue, where Check later looks for
    // it. The dirty flag is put back so that this preparation doesn't count as a change.
    const uint32_t stamp = newest_undo_stamp(&doc);
    undo(false);
    doc.dirty = was_changed;
    return stamp;
}

void Drop(session_channel& recording) {
    // Set before the end, so that token_end finds a recording already marked as failed.
    recording.flags |= session_channel::kFailed;
    token_end(&recording);
}

int16_t Store(session_channel& recording) {
    token_end(&recording);
    // Asked after token_end, so that a failure while ending counts too.
    if (recording.flags & session_channel::kFailed) throw StageFailure{"the recording can't be stored"};
    // An earlier round trip may have left a script of this name.
    delete_session(PStr("Recorded"));
    name_session(recording, PStr("Recorded"), true);
    return recording.first_chunk_id;
}

// Exports the script, reads it back under another name and returns the id of that second script,
// so both can be played.
int16_t ThroughText(int16_t script) {
    const std::string path = std::filesystem::absolute(kScriptText).string();
    if (!export_session(script, path.c_str()) || !import_session(path.c_str(), PStr("Read")))
        throw StageFailure{std::string("the script does not get through its text, ") + kScriptText};
    return find_session(PStr("Read"));
}

water_color_layer* WetWatercolour() {
    auto* current = dynamic_cast<water_color_layer*>(Document().current_layer);
    // Looks at the current layer alone: a wet layer that isn't current gives null.
    return current && !current->dry() ? current : nullptr;
}

// With rounded numbers the last drop may outlast the recorded steps. The program lets it flow when it is idle.
void LetLastWaterFlow() {
    constexpr int kMostSteps = 5;
    // The layer is asked for again at each step and the steps are limited, so a layer that stays
    // wet can't hold up the test. One that is still wet after five goes on to the comparison.
    for (int step = 0; step < kMostSteps && WetWatercolour(); ++step)
        WetWatercolour()->FlowAndShow();
}

// While it lives, the painter has set all that a recording begins with to something else.
class OtherSettings {
public:
    OtherSettings() : before_(Recorded()) {
        // The text is written and imported once; later objects find the script by its name.
        if (find_session(PStr("Others")) < 0) {
            std::ofstream(kOthersText) << kOthers;
            if (!import_session(kOthersText, PStr("Others"))) throw StageFailure{"other settings can't be read"};
        }
        own_swatches = false; // or he would be asked whether they may go
        if (!playback_session(find_session(PStr("Others")), kScriptSession))
            throw StageFailure{"other settings can't be taken"};
        // What the script has set, as the yardstick for both comparisons.
        others_ = Recorded();
        source_ = clone_source;
        constexpr std::string_view kAlike[] = {"image portfolio", "selection library", "clone source",
                                               "next text",       "underpainting",     "clone points"};
        // A setting that is the same before and after the script would prove nothing later, so
        // that is an error unless the name is in kAlike.
        Compare([&](std::string_view name, bool same) {
            if (same && !std::ranges::count(kAlike, name))
                throw StageFailure{std::string("no other setting is tried for the ").append(name)};
        });
    }
    // Runs even when a check throws while the object lives, so the painter's settings come back
    // either way.
    ~OtherSettings() { own_.PutBack(true); }

    void ExpectStillThere(const std::string& when) {
        // Overwrites the earlier snapshot with the settings as they are now, so that Compare sets
        // them against `others_`.
        before_ = Recorded();
        Compare([&](std::string_view name, bool same) {
            const bool is_renamed = name == "clone source" && clone_source == source_; // by the script
            const bool is_of_page = name == "pattern" && clone_source == &Document();  // its tiles turn with it
            if (!same && !is_renamed && !is_of_page)
                throw StageFailure{(when + " the painter has lost his own setting of the ").append(name)};
        });
    }

private:
    using Bytes = std::vector<uint8_t>;
    static constexpr const char* kOthersText = "others.txt";
    // Has to differ from the settings in force when it is played. A new entry in
    // recorded_settings() needs a line here that changes it, or a place in kAlike; otherwise the
    // constructor throws.
    static constexpr const char* kOthers = R"(variant "Umbrane Brushes" "Chalk and Charcoal" "Square Chalk"
max_size_slider 23
texture "Umbrane.papers" "Sandpaper"
scale_slider 1.37
grain_position oper 0 row 11 column 7
gradation "Umbrane.gradients" "Sunset"
gradation_options type 2 order 1 angle 33 spirality 1
weaving "Umbrane.weaves" "Houndstooth"
fiber_type checked
pattern_change "Umbrane.patterns" "Brick Wall"
pattern_scale_slider 0.73
nozzle_change "Umbrane.nozzles" "Autumn Leaves"
nozzle_scale_slider 0.73
preserve_transparency checked
mask_threshold_slider 7 percent
paint_bucket_options_5 layer 1 with 0 tolerance 7 feather 5 antialias 0
magic_wand_options tolerance 7 feather 3 antialias 0 sel_style 0
set_duplicate_transform h_offset 7 v_offset 5 h_scale 1 v_scale 1 slant 0 angle 20
set_def_shape_attr stroke 1 s_color red 9 green 9 blue 9
set_def_shape_attr2 s_width 7 s_opacity 0.5 cap 0 join 0 m_limit 3 fill 0
set_def_shape_attr3 f_color red 99 green 9 blue 9
set_def_shape_attr4 f_opacity 0.5 eo_fill 1 flatness 2
end_def_shape_attr
brush_tracking speed 7 power 2
color_set size 17
  hex_data  523A20312C20473A20322C20423A20330A
printable_colors_only checked
color red 7 green 77 blue 177
background_color red 177 green 77 blue 7
sub_tool tool 25 subindex 1
sub_tool tool 26 subindex 1
new_tool 29
)";

    // One entry for each setting, in the order of recorded_settings(), which lets Compare match
    // bytes to names by index.
    static std::vector<Bytes> Recorded() {
        std::vector<Bytes> all;
        std::ranges::transform(recorded_settings(), std::back_inserter(all), as_recorded);
        return all;
    }
    template <class Tell>
    void Compare(Tell tell) const {
        for (size_t i = 0; i < before_.size(); ++i)
            if (const std::string_view name = recorded_settings()[i].name; name != "tool") // some have to stay in hand
                tell(name, before_[i] == others_[i]);
    }

    // Declared first and so constructed first, before `before_` is recorded and long before the
    // other script is played.
    OwnSettings own_;
    std::vector<Bytes> before_, others_;
    const picture* source_ = nullptr;
};

// Whatever the script does, a locked layer stays as it is.
void PlayOnLocked(const Start& start, int16_t script) {
    canvas& doc = Document();
    // Goes back to the start first, so that the layer locked is the one the recorded commands met.
    UndoTo(start);
    start.Restore(doc);
    cruiser* item = doc.current_layer;
    if (!item || is_held(item)) return;
    const std::vector<cruiser*> members = with_members(item);
    std::ranges::for_each(members, set_lock_proc);
    // Taken after locking, so the lock itself doesn't show up as a difference.
    const DocumentState locked(doc, *item);
    {
        const ScopedValue quiet(NoAlerts, true); // what a later step chooses may not have been made
        // The result isn't asked for: a script may well stop at a lock, and what counts is the
        // layer.
        playback_session(script, kScriptSession);
    }
    done_with_undo();
    // Asked before the comparison, which needs the layer to be in the document still.
    if (!real_find_enclosing_group(&doc, item)) throw StageFailure{"the script takes a locked layer away"};
    if (const std::string changes = DocumentState(doc, *item).DifferencesFrom(locked); !changes.empty())
        throw StageFailure{"the script changes a locked layer:" + changes};
    // The locks go before the next replay returns to the start and compares it with the unlocked
    // state.
    std::ranges::for_each(members, set_unlock_proc);
}

void Check(const Start& start, const std::set<std::string>& without) {
    // Ends the recording before anything else, so that the Undo, Redo and playback below don't get
    // into it.
    const int16_t script = Store(*start.recording);
    done_with_undo();
    const DocumentState end(Document());
    const bool ends_dry = !WetWatercolour();
    // Every later comparison would succeed if the deed had done nothing.
    if (end.DifferencesFrom(start.state).empty()) throw StageFailure{"nothing has changed since the start"};

    const bool undoable = !without.contains("undo");
    if (undoable) {
        // A change has to empty the redo queue. LeaveStepToRedo put a step there for this purpose,
        // and it is recognised by its stamp.
        for (const undo_stack_entry* step : listed<undo_stack_entry>(Document().redo_queue))
            if (step->stamp == start.undone)
                throw StageFailure{"what was undone before the change can still be redone"};
        // Redoes as many steps as were undone: if UndoTo needed three, three follow.
        for (int steps = UndoTo(start); steps > 0; --steps)
            redo();
        Expect(end, "after Redo");
    }
    if (!without.contains("file")) {
        SaveCopy(kEndFile);
        WithOpened(kEndFile, [&] { Expect(end, "saved and opened,"); });
    }

    // What a script leaves wet dries before the painter has his own paper again.
    if (!ends_dry) let_watercolour_dry(Document());
    // Playback ends with dry paint, so it is compared with the dried document and not with `end`.
    const DocumentState dried = ends_dry ? end : DocumentState(Document());
    const auto replay = [&](int16_t played, const std::string& when, bool exact) {
        const auto play = [&] {
            // Lives until the end of `play`, so the playback and its comparisons run under the
            // other settings.
            OtherSettings others;
            start.Restore(Document());
            if (!playback_session(played, kScriptSession)) throw StageFailure{when + " the playback has stopped"};
            done_with_undo();
            others.ExpectStillThere(when);
            if (!exact && ends_dry) LetLastWaterFlow();
            Expect(dried, when, exact ? nullptr : &start.state);
        };
        // Without Undo there is no way back in the document itself, so the script is played on the
        // copy saved at the start.
        if (!undoable) return WithOpened(kStartFile, play);
        UndoTo(start);
        play();
    };
    if (without.contains("script")) return;
    // -1 stands for no text, as exempted by "text".
    const int16_t read = without.contains("text") ? int16_t{-1} : ThroughText(script);
    // Needs Undo, as it returns to the start by UndoTo. Scripts that change the whole page are
    // left out, since a lock doesn't hold them off.
    if (undoable && !without.contains("lock") && !ChangesWholePage(script)) PlayOnLocked(start, script);
    replay(script, "played from its script,", true);
    // "digits" permits the rough comparison, for commands whose numbers are rounded in the text.
    if (read != -1) replay(read, "played from the text of its script,", !without.contains("digits"));
}

// --- Tables

std::vector<std::string> Split(const std::string& text, char separator) {
    // Blanks around the parts are dropped: "a | | b" gives "a", "" and "b". A blank part has no
    // last character to find, and npos + 1 is 0, so it becomes an empty string. With a space as
    // separator, several in a row count as one.
    std::vector<std::string> parts;
    std::istringstream in(text);
    for (std::string part; std::getline(in >> std::ws, part, separator);)
        parts.push_back(part.substr(0, part.find_last_not_of(' ') + 1));
    return parts;
}

struct Row {
    std::string where, title;
    std::vector<std::string> columns; // behind the title
};

std::vector<Row> ReadRows(const std::string& file, size_t columns) {
    std::vector<Row> rows;
    for (const StageLine& line : ReadScenario(file)) {
        if (line.text.empty() || line.text[0] == '#') continue;
        std::vector<std::string> parts = Split(line.text.substr(0, line.text.find(" # ")), '|');
        if (parts.size() > columns + 1) throw StageFailure{line.where + ": too many columns"};
        // Missing columns at the end become empty strings, so that callers can index each column
        // without asking.
        parts.resize(columns + 1);
        rows.push_back({line.where, parts[0], {parts.begin() + 1, parts.end()}});
    }
    return rows;
}

} // namespace

void StartRoundTrip(Stage& stage, StageWords&) {
    stage.Unattended([] {
        canvas& doc = Document();
        // A start without a round trip after it is given up here, along with its recording.
        if (started) Drop(*std::exchange(started, std::nullopt)->recording);
        done_with_undo();
        // Comes before the copy, the snapshot and the checkpoint, so that these describe the
        // document as the deed will find it.
        const uint32_t undone = LeaveStepToRedo(doc);
        SaveCopy(kStartFile);
        // Values in braces are evaluated from left to right, so the recording begins last and none
        // of the preparation gets into it.
        started = {DocumentState(doc),
                   Chosen(doc),
                   std::to_array(doc.name_counters),
                   doc.mask_name_counter,
                   {doc.wrap_on, doc.wrap_kind, doc.wrap_shift},
                   undone,
                   get_undo_checkpoint(),
                   std::unique_ptr<session_channel>(start_recording_session(true))};
        if (!started->recording) throw StageFailure{"nothing can be recorded"};
    });
}

void CheckRoundTrip(Stage& stage, StageWords& words) {
    if (!started) throw StageFailure{"there was no start"};
    std::set<std::string> without;
    // The words after "without" are collected whatever their order: "without undo file" gives both
    // names.
    for (words.Take("without"); !words.AtEnd();)
        without.insert(words.Text());
    // Moved out before checking, so `started` is empty even if a check throws.
    const Start start = std::move(*std::exchange(started, std::nullopt));
    stage.Unattended([&] { Check(start, without); });
}

std::vector<StageLine> ScenarioOfTable(const std::string& tableFile, const std::string& only) {
    // kColumns comes last and so gives the number of the columns before it.
    enum { kSituations, kBefore, kDeed, kExempt, kColumns };
    const auto situations = ReadRows(std::filesystem::path(tableFile).replace_filename("situations.txt"), 1);
    std::vector<StageLine> lines;
    for (const Row& row : ReadRows(tableFile, kColumns)) {
        if (!row.title.starts_with(only)) continue;
        std::string names = row.columns[kSituations];
        // Just the first star is replaced: "* shape" becomes "canvas layer selection group shape".
        if (const size_t usual = names.find('*'); usual != names.npos)
            names.replace(usual, 1, "canvas layer selection group");
        for (const std::string& name : Split(names, ' ')) {
            const auto situation = std::ranges::find(situations, name, &Row::title);
            if (situation == situations.end()) throw StageFailure{row.where + ": there is no situation " + name};
            // With the setup "open a", nothing before, the deed "fill" and the exemption "without
            // file", this splits into "open a", an empty line, "start", "fill", "round-trip
            // without file" and "discard".
            const std::string scenario = situation->columns[0] + ";" + row.columns[kBefore] + "; start;" +
                                         row.columns[kDeed] + "; round-trip " + row.columns[kExempt] + "; discard";
            for (const std::string& text : Split(scenario, ';'))
                lines.push_back({row.where + ": " + row.title + ", " + name, text});
        }
    }
    if (lines.empty()) throw StageFailure{tableFile + " has no such row"};
    return lines;
}
