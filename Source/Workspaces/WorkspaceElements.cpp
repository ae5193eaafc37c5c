/*
 * Builds a tree of what the workspace shows, merges it with a saved XML file, and writes it back.
 * The root's constructor goes down as far as the libraries; a list is read when
 * getViewableChildren is first called on its element. Settings loaded for items that are not
 * listed yet wait in stubs, and AddChild puts the live element in the stub's place once the list
 * is read. So Load belongs before the first reading, or the order in the file is not taken over.
 * Names given by the user are not held in the elements but in two shared tables, which are reached
 * by the parent's class, its key and the item's own key.
 */
#include "Source/Workspaces/WorkspaceElements.h"

#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/PortfolioItems.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/XmlReader.h"
#include "Source/Core/XmlText.h"
#include "Source/Framework/Controls/CategoryNames.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Framework/MacEvents.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceManager.h"

using Tessary::Umbrane::XML::Node;

namespace {

const std::string kLibrary = "brushlibrary", kCategory = "brushcategory";

std::string group_name(int16_t index) { return IndexedString(1005, index); }

// The file is in UTF-8, so attributes are converted here before they are compared with keys of the
// live tree.
std::string from_attribute(const Node& node, const char* name) {
    return std::string(TQzStringUTF8::FromUTF8(node.attributes[name]));
}

// The base class refuses new names and ignores setVisible. Without these overrides LoadFromNode
// could not put the file's settings into a stub, and the next save would write defaults in their
// place.
class CWSMElementStub : public CWSMElement {
public:
    using CWSMElement::CWSMElement;
    bool canRename() const override { return true; }
    void setVisible(bool shown) override { visible = shown; }
    bool isStubElement() const override { return true; }
};

// Keeps the base's setVisible, which does nothing: a group stays visible whatever its node in the
// file says.
class CWSMGroup : public CWSMElement {
public:
    CWSMGroup(const char* className, const char* key, int16_t title) : CWSMElement(className, key), title(title) {}
    std::string getName() const override { return group_name(title); }
    bool isExpandable() const override { return true; }

private:
    int16_t title;
};

// An item, which an unfiltered list of its library draws.
class CWSMListElement : public CWSMElement {
public:
    CWSMListElement(std::string className, std::string key, CDropDownListControl& list)
        : CWSMElement(std::move(className), std::move(key)), list(list) {}

    std::string getName() const override { return GivenName().value_or(list.GetShownName(Cell().v)); }
    bool canRename() const override { return true; }
    // The key stays as it is. The base records the name in the shared table, and the list is told
    // as well because it is the list that draws the row.
    void setName(const std::string& name) override {
        CWSMElement::setName(name);
        list.setName(getKey(), name);
    }
    void setVisible(bool shown) override { visible = shown; }

    void drawListItem(const Rect& row, bool selected, WindowRef window) override {
        list.OnListDraw(selected, row, Cell(), window);
        DrawBrush(inset_rect(make_rect(row.top, row.left, row.bottom, row.left + RectHeightOf(row)), 2, 2));
        Look::checkBox(inset_rect(VisibilityBox(row), 6, 6), "", {.on = visible}, Look::dialogFont());
    }
    void drawPreview(const Rect& area, WindowRef window) override {
        if (!DrawBrush(area)) list.DrawPreview(area, Cell(), window, previewMode);
    }
    // The whole square at the right end of the row takes the click, though the box is drawn 6
    // smaller on each side. With a row 40 high whose right edge is at 300, clicks from 260 on
    // count. False means that the click was not used.
    bool click(Point where, const Rect& row) override {
        const Rect box = VisibilityBox(row);
        if (!PtInRect(where, &box)) return false;
        visible = !visible;
        return true;
    }

private:
    static Rect VisibilityBox(const Rect& row) {
        return make_rect(row.top, row.right - RectHeightOf(row), row.bottom, row.right);
    }
    // Brushes have a picture in place of an icon.
    bool DrawBrush(const Rect& area) const {
        const auto* cell = list.GetCellWithPictures(Cell().v);
        if (!cell || !cell->preview_picture) return false;
        Tessary::Umbrane::Framework::Mac::drawImage(area, cell->preview_picture->GetPicture());
        return true;
    }
    // Looked up by key at each use, since swapChildren reorders the elements but not the list's
    // rows.
    Point Cell() const { return {static_cast<int16_t>(list.GetIndexByKey(getKey())), 0}; }

    // Owned by the parent element, as a member of its derived class. Such members are destroyed
    // before the base's children, so a destructor here must not touch the list.
    CDropDownListControl& list;
};

using OwnedList = std::unique_ptr<CDropDownListControl>;

// Does more than read: it also sets the right margin, on the side where the visibility box is
// drawn.
std::vector<std::string> keys_of(CDropDownListControl& list) {
    list.SetRightMargin(Look::kPictureRowHeight);
    std::vector<std::string> keys;
    for (int i = 0; i < list.GetCellCount(); ++i)
        keys.push_back(list.GetKey(i));
    return keys;
}

// Whole strokes would leave no room for their names.
struct SmallPicturesOfVariants : CVariantSelector {
    SmallPicturesOfVariants() { list_mode = ListMode::List; }
};

class CWSMBrushCategory : public CWSMListElement {
public:
    CWSMBrushCategory(std::string key, std::string library, CDropDownListControl& categories)
        : CWSMListElement(kCategory, std::move(key), categories), library(std::move(library)) {}

private:
    // The elements refer to `variants`, so it is filled before they are made, and has to stay in
    // place as long as they live.
    void loadChildren() override {
        variants.ResetData(library, getKey());
        for (const std::string& variant : keys_of(variants))
            AddChild(std::make_unique<CWSMListElement>("variant", variant, variants));
    }

    std::string library;
    SmallPicturesOfVariants variants;
};

class CWSMBrushLibrary : public CWSMElement {
public:
    explicit CWSMBrushLibrary(std::string name) : CWSMElement(kLibrary, std::move(name)) {}
    bool isExpandable() const override { return true; }

private:
    // Reads the categories alone. Their variants wait until getViewableChildren is called on the
    // category itself.
    void loadChildren() override {
        categories = std::make_unique<CBrushSelector>();
        categories->ResetData(getKey());
        for (const std::string& category : keys_of(*categories))
            AddChild(std::make_unique<CWSMBrushCategory>(category, getKey(), *categories));
    }

    // Null until the children are loaded, so that building the tree makes no selector.
    std::unique_ptr<CBrushSelector> categories;
};

// className is the tag in the file and also the parentClass of the items, and thus part of the key
// for their names. If it changes, nodes saved under the old one end up as stubs, and the list
// starts without its settings.
struct ListFacts {
    const char *className, *key, *itemClass;
    int16_t title;
    LibraryKind kind;
};
constexpr ListFacts kLibraries[] = {
    {"papers", "Papers", "paper", 2, LibraryKind::Papers},
    {"patterns", "Patterns", "pattern", 3, LibraryKind::Patterns},
    {"gradients", "Gradients", "gradient", 4, LibraryKind::Gradients},
    {"weaves", "Weaves", "weave", 5, LibraryKind::Weaves},
    {"looks", "Looks", "look", 6, LibraryKind::Looks},
    {"nozzles", "Nozzles", "nozzle", 7, LibraryKind::Nozzles},
};
constexpr ListFacts kPortfolios[] = {
    {"imageportfolio", "Images", "image", 11, LibraryKind::Portfolio},
    {"selectionportfolio", "Selections", "selection", 12, LibraryKind::Selections},
};

// The palettes show portfolios in lists of another kind.
class PortfolioList : public CDropDownListControl {
public:
    // Whatever is not Selections is read as the image portfolio, so whole_list sends just these
    // two kinds here.
    explicit PortfolioList(LibraryKind kind) {
        std::vector<std::unique_ptr<CellInfo>> found;
        if (kind == LibraryKind::Selections)
            for (const std::string& name : frisket_library_items())
                found.push_back(std::make_unique<CellInfo>(frisket_library_thumbnail(name), name));
        else
            for (const StoredItem& item :
                 portfolio_items(ContentsManager::GetInstance()->GetImagePortfolio()->GetPortfolioPort()))
                found.push_back(std::make_unique<CellInfo>(stored_item_icon(item).release(), item.name));
        SetCells(std::move(found));
    }
};

OwnedList whole_list(LibraryKind kind) {
    if (kind == LibraryKind::Portfolio || kind == LibraryKind::Selections) return std::make_unique<PortfolioList>(kind);
    return kind == LibraryKind::Looks ? unfiltered_look_list() : unfiltered_library_list(kind);
}

class CWSMLibraryList : public CWSMElement {
public:
    explicit CWSMLibraryList(const ListFacts& facts) : CWSMElement(facts.className, facts.key), facts(facts) {}
    std::string getName() const override { return group_name(facts.title); }

private:
    // Runs once for each element, which getViewableChildren sees to. A second run would replace
    // the list while elements whose items are gone from it still refer to the first one.
    void loadChildren() override {
        list = whole_list(facts.kind);
        for (const std::string& item : keys_of(*list))
            AddChild(std::make_unique<CWSMListElement>(facts.itemClass, item, *list));
    }

    // A reference, which holds because the tables above are static.
    const ListFacts& facts;
    OwnedList list;
};

} // namespace

// Items of different lists may be stored under the same name.
static std::string name_key(const std::string& listClass, const std::string& key, const std::string& category) {
    // A paper "Rough" is kept as "papers/Rough". For a variant the category takes the place of the
    // class: with a path to the category "Oils", the variant "Flat" becomes "Oils/Flat". The
    // library is split off and does not enter the key.
    std::string library, list = listClass;
    if (listClass == kCategory) CVariantWorkspacePath::Split(category, library, list);
    return list + '/' + key;
}

std::optional<std::string> name_given_by_user(const std::string& listClass, const std::string& key,
                                              const std::string& category) {
    // listClass is the class of what contains the item, so here the key is that of a brush
    // category. Categories have a table of their own.
    if (listClass == kLibrary) {
        const CCategoryNameLookupTable& names = *CCategoryNameLookupTable::getInstance();
        Str255 name;
        if (!names.isOverrideKey(key) || !names.getName(PStr(key), name)) return {};
        return std::string(TextOf(name));
    }
    std::string name;
    if (!CStringSubstitution::getInstance()->getOverrideValue(name_key(listClass, key, category), name)) return {};
    return name;
}

void forget_name_given_by_user(const std::string& listClass, const std::string& key, const std::string& category) {
    // Without a name there is nothing to forget, and the workspace's settings are not written for
    // nothing.
    if (!name_given_by_user(listClass, key, category)) return;
    if (listClass == kLibrary)
        CCategoryNameLookupTable::getInstance()->forgetName(key);
    else
        CStringSubstitution::getInstance()->forgetName(name_key(listClass, key, category));
    CWorkspaceManager::GetInstance()->SaveCurrentWorkspaceSettings();
}

// Empty for a kind that is in neither table.
static std::string class_of(LibraryKind kind) {
    for (const auto lists : std::initializer_list<std::span<const ListFacts>>{kLibraries, kPortfolios})
        for (const ListFacts& list : lists)
            if (list.kind == kind) return list.className;
    return {};
}

std::string item_name(LibraryKind kind, const std::string& key) {
    return name_given_by_user(class_of(kind), key).value_or(display_string(key));
}

// Suppose "Canvas" was renamed to "Linen". Asked for "Linen", this returns "Canvas", the key of
// the item to replace. Asked for "Canvas", it finds none shown under that name, sees that the key
// is taken, and returns "Canvas 2".
std::string new_key(const std::string& listClass, const std::string& name, const std::vector<std::string>& keys,
                    const std::string& category) {
    const auto shown = [&](const std::string& key) {
        return name_given_by_user(listClass, key, category).value_or(key);
    };
    if (const auto known = std::ranges::find(keys, name, shown); known != keys.end()) return *known;
    // Looks and selections are found by their names in small letters, too.
    const auto isTaken = [&](const std::string& key) {
        // A key is taken if a name is recorded for it, even when it is not among `keys`, for a new
        // item would appear under that name. It is also taken if an item has it, or if a renamed
        // item's key differs from it just in case: with "Canvas" renamed, "canvas" becomes "canvas
        // 2". Accents do count as a difference.
        return shown(key) != key || std::ranges::any_of(keys, [&](const std::string& other) {
                   return other == key || (shown(other) != other && EqualString(PStr(other), PStr(key), false, true));
               });
    };
    std::string key = name;
    // Numbers are added to the name as given, not to the last attempt: after "Canvas 2" comes
    // "Canvas 3".
    for (int number = 2; isTaken(key); ++number)
        key = name + ' ' + std::to_string(number);
    return key;
}

std::string new_key(LibraryKind kind, const std::string& name) {
    return new_key(class_of(kind), name, users_items(kind));
}

// Without keys there is no item to find, and a number is added only if the user has renamed what
// has that key. Otherwise the same name leads to the same key again.
std::string new_key_for_script(LibraryKind kind, const std::string& name) { return new_key(class_of(kind), name, {}); }

void CWSMElement::setName(const std::string& name) {
    if (!canRename()) return;
    // A category is recognised by its own class here, and by its parent's class in
    // name_given_by_user. Both must lead to the same table, or a name that was set would not be
    // found.
    if (className == kCategory)
        CCategoryNameLookupTable::getInstance()->setName(PStr(key), PStr(name));
    else
        CStringSubstitution::getInstance()->setDisplayString(name_key(parentClass, key, parentKey), name);
}

// Goes round the values 0, 1 and 2, so a mode added to PreviewMode needs a new divisor here.
void CWSMElement::togglePreviewDisplay() {
    previewMode = static_cast<PreviewMode>((static_cast<int>(previewMode) + 1) % 3);
}

// --- Children

std::vector<CWSMElement*> CWSMElement::getViewableChildren() {
    // `loaded` is set before the reading starts. Stubs are left out of the result but remain among
    // the children, so that they are saved. The pointers stay owned by this element.
    if (!std::exchange(loaded, true)) loadChildren();
    std::vector<CWSMElement*> live;
    for (const auto& child : children)
        if (!child->isStubElement()) live.push_back(child.get());
    return live;
}

std::vector<std::unique_ptr<CWSMElement>>::iterator CWSMElement::Child(const std::string& ofClass,
                                                                       const std::string& withKey) {
    return std::ranges::find_if(children, [&](auto& c) { return c->className == ofClass && c->key == withKey; });
}

void CWSMElement::AddChild(std::unique_ptr<CWSMElement> child) {
    // Must come first: GivenName and setName find the name through the parent's class and key.
    child->parentClass = className;
    child->parentKey = key;
    const auto equal = Child(child->className, child->key);
    if (equal == children.end()) return children.push_back(std::move(child));
    CWSMElement& old = **equal;
    // The settings go through the virtual setters, so a list element also passes the name on to
    // its list. The old element is read here and is destroyed by the last assignment.
    child->setVisible(old.visible);
    if (const auto name = old.GivenName()) child->setName(*name);
    child->substitutionTable = old.substitutionTable;
    child->substitutionIndex = old.substitutionIndex;
    // The old grandchildren come along, mostly stubs from the file. `loaded` does not, so the new
    // element still reads its own list and merges it into them.
    child->children = std::move(old.children);
    *equal = std::move(child);
}

// The order of the children is the order in which they are saved. Nothing happens if one of the
// two is not a child of this element.
void CWSMElement::swapChildren(const CWSMElement* a, const CWSMElement* b) {
    const auto one = Child(a->className, a->key), two = Child(b->className, b->key);
    if (one != children.end() && two != children.end()) std::iter_swap(one, two);
}

// Categories of the same name can be in several libraries, so a path must match the parent's key
// too. A wanted key that is not a path is compared as it is.
bool CWSMElement::Compare(const std::string& wantedClass, const std::string& wantedKey) const {
    if (className != wantedClass) return false;
    std::string library, category;
    if (className == kCategory && CVariantWorkspacePath::Split(wantedKey, library, category))
        return library == parentKey && category == key;
    return wantedKey.empty() || wantedKey == key;
}

// Goes depth first and reads no library: items of a list that is still unread are found just as
// stubs, if the file had them. With an empty key the first element of the class is returned.
CWSMElement* CWSMElement::FindInTree(const std::string& wantedClass, const std::string& wantedKey) {
    if (Compare(wantedClass, wantedKey)) return this;
    for (const auto& child : children)
        if (CWSMElement* found = child->FindInTree(wantedClass, wantedKey)) return found;
    return nullptr;
}

// --- The file

bool CWSMElement::LoadFromNode(const Node& node) {
    // Checked before anything is changed. Inner nodes are handed to a child with the same class
    // and key, so in effect this can fail for the topmost node alone.
    if (node.name != className || from_attribute(node, "key") != key) return false;
    const auto number = [&](const char* name, int otherwise) {
        return node.attributes[name].empty() ? otherwise : std::atoi(node.attributes[name].c_str());
    };
    // A node without the attribute counts as hidden, although new elements start out visible.
    setVisible(number("visible", 0) != 0);
    substitutionTable = number("substitution-table", -1);
    substitutionIndex = number("substitution-index", -1);
    // SaveToText writes an empty name for an item that was not renamed. It is skipped here and
    // does not remove a name that is already recorded.
    if (const std::string name = from_attribute(node, "name"); !name.empty()) setName(name);
    // The position is kept in the node's own list of children. The recursion moves that of the
    // inner node, not this one.
    for (const Node* inner = node.children.first(); inner; inner = node.children.next()) {
        const std::string innerKey = from_attribute(*inner, "key");
        if (Child(inner->name, innerKey) == children.end())
            AddChild(std::make_unique<CWSMElementStub>(inner->name, innerKey));
        // Looked up again because adding a child may move the vector's contents. If the file has a
        // node twice, the later one's visibility holds.
        if (!(*Child(inner->name, innerKey))->LoadFromNode(*inner)) return false;
    }
    return true;
}

void CWSMElement::SaveToText(std::string& text, const std::string& indent) const {
    // A brush library that was not found when the tree was built is dropped with all that is in
    // it. Other stubs are written, so settings of unread lists survive.
    if (className == kLibrary && isStubElement()) return;
    const std::string name = GivenName().value_or(key);
    text += indent + "<" + className + " key=\"" + TextForXml(key) + "\" visible=\"" + (visible ? "1" : "0") +
            "\" name=\"" + (name == key ? "" : TextForXml(name)) + "\"";
    // Both numbers are needed; -1 stands for none, as it does when the attributes are missing on
    // loading.
    if (substitutionTable != -1 && substitutionIndex != -1)
        text += " substitution-table=\"" + std::to_string(substitutionTable) + "\" substitution-index=\"" +
                std::to_string(substitutionIndex) + "\"";
    text += ">\n";
    for (const auto& child : children)
        child->SaveToText(text, indent + '\t');
    text += indent + "</" + className + ">\n";
}

// The libraries are listed but not opened. Groups are filled before they join the root, which
// works because a child takes just its direct parent's class and key.
CWSMRootElement::CWSMRootElement() : CWSMElement("document", "Root") {
    auto brushes = std::make_unique<CWSMGroup>("brushes", "Brushes", 9);
    for (const std::string& library : EnumerateBrushLibraries())
        brushes->AddChild(std::make_unique<CWSMBrushLibrary>(library));
    AddChild(std::move(brushes));
    const auto add = [this](std::unique_ptr<CWSMGroup> group, std::span<const ListFacts> lists) {
        for (const ListFacts& list : lists)
            group->AddChild(std::make_unique<CWSMLibraryList>(list));
        AddChild(std::move(group));
    };
    add(std::make_unique<CWSMGroup>("libraries", "Libraries", 1), kLibraries);
    add(std::make_unique<CWSMGroup>("portfolios", "Portfolios", 10), kPortfolios);
}

// Merges the file into the tree as it stands. If the file can't be read or its root doesn't fit,
// the tree stays unchanged.
bool CWSMRootElement::Load(const std::string& path) {
    Tessary::Umbrane::XML::Document file;
    return file.load(TQzStringUTF8::FromUTF8(path)) && file.root() && LoadFromNode(*file.root());
}

bool CWSMRootElement::Save(const std::string& path) const {
    std::string text = "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n";
    SaveToText(text, "");
    return ReplaceFileContents(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}) == noErr;
}
