/*
 * Turns an XML file into a tree by letting expat call back at each tag. Document::load clears the
 * old state and calls parseXML, which pushes the file through the parser in blocks that
 * get_XML_buffer reads. XMLTagStart hangs a new node under the open one and goes down into it, and
 * XMLTagEnd goes back up. The finished tree is searched with the cursor that each NodeChildren
 * keeps.
 */
#include "Source/Core/XmlReader.h"

#include "Source/Core/Qz/File.h"

#include <algorithm>
#include <expat.h>
#include <utility>

namespace Tessary::Umbrane::XML {

namespace {

constexpr uint32_t kBlockSize = 1024;
// Far beyond any file of ours; trees are walked and freed level by level.
constexpr int kDeepestLevel = 1000;

} // namespace

// Returns a reference, so the value for an absent name is static and outlives the call.
const std::string& NodeAttributes::operator[](const std::string& name) const {
    static const std::string kEmptyString;
    const auto found = values.find(name);
    return found == values.end() ? kEmptyString : found->second;
}

void NodeAttributes::insert(std::string name, std::string value) { values.emplace(std::move(name), std::move(value)); }

Node* NodeChildren::current() const { return cursor == children.end() ? nullptr : cursor->second.get(); }

Node* NodeChildren::first() const {
    cursor = children.begin();
    return current();
}

Node* NodeChildren::next() const {
    if (cursor == children.end()) return first();
    ++cursor;
    return current();
}

Node* NodeChildren::firstOf(const std::string& name) const {
    cursor = children.lower_bound(name);
    // lower_bound stops at the first name that is not smaller, which may be a different one; that
    // counts as not found.
    if (cursor != children.end() && cursor->first != name) cursor = children.end();
    return current();
}

// Moves before it compares, so the child under the cursor is not given twice. From a name that
// sorts after the wanted one it runs to the end and gives null.
Node* NodeChildren::nextOf(const std::string& name) const {
    if (cursor == children.end()) return firstOf(name);
    do
        ++cursor;
    while (cursor != children.end() && cursor->first != name);
    return current();
}

Node* NodeChildren::insert(std::unique_ptr<Node> child) {
    std::string name = child->name;
    return children.emplace(std::move(name), std::move(child))->second.get();
}

void Node::processXMLString(std::string& text, bool escape) {
    static constexpr std::pair<std::string_view, char> kEntities[] = {
        {"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}, {"&apos;", '\''}, {"&quot;", '"'}};
    // One pass, so that no replacement is replaced again.
    std::string processed;
    // Unescaping &amp;lt; gives &lt; and no more, since the scan goes on behind the whole entity.
    // An & that starts none of the five, as in &#228;, is copied as it stands.
    for (size_t i = 0; i < text.size();) {
        const auto* entity = std::find_if(std::begin(kEntities), std::end(kEntities), [&](const auto& known) {
            return escape ? text[i] == known.second : text.compare(i, known.first.size(), known.first) == 0;
        });
        if (entity == std::end(kEntities)) {
            processed += text[i++];
        } else if (escape) {
            processed += entity->first;
            ++i;
        } else {
            processed += entity->second;
            i += entity->first.size();
        }
    }
    text = std::move(processed);
}

bool Document::load(const TQzStringUTF8& path) {
    tree.reset();
    open = nullptr;
    level = 0;
    tooDeep = false;
    // Elements beyond the deepest level do not stop the parser, so they are reported here. After a
    // failure the tree keeps what was read until then.
    return parseXML(nullptr, path, XMLTagStart, XMLTagEnd, this) && !tooDeep;
}

void Document::XMLTagStart(void* userData, const char* name, const char** attributes) {
    auto& document = *static_cast<Document*>(userData);
    // Refused elements count too, so that their end tags pair up.
    if (++document.level > kDeepestLevel) {
        document.tooDeep = true;
        return;
    }
    auto node = std::make_unique<Node>();
    node->name = name;
    node->parent = document.open;
    for (; *attributes; attributes += 2)
        node->attributes.insert(attributes[0], attributes[1] ? attributes[1] : "");
    if (document.open) {
        document.open = document.open->children.insert(std::move(node));
    } else {
        document.tree = std::move(node);
        document.open = document.tree.get();
    }
}

void Document::XMLTagEnd(void* userData, const char*) {
    auto& document = *static_cast<Document*>(userData);
    // Compares the level before it is lowered: the end of an element on level 1001 has no node and
    // leaves open alone, while that of level 1000 goes up. The root has no parent and stays open.
    if (document.level-- <= kDeepestLevel && document.open->parent) document.open = document.open->parent;
}

bool parseXML(void* givenParser, const TQzStringUTF8& path, StartHandler start, EndHandler end, void* userData) {
    // Frees a parser that was created here; a given one stays with the caller.
    std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> own(nullptr, XML_ParserFree);
    auto* parser = static_cast<XML_Parser>(givenParser);
    if (!parser) {
        own.reset(XML_ParserCreate("ISO-8859-1"));
        parser = own.get();
    }
    if (!parser) return false;

    TQzCountedPtr<TQzFile> file;
    TQzFile::Create(&file);
    file->SetWithFullPathName(path, false);
    file->SetPermissions(kFileRead);
    uint64_t size = 0;
    if (file->Open() != 0 || file->GetSize(size) != 0) return false;

    XML_SetElementHandler(parser, start, end);
    XML_SetUserData(parser, userData);
    uint64_t position = 0;
    do {
        uint32_t bytesRead = 0;
        // An empty file still needs a block for the parser to refuse.
        if (size == 0 && !XML_GetBuffer(parser, kBlockSize)) return false;
        if (!get_XML_buffer(parser, file, kBlockSize, &position, &bytesRead, size)) return false;
        // The position is already past this block, so the last one is marked as final: 2500 bytes
        // go in as 1024, 1024 and 452, the third with the flag.
        if (XML_ParseBuffer(parser, static_cast<int>(bytesRead), position == size) != XML_STATUS_OK) return false;
    } while (position < size);
    return true;
}

} // namespace Tessary::Umbrane::XML

bool get_XML_buffer(void* parser, TQzFile* file, uint32_t block, uint64_t* position, uint32_t* bytesRead,
                    uint64_t fileSize) {
    if (!parser || !file || !position || !bytesRead || *position >= fileSize) return true;
    void* buffer = XML_GetBuffer(static_cast<XML_Parser>(parser), static_cast<int>(block));
    const auto wanted = static_cast<uint32_t>(std::min<uint64_t>(block, fileSize - *position));
    if (!buffer || file->Read(buffer, wanted, bytesRead) != 0 || *bytesRead != wanted) return false;
    *position += *bytesRead;
    return true;
}
