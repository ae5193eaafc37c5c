/*
 * Builds the objects of the layout files while the XML parser reads them, and later addresses them
 * as a whole. The start of an element constructs an object through the registry and pushes it on a
 * stack, where the elements inside it find their parent; the end completes the object and pops it.
 * Objects without a parent are owned by the single factory, which instance() makes on first use.
 * The functions at the end go through these to send messages and to measure the edges.
 */
#include "Source/Framework/ItemFactory.h"

#include "Platform/Basics/Files.h"
#include "Source/Core/FileTypes.h"
#include "Source/Core/XmlReader.h"
#include "Source/Framework/Controls/BackgroundWindow.h"
#include "Source/Framework/Controls/BrushList.h"
#include "Source/Framework/Controls/ComboBox.h"
#include "Source/Framework/Controls/Drawer.h"
#include "Source/Framework/Controls/Flyout.h"
#include "Source/Framework/Controls/LabelAndCheckBox.h"
#include "Source/Framework/Controls/MacButton.h"
#include "Source/Framework/Controls/Palette.h"
#include "Source/Framework/Controls/Slider.h"
#include "Source/Framework/Controls/Tabs.h"
#include "Source/Framework/Controls/TrackerBrushes.h"
#include "Source/Framework/Group.h"
#include "Source/Workspaces/ContentsManager.h"

namespace Tessary::Umbrane::Framework {

namespace {

ItemFactory* theFactory = nullptr;

template <class Kind>
Object* construct(Object* parent, const Attributes& attributes) {
    return new Kind(parent, attributes);
}

bool isLayoutFile(const FolderEntry& entry) {
    // The last dot counts, and case does not: "Tools.XML" is a layout, "tools.xml.old" is not.
    const size_t dot = entry.name.rfind('.');
    return !entry.isFolder && dot != std::string::npos && strcasecmp(entry.name.c_str() + dot, ".xml") == 0;
}

} // namespace

ItemFactory::ItemFactory()
    : registry{
          {"palette", construct<Palette>},     {"background-window", construct<Background_Window>},
          {"group", construct<Group>},         {"divider", construct<Divider>},
          {"button", construct<Mac::Button>},  {"flyout", construct<Flyout>},
          {"slider", construct<Slider>},       {"masked-edit", construct<MaskedEdit>},
          {"label", construct<Label>},         {"checkbox", construct<CheckBox>},
          {"combo", construct<ComboBox>},      {"drawer", construct<Drawer>},
          {"tabs", construct<Tabs>},           {"brushlist", construct<BrushList>},
          {"brush-mru", construct<Brush_MRU>},
      } {}

ItemFactory* ItemFactory::instance() {
    if (!theFactory) theFactory = new ItemFactory;
    return theFactory;
}

// The pointer is cleared before the objects are destroyed; an instance() after that makes a new
// factory without containers.
void ItemFactory::shutdown() { delete std::exchange(theFactory, nullptr); }

void ItemFactory::initialize() {
    const ContentsManager& contents = *ContentsManager::GetInstance();
    if (!contents.IsInitialized()) return;
    const FSRef layouts = contents.GetFSRef(ContentDomain::Layouts);
    TQzStringUTF8 folder;
    std::vector<FolderEntry> entries;
    if (!GetPathFromFSRef(folder, &layouts) || ListFolder(folder.UTF8(), &entries) != noErr) return;
    // The result of load() is not looked at, so a file that fails does not keep the next ones from
    // being built.
    for (const FolderEntry& entry : entries)
        if (isLayoutFile(entry)) instance()->load(TQzStringUTF8::FromUTF8(folder.UTF8() + '/' + entry.name));
}

bool ItemFactory::load(const TQzStringUTF8& path) {
    // A file that broke off leaves its open elements here; they would become parents of what the
    // next file holds.
    open.clear();
    return XML::parseXML(nullptr, path, readXMLNodeStart, readXMLNodeEnd, this);
}

Object* ItemFactory::createObject(const char* name, const char** attributes) {
    const auto kind = registry.find(name);
    if (kind == registry.end()) return nullptr;
    // Elements that made no object are passed over: for a button inside an unknown element inside
    // a palette the stack is palette, null, and the button's parent is the palette.
    const auto around = std::find_if(open.rbegin(), open.rend(), [](const Object* object) { return object; });
    Object* parent = around == open.rend() ? nullptr : *around;
    Object* made = kind->second(parent, Attributes(attributes));
    if (made && !parent) containers.emplace_back(made);
    return made;
}

void ItemFactory::readXMLNodeStart(void* factory, const char* name, const char** attributes) {
    auto& self = *static_cast<ItemFactory*>(factory);
    Object* made = self.createObject(name, attributes);
    // Null is pushed as well, so that each end of an element pops its own entry.
    self.open.push_back(made);
    if (!made) return;
    // The object is created before the elements inside it are read, so children can rely on the
    // native side of their parent, such as its window.
    made->preCreate();
    made->create();
}

void ItemFactory::readXMLNodeEnd(void* factory, const char*) {
    auto& self = *static_cast<ItemFactory*>(factory);
    // By now the children have had their own creationComplete(), which lets a group add up their
    // final sizes.
    if (Object* finished = self.open.back()) finished->creationComplete();
    self.open.pop_back();
}

void ItemFactory::notify(const std::string& message, const Attributes& parameters) {
    for (const auto& container : containers)
        container->notify(message, parameters);
}

} // namespace Tessary::Umbrane::Framework

using Tessary::Umbrane::Framework::ItemFactory;
using Tessary::Umbrane::Framework::Object;

static bool layouts_put_away = false;

bool LayoutsArePutAway() { return layouts_put_away; }

void PutLayoutsAway(bool away) {
    // The flag changes before the message goes out, so objects that ask LayoutsArePutAway() on
    // hearing it get the new state. A call that changes nothing sends nothing.
    if (std::exchange(layouts_put_away, away) != away)
        NotifyLayouts(Tessary::Umbrane::Framework::Messages::kMainFrame_ResizeComplete);
}

Rect DockedMargins() {
    Rect margins;
    if (layouts_put_away) return margins;
    for (const auto& container : ItemFactory::instance()->getContainers()) {
        // The widest container decides, they are not added: two at the left of 60 and 80 give 80.
        // One that is anchored to both left and top counts for both edges.
        const auto take = [&](int16_t& margin, Object::Anchor anchor, Object::Dock dock, int32_t size) {
            if ((container->getAnchorStyle() & anchor) || container->getDockStyle() == dock)
                margin = std::max(margin, static_cast<int16_t>(size));
        };
        const auto whole = container->getCompleteBounds();
        take(margins.left, Object::kLeft, Object::Dock::Left, whole.width);
        take(margins.top, Object::kTop, Object::Dock::Top, whole.height);
        take(margins.right, Object::kRight, Object::Dock::Right, whole.width);
    }
    return margins;
}

void NotifyLayouts(const char* message) { ItemFactory::instance()->notify(message); }
