// A key in a text of 500 characters: laying it out, and drawing all of it again.
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPlacement.h"

#include <benchmark/benchmark.h>

namespace {

void TypeIntoLongText(benchmark::State& state) {
    constexpr Rect kPage{0, 0, 400, 800};
    text_cruiser item;
    item.text = new CText(&item, 72);
    // The centre at 400 is the middle of the page, which is 800 wide and 400 high; Rect lists top,
    // left, bottom and right.
    item.text->SetParameters({.centre = {400, 30}, .justification = kJustifyCentre});
    for (int line = 0; line < 10; ++line)
        item.text->ChangeText(item.text->GetText() + "The quick brown fox jumps over the very lazy dog.\r");
    std::vector<uint32_t> pixels(size_t{kPage.bottom} * kPage.right);
    size_t typed = 0;
    for (auto _ : state) {
        // Exchanges one character, at first the j of "jumps", for a wide W and a narrow i in turn.
        // The text keeps its 500 characters, but the width of the first line changes every time.
        item.text->Placement().Replace({20, 21}, ++typed % 2 ? "W" : "i");
        item.text->Render({}, pixels.data(), kPage.bottom, kPage.right, &kPage);
    }
}
BENCHMARK(TypeIntoLongText)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
