/*
 * Translates between file types, name extensions and first bytes, all out of one constant table
 * that Find scans from the top. The `who` mask decides which rows a question may see, so the same
 * extension can be known to one side and not to the other. Questions on behalf of the program pass
 * kProgram and those about files without a stored type pass kFiles. A miss is 0, null or false, or
 * leaves the caller's type as it was. Nothing here opens a file: callers bring the name or the
 * bytes.
 */
#include "Platform/Basics/FileTypes.h"

#include "Platform/Basics/Text.h"

#include <algorithm>
#include <strings.h>

namespace {

// Who takes a file for one of the type: the program, by its name alone, or everyone, also by its first bytes. A type
// that only the program knows is stored beside the file.
enum KnownTo : uint8_t { kProgram = 1, kFiles = 2, kBoth = kProgram | kFiles };

struct KnownType {
    OSType type;
    const char* extension;
    const char* longExtension = nullptr;
    // A row that leaves this out belongs to the program alone, so TypeFromContents and
    // TypeFromExtension pass over it.
    KnownTo knownTo = kProgram;
    std::string_view begin = {};
    std::string_view further = {}; // what follows four bytes after that
};

// The first fitting row wins. TIFF has two rows because its files can begin in two ways; a search
// by type or extension stops at the upper one. Beginnings that contain zero bytes need their
// length spelled out, as a plain literal would end at the first zero.
constexpr KnownType kTypes[] = {
    {'RIFF', "RIF", "RIFF", kBoth, {"\0\2 \0", 4}},
    {'TIFF', "TIF", "TIFF", kBoth, {"II*\0", 4}},
    {'TIFF', "TIF", "TIFF", kBoth, {"MM\0*", 4}},
    {'PICT', "PCT", "PICT", kBoth},
    {'8BPS', "PSD", nullptr, kBoth, "8BPS"},
    {'BMP ', "BMP", nullptr, kBoth},
    {'GIFf', "GIF", nullptr, kBoth, "GIF8"},
    {'JPEG', "JPG", "JPEG", kBoth, "\xFF\xD8\xFF"},
    {'KVFS', "FRM", nullptr, kBoth},
    {'EPSF', "EPS", "EPSF", kBoth},
    {'TEXT', "TXT", nullptr, kBoth},
    {'XML ', "XML", nullptr, kFiles},
    {'PNGf', "PNG", nullptr, kFiles, "\x89PNG\r\n\x1A\n"},
    {'WebP', "WEBP", nullptr, kFiles, "RIFF", "WEBP"},
    {'PCX ', "PCX"},
    {'TPIC', "TGA"},
    {'KVPB', "BRS"},
    {'KVPF', "FRS", "selections"},
    {'KVPP', "PAP", "papers"},
    {'KVSE', "SSK"},
    {'LWFN', "PFB"},
    {'KVST', "SET"},
    {'KVBL', "BLK", "looks"},
    {'EPSI', "EPI"},
    {'8BAM', "8BA"},
    {'8BEM', "8BE"},
    {'8BFM', "8BF"},
    {'8BPI', "8BP"},
    {'8EFF', "EFF"},
    {'PICD', "POR", "portfolio"},
    {'PCST', "PCS", "colors"},
    {'KVGZ', "GRD", "gradients"},
    {'KVWZ', "WEV", "weaves"},
    {'KVLZ', "LIT"},
    {'KVIZ', "IFC"},
    {'AVI ', "AVI"},
    {'K5SD', "SSD", "scripts"},
    {'UWS ', "UWS"},
    {'PYRA', "PYR"},
    {'ARTF', "ART"},
    {'PATL', "PTL", "patterns"},
    {'NOZL', "NZL", "nozzles"},
    {'rsrc', "RSR"},
    {'ART5', "AI"},
    {'ARPI', "ARP"},
    {'PALF', "PAL"},
    {'HTML', "HTM", "HTML"},
    {'MooV', "MOV"},
    {'prof', "ICC"},
    {'prf2', "ICP"},
    {'prf3', "ICM"},
    {'prf4', "CC"},
    {'MSWT', "MSW"},
    {'SCRT', "MXS"},
    {'PPRE', "PRE", "presets"},
    {'CPKS', "PKS"},
    {'PSP ', "PSPIMAGE"},
    {'PWS ', "PWS"},
};

template <class Test>
const KnownType* Find(KnownTo who, Test test) {
    // The mask test comes before the caller's, so a row for kBoth (3) answers to kProgram (1) as
    // well as to kFiles (2).
    const auto* found =
        std::ranges::find_if(kTypes, [&](const KnownType& known) { return (known.knownTo & who) && test(known); });
    return found == std::end(kTypes) ? nullptr : found;
}
const KnownType* FindType(KnownTo who, OSType type) {
    return Find(who, [type](const KnownType& known) { return known.type == type; });
}
OSType FindExtension(KnownTo who, std::string_view extension) {
    // strcasecmp needs a zero at the end, which a string_view doesn't promise, hence the copy.
    const std::string wanted(extension);
    const auto is_wanted = [&](const char* own) { return own && strcasecmp(own, wanted.c_str()) == 0; };
    const KnownType* found =
        Find(who, [&](const KnownType& known) { return is_wanted(known.extension) || is_wanted(known.longExtension); });
    return found ? found->type : 0;
}

} // namespace

void GetFileTypeFromExt(const unsigned char* name, OSType& type) {
    const std::string_view text = TextOf(name);
    const size_t dot = text.rfind('.');
    // A known type is never overruled by the name. An unknown one also survives when the name has
    // no dot, or an extension that the program doesn't know, such as "XML", whose row is for
    // kFiles alone.
    if (FindType(kProgram, type) || text.size() < 3 || dot == text.npos) return;
    if (const OSType found = FindExtension(kProgram, text.substr(dot + 1))) type = found;
}

void GetFileTypeFromExt(const FSRef* file, OSType& type) {
    const std::string path = PathFromRef(*file);
    // Only the end of the name matters, which a length-prefixed string may not reach.
    const std::string name = path.substr(path.rfind('/') + 1);
    GetFileTypeFromExt(PStr(name.substr(name.size() - std::min<size_t>(name.size(), 255))), type);
}

const char* GetExtFromFileType(OSType type, bool longForm) {
    const KnownType* known = FindType(kProgram, type);
    if (!known) return nullptr;
    // Callers must tell null from empty: 'PSD' is the short form of '8BPS' and its long form is
    // "", while 'PNGf' gives null in both forms.
    return longForm ? (known->longExtension ? known->longExtension : "") : known->extension;
}

OSType TypeFromContents(std::string_view firstBytes) {
    const KnownType* found = Find(kFiles, [=](const KnownType& known) {
        if (known.begin.empty() || !firstBytes.starts_with(known.begin)) return false;
        // For WebP this is 4 + 4 = 8: "RIFF" stands at 0, bytes 4 to 7 may hold anything, and
        // "WEBP" must follow at 8. So 12 bytes are needed to recognize one. The size test in the
        // return keeps substr from throwing on a shorter text.
        const size_t further = known.begin.size() + 4;
        return known.further.empty() ||
               (firstBytes.size() > further && firstBytes.substr(further).starts_with(known.further));
    });
    return found ? found->type : 0;
}

OSType TypeFromExtension(std::string_view extension) { return FindExtension(kFiles, extension); }

bool IsTypeToldByFiles(OSType type) { return FindType(kFiles, type); }
