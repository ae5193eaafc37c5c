/*
 * Maps between four-character file types and name extensions through one constant table. The two
 * GetFileTypeFromExt overloads go from name to type: the one for a file reference cuts out the
 * file name and passes it to the one for length-prefixed strings. GetExtFromFileType goes the
 * other way. Both directions use Find to tell whether a type is in the table.
 */
#include "Source/Core/FileTypeMap.h"

#include "Platform/Basics/Text.h"

#include <algorithm>
#include <strings.h>

namespace {

// Extensions are stored without the dot; longExtension is null where a type has just one form.
struct KnownType {
    OSType type;
    const char* extension;
    const char* longExtension;
};

// The first row of an extension wins.
constexpr KnownType kTypes[] = {
    {'RIFF', "RIF", "RIFF"},     {'TIFF', "TIF", "TIFF"},       {'PICT', "PCT", "PICT"},
    {'PCX ', "PCX", nullptr},    {'BMP ', "BMP", nullptr},      {'TPIC', "TGA", nullptr},
    {'GIFf', "GIF", nullptr},    {'KVPB', "BRS", nullptr},      {'KVPF', "FRS", "selections"},
    {'KVPP', "PAP", "papers"},   {'EPSF', "EPS", "EPSF"},       {'KVSE', "SSK", nullptr},
    {'LWFN', "PFB", nullptr},    {'KVST', "SET", nullptr},      {'KVBL', "BLK", "looks"},
    {'TEXT', "TXT", nullptr},    {'EPSI', "EPI", nullptr},      {'8BAM', "8BA", nullptr},
    {'8BEM', "8BE", nullptr},    {'8BFM', "8BF", nullptr},      {'8BPI', "8BP", nullptr},
    {'8EFF', "EFF", nullptr},    {'8BPS', "PSD", nullptr},      {'PICD', "POR", "portfolio"},
    {'PCST', "PCS", "colors"},   {'KVFS', "FRM", nullptr},      {'KVGZ', "GRD", "gradients"},
    {'KVWZ', "WEV", "weaves"},   {'KVLZ', "LIT", nullptr},      {'KVIZ', "IFC", nullptr},
    {'AVI ', "AVI", nullptr},    {'JPEG', "JPG", "JPEG"},       {'K5SD', "SSD", "scripts"},
    {'UWS ', "UWS", nullptr},    {'PYRA', "PYR", nullptr},      {'ARTF', "ART", nullptr},
    {'PATL', "PTL", "patterns"}, {'NOZL', "NZL", "nozzles"},    {'rsrc', "RSR", nullptr},
    {'ART5', "AI", nullptr},     {'ARPI', "ARP", nullptr},      {'PALF', "PAL", nullptr},
    {'HTML', "HTM", "HTML"},     {'MooV', "MOV", nullptr},      {'prof', "ICC", nullptr},
    {'prf2', "ICP", nullptr},    {'prf3', "ICM", nullptr},      {'prf4', "CC", nullptr},
    {'MSWT', "MSW", nullptr},    {'SCRT', "MXS", nullptr},      {'PPRE', "PRE", "presets"},
    {'CPKS', "PKS", nullptr},    {'PSP ', "PSPIMAGE", nullptr}, {'PWS ', "PWS", nullptr},
};

const KnownType* Find(OSType type) {
    const auto* found =
        std::find_if(std::begin(kTypes), std::end(kTypes), [&](const auto& k) { return k.type == type; });
    return found == std::end(kTypes) ? nullptr : found;
}

} // namespace

void GetFileTypeFromExt(const unsigned char* name, OSType& type) {
    const std::string text(TextOf(name));
    const size_t dot = text.rfind('.');
    // A type already in the table wins over the name. Three characters are the least that a dot
    // and a two-letter extension, the shortest in the table, can take.
    if (Find(type) || text.size() < 3 || dot == std::string::npos) return;
    // Points into text, which must outlive the loop. For "a.b.Jpeg" this is "Jpeg", which matches
    // the long form of 'JPEG' regardless of case; a name ending in a dot matches nothing and
    // leaves type alone.
    const char* extension = text.c_str() + dot + 1;
    for (const KnownType& known : kTypes)
        for (const char* candidate : {known.extension, known.longExtension})
            if (candidate && strcasecmp(candidate, extension) == 0) {
                type = known.type;
                return;
            }
}

void GetFileTypeFromExt(const FSRef* file, OSType& type) {
    const std::string path = PathFromRef(*file);
    // Only the end of the name matters, which a length-prefixed string may not reach.
    const std::string name = path.substr(path.rfind('/') + 1);
    // A name of 300 bytes loses its first 45, so the extension at its end survives.
    GetFileTypeFromExt(PStr(name.substr(name.size() - std::min<size_t>(name.size(), 255))), type);
}

const char* GetExtFromFileType(OSType type, bool longForm) {
    const KnownType* known = Find(type);
    if (!known) return nullptr;
    return longForm ? (known->longExtension ? known->longExtension : "") : known->extension;
}
