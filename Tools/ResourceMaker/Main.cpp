// Turns the readable sources of `Resources/` into the program's resource files.
//     resource_maker <folder for the files> <source.xml>...
// Every fault is named with its file and line; nothing is written when there is one.
#include "Platform/Basics/Endian.h"
#include "Tools/ResourceMaker/Palettes.h"
#include "Tools/ResourceMaker/Records.h"
#include "Tools/ResourceMaker/ResourceFile.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <optional>

namespace {

// A string list that several sources may fill.
struct StringList {
    // The first source that names the list. Its name goes into the record, and a fault about a
    // missing string points to it.
    const Element* first = nullptr;
    bool sparse = false;
    // By number, each with the element it came from, so that a second claim can name the first.
    // The order of the map also yields the highest number.
    std::map<int, std::pair<std::string, const Element*>> strings;
};

// What is gathered for one resource file until all sources are read. The optionals are filled by
// the first source that names the file, output before palettes, which is built from it.
struct Target {
    std::vector<Record> records;
    std::map<std::pair<OSType, int16_t>, std::string> places;
    std::map<int16_t, StringList> lists;
    std::optional<Output> output;
    std::optional<PaletteMaker> palettes;
};

std::string PlaceOf(const Element& e) { return e.file + ':' + std::to_string(e.line); }

void AddRecord(Target& target, Record record, const Element& source) {
    // The type belongs to the key, so two records may share a number if their types differ.
    const auto [old, fresh] = target.places.try_emplace({record.type, record.id}, PlaceOf(source));
    if (!fresh) throw Fault(source, "number " + std::to_string(record.id) + " is taken by " + old->second);
    target.records.push_back(std::move(record));
}

void AddStrings(Target& target, const Element& e) {
    e.Allow({"id", "name", "use", "sparse"});
    StringList& list = target.lists[static_cast<int16_t>(e.Number("id", -32768, 32767))];
    if (!list.first) list.first = &e;
    // One source that calls the list sparse is enough for all of them.
    list.sparse |= e.Flag("sparse");
    int n = 0;
    for (const auto& string : e.children) {
        if (string->tag != "string") throw Fault(*string, "a list has strings, no " + string->tag);
        string->Allow({"n", "use"});
        // A string without a number follows the one before it: after n="5" comes 6. Each source
        // starts again at 1, so a second one for the same list has to give a number where it goes
        // on.
        n = string->Number("n", 1, 32767, n + 1);
        const std::string text = string->Text();
        // The stored form has one byte for the length.
        if (text.size() > 255) throw Fault(*string, "longer than 255 letters");
        const auto [old, fresh] = list.strings.try_emplace(n, text, string.get());
        if (!fresh)
            throw Fault(*string, "string " + std::to_string(n) + " is taken by " + PlaceOf(*old->second.second));
    }
}

void FinishStrings(Target& target, int16_t id, const StringList& list) {
    BigWriter data;
    // The highest number, not how many there are. A sparse list with only 1 and 3 has a count of 3
    // and an empty string as its second, so that the third keeps its number.
    const int count = list.strings.empty() ? 0 : list.strings.rbegin()->first;
    data.Short(count);
    for (int n = 1; n <= count; ++n) {
        const auto string = list.strings.find(n);
        if (string == list.strings.end() && !list.sparse)
            throw Fault(*list.first, "list " + std::to_string(id) + " has no string " + std::to_string(n));
        data.Pascal(string == list.strings.end() ? std::string_view() : std::string_view(string->second.first));
    }
    AddRecord(target, {'STR#', id, list.first->TextAttribute("name"), data.Release()}, *list.first);
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 3) {
        std::fprintf(stderr, "usage: resource_maker <folder> <source.xml>...\n");
        return 2;
    }
    std::vector<std::unique_ptr<Element>> sources; // strings and messages refer to them until the end
    std::map<std::string, Target> targets;
    bool sound = true;
    // Runs a step and turns a Fault into a message, so that one run reports the faults of many
    // entries. Other exceptions pass through.
    const auto attempt = [&](auto step) {
        try {
            step();
        } catch (const Fault& fault) {
            std::fprintf(stderr, "%s\n", fault.what());
            sound = false;
        }
    };
    // Layouts need their icons.
    std::stable_partition(argv + 2, argv + argc, [](std::string_view path) { return path.ends_with(".svg"); });
    // A fault in the head of a source ends that source only; the inner attempt further down does
    // the same for a single entry.
    for (int i = 2; i < argc; ++i)
        attempt([&] {
            // The vector holds pointers, so its growth leaves the elements where they are and the
            // references to them stay good.
            sources.push_back(ReadSource(argv[i]));
            const Element& root = *sources.back();
            if (root.tag != "svg") root.Allow({"file"});
            Target& target = targets[root.Attribute("file", "Umbrane")];
            if (!target.output) target.output.emplace();
            // Set anew for each source, since two sources of one target may lie in different
            // folders.
            target.output->folder = std::filesystem::path(argv[i]).parent_path().string();
            // The function outlives this step and refers to target. That holds because a std::map
            // does not move its elements when others are added.
            target.output->add = [&](Record record, const Element& e) { AddRecord(target, std::move(record), e); };
            if (!target.palettes) target.palettes.emplace(*target.output);
            if (root.tag == "svg")
                return target.palettes->AddIcon(std::filesystem::path(argv[i]).stem().string(), root);
            if (root.tag != "resources" && root.tag != "palettes")
                throw Fault(root, "a source begins with <resources> or <palettes>");
            for (const auto& entry : root.children)
                attempt([&] {
                    if (root.tag == "palettes") {
                        target.palettes->AddEntry(*entry);
                    } else if (entry->tag == "strings") {
                        AddStrings(target, *entry);
                    } else if (!MakeRecords(*entry, *target.output)) {
                        throw Fault(*entry, "no such entry: " + entry->tag);
                    }
                });
        });
    // Waits for the last source, because any of them may add to a palette or to a list.
    for (auto& [name, target] : targets) {
        attempt([&] { target.palettes->Finish(); });
        for (const auto& [id, list] : target.lists)
            attempt([&] { FinishStrings(target, id, list); });
    }
    // Stands between gathering and writing: after a single fault no file is touched.
    if (!sound) return 1;
    // The first file that can't be written ends the run; those before it in the order of their
    // names are already there.
    for (const auto& [name, target] : targets)
        if (!WriteResourceFile(std::string(argv[1]) + '/' + name + ".rsrc", target.records, 'rsrc', 'KVPC')) {
            std::fprintf(stderr, "%s.rsrc: cannot be written\n", name.c_str());
            return 1;
        }
    return 0;
}
