#include "Platform/Basics/Rounding.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Colour/ColourState.h"
#include "Source/Shell/StartUp.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Tests/Stage/Stage.h"

namespace {

void TakeColours(Stage&, StageWords& words) {
    const uint32_t current = words.Colour();
    set_fg_bg_colors(current, words.AtEnd() ? back_rgb_color : words.Colour());
}

void TakeBrush(Stage&, StageWords& words) {
    const std::string category = words.Text(), variant = words.Text();
    if (!select_category(category, false) || !select_variant(category, variant, false))
        throw StageFailure{"no brush " + category + ", " + variant};
    if (words.AtEnd()) return;
    set_max_radius(RoundHalfAway(words.Number() * kFixedOne), false);
    standard_build_test(true);
}

constexpr NamedVerb kVerbs[] = {{"colour", TakeColours}, {"brush", TakeBrush}};

} // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: umbrane_on_stage SCENARIO\n", stderr);
        return 2;
    }
    return RunStage(argv[1], [](std::unique_ptr<Host> host) { return RunUmbrane(std::move(host)); }, kVerbs);
}
