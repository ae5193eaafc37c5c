// Layouts as a user meets them: built from a file, then worked with pointer and keys.
#include "Source/Framework/Controls/ComboBox.h"
#include "Source/Framework/Controls/Flyout.h"
#include "Source/Framework/Controls/Slider.h"
#include "Source/Framework/Controls/TrackerBrushes.h"
#include "Source/Framework/ItemFactory.h"
#include "Tests/Platform/MemoryDesktop.h"

#include <filesystem>
#include <fstream>

namespace Tessary::Umbrane::Framework {

class Layout : public MemoryDesktop {
protected:
    void TearDown() override {
        // The layouts go first, while the desktop that holds their windows still stands.
        ItemFactory::shutdown();
        MemoryDesktop::TearDown();
    }

    // A palette of 300 by 100 whose content begins at 100, 100 on the screen.
    static Object& Build(std::string_view children, std::string_view attributes = "") {
        // The process number keeps test programs that run at the same time from sharing a file.
        const auto path = std::filesystem::temp_directory_path() / ("layout" + std::to_string(getpid()) + ".xml");
        // The stream is a temporary, so the file is written out and closed at the end of this
        // statement, before load reads it.
        std::ofstream(path) << "<layout><palette x='100' y='100' width='300' height='100' visible='true' " << attributes
                            << '>' << children << "</palette></layout>";
        EXPECT_TRUE(ItemFactory::instance()->load(TQzStringUTF8::FromUTF8(path.string())));
        std::filesystem::remove(path);
        NotifyLayouts(Messages::kApplication_FinishedLoading);
        Settle();
        return *ItemFactory::instance()->getContainers().back();
    }
    template <class T = Object>
    static T& Child(const Object& parent, size_t index) {
        // A wrong index or a wrong kind of child throws here, so a tree that was built differently
        // fails the test instead of being read as something else.
        return dynamic_cast<T&>(*parent.getChildren().at(index));
    }
    static void Click(int x, int y) {
        Play(Kind::pointerDown, 100 + x, 100 + y);
        Play(Kind::pointerUp, 100 + x, 100 + y);
        Settle();
    }
};

TEST_F(Layout, PlacesChildrenAndClosesUpWhenOneHides) {
    DataSource<bool> shown("first-shown", true);
    // An unknown element gives way to its children, and an empty one to nothing, which leaves
    // four. The anchored label gets 300 - 5 - 15 = 280 in width and stands at 100 - 2 - 8 = 90.
    // The group takes 20 + 40 = 60 by the greater height, 25, and is centred at (100 - 25) / 2 =
    // 37, rounded down.
    const Object& palette = Build(R"(<label width="20" height="10" visible="data-source:first-shown"/>
        <unknown><label width="30" height="20"/></unknown><unknown/>
        <label anchor="left right bottom" pad-left="5" pad-right="15" pad-bottom="2" height="8"/>
        <group flow="left-to-right"><label width="20" height="10"/><label width="40" height="25"/></group>)",
                                  "flow='left-to-right'");
    ASSERT_EQ(palette.getChildren().size(), 4u);
    EXPECT_EQ(Child(palette, 1).getBounds(), Rect(45, 40, 30, 20));
    EXPECT_EQ(Child(palette, 2).getBounds(), Rect(5, 90, 280, 8));
    EXPECT_EQ(Child(palette, 3).getBounds(), Rect(93, 37, 60, 25));

    shown = false;
    EXPECT_FALSE(IsControlVisible(Child<Label>(palette, 0).getControlRef()));
    ::Rect inGroup;
    GetControlBounds(Child<Label>(Child(palette, 3), 1).getControlRef(), &inGroup);
    // The group now starts at 55 instead of 93. These 38 are the 20 of the hidden label and the
    // gap of 18 that also lay between 75 and 93.
    EXPECT_EQ(Rect(inGroup), Rect(75, 37, 40, 25));
}

TEST_F(Layout, StickyTogglesOnOneSourceAreOneChoice) {
    DataSource<int16_t> choice("choice", 0);
    std::string buttons;
    for (int id = 0; id < 3; ++id)
        buttons += "<button x='" + std::to_string(40 * id) + "' y='0' style='small' image-button-type='iconic' " +
                   "behaviour='toggle sticky' data-source='choice' command-id='" + std::to_string(id) + "'/>";
    const Object& palette = Build(buttons);
    // 50 falls into the button that starts at 40, so its command-id 1 goes into the source. The
    // other buttons follow the source, not each other.
    Click(50, 10);
    EXPECT_EQ(choice.getValue(), 1);
    EXPECT_EQ(Child<Button>(palette, 0).getState(), Button::ButtonStates::Up);
    EXPECT_EQ(Child<Button>(palette, 1).getState(), Button::ButtonStates::Down);

    NotifyLayouts(Messages::kShowModalDialog);
    // This would choose the third button, which starts at 80, but clicks have no effect while a
    // modal dialog is announced.
    Click(90, 10);
    EXPECT_EQ(choice.getValue(), 1);
    NotifyLayouts(Messages::kCloseModalDialog);
    Click(10, 10);
    EXPECT_EQ(choice.getValue(), 0);
}

TEST_F(Layout, AFlyoutShowsItsChosenMemberAndClosesAtAClickElsewhere) {
    DataSource<int16_t> choice("choice", 0);
    DataSource<bool> ticked("ticked", false);
    std::string members;
    for (const char* id : {"0", "1", "2"})
        members += std::string("<button style='small' image-button-type='iconic' data-source='choice' command-id='") +
                   id + "'/>";
    const Object& palette = Build("<flyout x='0' y='0' data-source='choice'>" + members +
                                  "</flyout><checkbox x='140' y='70' data-source='ticked'/>");
    auto& flyout = Child<Flyout>(palette, 0);
    flyout.onClickAndHold(nullptr);
    ::Rect popup;
    GetWindowBounds(flyout.getWindowRef(), kWindowContentRgn, &popup);
    EXPECT_EQ(Rect(popup), Rect(100, 102, 105, 36));
    // The popup covers 100 to 205 on the screen, so 180 lies in its last third, on the member with
    // command-id 2. The button at index 1 of the palette takes over that command.
    Click(80, 20);
    EXPECT_EQ(Child<Button>(palette, 1).getCommandID(), 2);
    EXPECT_FALSE(IsWindowVisible(flyout.getWindowRef()));

    flyout.onClickAndHold(nullptr);
    // The click that closes the popup must also reach the check box under it.
    Click(146, 80);
    EXPECT_FALSE(IsWindowVisible(flyout.getWindowRef()));
    EXPECT_TRUE(ticked.getValue());
}

TEST_F(Layout, SliderAndFieldKeepOneValue) {
    DataSource<Fixed> value("value", 0);
    const Object& palette =
        Build("<slider x='0' y='0' width='140' height='20' edit='true' max='10' step='0.5' data-source='value'/>");
    const auto& field = Child<MaskedEdit>(Child(palette, 0), 0);
    Click(50, 10);
    EXPECT_NEAR(value.getValue(), 5 * kFixedOne, kFixedOne / 8);

    value = toFixed(9.8f);
    EXPECT_EQ(field.getText(), L"9.8");
    // Puts the typing into the field. The letter leaves the number alone, and the second key
    // raises it by one step: 9.8 + 0.5 = 10.3, which is held at the maximum of 10.
    Click(130, 10);
    PlayKey("x", 7);
    PlayKey("\x1E", 126);
    Settle();
    EXPECT_EQ(field.getText(), L"10.0");
    EXPECT_EQ(value.getValue(), 10 * kFixedOne);
}

TEST(TypedNumbers, AreReadInTheirFormatAndKeptInRange) {
    // Values are in 65536ths, so 0x28000 is 2.5, with either decimal sign. Degrees are kept as
    // radians: 180 gives 3.14159 * 65536 = 205887. The 12 is held at the maximum of 10.
    const struct {
        MaskedEditFormat format;
        const wchar_t* typed;
        Fixed value;
    } kCases[] = {{MaskedEditFormat::Percent, L"50%", 32771}, {MaskedEditFormat::Float, L"2,5", 0x28000},
                  {MaskedEditFormat::Float, L"2.5", 0x28000}, {MaskedEditFormat::Float, L"12", 10 * kFixedOne},
                  {MaskedEditFormat::Log, L"0", 0},           {MaskedEditFormat::Degrees, L"180", 205887}};
    for (const auto& [format, typed, value] : kCases)
        EXPECT_EQ(toFixed(NumberRange{.maximum = 10, .format = format}.parse(typed)), value) << typed;
}

TEST_F(Layout, AComboKeepsItsChoiceWhenItsEntriesChange) {
    DataSource<std::vector<TQzDynamicString>> entries("entries", {"a", "b", "c"});
    const Object& palette = Build("<combo x='0' y='0' data-source='entries'/>");
    auto& combo = Child<ComboBox>(palette, 0);
    DataSource<int16_t> choice(2);
    choice.registerForChangeNotifications(&combo, true);
    // This replaces the whole list. The choice is kept by its index, so 2 still means "c".
    entries = std::vector<TQzDynamicString>{"a", "b", "c", "d"};
    EXPECT_EQ(combo.getSelectedItem(), 2);
}

TEST(BrushColumn, GivesFavouritesAllSlotsButOne) {
    // Each row holds slots, recent brushes and favourites, then how many recent ones and
    // favourites are shown. With 7 slots and 9 favourites 6 are shown, and the seventh slot stays
    // free for a recent brush even when there is none.
    constexpr int kCases[][5] = {{7, 10, 3, 4, 3}, {7, 10, 9, 1, 6}, {7, 0, 9, 0, 6}, {0, 2, 2, 0, 0}};
    for (const auto& [slots, recent, favourites, recentShown, favouritesShown] : kCases) {
        const auto shown = Brush_MRU::share(slots, recent, favourites);
        EXPECT_EQ(std::pair(shown.recent, shown.favorites), std::pair(recentShown, favouritesShown));
    }
}

} // namespace Tessary::Umbrane::Framework
