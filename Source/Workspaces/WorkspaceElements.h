// What a workspace remembers of the libraries: which items each list shows, in which order and under which names. The
// tree mirrors the live libraries and is kept in "Workspace.xml". Texts are Mac Roman.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/Lists/DropDownList.h"

#include <functional>
#include <optional>

namespace Tessary::Umbrane::XML {
class Node;
}

// The name that the user gave in the current workspace to an item of the list of that class. Variants also need their
// category, or its CVariantWorkspacePath.
std::optional<std::string> name_given_by_user(const std::string& listClass, const std::string& key,
                                              const std::string& category = {});
// It was deleted: the next one with that key has a name of its own.
void forget_name_given_by_user(const std::string& listClass, const std::string& key, const std::string& category = {});
std::string item_name(LibraryKind kind, const std::string& key); // as the user has it

// What an item is kept as that the user calls so: as the one of `keys` that is shown under that name, which it
// replaces. One that was renamed keeps its first name as its key: the next one of that name gets a number that is free,
// lest it replaces the other.
std::string new_key(const std::string& listClass, const std::string& name, const std::vector<std::string>& keys,
                    const std::string& category = {});
std::string new_key(LibraryKind kind, const std::string& name);
std::string new_key_for_script(LibraryKind kind, const std::string& name); // which replaces what it made the last time

class CWSMElement {
public:
    CWSMElement(std::string className, std::string key) : className(std::move(className)), key(std::move(key)) {}
    virtual ~CWSMElement() = default;

    const std::string& getClass() const { return className; }
    const std::string& getKey() const { return key; }
    virtual std::string getName() const { return GivenName().value_or(display_string(key)); }
    virtual bool canRename() const { return false; }
    virtual void setName(const std::string& name);
    bool isVisible() const { return visible; }
    virtual void setVisible(bool) {}
    virtual bool isExpandable() const { return false; }
    // Stands for what the file mentions and no library has listed, so that its settings last.
    virtual bool isStubElement() const { return false; }

    // The live children, for which the library is read first.
    std::vector<CWSMElement*> getViewableChildren();
    // All of them as they are; no library is read.
    const std::vector<std::unique_ptr<CWSMElement>>& getStubChildren() const { return children; }
    // Takes the place and the settings of an equal child; a new one goes last.
    void AddChild(std::unique_ptr<CWSMElement> child);
    void swapChildren(const CWSMElement* a, const CWSMElement* b);
    // An empty key matches any element of the class; a brush category goes by its CVariantWorkspacePath.
    CWSMElement* FindInTree(const std::string& wantedClass, const std::string& wantedKey);

    // Into the current port.
    virtual void drawListItem(const Rect& row, bool selected, WindowRef window) {}
    virtual void drawPreview(const Rect& area, WindowRef window) {}
    virtual bool click(Point where, const Rect& row) { return false; }
    void togglePreviewDisplay();

    bool LoadFromNode(const Tessary::Umbrane::XML::Node& node);
    void SaveToText(std::string& text, const std::string& indent) const;

protected:
    virtual void loadChildren() {}
    std::optional<std::string> GivenName() const { return name_given_by_user(parentClass, key, parentKey); }

    bool visible = true;
    PreviewMode previewMode = PreviewMode::Natural;

private:
    bool Compare(const std::string& wantedClass, const std::string& wantedKey) const;
    std::vector<std::unique_ptr<CWSMElement>>::iterator Child(const std::string& ofClass, const std::string& withKey);

    std::string className, key, parentClass, parentKey;
    int substitutionTable = -1, substitutionIndex = -1;
    bool loaded = false;
    std::vector<std::unique_ptr<CWSMElement>> children;
};

class CWSMRootElement : public CWSMElement {
public:
    CWSMRootElement();
    bool isExpandable() const override { return true; }

    bool Load(const std::string& path);
    bool Save(const std::string& path) const; // the old file stays when this fails
};
