// Dialogs that ask for a few values. Their items show variables of the caller's, which change with OK alone:
//
//   FormDialog asking(kDialog);
//   asking.AddNumber(3, steps, 1, 100);
//   asking.AddCheckBox(4, rounded);
//   if (asking.DoModal()) draw_star(steps, rounded);
#pragma once

#include "Platform/Basics/Rounding.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"

#include <functional>
#include <list>

class FormDialog : public CDialogHandler {
public:
    explicit FormDialog(int16_t id);

    // A field to type in; without decimals it takes whole numbers alone.
    template <class Number>
    void AddNumber(int16_t item, Number& value, double least, double most, int16_t decimals = 0) {
        AddField({item, least, most, decimals}, static_cast<double>(value), [&value](double typed) {
            if constexpr (std::is_integral_v<Number>)
                value = RoundHalfUp<Number>(typed);
            else
                value = static_cast<Number>(typed);
        });
    }
    void AddCheckBox(int16_t item, bool& on);
    // A button that is dim while the check box is off.
    void DimWithout(int16_t item, int16_t check_box);
    // Choices count from 1.
    void AddPopup(int16_t item, int16_t menu, int16_t& choice);
    // A user item that shows the colour, 0x00RRGGBB, and asks for another when it is clicked.
    void AddColour(int16_t item, uint32_t& colour);

protected:
    void HandleItem(int16_t item) override;
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override;
    bool OnOk() override;

private:
    struct Field {
        int16_t item;
        double least, most;
        int16_t decimals;
        std::function<void(double)> take;
        double typed = 0;
    };
    struct CheckBox {
        int16_t item;
        bool* on;
        bool now;
        int16_t dims = 0; // another item
    };
    struct Choice {
        Popup popup;
        int16_t* choice;
        int16_t now;
    };
    struct Colour {
        int16_t item;
        uint32_t* colour;
        uint32_t now;
    };
    void AddField(Field field, double value, std::function<void(double)> take);
    void ShowCheckBox(const CheckBox& box);

    EditControlHelper arrows_;
    std::vector<Field> fields_;
    std::vector<CheckBox> boxes_;
    std::list<Choice> choices_;
    std::vector<Colour> colours_;
};
