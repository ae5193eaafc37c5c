/*
 * Keeps the list of installed font faces and answers the old Font Manager and ATSUI calls from it.
 * The list is built on first use: folders from fontconfig, files found in them, faces read by
 * DescribeFontFile, then numbers for families and faces. Activating or deactivating a folder of
 * fonts changes the same list. FreeType faces are opened separately, when one is needed, and stay
 * open in a cache. The interface font is looked for at a known place first, so that it usually
 * needs no list at all.
 */
#include "Platform/Text/FontFiles.h"

#include "Platform/Basics/Text.h"
#include "Platform/Text/FontDescription.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include <filesystem>
#include <set>

namespace fs = std::filesystem;

namespace {

// Lies in the range 0 to 1023, which IsInterfaceFont claims; other families are numbered from 1024
// up.
constexpr int16_t kInterfaceFamily = 1;
constexpr std::string_view kInterfaceName = "Inter";

FT_Library library() {
    static FT_Library made = [] {
        FT_Library l = nullptr;
        FT_Init_FreeType(&l);
        return l;
    }();
    return made;
}

// Where the desktop's settings say that fonts are.
const std::vector<fs::path>& fontFolders() {
    // Read once, so a change of the desktop's settings is not seen while the program runs.
    // FcInitLoadConfig loads the settings without scanning the fonts themselves.
    static const std::vector<fs::path> folders = [] {
        std::vector<fs::path> found;
        FcConfig* settings = FcInitLoadConfig();
        FcStrList* list = settings ? FcConfigGetFontDirs(settings) : nullptr;
        while (const FcChar8* folder = list ? FcStrListNext(list) : nullptr)
            found.emplace_back(reinterpret_cast<const char*>(folder));
        if (list) FcStrListDone(list);
        if (settings) FcConfigDestroy(settings);
        return found;
    }();
    return folders;
}

// Gives the font files below a folder at any depth down to the limit. A folder that can't be
// opened gives an empty list, and an error on the way ends the walk with what was found so far.
std::vector<fs::path> fontFilesIn(const fs::path& folder) {
    static const std::set<std::string> kinds{".otf", ".ttf", ".ttc", ".otc"};
    std::vector<fs::path> files;
    std::error_code error;
    auto options = fs::directory_options::skip_permission_denied | fs::directory_options::follow_directory_symlink;
    fs::recursive_directory_iterator walk(folder, options, error), end;
    for (; !error && walk != end; walk.increment(error)) {
        if (walk.depth() > 8) walk.disable_recursion_pending(); // links can make circles
        std::string kind = walk->path().extension().string();
        // Lower case lets a name such as ARIAL.TTF match.
        for (char& c : kind)
            c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
        if (kinds.count(kind)) files.push_back(walk->path());
    }
    // Directories are walked in no fixed order; sorting makes the order of faces, and with it
    // their IDs, repeatable for the same files.
    std::sort(files.begin(), files.end());
    return files;
}

// Names as old font menus know them: a family has at most a plain, a bold, an italic and a bold italic face.
void readFaces(const fs::path& file, ATSFontContainerRef container, std::vector<FontFace>& faces) {
    int index = 0;
    for (const FontDescription& font : DescribeFontFile(file.string())) {
        FontFace face;
        face.path = file.string();
        // Counted before nameless faces are dropped, because FreeType needs the place in the file,
        // not in this list.
        face.index = index++;
        face.family = font.names[kFontFamilyName];
        face.style = font.names[kFontStyleName];
        face.full = font.names[kFontFullName].empty() ? face.family : font.names[kFontFullName];
        face.postscript = font.names[kFontPostscriptName];
        face.styleBits = (font.isBold ? bold : 0) | (font.isItalic ? italic : 0);
        face.cubic = font.isCubic;
        face.container = container;
        // Drops the blank descriptions of damaged faces too, as they have no family name.
        if (!face.family.empty()) faces.push_back(std::move(face));
    }
}

class FaceList {
public:
    FaceList() {
        for (const fs::path& folder : fontFolders())
            for (const fs::path& file : fontFilesIn(folder))
                readFaces(file, 0, faces);
        number();
    }

    // Families get numbers from their names; the rare two with the same one are told apart in order of name.
    void number() {
        // Runs again after each activation and works out all family numbers anew, but a face that
        // has an ID keeps it. The map is sorted by name, which settles who gets the wanted number
        // when two families collide.
        std::map<std::string, int16_t> numbers;
        for (const FontFace& f : faces)
            numbers[f.family] = 0;
        std::set<int16_t> taken;
        for (auto& [name, number] : numbers) {
            // The FNV-1a hash of the name, so that a family gets the same number on other runs and
            // machines unless it collides.
            uint32_t hash = 2166136261u;
            for (unsigned char c : name)
                hash = (hash ^ c) * 16777619u;
            number = static_cast<int16_t>(1024 + hash % 31000);
            // Results lie between 1024 and 32023; a taken one moves up. If two names both give
            // 5000, the first in order keeps it and the second gets 5001.
            while (!taken.insert(number).second)
                number = static_cast<int16_t>(number == 32766 ? 1024 : number + 1);
            if (name == kInterfaceName) number = kInterfaceFamily;
        }
        for (FontFace& f : faces) {
            f.number = numbers[f.family];
            // IDs begin at 1, as 0 marks a face that has none yet, and are not given out again
            // after a deactivation.
            if (!f.id) f.id = ++lastID;
        }
    }

    // Activation and deactivation may move the elements, so a pointer from FindFace must not be
    // kept across either.
    std::vector<FontFace> faces;
    ATSUFontID lastID = 0;
    ATSFontContainerRef lastContainer = 0;
};

FaceList& list() {
    static FaceList made;
    return made;
}

// Compares without regard to case and returns the first face of the family. The lengths in bytes
// are compared first, which spares converting most names, but a name whose other case takes a
// different number of bytes is not found.
const FontFace* faceInFamily(const std::string& name) {
    auto lower = [](const std::string& text) {
        std::u32string wide = UTF32FromUTF8(text);
        std::transform(wide.begin(), wide.end(), wide.begin(), ToLower);
        return wide;
    };
    std::u32string wanted = lower(name);
    for (const FontFace& f : InstalledFaces())
        if (f.family.size() == name.size() && lower(f.family) == wanted) return &f;
    return nullptr;
}

// The one that the desktop uses where no font is asked for by its name.
FT_Face openPlainFace(uint8_t style) {
    // Indexed by the style bits, so the caller must have reduced style to bold and italic, 0 to 3.
    constexpr const char* kNames[] = {"sans-serif", "sans-serif:bold", "sans-serif:italic", "sans-serif:bold:italic"};
    FcPattern* wanted = FcNameParse(reinterpret_cast<const FcChar8*>(kNames[style]));
    // Fontconfig requires both substitutions before a match; they bring in the user's rules and
    // the default values.
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result = FcResultNoMatch;
    FcPattern* found = FcFontMatch(nullptr, wanted, &result);
    FcChar8* path = nullptr;
    int index = 0;
    FT_Face face = nullptr;
    if (found && FcPatternGetString(found, FC_FILE, 0, &path) == FcResultMatch) {
        FcPatternGetInteger(found, FC_INDEX, 0, &index);
        // The path belongs to the pattern found, so the face is opened before that is destroyed.
        face = OpenFace(reinterpret_cast<const char*>(path), index);
    }
    if (found) FcPatternDestroy(found);
    FcPatternDestroy(wanted);
    return face;
}

} // namespace

const std::vector<FontFace>& InstalledFaces() { return list().faces; }

const FontFace* FindFace(ATSUFontID id) {
    for (const FontFace& f : InstalledFaces())
        if (f.id == id) return &f;
    return nullptr;
}

const FontFace* FindFace(int16_t family, uint8_t style) {
    const FontFace* best = nullptr;
    int bestScore = -1;
    if (IsInterfaceFont(family)) family = kInterfaceFamily;
    for (const FontFace& f : InstalledFaces()) {
        if (f.number != family) continue;
        int difference = (f.styleBits ^ style) & (bold | italic);
        // A matching slant counts 2 and a matching weight 1. If bold italic is wanted and the
        // family has only plain, bold and italic, they score 0, 1 and 2, and italic is taken.
        // Among equals the first stays.
        int score = (difference & bold ? 0 : 1) + (difference & italic ? 0 : 2);
        if (score > bestScore) best = &f, bestScore = score;
    }
    return best;
}

bool IsInterfaceFont(int16_t family) { return family >= 0 && family < 1024; }

FT_FaceRec_* OpenFace(const std::string& path, int index) {
    // Faces are never closed, so the pointers stay good while the program runs. A failure is kept
    // as null as well and isn't tried again. Everyone who asks for the same face shares it,
    // including the size set on it.
    static std::map<std::pair<std::string, int>, FT_Face> open;
    auto [at, isNew] = open.try_emplace({path, index}, nullptr);
    if (isNew && FT_New_Face(library(), path.c_str(), index, &at->second)) at->second = nullptr;
    return at->second;
}

// Tries the usual place in each font folder, then the list of installed faces, and last the
// desktop's sans-serif. The order matters for speed: only FindFace makes the whole list be read.
FT_FaceRec_* OpenInterfaceFace(uint8_t style) {
    static std::array<FT_Face, 4> faces{};
    static constexpr const char* names[] = {"Inter-Regular.otf", "Inter-SemiBold.otf", "Inter-Italic.otf",
                                            "Inter-SemiBoldItalic.otf"};
    // Other bits, such as underline, would index beyond the four faces.
    style &= bold | italic;
    FT_Face& face = faces[style];
    for (const fs::path& folder : fontFolders()) {
        // Returns a face from an earlier call, or one just found in the previous folder.
        if (face) return face;
        std::string path = (folder / "opentype/inter" / names[style]).string();
        if (std::error_code error; fs::exists(path, error)) face = OpenFace(path, 0);
    }
    const FontFace* elsewhere = face ? nullptr : FindFace(kInterfaceFamily, style);
    if (elsewhere) face = OpenFace(elsewhere->path, elsewhere->index);
    if (!face) face = openPlainFace(style); // not installed
    return face;
}

int16_t GetSysFont() { return kInterfaceFamily; }
int16_t GetAppFont() { return kInterfaceFamily; }

void GetFNum(ConstStr255Param name, int16_t* family) {
    // The result 0 for an unknown name is itself in the interface's range, so text set in it
    // appears in the interface font.
    const FontFace* face = faceInFamily(UTF8FromPascal(name));
    *family = face ? face->number : 0;
}

void GetFontName(int16_t family, Str255 name) {
    // The interface's name is given without a search, which avoids reading the fonts. An unknown
    // family gives an empty name.
    const FontFace* face = IsInterfaceFont(family) ? nullptr : FindFace(family, 0);
    PascalFromUTF8(name, face ? face->family : IsInterfaceFont(family) ? kInterfaceName : "");
}

int16_t FontToScript(int16_t) { return smRoman; }

OSStatus ATSUFontCount(uint32_t* count) {
    *count = static_cast<uint32_t>(InstalledFaces().size());
    return noErr;
}

// Fills at most capacity entries but reports the number of all faces, so a caller can ask with
// capacity 0 first and then make room.
OSStatus ATSUGetFontIDs(ATSUFontID* ids, uint32_t capacity, uint32_t* count) {
    const auto& faces = InstalledFaces();
    uint32_t n = std::min<uint32_t>(capacity, static_cast<uint32_t>(faces.size()));
    for (uint32_t i = 0; i < n; ++i)
        ids[i] = faces[i].id;
    if (count) *count = static_cast<uint32_t>(faces.size());
    return noErr;
}

OSStatus ATSUFindFontName(ATSUFontID font, FontNameCode code, std::string* name) {
    const FontFace* face = FindFace(font);
    if (!face) return kATSUInvalidFontErr;
    switch (code) {
    case kFontFamilyName:
        *name = face->family;
        break;
    case kFontStyleName:
        *name = face->style;
        break;
    case kFontFullName:
        *name = face->full;
        break;
    case kFontPostscriptName:
        *name = face->postscript;
        break;
    // Other names aren't kept in the list and are read from the file again. The code must be a
    // valid index into the description's names.
    default:
        *name = DescribeFontFile(face->path)[face->index].names[code];
    }
    // A name that the font lacks is reported as an error.
    return name->empty() ? kATSUInvalidFontErr : OSStatus{noErr};
}

OSStatus ATSUFontIDtoFOND(ATSUFontID font, int16_t* family, uint8_t* style) {
    const FontFace* face = FindFace(font);
    if (!face) return kATSUInvalidFontErr;
    *family = face->number;
    *style = face->styleBits;
    return noErr;
}

OSStatus FontFileOf(ATSUFontID font, std::string* path, int* index) {
    const FontFace* face = FindFace(font);
    if (!face) return kATSUInvalidFontErr;
    *path = face->path;
    *index = face->index;
    return noErr;
}

OSStatus ATSFontActivateFromFolder(const std::string& folder, ATSFontContainerRef* container) {
    FaceList& all = list();
    size_t before = all.faces.size();
    *container = ++all.lastContainer;
    for (const fs::path& file : fontFilesIn(folder))
        readFaces(file, *container, all.faces);
    // Needed before anyone looks at the new faces, which have neither ID nor family number until
    // then.
    all.number();
    return all.faces.size() > before ? OSStatus{noErr} : kATSUInvalidFontErr;
}

// Only the list changes; a face already opened stays in OpenFace's cache, and what was drawn from
// it remains usable.
OSStatus ATSFontDeactivate(ATSFontContainerRef container) {
    size_t removed = std::erase_if(list().faces, [&](const FontFace& f) { return f.container == container; });
    return container && removed ? OSStatus{noErr} : kATSUInvalidFontErr;
}
