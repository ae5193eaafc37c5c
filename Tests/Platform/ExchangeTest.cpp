// What goes between the program and the rest of the desktop: clipboard, requests, drags, keys.
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/AppleEvents.h"
#include "Platform/Exchange/Drag.h"
#include "Platform/Exchange/Scrap.h"
#include "Platform/Host/Doorbell.h"
#include "Platform/Host/KeyTable.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Platform/MemoryDesktop.h"

#include <Qt>
#include <future>
#include <poll.h>

namespace {

// The fixture adds only a byte helper. The clipboard and the event queue belong to the one host
// that MemoryDesktop keeps for the whole process, so a test here that needs an empty scrap clears
// it itself.
class ExchangeTest : public MemoryDesktop {
protected:
    static std::vector<uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }
};

TEST_F(ExchangeTest, TextCrossesTheClipboardInBothForms) {
    ScrapRef before = nullptr, scrap = nullptr;
    GetCurrentScrap(&before);
    ASSERT_EQ(ClearCurrentScrap(), noErr);
    GetCurrentScrap(&scrap);
    EXPECT_NE(scrap, before);
    // The count of 5 is in Mac Roman bytes: b, 0x8A, r, e and the carriage return. The hex escape
    // ends before r, which is no hex digit. Outside, the same text is UTF-8 with a line feed,
    // where ä takes two bytes and the whole takes six.
    PutScrapFlavor(scrap, kScrapFlavorTypeText, 0, 5, "b\x8Are\r"); // b ä r e in Mac Roman
    EXPECT_EQ(Desktop().ClipboardData("text/plain"), Bytes("bäre\n"));

    Desktop().SetForeignClipboard("text/plain", Bytes("é\r\nx\ny"));
    Settle();
    ScrapRef foreign = nullptr;
    GetCurrentScrap(&foreign);
    EXPECT_NE(foreign, scrap);
    int32_t size = 0;
    // The size is asked for first because the string that receives the data is allotted from it.
    ASSERT_EQ(GetScrapFlavorSize(foreign, kScrapFlavorTypeText, &size), noErr);
    std::string text(size, 0);
    GetScrapFlavorData(foreign, kScrapFlavorTypeText, &size, text.data());
    // The line end of two characters becomes a single carriage return and the lone line feed
    // becomes one too, so é, CR LF, x, LF, y arrive as five bytes.
    EXPECT_EQ(text, "\x8E\rx\ry");
    EXPECT_EQ(GetScrapFlavorSize(foreign, kScrapFlavorTypePicture, &size), noTypeErr);
    EXPECT_NE(PutScrapFlavor(scrap, kScrapFlavorTypeText, 0, 1, "a"), noErr) << "it is no longer the program's own";
}

TEST_F(ExchangeTest, PicturesCrossTheClipboardAsImageFiles) {
    // Each value is 0xAARRGGBB and fully opaque. All six differ, and the first has a different
    // number in each colour, so swapped channels, rows or columns would show in the comparison.
    const std::vector<uint32_t> pixels{0xFF102030, 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF, 0xFF000000};
    ImagePixels image;
    image.width = 3;
    image.height = 2;
    image.pixels = pixels;
    Desktop().SetForeignClipboard("image/png", EncodePNG(image));
    Settle();
    ScrapRef scrap = nullptr;
    GetCurrentScrap(&scrap);
    const auto given = GetScrapPicture(scrap);
    ASSERT_TRUE(given);
    EXPECT_EQ(given->pixels, pixels);

    ClearCurrentScrap();
    GetCurrentScrap(&scrap);
    const OwnedHandle picture(reinterpret_cast<Handle>(PictureFromPixels(pixels.data(), 3, 2, 3)));
    PutScrapFlavor(scrap, kScrapFlavorTypePicture, 0, GetHandleSize(picture.get()), *picture.get());
    // The first pass reads a scrap that holds just the drawing, the second one to which the pixels
    // were added without clearing it. Both have to give the same picture to the desktop and to the
    // program.
    for (const bool asPixels : {false, true}) {
        if (asPixels) PutScrapPicture(scrap, image);
        const auto outside = DecodeImage(Desktop().ClipboardData("image/png")), inside = GetScrapPicture(scrap);
        ASSERT_TRUE(outside && inside);
        EXPECT_EQ(outside->pixels, pixels);
        EXPECT_EQ(inside->pixels, pixels);
    }
}

TEST_F(ExchangeTest, PromisedDataIsMadeWhenSomebodyAsks) {
    // The keeper is a plain function pointer, so its lambda can't capture anything; the count has
    // to be static to be reached from it.
    static int asked = 0;
    ClearCurrentScrap();
    ScrapRef scrap = nullptr;
    GetCurrentScrap(&scrap);
    SetScrapPromiseKeeper(
        scrap,
        [](ScrapRef current, ScrapFlavorType flavor, void*) -> OSStatus {
            ++asked;
            // The promise is kept by putting the same flavor again, this time with its real size
            // and bytes.
            return PutScrapFlavor(current, flavor, 0, 4, "late");
        },
        nullptr);
    // An unknown size with null data makes this a promise. Nothing is asked until the desktop
    // reads the clipboard; the second read finds the bytes the first one left, so the keeper runs
    // once.
    PutScrapFlavor(scrap, kScrapFlavorTypeText, 0, kScrapFlavorSizeUnknown, nullptr);
    EXPECT_EQ(asked, 0);
    EXPECT_EQ(Desktop().ClipboardData("text/plain"), Bytes("late"));
    EXPECT_EQ(Desktop().ClipboardData("text/plain"), Bytes("late"));
    EXPECT_EQ(asked, 1);
}

TEST_F(ExchangeTest, FilesFromTheDesktopArriveAsARequestThroughTheQueue) {
    // Both are static for the handler below, which as a plain function can't capture locals.
    static std::vector<std::string> opened;
    static OSErr missed = 0;
    const char* const path = TEST_FOLDER "/ExchangeTest.cpp";
    AEInstallEventHandler(
        kCoreEventClass, kAEOpenDocuments,
        [](const AppleEvent* event, AppleEvent*, intptr_t) -> OSErr {
            AEDescList files;
            OSType keyword = 0;
            // The attribute names a parameter the handler hasn't read yet. Before the direct
            // object is fetched it is there; after the fetch the same question ends in
            // errAEDescNotFound, which tells the handler that it has missed nothing.
            EXPECT_EQ(AEGetAttributePtr(event, keyMissedKeywordAttr, typeKeyword, nullptr, &keyword, 4, nullptr),
                      noErr);
            EXPECT_EQ(AEGetParamDesc(event, keyDirectObject, typeAEList, &files), noErr);
            missed = AEGetAttributePtr(event, keyMissedKeywordAttr, typeKeyword, nullptr, &keyword, 4, nullptr);
            int32_t count = 0;
            AECountItems(&files, &count);
            // Lists of Apple events count from 1, so the last index is the count itself.
            for (int32_t i = 1; i <= count; ++i) {
                FSRef ref;
                EXPECT_EQ(AEGetNthPtr(&files, i, typeFSRef, nullptr, nullptr, &ref, sizeof ref, nullptr), noErr);
                opened.push_back(PathFromRef(ref));
            }
            return AEDisposeDesc(&files);
        },
        0, false);
    HostInput input;
    input.kind = Kind::filesOpened;
    input.files.push_back(path);
    Desktop().Play(input);
    for (const EventRecord& event : Settle()) {
        EXPECT_EQ(event.what, kHighLevelEvent);
        // The record is just a notice in the queue; this call finds the request that belongs to it
        // and runs the handler. That uses the request up, so the same record fails the second
        // time.
        EXPECT_EQ(AEProcessAppleEvent(&event), noErr);
        EXPECT_NE(AEProcessAppleEvent(&event), noErr) << "handled once";
    }
    // This also catches the case where no event came at all, since then the loop above checks
    // nothing.
    ASSERT_EQ(opened.size(), 1u);
    EXPECT_EQ(opened[0], path);
    EXPECT_EQ(missed, errAEDescNotFound);
}

TEST_F(ExchangeTest, ADragCarriesDataToTheWindowThatTakesIt) {
    static std::string log;
    log.clear();
    // A Rect is top, left, bottom, right: both windows span 100 to 200 downwards, and lie at 100
    // to 200 and 300 to 400 across. At height 150, x = 350 is in the second window and x = 700 in
    // neither.
    const WindowRef from = MakeWindow({100, 100, 200, 200}), to = MakeWindow({100, 300, 200, 400});
    Settle();
    for (const WindowRef window : {from, to})
        InstallTrackingHandler(
            [](DragTrackingMessage message, WindowRef, void*, DragRef) -> OSErr {
                // The log gets the number of each message: 1 and 2 for entering the handler and
                // the window, 4 and 5 for leaving the window and the handler. The message for
                // staying inside is left out, so its count doesn't matter.
                if (message != kDragTrackingInWindow) log += std::to_string(message);
                return noErr;
            },
            window, nullptr);
    InstallReceiveHandler(
        [](WindowRef, void*, DragRef drag) -> OSErr {
            DragItemRef item = 0;
            char text[8] = {};
            size_t size = sizeof text;
            uint32_t flags = 0;
            GetDragItemReferenceNumber(drag, 1, &item);
            // No flavor 'none' was added to the drag, so asking for its flags has to fail; if it
            // were found, the drop would be refused and the test would fail.
            if (GetFlavorFlags(drag, item, 'none', &flags) == noErr) return dragNotAcceptedErr;
            GetFlavorData(drag, item, 'brus', text, &size, 0);
            log += text;
            return noErr;
        },
        to, nullptr);
    for (const int16_t end : {350, 700}) {
        log.clear();
        Play(Kind::pointerDown, 150, 150);
        // The press must be out of the queue before the drag starts, because TrackDrag is given
        // its event record.
        const std::vector<EventRecord> press = Settle();
        // TrackDrag returns after the button is released, so these inputs can't be played
        // beforehand; the idle hook feeds them in while it waits. The first move stays inside the
        // window where the drag began.
        PlayInTurn({Pointer(Kind::pointerMove, 160, 150), Pointer(Kind::pointerMove, end, 150),
                    Pointer(Kind::pointerUp, end, 150)});
        DragRef drag = nullptr;
        NewDrag(&drag);
        AddDragItemFlavor(drag, 1, 'brus', "oil", 3, 0);
        EXPECT_EQ(TrackDrag(drag, &press.back(), nullptr), end == 350 ? noErr : dragNotAcceptedErr);
        // Ending at 350 gives 12 and 45 for the first window, then 12, the dropped "oil" and 45
        // for the second. Ending at 700 enters and leaves just the first window, and nobody
        // receives.
        EXPECT_EQ(log, end == 350 ? "124512oil45" : "1245");
        DisposeDrag(drag);
    }
}

TEST_F(ExchangeTest, ASecondStartHandsItsFilesToTheFirst) {
    const TemporaryFolder folder;
    // The default of this call replaces the permissions, so the folder is open to its owner alone,
    // as a runtime folder has to be.
    std::filesystem::permissions(folder.path, std::filesystem::perms::owner_all);
    setenv("XDG_RUNTIME_DIR", folder.path.c_str(), 1);
    EXPECT_FALSE(RingRunningProgram({"/a.rif"})) << "nobody runs";
    const auto ring = [](const Doorbell& first, std::vector<std::string> files) {
        // The ringing side waits for its answer, so it needs a thread of its own while this one
        // plays the first program. The poll returns when the visitor has come, or fails the test
        // after ten seconds.
        auto taken = std::async(std::launch::async, RingRunningProgram, std::move(files));
        pollfd visitor{first.Descriptor(), POLLIN, 0};
        EXPECT_EQ(poll(&visitor, 1, 10000), 1);
        return taken;
    };
    // Held by pointer so that the test can end the first program while a visitor is still waiting.
    auto first = std::make_unique<Doorbell>();
    setenv("XDG_ACTIVATION_TOKEN", "leave to come forward", 1);
    auto taken = ring(*first, {"/a.rif", "b c.jpg"});
    // A relative name means something just in the folder where the second program was started, so
    // it arrives as an absolute path; a space in it does no harm.
    EXPECT_EQ(first->Answer(), (std::vector<std::string>{"/a.rif", std::filesystem::absolute("b c.jpg")}));
    // The activation token comes out of the visitor's environment and travels with the files.
    // Without the variable, as in the next ring, it is empty.
    EXPECT_EQ(first->Leave(), "leave to come forward");
    EXPECT_TRUE(taken.get());
    unsetenv("XDG_ACTIVATION_TOKEN");
    taken = ring(*first, {});
    // A start without files still counts as answered: the list is empty, yet the ringing side gets
    // true.
    EXPECT_EQ(first->Answer(), std::vector<std::string>{});
    EXPECT_EQ(first->Leave(), "");
    EXPECT_TRUE(taken.get());
    taken = ring(*first, {"/a.rif"});
    // The visitor has come but Answer was never called. Ending the doorbell now has to release the
    // waiting thread with false, or get would hang.
    first.reset();
    EXPECT_FALSE(taken.get()) << "it ended before it could open anything";
    EXPECT_FALSE(RingRunningProgram({})) << "it has ended";
    unsetenv("XDG_RUNTIME_DIR");
}

TEST_F(ExchangeTest, KeysBecomeClassicOnes) {
    struct Case {
        DesktopKey key;
        uint8_t code;
        const char* text;
    };
    const KeyTable table;
    // With Ctrl held the desktop sends a control character, so 0x13 has to become s again, or S
    // with Shift. Latin letters take their code from the symbol: scan code 30 printing Q gives
    // 0x0C. A Cyrillic symbol names no Latin letter, so there scan code 44 decides and gives 0x06.
    const Case cases[] = {
        {{57, Qt::Key_Space, " ", 0}, 49, " "},
        {{31, Qt::Key_S, "\x13", desktopCtrl}, 1, "s"},
        {{31, Qt::Key_S, "\x13", desktopCtrl | desktopShift}, 1, "S"},
        {{30, Qt::Key_Q, "q", 0}, 0x0C, "q"}, // a French keyboard: its letters are where it prints them
        {{16, Qt::Key_A, "\x01", desktopCtrl}, 0, "a"},
        {{2, Qt::Key_Ampersand, "&", 0}, 0x12, "&"},       // and its digits count by their place
        {{21, Qt::Key_Z, "\x1A", desktopCtrl}, 0x06, "z"}, // a German one
        {{44, 0x042F, "\x1A", desktopCtrl}, 0x06, "z"},    // a Russian one
        {{44, 0x042F, "\u044F", 0}, 0x06, "\u044F"},
        {{1, Qt::Key_Escape, "\x1B", 0}, 0x35, "\x1B"},
        {{28, Qt::Key_Return, "\r", 0}, 0x24, "\r"},
        {{96, Qt::Key_Enter, "\r", 0}, 0x4C, "\x03"},
        {{72, Qt::Key_Up, "", 0}, 0x7E, "\x1E"}, // the number pad without Num Lock
        {{72, Qt::Key_8, "8", 0}, 0x5B, "8"},
        {{111, Qt::Key_Delete, "\x7F", 0}, 0x75, "\x7F"},
        {{60, Qt::Key_F2, "", 0}, 120, "\x10"},
        {{29, Qt::Key_Control, "", 0}, 0x37, ""},
        {{56, Qt::Key_Alt, "", 0}, 58, ""},
    };
    for (const Case& expected : cases) {
        const ClassicKey key = table.Translate(expected.key);
        EXPECT_EQ(key.code, expected.code) << expected.key.symbol;
        EXPECT_EQ(key.text, expected.text) << expected.key.symbol;
    }
    EXPECT_EQ(table.Modifiers(desktopCtrl | desktopAlt), cmdKey | optionKey);

    // Where a sign needs Shift, its shortcut doesn't; letters, digits and other signs keep theirs.
    const auto spendsShift = [&](uint32_t scanCode, uint32_t symbol, uint8_t code) {
        const ClassicKey key = table.Translate({scanCode, symbol, "", desktopCtrl | desktopShift});
        EXPECT_EQ(key.code, code) << symbol;
        return key.spendsShift;
    };
    // Scan code 8 is the 7 key, where Shift is needed to get the slash. Shift is therefore used
    // up, and the code is that of the slash key, not of the 7.
    EXPECT_TRUE(spendsShift(8, Qt::Key_Slash, 0x2C)); // German; a French one has it on scan code 52
    EXPECT_FALSE(spendsShift(44, Qt::Key_Z, 0x06));
    EXPECT_FALSE(spendsShift(11, Qt::Key_0, 0x1D));          // French
    EXPECT_FALSE(spendsShift(27, Qt::Key_BraceRight, 0x1E)); // US
    EXPECT_FALSE(spendsShift(13, Qt::Key_Plus, 0x18));
    // Plus gets 0x18 here as well, though it sits on the key of the 1, and it leaves Shift to the
    // shortcut.
    EXPECT_FALSE(spendsShift(2, Qt::Key_Plus, 0x18)); // Swiss

    KeyTable own;
    // Blanks round the names and the equals sign don't matter. The last three lines mean nothing
    // to the reader and change nothing: Alt stays the option key, as the checks below show.
    own.Read("# mine\nctrl = control\n super=command\nkey 58 = 53\nalt = nothing\nnonsense\nkey x = 3\n");
    EXPECT_EQ(own.Modifiers(desktopCtrl), controlKey);
    EXPECT_EQ(own.Modifiers(desktopSuper | desktopAlt), cmdKey | optionKey);
    // Key 58 was mapped to 53, which is 0x35, the Escape key. The text follows the new code and
    // not the Caps Lock symbol.
    EXPECT_EQ(own.Translate({58, Qt::Key_CapsLock, "", 0}).text, "\x1B");
    EXPECT_EQ(own.Roles(), (KeyRoles{desktopSuper, desktopAlt}));
}

TEST_F(ExchangeTest, WhereTheDesktopKeepsAltSuperTakesColours) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a program of its own: the keys are read only once
    const TemporaryFolder folder;
    setenv("XDG_CONFIG_HOME", folder.path.c_str(), 1);
    // Ubuntu stands in two of these lists with different answers, so the desktop's own name after
    // the colon decides.
    for (const auto& [desktop, key] :
         {std::pair("ubuntu:GNOME", desktopAlt), {"X-Cinnamon", desktopSuper}, {"Ubuntu:MATE", desktopSuper}}) {
        setenv("XDG_CURRENT_DESKTOP", desktop, 1);
        // The child can't hand a value back, so it puts the comparison into its exit status: 0 for
        // the expected option key, 1 for another.
        EXPECT_EXIT(exit(UserKeys().Roles().option == key ? 0 : 1), testing::ExitedWithCode(0), "") << desktop;
    }
    unsetenv("XDG_CURRENT_DESKTOP");
}

TEST_F(ExchangeTest, TextsNameTheKeysInForce) {
    const TemporaryFolder folder;
    setenv("XDG_CONFIG_HOME", folder.path.c_str(), 1);
    ASSERT_TRUE(SetUserKeys({.command = desktopSuper, .option = desktopCtrl}));
    // Ctrl is both a name to replace and a new name. Replacing Alt first and Ctrl afterwards over
    // the whole text would give Super+Super+S.
    EXPECT_EQ(NameUserKeys("Ctrl+Alt+S: Altar"), "Super+Ctrl+S: Altar");
    ASSERT_TRUE(SetUserKeys({}));
    EXPECT_EQ(NameUserKeys("Ctrl+Alt+S"), "Ctrl+Alt+S");
}

} // namespace
