// What the buttons of custom palettes run: a menu item, or taking up one item of a library. Texts are Mac Roman.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Source/ContentLibraries/LibraryKinds.h"

#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>
#include <string>

class CDropDownListControl;
struct palette_obj;

namespace Tessary::Umbrane::Commands {

class CCommand {
public:
    virtual ~CCommand() = default;
    virtual const char* GetCommandName() const { return ""; } // of its class
    virtual void Execute() = 0;
    // As lines that end with a carriage return. The first names the class, and is read by whoever makes the command.
    virtual void Serialize(std::ostream& out) const;
    virtual bool Deserialize(std::istream&) { return true; }
};

class CCustomPalCommand : public CCommand {
public:
    explicit CCustomPalCommand(std::string_view itsName = {}, std::string_view displayName = {})
        : name(itsName), display_name(displayName) {}

    void Serialize(std::ostream& out) const override;
    bool Deserialize(std::istream& in) override;
    // As its button comes and goes, so that the button follows the state of the program.
    virtual void AddToUpdateTable(palette_obj*) {}
    virtual void RemoveFromUpdateTable(palette_obj*) {}
    virtual Handle GetIcon(); // that of its item in the selector; null for none
    virtual CDropDownListControl* getSelector() const { return nullptr; }

    const std::string& GetName() const { return name; }
    const std::string& GetToolTip() const { return display_name; }

    int16_t row = -1, column = -1; // of its cell on the card; -1 while it is not placed
    int16_t span = 0;              // cells across

protected:
    std::string name; // the key of a library's item, or the text of the button
    std::string display_name;

private:
    OwnedHandle icon;
};

class CCmdMenuCmd : public CCustomPalCommand {
public:
    explicit CCmdMenuCmd(std::string_view text = {}, std::string_view toolTip = {}, std::string_view itsFunction = {})
        : CCustomPalCommand(text, toolTip), function(itsFunction) {}

    const char* GetCommandName() const override { return "Tessary::Umbrane::Commands::CCmdMenuCmd"; }
    void Execute() override;
    void Serialize(std::ostream& out) const override;
    bool Deserialize(std::istream& in) override;
    void AddToUpdateTable(palette_obj* button) override;
    void RemoveFromUpdateTable(palette_obj* button) override;
    const std::string& GetFunc() const { return function; } // a function's name, or a command's GUID

private:
    std::string function;
};

// --- Items of libraries. Their library is opened first, when another one is current.

class CCustomPalLibCommand : public CCustomPalCommand {
public:
    explicit CCustomPalLibCommand(std::string_view file = {}, std::string_view key = {},
                                  std::string_view displayName = {})
        : CCustomPalCommand(key, displayName), library(file) {}

    void Serialize(std::ostream& out) const override;
    bool Deserialize(std::istream& in) override;

protected:
    std::string library;
};

template <LibraryKind kind>
class CCmdSetLibraryItem : public CCustomPalLibCommand {
public:
    using CCustomPalLibCommand::CCustomPalLibCommand;
    const char* GetCommandName() const override;
    void Execute() override;
    CDropDownListControl* getSelector() const override;
};
using CCmdSetPaper = CCmdSetLibraryItem<LibraryKind::Papers>;
using CCmdSetPattern = CCmdSetLibraryItem<LibraryKind::Patterns>;
using CCmdSetGrad = CCmdSetLibraryItem<LibraryKind::Gradients>;
using CCmdSetWeave = CCmdSetLibraryItem<LibraryKind::Weaves>;
using CCmdSetNozzle = CCmdSetLibraryItem<LibraryKind::Nozzles>;
// One of these five, for an item of the current library.
std::unique_ptr<CCommand> make_library_command(LibraryKind kind, std::string_view key, std::string_view displayName);

class CCmdSetBrush : public CCustomPalLibCommand {
public:
    // Without a variant it keeps the one that its category gives the first time.
    explicit CCmdSetBrush(std::string_view file = {}, std::string_view category = {}, std::string_view displayName = {},
                          std::string_view itsVariant = {})
        : CCustomPalLibCommand(file, category, displayName), variant(itsVariant) {}

    const char* GetCommandName() const override { return "Tessary::Umbrane::Commands::CCmdSetBrush"; }
    void Execute() override;
    void Serialize(std::ostream& out) const override;
    bool Deserialize(std::istream& in) override;
    CDropDownListControl* getSelector() const override;

private:
    std::string variant;
};

class CCmdSetBrushLook : public CCustomPalLibCommand {
public:
    using CCustomPalLibCommand::CCustomPalLibCommand;
    const char* GetCommandName() const override { return "Tessary::Umbrane::Commands::CCmdSetBrushLook"; }
    void Execute() override;
    CDropDownListControl* getSelector() const override;
};

class CCmdDoScript : public CCustomPalLibCommand {
public:
    using CCustomPalLibCommand::CCustomPalLibCommand;
    const char* GetCommandName() const override { return "Tessary::Umbrane::Commands::CCmdDoScript"; }
    void Execute() override;
    void AddToUpdateTable(palette_obj* button) override;
    void RemoveFromUpdateTable(palette_obj* button) override;
    CDropDownListControl* getSelector() const override;
};

// Makes commands by the names of their classes.
class CCommandMgr {
public:
    using Creator = std::unique_ptr<CCommand> (*)();

    static CCommandMgr* getInstance(); // knows all of the above
    void AddCommand(const char* name, Creator creator) { creators[name] = creator; }
    std::unique_ptr<CCommand> Read(std::istream& in) const; // what Serialize wrote; null for anything else

private:
    std::map<std::string, Creator> creators;
};

} // namespace Tessary::Umbrane::Commands
