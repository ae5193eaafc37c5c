// Modal dialogs as objects: the base class runs the loop and tells the derived dialog what happens.
#pragma once

#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/DialogSliders.h"

#include <string>
#include <vector>

enum class DialogChoice { None, Ok, Cancel };

class CDialogHandler {
public:
    // In the middle of the screen unless told where. Clicks in the edit window, a document's usually, reach the dialog.
    CDialogHandler(int16_t id, WindowRef edit_window, const Point* position = nullptr, WindowRef behind = kFirstWindow);
    CDialogHandler(const CDialogHandler&) = delete;
    CDialogHandler& operator=(const CDialogHandler&) = delete;
    virtual ~CDialogHandler();

    // True when it was closed with OK. Without a dialog, when its resource is missing, false at once.
    bool DoModal(bool keep_menus = false);
    void Move(Point to); // on the screen
    DialogRef Dialog() const { return dialog; }

protected:
    virtual void HandleItem(int16_t) {} // draws an item of AddHandler
    // Items other than 1 and 2 were hit, a slider has moved; the answer may end the loop.
    virtual DialogChoice OnEvent(int16_t, const EventRecord&) { return DialogChoice::None; }
    virtual DialogChoice OnDeactivate(const EventRecord& event); // events for other windows, which it has redrawn
    virtual void OnEventEditWindow(const EventRecord&, Point) {} // in that window's coordinates
    virtual void NullEventEditWindow(const EventRecord&, Point) {}
    virtual void OnUpdateEvent() {}
    virtual bool OnKey(char, const EventRecord&) { return false; } // true when it took the key
    virtual bool OnOk() { return true; }                           // false keeps the dialog open
    virtual void OnCancel() {}
    virtual void OnNullEvent(const EventRecord&) {}
    virtual void TrackCursor(const EventRecord& local); // while the pointer is over the dialog

    void EndWith(DialogChoice choice) { ending = choice; } // for handlers that give no answer
    void AddHandler(int16_t item);
    // In the place of an item, with room for its title and its number. The dialog draws, moves and disposes of it.
    slider* MakeSlider(int16_t item, double minimum, double maximum, Fixed& value, const std::string& title,
                       SliderReport report, int16_t title_width = 0);
    bool IsDblClicked(int16_t item); // for each hit of an item

    Handle GetHandle(int16_t item) const;
    void GetText(int16_t item, Str255 text) const;
    std::string TextIn(int16_t item) const; // the same
    void SetText(int16_t item, const unsigned char* text);
    void SetControlValue(int16_t item, int16_t value);
    // Numbers, into fields that take no letters then.
    void PutLong(int16_t item, int32_t value);
    void PutDouble(int16_t item, double value, int16_t decimals = 1);
    void Enable(int16_t item);
    void Disable(int16_t item);
    // Whether hits of the item are reported; its look stays.
    void EnableDItem(int16_t item) { ReportHits(item, true); }
    void DisableDItem(int16_t item) { ReportHits(item, false); }
    void Hide(int16_t item) { HideDialogItem(dialog, item); }
    void FrameTitledBox(int16_t item, bool with_title);
    bool IsOver(WindowRef window, const EventRecord& event) const; // and no other window lies above it there

    WindowRef edit_window;
    bool return_means_ok = true;
    bool ok_allowed = true;

private:
    static void DrawItem(DialogRef dialog, int16_t item);
    DialogChoice HandleEvent(EventRecord& event);
    DialogChoice HandleDialogEvent(EventRecord& event);
    void HandleOtherNullEvent(const EventRecord& event);
    void ReportHits(int16_t item, bool report);
    slider* SliderIn(int16_t item) const;

    DialogRef dialog = nullptr;
    std::vector<slider*> sliders;
    DialogChoice ending = DialogChoice::None;
    int16_t clicked_item = -1;
    uint32_t click_ticks = 0;
};

// A pop-up menu of such a dialog, whose items the program makes.
class Popup : public popup_record {
public:
    Popup() = default;
    Popup(const Popup&) = delete;
    Popup& operator=(const Popup&) = delete;
    ~Popup() { popup_remove(this); }

    void Install(int16_t resource_file, DialogRef dialog, int16_t item, int16_t menu_id, MenuRef menu,
                 int16_t* selection, bool check_marks) {
        popup_install(this, resource_file, dialog, item, menu_id, menu, selection, check_marks);
    }
    void Empty();
    void Append(const unsigned char* text); // shown as it is, whatever signs it holds
    void Modify() { modify_popup_menu(this); }
};
