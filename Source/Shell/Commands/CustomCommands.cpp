/*
 * Turns the buttons of custom palettes into command objects that can be written as text, read back
 * and executed. Each class writes its base's lines first and then its own, and Deserialize takes
 * them in the same order. CCommandMgr::Read takes the leading class name, makes an empty command
 * from it and lets that command read the rest. Executing a library item first makes its library
 * current, looking for the file if another one is open, and then selects the item by key.
 * Selectors supply the icon when a command holds none.
 */
#include "Source/Shell/Commands/CustomCommands.h"

#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Dialogs/Progress.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/Lists/ScriptSelector.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/FunctionDispatcher.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Scripting/Controls.h"
#include "Source/Workspaces/ContentFiles.h"

#include <cstdio>
#include <filesystem>
#include <istream>
#include <ostream>

namespace Tessary::Umbrane::Commands {

namespace {

// Ends each line that is written and is the delimiter ReadLine looks for, so changing it would
// make text that is already stored unreadable.
constexpr char kEndOfLine = '\r';
constexpr size_t kLongestLine = 255, kLongestName = 63, kLongestText = 254;

// A line of at most `longest` characters, of which `kept` are taken.
bool ReadLine(std::istream& in, std::string& text, size_t longest, size_t kept) {
    // Has room for kLongestLine characters and the closing null, so callers must not pass a larger
    // `longest`.
    char line[kLongestLine + 1];
    // getline fails when more than `longest` characters come before the delimiter. The eof test
    // also refuses a last line that lacks its '\r', so truncated text is not taken as complete. An
    // empty line that is properly ended is accepted.
    if (!in.getline(line, static_cast<std::streamsize>(longest + 1), kEndOfLine) || in.eof()) return false;
    // Characters beyond `kept` are dropped, though the stream has moved past the whole line. A
    // name line of 100 characters gives its first 63, and the next read starts at the following
    // line.
    text = std::string_view(line).substr(0, kept);
    return true;
}

// A file of that name and kind anywhere among what ships, else its place in the user's folder.
LibraryPlace FindLibrary(LibraryKind kind, const std::string& name) {
    namespace fs = std::filesystem;
    // Serves for its two parts: the parent is the folder where the search starts, and the filename
    // is what entries are compared with.
    const fs::path wanted = library_in(ContentDomain::Resources, name).path();
    std::error_code error;
    // The error_code overloads keep a folder that can't be read from throwing. An error, the end
    // of the tree or test_abort ends the walk, and the user's folder is then the answer.
    for (fs::recursive_directory_iterator entry(wanted.parent_path(), error), end;
         !error && entry != end && !test_abort(); entry.increment(error)) {
        FSSpec file;
        FInfo info;
        // The name is compared first, so file information is fetched just for matches. The type
        // test passes over a file of the same name that belongs to another kind of library.
        if (entry->path().filename() == wanted.filename() && SpecFromPath(entry->path().string(), &file) == noErr &&
            FSpGetFInfo(&file, &info) == noErr && info.fdType == get_library_ostype(kind))
            return LibraryPlace::of(file);
    }
    // Returned without testing that a file exists there. The Execute methods find that out when
    // opening the library fails.
    return library_in(ContentDomain::User, name);
}

// Maps each class's own command name to a function that makes an empty object of it. The classes
// therefore need a default constructor, and a class left out of the list can be written but not
// read back.
template <class... Commands>
CCommandMgr WithCommands() {
    CCommandMgr manager;
    (manager.AddCommand(Commands().GetCommandName(),
                        []() -> std::unique_ptr<CCommand> { return std::make_unique<Commands>(); }),
     ...);
    return manager;
}

} // namespace

// --- As text

void CCommand::Serialize(std::ostream& out) const { out << GetCommandName() << kEndOfLine; }

// The class name comes first because Read needs it to pick the class. Column 2, row 0 and span 1
// are written as "2*0*1".
void CCustomPalCommand::Serialize(std::ostream& out) const {
    CCommand::Serialize(out);
    serialize_pic(icon.get(), out);
    out << name << kEndOfLine << display_name << kEndOfLine << column << '*' << row << '*' << span << kEndOfLine;
}

// Starts after the class name, which Read has already consumed. The icon must be read first to
// bring the stream to the text lines. A false result can leave some fields already changed, so the
// object should then be discarded.
bool CCustomPalCommand::Deserialize(std::istream& in) {
    icon.reset(deserialize_pic(in));
    std::string place;
    // The three numbers must all be converted: "2*0*1" gives 3 and passes, while "2*0" gives 2 and
    // fails the whole command.
    return ReadLine(in, name, kLongestLine, kLongestName) && ReadLine(in, display_name, kLongestLine, kLongestText) &&
           ReadLine(in, place, kLongestLine, kLongestLine) &&
           std::sscanf(place.c_str(), "%hd*%hd*%hd", &column, &row, &span) == 3;
}

void CCmdMenuCmd::Serialize(std::ostream& out) const {
    CCustomPalCommand::Serialize(out);
    out << function << kEndOfLine;
}
bool CCmdMenuCmd::Deserialize(std::istream& in) {
    return CCustomPalCommand::Deserialize(in) && ReadLine(in, function, kLongestLine, kLongestName);
}

void CCustomPalLibCommand::Serialize(std::ostream& out) const {
    CCustomPalCommand::Serialize(out);
    out << library << kEndOfLine;
}
bool CCustomPalLibCommand::Deserialize(std::istream& in) {
    // A library line of more than 62 characters fails the read, whereas a long item name is
    // shortened.
    return CCustomPalCommand::Deserialize(in) && ReadLine(in, library, kLongestName - 1, kLongestName);
}

void CCmdSetBrush::Serialize(std::ostream& out) const {
    CCustomPalLibCommand::Serialize(out);
    out << variant << kEndOfLine;
}
bool CCmdSetBrush::Deserialize(std::istream& in) {
    // An empty variant line is valid, and Execute fills it in later.
    return CCustomPalLibCommand::Deserialize(in) && ReadLine(in, variant, kLongestText, kLongestText);
}

CCommandMgr* CCommandMgr::getInstance() {
    // Built on the first call and kept for the rest of the run. A new command class has to be
    // added to this list before Read can make it.
    static CCommandMgr manager = WithCommands<CCmdSetBrush, CCmdSetPaper, CCmdSetPattern, CCmdSetGrad, CCmdSetWeave,
                                              CCmdSetNozzle, CCmdSetBrushLook, CCmdDoScript, CCmdMenuCmd>();
    return &manager;
}

std::unique_ptr<CCommand> CCommandMgr::Read(std::istream& in) const {
    std::string name;
    // An unknown class name gives nullptr with just that line consumed, so the stream then stands
    // inside the command's data and not at the next command.
    if (!ReadLine(in, name, kLongestLine, kLongestLine) || !creators.contains(name)) return nullptr;
    std::unique_ptr<CCommand> command = creators.at(name)();
    // The caller owns the result. A command that could not be read completely is destroyed here.
    return command->Deserialize(in) ? std::move(command) : nullptr;
}

// --- Menu items

void CCmdMenuCmd::Execute() { function_dispatcher(PStr(function), nullptr, 0, 0); }

// Enters the button in two places, both under `function`. That text must stay the same until
// RemoveFromUpdateTable, which uses it to find the entry in the update table.
void CCmdMenuCmd::AddToUpdateTable(palette_obj* button) {
    if (!button) return;
    RemoveFromUpdateTable(button); // a push button has joined by itself
    register_for_menu_update(nullptr, 0, button, function);
    update_table_manager(true, function, button);
}

void CCmdMenuCmd::RemoveFromUpdateTable(palette_obj* button) {
    if (!button) return;
    unregister_from_menu_update(nullptr, 0, button);
    update_table_manager(false, function, button);
}

// --- Items of libraries

Handle CCustomPalCommand::GetIcon() {
    // The selector is asked for just when there is no icon yet. Its picture is duplicated because
    // the command owns what it holds, and the copy is kept for later calls. The returned handle
    // still belongs to the command, and is null if there is neither icon nor selector.
    if (const CDropDownListControl* selector = icon ? nullptr : getSelector())
        icon.reset(duplicate_pic(selector->GetIcon(selector->GetIndexByKey(name))));
    return icon.get();
}

template <LibraryKind kind>
const char* CCmdSetLibraryItem<kind>::GetCommandName() const {
    // These strings are the keys in stored text, so renaming one makes older text unreadable.
    // Nozzles are the fallback, so a further kind needs its own branch.
    return kind == LibraryKind::Papers      ? "Tessary::Umbrane::Commands::CCmdSetPaper"
           : kind == LibraryKind::Patterns  ? "Tessary::Umbrane::Commands::CCmdSetPattern"
           : kind == LibraryKind::Gradients ? "Tessary::Umbrane::Commands::CCmdSetGrad"
           : kind == LibraryKind::Weaves    ? "Tessary::Umbrane::Commands::CCmdSetWeave"
                                            : "Tessary::Umbrane::Commands::CCmdSetNozzle";
}

template <LibraryKind kind>
void CCmdSetLibraryItem<kind>::Execute() {
    getSelector(); // weaves are opened when they are first wanted
    // The library is switched just when its name differs from the open one. If that fails, the
    // current item stays selected.
    if (current_library(kind).name != library && !switch_library(kind, FindLibrary(kind, library))) return;
    // Selecting the current item again is skipped. This test has to follow the switch, since the
    // same key may exist in both libraries.
    if (current_item_name(kind) == name) return;
    goto_library_item(kind, name);
}

template <LibraryKind kind>
CDropDownListControl* CCmdSetLibraryItem<kind>::getSelector() const {
    return &library_selector(kind);
}

// The members are defined in this source file, so each kind that is used must be instantiated here
// to be linkable elsewhere.
template class CCmdSetLibraryItem<LibraryKind::Papers>;
template class CCmdSetLibraryItem<LibraryKind::Patterns>;
template class CCmdSetLibraryItem<LibraryKind::Gradients>;
template class CCmdSetLibraryItem<LibraryKind::Weaves>;
template class CCmdSetLibraryItem<LibraryKind::Nozzles>;

std::unique_ptr<CCommand> make_library_command(LibraryKind kind, std::string_view key, std::string_view displayName) {
    // The command remembers the library open at this moment, so Execute can return to it after
    // another has been opened.
    const std::string file = current_library(kind).name;
    switch (kind) {
    case LibraryKind::Papers:
        return std::make_unique<CCmdSetPaper>(file, key, displayName);
    case LibraryKind::Patterns:
        return std::make_unique<CCmdSetPattern>(file, key, displayName);
    case LibraryKind::Gradients:
        return std::make_unique<CCmdSetGrad>(file, key, displayName);
    case LibraryKind::Weaves:
        return std::make_unique<CCmdSetWeave>(file, key, displayName);
    case LibraryKind::Nozzles:
        return std::make_unique<CCmdSetNozzle>(file, key, displayName);
    default:
        // Kinds without a command class here, such as Looks and Portfolio, give nullptr, so
        // callers must test the result.
        return nullptr;
    }
}

void CCmdSetBrush::Execute() {
    // If the variant can't be reached, neither the tool nor the command changes.
    if (!address_variant(library, name, variant, true)) return;
    set_tool(ToolNumber::Brush);
    if (!variant.empty()) return;
    // A command made without a variant adopts the one now selected, along with its display name.
    // Later runs ask for that variant, and Serialize stores it.
    variant = CVariantSelector::getInstance()->GetSelectedKey();
    display_name = CVariantSelector::getInstance()->GetSelectedDisplayName();
}

CDropDownListControl* CCmdSetBrush::getSelector() const { return CBrushSelector::getInstance(); }

void CCmdSetBrushLook::Execute() {
    // A failed opening ends the command before any look is chosen.
    if (GetBrushLooksFileName() != library && !open_brush_looks_file(FindLibrary(LibraryKind::Looks, library))) return;
    goto_brush_look_by_key(name); // also the current one: its brush may be another by now
}

CDropDownListControl* CCmdSetBrushLook::getSelector() const { return look_selector(); }

// Scripts are played from the library that is open, whichever the command was made of.
void CCmdDoScript::Execute() { play_named_script(PStr(name)); }

// The button is listed under the common ScriptPlay category and not under a function of its own,
// and removal must name the same category.
void CCmdDoScript::AddToUpdateTable(palette_obj* button) {
    if (button) update_table_manager(true, UpdateCategory::ScriptPlay, button);
}
void CCmdDoScript::RemoveFromUpdateTable(palette_obj* button) {
    if (button) update_table_manager(false, UpdateCategory::ScriptPlay, button);
}
CDropDownListControl* CCmdDoScript::getSelector() const { return CScriptSelector::getInstance(); }

} // namespace Tessary::Umbrane::Commands
