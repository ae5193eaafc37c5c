// The shipped layouts, in the running program.
#include "Platform/Basics/Text.h"
#include "Platform/Host/Memory.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/Commands/CustomPalettes.h"
#include "Source/Shell/StartUp.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Source/strokes/SavedStrokes.h"
#include "Tests/Basics/TestFolder.h"

#include <climits>
#include <random>
#include <ranges>
#include <set>
#include <sstream>

namespace {

class Layouts : public FolderTest {
protected:
    // Starts the program in a process of its own, checks it when all stands, and quits.
    void WhenStarted(void (*check)(), int width = 1440, int height = 900) {
        // Static, so that the step below can reach it without a capture.
        static void (*last)();
        const auto run = [&] {
            // Each run within a test gets the same folder for settings and data. What one run
            // saves there is how the next one learns of it.
            setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
            setenv("XDG_DATA_HOME", folder.c_str(), 1);
            last = check;
            std::vector<StartUpStep> steps(StartUpSteps().begin(), StartUpSteps().end());
            // Goes behind all the program's own steps, so the check finds everything set up. The
            // comma expression returns true whatever the check found; failures are read from the
            // test result further down.
            steps.push_back({"check", [] { return last(), true; }});
            NoAlerts = true;
            auto desktop = std::make_unique<MemoryHost>(width, height);
            desktop->Leave();
            const int result = RunUmbrane(std::move(desktop), steps);
            // Failed expectations are recorded in the memory of this process and would vanish with
            // it. They are therefore printed, and turned into an exit code that the test outside
            // can see.
            const testing::TestResult& found = *testing::UnitTest::GetInstance()->current_test_info()->result();
            for (int i = 0; i < found.total_part_count(); ++i)
                std::cerr << found.GetTestPartResult(i) << '\n';
            exit(result || found.Failed());
        };
        // The death test runs the program in a child process, so each start begins with fresh
        // globals, and a crash counts as a failure. The empty pattern accepts whatever is printed.
        EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
    }
};

std::string FunctionOf(palette_obj& control) {
    const auto* icon = dynamic_cast<rect_rb_icon_object*>(&control);
    const auto* radio = dynamic_cast<radio_btn_object*>(&control);
    // Icons and radio buttons in a group share the group's function. One without a group is asked
    // for its own, like other controls.
    if (const rb_group* group = icon ? icon->group : radio ? radio->group : nullptr) return group->command_name;
    Str255 name;
    get_object_function(&control, name);
    return std::string(TextOf(name));
}

std::vector<palette_obj*> AllControls() {
    std::vector<palette_obj*> all;
    // Cards and scroll bars can be clicked too, but are left out, so the tests that use this list
    // do not ask them for a function or a tool tip.
    for (const palette* p : all_palettes())
        std::ranges::copy_if(p->all_controls(), std::back_inserter(all), [](const palette_obj* control) {
            return (control->flags & ControlFlag::Clickable) && control->type != ControlType::ScoreCard &&
                   control->type != ControlType::ScrollBar;
        });
    return all;
}

// All by which it finds its procedures.
std::vector<std::string> CategoriesOf(palette_obj& control) {
    // The casts are not alternatives: each adds the names of its kind, so a control that belongs
    // to several kinds gives all of them.
    std::vector<std::string> names{control.names().update_category, control.names().command_name};
    if (const auto* area = dynamic_cast<quickdraw_rect_object*>(&control))
        names.insert(names.end(), {area->draw_name, area->hit_name});
    if (const auto* swatch = dynamic_cast<rect_program_object*>(&control)) names.push_back(swatch->compute_name);
    if (const auto* picture = dynamic_cast<masked_24_bit_object*>(&control)) names.push_back(picture->indicator_name);
    if (const auto* bar = dynamic_cast<scroll_bar_object*>(&control)) names.push_back(bar->proc_name);
    return names;
}

// The result is a sorted set because set_difference, which later compares these numbers, needs
// both sides in order.
std::set<int16_t> NumbersOf(const auto& table) {
    const auto numbers = std::views::keys(table.rows);
    return {numbers.begin(), numbers.end()};
}

std::vector<Rect> Places(const palette* p) {
    // The palette comes first, then its controls in their fixed order, so two results can be
    // compared as a whole to see whether anything has moved.
    std::vector<Rect> places{palette_bounds(p)};
    for (const palette_obj* control : p->all_controls())
        places.push_back(control->hit_rect);
    return places;
}

// Functions that no control of a layout names, and why.
constexpr std::pair<const char*, const char*> kNotOffered[] = {
    {"Set Clone Source", "the File menu runs it"},
    {"Use Command", "the buttons of custom palettes run it"},
    {"Set Palette Layout", "layouts are chosen in the Window menu"},
    {"Toggle Palette Closed State", "no palette has a second size"},
    {"Toggle Display Color Set Grid", "the Colour Sets menu has its command"},
    {"Toggle Display Color Set Text", "the Colour Sets menu has its command"},
    {"Toggle Subtractive Color", "paint mixes the same with it"},
    {"Toggle Color Set Palette", "it has no effect"},
    {"Delete Color From Color Set", "likewise"},
    {"UP Color Scheme", "the Automatic Painting card offers the same list"},
    {"AP Play Script", "the card's own buttons do these themselves"},
    {"AP Stop Script", "likewise"},
    {"Auto Painting Color", "likewise"},
    {"Set Brush Min Feature Size", "no brush heeds it; scripts still set it"},
    {"Set Min Spread", "likewise"},
    {"Reset Layer Adjuster", "it only clears the one check box of that bar"},
    {"Drop Floaters", "the Layers menu has commands for these"},
    {"Toggle Drop Floater With Mask", "likewise"},
    {"Toggle Display Floater Marquee", "likewise"},
    {"Unlock Floater", "likewise"},
    {"Toggle Shape Fill", "the bars of the shape tools and the attributes dialog set these"},
    {"Set Shape Stroke Width", "likewise"},
    {"Set Shape Fill Color", "likewise"},
    {"Set Shape Stroke Color", "likewise"},
    {"Show Color Palette", "it has no effect"},
    {"Toggle HSV RGB Square", "no readout follows it"},
    {"Set Shape Edit Tool", "the toolbox has these tools"},
    {"Set Shape Design Tool", "the toolbox has these tools"},
    {"Reset Grabber", "the hand shares Reset Zoom with the magnifier"},
    {"Set Paper", "the selectors of the libraries choose their items themselves"},
    {"Set Grad", "likewise"},
    {"Set Pattern", "likewise"},
    {"Set Weave", "likewise"},
    {"Set Nozzle", "likewise"},
    {"Set Brush Look", "likewise"},
    {"Set Nozzle Scale", "the Nozzles menu has its dialog"},
    {"Set Floater Feather", "no function applies what its slider shows"},
    {"Set BL Tool", "it does what Set Tool does"},
    {"Invoke Acquire Plugin", "the File menu lists what plug-ins import and export, and runs them itself"},
    {"Invoke Export Plugin", "likewise"},
    {"Invoke Filter Plugin", "no plug-in that ships has a filter"},
    {"Invoke AI Filter Plugin", "likewise"},
    {"Plugin Brush Options", "no brush that ships has options"},
};

// Like the list above, this one excuses entries from the tests of completeness. The code uses the
// first string; the reason is for the reader.
constexpr std::pair<const char*, const char*> kCategoriesNotOffered[] = {
    {"Flat Color", "the swatches of the current colour show it"},
    {"Swap Colors", "a button runs its command"},
    {"Current Variant Label", "the two selectors show these names themselves"},
};

} // namespace

TEST_F(Layouts, EveryControlDoesSomethingAndSaysWhat) {
    WhenStarted([] {
        const ControlTables& t = control_tables();
        for (palette_obj* control : AllControls()) {
            const std::string function = FunctionOf(*control);
            SCOPED_TRACE(control->name + " / " + function + " / " + control->names().update_category);
            // A negative number means that the name belongs to no command. Such a control is still
            // checked for its menu, its drawing and its words.
            const int16_t number = NameToCommand(function);
            if (number >= 0) {
                const auto command = get_handler(get_guid(static_cast<uint32_t>(number)));
                // A command can be carried out in three ways: by a function, by a slider's change
                // procedure or by a command handler. A handler that is CMDNothing does not count.
                EXPECT_TRUE(t.functions[number] || t.sldr_changeproc[number] || (command && command != CMDNothing));
            }
            if (const auto* popup = dynamic_cast<popup_object*>(control)) {
                EXPECT_TRUE(popup->record.menu);
            }
            const auto* area = dynamic_cast<quickdraw_rect_object*>(control);
            if (area) {
                // An area has no looks of its own: either its buddy shows something in it or a
                // procedure draws it.
                EXPECT_TRUE(area->buddy || t.draw_proc[area->draw_name]);
            }
            // A control must explain itself by a tool tip or a name. An area with a buddy is let
            // off, as are browsers.
            EXPECT_FALSE(control->type != ControlType::Browser && control->names().tool_tip.empty() &&
                         control->name.empty() && !(area && area->buddy));
        }
    });
}

// Another control with the same function asks for it: the setting must be shown wherever it is.
TEST_F(Layouts, EveryCheckBoxShowsItsSetting) {
    WhenStarted([] {
        // Belongs to no palette and is built from blank records. It carries the wanted state into
        // the function, so the control under test can learn of the change only through the setting
        // itself.
        check_box_object other{packed_palette_obj(), packed_check_box_object()};
        for (palette_obj* control : AllControls()) {
            const std::string function = FunctionOf(*control);
            const auto& set = control_tables().functions[function];
            const bool of_chosen_shapes = function.starts_with("Toggle PB Shape"); // of which there are none
            if (!dynamic_cast<check_box_object*>(control) || !set || of_chosen_shapes) continue;
            const bool first = control->GetBool();
            // The opposite comes first, so both directions are real changes, and the setting ends
            // as it was found, ready for the controls that follow.
            for (const bool on : {!first, first}) {
                other.value = on;
                set({.control = &other, .params = CMDParams(0, 0, true)});
                EXPECT_EQ(control->GetBool(), on) << control->name << " / " << function;
            }
        }
    });
}

TEST_F(Layouts, EveryFunctionIsOffered) {
    WhenStarted([] {
        // Filled from four places: the controls, kNotOffered, sixteen stepping commands and the
        // range of stroke settings. The names of the steps are put together, as in "Double Color
        // Set Cols" or "Increment Color Set Cols By One". The range takes in every number between
        // its two ends.
        std::set<int16_t> offered;
        for (palette_obj* control : AllControls())
            offered.insert(NameToCommand(FunctionOf(*control)));
        for (const auto& [name, reason] : kNotOffered)
            offered.insert(NameToCommand(name));
        // These step the size of swatches and of their grid, which the Colour Sets menu and the card's size set
        // directly.
        for (const std::string step : {"Double", "Halve", "Increment", "Decrement"})
            for (const char* what :
                 {" Color Set Cols", " Color Set Rows", " Color Square Height", " Color Square Width"})
                offered.insert(NameToCommand(step + what + (step.ends_with("ment") ? " By One" : "")));
        // The dialog of random strokes sets these.
        for (int16_t number = NameToCommand("AutoPaint Stroke"); number <= NameToCommand("AutoPaint Size"); ++number)
            offered.insert(number);
        // Gathers all the numbers before it compares, so one run names every function that lacks a
        // control.
        std::string missing;
        for (const auto& [number, row] : control_tables().functions.rows)
            if (!offered.contains(number)) missing += ' ' + std::to_string(number);
        EXPECT_EQ(missing, "") << "give these a control, or a line in kNotOffered";
    });
}

TEST_F(Layouts, EveryProcedureHasAControl) {
    WhenStarted([] {
        std::set<int16_t> functions, categories;
        // Goes through all controls and not AllControls, because some of these tables serve scroll
        // bars, which that list leaves out.
        for (const palette* p : all_palettes())
            for (palette_obj* control : p->all_controls()) {
                functions.insert(NameToCommand(control->names().command_name));
                for (const std::string& name : CategoriesOf(*control))
                    categories.insert(NameToCategory(name));
            }
        for (const auto& [name, reason] : kNotOffered)
            functions.insert(NameToCommand(name));
        for (const auto& [name, reason] : kCategoriesNotOffered)
            categories.insert(NameToCategory(name));
        // Collects the rows of several tables that nothing offers. With rows 3, 5 and 8 and 3 and
        // 8 offered, 5 remains. A number missing from two tables is reported once.
        const auto without = [](const std::set<int16_t>& offered, const auto&... tables) {
            std::set<int16_t> missing;
            for (const std::set<int16_t>& rows : {NumbersOf(tables)...})
                std::ranges::set_difference(rows, offered, std::inserter(missing, missing.end()));
            return missing;
        };
        const ControlTables& t = control_tables();
        EXPECT_EQ(
            without(functions, t.sldr_changeproc, t.sldr_stuffingproc, t.rect_prog_hit_proc, t.rect_prog_dblclick_proc),
            std::set<int16_t>())
            << "give these a control, or a line in kNotOffered";
        EXPECT_EQ(without(categories, t.compute_proc, t.draw_proc, t.qd_hit_proc, t.create_buddy, t.m24_hit_proc,
                          t.m24_draw_proc, t.indicator_proc, t.sb_hit_proc, t.sb_metrics_proc, t.stuffing_proc),
                  std::set<int16_t>())
            << "give these a control, or a line in kCategoriesNotOffered";
    });
}

TEST_F(Layouts, NoLabelIsCut) {
    WhenStarted([] {
        for (const palette_obj* control : AllControls()) {
            // A slider's label has the space between the left edges of its drawn and its clickable
            // area: edges at 10 and 70 leave 60. A push button gives its width less 4. Other kinds
            // get INT_MAX, so they pass.
            const int room = control->type == ControlType::Slider ? control->hit_rect.left - control->draw_rect.left
                             : control->type == ControlType::PushButton ? RectWidthOf(control->hit_rect) - 4
                                                                        : INT_MAX;
            EXPECT_LE(label_width(control->name), room) << control->name;
        }
    });
}

TEST_F(Layouts, CardsOfCommandsOpenWhereNothingCoversThem) {
    WhenStarted([] {
        for (int16_t number = CardNumber::Colour; number < kFirstCustomCard; ++number) {
            // Toggling a card that is already shown would hide it, hence the question first. None
            // is closed again, so the checks below meet the fullest screen.
            if (!is_score_card_shown(number)) ToggleScoreCard(number);
            EXPECT_TRUE(is_score_card_shown(number)) << number;
        }
        for (const palette* p : all_palettes()) {
            EXPECT_LE(score_cards(p).size(), save_palette_state_info::kMostCards) << "the rest would not be kept";
            // Comparing the pointers takes each pair once and keeps a palette from being compared
            // with itself.
            for (const palette* other : all_palettes())
                EXPECT_FALSE(p < other && is_palette_visible(p) && is_palette_visible(other) &&
                             rects_overlap(palette_bounds(p), palette_bounds(other)))
                    << p->number << " and " << other->number;
        }
    });
}

TEST_F(Layouts, CardsComeBackToTheirPlaces) {
    WhenStarted([] {
        palette* p = CScoreCardMgr::GetAt(CardNumber::General)->owner;
        // The card is hidden at first, so this opens it and gives the palette one more thing to
        // put back in place.
        ToggleScoreCard(CardNumber::General);
        const std::vector<Rect> first = Places(p);
        save_interface_data(1, "Mine", 'PLYT');
        const std::vector<score_card_object*> cards = score_cards(p);
        // Left at its default seed, the generator gives the same sequence in each run, so a
        // failure can be repeated.
        std::minstd_rand random;
        for (int i = 0; i < 200; ++i) {
            score_card_object* card = cards[random() % cards.size()];
            // About one step in four also hides or shows the card. Every step opens or closes it,
            // so cards change while hidden too.
            if (random() % 4 == 0) ShowHideScoreCard(card, !card->Visible(), false);
            card->closed ? card->open(true) : card->close(true);
        }
        MoveWindow(p->window, 300, 200, false);
        // If the shuffling had left everything in place, the comparison after the restore would
        // prove nothing, so the test stops here.
        ASSERT_NE(Places(p), first);
        EXPECT_TRUE(restore_palette_layout('PLYT', 1));
        EXPECT_EQ(Places(p), first);
    });
}

TEST_F(Layouts, AreKeptBetweenRunsUnlessDamaged) {
    WhenStarted([] {
        ToggleScoreCard(CardNumber::Size);
        // Far outside the screen of 1440 by 900, so that the next run has to bring the saved
        // palette back into view.
        MoveWindow(CScoreCardMgr::GetAt(CardNumber::Size)->owner->window, 9000, 9000, false);
        save_interface_data(2, "", 'PLOC');
    });
    WhenStarted([] {
        ASSERT_TRUE(is_score_card_shown(CardNumber::Size));
        const Rect place = palette_bounds(CScoreCardMgr::GetAt(CardNumber::Size)->owner);
        EXPECT_TRUE(Region(ScreenBounds()).contains(place));
        // It counts more palettes than it holds.
        std::vector<uint8_t> record = LoadRecord('PLOC', 2, 34 + 142 * all_palettes().size());
        // The length asked for is a head of 34 bytes and 142 for each palette. Without this check
        // an empty result would be blown up to 200 zero bytes and pass for a damaged record.
        ASSERT_FALSE(record.empty());
        // Leaves the head, one whole palette (34 + 142 = 176) and 24 bytes of the next.
        record.resize(200);
        WriteRecord('PLOC', 2, record);
    });
    WhenStarted([] {
        // The damaged record is given up as a whole: Size is hidden again and Colour shown, as in
        // a first run.
        EXPECT_FALSE(is_score_card_shown(CardNumber::Size));
        EXPECT_TRUE(is_score_card_shown(CardNumber::Colour));
    });
}

TEST_F(Layouts, CardsThatWereHiddenTogetherComeBackInTheNextRun) {
    WhenStarted([] {
        ToggleScoreCard(CardNumber::Size);
        // Hides everything in one go before saving, so the record must keep apart which cards were
        // open and which are merely out of sight.
        toggle_all_palettes();
        save_interface_data(2, "", 'PLOC');
    });
    WhenStarted([] {
        EXPECT_FALSE(any_cards_in_sight());
        toggle_all_palettes();
        EXPECT_TRUE(is_score_card_shown(CardNumber::Size) && is_score_card_shown(CardNumber::Colour));
        // General was closed when the others were hidden, and bringing them back must not open it.
        EXPECT_FALSE(is_score_card_shown(CardNumber::General));
    });
}

TEST_F(Layouts, OwnPalettesThatSteppedAsideGoBackInTheNextRun) {
    namespace Custom = Tessary::Umbrane::UI::Palettes::CustomPalettes;
    WhenStarted([] {
        // The rectangle is given as top, left, bottom, right, so the palette is placed at 900 from
        // the left.
        Custom::Create({100, 900, 200, 1000}, Custom::kNextFreeNumber, "Mine", 64, true);
        Custom::AddMenuCommand(custom_palettes()[0], "In", "In", "Zoom In");
        ToggleScoreCard(CardNumber::General);
        // Opening General has pushed the palette aside. The record saved next must hold both where
        // it stands and where it belongs.
        EXPECT_NE(palette_bounds(custom_palettes()[0]->owner).left, 900);
        save_interface_data(2, "", 'PLOC');
    });
    WhenStarted([] {
        const palette* own = custom_palettes()[0]->owner;
        EXPECT_FALSE(lies_over_palette(own));
        // Hidden and saved once more, the palette has to carry its first place through a second
        // record as well.
        toggle_all_palettes();
        save_interface_data(2, "", 'PLOC');
    });
    WhenStarted([] {
        const palette* own = custom_palettes()[0]->owner;
        toggle_all_palettes();
        EXPECT_FALSE(lies_over_palette(own));
        // With General gone its space is free, and the palette returns to 900, the place it was
        // given two runs earlier.
        FindPaletteWindowObj(CScoreCardMgr::GetAt(CardNumber::General)->owner)->go_away();
        EXPECT_EQ(palette_bounds(own).left, 900);
    });
}

TEST_F(Layouts, KeepTheirOrderOnAnotherScreen) {
    WhenStarted(
        [] {
            ToggleScoreCard(CardNumber::General);
            ToggleScoreCard(CardNumber::Scripts);
            save_interface_data(2, "", 'PLOC');
        },
        1920, 1080);
    WhenStarted(
        [] {
            // The order expected from the wider screen, with Colour at the far right.
            const palette* left_to_right[] = {CScoreCardMgr::GetAt(CardNumber::Scripts)->owner,
                                              CScoreCardMgr::GetAt(CardNumber::General)->owner,
                                              CScoreCardMgr::GetAt(CardNumber::Colour)->owner};
            int left = 0;
            for (const palette* p : left_to_right) {
                // Each palette must begin where the one before it ended or further right, which
                // checks order and overlap at once.
                EXPECT_GE(palette_bounds(p).left, left);
                EXPECT_LE(palette_bounds(p).top, 100);
                left = palette_bounds(p).right;
            }
            // After the loop this is the right edge of the last palette, so the whole row fits on
            // the narrower screen.
            EXPECT_LE(left, 1440);
        },
        1440, 900);
}

TEST_F(Layouts, MenuMarksACardWhileItIsOpen) {
    namespace Custom = Tessary::Umbrane::UI::Palettes::CustomPalettes;
    WhenStarted([] {
        score_card_object* card = Custom::Create({300, 300, 400, 400}, Custom::kNextFreeNumber, "Mine", 64, true);
        const auto marked = [] {
            int16_t mark = 0;
            // Items are numbered from 1, so the count is also the number of the last item, which
            // belongs to the card just made.
            GetItemMark(interface_palettes_menu, CountMenuItems(interface_palettes_menu), &mark);
            return mark != 0;
        };
        EXPECT_TRUE(marked());
        card->close(true);
        EXPECT_FALSE(marked());
        // The card is closed but still in its place. Toggling must open it in that state, not hide
        // it.
        ToggleScoreCard(card->card_number);
        EXPECT_TRUE(marked() && !card->closed);
    });
}

TEST_F(Layouts, CustomPalettesKeepTheirButtonsFromRunToRun) {
    namespace Custom = Tessary::Umbrane::UI::Palettes::CustomPalettes;
    WhenStarted([] {
        score_card_object* card = Custom::Create({300, 300, 400, 400}, Custom::kNextFreeNumber, "Mine", 64, true);
        // The titles grow in length, so that the buttons take up one, two and three cells.
        for (const char* text : {"In", "A long title", "Lift Canvas to Watercolour Layer"})
            Custom::AddMenuCommand(card, text, text, "Zoom In");
        // Asks for the number under which Mine is found in the next run, and has no buttons. Both
        // cards stand for now, but only Mine comes back.
        Custom::Create({300, 300, 400, 400}, kFirstCustomCard, "Empty", 64, true);
        EXPECT_EQ(custom_palettes().size(), 2u);
        save_interface_data(2, "", 'PLOC');
    });
    WhenStarted([] {
        std::vector<score_card_object*> cards = custom_palettes();
        ASSERT_EQ(cards.size(), 1u);
        EXPECT_EQ(cards[0]->name, "Mine");
        EXPECT_TRUE(is_score_card_shown(kFirstCustomCard));
        EXPECT_EQ(palette_bounds(cards[0]->owner).left, 300);
        // Cells count from 0: the buttons take 0, then 1 and 2, then 3 to 5.
        EXPECT_EQ(Custom::FindLastGridPos(cards[0]).h, 5); // one cell, two and three
        EXPECT_EQ(cards[0]->controls.Items().back()->name, "Lift Canvas to Watercolour Layer");
        EXPECT_LE(cards[0]->controls.Items().back()->hit_rect.right, cards[0]->owner->width);
        // Counted beforehand, because the palette that held the card must go along with it.
        const size_t palettes = all_palettes().size();
        Custom::DeleteCustomPalettes(cards);
        EXPECT_EQ(all_palettes().size(), palettes - 1);
    });
}

TEST_F(Layouts, CustomPalettesStrokesAndPresetsStayWithTheirWorkspace) {
    namespace Custom = Tessary::Umbrane::UI::Palettes::CustomPalettes;
    WhenStarted([] {
        CWorkspaceManager& workspaces = *CWorkspaceManager::GetInstance();
        // Counts custom palettes, saved strokes and underpainting styles. It asks anew at each
        // call, since every change of workspace fills these lists again.
        const auto listed = [] {
            return std::array<int, 3>{
                static_cast<int>(custom_palettes().size()), CountMenuItems(stroke_resource_menu),
                CountMenuItems(get_popup_object(NameToCategory("Underpainting Style"))->record.menu)};
        };
        const auto shipped = listed();
        // The new workspace is made from Default and then chosen, so all that is added from here
        // on belongs to Ink.
        ASSERT_TRUE(workspaces.CreateNewWorkspace("Ink", "Default") && workspaces.SelectWorkspaceByName("Ink"));
        Custom::AddMenuCommand(Custom::Create({300, 300, 400, 400}, Custom::kNextFreeNumber, "Mine", 64, true), "In",
                               "In", "Zoom In");
        for (const ResType type : {'STRK', 'UPPS'}) {
            uint8_t record[48] = {};
            int16_t id = -1;
            // The record goes into the presets file of the workspace in use, without passing
            // through the menus. They can therefore show it only after they have been read again.
            add_resource(ContentsManager::GetInstance()->GetUmbranePresets()->GetFRefNum(), sizeof record, record, type,
                         id, PStr("Mine"), false);
        }
        ASSERT_TRUE(workspaces.SelectWorkspaceByName("Default"));
        // Back in Default, nothing added to Ink may show.
        EXPECT_EQ(listed(), shipped);
        ASSERT_TRUE(workspaces.SelectWorkspaceByName("Ink"));
        // Each of the three lists must have grown by exactly one, which also shows that nothing
        // was read twice.
        EXPECT_EQ(listed(), (std::array{shipped[0] + 1, shipped[1] + 1, shipped[2] + 1}));
        EXPECT_TRUE(is_score_card_shown(kFirstCustomCard));
    });
}

TEST_F(Layouts, CommandOfALibraryItemComesBackFromItsTextAndTakesTheItem) {
    WhenStarted([] {
        const auto& manager = *Tessary::Umbrane::Commands::CCommandMgr::getInstance();
        using enum LibraryKind;
        for (const LibraryKind kind : {Papers, Patterns, Gradients, Weaves, Nozzles}) {
            CDropDownListControl& selector = library_selector(kind);
            std::stringstream text;
            selector.GetCommand(1)->Serialize(text);
            // One character short, the text no longer makes a command, and Read must answer with
            // none instead of a command for the wrong item.
            std::stringstream cut(text.str().substr(0, text.str().size() - 1));
            EXPECT_FALSE(manager.Read(cut));
            // If item 1 were already the current one, the last check would hold even if the
            // command did nothing.
            ASSERT_NE(current_item_name(kind), selector.GetKey(1));
            manager.Read(text)->Execute();
            EXPECT_EQ(current_item_name(kind), selector.GetKey(1));
        }
    });
}
