/*
 * Runs the modal dialogs around scripts and starts playbacks from them. slib_dialog is the centre:
 * it shows the library, lets the window close, does the import, export or new library file that
 * was asked for, and shows the library again until a script is chosen or the user cancels.
 * do_playback_script hands its result to Play, while execute_recording gets there without a
 * dialog, by a key in the script's name. Imports and new scripts get their names through
 * choose_session_name.
 */
#include "Source/Scripting/LibraryDialog.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/Keys.h"
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <algorithm>
#include <memory>

bool record_state = true;

namespace {

// Messages of string list 1.
constexpr int16_t kImportPrompt = 240;

// The text lies in one static buffer that the next call overwrites, so a caller must use or copy a
// message before it asks for another.
Str255& Message(int16_t number) {
    static Str255 text;
    GetIndString(text, kMessageList, number);
    return text;
}

// --- What a script says about itself

class ScriptFacts : public CDialogHandler {
public:
    // Fills in the fields right away; when the dialog couldn't be made, the constructor leaves
    // before it touches them.
    ScriptFacts(const unsigned char* name, const DateTimeRec& time, const unsigned char* artist, int32_t size)
        : CDialogHandler(84, nullptr) {
        if (!Dialog()) return;
        uint32_t seconds = 0;
        DateToSeconds(&time, &seconds);
        Str255 date, clock;
        DateString(seconds, shortDate, date, nullptr);
        TimeString(seconds, false, clock, nullptr);
        SetText(2, name);
        SetText(3, PStr(std::string(TextOf(date)) + "  " + std::string(TextOf(clock))));
        SetText(4, artist);
        PutLong(5, size);
    }
};

// The first tokens of a script tell who recorded it and when; one from text that lacks them has no facts to show.
void ShowFacts(const named_session& script) {
    const std::unique_ptr<session_channel> channel(
        session_init(session_storage_type, script.id, kScriptSession, nullptr));
    if (!channel) return;
    Str255 artist = {};
    DateTimeRec time;
    bool signed_by_artist = false, timed = false;
    token_header header;
    // Looks at six tokens at most. The data behind a header must be read or skipped before the
    // next read_header, or that would take data for a header; hence the skip_token for tokens of
    // no interest here.
    for (int i = 0; i < 6 && read_header(channel.get(), &header); ++i) {
        if (header.token == token_artist_name) {
            signed_by_artist = session_get_pstring(channel.get(), &header, artist) == kSessionRead;
        } else if (header.token == token_start_time) {
            // Read as 16-bit numbers because DateTimeRec consists of such fields, so each gets the
            // native byte order.
            timed = session_get_bytes(channel.get(), &time, sizeof time, kItemShorts) == kSessionRead;
        } else if (!skip_token(channel.get(), &header)) {
            break;
        }
    }
    // Both flags are needed: time has no value unless it was read, and an artist that failed to
    // read would be shown empty.
    if (signed_by_artist && timed)
        ScriptFacts(PStr(display_string(script.name)), time, artist, get_session_size(script.id)).DoModal();
    else
        SysBeep(1);
}

// --- The library

class ScriptLibrary : public CDialogHandler {
public:
    enum Item : int16_t {
        kChoose = 1,
        kDelete = 3,
        kInfo = 4,
        kNewLibrary = 5,
        kList = 6,
        kFileName = 7,
        kImport = 8,
        kExport = 9,
        kSize = 11
    };

    // A title number of -1 leaves the text that the dialog came with, as does an empty window
    // title.
    ScriptLibrary(int16_t buttonTitle, int16_t windowTitle) : CDialogHandler(57, nullptr) {
        if (!Dialog()) return;
        Str255 title;
        GetIndString(title, kTextList, windowTitle);
        if (title[0] && windowTitle > 0) SetWTitle(GetDialogWindow(Dialog()), title);
        if (const ControlRef button = ItemControl(Dialog(), kChoose); button && buttonTitle > 0)
            SetControlTitle(button, Message(buttonTitle));
        SetText(kFileName, PStr(session_file_name()));
        AddHandler(kList);
        frame = ItemArea(Dialog(), kList);
        Rect view = frame;
        InsetRect(&view, 1, 1);
        // The List Manager draws its scroll bar outside the view, so the view gives up that width
        // to keep the bar within the frame.
        view.right = static_cast<int16_t>(view.right - Look::kScrollBarWidth);
        const Point cell{Look::kListRowHeight, static_cast<int16_t>(view.right - view.left)};
        // No rows and one column; ListScripts adds the rows.
        const ListBounds one{0, 0, 0, 1};
        // Created with drawing off. ListScripts turns it on once the rows are in.
        list = LNew(&view, &one, cell, nullptr, GetDialogWindow(Dialog()), false, false, false, true);
        if (!list) return;
        (*list)->selFlags = lOnlyOne | lNoNilHilite;
        ListScripts();
    }
    ~ScriptLibrary() override {
        if (list) LDispose(list);
    }

    // What ended the dialog, kChoose among them; 0 when it was cancelled.
    int16_t Run() {
        // A button that ends the dialog for another task has left its item number in ended, and
        // that goes before the result of DoModal: Import gives 8 although the dialog was closed as
        // cancelled.
        const bool chosen = DoModal();
        return ended ? ended : chosen ? int16_t{kChoose} : int16_t{0};
    }
    // The row number serves as index into scripts, so the list and the vector must be filled in
    // the same order. The pointer is good until ListScripts fills the vector anew or the dialog
    // goes away.
    const named_session* Selected() const {
        Cell cell;
        return list && LGetSelect(true, &cell, list) ? &scripts[static_cast<size_t>(cell.v)] : nullptr;
    }

private:
    void ListScripts() {
        scripts = all_sessions();
        // Names are compared as UTF-8, so the Mac Roman names are converted for the comparison
        // alone; the stored ones stay as they are.
        std::ranges::sort(scripts, NameSortsBefore,
                          [](const named_session& script) { return UTF8FromMacRoman(script.name); });
        LSetDrawingMode(false, list);
        // A count of 0 removes all rows. Drawing is off meanwhile, so the user doesn't see the
        // list empty and fill again.
        LDelRow(0, 0, list);
        LAddRow(static_cast<int16_t>(scripts.size()), 0, list);
        for (int16_t row = 0; const named_session& script : scripts) {
            const std::string shown = display_string(script.name);
            LSetCell(shown.data(), static_cast<int16_t>(shown.size()), {row, 0}, list);
            // Preselects the script of the palette's selector. row moves on here, after its last
            // use for this script. When no name matches, nothing is selected and ShowSelection
            // disables the buttons.
            LSetSelect(script.name == TextOf(cur_session_name), {row++, 0}, list);
        }
        LAutoScroll(list);
        LSetDrawingMode(true, list);
        ShowSelection();
    }
    // To be called after whatever may change the selection: it keeps the buttons, the size and the
    // permission for OK in step with it. Without a selection the size reads "---".
    void ShowSelection() {
        const named_session* script = Selected();
        for (const int16_t item : {kChoose, kDelete, kInfo, kExport})
            script ? Enable(item) : Disable(item);
        SetText(kSize, PStr(script ? std::to_string(get_session_size(script->id)) : "---"));
        ok_allowed = script;
    }

    // The field is painted first, as the rows are drawn on top of it.
    void HandleItem(int16_t) override {
        Look::field(frame, {});
        Region all(frame);
        LUpdate(&all, list);
    }
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        constexpr int16_t kDeleteScript = 937;
        // Can be null. The cases for Delete and Info use it unchecked, which rests on
        // ShowSelection having disabled those items when nothing is selected.
        const named_session* script = Selected();
        switch (item) {
        case kList: {
            Point where = event.where;
            // GlobalToLocal works on the current port, so the dialog's own must be set before the
            // click is converted.
            const PortGuard port(GetDialogPort(Dialog()));
            GlobalToLocal(&where);
            // LClick follows the mouse until it is released and tells whether this was a double
            // click, which counts as OK if it left a script selected.
            const bool twice = LClick(where, event.modifiers, list);
            ShowSelection();
            return twice && Selected() ? DialogChoice::Ok : DialogChoice::None;
        }
        case kDelete:
            ParamText(PStr(display_string(script->name)), nullptr, nullptr, nullptr);
            if (caution_alrt(kDeleteScript) != 1) return DialogChoice::None;
            // script points into the vector that ListScripts replaces, so its name has to be used
            // before that call.
            delete_session(PStr(script->name));
            redo_scripts();
            ListScripts();
            InvalWindowRect(GetDialogWindow(Dialog()), &frame);
            return DialogChoice::None;
        case kInfo:
            ShowFacts(*script);
            return DialogChoice::None;
        // These tasks open dialogs of their own, so this one is closed first; slib_dialog does the
        // task and comes back.
        case kNewLibrary:
        case kImport:
        case kExport:
            ended = item;
            return DialogChoice::Cancel;
        default:
            return DialogChoice::None;
        }
    }
    bool OnKey(char, const EventRecord& event) override {
        // A key that the list doesn't take is passed on; one that it takes may have moved the
        // selection.
        if (!LKey(event, list)) return false;
        ShowSelection();
        return true;
    }

    std::vector<named_session> scripts;
    ListHandle list = nullptr;
    Rect frame;
    int16_t ended = 0;
};

constexpr OSType kText = 'TEXT';

SFDirectory* TextFolder() { return &SavedSFState::GetInstance()->Sessions; }

// Proposes the file's name without its extension. The palette turns to the new script only if the
// import succeeded, but its list is read again in either case.
void ImportScript() {
    FSSpec file;
    OSType type = kText;
    if (!POpenFileDialog(&file, type, Message(kImportPrompt), 1, &kText, nullptr, nullptr, TextFolder())) return;
    Str255 name;
    SetPascal(name, TextOf(file.name));
    remove_extension(name);
    if (!choose_session_name(name, kScriptSession)) return;
    if (import_session(PathFromSpec(file).c_str(), name)) set_script(name);
    redo_scripts();
}

void MakeLibraryFile() {
    constexpr int16_t kPrompt = 179;
    constexpr uint64_t kLongestBlank = 999;
    const OSType type = get_library_ostype(LibraryKind::Scripts);
    Str255 name;
    int16_t volume = 0;
    int32_t folder = 0;
    // A file of more than 999 bytes is left untouched, so choosing one that already has contents
    // doesn't replace them with an empty library.
    if (get_resource_filename(Message(kPrompt), name, &volume, &folder, type, type, kUmbraneSignature, TextFolder()) &&
        filesize(volume, folder, name) <= kLongestBlank)
        create_script_file(name, volume, folder);
}

void ExportScript(const named_session& script) {
    std::string title = display_string(script.name);
    // "Sketch\K" is exported as "Sketch". A name of just two characters, such as "\K", stays
    // whole, since nothing would be left of it.
    if (title.size() > 2 && title[title.size() - 2] == '\\') title.resize(title.size() - 2); // the key that plays it
    const std::unique_ptr<session_channel> session(
        session_init(session_storage_type, script.id, kScriptSession, nullptr));
    if (session) save_as_text(*session, title);
}

} // namespace

bool save_as_text(session_channel& session, const std::string& name, int16_t prompt) {
    constexpr int16_t kNotWritten = 900;
    // The untitled text is copied here, before Message(prompt) below overwrites the shared buffer.
    const PStr proposed((name.empty() ? std::string(TextOf(Message(kUntitledMessage))) : name) + ".txt");
    FSSpec file;
    if (!PSaveFileDialog(&file, Message(prompt), proposed, nullptr, nullptr, kText, TextFolder())) return false;
    const FileOfUser place(PathFromSpec(file));
    // If place doesn't hold, the export isn't tried and counts as not written. The alert is for
    // this and for a failed export; a cancelled dialog returns earlier without one.
    const bool written = place && export_session(session, PathFromSpec(file).c_str());
    written ? void(SetFiletypeAndCreator(&file, kText, 'ttxt')) : void(stop_alert(kNotWritten));
    return written;
}

int16_t slib_dialog(int16_t button_title, int16_t window_title) {
    while (true) {
        named_session script{-1, {}};
        int16_t action = 0;
        {
            // The block ends the dialog's life before another dialog opens. The selected script is
            // copied out within it, because Selected points into the dialog's own vector.
            ScriptLibrary dialog(button_title, window_title);
            action = dialog.Run();
            if (const named_session* selected = dialog.Selected()) script = *selected;
        }
        if (action == ScriptLibrary::kImport) {
            ImportScript();
        } else if (action == ScriptLibrary::kNewLibrary) {
            MakeLibraryFile();
        } else if (action == ScriptLibrary::kExport) {
            ExportScript(script);
        } else {
            // What remains is a choice or a cancel. A cancel leaves the palette's script as it
            // was.
            if (action != ScriptLibrary::kChoose) return -1;
            set_script(PStr(script.name));
            return script.id;
        }
    }
}

// --- Names

bool choose_session_name(unsigned char* name, int16_t use) {
    // Writes the name into the caller's buffer at each attempt, so after false the buffer may hold
    // a refused name. It deletes nothing: after true an item of that name may still exist, and
    // replacing it is up to the caller.
    constexpr int16_t kReplaceScript = 83, kReplaceLook = 95, kScriptInUse = 583;
    const bool is_script = use == kScriptSession;
    std::string proposed(TextOf(name[0] ? name : Message(kUntitledMessage)));
    for (;;) {
        NameDialog dialog(is_script ? 58 : 94, proposed);
        if (!dialog.DoModal()) return false;
        // Kept for the next round, so that after a refusal the dialog opens with what the user
        // typed.
        proposed = dialog.name;
        SetPascal(name, is_script ? proposed : new_key(LibraryKind::Looks, proposed));
        const int16_t other = find_session(name, use);
        if (other < 0) return true;
        // The script shown in the script list can't be replaced. After the alert the loop asks for
        // another name.
        if (is_script && session_storage_type == kLibrarySession && other == current_script)
            stop_alert(kScriptInUse);
        else if (caution_alrt(is_script ? kReplaceScript : kReplaceLook) == 1)
            return true;
    }
}

// --- Options

namespace {

// Works on copies of the settings, which OnOk writes back, so cancelling changes nothing.
class ScriptOptions : public CDialogHandler {
public:
    ScriptOptions() : CDialogHandler(135, nullptr) {
        if (!Dialog()) return;
        SetControlValue(kState, state);
        SetControlValue(kFrames, frames);
        PutLong(kInterval, static_cast<int32_t>(frame_time_delta / kTicks));
    }

private:
    enum Item : int16_t { kState = 3, kFrames = 4, kInterval = 5 };
    static constexpr uint32_t kTicks = 6; // in a tenth of a second

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kState) SetControlValue(item, state = !state);
        if (item == kFrames) SetControlValue(item, frames = !frames);
        return DialogChoice::None;
    }
    bool OnOk() override {
        int32_t tenths = 0;
        // Checked before anything is written back, so a refused interval leaves the three settings
        // alone. The range of 1 to 1000 tenths gives 6 to 6000 ticks.
        if (!GetLongIText(ItemText(Dialog(), kInterval), &tenths, 1, 1000)) return false;
        frame_time_delta = static_cast<uint32_t>(tenths) * kTicks;
        record_state = state;
        save_frames_on_playback = frames;
        return true;
    }

    bool state = record_state, frames = save_frames_on_playback;
};

} // namespace

void session_options() { ScriptOptions().DoModal(); }

// --- Playing

namespace {

// An earlier playback is ended before playback_init sets up the new one. The menus and the palette
// change after that has succeeded, so a script that can't be played leaves them in their idle
// state.
void Play(int16_t script) {
    end_any_playback();
    if (!playback_init(script, kScriptSession)) return;
    playback_menus(true);
    session_begin();
}

} // namespace

void do_playback_script() {
    constexpr int16_t kPlayScript = 158;
    if (const int16_t script = slib_dialog(-1, kPlayScript); script >= 0) Play(script);
}

// Waits up to 120 ticks, about two seconds, for a key. When none comes or no script answers to it,
// the user hears a beep and gets a hint.
void execute_recording() {
    constexpr uint32_t kPatience = 120;
    const auto say_how = [] {
        constexpr int16_t kLetterInName = 316;
        SysBeep(1);
        show_hint(kLetterInName);
    };
    EventRecord event;
    const uint32_t start = TickCount();
    while (!WaitNextEvent(keyDownMask, &event, 6, nullptr))
        if (TickCount() - start > kPatience) return say_how();
    // Folds a to z alone; other characters must match exactly.
    const auto upper = [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; };
    const char key = upper(static_cast<char>(event.message & charCodeMask));
    if (key == kEscapeCharacter) return;
    // In "Sketch\k", of length 8, the backslash is at 6 and the key at 7, so both k and K play it.
    const auto answers = [&](const named_session& script) {
        const size_t length = script.name.size();
        return length >= 2 && script.name[length - 2] == '\\' && upper(script.name[length - 1]) == key;
    };
    const std::vector<named_session> scripts = all_sessions();
    // When several names end with the same key, the first in the order of all_sessions plays.
    const auto found = std::ranges::find_if(scripts, answers);
    found == scripts.end() ? say_how() : Play(found->id);
}

void CMDPlaybackScript(const CMDParams&) { do_playback_script(); }
void CMDPlayScriptByKey(const CMDParams&) { execute_recording(); }
void CMDScriptOptions(const CMDParams&) { session_options(); }
