// A dialog that asks for a name in its item 3. OK can be pressed while the name is a good one.
#pragma once

#include "Source/Dialogs/DialogHandler.h"

#include <string>

// A hint says why a typed name can't be had, until it can.
void explain_name(bool refused);

class NameDialog : public CDialogHandler {
public:
    NameDialog(int16_t id, const std::string& proposed, size_t longest = 31);

    std::string name; // after OK; in Mac Roman, as all of these

protected:
    static constexpr int16_t kOk = 1, kName = 3;

    virtual bool IsGood(const std::string& typed) const { return !typed.empty(); }
    void OnNullEvent(const EventRecord& event) override;
    bool OnOk() override; // a name that is too long is reported

private:
    std::string Typed() const;

    size_t longest;
};
