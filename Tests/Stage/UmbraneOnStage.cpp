/*
 * Runs the whole program from a scenario: main hands RunStage the program, a table of verbs and a
 * reader for the lines. A verb takes its arguments from StageWords in the order they are written,
 * and a StageFailure thrown on the way tells what can't be done. Several verbs work straight on
 * the program's globals, such as canvas::main_buffer and interface_header, without playing any
 * input. PlaceOnPage is no verb but a hook, by which StageWords turns a place in the picture into
 * one on the screen.
 */
#include "Platform/Basics/FailedWrites.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Colour/ColourSetWindow.h"
#include "Source/Colour/ColourState.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/StartUp.h"
#include "Source/WetMedia/Impasto.h"
#include "Tests/FullDisk.h"
#include "Tests/Stage/PaletteVerbs.h"
#include "Tests/Stage/RoundTrip.h"
#include "Tests/Stage/ScriptTrials.h"
#include "Tests/Stage/Stage.h"

#include <fstream>

namespace {

void TakeColours(Stage&, StageWords& words) {
    // Taken in a statement of its own, since the order in which a call's arguments are evaluated
    // is not fixed. With one colour on the line, the background stays as it is.
    const uint32_t current = words.Colour();
    set_fg_bg_colors(current, words.AtEnd() ? back_rgb_color : words.Colour());
}

// What opens and closes pictures, which no user can do then.
void RefuseBehindDialog() {
    // Floating windows are passed over, so that one in front can't hide that a dialog is open.
    const WindowRef front = FrontNonFloatingWindow();
    if (front && GetDialogFromWindow(front)) throw StageFailure{"a dialog is open"};
}

void NewPicture(Stage&, StageWords& words) {
    RefuseBehindDialog();
    // The first number is the width: "new 640 480" is 640 wide. Both have to fit 16 bits, so 32767
    // is the most.
    const auto width = static_cast<int16_t>(words.Number()), height = static_cast<int16_t>(words.Number());
    if (!new_file(width, height, 72, 1, 1, 1, 0xFFFFFF, 0, nullptr)) throw StageFailure{"no new picture"};
}

// No command shows them: they come with the settings.
void Show(Stage&, StageWords& words) {
    if (!words.Take("swatches")) throw StageFailure{"that can't be shown"};
    interface_header.colour_set = {200, 300, 400, 500};
    interface_header.colour_set_visible = 1;
    restore_csw_place();
}

// A redraw would take them again, and what they have missed would never be seen.
void ForgetAveragedPixels(canvas& doc) {
    const auto forget = [](const picture& p) {
        for (int i = 0; i < p.color_plane->GetXTiles() * p.color_plane->GetYTiles(); ++i)
            if (ITile* tile = p.color_plane->GetTileControl(i)->GetTile()) forget_blocks(tile);
    };
    forget(doc);
    CruiserIterator items(&doc.children, false, true);
    // Asked before the cast, because a child without pixels need not be a layer.
    while (const cruiser* item = items.next_item())
        if (item->has_pixels()) forget(*static_cast<const layer*>(item));
}

// What a drag has drawn into the window must be gone, and what it has changed be shown.
void ExpectFreshWindow(Stage& stage, StageWords&) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) throw StageFailure{"no picture is open"};
    // Waiting updates are drawn before the copy is taken, so that a change which is merely still
    // to be drawn does not count as a difference.
    const auto shown = [&stage] {
        MainDispatcher::HandleOldUpdateEvents();
        PresentScreen();
        return stage.Desktop().Picture();
    };
    const std::vector<uint32_t> before = shown();
    ForgetAveragedPixels(*area->GetCanvas());
    area->GetCanvas()->Invalidate();
    const std::vector<uint32_t> after = shown();
    // The top byte is left out: 0xFF102030 and 0x00102030 are the same colour.
    const auto same = [](uint32_t a, uint32_t b) { return ((a ^ b) & 0xFFFFFF) == 0; };
    // The index runs along the rows: on a screen 1440 wide, 2890 is told as "10 2". Without a
    // difference it equals the size.
    if (const auto at = std::ranges::mismatch(before, after, same).in1 - before.begin(); at < std::ssize(before))
        throw StageFailure{"a redraw changes the screen at " + std::to_string(at % stage.Desktop().Width()) + " " +
                           std::to_string(at / stage.Desktop().Width())};
}

void SetDisk(Stage&, StageWords& words) {
    // Static, so that it outlasts the line "disk full" and stays for those that follow, until
    // "disk free" destroys it. "free" leaves alone what "overflowed" and "broken" have set.
    static std::optional<FullDisk> full;
    if (words.Take("full")) return void(full.emplace(0));
    if (words.Take("overflowed")) return RIP_SetTempFileOverflow(true);
    if (words.Take("broken")) return RIP_SetDiskError(true);
    if (words.Take("used")) return void(ITileManager::instance()->open_temp_file());
    if (!words.Take("free")) throw StageFailure{"a disk is full, free, used, overflowed or broken"};
    full.reset();
}

// What others do to the disk while the program runs.
void RunShell(Stage&, StageWords& words) {
    // Without set -e only the last command would count, and "false; true" would pass.
    if (std::system(("set -e; " + words.Text()).c_str()) != 0) throw StageFailure{"the shell's line fails"};
}

std::pair<double, double> PlaceOnPage(double x, double y) {
    const canvas* doc = canvas::main_buffer;
    if (!doc || !doc->GetEditArea()) throw StageFailure{"no picture is open"};
    // The place goes in as fixed-point numbers, x first, and comes out relative to the window; the
    // corner of the content is added to get to the screen. With that corner at 200 100, a local 30
    // 40 becomes 230 140.
    const Fixed place[2] = {RoundHalfAway(x * kFixedOne), RoundHalfAway(y * kFixedOne)};
    Point local;
    doc->_picture_fixed_to_window_point(place, &local);
    Rect content;
    GetWindowBounds(doc->GetEditArea()->GetWindow(), kWindowContentRgn, &content);
    return {content.left + local.h, content.top + local.v};
}

void Discard(Stage&, StageWords&) {
    RefuseBehindDialog();
    close_all_documents(false);
}

void PlayLines(Stage&, StageWords& words) {
    RefuseBehindDialog();
    constexpr const char* kFile = "lines.txt";
    const bool stops = words.Take("stops");
    // The stream belongs to the loop, so the file is closed, with all its lines written, before
    // text_file_to_session reads it.
    for (std::ofstream text(kFile); !words.AtEnd();) {
        std::string line = words.Text();
        std::ranges::replace(line, '`', '"');
        // Replaces the first $HOME of a line only; HOME has to be set, as getenv gives null
        // otherwise.
        if (const size_t here = line.find("$HOME"); here != line.npos) line.replace(here, 5, std::getenv("HOME"));
        text << line << '\n';
    }
    const std::unique_ptr<session_channel> session(token_start(kResourceSession, kScriptSession));
    const bool read = text_file_to_session(session.get(), kFile);
    token_end(session.get());
    // A text that can't be read counts as not played. The recording is deleted before the verdict,
    // so that a failure does not leave it behind.
    const bool played = read && playback_session(session->first_chunk_id, kScriptSession);
    delete_last_recording(session.get());
    // Equal is the wrong outcome: played although "stops" was said, or stopped without it.
    if (played == stops) throw StageFailure{played ? "the script has not stopped" : "the script has stopped"};
}

// As if it had happened in what the program is doing.
void RunOutOfMemory(Stage&, StageWords&) { throw std::bad_alloc(); }

// Stage keeps a span of this table, not a copy, so it has to outlive the run.
constexpr NamedVerb kVerbs[] = {
    {"out-of-memory", RunOutOfMemory},
    {"script", PlayLines},
    {"colour", TakeColours},
    {"brush", TakeBrush},
    {"new", NewPicture},
    {"discard", Discard},
    {"show", Show},
    {"layers", ChooseLayers},
    {"start", StartRoundTrip},
    {"round-trip", CheckRoundTrip},
    {"control", WorkControl},
    {"pick", PickItem},
    {"card", ShowCard},
    {"bare", HidePalettes},
    {"fresh", ExpectFreshWindow},
    {"disk", SetDisk},
    {"shell", RunShell},
    {"every-token", CheckEveryToken},
    {"hostile", PlayHostileTokens},
    {"play-on-locked", PlayOnLocked},
};

} // namespace

int main(int argc, char** argv) {
    if (argc < 2 || argc > 3) {
        std::fputs("usage: umbrane_on_stage SCENARIO | TABLE.rows [TITLE]\n", stderr);
        return 2;
    }
    OutliveFailedWrites();
    StageWords::placeOnPage = PlaceOnPage;
    // The title matters for a table only; a plain scenario is read without it.
    const auto read = [only = argc > 2 ? argv[2] : ""](const std::string& file) {
        return file.ends_with(".rows") ? ScenarioOfTable(file, only) : ReadScenario(file);
    };
    return RunStage(
        argv[1], [](std::unique_ptr<Host> host) { return RunUmbrane(std::move(host)); }, kVerbs, read);
}
