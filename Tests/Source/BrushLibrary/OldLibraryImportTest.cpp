/*
 * Builds an old-style brush library as a resource file, imports it twice and checks what the
 * import left behind. AddVariant writes the two good records; the test adds a record that is too
 * short and an icon whose sides don't match its data. The resource file is closed before the
 * import, so that its contents are on disk. The checks then go from the library to its category
 * folder, the current variant and one variant's settings.
 */
#include "Source/BrushLibrary/OldLibraryImport.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/CategoryData.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/Core/ByteSwappers.h"
#include "Tests/MostMemory.h"
#include "Tests/Source/Workspaces/UserContent.h"

#include <cstring>

namespace {

// Puts the settings at fixed offsets in a zeroed record of 452 + 256 = 708 bytes, so that the
// others read as 0. The name is a length byte with up to 255 characters after it.
void AddVariant(int16_t id, const char* category, std::string_view name, float radius, uint16_t flags) {
    constexpr size_t kRadius = 6, kProfile = 54, kVersion = 114, kMethod = 116, kFlags = 450, kName = 452;
    constexpr int16_t kNumbersAreFloats = 6, kLinear = DabProfile::Linear, kCover = PenMethod::Opacity;
    std::vector<uint8_t> record(kName + 256);
    std::memcpy(&record[kRadius], &radius, sizeof radius);
    std::memcpy(&record[kProfile], &kLinear, sizeof kLinear);
    std::memcpy(&record[kVersion], &kNumbersAreFloats, sizeof kNumbersAreFloats);
    std::memcpy(&record[kMethod], &kCover, sizeof kCover);
    std::memcpy(&record[kFlags], &flags, sizeof flags);
    record[kName] = static_cast<uint8_t>(name.size());
    std::ranges::copy(name, &record[kName + 1]);
    Handle handle = nullptr;
    PtrToHand(record.data(), &handle, static_cast<int32_t>(record.size()));
    // The category travels as the name of the resource. From here on the resource file owns the
    // handle, so it isn't disposed of here.
    AddResource(handle, 'KVVG', id, PStr(category));
}

} // namespace

TEST_F(UserContent, TakesInOldBrushLibraries) {
    static const bool ready = (InstallFlippers(), true);
    ASSERT_TRUE(ready);
    ASSERT_EQ(Start(), noErr);
    const FSSpec file = SpecOf(folder + "/Oils.lib");
    FSpCreateResFile(&file, 'KVPC', 'KVPB', 0);
    const int16_t resources = FSpOpenResFile(&file, fsRdWrPerm);
    AddVariant(128, "Wet/Dry", "Flat", 7.5f, 0);
    // The one record with its flag set, and the one expected as current below. Its slash, like
    // that of the category, has to become a hyphen.
    AddVariant(129, "Wet/Dry", "Fan 1/2", 12, 1);
    // At 100 bytes it ends before the method, the flags and the name. The import goes on without
    // it, and "Broken" gets no folder.
    Handle damaged = NewHandleClear(100);
    AddResource(damaged, 'KVVG', 130, PStr("Broken"));
    Handle icon = NewHandleClear(16);
    // 15000 x 15000 pixels of 4 bytes, claimed by a handle of 16 bytes.
    const int16_t sides[] = {0, 0, 15000, 15000}; // 900 MB
    std::memcpy(*icon, sides, sizeof sides);
    AddResource(icon, 'KVBI', 128, PStr("Wet/Dry"));
    CloseResFile(resources);
    const int64_t before = MostMemory();

    EXPECT_EQ(import_brush_library(file), "Oils Brushes");
    EXPECT_EQ(import_brush_library(file), "Oils Brushes 1");
    EXPECT_LT(MostMemory() - before, 100000) << "for an icon that the file doesn't have";
    EXPECT_TRUE(open_brush_library("Oils Brushes 1", false, false));
    const std::string library = compute_library_path("Oils Brushes 1", ContentDomain::User);
    EXPECT_EQ(folders_in(library), std::vector<std::string>{"Wet-Dry"});
    EXPECT_EQ(pictures_in(library).size(), 1) << "without one the category is not listed";
    std::string current;
    EXPECT_TRUE(open_category_data_file({"Oils Brushes 1", "Wet-Dry", ""}, current));
    EXPECT_EQ(current, "Fan 1-2");
    const int told = alerts_so_far();
    const auto flat = open_base_variant_file({"Oils Brushes 1", "Wet-Dry", "Flat"});
    ASSERT_TRUE(flat);
    EXPECT_EQ(flat->radius, 7.5f);
    EXPECT_EQ(TextOf(flat->variant_name), "Flat");
    EXPECT_EQ(flat->wetness, 38) << "which old records lack";
    EXPECT_EQ(alerts_so_far(), told);

    EXPECT_EQ(import_brush_library(SpecOf(folder + "/Missing.lib")), "");
}
