/*
 * Asks the desktop's CUPS service which printers there are and what one of them can do, and hands
 * it finished files to print. A public function that needs the service opens a connection of its
 * own and closes it on return, so nothing is remembered between calls. DescribePrinter begins with
 * a built-in answer and replaces the parts for which the printer gives its own, through a
 * Destination that holds connection, printer and description together. Connections carry timeouts,
 * so that a silent service is given up.
 */
#include "Platform/Printing/Printers.h"

#include <cups/cups.h>
#include <langinfo.h>

#include <clocale>

namespace {

// CUPS gives lengths in hundredths of a millimetre, 2540 to the inch: A4's width of 21000 becomes
// 595.28 points.
double Points(int hundredthsOfMillimetres) { return hundredthsOfMillimetres * 72.0 / 2540; }

bool PrefersLetter() {
    constexpr uint32_t kLetterWidth = 216; // in millimetres
    // A separate locale object is read, so the program's global locale stays as it is. Without one
    // the answer is false, and A4 stays first.
    const locale_t user = newlocale(LC_PAPER_MASK, "", nullptr);
    if (!user) return false;
    // For this item glibc returns the number itself in place of a pointer, so it is converted and
    // must not be dereferenced.
    const auto width = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(nl_langinfo_l(_NL_PAPER_WIDTH, user)));
    freelocale(user);
    return width == kLetterWidth;
}

std::vector<PrintPaper> UsualPapers() {
    constexpr double kMargin = 18;
    constexpr std::pair<const char*, const char*> kPapers[] = {
        {"iso_a4_210x297mm", "A4"},      {"na_letter_8.5x11in", "Letter"}, {"iso_a5_148x210mm", "A5"},
        {"iso_a3_297x420mm", "A3"},      {"iso_a2_420x594mm", "A2"},       {"na_legal_8.5x14in", "Legal"},
        {"na_ledger_11x17in", "Tabloid"}};
    std::vector<PrintPaper> papers;
    for (const auto& [name, title] : kPapers) {
        // The result is used unchecked, so a name added to kPapers must be one that CUPS can
        // resolve.
        const pwg_media_t* size = pwgMediaForPWG(name);
        papers.push_back({name, title, std::round(Points(size->width)), std::round(Points(size->length)), kMargin,
                          kMargin, kMargin, kMargin});
    }
    // Relies on A4 and Letter being the first two entries of kPapers.
    if (PrefersLetter()) std::swap(papers[0], papers[1]);
    return papers;
}

// A connection to the printing service. One that takes the call but doesn't answer soon is none.
class Service {
public:
    // Connects within three seconds or leaves http_ null. The timeout callback returns 0, which
    // makes CUPS abandon the request, and sets silent_, by which Answers tells a stalled service
    // from a working one.
    explicit Service(double patience) {
        constexpr int kToConnect = 3000; // milliseconds
        http_ = httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, kToConnect, nullptr);
        const http_timeout_cb_t give_up = [](http_t*, void* silent) { return *static_cast<bool*>(silent) = true, 0; };
        if (http_) httpSetTimeout(http_, patience, give_up, &silent_);
    }
    // CUPS holds the address of silent_ and the destructor closes http_, so the object must stay
    // in place and have one owner.
    Service(const Service&) = delete;
    Service& operator=(const Service&) = delete;
    ~Service() { httpClose(http_); }

    operator http_t*() const { return http_; } // NOLINT: made to be handed over
    // One short question tells it, before several would each be waited for.
    bool Answers() const { return http_ && (cupsGetDefault2(http_), !silent_); }

private:
    http_t* http_;
    bool silent_ = false;
};

constexpr double kForQuestions = 3, kForJobs = 30; // seconds

// A printer as the service describes it.
class Destination {
public:
    // Each step needs the one before it, and a failure leaves the rest null; info_ alone therefore
    // tells whether all three succeeded.
    explicit Destination(const std::string& name)
        : printer_(service_ ? cupsGetNamedDest(service_, name.c_str(), nullptr) : nullptr),
          info_(printer_ ? cupsCopyDestInfo(service_, printer_) : nullptr) {}
    Destination(const Destination&) = delete;
    Destination& operator=(const Destination&) = delete;
    ~Destination() {
        if (info_) cupsFreeDestInfo(info_);
        if (printer_) cupsFreeDests(1, printer_);
    }

    explicit operator bool() const { return info_; }

    std::vector<PrintPaper> Papers() const {
        std::vector<PrintPaper> papers;
        const auto add = [&](const cups_size_t& size) {
            // The default size is added first and turns up again in the full list; the first entry
            // of a name wins, which keeps the default in front.
            if (std::ranges::find(papers, size.media, &PrintPaper::name) != papers.end()) return;
            const pwg_media_t* known = pwgMediaForSize(size.width, size.length);
            const bool borderless = !size.left && !size.top && !size.right && !size.bottom;
            // Width and height are rounded to whole points, but margins stay exact.
            papers.push_back(
                {size.media,
                 std::string(known && known->ppd ? known->ppd : size.media) + (borderless ? " (borderless)" : ""),
                 std::round(Points(size.width)), std::round(Points(size.length)), Points(size.left), Points(size.top),
                 Points(size.right), Points(size.bottom)});
        };
        cups_size_t size;
        if (cupsGetDestMediaDefault(service_, printer_, info_, CUPS_MEDIA_FLAGS_DEFAULT, &size)) add(size);
        const int count = cupsGetDestMediaCount(service_, printer_, info_, CUPS_MEDIA_FLAGS_DEFAULT);
        for (int i = 0; i < count; ++i)
            if (cupsGetDestMediaByIndex(service_, printer_, info_, i, CUPS_MEDIA_FLAGS_DEFAULT, &size)) add(size);
        return papers;
    }

    // 0 when it names none.
    double FinestResolution() const {
        ipp_attribute_t* all = Supported("printer-resolution");
        double finest = 0;
        for (int i = 0; i < ippGetCount(all); ++i) {
            int down = 0;
            ipp_res_t unit = IPP_RES_PER_INCH;
            const int across = ippGetResolution(all, i, &down, &unit);
            // Only the resolution across counts, so 1200 by 600 gives 1200. Dots per centimetre
            // are converted: 236 become 599.44 per inch.
            finest = std::max(finest, across * (unit == IPP_RES_PER_CM ? 2.54 : 1));
        }
        return finest;
    }

    // One that gives no list is taken to know everything.
    bool Takes(const char* mimeType) const {
        ipp_attribute_t* all = Supported("document-format");
        return !all || ippContainsString(all, mimeType);
    }

private:
    ipp_attribute_t* Supported(const char* option) const {
        return cupsFindDestSupported(service_, printer_, info_, option);
    }

    // Must stay declared before printer_ and info_: members are initialized in order of
    // declaration and destroyed in reverse, and both are fetched and used through this connection.
    const Service service_{kForQuestions};
    cups_dest_t* printer_;
    cups_dinfo_t* info_;
};

} // namespace

std::vector<std::string> PrinterNames() {
    const Service service(kForQuestions);
    if (!service.Answers()) return {};
    cups_dest_t* all = nullptr;
    const int count = cupsGetDests2(service, &all);
    std::vector<std::string> names;
    // An instance is a saved set of options for a printer listed anyway, so it would repeat the
    // name.
    for (const cups_dest_t& one : std::span(all, static_cast<size_t>(count)))
        if (!one.instance) names.insert(one.is_default ? names.begin() : names.end(), one.name);
    cupsFreeDests(count, all);
    return names;
}

PrinterInfo DescribePrinter(const std::string& name) {
    PrinterInfo info{UsualPapers()};
    if (name.empty()) return info;
    const Destination printer(name);
    if (!printer) return info;
    // An empty list from the printer leaves the usual papers, which keeps the promise that papers
    // is never empty.
    if (std::vector<PrintPaper> own = printer.Papers(); !own.empty()) info.papers = std::move(own);
    if (const double finest = printer.FinestResolution(); finest > 0) info.finestResolution = finest;
    info.takesPostScript = printer.Takes("application/postscript");
    info.takesPDF = printer.Takes("application/pdf");
    return info;
}

bool SubmitToPrinter(const PrinterJob& job, const std::string& file, const char* mimeType) {
    const Service service(kForJobs);
    if (!service) return false;
    cups_option_t* options = nullptr;
    // Each call returns the new number of options, which the next call and cupsFreeOptions need.
    int count = cupsAddOption("document-format", mimeType, 0, &options);
    count = cupsAddOption(CUPS_MEDIA, job.paper.c_str(), count, &options);
    count = cupsAddOption(CUPS_COPIES, std::to_string(job.copies).c_str(), count, &options);
    // CUPS returns the job's number, or 0 when it failed.
    const int number = cupsPrintFile2(service, job.printer.c_str(), file.c_str(), job.title.c_str(), count, options);
    cupsFreeOptions(count, options);
    return number > 0;
}
