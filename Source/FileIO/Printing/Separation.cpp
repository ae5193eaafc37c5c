/*
 * Converts rows of pixels between RGB and inks. An engine in printing_pcp goes first; without one
 * the work falls to ink tables, which separation_setup builds from two named resources and
 * separation_terminate drops. The conversions don't test for tables, so one of the two must be
 * there before they are called, except for colorconvertRGB, which has its own engine and reports
 * failure.
 */
#include "Source/FileIO/Printing/Separation.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/Printing/InkTables.h"
#include "Source/Workspaces/ContentsManager.h"

IUmbraneCML* printing_pcp = nullptr;
IUmbraneCML* printing_pcp_rgb = nullptr;

namespace {

std::optional<InkTables> tables;

// The message when there are none.
int16_t load_tables(const unsigned char* setting) {
    constexpr int16_t kNoMatrix = 157, kNoDevice = 158;
    const Handle device = Get1NamedResource('KVEP', setting);
    if (!device) return kNoDevice;
    // The device's own data names the matrix that belongs to it.
    const Handle matrix = Get1NamedResource('KVMX', PStr(InkTables::MatrixName(HandleBytes(device))));
    tables = matrix ? InkTables::Make(HandleBytes(device), HandleBytes(matrix)) : std::nullopt;
    return tables ? 0 : kNoMatrix;
}

// Runs of one colour are converted once.
template <typename Value, typename Convert>
void convert_row(const uint32_t* from, Value* to, int32_t count, Convert convert) {
    uint32_t last = 0;
    for (int32_t i = 0; i < count; ++i) {
        // The pixel is kept in a local because `to` may be `from`, where the earlier input has
        // been overwritten by its result.
        const uint32_t pixel = from[i];
        // Zero is a valid pixel, so the test of i keeps a row that begins with it from reading
        // to[-1].
        to[i] = i > 0 && pixel == last ? to[i - 1] : static_cast<Value>(convert(pixel));
        last = pixel;
    }
}

} // namespace

bool separation_setup(const unsigned char* setting) {
    int16_t message = 0;
    {
        const ResFileScope before(CurResFile());
        ResourceFile& file = *ContentsManager::GetInstance()->GetPrinterSettings();
        if (file.Open(PStr(ContentsManager::DefaultFileName(ContentType::DotGain)), ContentDomain::Application, 0))
            return false;
        UseResFile(file.GetFRefNum());
        message = load_tables(setting);
        file.Close();
    }
    // The alert waits until the settings file has been closed.
    if (message) stop_alert(message);
    return !message;
}

void separation_terminate() { tables.reset(); }
bool seps_going() { return tables.has_value(); }

// Only the call that made the tables reports them as opened, so nested users don't take them from
// the outer one.
bool temp_separation_setup(const unsigned char* setting, bool* opened) {
    *opened = !seps_going();
    return !*opened || separation_setup(setting);
}

void temp_separation_terminate(bool opened) {
    if (opened) separation_terminate();
}

void colorconvert(const uint32_t* from, uint32_t* to, int32_t count) {
    if (printing_pcp)
        printing_pcp->ConvertRGBtoCMYK(from, to, count);
    else
        convert_row(from, to, count, [](uint32_t pixel) { return tables->RGB_to_CMYK(pixel); });
}

void colorunconvert(const uint32_t* from, uint32_t* to, int32_t count) {
    if (printing_pcp)
        printing_pcp->ConvertCMYKtoRGB(from, to, count);
    else
        convert_row(from, to, count, [](uint32_t inks) { return tables->Neugebauer(inks); });
}

void colorconvertcomponent(const uint32_t* from, uint8_t* to, int32_t count, int plate) {
    if (!printing_pcp)
        return convert_row(from, to, count, [=](uint32_t pixel) { return tables->RGB_to_component(pixel, plate); });
    // The engine writes four bytes for each pixel, but `to` has room for one. Plate 2 is then
    // shifted down by 24 - 16 = 8, which gives yellow.
    std::vector<uint32_t> inks(static_cast<size_t>(count));
    printing_pcp->ConvertInternalToSepPrinter(from, inks.data(), count);
    std::ranges::transform(inks, to, [=](uint32_t all) { return static_cast<uint8_t>(all >> (24 - 8 * plate)); });
}

bool colorconvertRGB(const uint32_t* from, uint8_t* to, int32_t count) {
    return printing_pcp_rgb && printing_pcp_rgb->ConvertRGBtoRGB(from, to, count) == CMMResult::done;
}

void printable_color_check(uint32_t* color) {
    if (!printable_colors || !seps_going()) return;
    colorconvert(color, color, 1);
    colorunconvert(color, color, 1);
}

// A failure here is let pass, since ToColours then subtracts instead.
StandardInks::StandardInks() { temp_separation_setup(PStr("Standard"), &opened); }

void StandardInks::ToColours(std::span<uint32_t> pixels) const {
    if (seps_going()) colorunconvert(pixels.data(), pixels.data(), static_cast<int32_t>(pixels.size()));
    for (uint32_t& pixel : pixels) {
        // Cyan 64 with black 32 leaves red 255 - 96 = 159; the limit keeps heavier inks from going
        // below 0.
        const auto light = [inks = pixel](int shift) {
            return 255 - std::min(255u, (inks >> shift & 255) + (inks & 255));
        };
        pixel = seps_going() ? pixel & 0xFFFFFF : light(24) << 16 | light(16) << 8 | light(8);
    }
}
