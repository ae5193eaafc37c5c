/*
 * Runs the open and save dialogs on a real temporary folder. Each test starts from the same small
 * tree, queues the keys a user would press, calls NavGetFile or NavPutFile and checks the error or
 * the path in the reply. The keys must fit the dialog's tab order and its messages exactly, since
 * one too few or too many changes what the later ones do. A reply is disposed before another call
 * fills it again.
 */
#include "Platform/Dialogs/Navigation.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Platform/MemoryDesktop.h"

#include <filesystem>
#include <fstream>

class NavigationTest : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        std::filesystem::create_directories(folder + "/Studies");
        // Each file holds the same single letter, so whether it counts as a TIFF can hang only on
        // its name.
        for (const char* name : {"/harbour.tif", "/notes.txt", "/Studies/evening.tif"})
            std::ofstream(folder + name) << "x";
        FSRef ref;
        ASSERT_EQ(RefFromPath(folder, &ref), noErr);
        AECreateDesc(typeFSRef, &ref, sizeof ref, &location);
        NavGetDefaultDialogOptions(&options);
    }
    void TearDown() override {
        AEDisposeDesc(&location);
        NavDisposeReply(&reply);
        MemoryDesktop::TearDown();
    }
    const TemporaryFolder own;
    const std::string& folder = own.path;
    AEDesc location;
    NavDialogOptions options;
    NavReplyRecord reply;
};

TEST_F(NavigationTest, FindsAFileByKeyboard) {
    // Into the folder and to its file; text files aren't listed.
    PlayInTurn({Key("s"), Key("\r"), Key("e"), Key("\r")});
    const NavTypeList types{'KVPC', {'TIFF'}};
    ASSERT_EQ(NavGetFile(&location, &reply, &options, nullptr, nullptr, nullptr, &types, nullptr), noErr);
    EXPECT_TRUE(reply.validRecord);
    EXPECT_EQ(reply.path, folder + "/Studies/evening.tif");
    int32_t count = 0;
    FSRef chosen;
    // The selection is a list of file references counted from 1, and must name the same file as
    // the path.
    EXPECT_EQ(AECountItems(&reply.selection, &count), noErr);
    EXPECT_EQ(count, 1);
    ASSERT_EQ(AEGetNthPtr(&reply.selection, 1, typeFSRef, nullptr, nullptr, &chosen, sizeof chosen, nullptr), noErr);
    EXPECT_EQ(PathFromRef(chosen), reply.path);

    NavDisposeReply(&reply);
    PlayInTurn({Key("\x1B")});
    EXPECT_EQ(NavGetFile(&location, &reply, &options, nullptr, nullptr, nullptr, &types, nullptr), userCanceledErr);
    EXPECT_FALSE(reply.validRecord);
}

TEST_F(NavigationTest, FollowsATypedPath) {
    const NavTypeList types{'KVPC', {'TIFF'}};
    // Each character becomes a key of its own, so "\r" and "\t" within a string act as Return and
    // Tab.
    const auto type = [](size_t tabs, const std::string& letters) {
        std::vector<HostInput> keys(tabs, Key("\t"));
        for (const char letter : letters)
            keys.push_back(Key(std::string(1, letter)));
        PlayInTurn(keys);
    };
    const auto open = [&](const std::string& letters) {
        const bool whole = letters.starts_with('/'); // begins among the files, others in the field of their folder
        // Three Tabs lead from the list to the folder's field, and each entry in popupExtension
        // adds one here. With the single entry set below, that makes 4.
        type(whole ? 0 : 3 + options.popupExtension.size(), letters);
        NavDisposeReply(&reply);
        const OSErr error = NavGetFile(&location, &reply, &options, nullptr, nullptr, nullptr, &types, nullptr);
        return error == noErr ? reply.path : "none";
    };
    EXPECT_EQ(open("Studies\re\r"), folder + "/Studies/evening.tif"); // and on in the list
    // The first Return is refused with a message, and Escape at the end gives up the dialog, so
    // open returns "none".
    const std::string refused = "\r\r\x1B";                           // the second Return takes the message away
    EXPECT_EQ(open("Studies/evening.tif\r"), folder + "/Studies/evening.tif");
    EXPECT_EQ(open(folder + "/Studies/evening.tif\r"), folder + "/Studies/evening.tif");
    for (const char* key : {"\r", "\x03"}) // the folder that is shown already
        EXPECT_EQ(open(folder + key + "h\r"), folder + "/harbour.tif");
    EXPECT_EQ(open("Studies/missing.tif" + refused), "none");
    EXPECT_EQ(open("notes.txt" + refused), "none"); // no kind that is wanted
    options.popupExtension.resize(1);               // where kinds can be chosen, the program judges the file
    EXPECT_EQ(open("notes.txt\r"), folder + "/notes.txt");

    // This resets the other options too, so popupExtension is empty again.
    options = {.savedFileName = "dusk.tif"};
    // A refused folder must leave the dialog usable: what is typed next has to replace "nowhere/",
    // or the path couldn't be /Studies/dusk.tif. Five Tabs and a Space then press the button, so
    // "Studies" counts without a Return of its own.
    for (const std::string missing : {"", "nowhere/dusk\r\x1B", "nowhere/\r\x1B"}) { // Escape takes the message away
        type(2, missing + "Studies\t\t\t\t\t ");                                     // and on to the button
        NavDisposeReply(&reply);
        EXPECT_EQ(NavPutFile(&location, &reply, &options, nullptr, 'TIFF', 'KVPC', nullptr), noErr);
        EXPECT_EQ(reply.path, folder + "/Studies/dusk.tif");
    }

    // In place of the name, whose extension stays behind it; a folder's own looks like one.
    std::filesystem::create_directory(folder + "/Studies/2.tif");
    // The path is typed over the name while .tif stays behind it, so "/Studies/2" reads as the
    // folder /Studies/2.tif. The first Return goes into the folder and the second saves dusk.tif
    // there.
    for (const std::string place : {"/Studies/", "/Studies/2"}) {
        type(0, folder + place + "\r\r");
        NavDisposeReply(&reply);
        EXPECT_EQ(NavPutFile(&location, &reply, &options, nullptr, 'TIFF', 'KVPC', nullptr), noErr);
        EXPECT_EQ(reply.path, folder + (place.ends_with('/') ? place : "/Studies/2.tif/") + "dusk.tif");
    }
}

TEST_F(NavigationTest, AsksBeforeItReplaces) {
    // SetUp made this file, so saving brings up a question, which Return answers by keeping it.
    // Typing then replaces just the part before the extension: "qa" gives qa.tif, a new file, so
    // replacing stays false.
    options.savedFileName = "harbour.tif";
    // The first Return keeps the old file, then another name is typed before the extension.
    PlayInTurn({Key("\r"), Key("\r"), Key("q"), Key("a"), Key("\r")});
    ASSERT_EQ(NavPutFile(&location, &reply, &options, nullptr, 'TIFF', 'KVPC', nullptr), noErr);
    EXPECT_EQ(UTF8FromUTF16(reply.saveFileName), "qa.tif");
    EXPECT_EQ(reply.path, folder + "/qa.tif");
    EXPECT_FALSE(reply.replacing);
}

TEST_F(NavigationTest, TypedExtensionStandsThereOnce) {
    options.savedFileName = "a.tif";
    // Simply joined to the .tif that stays behind the name, these letters would give b.tif.tif.
    PlayInTurn({Key("b"), Key("."), Key("t"), Key("i"), Key("f"), Key("\r")});
    ASSERT_EQ(NavPutFile(&location, &reply, &options, nullptr, 'TIFF', 'KVPC', nullptr), noErr);
    EXPECT_EQ(reply.path, folder + "/b.tif");
}

TEST_F(NavigationTest, MakesAFolder) {
    options.savedFileName = "a.tif";
    HostInput make = Key("n");
    // Option with N asks for a new folder. The first Return after "sea" makes it and moves into
    // it, the second saves there.
    make.modifiers = optionKey;
    PlayInTurn({make, Key("s"), Key("e"), Key("a"), Key("\r"), Key("\r")});
    ASSERT_EQ(NavPutFile(&location, &reply, &options, nullptr, 'TIFF', 'KVPC', nullptr), noErr);
    EXPECT_EQ(reply.path, folder + "/sea/a.tif");
}

TEST_F(NavigationTest, CarriesTheProgramsOwnItems) {
    struct Program {
        std::vector<NavEventCallbackMessage> messages;
        int16_t first = 0;
        DialogItemIndex hit = 0;
        int popup = 0;
    } program;
    for (const char* name : {"All", "TIFF"}) {
        NavMenuItemSpec entry;
        // The size before the entry is added serves as its number: 0 for All, 1 for TIFF.
        entry.menuType = static_cast<OSType>(options.popupExtension.size());
        PascalFromUTF8(entry.menuItemName, name);
        options.popupExtension.push_back(entry);
    }
    const auto procedure = [](NavEventCallbackMessage message, NavCBRec* parameters, void* data) {
        auto& state = *static_cast<Program*>(data);
        if (state.messages.empty() || state.messages.back() != message) state.messages.push_back(message);
        // Room for the program's items is claimed here, before they are added at kNavCBStart.
        if (message == kNavCBCustomize) parameters->customRect.bottom = 40;
        if (message == kNavCBPopupMenuSelect) {
            state.popup =
                static_cast<int>(static_cast<NavMenuItemSpec*>(parameters->eventData.eventDataParms.param)->menuType);
        }
        if (message == kNavCBStart) {
            const OwnedHandle items(MakeItemList({{kButtonDialogItem, {0, 0, 24, 100}, "Browse"}}));
            EXPECT_EQ(NavCustomControl(parameters->context, kNavCtlAddControlList, items.get()), noErr);
            EXPECT_EQ(NavCustomControl(parameters->context, kNavCtlGetFirstControlID, &state.first), noErr);
            Rect area;
            // The program's items are numbered after those already in the dialog, so its item 1 is
            // first + 1. Its top of 0 counts from the custom area, hence the match with
            // customRect.top.
            GetDialogItem(GetDialogFromWindow(parameters->window), static_cast<DialogItemIndex>(state.first + 1),
                          nullptr, nullptr, &area);
            EXPECT_EQ(area.top, parameters->customRect.top);
            EXPECT_EQ(NavCustomControl(parameters->context, kNavCtlSelectCustomType, &state), paramErr);
        }
        if (message == kNavCBEvent && parameters->eventData.eventDataParms.event->what == mouseDown) {
            // Back to the program's own numbering: with first at 12, a hit on 13 is item 1,
            // Browse.
            state.hit = static_cast<DialogItemIndex>(parameters->eventData.itemHit - state.first);
            NavCustomControl(parameters->context, kNavCtlCancel, nullptr);
        }
    };
    HostInput browse = Key("b");
    browse.modifiers = optionKey;
    PlayInTurn({browse});
    EXPECT_EQ(NavGetFile(&location, &reply, &options, procedure, nullptr, nullptr, nullptr, &program), userCanceledErr);
    EXPECT_EQ(program.hit, 1);
    EXPECT_EQ(program.messages.front(), kNavCBCustomize);
    EXPECT_EQ(program.messages.back(), kNavCBTerminate);
}
