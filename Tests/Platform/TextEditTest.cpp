/*
 * Drives an active edit field in a real window through keys and pointer clicks and checks text and
 * selection after them. Keys go straight to the field by TEKey or TEKeyEvent, while clicks are
 * also played on the desktop, whose state TEClick can then see. The field belongs to the fixture:
 * a test that wants another shape disposes it and puts a new one in its place, and TearDown
 * disposes the last before the desktop goes.
 */
#include "Platform/Text/TextEdit.h"

#include "Platform/Basics/Text.h"
#include "Platform/Exchange/Scrap.h"
#include "Tests/Platform/MemoryDesktop.h"

class TextEditTest : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        SetPortWindowPort(MakeWindow({100, 100, 300, 400}));
        field = Make({10, 10, 30, 210});
    }
    void TearDown() override {
        TEDispose(field);
        MemoryDesktop::TearDown();
    }
    static TEHandle Make(const Rect& place) {
        TEHandle made = TENew(&place, &place);
        TEActivate(made);
        return made;
    }
    // The text has no closing zero, so its length comes from teLength.
    std::string Text() const { return {*TEGetText(field), static_cast<size_t>((*field)->teLength)}; }
    void Type(std::string_view text) {
        for (const char letter : text)
            TEKey(static_cast<uint8_t>(letter), field);
    }
    bool Press(char character, EventModifiers modifiers = 0) {
        EventRecord event{.what = keyDown, .message = static_cast<uint8_t>(character), .modifiers = modifiers};
        return TEKeyEvent(event, field);
    }
    // The window's content starts at 100, 100 on the screen, hence the offsets. The release is
    // played before TEClick, which follows the pointer until the button is up and would otherwise
    // wait.
    void Click(Point local) {
        Play(Kind::pointerDown, 100 + local.h, 100 + local.v);
        Settle();
        Play(Kind::pointerUp, 100 + local.h, 100 + local.v);
        TEClick(local, false, field);
    }
    std::pair<int, int> Selection() const { return {(*field)->selStart, (*field)->selEnd}; }
    TEHandle field = nullptr;
};

TEST_F(TextEditTest, SelectsByKeysAndReplacesWhatIsSelected) {
    Type("oil on rough linen");
    // The word runs back from the end at 18 to the l at 13.
    Press(28, cmdKey | shiftKey); // a word
    EXPECT_EQ(Selection(), std::pair(13, 18));
    Press('p');
    EXPECT_EQ(Text(), "oil on rough p");
    Press(1);
    // Forward delete takes the "o"; with the command key it takes the rest of the word, "il", and
    // leaves the space.
    Press(127);
    Press(127, cmdKey);
    EXPECT_EQ(Text(), " on rough p");
    Press('a', cmdKey);
    EXPECT_EQ(Selection(), std::pair(0, 11));
    Press(29);
    EXPECT_EQ(Selection(), std::pair(11, 11));
    // False means that the field did not use the key.
    EXPECT_FALSE(Press(13)); // for the dialog
    EXPECT_FALSE(Press(9));
}

TEST_F(TextEditTest, SharesTheClipboardWithOtherPrograms) {
    Type("umber");
    TESetSelect(0, 3, field);
    Press('x', cmdKey);
    EXPECT_EQ(Text(), "er");
    Press(4);
    Press('v', cmdKey);
    EXPECT_EQ(Text(), "erumb");
    const std::string foreign = "caf\xC3\xA9\nnoir\n";
    Desktop().SetForeignClipboard("text/plain", {foreign.begin(), foreign.end()});
    Settle();
    // Everything is selected first, so the paste replaces "erumb". The line break inside becomes a
    // space and the one at the end is dropped.
    Press('a', cmdKey);
    Press('v', cmdKey);
    EXPECT_EQ(UTF8FromMacRoman(Text()), "caf\xC3\xA9 noir"); // one line
}

TEST_F(TextEditTest, TakesTypingBackWordByWord) {
    Type("wet paint");
    // The deletion is a step of its own: the first undo brings back the "t", the second takes
    // "paint", the third "wet ".
    Press(8);
    Press('z', cmdKey);
    EXPECT_EQ(Text(), "wet paint");
    Press('z', cmdKey);
    EXPECT_EQ(Text(), "wet ");
    Press('z', cmdKey);
    EXPECT_EQ(Text(), "");
    EXPECT_FALSE(TEUndo(field));
    Press('z', cmdKey | shiftKey);
    Press('y', cmdKey);
    EXPECT_EQ(Text(), "wet paint");
    // New typing ends what could be redone.
    Type("s");
    EXPECT_FALSE(TERedo(field));
}

TEST_F(TextEditTest, WrapsLinesAndFindsPlacesByPointer) {
    TEDispose(field);
    field = Make({10, 10, 110, 90});
    Type("one two three four five six seven\rend");
    EXPECT_GT((*field)->nLines, 3);
    // Two pixels below the top of the last line, wherever the wrapping has put it.
    const int16_t last =
        static_cast<int16_t>((*field)->destRect.top + ((*field)->nLines - 1) * (*field)->lineHeight + 2);
    Click({last, 11});
    // The return is character 33, so "end" starts at 34. Up and then to the line's end stops at
    // 33, before the return.
    EXPECT_EQ(Selection(), std::pair(34, 34));
    Press(30);
    Press(4);
    EXPECT_EQ(Selection(), std::pair(33, 33));
    Click({last, 11}); // the second click takes the word
    EXPECT_EQ(Selection(), std::pair(34, 37));
}

TEST_F(TextEditTest, TakesANumberWithItsPointAsOneWord) {
    Type("27.093 cm, 5");
    Press(1);
    Press(29, cmdKey | shiftKey);
    EXPECT_EQ(Selection(), std::pair(0, 6));
    Press(4);
    Press(28, cmdKey);
    // From 11, before the "5", one word back is 7: "cm" with its comma and space.
    Press(28, cmdKey | shiftKey);
    EXPECT_EQ(Selection(), std::pair(7, 11)) << "the comma after a word ends it";
    Press(1);
    Click({14, 12});
    Click({14, 12});
    EXPECT_EQ(Selection(), std::pair(0, 6));
    // Replaces the selected "27.093", so the code starts at 0 and the caret stands at 7.
    Type("#8A6A4C");
    Press(28, cmdKey | shiftKey);
    EXPECT_EQ(Selection(), std::pair(0, 7)) << "a colour's code with its sign";
}

TEST_F(TextEditTest, ADoubleClickBehindAWordTakesIt) {
    Type("up -25%");
    // Far to the right of the text, yet the last word is meant, from its minus at 3 to behind the
    // percent sign at 7.
    Click({14, 200});
    Click({14, 200});
    EXPECT_EQ(Selection(), std::pair(3, 7)) << "all of a number";
}

TEST_F(TextEditTest, FollowsFieldsThatTheProgramSetsItself) {
    Type("abcdef");
    (*field)->selStart = 1;
    (*field)->selEnd = 4;
    Type("-");
    EXPECT_EQ(Text(), "a-ef");
    // An end beyond the text is cut to its length, 4.
    TESetSelect(0, 32767, field);
    EXPECT_EQ(Selection(), std::pair(0, 4));
}
