#include "Platform/Basics/Files.h"
#include "Source/Colour/ColourManagement.h"
#include "Tests/Platform/Resources.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

struct Styles : testing::Test {
    // Removing a path that does not exist is no error, so tests that write no file need nothing
    // special.
    ~Styles() override { std::filesystem::remove(path); }

    void Write(const std::string& text) const {
        ReplaceFileContents(path, std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()));
    }
    std::string Text() const {
        std::vector<uint8_t> bytes;
        ReadFile(path, &bytes);
        return {bytes.begin(), bytes.end()};
    }
    // Builds a section in which each numeric or profile key is 1. Passing an empty arrows string
    // leaves that one key out, which makes the section incomplete.
    static std::string Section(int number, const std::string& name,
                               const std::string& arrows = "ArrowStates=TFFTFFFFF") {
        std::string text = "\n[Style" + std::to_string(number) + "]\nStyleName=" + name + "\n" + arrows + "\n";
        for (const char* key : {"InternalProf", "InputProf", "MonitorProf", "CompPrinterProf", "SepsPrinterProf",
                                "RGBDfltImportProf", "RGBConstImportProf", "RGBConstExportProf", "RGBImportAction",
                                "RGBExportAction", "RGBImportShowWarning", "CMYKDfltImportProf", "CMYKConstImportProf",
                                "CMYKConstExportProf", "CMYKImportAction", "CMYKExportAction", "CMYKImportShowWarning"})
            text.append(key).append("=1\n");
        return text;
    }
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const StyleInfoRecStruct& style : list.Styles())
            names.push_back(style.name);
        return names;
    }

    // The process number keeps test programs that run side by side from sharing a file. It must
    // stand before list, which is built from it.
    const std::string path = std::filesystem::temp_directory_path() / ("styles" + std::to_string(getpid()));
    CCMStyleList list{path};
};

} // namespace

TEST_F(Styles, ComeBackSortedAndComplete) {
    // One has no arrows, and must not take those of the next.
    Write("[Kodak OP]\r\ncurrentstyle=PRINT\r\n" + Section(0, "print") + Section(1, "Broken", "") + Section(2, "Art") +
          Section(3, "camera " + std::string(500, 'x')));
    list.Restore();
    EXPECT_EQ(Names(), (std::vector<std::string>{"Art", "camera " + std::string(248, 'x'), "print"}));
    ASSERT_EQ(list.GetCurrentStyle()->name, "print");
    // The fourth letter of TFFTFFFFF is T, hence index 3.
    EXPECT_TRUE(list.GetCurrentStyle()->arrows[3]);
    EXPECT_EQ(list.GetCurrentStyle()->cmyk.export_action, 1);

    list.GetCurrentStyle()->monitor_profile = "Studio screen ";
    ASSERT_TRUE(list.update_ini_file());
    const std::string written = Text();
    // Sections are numbered anew in sorted order: "print" was read from Style0 and is written as
    // Style2.
    EXPECT_NE(written.find("[Style2]\nStyleName=print\nInternalProf=1\n"), std::string::npos);
    EXPECT_NE(written.find("MonitorProf=Studio screen \n"), std::string::npos);
    list.Restore();
    // The space at the end belongs to the profile name and must survive reading. Writing again
    // without a change must then give the same bytes.
    EXPECT_EQ(list.GetCurrentStyle()->monitor_profile, "Studio screen ");
    list.update_ini_file();
    EXPECT_EQ(Text(), written);
}

TEST_F(Styles, AreNeverNone) {
    const TestResources resources;
    // Nothing was written to the file, yet one style must be current, with its monitor profile
    // filled in.
    list.Restore();
    ASSERT_TRUE(list.GetCurrentStyle());
    EXPECT_EQ(list.GetCurrentStyle()->monitor_profile, "Generic Monitor Profile ");
}

TEST(ColourManagement, AsksTheLastEngine) {
    struct Engine : IUmbraneCML {
        CMMResult ConvertRGBtoCMYK(const uint32_t*, uint32_t* out, int) override {
            *out = 0x01020304;
            return CMMResult::done;
        }
        CMMResult SetImportProfile(std::span<const uint8_t>) override { return CMMResult::done; }
    } first, second;
    CUmbraneCMM module;
    uint32_t pixel = 7;
    // Before an engine is registered the call answers not_available and leaves the pixel as it
    // was.
    EXPECT_EQ(module->ConvertRGBtoCMYK(&pixel, &pixel, 1), CMMResult::not_available);
    EXPECT_EQ(pixel, 7u);
    module.RegisterCML(&first);
    module.RegisterCML(&second);
    EXPECT_EQ(module.operator->(), &second);

    std::vector<uint8_t> profile(200);
    // An ICC profile begins with its own size as four bytes, highest first, so byte 3 set to 200
    // matches the vector exactly. The engine here accepts anything, so the refusal of 201 has to
    // come from the module itself.
    profile[3] = 200;
    EXPECT_EQ(module.SetImportProfile(profile), CMMResult::done);
    profile[3] = 201; // a profile that would be read past its end
    EXPECT_EQ(module.SetImportProfile(profile), CMMResult::failed);
}
