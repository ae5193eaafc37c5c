/*
 * Runs the page set-up and print dialogs and holds what was chosen in them while the program runs.
 * Each dialog edits its own copy of the choices, and the caller's are replaced only once it has
 * been accepted. Pop-ups are filled from vectors, and a chosen item is turned back into a printer,
 * paper or destination by its place in them. The page format and printer name also go into a
 * settings record, which the first call of print_choices reads.
 */
#include "Source/FileIO/Printing/PrintSettings.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/Program/SettingsRecords.h"

namespace {

using Destination = PMPrintSettings::Destination;

constexpr int16_t kTexts = 2901;
enum Text : int16_t { kAnyPrinter = 1, kAsPDF, kAsPostScript, kPreview, kChooserTitle };

std::string text(Text which) { return UTF8FromMacRoman(IndexedString(kTexts, which)); }

// A dialog whose pop-ups list what the machine has.
class ListingDialog : public CDialogHandler {
protected:
    explicit ListingDialog(int16_t id) : CDialogHandler(id, nullptr) {}

    // Replaces the items of a pop-up and selects one by its place from zero. A place beyond the
    // titles, which is what a failed search gives, selects the first: with three titles, 2 becomes
    // control value 3, but 3 becomes 1.
    void List(int16_t item, const std::vector<std::string>& titles, size_t chosen) {
        const ControlRef popup = ItemControl(Dialog(), item);
        const MenuRef menu = GetControlPopupMenuHandle(popup);
        // Deletes from the end, so the count is the number of an existing item until the menu is
        // empty.
        while (const uint16_t count = CountMenuItems(menu))
            DeleteMenuItem(menu, static_cast<int16_t>(count));
        for (const std::string& title : titles)
            AppendMenuItemText(menu, PStr(MacRomanFromUTF8(title)));
        SetControl32BitMaximum(popup, static_cast<int32_t>(titles.size()));
        SetControl32BitValue(popup, static_cast<int32_t>(chosen < titles.size() ? chosen + 1 : 1));
        Draw1Control(popup);
    }
    // Control values start at 1 and places at 0. A value of 0 wraps to the largest size_t and so
    // fails a comparison with the size of a list.
    size_t Chosen(int16_t item) const { return static_cast<size_t>(GetControlValue(ItemControl(Dialog(), item)) - 1); }

    // After a message the field is ready for another try. One that is dimmed doesn't count, and couldn't be corrected.
    bool Number(int16_t item, int least, int most, int& value) {
        if (!IsControlActive(ItemControl(Dialog(), item))) return true;
        int32_t typed = 0;
        const bool good = GetLongIText(GetHandle(item), &typed, least, most);
        good ? void(value = typed) : SelectDialogItemText(Dialog(), item, 0, INT16_MAX);
        return good;
    }

    const std::vector<std::string> printers = PrinterNames();
};

size_t place_of(const std::vector<std::string>& names, const std::string& name) {
    return static_cast<size_t>(std::ranges::find(names, name) - names.begin());
}

class PageSetupDialog : public ListingDialog {
public:
    explicit PageSetupDialog(const PrintChoices& before) : ListingDialog(2901), choices(before) {
        if (!Dialog()) return;
        std::vector<std::string> titles = printers;
        titles.push_back(text(kAnyPrinter));
        // With two printers an unknown name gives place 2, which is the extra item added behind
        // them.
        List(kPrinter, titles, place_of(printers, choices.settings.printer));
        ListPapers();
        ShowOrientation();
        // Rounded, since 0.29 times 100 falls just short of 29 and would be cut to 28.
        PutLong(kScale, static_cast<int32_t>(std::lround(choices.format.scale * 100)));
    }

    PrintChoices choices;

private:
    enum Item : int16_t { kPrinter = 3, kPaper, kUpright, kWide, kScale };

    // The papers are those of the chosen printer, or those described for an empty name when the
    // extra item is chosen. The selection is matched by name with the paper in the copy, which
    // stays as it was until OnOk, so going to a printer without that paper and back selects it
    // again.
    void ListPapers() {
        papers = DescribePrinter(Chosen(kPrinter) < printers.size() ? printers[Chosen(kPrinter)] : "").papers;
        std::vector<std::string> titles;
        for (const PrintPaper& paper : papers)
            titles.push_back(paper.title);
        const auto before = std::ranges::find(papers, choices.format.paper.name, &PrintPaper::name);
        List(kPaper, titles, static_cast<size_t>(before - papers.begin()));
    }
    void ShowOrientation() {
        SetControlValue(kUpright, !choices.format.landscape);
        SetControlValue(kWide, choices.format.landscape);
    }

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kPrinter) ListPapers();
        if (item == kUpright || item == kWide) choices.format.landscape = item == kWide;
        ShowOrientation();
        return DialogChoice::None;
    }

    bool OnOk() override {
        int percent = 0;
        if (!Number(kScale, 25, 400, percent)) return false;
        choices.format.scale = percent / 100.0;
        choices.format.paper = papers[Chosen(kPaper)];
        if (Chosen(kPrinter) < printers.size()) choices.settings.printer = printers[Chosen(kPrinter)];
        return true;
    }

    std::vector<PrintPaper> papers;
};

class PrintDialog : public ListingDialog {
public:
    PrintDialog(const PrintChoices& before, bool fits) : ListingDialog(2902), choices(before), fits(fits) {
        if (!Dialog()) return;
        const PMPrintSettings& settings = choices.settings;
        std::vector<std::string> titles = printers;
        for (const Text other : {kAsPDF, kAsPostScript, kPreview})
            titles.push_back(text(other));
        // Printers come first, then the other destinations, whose values count from 1 in the order
        // of their titles: with two printers, value 1 is place 2. An unknown printer also gives 2,
        // but 2 % 2 makes that the first printer. Without printers the divisor is 1, which avoids
        // a division by zero.
        List(kDestination, titles,
             settings.destination == Destination::printer
                 ? std::min(place_of(printers, settings.printer), printers.size()) %
                       std::max<size_t>(printers.size(), 1)
                 : printers.size() + static_cast<size_t>(settings.destination) - 1);
        PutLong(kCopies, settings.copies);
        PutLong(kFirstPlate, settings.firstPage);
        PutLong(kLastPlate, settings.lastPage);
        // Takes over what the list now shows, as an unknown printer has given way to the first
        // one. Show comes afterwards because this can change the print type.
        TakeDestination();
        Show();
    }

    PrintChoices choices;

private:
    // Items 5 to 8 stand for print types 1 to 4 in the same order, so a click on item 7 means
    // separations.
    enum Item : int16_t {
        kDestination = 3,
        kCopies,
        kFirstType,
        kLastType = 8,
        kFirstPlate,
        kLastPlate,
        kSizeToFit,
        kTooLarge = 18
    };

    void TakeDestination() {
        PMPrintSettings& settings = choices.settings;
        const size_t chosen = Chosen(kDestination);
        const bool printer = chosen < printers.size();
        settings.destination = printer ? Destination::printer : static_cast<Destination>(chosen - printers.size() + 1);
        if (!printer) return;
        settings.printer = printers[chosen];
        if (const PrinterInfo info = DescribePrinter(settings.printer); !info.takesPostScript && !info.takesPDF)
            choices.print_type = kBitmapPrint;
    }

    void Show() {
        for (int16_t item = kFirstType; item <= kLastType; ++item)
            SetControlValue(item, item - kFirstType + 1 == choices.print_type);
        SetControlValue(kSizeToFit, choices.sizeToFit);
        if (fits) Hide(kTooLarge);
        // Dimming also decides what OnOk checks: Number passes over an inactive field and keeps
        // its earlier value.
        choices.settings.destination == Destination::printer ? Enable(kCopies) : Disable(kCopies);
        for (const int16_t item : {kFirstPlate, kLastPlate})
            choices.print_type == kSeparationsPrint ? Enable(item) : Disable(item);
    }

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kDestination) TakeDestination();
        if (item >= kFirstType && item <= kLastType) choices.print_type = static_cast<PrintType>(item - kFirstType + 1);
        if (item == kSizeToFit) choices.sizeToFit = !choices.sizeToFit;
        Show();
        return DialogChoice::None;
    }

    bool OnOk() override {
        PMPrintSettings& settings = choices.settings;
        // Stops at the first bad field. The last plate is measured against the first plate just
        // read, so plates 3 to 2 are refused.
        return Number(kCopies, 1, 999, settings.copies) && Number(kFirstPlate, 1, 4, settings.firstPage) &&
               Number(kLastPlate, settings.firstPage, 4, settings.lastPage);
    }

    const bool fits;
};

// The page that was set up last. The next start begins with it.
constexpr ResType kPageSetup = 'PGSU';
// Seven numbers, 8 bytes apart from offset 384, end at 440, where the flag takes the last byte.
constexpr size_t kPageSetupSize = 441, kNameSize = 128;

// One list of offsets serves the writer, the reader and the check at compile time, so they can't
// disagree. Moving an offset would misread records written before.
template <class Format, class Printer, class Field>
constexpr void VisitPageSetup(Format& format, Printer& printer, Field field) {
    field(0, printer, kNameSize);
    field(128, format.paper.name, kNameSize);
    field(256, format.paper.title, kNameSize);
    field(384, format.paper.width);
    field(392, format.paper.height);
    field(400, format.paper.left);
    field(408, format.paper.top);
    field(416, format.paper.right);
    field(424, format.paper.bottom);
    field(432, format.scale);
    field(440, format.landscape);
}
static_assert(FieldsFit(kPageSetupSize, NumbersOf(kPageSetup), [](auto field) {
    PMPageFormat format;
    std::string printer;
    VisitPageSetup(format, printer, field);
}));

void remember_page_setup(const PrintChoices& choices) {
    std::array<uint8_t, kPageSetupSize> record{};
    VisitPageSetup(choices.format, choices.settings.printer, FieldWriter{record.data()});
    WriteRecord(kPageSetup, 0, record);
}

// Starts with the first paper described for an empty printer name, so that list must not be empty,
// then lays the record over it if there is one. Copies, plates and print type aren't in the
// record.
PrintChoices first_choices() {
    PrintChoices choices{{DescribePrinter("").papers.front()}, {Destination::printer}};
    const std::vector<uint8_t> record = LoadRecord(kPageSetup, 0, kPageSetupSize);
    if (!record.empty()) VisitPageSetup(choices.format, choices.settings.printer, FieldReader{record.data()});
    return choices;
}

} // namespace

bool name_printed_file(PMPrintSettings& settings) {
    const bool pdf = settings.destination == Destination::pdfFile;
    // Printing to a printer or to the preview needs no file, so it succeeds without a question.
    if (!pdf && settings.destination != Destination::postScriptFile) return true;
    static SFDirectory folder;
    const std::string offered = without_extension(settings.title) + (pdf ? ".pdf" : ".ps");
    FSSpec file;
    if (!PSaveFileDialog(&file, PStr(IndexedString(kTexts, kChooserTitle)), PStr(MacRomanFromUTF8(offered, '_')),
                         DoUpdateEvent, nullptr, pdf ? 'PDF ' : 'TEXT', &folder))
        return false;
    settings.file = PathFromSpec(file);
    return true;
}

PrintChoices& print_choices() {
    static PrintChoices choices = first_choices();
    return choices;
}

bool page_setup_dialog(PrintChoices& choices) {
    PageSetupDialog asking(choices);
    if (!asking.DoModal()) return false;
    choices = asking.choices;
    remember_page_setup(choices);
    return true;
}

bool print_dialog(PrintChoices& choices, bool fits) {
    PrintDialog asking(choices, fits);
    if (!asking.DoModal()) return false;
    choices = asking.choices;
    return true;
}
