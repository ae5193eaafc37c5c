#include "Platform/Dialogs/Chooser.h"

#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

using namespace ChooserPaths;

namespace {

// Which a link into the network may lead to, though lists show it as a folder: they don't ask there.
bool isFile(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_regular_file(path, error);
}

// Who types the extension, too, has it twice.
std::string withOneExtension(const std::string& name) {
    const std::filesystem::path path(name), extension = path.extension();
    const bool twice = path.stem().extension() == extension && extension.native().size() > 1 &&
                       std::isalpha(static_cast<unsigned char>(extension.native()[1]));
    return twice ? path.stem().string() : name;
}

std::string fromHome(const std::string& path) {
    return path == "~" || path.starts_with("~/") ? FolderPath(kCurrentUserFolderType, false) + path.substr(1) : path;
}

std::string withoutEndSlash(std::string path) {
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    return path;
}

bool canBeName(const std::string& name) { return name.find('/') == name.npos && name != "." && name != ".."; }

void refuseFolder(const std::string& folder) {
    const std::string name = "\u201C" + folder + "\u201D.";
    AskQuestion(Look::Sign::caution, (isFolder(folder) ? "You may not open the folder " : "There is no folder ") + name,
                {"Go back"}, 1);
}

void refuseName(const std::string& name) {
    if (name.starts_with('/') && !name.ends_with('/')) return refuseFolder(parentOf(name));
    AskQuestion(Look::Sign::caution,
                "The name \u201C" + name + "\u201D can\u2019t be used. Please choose one without \u201C/\u201D.",
                {"Go back"}, 1);
}

} // namespace

// Says so when a path leads into a network folder that is lost: whoever asks the disk there waits for good.
bool NavChooser::answers(const std::string& path) {
    if (Answers(path)) return true;
    AskQuestion(Look::Sign::caution,
                "The network folder of \u201C" + nameOf(path) + "\u201D does not answer. Is the network connected?",
                {"Go back"}, 1);
    return false;
}

// Without its extension, in letters.
int16_t NavChooser::nameLength() const {
    const std::u32string name = UTF32FromUTF8(textOf(kName));
    const size_t dot = name.rfind('.');
    return static_cast<int16_t>(dot == 0 || dot == name.npos ? name.size() : dot);
}

// The extension stays when the user types another name.
void NavChooser::selectName() const { SelectDialogItemText(dialog, kName, 0, nameLength()); }

// The program's changes leave the caret where the user types.
void NavChooser::changeName(const std::string& name) {
    const std::u32string before = UTF32FromUTF8(textOf(kName)), now = UTF32FromUTF8(name);
    if (before == now) return;
    ControlEditTextSelectionRec caret{};
    GetControlData(field(kName), 0, kControlEditTextSelectionTag, sizeof caret, &caret, nullptr);
    const bool changedBehind = now.starts_with(before.substr(0, static_cast<size_t>(caret.selEnd)));
    const bool beforeExtension = caret.selEnd <= nameLength();
    setText(kName, name);
    if (GetDialogKeyboardFocusItem(dialog) != kName || !(changedBehind || beforeExtension)) return;
    const int16_t last = changedBehind ? caret.selEnd : nameLength();
    SelectDialogItemText(dialog, kName, std::min(caret.selStart, last), std::min(caret.selEnd, last));
}

// Who goes on in the list means what is chosen there.
bool NavChooser::pathTyped() const { return !hasFocus(files->control()) && textOf(kPath) != files->folder(); }

void NavChooser::accept() {
    const bool byKey = GetDialogKeyboardFocusItem(dialog) == kPath; // who presses Return there looks on
    if (pathTyped()) {
        if (!followPath()) return;
        if (byKey || purpose == Purpose::open) return goOnInFolder();
    }
    const std::vector<const FolderItem*> chosen = files->selection();
    const bool entersFolder = chosen.size() == 1 && chosen[0]->isFolder;
    if (entersFolder && (purpose == Purpose::open || hasFocus(files->control()))) {
        const std::string path = files->pathOf(*chosen[0]);
        if (!answers(path) || goTo(path) || purpose == Purpose::folder || !isFile(path)) return;
        if (purpose == Purpose::save) setText(kName, chosen[0]->name);
    }
    if (purpose == Purpose::save) return acceptName();
    call(kNavCBAccept);
    result = selectedItems();
    resultPath = chosen.empty() || purpose == Purpose::folder ? files->folder() : files->pathOf(*chosen[0]);
    finished = accepted = true;
}

void NavChooser::goOnInFolder() const {
    purpose == Purpose::save ? selectName() : void(SetKeyboardFocus(window, files->control(), 1));
}

// A typed path leads to a folder, or to a file in it. Whether it was a folder.
bool NavChooser::followPath() {
    const std::string typed = fromHome(textOf(kPath));
    const std::string path = withoutEndSlash(typed.starts_with('/') ? typed : files->pathOf(typed));
    if (!answers(path)) return false;
    if (goTo(path)) return true;
    const bool isName = purpose == Purpose::save ? !typed.ends_with('/') && !isFolder(path) : isFile(path);
    if (purpose == Purpose::open) {
        openTyped(path);
    } else if (!isName || !goTo(parentOf(path))) {
        refuseFolder(isName ? parentOf(path) : path);
        SelectDialogItemText(dialog, kPath, 0, 32767);
    } else {
        if (purpose == Purpose::save) setText(kName, nameOf(path));
        goOnInFolder();
    }
    return false;
}

// Where a menu chooses among kinds of files, the program itself says what it makes of one that isn't listed.
void NavChooser::openTyped(const std::string& path) {
    FSRef file;
    const bool exists = RefFromPath(path, &file) == noErr;
    if (!exists || (!hasKinds() && !shows(path, false))) {
        const std::string name = "\u201C" + nameOf(path) + "\u201D";
        AskQuestion(Look::Sign::caution,
                    exists ? name + " is no file that can be chosen here."
                           : "There is no " + name + " in \u201C" + parentOf(path) + "\u201D.",
                    {"Go back"}, 1);
        return SelectDialogItemText(dialog, kPath, 0, 32767);
    }
    goTo(parentOf(path));
    call(kNavCBAccept);
    AECreateList(&result);
    add(path, result);
    resultPath = path;
    finished = accepted = true;
}

// The path of a folder that was typed in place of the name. The extension may have stayed behind it. True when no
// name is left to save under.
bool NavChooser::followFolderInName() {
    const std::string typed = textOf(kName);
    const size_t end = typed.find_last_of("./");
    const bool extended = end != typed.npos && typed[end] == '.';
    for (const std::string& path : {fromHome(typed), fromHome(extended ? typed.substr(0, end) : typed)}) {
        if (!path.starts_with('/')) continue;
        if (!answers(path)) return true;
        if (!goTo(withoutEndSlash(path))) continue;
        setText(kName, firstName);
        selectName();
        return true;
    }
    return false;
}

void NavChooser::acceptName() {
    if (textOf(kName).empty() || followFolderInName()) return;
    call(kNavCBAccept);
    if (std::exchange(record.refused, false)) return selectName();
    std::string name = fromHome(withOneExtension(textOf(kName)));                // the program may have completed it
    if (name.starts_with('/') && !name.ends_with('/') && goTo(parentOf(name))) { // a whole path
        name = nameOf(name);
        setText(kName, name);
    }
    if (!canBeName(name)) {
        refuseName(name);
        return SelectDialogItemText(dialog, kName, 0, 32767);
    }
    resultPath = (files->folder() == "/" ? "" : files->folder()) + "/" + name;
    if (!answers(resultPath)) return;
    FSRef existing;
    replaces = RefFromPath(resultPath, &existing) == noErr;
    if (replaces && isFolder(resultPath)) {
        goTo(resultPath);
        return;
    }
    if (replaces && resultPath != options.ownFile &&
        AskQuestion(Look::Sign::caution,
                    "\u201C" + name + "\u201D exists already. Replacing it overwrites what it holds now.",
                    {"Cancel", "Replace"}, 1) != 2)
        return selectName();
    describe(files->folder(), &result);
    finished = accepted = true;
}

void NavChooser::makeFolder() {
    std::string name = "New folder";
    for (int number = 2; isFolder(files->pathOf(name)); ++number)
        name = "New folder " + std::to_string(number);
    name = askFolderName(name);
    if (name.empty()) return;
    if (!canBeName(name)) return refuseName(name);
    const std::string path = files->pathOf(name);
    if (isFolder(path)) return void(goTo(path));
    FSSpec spec;
    const OSErr found = SpecFromPath(path, &spec);
    int32_t made = 0;
    if (found != fnfErr || FSpDirCreate(&spec, 0, &made) != noErr) {
        AskQuestion(Look::Sign::stop,
                    "A folder can\u2019t be made here. You may lack the right to write in this place.", {"Go back"}, 1);
        return;
    }
    goTo(path);
}
