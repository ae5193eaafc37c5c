// How long a painter waits between strokes: whole actions on 6000 x 4000 pixels with 10 and with 40 layers, and on
// 12000 x 8000 with 10, played by the user of the stage. It is processor time until the program has come to rest; of a
// drag, that of a middle step.
// Liquid ink of radius 300 has a picture of its own, and is measured by its mean sample.
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/Grouping.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shell/StartUp.h"
#include "Tests/Benchmarks/OwnProcess.h"
#include "Tests/Stage/PaletteVerbs.h"
#include "Tests/Stage/Stage.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <numeric>

namespace {

// How EndAction turns the steps of an action into one number: their sum, their median, their mean,
// or the sum of the last two.
enum class Of { Whole, Step, Mean, Lift };
struct Action {
    std::string name;
    Of of;
    int aims[3]; // milliseconds for each picture; 0 for none, less for a part of what the action before took
    std::vector<std::string> before;
    std::string line;
};
// A negative aim is a divisor for the time of the action before: if that took 2000 ms, the aim is
// 400 ms.
constexpr int kAFifth = -5;
// The actions run in this order in one session and build on one another: an undo takes back what
// went before, and a tool stays chosen. Moving or inserting one changes what the later ones
// measure, and a negative aim refers to its direct predecessor.
const std::vector<Action> kActions = {
    {"first stroke", Of::Whole, {}, {"brush \"Pens\" \"Ink Pen\"", "layers \"/5\""}, "drag 700 500 to 800 500"},
    {"lifting the pen", Of::Lift, {16, 33, 16}, {}, "drag 700 500 to 1100 700"},
    {"rest after it", Of::Whole, {16, 33, 16}, {}, "wait 3"},
    {"choosing a layer", Of::Whole, {20, 50, 50}, {}, "layers \"/7\""},
    {"taking the layer tool", Of::Whole, {20, 50, 50}, {}, "key v"},
    {"moving a layer", Of::Step, {16, 33, 16}, {}, "drag 700 500 to 760 530"},
    {"undoing the move", Of::Whole, {20, 50, 50}, {}, "key z with command"},
    {"leaving the layer tool", Of::Whole, {20, 50, 50}, {}, "key b"},
    {"hiding a layer", Of::Whole, {20, 50, 50}, {}, "pick \"In sight eye\""},
    {"showing it", Of::Whole, {20, 50, 50}, {}, "pick \"In sight eye\""},
    {"opacity of a layer", Of::Whole, {20, 50, 50}, {}, "control \"Set Floater Opacity\" at 0.5 0.5"},
    {"undoing that", Of::Whole, {20, 50, 50}, {}, "key z with command"},
    {"new layer", Of::Whole, {20, 50, 50}, {}, "control \"New layer\""},
    {"panning", Of::Step, {16, 33, 16}, {"key 1 with command", "key h"}, "drag 700 500 to 760 560"},
    {"lifting the pen at 100 %", Of::Lift, {16, 33, 16}, {"layers \"/7\"", "key b"}, "drag 700 500 to 1100 700"},
    {"flowing watercolour",
     Of::Whole,
     {1500, 1500, 1500},
     {"brush \"Flowing Watercolour\" \"Soft Round\" 30", "drag 700 500 to 1100 700"},
     "wait 3"},
    {"zoom to fit", Of::Whole, {}, {"key z with command", "key z with command"}, "key 0 with command"},
    {"select all", Of::Whole, {100, 100, 300}, {"layers \"\""}, "key a with command"},
    {"deselect", Of::Whole, {100, 100, 300}, {}, "key d with command"},
    {"wand", Of::Whole, {100, 100, 300}, {"key w"}, "click 700 500"},
    {"inverting the selection", Of::Whole, {100, 100, 300}, {}, "key i with command shift"},
    {"undoing that selection", Of::Whole, {100, 100, 300}, {}, "key z with command"},
    {"turning the page", Of::Step, {16, 33, 16}, {"key r"}, "drag 700 500 to 700 560"},
    {"saving", Of::Whole, {}, {"key b", "key d with command", "key s with command", "type \"waiting\""}, "key return"},
    {"saving after a stroke",
     Of::Whole,
     {kAFifth, kAFifth, kAFifth},
     {"brush \"Pens\" \"Ink Pen\"", "layers \"/9\"", "drag 700 500 to 800 500"},
     "key s with command"},
    {"opening", Of::Whole, {}, {"key w with command"}, "open Documents/waiting.rif"},
};

// The short drag beforehand is not measured, so the cost of a first stroke with the brush stays
// out of the mean. One aim is enough, because these actions are played on the first picture size
// alone.
std::vector<Action> InkActions() {
    std::vector<Action> actions;
    for (const char* brush :
         {"Smooth Ink", "Coarse Ink", "Flat Ink", "Dry Flat Ink", "Ink Knife", "Ink Comb", "Ink Streaks", "Ink Threads",
          "Ink Splatter", "Ink Blots", "Ink Resist", "Ink Softener", "Ink Eraser"})
        actions.push_back({brush,
                           Of::Mean,
                           {12},
                           {"brush \"Liquid Ink\" \"" + std::string(brush) + "\" 300", "drag 500 300 to 600 400"},
                           "pen 600 400 0.3 1100 500 1 900 700 0.6"});
    return actions;
}

struct Played {
    std::string name, picture; // its layers, and how much larger it is than 6000 x 4000
    // The index into each action's aims.
    int aims;
    std::vector<Action> actions;
};
// Copies kActions, so it has to stand below it: objects in one source file are initialised in the
// order of their definition.
const Played kPlayed[] = {{"10 layers", "10 1", 0, kActions},
                          {"40 layers", "40 1", 1, kActions},
                          {"10 large layers", "10 2", 2, kActions},
                          {"liquid ink", "10 1", 0, InkActions()}};

// --- The picture

void Paint(picture& p, const Rect& r, uint32_t seed) {
    // The seed runs on from row to row, so the rows differ. Each channel is 0x40 plus 0 to 0x1F,
    // at most 0x5F, so nothing carries into its neighbour.
    std::vector<uint32_t> row(RectWidthOf(r));
    for (int y = r.top; y < r.bottom; ++y) {
        for (uint32_t& pixel : row)
            pixel = 0x404040 + ((seed = seed * 1664525 + 1013904223) >> 8 & 0x1F1F1F);
        p.color_plane->pb_put(y, r.left, RectWidthOf(r), row.data());
    }
}

// Each layer covers a quarter of the page. Three are in a group, and every eighth has a mask.
void MakePicture(Stage&, StageWords& words) {
    std::filesystem::current_path(std::getenv("HOME")); // it will be saved there
    // Read in the order of the words: "10 2" means ten layers at twice the size. The large page of
    // 12000 x 8000 still fits 16 bits.
    const auto count = static_cast<uint32_t>(words.Number());
    const auto scale = static_cast<int16_t>(words.Number());
    new_file(static_cast<int16_t>(6000 * scale), static_cast<int16_t>(4000 * scale), 300, 1, 1, 1, 0xFFFFFF, 0,
             nullptr);
    canvas* doc = canvas::main_buffer;
    for (uint32_t i = 0; i < count; ++i) {
        // Scatters the layers without chance: layer 3 lies at 3711 % 3000 = 711 and 2631 % 2000 =
        // 631. The remainders keep a layer of 3000 x 2000 within the page.
        const int left = static_cast<int>(i * 1237 % 3000) * scale, top = static_cast<int>(i * 877 % 2000) * scale;
        layer* item = create_floater(doc, left, top, 3000 * scale, 2000 * scale, false, false, 0xFF000000, false);
        // The bounds are shifted back by the layer's offset, because its pixels are addressed from
        // its own origin.
        Paint(*item, offset_rect(item->bounds, -item->offset_h, -item->offset_v), i);
        if (i % 8 == 4) new_layer_mask(item, {}, 0xC0);
        // Layer 0 of 10, or layer 30 of 40. The actions that hide and show a layer find it by this
        // name.
        if (i + 10 == count) SetPascal(item->name, "In sight"); // of the layer panel, below the chosen one
    }
    set_float_path(PStr("/1,2,3"));
    group_items(true);
    set_float_path(PStr(""));
    zoom_to_fit(false);
}

// --- The clock

std::vector<double> steps; // milliseconds each; the first is the rest before the action
// Wait sets both pointers before the stage runs; the verbs and Scenario have no other way to reach
// them.
std::vector<double>* times;
const std::vector<Action>* actions;

void Discard(Stage&, StageWords&) { close_all_documents(false); }
// Runs inside the idle function that Run installs, which opens a new step straight afterwards.
// That step is the rest which EndAction skips.
void BeginAction(Stage&, StageWords&) { steps.clear(); }
void EndAction(Stage&, StageWords&) {
    // Each action adds one result, so the number of results so far is the index of the action that
    // is ending.
    const Of of = (*actions)[times->size()].of;
    // Lift takes the last two steps, the others everything after the first. An action must
    // therefore have left at least one step after the rest, and for Lift two in all.
    const auto from = of == Of::Lift ? steps.end() - 2 : steps.begin() + 1, middle = from + (steps.end() - from) / 2;
    const double whole = std::accumulate(from, steps.end(), 0.0);
    // Puts the median in its place without a full sort: of seven steps, the one at index 3. This
    // reorders the steps, which does no harm because they are cleared before the next action.
    if (of == Of::Step) std::nth_element(from, middle, steps.end());
    times->push_back(of == Of::Step   ? *middle
                     : of == Of::Mean ? whole / static_cast<double>(steps.end() - from)
                                      : whole);
}

constexpr NamedVerb kVerbs[] = {{"layered", MakePicture}, {"layers", ChooseLayers}, {"brush", TakeBrush},
                                {"control", WorkControl}, {"pick", PickItem},       {"begin", BeginAction},
                                {"end", EndAction},       {"discard", Discard}};

int Run(std::unique_ptr<Host> host) {
    // A reference into the host object, which stays where it is when the pointer to it is moved
    // into RunUmbrane.
    auto& idle = static_cast<MemoryHost&>(*host).idle;
    // The old function is copied into the new one before it is replaced, so the stage still plays
    // its lines through it.
    idle = [play = idle, began = 0.0](double seconds) mutable {
        const double now = 1e3 * static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
        // The program has come to rest again, so the open step is closed, or lengthened if nothing
        // was played since. This happens before play, so the line "end" finds the action's last
        // step complete.
        if (!steps.empty()) steps.back() = now - began;
        const double rest = play(seconds);
        // The new step starts at the time read before play, so the work of giving the input
        // belongs to it.
        if (rest == 0) steps.push_back(0), began = now; // the user has done something
        return rest;
    };
    return RunUmbrane(std::move(host));
}

std::vector<StageLine> Scenario(const std::string& picture) {
    std::vector<StageLine> lines{{"", "screen 1920 1200"}, {"", "layered " + picture}, {"", "wait 10"}};
    for (const Action& action : *actions) {
        // These lines stand before "begin", so they prepare the action without being measured.
        for (const std::string& line : action.before)
            lines.push_back({action.name, line});
        for (const std::string& line : {std::string("begin"), action.line, std::string("end")})
            lines.push_back({action.name, line});
    }
    lines.push_back({"", "discard"});
    return lines;
}

// All actions of a picture are played at once, when the first is asked for.
void Wait(benchmark::State& state, size_t picture, size_t action) {
    // Empty until the picture has been played. The results then serve the other benchmarks of that
    // picture, which merely look up their number.
    static std::optional<std::vector<double>> known[std::size(kPlayed)];
    const Played& played = kPlayed[picture];
    if (!known[picture])
        known[picture] = InOwnProcess([&](std::vector<double>& results) {
            times = &results;
            actions = &played.actions;
            RunStage(played.picture, Run, kVerbs, Scenario);
        });
    const std::vector<double>& found = *known[picture];
    // Reports the stored time in seconds instead of measuring this loop, which does no work. An
    // action without a result reports 0 and is marked as an error below.
    for (auto _ : state)
        state.SetIterationTime(action < found.size() ? found[action] / 1e3 : 0);
    if (action >= found.size()) state.SkipWithError("it could not be played");
    const int aim = played.actions[action].aims[played.aims];
    if (aim > 0) state.counters["aim_ms"] = aim;
    // Needs the result before this one, so an action with a negative aim cannot be the first of
    // its list.
    if (aim < 0 && action < found.size()) state.counters["aim_ms"] = found[action - 1] / -aim;
}

} // namespace

int main(int argc, char** argv) {
    // Passes indices, from which Wait finds both the picture and the action. Names come out like
    // "10 layers/panning".
    for (size_t picture = 0; picture < std::size(kPlayed); ++picture)
        for (size_t i = 0; i < kPlayed[picture].actions.size(); ++i)
            benchmark::RegisterBenchmark((kPlayed[picture].name + '/' + kPlayed[picture].actions[i].name).c_str(), Wait,
                                         picture, i)
                ->Iterations(1)
                ->UseManualTime()
                ->Unit(benchmark::kMillisecond);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
