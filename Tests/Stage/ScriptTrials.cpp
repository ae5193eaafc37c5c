/*
 * Tries script tokens from a sample file: whether their text comes back unchanged, whether the
 * script list shows them properly, whether damaged values end the program, and whether they change
 * locked layers. TokensOf cuts a script into tokens that keep their headers, so they can be
 * changed, joined and played again. Trials that may end the program or alter the document run in
 * forked copies, which report through shared memory, while the parent gathers the results and
 * throws once at the end. WithoutAlerts surrounds such work, so that a question ends a copy
 * instead of waiting for an answer.
 */
#include "Tests/Stage/ScriptTrials.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/Vocabulary.h"
#include "Tests/Stage/DocumentState.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <sys/mman.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using Bytes = std::vector<uint8_t>;

struct Token {
    token_header header;
    Bytes bytes; // with the header

    bool IsSetting() const { return header.token == kLongParameterToken || header.token == kShortParameterToken; }
    // A setting is told by the low byte of its flags, a command by its token number together with
    // the alternate flag.
    std::string Keyword() const {
        return IsSetting() ? keyword_of_parameter(header.flags & 0xFF)
                           : keyword_of_token(header.token, header.flags & kAlternateToken);
    }
};

std::string BesideScenario(const Stage& stage, const std::string& name) {
    // File names in a scenario are meant relative to the scenario's own folder, not the current
    // directory.
    return std::filesystem::path(stage.ScenarioFile()).replace_filename(name);
}

// A file that can't be opened reads as empty text.
std::string TextIn(const std::string& file) { return (std::ostringstream() << std::ifstream(file).rdbuf()).str(); }

std::unique_ptr<session_channel> InMemory(Bytes bytes) {
    auto channel = std::make_unique<session_channel>();
    channel->kind = kMemorySession;
    channel->data = std::move(bytes);
    return channel;
}

Bytes Joined(Bytes first, const Bytes& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

std::vector<Token> TokensOf(session_channel& script) {
    std::vector<Token> tokens;
    for (token_header header; read_header(&script, &header) && skip_token(&script, &header);) {
        // After skip_token the position is just behind the token, and its length includes the
        // header. At position 40 with a length of 12, the token's bytes run from 28 up to 40.
        const auto end = script.data.begin() + static_cast<ptrdiff_t>(script.position);
        tokens.push_back({header, {end - header.length, end}});
    }
    return tokens;
}

std::vector<Token> TokensOf(const std::string& file) {
    const auto script = InMemory({});
    if (!text_file_to_session(script.get(), file.c_str())) throw StageFailure{file + " can't be read"};
    return TokensOf(*script);
}

// --- Every token

// Those that the program names and refuses.
bool IsForeign(script_handler* handler) {
    // The handler is given an empty line to parse. Failing there isn't enough, as a missing value
    // may cause that too; it must also have raised an alert.
    const auto channel = InMemory({});
    std::string line = "\r";
    char* cursor = line.data();
    const int before = alerts_so_far();
    return !handler(kParseMode, channel.get(), nullptr, &cursor, false) && alerts_so_far() > before;
}

void ExpectWholeVocabulary(const std::vector<Token>& tokens) {
    // The first is written as a later form; of two tokens with the second keyword a text means the first.
    const std::set<script_handler*> spared = {proc_point, proc_point_6, proc_point_9, proc_stroke_playback};
    std::set<script_handler*> met;
    // Collected by handler and not by keyword, so one sample covers several keywords that share a
    // handler.
    for (const Token& token : tokens)
        met.insert(handler_of(token.header));
    std::string missing;
    // IsForeign comes last in the condition, because it runs the handler, which is needed just for
    // those that nothing else accounts for.
    for (const keyword_entry& entry : registered_keywords())
        if (!met.contains(entry.handler) && !spared.contains(entry.handler) && !IsForeign(entry.handler))
            missing.append(" ").append(entry.keyword);
    if (!missing.empty()) throw StageFailure{"there is no sample of" + missing};
}

// With all tokens open. Each value must lie within its token, or changing it would damage another.
void ExpectSoundList(int16_t script, std::vector<Token> tokens) {
    Bytes opened;
    for (Token& token : tokens) {
        // The flags are the big-endian word at byte 2 of the header. They are changed in the
        // bytes, since these are what gets stored.
        PutBig<uint16_t>(&token.bytes[2], token.header.flags | kTokenOpen);
        opened.insert(opened.end(), token.bytes.begin(), token.bytes.end());
    }
    size_t steps = 0;
    script_list_element step;
    std::string faults, raw_names;
    const auto check = [&](const script_list_element& row, int32_t) {
        const std::string name(TextOf(row.name));
        for (const char* raw : {"olor", "floater"})
            if (name.find(raw) != std::string::npos) raw_names.append("\n  ").append(name);
        // A command or parameter row begins a step, and the value rows after it are measured
        // against that step. With an offset of 100 and a size of 20, values must begin behind the
        // header and end by 120.
        if (row.kind == RowKind::Command || row.kind == RowKind::Parameter)
            step = row, ++steps;
        else if (row.offset < step.offset + kTokenHeaderSize || row.offset + row.size > step.offset + step.size)
            faults.append("\n  ").append(TextOf(step.name)).append(": ").append(TextOf(row.name));
    };
    for_all_script_list_elements(rewrite_session(script, opened), check, 1);
    // Asked first: if the list stops early, the tokens after that point haven't been looked at,
    // and `step` still names the last one reached.
    if (steps != tokens.size()) throw StageFailure{"the list ends at " + std::string(TextOf(step.name))};
    if (!faults.empty()) throw StageFailure{"values lie outside of their tokens:" + faults};
    if (!raw_names.empty()) throw StageFailure{"the list says it in the words of a script's text:" + raw_names};
}

// --- Hostile tokens

void Play(const Bytes& script) {
    // The version is given as already seen, because a few tokens cut from a script needn't bring
    // one along.
    global_pbs = new playback_state{.channel = InMemory(script), .version = kScriptVersion, .version_seen = true};
    while (playback_step(global_pbs, false))
        if (global_pbs) global_pbs->resume_tick = 0; // pauses are not waited for
    playback_stop(true);
}

// What is played around a token.
struct Surroundings {
    // The limit of two tokens leaves off the end of the stroke, so the pen is still down when the
    // tried token comes.
    Bytes pen_down = Script("stroke_start\n"
                            "pnt x 10 y 10 time 0 prs 0.5 tlt 0 brg 0 whl 1 rot 0\n"
                            "pnt x 24 y 20 time 2 prs 1 tlt 0 brg 0 whl 1 rot 0\n"
                            "pnt x 40 y 16 time 4 prs 0.5 tlt 0 brg 0 whl 1 rot 0\n"
                            "stroke_end\n",
                            2);
    // Relies on `pen_down` being declared, and so initialised, before it. Besides the stroke it
    // runs Undo and Redo, to show whether the program still works after a trial.
    Bytes stroke = Joined(pen_down, Script("stroke_end\nundo\nundo\nredo\n"));

    static Bytes Script(const char* text, size_t most = SIZE_MAX) {
        // The stream is a temporary and is closed at the end of this statement, so the file is
        // complete when it is read back.
        std::ofstream("lines.txt") << text;
        Bytes script;
        for (const Token& token : TokensOf("lines.txt"))
            if (most > 0) script = Joined(script, token.bytes), --most;
        return script;
    }
};

struct Trial {
    std::string title;
    Bytes script;
};

// The sample itself; then with each of its first words at its extremes; then twice in the middle of a stroke. In the
// high word of a longer number these are its extremes too; in a real number, "not a number".
std::vector<Trial> TrialsOf(const Token& token, const Surroundings& around) {
    constexpr size_t kFirstWords = 8;
    const std::string name = token.Keyword();
    std::vector<Trial> trials{{name, token.bytes}};
    // Goes through at most 16 bytes of values, two at a time. A token with 6 bytes of values is
    // changed at 0, 2 and 4, with three words each, which makes up to nine changed trials. One
    // with no values gets none.
    for (size_t at = 0; at < std::min(token.bytes.size() - kTokenHeaderSize, 2 * kFirstWords); at += 2) {
        for (const uint16_t word : {0, 0x8000, 0x7FFF}) {
            Bytes changed = token.bytes;
            PutBig<uint16_t>(&changed[kTokenHeaderSize + at], word);
            // A word that is already at its extreme would only repeat the sample.
            if (changed != token.bytes)
                trials.push_back({name + " with " + std::to_string(word) + " at " + std::to_string(at), changed});
        }
    }
    // Leaves off the header of the first token, the start of the stroke, so that the same stroke
    // goes on after the tried token.
    const Bytes points(around.pen_down.begin() + kTokenHeaderSize, around.pen_down.end());
    trials.push_back(
        {name + " in a stroke", Joined(Joined(around.pen_down, token.bytes), Joined(token.bytes, points))});
    return trials;
}

// In a copy of the process, so that every token finds the same document; in a new one after a trial that has ended it
// or has changed the picture's size. Says which ended badly.
std::string Try(const std::vector<Trial>& trials, const Bytes& afterwards) {
    // Shared between the processes, so the parent can see how far a copy came before it ended.
    static auto* const begun =
        static_cast<size_t*>(mmap(nullptr, sizeof(size_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const auto run = [&] {
        const canvas* const doc = canvas::main_buffer;
        const int width = doc->width, height = doc->height;
        while (*begun < trials.size() && canvas::main_buffer == doc && doc->width == width && doc->height == height) {
            // When the time is used up the process gets SIGPROF, which ends it by default, so an
            // endless loop is reported like a crash.
            constexpr itimerval kPatience{.it_value = {.tv_sec = 20}}; // of the processor's time
            setitimer(ITIMER_PROF, &kPatience, nullptr);
            // Counted before it is played. If it ends the process, the count is already past it
            // and the next copy begins with the one after.
            Play(trials[(*begun)++].script);
            Play(afterwards);
        }
        // Leaves without the exit handlers and buffers inherited from the parent.
        _exit(0);
    };
    std::string faults;
    for (*begun = 0; *begun < trials.size();) {
        // Output still waiting in a buffer would be copied into the child and could be written
        // twice.
        std::fflush(nullptr);
        const pid_t child = fork();
        if (child == 0) run();
        int status = 0;
        if (child < 0 || waitpid(child, &status, 0) != child) throw StageFailure{"no process for a trial"};
        // If the fourth trial crashes, the count is 4, so trials[3] is named. A copy that stops
        // because of a question or a changed document leaves with 0 and isn't reported.
        if (status)
            faults += "\n  " + trials[*begun - 1].title + ": " +
                      (WIFSIGNALED(status) ? strsignal(WTERMSIG(status)) : "failure");
    }
    return faults;
}

// --- Locked layers

// What a lock doesn't keep from being done, or the layer would no longer lie where it belongs.
bool IsForWholePage(const Token& token) {
    // Serves two callers: ChangesWholePage spares whole scripts because of these, and PlayOnLocked
    // removes the single tokens.
    constexpr int16_t kTokens[] = {
        token_canvas_size,          token_resize_image,           token_crop,          token_canvas_rotate,
        token_flip_canvas_vertical, token_flip_canvas_horizontal, token_shift_pattern, token_revert};
    return std::ranges::count(kTokens, token.header.token);
}

// They take long, and have nothing to do with layers.
bool WorksWithFiles(const Token& token) {
    constexpr int16_t kTokens[] = {token_save, token_save_numbered_copy, token_nozzle_load, token_check_out_nozzle};
    return find_token(token.header.token)->flags & kSwitchesDocument || std::ranges::count(kTokens, token.header.token);
}

// What a token finds: the document and what is chosen there.
struct Found {
    // The fields are initialised in this order, and those below depend on `doc`.
    canvas* doc = canvas::main_buffer;
    cruiser* current = doc->current_layer;
    std::vector<cruiser*> chosen = selected_floaters();
    const mask_entry* mask = doc->get_selected_mask();
    uint32_t step = newest_undo_stamp(doc);
    DocumentState state{*doc};

    bool IsThere() const {
        // The document is compared first, so that one that is no longer current isn't looked into.
        // The full comparison, the most work, comes last.
        return canvas::main_buffer == doc && doc->current_layer == current && selected_floaters() == chosen &&
               doc->get_selected_mask() == mask && newest_undo_stamp(doc) == step &&
               DocumentState(*doc).DifferencesFrom(state).empty();
    }
};

// In copies of the process. Most tokens leave all as it was, so that the next can follow in the same copy. Says which
// have changed the document's locked layers, and what of them.
std::string ChangesOfLocked(const std::vector<Token>& tokens) {
    struct Report {
        size_t begun;
        // A fixed array, because a string would keep its text in the child's own memory, where the
        // parent can't read it.
        char changes[1000];
    };
    static auto* const report =
        static_cast<Report*>(mmap(nullptr, sizeof(Report), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const Found start;
    // Taken before the fork, so each copy inherits the same states to compare with.
    std::vector<std::pair<cruiser*, DocumentState>> locked;
    for (cruiser* item : with_members(start.doc))
        if (is_locked(item)) locked.emplace_back(item, DocumentState(*start.doc, *item));
    const auto run = [&] {
        // Plays at least one token, and goes on just as long as the last one has left everything
        // as it was. A change found afterwards therefore belongs to the last token begun.
        do {
            Play(tokens[report->begun++].bytes);
            done_with_undo();
        } while (start.IsThere() && report->begun < tokens.size());
        std::string changes;
        for (const auto& [item, before] : locked)
            changes += real_find_enclosing_group(start.doc, item)
                           ? DocumentState(*start.doc, *item).DifferencesFrom(before)
                           : " it is gone";
        // The last byte is never written, and the mapping begins as zeros, so the text always has
        // an end.
        std::strncpy(report->changes, changes.c_str(), sizeof report->changes - 1);
        _exit(0);
    };
    std::string faults;
    for (report->begun = 0; report->begun < tokens.size();) {
        report->changes[0] = '\0'; // as a question ends a trial
        std::fflush(nullptr);
        const pid_t child = fork();
        if (child == 0) run();
        int status = 0;
        if (child < 0 || waitpid(child, &status, 0) != child) throw StageFailure{"no process for a trial"};
        // A bad ending counts before the report, which the copy may not have reached.
        const std::string changes = status ? "the program ends badly" : report->changes;
        if (!changes.empty()) faults += "\n  " + tokens[report->begun - 1].Keyword() + ": " + changes;
    }
    return faults;
}

void WithoutAlerts(Stage& stage, const std::function<void()>& work) {
    NoAlerts = true;
    // Within a forked trial this ends just the copy, with status 0, so a question isn't reported
    // as a bad ending.
    stage.Unattended(work, [] { _exit(0); }); // a trial may well end in a question
    NoAlerts = false;
}

} // namespace

bool ChangesWholePage(int16_t script) {
    const std::optional<Bytes> bytes = session_bytes(script);
    // The tokens are read from a copy in memory. A script whose bytes can't be had counts as not
    // changing the page.
    return bytes && std::ranges::any_of(TokensOf(*InMemory(*bytes)), IsForWholePage);
}

void CheckEveryToken(Stage& stage, StageWords& words) {
    const std::string file = BesideScenario(stage, words.Text()), written = std::filesystem::absolute("written.txt");
    const PStr name("Every token");
    stage.Unattended([&] {
        // The steps depend on each other from left to right: the script must be stored before it
        // can be written out, and written before the two texts are compared.
        if (!import_session(file.c_str(), name) || !export_session(find_session(name), written.c_str()) ||
            TextIn(file) != TextIn(written))
            throw StageFailure{"the text comes back otherwise: see " + written};
        ExpectSoundList(find_session(name), TokensOf(file));
    });
    // Asking handlers for their refusal raises alerts, so this part runs with them off, unlike the
    // one above.
    WithoutAlerts(stage, [&] { ExpectWholeVocabulary(TokensOf(file)); });
}

void PlayHostileTokens(Stage& stage, StageWords& words) {
    const std::string file = BesideScenario(stage, words.Text());
    // Holds kinds and keywords alike, such as "settings" or the keyword of a single token.
    std::set<std::string> wanted;
    while (!words.AtEnd())
        wanted.insert(words.Text());
    WithoutAlerts(stage, [&] {
        const Surroundings around;
        std::string faults;
        const std::vector<Token> tokens = TokensOf(file);
        for (const Token& token : tokens) {
            // Compares addresses within the vector, so the loop has to go by reference. Of 90
            // tokens, the first 30 are early; settings among them still count as settings.
            const bool early = &token < &tokens[tokens.size() / 3];
            const char* const kind = token.IsSetting() ? "settings" : early ? "early commands" : "late commands";
            if (wanted.contains(kind) || wanted.contains(token.Keyword()))
                faults += Try(TrialsOf(token, around), around.stroke);
        }
        if (!faults.empty()) throw StageFailure{"these end badly:" + faults};
    });
}

void PlayOnLocked(Stage& stage, StageWords& words) {
    const std::string file = BesideScenario(stage, words.Text());
    WithoutAlerts(stage, [&] {
        std::vector<Token> tokens = TokensOf(file);
        // What remains are commands that a lock ought to stop. The scenario has to lock layers
        // beforehand, since ChangesOfLocked compares those it finds locked.
        std::erase_if(tokens, [](const Token& token) {
            return token.IsSetting() || IsForWholePage(token) || WorksWithFiles(token);
        });
        const std::string faults = ChangesOfLocked(tokens);
        if (!faults.empty()) throw StageFailure{"these change a locked layer:" + faults};
    });
}
