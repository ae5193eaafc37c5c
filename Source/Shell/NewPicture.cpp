/*
 * Asks for the size, resolution and paper of a new picture and keeps the answer for the next time.
 * new_picture_size fills the starting values from the stored record unless told to use the given
 * ones, lets NewPictureDialog run its loop, and copies the answer out only after OK. Inside the
 * loop the resolution field is read first, because lengths in physical units are turned into
 * pixels with it. The record is packed into 22 bytes, and one visitor describes its layout for
 * both reading and writing.
 */
#include "Source/Shell/NewPicture.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/ItemTips.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Workspaces/ContentsManager.h"

NewPicture new_picture;

namespace {

constexpr int16_t kDialog = 9;
enum Item : int16_t {
    kOk = 1,
    kCancel,
    kWidth,
    kHeight,
    kResolution,
    kWidthUnit,
    kHeightUnit,
    kResolutionUnit,
    kWidthLabel,
    kHeightLabel,
    kResolutionLabel,
    kPaper = 16,
    kMemory = 18,
};
// Limits for the number as typed, in whatever unit is shown. The limits in pixels are tested apart
// from these, in Check.
constexpr double kSmallest = 0.2, kLargest = 100000, kFinest = 10000;

// --- What is remembered from one time to the next

struct Remembered {
    // 16.16 fixed point: the whole pixels stand in the high half.
    Fixed width = 0, height = 0;
    // Keeps its four bytes in the record so that the resolution stays at offset 12.
    uint16_t unused[2] = {1, 1};
    Fixed resolution = 0;
    uint16_t resolution_unit = 1;
    uint32_t paper_color = 0;
};
// The last field begins at 18 and takes four bytes.
constexpr size_t kRecordSize = 22;

// The offsets are those of the packed record, not of the struct, which alignment would pad to 24
// bytes. Reading and writing both come through here, so they can't drift apart; a changed offset
// makes stored records unreadable.
template <class Record, class Field>
constexpr void VisitRemembered(Record& r, Field field) {
    field(0, r.width);
    field(4, r.height);
    field(8, r.unused[0]);
    field(10, r.unused[1]);
    field(12, r.resolution);
    field(16, r.resolution_unit);
    field(18, r.paper_color);
}
static_assert(FieldsFit<Remembered>(kRecordSize, NumbersOf('NEWP'), [](auto field) {
    Remembered r;
    VisitRemembered(r, field);
}));

// Before the first new picture the presets may say what it is to be like.
std::vector<uint8_t> StoredChoice() {
    // The user's own record wins, and the presets are opened only when there is none.
    if (std::vector<uint8_t> own = LoadRecord('NEWP', 0, kRecordSize); !own.empty()) return own;
    const int16_t presets = PresetsFile();
    if (presets <= 0) return {};
    const ResFileScope file(presets);
    const Handle record = Get1Resource('NEWP', 0);
    // A record of another length would be read at wrong offsets, so it counts as missing.
    if (!record || HandleBytes(record).size() != kRecordSize) return {};
    return {*record, *record + kRecordSize};
}

void Recall(NewPicture& picture) {
    // The record has no place for the length units, so they come from the preferences, even when
    // nothing is stored.
    picture.width_unit = picture.height_unit = static_cast<int16_t>(prefs.units);
    const std::vector<uint8_t> record = StoredChoice();
    if (record.empty()) return;
    Remembered last;
    VisitRemembered(last, FieldReader{record.data()});
    // The shift drops the fraction: 0x06400000 becomes 1600.
    picture.width = static_cast<int16_t>(last.width >> 16);
    picture.height = static_cast<int16_t>(last.height >> 16);
    picture.resolution = last.resolution / 65536.0;
    picture.resolution_unit = static_cast<int16_t>(last.resolution_unit);
    picture.paper_color = last.paper_color;
}

void Remember(const NewPicture& picture) {
    Remembered last;
    last.width = picture.width << 16;
    last.height = picture.height << 16;
    // 150 per inch is stored as 9830400. Even the finest value allowed, 10000 per centimetre, is
    // 25400 per inch and fits below the 32768 that a Fixed can hold.
    last.resolution = RoundHalfAway(picture.resolution * 65536);
    last.resolution_unit = static_cast<uint16_t>(picture.resolution_unit);
    last.paper_color = picture.paper_color;
    uint8_t record[kRecordSize];
    VisitRemembered(std::as_const(last), FieldWriter{record});
    WriteRecord('NEWP', 0, record);
}

// --- The dialog

uint32_t pc_color;

// A plain callback with no way to the dialog object, which is why the colour being chosen lives
// outside the class. It enters the answer only in Accept.
void draw_paper(DialogRef dialog, DialogItemIndex item) {
    Look::colourField(ItemArea(dialog, item), pc_color, HasUserItemFocus(dialog, item));
}

class NewPictureDialog {
public:
    NewPictureDialog(DialogRef dialog, const NewPicture& start) : dialog(dialog), arrows(dialog), picture(start) {
        SetItemDrawing(dialog, kPaper, draw_paper);
        TakeKeysInUserItem(dialog, kPaper);
        pc_color = picture.paper_color;
        for (Length* length : {&width, &height}) {
            SetControlValue(ItemControl(dialog, length->unitItem), length->unit);
            length->unit = GetControlValue(ItemControl(dialog, length->unitItem)); // one that the menu has
            // The helper is given the addresses of the unit and the resolution, so the steps
            // follow later changes. It also means this object must stay where it is while the
            // helper lives.
            arrows.TrapUpDownArrow(length->item, kSmallest, kLargest, 1.0, &length->unit, &picture.resolution);
        }
        SetControlValue(ItemControl(dialog, kResolutionUnit), picture.resolution_unit);
        arrows.TrapUpDownArrow(kResolution, kSmallest, kFinest, 1.0);
        // Must follow the loop above, which may have replaced a unit that the menu lacks.
        Show(width, picture.width);
        Show(height, picture.height);
        // The resolution is held per inch and converted only for showing: 150 reads as about 59.06
        // per centimetre.
        PutDoubleIText(ItemText(dialog, kResolution),
                       picture.resolution_unit == 1 ? picture.resolution : dpu_to_dpcm(picture.resolution));
        SelectDialogItemText(dialog, kWidth, 0, 32767);
        constexpr int16_t kHowFine = 467;
        for (const int16_t item : {kResolution, kResolutionLabel, kResolutionUnit})
            set_tip(ItemControl(dialog, item), kHowFine);
    }

    // False when the user gave up.
    bool Run() {
        EventRecord event;
        for (;;) {
            // Runs before each wait, so the OK button and the memory line always match what was
            // typed last.
            Check();
            const int16_t item = WaitForItem(dialog, &event);
            if (item == kCancel) return false;
            // A refused OK goes on to Hit, which has no case for it, and the dialog simply stays.
            if (item == kOk && Accept()) return true;
            Hit(item, event);
        }
    }
    const NewPicture& Answer() const { return picture; }

private:
    struct Length {
        int16_t item, unitItem, unit;
    };

    DialogRef dialog;
    EditControlHelper arrows;
    NewPicture picture; // its resolution follows the field
    // Built from the units in `picture`, so these two must be declared after it.
    Length width{kWidth, kWidthUnit, picture.width_unit}, height{kHeight, kHeightUnit, picture.height_unit};

    void Show(const Length& length, double pixels) const {
        PutDoubleUText(ItemText(dialog, length.item), pixels2units(pixels, length.unit, picture.resolution, pixels),
                       length.unit);
    }
    double Pixels(const Length& length) const {
        const double value = QGetLengthIText(ItemText(dialog, length.item), length.unit);
        return units2pixels(value, length.unit, picture.resolution, value);
    }

    // Allows only sizes that a document can have, and says how much memory they take.
    void Check() {
        // Read before the lengths, since Pixels needs it. While the field is empty or zero the
        // last usable resolution stays in force.
        const double shown = QGetDoubleIText(ItemText(dialog, kResolution));
        if (shown > 0) picture.resolution = picture.resolution_unit == 1 ? shown : dpcm_to_dpu(shown);
        const double w = Pixels(width), h = Pixels(height);
        const bool fits = w >= 1 && w <= kLargestSide && h >= 1 && h <= kLargestSide;
        HiliteControl(ItemControl(dialog, kOk), fits ? kControlNoPart : kControlInactivePart);

        constexpr int16_t kSize = 522, kTooSmall = 45, kTooLarge = 46;
        Str255 text, unit;
        // When one side is too small and the other too large, the message for too small is given.
        std::string title = message_text(fits ? kSize : w < 1 || h < 1 ? kTooSmall : kTooLarge);
        if (fits) {
            constexpr int64_t kMega = 1 << 20;
            // Four bytes a pixel, with a 64-bit first factor so that the product can't overflow 32
            // bits. 1600 by 1200 makes 7680000 bytes, or 7.3 megabytes, and is shown as 8 because
            // the division below rounds up.
            const int64_t bytes = int64_t{4} * RoundHalfAway(w) * RoundHalfAway(h);
            const int64_t step = bytes < kMega ? 1024 : kMega;
            GetIndString(unit, kMessageList, bytes < kMega ? kKilobytesMessage : kMegabytesMessage);
            title += std::to_string((bytes + step - 1) / step) + std::string(TextOf(unit));
        }
        GetDialogItemText(ItemText(dialog, kMemory), text);
        // This runs on every round of the loop, so the text is set only when it differs.
        if (TextOf(text) == title) return;
        SetDialogItemText(ItemText(dialog, kMemory), PStr(title));
    }

    void Hit(int16_t item, const EventRecord& event) {
        switch (item) {
        case kWidth:
        case kHeight:
        case kResolution:
            arrows.HandleEvent(item, event);
            break;
        case kWidthUnit:
            ChangeUnit(width);
            break;
        case kHeightUnit:
            ChangeUnit(height);
            break;
        case kResolutionUnit:
            // The typed number stays and only its meaning changes: 150 per inch becomes 150 per
            // centimetre, which Check then reads as 381 per inch.
            picture.resolution_unit = GetControlValue(ItemControl(dialog, kResolutionUnit));
            break;
        case kWidthLabel:
        case kHeightLabel:
        case kResolutionLabel:
            // Labels and fields stand in the same order, so the height label, 10, leads to 10 - 9
            // + 3 = 4, the height field.
            SelectDialogItemText(dialog, static_cast<int16_t>(item - kWidthLabel + kWidth), 0, 32767);
            break;
        case kPaper:
            ChoosePaper();
            break;
        default:
            break;
        }
        // Who has clicked the way to a unit types its number next.
        if (item >= kWidthUnit && item <= kResolutionUnit && event.what == mouseDown)
            SelectDialogItemText(dialog, static_cast<int16_t>(item - kWidthUnit + kWidth), 0, 32767);
    }

    void ChangeUnit(Length& length) {
        // Must be read in the old unit before the new one is taken. At 150 per inch, 1 inch is 150
        // pixels and comes back as 2.54 centimetres.
        const double pixels = Pixels(length);
        length.unit = GetControlValue(ItemControl(dialog, length.unitItem));
        Show(length, pixels);
    }

    void ChoosePaper() {
        Str255 prompt;
        GetIndString(prompt, kMessageList, 86);
        if (choose_local_color(pc_color, pc_color, prompt)) RedrawItem(dialog, kPaper);
    }

    // Says what is wrong with a number and stays when there is something.
    bool Accept() {
        double w = 0, h = 0, resolution = 0;
        // These three numbers serve only the test of the fields; the sizes are worked out afresh
        // below through the units.
        if (!GetDoubleIText(ItemText(dialog, kWidth), &w, kSmallest, kLargest, true) ||
            !GetDoubleIText(ItemText(dialog, kHeight), &h, kSmallest, kLargest, true) ||
            !GetDoubleIText(ItemText(dialog, kResolution), &resolution, kSmallest, kFinest, true))
            return false;
        // The narrowing relies on Check, which leaves OK active only for sides from 1 to
        // kLargestSide.
        picture.width = static_cast<int16_t>(RoundHalfAway(Pixels(width)));
        picture.height = static_cast<int16_t>(RoundHalfAway(Pixels(height)));
        picture.width_unit = width.unit;
        picture.height_unit = height.unit;
        picture.paper_color = pc_color;
        picture.is_movie = false;
        picture.frames = 0;
        return true;
    }
};

} // namespace

NewPicture last_new_picture() {
    // Starts from the current settings, so whatever the record doesn't hold keeps its value there.
    NewPicture last = new_picture;
    Recall(last);
    return last;
}

bool new_picture_size(NewPicture& picture, bool useGiven, bool movie) {
    constexpr int16_t kNewMovie = 275;
    set_arrow_cursor();
    const DialogRef dialog = GetCenterDialogNoShow(kDialog);
    if (!dialog) return false;
    if (movie) SetWTitle(GetDialogWindow(dialog), PStr(message_text(kNewMovie)));
    const ModalMenus menus;
    NewPicture start = picture;
    if (!useGiven) Recall(start);
    // Made while the window is still hidden, so the user first sees it with its fields filled.
    NewPictureDialog asking(dialog, start);
    ShowWindow(GetDialogWindow(dialog));
    const bool accepted = asking.Run();
    DisposeDialog(dialog);
    if (!accepted) return false;
    // The answer is a copy inside `asking`, so it outlasts the dialog disposed above.
    picture = asking.Answer();
    if (!useGiven) Remember(picture);
    return true;
}
