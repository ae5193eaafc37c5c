/*
 * Lets the OK button follow what is typed: null events test the trimmed name, and OnOk tests it
 * again before storing it, since the text may have changed since the last null event.
 */
#include "Source/Dialogs/NameDialog.h"

#include "Platform/Basics/Blanks.h"
#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"

void explain_name(bool refused) {
    constexpr int16_t kTakenOrNoFileName = 331;
    refused ? show_hint(kTakenOrNoFileName) : void(HMHideTag());
}

NameDialog::NameDialog(int16_t id, const std::string& proposed, size_t longest)
    : CDialogHandler(id, nullptr), longest(longest) {
    if (!Dialog()) return;
    SetText(kName, PStr(proposed));
    SelectDialogItemText(Dialog(), kName, 0, 32767);
}

// Spaces before and behind a name can't be seen in a list.
std::string NameDialog::Typed() const { return std::string(WithoutBlanks(TextIn(kName))); }

void NameDialog::OnNullEvent(const EventRecord&) {
    const bool good = IsGood(Typed());
    // Goes on only when the answer changes, so that a hint isn't put up again at every null event.
    // An empty name turns OK off without a hint.
    if (ok_allowed == good) return;
    ok_allowed = good;
    ok_allowed ? Enable(kOk) : Disable(kOk);
    explain_name(!good && !Typed().empty());
}

bool NameDialog::OnOk() {
    constexpr int16_t kTooLong = 335;
    const std::string typed = Typed();
    // Tested apart from IsGood, which by default asks only for some text, so that a press of OK
    // with 32 characters gets an alert where 31 are allowed.
    if (typed.size() > longest) {
        stop_alert(kTooLong);
        return false;
    }
    if (!IsGood(typed)) return false;
    name = typed;
    return true;
}
