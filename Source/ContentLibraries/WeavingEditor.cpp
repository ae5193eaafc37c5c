/*
 * Lets the user edit and save the current weave, and carries weaves through scripts in two forms:
 * the draft, which is the four texts and the tie-up, and the threads, a whole packed weave. The
 * dialog works on copies; what it accepts goes through `weaving_draft_update`, as does a draft
 * that a script plays, and there the global weave is changed, woven and recorded, in that order.
 * `kTexts` sets one order for dialog fields, script lines and stored bytes alike.
 */
#include "Source/ContentLibraries/WeavingEditor.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/ContentLibraries/WeaveLanguage.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/ContentLibraries/WeavingSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Workspaces/WorkspaceElements.h"

namespace {

// The four texts, in the order of the dialog and of scripts.
struct DraftText {
    Threads weaving::*threads;
    std::string Threads::*text;
    const char* keyword;
    int16_t context; // the message that names it

    std::string& in(weaving& cloth) const { return cloth.*threads.*text; }
    std::string_view alphabet(const weaving& cloth) const {
        return text == &Threads::text ? kThreadAlphabet : cloth.color_alphabet;
    }
};
// The place in this table counts: `FieldOf` makes dialog items of it, the list its labels, and the
// draft in scripts is written and read in this order. Another order here would misread scripts
// already recorded.
constexpr DraftText kTexts[] = {
    {&weaving::warp, &Threads::text, "warp_pattern", 448},
    {&weaving::weft, &Threads::text, "weft_pattern", 450},
    {&weaving::warp, &Threads::color_text, "warp_color_pattern", 449},
    {&weaving::weft, &Threads::color_text, "weft_color_pattern", 451},
};

// --- The draft in scripts

constexpr int16_t kShownLoom = 8; // so many shafts and treadles stand in text and in the script list

void rec_weaving_draft(weaving& cloth, session_channel* channel = nullptr) {
    std::vector<std::string> texts;
    // The length has to be complete before the header goes out, so the padded texts are kept until
    // then.
    token_header header{token_weaving_draft, 0, kTokenHeaderSize + sizeof(TieUp)};
    for (const DraftText& text : kTexts) {
        std::string& stored = texts.emplace_back(text.in(cloth));
        // Rounds up to an even length with at least one zero at the end: four or five characters
        // become six, none becomes two.
        stored.resize((stored.size() + 2) & ~size_t{1});
        header.length += static_cast<int32_t>(sizeof(int16_t) + stored.size());
    }
    put_item(channel, &header, kTokenHeaderSize, kItemHeader);
    for (const std::string& text : texts) {
        const auto length = static_cast<int16_t>(text.size());
        put_item(channel, &length, sizeof length, kItemShorts);
        put_item(channel, text.data(), length, kItemBytes);
    }
    put_item(channel, cloth.tieup.data(), sizeof(TieUp), kItemBytes);
}

bool parse_draft(char** cursor, weaving& draft) {
    char* at = *cursor;
    for (const DraftText& text : kTexts) {
        Str255 written;
        if (!assure_eol(&at) || !continuation_line(&at, text.keyword) || !input_qstring(&at, written)) return false;
        text.in(draft) = TextOf(written);
    }
    // Eight lines are needed, but each names its own treadle, so they may come in any order; the
    // later of two for one treadle wins.
    for (int i = 0; i < kShownLoom; ++i) {
        int16_t treadle = 0, lifts = 0;
        if (!assure_eol(&at) || !continuation_line(&at, "tieup") ||
            !kw_short(&at, nullptr, &treadle, 0, kShownLoom - 1))
            return false;
        skwhit(&at);
        at += *at == ':';
        for (uint8_t& shaft : std::span(draft.tieup[static_cast<size_t>(treadle)]).first(kShownLoom)) {
            if (!kw_short(&at, nullptr, &lifts, 0, 1)) return false;
            shaft = static_cast<uint8_t>(lifts);
        }
    }
    return assure_eol(&at) && continuation_line(&at, "end_weaving_draft") && assure_eol(&at);
}

// Reads what `rec_weaving_draft` put. When a list is wanted, it also adds a row per text and 64
// check boxes, each tied to the offset of its bytes in the session.
bool read_draft(session_channel* channel, weaving& draft, bool listing) {
    constexpr int16_t kFirstLabel = 137, kTieUpLabel = 141;
    for (int16_t label = kFirstLabel; const DraftText& text : kTexts) {
        const int32_t offset = get_session_offset(channel);
        int16_t length = 0;
        if (session_get_bytes(channel, &length, sizeof length, kItemShorts) != kSessionRead || length < 0) return false;
        std::string stored(static_cast<size_t>(length), '\0');
        if (session_get_bytes(channel, stored.data(), length, kItemBytes) != kSessionRead) return false;
        // Without a zero `find` gives the largest size_t, and the minimum then keeps 1023
        // characters, as many as a library record holds.
        text.in(draft) = stored.substr(0, std::min(stored.find('\0'), kWeaveTextSize - 1));
        if (listing) add_sl_word_string(label++, offset, length + static_cast<int32_t>(sizeof length));
    }
    const int32_t offset = get_session_offset(channel);
    // Treadles lie 32 bytes apart although only eight entries of each are shown: box 9, for
    // treadle 1 and shaft 1, stands at offset + 33.
    for (int i = 0; listing && i < kShownLoom * kShownLoom; ++i)
        add_sl_char_check_box(kTieUpLabel,
                              offset + i / kShownLoom * static_cast<int32_t>(kLargestLoom) + i % kShownLoom);
    return session_get_bytes(channel, draft.tieup.data(), sizeof(TieUp), kItemBytes) == kSessionRead;
}

void print_draft(weaving& draft) {
    const auto line = [](const std::string& text) { script_output((text + '\n').c_str()); };
    line("weaving_draft");
    // No more than 255 characters, since `parse_draft` reads each text into a Str255.
    for (const DraftText& text : kTexts)
        line(std::string(text.keyword) + ' ' + quoted(text.in(draft).substr(0, UINT8_MAX)));
    for (size_t treadle = 0; treadle < kShownLoom; ++treadle) {
        std::string row = "  tieup " + std::to_string(treadle) + ':';
        for (const uint8_t lifts : std::span(draft.tieup[treadle]).first(kShownLoom))
            row += ' ' + std::to_string(lifts);
        line(row);
    }
    line("end_weaving_draft");
}

// Takes over the texts and the tie-up only; colour table, thread sizes and loom stay as they are.
// There has to be a global weave.
void weaving_draft_update(weaving draft) {
    weaving& cloth = *global_weaving;
    for (const DraftText& text : kTexts)
        text.in(cloth) = text.in(draft);
    cloth.tieup = draft.tieup;
    // Comes before the recording because it may replace a text that says nothing, and the script
    // then gets the one that was woven.
    weave(cloth);
    weaving_was_changed();
    rec_weaving_draft(cloth);
}

// --- The dialog

class DraftDialog : public CDialogHandler {
public:
    explicit DraftDialog(const weaving& cloth) : CDialogHandler(4, nullptr), draft(cloth) {
        if (!Dialog()) return;
        for (const DraftText& text : kTexts)
            SetText(FieldOf(text), PStr(text.in(draft)));
        TakeTexts();
        SelectDialogItemText(Dialog(), kWarp, 0, INT16_MAX);
        for (const int16_t drawn : {kTieUp, kColours, kCloth})
            AddHandler(drawn);
    }

    weaving draft;

private:
    // Behind each field stands the length of its sequence.
    enum Item : int16_t {
        kWarp = 3,
        kWeft = 5,
        kWarpColors = 7,
        kWeftColors = 9,
        kCopyThreads = 11,
        kCopyColors,
        kTieUp,
        kColours = 18,
        kCloth
    };
    static constexpr int kLabelWidth = 14, kLabelHeight = 16;

    // Counts from the text's address, so it needs the element of `kTexts` itself and not a copy;
    // the loops therefore take references. The third gives 3 + 2 * 2 = 7, `kWarpColors`.
    static int16_t FieldOf(const DraftText& text) { return static_cast<int16_t>(kWarp + 2 * (&text - kTexts)); }
    // Shows the lengths, and has the cloth follow what can be woven. True when that is another one.
    bool TakeTexts() {
        bool changed = std::exchange(shown.tieup, draft.tieup) != draft.tieup;
        for (const DraftText& text : kTexts) {
            const std::string typed = TextIn(FieldOf(text));
            // A text that cannot be read gets a "!" for its length and leaves `shown` with the
            // last good one, so the cloth stays as it was while the user types.
            const auto symbols = getpat(typed, text.alphabet(draft)).symbols;
            SetText(static_cast<int16_t>(FieldOf(text) + 1), PStr(symbols ? std::to_string(symbols->size()) : "!"));
            // With || in place of |= the first change would keep later texts from being taken
            // over.
            if (symbols) changed |= std::exchange(text.in(shown), typed) != typed;
        }
        return changed;
    }

    void DrawCloth(const Rect& area) {
        const OwnedHandle pic(make_new_pic(RectHeightOf(area), RectWidthOf(area)));
        if (!pic) return;
        // `TakeTexts` changes only texts and tie-up, so the sequences are made here, just before
        // they are drawn.
        weave(shown);
        const PicView view(pic.get());
        for (int row = 0; row < view.height; ++row)
            renderweaving(shown, row, 0, view.width, view.row(row));
        draw_pic(pic.get(), area);
    }

    // The letters that the colour texts are made of.
    void DrawColours(Rect area) const {
        constexpr int kStep = 30, kSwatch = 12;
        Look::fill(area, Look::colours().panel);
        // Starts at 1 because the alphabet's first sign stands for no symbol; letter i has colour
        // i - 1, so K in .KWROYLGCBPM has entry 0.
        for (size_t i = 1; i < draft.color_alphabet.size() && area.left + kStep <= area.right; ++i) {
            const Rect swatch = make_rect(area.top + 2, area.left, area.top + 2 + kSwatch, area.left + kSwatch);
            Look::fill(swatch, draft.color_table[i - 1]);
            Look::text(make_rect(area.top, swatch.right + 3, area.bottom, area.left + kStep),
                       draft.color_alphabet.substr(i, 1), Look::panelFont(), Look::colours().text, Look::Align::left);
            area.left = static_cast<int16_t>(area.left + kStep);
        }
    }

    // Column and row -1 hold the labels.
    Rect Square(int treadle, int shaft) const {
        // Treadles go across and shafts down. In an area 110 wide an eight by eight loom has sides
        // of (110 - 14) / 8 = 12, and treadle 2 covers 38 to 50 from the left edge. Index -1 gives
        // the label strip.
        const Rect area = ItemArea(Dialog(), kTieUp);
        const int side = (RectWidthOf(area) - kLabelWidth) / std::max(draft.treadles, draft.shafts);
        const auto edge = [&](int start, int label, int i) {
            return static_cast<int16_t>(start + (i < 0 ? 0 : label + i * side));
        };
        return {edge(area.top, kLabelHeight, shaft), edge(area.left, kLabelWidth, treadle),
                edge(area.top, kLabelHeight, shaft + 1), edge(area.left, kLabelWidth, treadle + 1)};
    }
    // Points into `draft`, so writing through it edits the tie-up. Labels and the space around
    // give null.
    uint8_t* EntryAt(Point where) {
        for (int treadle = 0; treadle < draft.treadles; ++treadle)
            for (int shaft = 0; shaft < draft.shafts; ++shaft)
                if (const Rect square = Square(treadle, shaft); PtInRect(where, &square))
                    return &draft.tieup[static_cast<size_t>(treadle)][static_cast<size_t>(shaft)];
        return nullptr;
    }

    void HandleItem(int16_t item) override {
        const PortGuard port(GetDialogPort(Dialog()));
        if (item == kCloth) return DrawCloth(ItemArea(Dialog(), kCloth));
        if (item == kColours) return DrawColours(ItemArea(Dialog(), kColours));
        const Look::Palette& colours = Look::colours();
        Look::fill(ItemArea(Dialog(), kTieUp), colours.panel);
        // Skips the sign for no symbol: 0 is labelled 1, 9 is labelled 0 and 10 is labelled A.
        const auto label = [&](const Rect& box, int i) {
            Look::text(box, kThreadAlphabet.substr(static_cast<size_t>(i) + 1, 1), Look::panelFont(), colours.quiet,
                       Look::Align::centre);
        };
        for (int shaft = 0; shaft < draft.shafts; ++shaft)
            label(Square(-1, shaft), shaft);
        for (int treadle = 0; treadle < draft.treadles; ++treadle) {
            label(Square(treadle, -1), treadle);
            for (int shaft = 0; shaft < draft.shafts; ++shaft) {
                Rect square = Square(treadle, shaft);
                --square.right, --square.bottom;
                const bool lifts = draft.tieup[static_cast<size_t>(treadle)][static_cast<size_t>(shaft)] == 1;
                Look::fill(square, lifts ? colours.text : colours.field);
            }
        }
    }

    // Every square that the pointer passes becomes what the first one did.
    void DragInTieUp(Point start) {
        const uint8_t* first = EntryAt(start);
        if (!first) return;
        // Read before the first square is changed, for the whole drag uses it: a 1 turns into 0,
        // whatever else into 1.
        const uint8_t value = *first != 1;
        const auto set = [&](Point where) {
            if (uint8_t* entry = EntryAt(where); entry && std::exchange(*entry, value) != value) HandleItem(kTieUp);
        };
        set(start);
        follow_pointer(set);
    }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        if (item == kCopyThreads) SetText(kWeft, PStr(TextIn(kWarp)));
        if (item == kCopyColors) SetText(kWeftColors, PStr(TextIn(kWarpColors)));
        if (item == kTieUp) {
            const PortGuard port(GetDialogPort(Dialog()));
            DragInTieUp(LocalEvent(GetDialogWindow(Dialog()), event).where);
        }
        if (TakeTexts()) HandleItem(kCloth);
        return DialogChoice::None;
    }

    bool OnOk() override {
        for (const DraftText& text : kTexts) {
            text.in(draft) = TextIn(FieldOf(text));
            // A sequence merely cut for its length has symbols too and passes. Otherwise the field
            // in question is selected and the OK is refused.
            if (getpat_with_alerts(text.in(draft), text.alphabet(draft), text.context).symbols) continue;
            SelectDialogItemText(Dialog(), FieldOf(text), 0, INT16_MAX);
            return false;
        }
        return true;
    }

    // Has to stay declared behind `draft`, from which it is copied when the dialog is made.
    weaving shown = draft; // as the texts were when they last made sense
};

} // namespace

void edit_weaving() {
    init_weaves();
    if (!global_weaving) return;
    DraftDialog dialog(*global_weaving);
    if (dialog.DoModal()) return weaving_draft_update(dialog.draft);
    // What was clicked in the tie-up counts at once.
    if (dialog.draft.tieup == global_weaving->tieup) return;
    // The texts typed before a cancel are dropped: with the new tie-up put in first, the global
    // weave itself serves as the draft.
    global_weaving->tieup = dialog.draft.tieup;
    weaving_draft_update(*global_weaving);
}

static constexpr token_field kSize[] = {{"size", kLongField, 0, 0, 100000, {0, list_row::kNone}}};
static constexpr body_token kThreads{token_weave_threads, kSize}; // with their colours

// Its name alone may mean another one where the script is played, or later.
void rec_weaving_threads() {
    if (!global_weaving) return;
    const std::vector<uint8_t> packed = pack_weaving(*global_weaving);
    const auto size = static_cast<int32_t>(packed.size());
    rec_body(kThreads, &size, packed);
}

void save_weaving_btn() {
    constexpr int16_t kNameDialog = 5, kReplace = 190, kNotStored = 246;
    constexpr LibraryKind kKind = LibraryKind::Weaves;
    if (!global_weaving) return;
    std::string name = global_weaving->name;
    {
        const std::string shown = item_name(LibraryKind::Weaves, name);
        NameDialog dialog(kNameDialog, shown);
        if (!dialog.DoModal()) return;
        // `shown` is the name as displayed, and the key may differ; that is kept when the user
        // leaves the name alone.
        if (dialog.name != shown) name = new_key(kKind, dialog.name);
    }
    if (!may_take_name(kKind, name, kReplace)) return;
    if (store_library_item(kKind, GetWeavingRsrcid(), name, pack_weaving(*global_weaving)))
        show_new_library_item(kKind, name);
    else
        stop_alert(kNotStored);
}

bool proc_weave_threads(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    std::vector<uint8_t> packed;
    if (!handle_bytes(kThreads, packed, mode, channel, header, cursor)) return false;
    // Only playing unpacks the bytes. A damaged record, or no current weave to replace, is passed
    // over without failing the script.
    auto cloth = mode == kPlayMode ? unpack_weaving(packed) : std::nullopt;
    if (!cloth || !global_weaving) return true;
    cloth->name = global_weaving_name;
    global_weaving = std::move(cloth);
    setup_fiber_scale_sliders();
    weaving_was_changed();
    rec_weaving_threads();
    return true;
}

bool proc_weaving_draft(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    weaving draft;
    if (!(mode == kParseMode ? parse_draft(cursor, draft) : read_draft(channel, draft, mode == kListMode)))
        return false;
    // What was parsed goes into the channel in the form that `read_draft` reads.
    if (mode == kParseMode) rec_weaving_draft(draft, channel);
    if (mode == kPrintMode) print_draft(draft);
    if (mode == kPlayMode && global_weaving) weaving_draft_update(draft);
    return true;
}
