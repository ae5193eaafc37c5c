/*
 * Runs a pop-up button whose entries come from a menu's items or from a list in a data source,
 * which replaces them whenever it changes. The user's choice is published as an index from 0, and
 * a change of that value selects the item in return. The control has to exist before fillCombo,
 * which hands it a new menu each time.
 */
#include "Source/Framework/Controls/ComboBox.h"

#include "Platform/Basics/Text.h"
#include "Platform/Menus/Menus.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Program/StartFacts.h"

namespace Tessary::Umbrane::Framework {

ComboBox::ComboBox(Object* parent, const Attributes& attributes) : CaptionedControl(parent, attributes) {
    attributes.read("menu", menuID);
}

void ComboBox::create() {
    // Lets the Control Manager make the pop-up without a menu; fillCombo supplies one afterwards.
    constexpr int16_t kMenuComesLater = -12345;
    const ::Rect place = controlRect();
    if (CreatePopupButtonControl(getWindowRef(), &place, nullptr, kMenuComesLater, false, -1, 1, 0, &control) != noErr)
        return;
    installControlEventHandler({{kEventClassCommand, kEventCommandProcess}});
    useSmallFont();
    if (menuID != -1) fillCombo(getItemsFromMenuID());
    if (IDataSource* entries = DataSourceRegistry::instance().find(dataSourceName))
        entries->registerForChangeNotifications(&entriesListener, true);
    createLabel();
    Object::create();
}

ComboBox::Entries ComboBox::getItemsFromMenuID() const {
    const ResFileScope texts(main_rsrcid);
    const int16_t id = GetMenuIDFromMap(menuID);
    const MenuRef menu = id > 0 ? GetMenu(id) : nullptr;
    Entries entries;
    for (int16_t item = 1; menu && item <= CountMenuItems(menu); ++item) {
        Str255 text;
        GetMenuItemText(menu, item, text);
        // Items without text are left out, so the published index counts the entries kept, not the
        // items of the original menu.
        if (text[0] != 0) entries.emplace_back(std::string(TextOf(text)));
    }
    return entries;
}

void ComboBox::fillCombo(const Entries& entries) {
    MenuRef menu = nullptr;
    if (CreateNewMenu(-1, 0, &menu) != noErr) return;
    for (const TQzDynamicString& entry : entries)
        AppendMenuItemText(menu, PStr(entry.StrGet()));
    // The control takes over the menu under this tag, so it isn't disposed of here.
    SetControlData(control, kControlEntireControl, kControlPopupButtonOwnedMenuRefTag, sizeof menu, &menu);
}

void ComboBox::DynamicEntriesListener::onSourceChanged(const IDataSource* source) {
    const Entries* entries = valueOf<Entries>(source);
    if (!entries) return;
    combo.fillCombo(*entries);
    // The new menu knows nothing of the choice, so the source's value is set once more.
    combo.onSourceChanged(combo.getDataSource());
}

void ComboBox::onSourceChanged(const IDataSource* source) {
    if (const int16_t* index = valueOf<int16_t>(source); index && control) SetControl32BitValue(control, *index + 1);
}

OSStatus ComboBox::controlEventHandler(EventHandlerCallRef, EventRef event) {
    const auto command = EventParameter<HICommand>(event, kEventParamDirectObject, typeHICommand);
    // Menu items count from 1: the third is published as 2, and onSourceChanged adds the 1 back.
    publish(static_cast<int16_t>(command.menu.menuItemIndex - 1));
    return noErr; // no menu of the bar was meant
}

} // namespace Tessary::Umbrane::Framework
