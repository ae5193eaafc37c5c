/*
 * Turns script texts into records. read_texts splits a source into named texts, and session_of
 * passes each through a temporary file to get the bytes of its session. A look gets a second
 * record under the same id: the picture of a stroke, painted with the first brush and paper whose
 * quoted names end a line of its text.
 */
#include "Tools/ContentMaker/Sessions.h"

#include "Platform/Basics/Endian.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/Vocabulary.h"
#include "Tools/ContentMaker/Samples.h"

#include <cstdio>
#include <fstream>
#include <unistd.h>

namespace {

struct NamedText {
    std::string name, text;
};

// Empty lines and whatever stands before the first heading are dropped.
std::vector<NamedText> read_texts(const std::string& source) {
    std::ifstream in(source);
    std::vector<NamedText> texts;
    for (std::string line; std::getline(in, line);) {
        if (line.starts_with("# "))
            texts.push_back({line.substr(2), {}});
        else if (!texts.empty() && !line.empty())
            texts.back().text += line + '\n';
    }
    if (texts.empty()) throw std::runtime_error(source + ": holds nothing");
    return texts;
}

// The reader of scripts takes files.
std::vector<uint8_t> session_of(const NamedText& script) {
    // Static, so that the scripts are initialized once, however many texts are read.
    static const bool ready = initialize_scripts();
    NoAlerts = true;
    char path[] = "script-XXXXXX";
    close(mkstemp(path));
    // The unnamed stream is destroyed at the end of this statement, which writes the text out
    // before the reader opens the file.
    std::ofstream(path) << script.text;
    session_channel session;
    session.kind = kMemorySession;
    const bool read = ready && text_file_to_session(&session, path);
    std::remove(path);
    if (!read || session.data.size() > kSessionChunkSize) throw std::runtime_error(script.name + ": cannot be made");
    return session.data;
}

// A Rect whose first two fields stay zero, then four bytes for each pixel, all big-endian. A
// picture of 65 by 64 takes 8 + 4 * 4160 = 16648 bytes.
std::vector<uint8_t> pic_record(const ImagePixels& image) {
    std::vector<uint8_t> record(sizeof(Rect) + 4 * image.pixels.size());
    PutBig<int16_t>(&record[4], static_cast<int16_t>(image.height));
    PutBig<int16_t>(&record[6], static_cast<int16_t>(image.width));
    for (size_t i = 0; i < image.pixels.size(); ++i)
        PutBig<uint32_t>(&record[sizeof(Rect) + 4 * i], image.pixels[i] & 0xFFFFFF);
    return record;
}

} // namespace

std::vector<Record> script_records(const std::string& source) {
    std::vector<Record> records;
    for (int16_t id = 0; const NamedText& script : read_texts(source))
        records.push_back({'RECS', id++, script.name, session_of(script)});
    return records;
}

std::vector<Record> look_records(const std::string& source, const std::vector<BrushCategory>& brushes,
                                 const std::vector<Paper>& papers) {
    constexpr int kWidth = 65, kHeight = 64;
    std::vector<Record> records;
    for (int16_t id = 0; const NamedText& look : read_texts(source)) {
        // Both quotes count: a look that names "Soft Chalk" does not match an item called Chalk.
        const auto is_named = [&](const auto& item) {
            return look.text.find('"' + item.name + "\"\n") != look.text.npos;
        };
        records.push_back({'BLKS', ++id, look.name, session_of(look)});
        const auto paper = std::ranges::find_if(papers, is_named);
        for (const BrushCategory& category : brushes) {
            const auto brush = std::ranges::find_if(category.brushes, is_named);
            if (brush == category.brushes.end() || paper == papers.end()) continue;
            records.push_back(
                {'PIKT', id, look.name, pic_record(stroke_sample(*brush, *paper, category.color, kWidth, kHeight))});
            break;
        }
        // Without a match the last record is still the look's own session, pushed above.
        if (records.back().type != 'PIKT') throw std::runtime_error(look.name + ": its brush or paper does not ship");
    }
    return records;
}
