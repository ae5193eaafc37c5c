// What layouts name as the click of a swatch: each opens its selector beside the control.
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/Framework/Events.h"
#include "Source/Palettes/Lists/Selectors.h"

namespace {

using Tessary::Umbrane::Framework::SelectorClickResponder;
namespace Names = Tessary::Umbrane::Framework::EventResponderNames;

template <LibraryKind kind>
void ShowLibrary(const Rect& control) {
    library_selector(kind).ShowListWindow(control);
}

void ShowColours(const Rect& control) {
    static auto* const colours = new CMainColorSelector; // stays to the end, since its window points to it
    colours->ShowWindow(control);
}

SelectorClickResponder ClickFillColor(Names::kFillColorClickEvent, ShowColours);
SelectorClickResponder ClickFillGradient(Names::kFillGradientClickEvent, ShowLibrary<LibraryKind::Gradients>);
SelectorClickResponder ClickPaperTexture(Names::kPaperTextureClickEvent, ShowLibrary<LibraryKind::Papers>);
SelectorClickResponder ClickBrushNozzle(Names::kBrushNozzleClickEvent, ShowLibrary<LibraryKind::Nozzles>);
SelectorClickResponder ClickBrushPattern(Names::kBrushPatternClickEvent, ShowLibrary<LibraryKind::Patterns>);

} // namespace
