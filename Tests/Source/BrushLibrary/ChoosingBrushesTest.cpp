// Choosing among the brushes that ship and the user's own.
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/BrushLibrary/VariantEditing.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/strokes/BrushStartUp.h"
#include "Tests/FullDisk.h"
#include "Tests/Source/Workspaces/UserContent.h"

#include <filesystem>
#include <numeric>
#include <sstream>

namespace {

// Runs the program's brush start over a user folder of the test's own. The constructor goes
// through a whole start, and tests call StartProgram again where they need the next one.
class ChoosingBrushes : public UserContent {
protected:
    ChoosingBrushes() {
        application_rsrcid = texts;
        // Static, so the engine is set up once for all tests of the process. The comma and && fix
        // the order: InitBrushEngine, then RIP_init, and brush_init only if that succeeded.
        static const bool ready = (InitBrushEngine(), RIP_init() && brush_init());
        EXPECT_TRUE(ready);
        EXPECT_EQ(Start(), noErr);
        EXPECT_EQ(contents().GetUmbraneSettings()->Open(PStr("Settings"), ContentDomain::User, 'KVST'), noErr);
        StartProgram();
    }

    // Empties the library name, the selection and the current brush first, so what is there
    // afterwards was found by init_brushes and isn't left from before.
    static void StartProgram() {
        brush_library_name.clear();
        CurrentBrushSelection::setCategory("", "");
        CurrentBrushSelection::setVariant("", "");
        bdef = {};
        init_brushes();
    }
    // Gives the selection as library/category/variant, in one text that a test can compare.
    static std::string Current() {
        const BrushKeys brush = CurrentBrushSelection::keys();
        return brush.library + '/' + brush.category + '/' + brush.variant;
    }
};

} // namespace

TEST_F(ChoosingBrushes, ComesBackToTheLastOneAtTheNextStart) {
    constexpr int16_t kFirstBrush = 1004;
    // With nothing remembered yet, the first category and variant come from this list of strings,
    // at places 1 and 2.
    const std::string category = IndexedString(kFirstBrush, 1), variant = IndexedString(kFirstBrush, 2);
    EXPECT_EQ(Current(), "Umbrane Brushes/" + category + '/' + variant);
    EXPECT_EQ(TextOf(bdef.variant_name), variant);
    EXPECT_FALSE(pdef_modified());

    goto_brush_by_key("Pens", "Fineliner");
    // Without a variant the category's last one is taken, so going away and back to Pens must give
    // Fineliner again.
    goto_brush_by_key("Erasers");
    goto_brush_by_key("Pens"); // each category remembers its own
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Fineliner");
    // Writes down the last brush. StartProgram forgets what is in memory, so the name can only
    // come from the file.
    save_MRUB();
    StartProgram();
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Fineliner");

    const std::string remembered = compute_category_data_path({brush_library_name, "Oils", ""});
    // With the file gone the start would have to write it anew, and the full disk makes that fail.
    // No half-made file may stay.
    std::filesystem::remove(remembered);
    {
        const FullDisk disk(0);
        StartProgram();
    }
    EXPECT_FALSE(std::filesystem::exists(remembered)) << "empty it would be damaged whenever oils are chosen";
}

TEST_F(ChoosingBrushes, PrefersTheUsersCopyOfAVariant) {
    const BrushKeys pen{brush_library_name, "Pens", "Ink Pen"};
    EXPECT_EQ(GetBrushDomain(pen), ContentDomain::Resources);
    BrushDefinition own = *open_variant_file(pen);
    own.radius = 25;
    // The same names in the user's folder cover the variant that ships, which itself isn't
    // changed.
    ASSERT_TRUE(save_variant_file(own, compute_variant_path(pen, VariantFile::Definition, ContentDomain::User)));
    // Quill has no counterpart among the brushes that ship, so it is found only if the user's
    // folder is searched as well.
    const BrushKeys made{brush_library_name, "Pens", "Quill"};
    ASSERT_TRUE(save_variant_file(own, compute_variant_path(made, VariantFile::Definition, ContentDomain::User)));

    goto_brush_by_key("Pens", "Ink Pen");
    EXPECT_EQ(bdef.radius, 25);
    EXPECT_FALSE(is_application_brush());
    const std::vector<std::string> variants = get_variants(brush_library_name, "Pens");
    // There are two files of that name, but the list must show it once.
    EXPECT_EQ(std::ranges::count(variants, "Ink Pen"), 1);
    goto_brush_by_key("Pens", "Quill");
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Quill");
}

TEST_F(ChoosingBrushes, ReplacesWhatIsMissingBySomethingNear) {
    const std::string before = Current();
    // There is no such category, so the selection doesn't move. An unknown library below has the
    // same effect.
    goto_brush_by_key("Crayons");
    EXPECT_EQ(Current(), before);
    EXPECT_FALSE(address_variant("No Such Library", "Pens", "Ink Pen", true));
    EXPECT_EQ(Current(), before);
    // Here library and category exist and only the variant doesn't. The answer is still false, but
    // the selection moves to the category's first variant.
    EXPECT_FALSE(address_variant("Umbrane Brushes", "Pens", "Feather", true));
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Ink Pen"); // with which the category begins
    EXPECT_TRUE(address_variant("Umbrane Brushes", "Pencils", "2B Pencil", true));
    EXPECT_EQ(Current(), "Umbrane Brushes/Pencils/2B Pencil");
    // The remembered variant is unreadable.
    Put("umbrane/Workspaces/Default/Brushes/Umbrane Brushes/Pens/CategoryData.xml", "<umbrane-brush-category-data>");
    // The root element is never closed, so nothing can be remembered from the file, and Pens opens
    // with the first of its list.
    goto_brush_by_key("Pens");
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/" + get_variants("Umbrane Brushes", "Pens").front());
}

TEST_F(ChoosingBrushes, ADamagedVariantLeavesTheOthersUsable) {
    goto_brush_by_key("Pens", "Fineliner");
    save_MRUB();
    // The broken file covers the Fineliner that ships, and it is also the brush remembered for the
    // next start. The start has to get past it to the first variant.
    Put("umbrane/Workspaces/Default/Brushes/Umbrane Brushes/Pens/Fineliner.xml", "<umbrane-brush-definition><");
    StartProgram();
    const std::string first = get_variants(brush_library_name, "Pens").front();
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/" + first);
    goto_brush_by_key("Pens", "Fineliner");
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/" + first);
    // The selector must show the brush that is really in use, not the one asked for in vain.
    EXPECT_EQ(CVariantSelector::getInstance()->GetSelectedKey(), first);
}

TEST_F(ChoosingBrushes, ADamagedChangeIsToldOnce) {
    // Only the file with the user's change is broken. The variant itself is whole, so it still
    // opens, without the change.
    Put("umbrane/Workspaces/Default/Brushes/Umbrane Brushes/Pens/c_Fineliner.xml", "<umbrane-brush-definition><");
    // The first visit tells of the damage once, the second not at all.
    for (const int told : {1, 0}) {
        const int before = alerts_so_far();
        goto_brush_by_key("Pens", "Fineliner");
        EXPECT_EQ(alerts_so_far() - before, told);
        EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Fineliner");
        // Leaves the brush, so that the next round has to open it again.
        goto_brush_by_key("Pens", "Ink Pen");
    }
}

TEST_F(ChoosingBrushes, KeepsEveryMethodButThoseForMasks) {
    // From the method for masks to the one that takes its place: 30 becomes 8, for instance, while
    // 27 and 34 stay as they are.
    const std::map<int16_t, int16_t> covering = {{29, 1}, {28, 2}, {30, 8}, {31, 7}, {32, 5}, {33, 1}};
    for (int16_t method = 1; method <= 37; ++method) {
        bdef.pen_type = method;
        // Puts the replacement into bdef.pen_type itself, so the method is set anew before each
        // call.
        inval_method_popup();
        EXPECT_EQ(bdef.pen_type, covering.contains(method) ? covering.at(method) : method);
    }
}

TEST_F(ChoosingBrushes, StaysInsideTheLibraries) {
    // Names that would lead out of a folder or deeper into one. They are refused as library, as
    // category and as variant alike, before a file is touched.
    for (const char* name : {"..", "../..", "", "Pens/Ink Pen"}) {
        SCOPED_TRACE(name);
        EXPECT_EQ(compute_library_path(name, ContentDomain::User), "");
        EXPECT_EQ(compute_category_path({"Umbrane Brushes", name, ""}, ContentDomain::User), "");
        EXPECT_EQ(compute_variant_path({"Umbrane Brushes", "Pens", name}, VariantFile::Definition, ContentDomain::User),
                  "");
        EXPECT_FALSE(open_brush_library(name, false, true));
    }
    const struct {
        // The name is cut at the last dot only, so A.B.C gives "A.B Brushes". Without a dot it is
        // taken as it is.
        const char *file, *folder;
    } names[] = {{"Oils.lib", "Oils Brushes"}, {"My Brushes", "My Brushes"}, {"A.B.C", "A.B Brushes"}};
    for (const auto& name : names)
        EXPECT_EQ(convert_library_file_name_to_directory_name(name.file), name.folder);
}

namespace {

// Plays a line of script text behind its keyword.
bool Play(script_handler* handler, std::string text) {
    playback_state state;
    session_channel script;
    script.kind = kMemorySession;
    // Ends the line for the parser.
    text += '\r';
    char* cursor = text.data();
    token_header header;
    // The flag is global, so a stop left from an earlier script must not count here.
    aborted = false;
    return handler(kParseMode, &script, nullptr, &cursor, false) &&
           session_get_bytes(&script, &header, kTokenHeaderSize, kItemHeader) == kSessionRead &&
           handler(kPlayMode, &script, &header, as_cursor(&state), false);
}

} // namespace

TEST_F(ChoosingBrushes, KeepsChangedBrushesAndGivesThemUpAgain) {
    goto_brush_by_key("Pens", "Ink Pen");
    const float shipped = bdef.radius;
    bdef.radius = 25;
    ASSERT_TRUE(save_variant("Ink Pen", false, false));
    bdef.radius = 30;
    // Gives up the 30 that was never stored and goes back to the 25 of the user's file, not to the
    // radius that ships.
    remove_user_variant(false);
    EXPECT_EQ(bdef.radius, 25);

    copy_variant("Erasers");
    goto_brush_by_key("Erasers", "Ink Pen");
    EXPECT_EQ(bdef.radius, 25);
    // Erasers has no brush of this name that ships, so with the copy gone another variant of the
    // category is chosen.
    EXPECT_TRUE(delete_current_variant(false)); // nothing takes its place there
    EXPECT_EQ(Current(), "Umbrane Brushes/Erasers/Bleach");
    EXPECT_FALSE(delete_current_variant(false)); // what ships stays
    EXPECT_EQ(Current(), "Umbrane Brushes/Erasers/Bleach");

    goto_brush_by_key("Pens", "Ink Pen");
    // Deletes the user's file only. It had covered the Ink Pen that ships, which is found again
    // with its own radius.
    EXPECT_TRUE(delete_current_variant(false));
    goto_brush_by_key("Pens", "Ink Pen");
    EXPECT_EQ(bdef.radius, shipped);
}

TEST_F(ChoosingBrushes, RemembersWhatWasChangedUntilItIsRestored) {
    goto_brush_by_key("Pens", "Fineliner");
    const float shipped = bdef.radius;
    // Not stored, only changed. Leaving the brush keeps the change, and coming back applies it.
    bdef.radius = 12;
    goto_brush_by_key("Pens", "Ink Pen");
    goto_brush_by_key("Pens", "Fineliner");
    EXPECT_EQ(bdef.radius, 12);

    bdef.opacity = 0.5f;
    // The brush isn't left before the new start, so its latest change, the opacity, has to be
    // written by this call.
    update_brush_cache(); // as at the end of a run
    save_MRUB();
    StartProgram();
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Fineliner");
    EXPECT_EQ(bdef.radius, 12);
    EXPECT_EQ(bdef.opacity, 0.5f);

    bdef.radius = 14;
    // The copy takes the radius of 14 in use, neither the 12 written before nor the one that
    // ships. Restoring it in Erasers therefore leads back to 14.
    copy_variant("Erasers"); // as it is now
    goto_brush_by_key("Erasers", "Fineliner");
    bdef.radius = 20;
    remove_user_variant(false);
    EXPECT_EQ(bdef.radius, 14);
    EXPECT_TRUE(delete_current_variant(false));
    // Deleting takes the kept change along with the variant. Otherwise it would be applied to a
    // later variant of the same name.
    EXPECT_FALSE(
        has_variant_file({brush_library_name, "Erasers", "Fineliner"}, VariantFile::Cached, ContentDomain::User));

    // A script has the stored brush, and what it sets of it is its own.
    EXPECT_TRUE(Play(proc_variant_change, R"( "Umbrane Brushes" "Pens" "Fineliner")"));
    // The user's change to 14 is still kept, but the script gets the radius as stored, so it plays
    // alike for everyone.
    EXPECT_EQ(bdef.radius, shipped);
    bdef.radius = 3;
    goto_brush_by_key("Pens", "Ink Pen");
    goto_brush_by_key("Pens", "Fineliner");
    // The 3 set after the script's choice is gone, and the user's own 14 is back.
    EXPECT_EQ(bdef.radius, 14);
    // Has to drop the kept change as well as the one in use. Coming back would otherwise bring 14
    // again.
    remove_user_variant(false);
    goto_brush_by_key("Pens", "Ink Pen");
    goto_brush_by_key("Pens", "Fineliner");
    EXPECT_EQ(bdef.radius, shipped);
}

TEST_F(ChoosingBrushes, AnotherLibraryHasNoneOfTheChanges) {
    const BrushKeys other{"Other", "Pens", "Fineliner"};
    std::filesystem::create_directories(compute_category_path(other, ContentDomain::User));
    goto_brush_by_key("Pens", "Fineliner");
    const float shipped = bdef.radius;
    // Stores the brush before its radius is changed, so the two libraries have equal variants
    // under equal names, and only the library tells them apart.
    ASSERT_TRUE(save_variant_file(bdef, compute_variant_path(other, VariantFile::Definition, ContentDomain::User)));
    ASSERT_TRUE(WriteJPEG(compute_category_icon_path(other, ContentDomain::User), {1, 1, {0xFF0000FF}}));
    // Belongs to the first library alone. In the other one the variant of the same names has its
    // stored radius, and on the way back the 12 is found again.
    bdef.radius = 12;
    ASSERT_TRUE(open_brush_library("Other", true, false));
    EXPECT_EQ(Current(), "Other/Pens/Fineliner");
    EXPECT_EQ(bdef.radius, shipped);
    ASSERT_TRUE(open_brush_library("Umbrane Brushes", true, false));
    EXPECT_EQ(bdef.radius, 12);
}

TEST_F(ChoosingBrushes, ACategoryOfTheUsersOwnGoesWithItsLastVariant) {
    const BrushKeys own{brush_library_name, "Mine", "Mine"};
    const std::string folder = compute_category_path(own, ContentDomain::User);
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(save_variant_file(bdef, compute_variant_path(own, VariantFile::Definition, ContentDomain::User)));
    ASSERT_TRUE(WriteJPEG(compute_category_icon_path(own, ContentDomain::User), {1, 1, {0xFF0000FF}}));
    // The folder was made behind the selector's back, so it has to read the categories anew before
    // one can be chosen.
    update_brush_selector();
    goto_brush_by_key("Mine");
    EXPECT_EQ(Current(), "Umbrane Brushes/Mine/Mine");
    // With the only variant the category ends too: the folder, its entry in the selector and the
    // selection must all go.
    EXPECT_TRUE(delete_current_variant(false));
    EXPECT_FALSE(std::filesystem::exists(folder));
    EXPECT_EQ(CBrushSelector::getInstance()->GetIndexByKey("Mine"), -1);
    EXPECT_NE(CurrentBrushSelection::getCategoryKey(), "Mine");
}

TEST_F(ChoosingBrushes, CanBeScripted) {
    EXPECT_TRUE(Play(proc_variant_change, R"( "Umbrane Brushes" "Pens" "Fineliner")"));
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Fineliner");
    // Choosing a method by its number changes the brush in use, which the restoring below undoes.
    EXPECT_TRUE(Play(proc_method_popup, " 13"));
    EXPECT_EQ(get_methods_category(), MethodCategory::Cloning);
    EXPECT_TRUE(Play(proc_restore_current_variant, ""));
    EXPECT_EQ(bdef.pen_type, PenMethod::Opacity);
    // A definition without bytes is accepted, and its name can be chosen afterwards.
    EXPECT_TRUE(Play(proc_variant_body, R"( "Umbrane Brushes" "Pens" "Old Nib" size 0)"));
    EXPECT_TRUE(Play(proc_variant_change, R"( "Umbrane Brushes" "Pens" "Old Nib")"));
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Old Nib");
    // The result of playing isn't looked at. What counts is that the selection stays inside Pens.
    Play(proc_variant_change, R"( "Umbrane Brushes" "Pens" "../Pencils/2B Pencil")");
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Old Nib") << "a name is no path";
}

// Whole, and once. Scripts of earlier versions have a user's own behind its name.
TEST_F(ChoosingBrushes, ComeAlongWithScripts) {
    initialize_scripts();
    goto_brush_by_key("Pens", "Ink Pen");
    copy_variant("Pencils");
    goto_brush_by_key("Pencils", "Ink Pen");
    bdef.radius = 33;
    session_channel script, old;
    script.kind = old.kind = kMemorySession;
    {
        // Recording goes into this session for as long as the object lives.
        const RecordingInto only(&script);
        rec_current_variant_complete();
        const size_t size_of_first = script.data.size();
        rec_current_variant_complete();
        // The first recording holds the whole definition. The second must do without it, so it
        // adds fewer than 200 bytes.
        EXPECT_LT(script.data.size() - size_of_first, 200u);
    }
    std::ostringstream definition;
    // Builds the older form by hand: first the choice of the variant by its name, then the
    // definition as a body behind it.
    bdef.save_to_XML(definition, true);
    const std::string text = definition.str();
    const auto size = static_cast<int32_t>(text.size());
    std::string names = R"( "Umbrane Brushes" "Pencils" "Ink Pen")"
                        "\r";
    char* cursor = names.data();
    ASSERT_TRUE(proc_variant_change(kParseMode, &old, nullptr, &cursor, false));
    constexpr token_field kSize[] = {{"size", kLongField, 0, 0, 100000}};
    rec_body({token_brush_definition, kSize}, &size, {reinterpret_cast<const uint8_t*>(text.data()), text.size()},
             &old);
    // From here on the variant exists in the two scripts only, so playing can't find it among the
    // user's files.
    ASSERT_TRUE(delete_current_variant(false));

    BLTrackerBuddy recent("", nullptr);
    // Checks the script's brush, changes it and goes back to Ink Pen. The radius of 7 shows that
    // neither the script nor the change to 3 reached the user's own brush.
    const auto leaves_own_brush = [] {
        EXPECT_EQ(Current(), "Umbrane Brushes/Pencils/Ink Pen");
        EXPECT_EQ(bdef.radius, 33);
        bdef.radius = 3;
        goto_brush_by_key("Pens", "Ink Pen");
        EXPECT_EQ(bdef.radius, 7);
    };
    for (session_channel* played : {&script, &old}) {
        goto_brush_by_key("Pens", "Ink Pen");
        bdef.radius = 7;
        // Keeps the 7 before the script replaces the brush in use, since it isn't stored anywhere
        // else.
        update_brush_cache(); // as when a script begins
        playback_state state;
        // Hands each record to the handler that its header names, until no header is left.
        for (token_header header; read_header(played, &header);)
            ASSERT_TRUE(handler_of(header)(kPlayMode, played, &header, as_cursor(&state), false));
        recent.addCurrentBrush();
        leaves_own_brush();
        // The list must bring the brush back whole, although there is no file of the variant to
        // open.
        ASSERT_TRUE(recent.SetSelected(1));
        leaves_own_brush();
    }
}

TEST_F(ChoosingBrushes, KeepsOneRecentEntryForABrushButEachSizeAmongTheFavourites) {
    // The first list has no file, the second has one and may hold a brush more than once.
    BLTrackerBuddy recent("", nullptr), favourites("", "Favorites.xml");
    favourites.AllowDuplicates();
    goto_brush_by_key("Brushes", "Round Brush");
    // All three radii update the same recent entry. Among the favourites 9.001 and 9 count as one,
    // so two stay: 9 in front and 5 behind it.
    for (const float radius : {5.f, 9.001f, 9.f}) { // in its file the second is 9, too
        bdef.radius = radius;
        recent.addCurrentBrush();
        favourites.addCurrentBrush();
    }
    // A change of opacity also updates the recent entry instead of adding one.
    bdef.opacity = 0.3f;
    recent.addCurrentBrush();
    ASSERT_EQ(recent.Count(), 1);
    EXPECT_EQ(recent.GetItem(1)->brush.radius, 9);
    EXPECT_EQ(recent.GetItem(1)->brush.opacity, 0.3f);
    EXPECT_EQ(favourites.Count(), 2);

    goto_brush_by_key("Pencils");
    recent.addCurrentBrush();
    // Choosing alone doesn't reorder the list. Adding the brush again moves it from the second
    // place to the first, and the mark goes with it.
    ASSERT_TRUE(recent.SetSelected(2));
    recent.addCurrentBrush(); // once it has painted it is the first
    EXPECT_EQ(recent.GetSelected(), 1);
    EXPECT_EQ(recent.GetItem(1)->brush.radius, 9);

    goto_brush_by_key("Pencils");
    EXPECT_TRUE(favourites.SetSelected(2));
    EXPECT_EQ(Current(), "Umbrane Brushes/Brushes/Round Brush");
    EXPECT_EQ(bdef.radius, 5);

    // The copy has the same settings, so it takes the place of the Round Brush in the list, and
    // the count stays 2. Chosen again, it must lead to Pens, where it was used last.
    copy_variant("Pens"); // paints alike, and comes back as itself
    goto_brush_by_key("Pens", "Round Brush");
    recent.addCurrentBrush();
    EXPECT_EQ(recent.Count(), 2);
    goto_brush_by_key("Pencils");
    ASSERT_TRUE(recent.SetSelected(1));
    EXPECT_EQ(Current(), "Umbrane Brushes/Pens/Round Brush");
}

TEST_F(ChoosingBrushes, AFavouriteWhoseVariantIsGoneSpoilsNoOther) {
    // The list goes into the program's own place for favourites, where deleting a variant finds
    // it. It is taken out again at the end, so that the next test starts without it.
    const auto& favourites = get_tracker_buddy("favorites") = std::make_unique<BLTrackerBuddy>("", "Favorites.xml");
    goto_brush_by_key("Pens", "Ink Pen");
    copy_variant("Erasers");
    goto_brush_by_key("Erasers", "Ink Pen");
    const float radius = bdef.radius = 33;
    favourites->addCurrentBrush();
    // Removes the file without going through the program, so the favourite stays. The selector has
    // to be told that the category has changed.
    std::filesystem::remove(
        compute_variant_path(CurrentBrushSelection::keys(), VariantFile::Definition, ContentDomain::User));
    CVariantSelector::VariantSetChanged("Erasers");

    // Chooses the favourite once from within its own category and once from another. Going back
    // must find the brush there exactly as it was left, without the favourite's radius of 33.
    for (const char* category : {"Erasers", "Pens"}) {
        goto_brush_by_key(category);
        const BrushKeys other = CurrentBrushSelection::keys();
        const BrushDefinition as_left = bdef;
        ASSERT_TRUE(favourites->SetSelected(1));
        EXPECT_EQ(Current(), "Umbrane Brushes/Erasers/Ink Pen");
        EXPECT_EQ(bdef.radius, radius);
        goto_brush_by_key(other.category, other.variant);
        EXPECT_EQ(bdef, as_left) << other.variant;
    }

    goto_brush_by_key("Pens", "Ink Pen");
    copy_variant("Erasers");
    goto_brush_by_key("Erasers", "Ink Pen");
    // Deleted through the program, the variant takes its favourite along, since nothing that ships
    // stands behind it.
    EXPECT_TRUE(delete_current_variant(false));
    EXPECT_EQ(favourites->Count(), 0);
    get_tracker_buddy("favorites").reset();
}

TEST_F(ChoosingBrushes, AFavouritePaintsAsItsVariantWasStoredLastButInASizeOfItsOwn) {
    const auto& favourites = get_tracker_buddy("favorites") = std::make_unique<BLTrackerBuddy>("", "Favorites.xml");
    favourites->AllowDuplicates();
    goto_brush_by_key("Pens", "Fineliner");
    const BrushDefinition shipped = bdef;
    // Adds three entries: as it ships, with a grain of 0.4, and with a radius of 20 besides. The
    // latest is at place 1.
    favourites->addCurrentBrush();
    bdef.grain = 0.4f; // never stored
    favourites->addCurrentBrush();
    bdef.radius = 20;
    favourites->addCurrentBrush();
    ASSERT_EQ(favourites->Count(), 3);

    bdef.grain = 0.7f;
    bdef.radius = 9;
    // Storing gives the variant's favourites the stored settings, so the grain of 0.4 disappears.
    // The first two then no longer differ and become one.
    ASSERT_TRUE(save_variant("Fineliner", false, false));
    ASSERT_EQ(favourites->Count(), 2) << "the first two are one now";
    // The entry of 20 keeps its size and the other has the stored 9, but both have the stored
    // grain of 0.7.
    for (const auto& [place, radius] : {std::pair{1, 20.f}, {2, 9.f}}) {
        goto_brush_by_key("Pencils");
        ASSERT_TRUE(favourites->SetSelected(place));
        EXPECT_EQ(bdef.radius, radius);
        EXPECT_EQ(bdef.grain, 0.7f);
    }
    ASSERT_TRUE(favourites->SetSelected(1));
    ASSERT_TRUE(save_variant("Fineliner", false, false));
    // The list isn't saved here before it is read, so storing the variant must have written it
    // already.
    favourites->LoadList(false); // as after a crash
    ASSERT_EQ(favourites->Count(), 2) << "both sizes stay";
    // Only the user's version goes. The favourites stay, unlike those of a variant with nothing
    // behind it, and paint as the one that ships.
    EXPECT_TRUE(delete_current_variant(false)); // the one that ships takes its place
    ASSERT_TRUE(favourites->SetSelected(1));
    EXPECT_EQ(bdef, shipped);
    get_tracker_buddy("favorites").reset();
}

TEST_F(ChoosingBrushes, ListsOutlastTheRunWithOddNamesLocksAndCapturedDabs) {
    BLTrackerItem item = BLTrackerItem::ofCurrentBrush();
    // Quotes, an ampersand, angle brackets and a letter outside ASCII would each spoil an XML file
    // if written as they are.
    item.key = MacRomanFromUTF8("\"Café\" & <co>");
    item.locked = true;
    item.brush.dab_type = DabType::Captured;
    const std::string dab_file = compute_variant_path({brush_library_name, item.brush_style, item.key},
                                                      VariantFile::PenPicture, ContentDomain::User);
    std::vector<uint8_t> dab(58), restored;
    // Counts from 200 to 255 and goes on with 0 and 1, so the bytes include zero and values above
    // 127.
    std::iota(dab.begin(), dab.end(), 200);
    ASSERT_EQ(ReplaceFileContents(dab_file, dab), noErr);

    BLTrackerBuddy list("", "Favorites.xml");
    // Each of the 30 has a radius one larger than the last, so none counts as a repeat. Only the
    // first is locked, because the flag is cleared after it.
    for (int i = 1; i <= 30; ++i, ++item.brush.radius, item.locked = false)
        list.addTrackerItem(item, false, false, false);
    // The dab's file is deleted before loading, so the dab has to come out of the list's own file.
    // The second run shows that a list once loaded can be saved whole again.
    for (int run = 0; run < 2; ++run) {
        ASSERT_TRUE(list.SaveList());
        std::remove(dab_file.c_str());
        list.LoadList(false);
    }
    // The list keeps 25 of the 30. The locked entry was the oldest, yet it is still there and
    // stands first.
    ASSERT_EQ(list.Count(), 25);
    EXPECT_EQ(list.GetItem(1)->key, item.key);
    EXPECT_EQ(list.GetItem(1)->display_name, item.key);
    EXPECT_EQ(list.FindLastLocked(), 1);
    ReadFile(dab_file, &restored);
    EXPECT_EQ(restored, dab);
}

TEST_F(ChoosingBrushes, BrushesWithTheSameSettingsDifferByTheirNamesAndDabs) {
    BLTrackerItem star = BLTrackerItem::ofCurrentBrush();
    star.dab = std::make_shared<std::vector<uint8_t>>(58, 1);
    BLTrackerItem renamed = star, leaf = star;
    renamed.key = "Another";
    leaf.dab = std::make_shared<std::vector<uint8_t>>(58, 2);
    BLTrackerBuddy favourites("", "Favorites.xml"), recent("", nullptr);
    // The second star repeats the first. To the favourites star, renamed and leaf are three
    // brushes. The recent list ignores the name, so star and renamed are one there and only the
    // leaf's dab makes a second.
    for (const BLTrackerItem& item : {star, renamed, leaf, star}) {
        favourites.addTrackerItem(item, false, true, false);
        recent.addTrackerItem(item, true, true, false);
    }
    EXPECT_EQ(favourites.Count(), 3);
    EXPECT_EQ(recent.Count(), 2); // those that paint alike take each other's place

    BLTrackerItem elsewhere = star;
    elsewhere.brush_style = "Another";
    const auto& list = get_tracker_buddy("main") = std::make_unique<BLTrackerBuddy>("", nullptr);
    list->insertTrackerItem(star, 1);
    EXPECT_EQ(find_dab_of(star), star.dab);
    // The category counts in the search too: the same name and settings under another category
    // find no dab.
    EXPECT_EQ(find_dab_of(elsewhere), nullptr);
    get_tracker_buddy("main").reset();
}

TEST_F(ChoosingBrushes, TwoProgramsKeepEachOthersFavourites) {
    const auto add = [](BLTrackerBuddy& list, float radius) {
        bdef.radius = radius;
        list.addCurrentBrush();
    };
    // Three lists on one file stand for programs that run at the same time, the last of them for
    // one started afterwards.
    BLTrackerBuddy first("", "Favorites.xml"), second("", "Favorites.xml"), later("", "Favorites.xml");
    for (BLTrackerBuddy* list : {&first, &second, &later})
        list->AllowDuplicates();
    add(first, 5.25f);
    add(first, 6);
    ASSERT_TRUE(first.SaveList());
    second.LoadList(false);
    add(first, 7);
    {
        const FullDisk disk(0);
        // The failed save must leave the 7 marked as new in memory, so that the next save still
        // writes it.
        EXPECT_FALSE(first.SaveList()); // once there is room, it is there still
    }
    // The list is 7, 6, 5.25 at this point, so place 3 is 5.25.
    first.DeleteItem(3); // the oldest
    add(second, 8);
    // The first list writes 7 and 6. The second still has 5.25 from its loading and must neither
    // bring it back nor drop the 7 when it adds its 8.
    ASSERT_TRUE(first.SaveList() && second.SaveList());
    later.LoadList(false);
    std::set<float> sizes;
    for (int i = 1; i <= later.Count(); ++i)
        sizes.insert(later.GetItem(i)->brush.radius);
    EXPECT_EQ(sizes, (std::set<float>{6, 7, 8}));
}

TEST(Base64, IsTheStandardOne) {
    constexpr uint8_t kBytes[] = {'f', 'o', 'o', 'b', 'a'};
    // Five bytes leave two in the last group of three and need one =, four leave one and need two.
    EXPECT_EQ(Base64Encode(kBytes), "Zm9vYmE=");
    EXPECT_EQ(Base64Encode(std::span(kBytes).first(4)), "Zm9vYg==");
    // 57 bytes fill a line of 76 characters, so the 58th goes to a new line after a carriage
    // return and a line feed.
    EXPECT_EQ(Base64Encode(std::vector<uint8_t>(58)), std::string(76, 'A') + "\r\nAA==");
}
