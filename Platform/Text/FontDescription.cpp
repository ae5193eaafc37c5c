/*
 * Reads names, style and kind of outlines straight from the tables of a font file, without a font
 * library. DescribeFontFile finds where each face starts, describe walks that face's table
 * directory, and readNames picks the texts. All reads go through one FontFile, which may return
 * fewer bytes than asked. A face that fails becomes a blank description, because callers take the
 * position in the result as the face's index.
 */
#include "Platform/Text/FontDescription.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"

#include <fstream>

namespace {

// Limits the buffer, since the sizes asked for come from the file and may be nonsense in a damaged
// one.
constexpr uint32_t kMostTableBytes = 1 << 20;

class FontFile {
public:
    explicit FontFile(const std::string& path) : file_(path, std::ios::binary) {}

    std::vector<uint8_t> read(uint32_t offset, uint32_t size) {
        std::vector<uint8_t> bytes(std::min(size, kMostTableBytes));
        // An earlier read past the end leaves the stream failed, and seeking would then do
        // nothing.
        file_.clear();
        file_.seekg(offset);
        file_.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
        bytes.resize(static_cast<size_t>(file_.gcount()));
        return bytes;
    }

private:
    std::ifstream file_;
};

void readNames(std::span<const uint8_t> table, FontDescription& font) {
    constexpr int kMacintosh = 1, kMicrosoft = 3, kEnglish = 0x409, kRoman = 0;
    BigReader in(table);
    in.Skip(2);
    int count = in.UShort();
    size_t texts = in.UShort();
    for (int i = 0; i < count && in.Good(); ++i) {
        int platform = in.UShort(), encoding = in.UShort(), language = in.UShort(), code = in.UShort();
        size_t length = in.UShort(), offset = texts + in.UShort();
        // Skips names that the description has no place for and texts that would reach beyond the
        // table.
        if (code >= static_cast<int>(font.names.size()) || offset + length > table.size()) continue;
        BigReader text(table.subspan(offset, length));
        std::string& name = font.names[code];
        // The Microsoft English name replaces whatever was there, while a Macintosh one only fills
        // a gap, so the order of records doesn't matter between the two.
        if (platform == kMicrosoft && language == kEnglish) {
            std::u16string wide;
            while (text.Left() >= 2)
                wide += static_cast<char16_t>(text.UShort());
            name = UTF8FromUTF16(wide);
        } else if (platform == kMacintosh && encoding == kRoman && name.empty()) {
            name = UTF8FromMacRoman(text.Text(length));
        }
    }
}

bool describe(FontFile& file, uint32_t start, FontDescription& font) {
    std::vector<uint8_t> head = file.read(start, 12);
    BigReader kind(head);
    kind.Skip(4);
    uint32_t tables = kind.UShort();
    // The directory follows the 12 bytes of header, with 16 bytes for each table.
    std::vector<uint8_t> directory = file.read(start + 12, tables * 16);
    BigReader in(directory);
    bool hasOutlines = false;
    for (uint32_t i = 0; i < tables && in.Good(); ++i) {
        uint32_t tag = in.UInt();
        in.Skip(4);
        uint32_t offset = in.UInt(), length = in.UInt();
        if (tag == 'name') readNames(file.read(offset, length), font);
        if (tag == 'CFF ' || tag == 'CFF2') font.isCubic = true;
        hasOutlines |= font.isCubic || tag == 'glyf';
        if (tag != 'head') continue;
        std::vector<uint8_t> bytes = file.read(offset, 54);
        BigReader style(bytes);
        // The style bits are at byte 44 of the 'head' table: 1 for bold, 2 for italic.
        style.Skip(44);
        int bits = style.UShort();
        font.isBold = bits & 1;
        font.isItalic = bits & 2;
    }
    return hasOutlines && in.Good();
}

} // namespace

std::vector<FontDescription> DescribeFontFile(const std::string& path) {
    constexpr uint32_t kMostFaces = 64;
    FontFile file(path);
    std::vector<uint8_t> head = file.read(0, 12 + 4 * kMostFaces);
    BigReader in(head);
    // A plain font file has its single face at the start; a collection replaces this with its list
    // of offsets, at most 64.
    std::vector<uint32_t> starts{0};
    if (in.UInt() == 'ttcf') {
        in.Skip(4);
        starts.resize(std::min(in.UInt(), kMostFaces));
        for (uint32_t& start : starts)
            start = in.UInt();
    }
    std::vector<FontDescription> fonts;
    for (uint32_t start : starts) {
        FontDescription font;
        // A face keeps its place in the collection.
        if (!describe(file, start, font)) font = {};
        fonts.push_back(std::move(font));
    }
    return fonts;
}
