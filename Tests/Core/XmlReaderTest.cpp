/*
 * Loads small XML files from the test folder and checks the tree of nodes, the character
 * conversion and the refusal of broken input. A document is loaded from a path, and its root leads
 * to attributes and child lists. Walking a child list moves a position kept in the list itself, so
 * the order of the calls matters.
 */
#include "Source/Core/XmlReader.h"
#include "Source/Core/XmlText.h"
#include "Tests/Core/CoreFolder.h"

#include <gtest/gtest.h>

using namespace Tessary::Umbrane::XML;

namespace {

// Uses up the walk of the list it is given, so no other walk over the same list may be under way.
std::string Names(const NodeChildren& children) {
    std::string names;
    for (Node* child = children.first(); child; child = children.next())
        names += child->name + child->attributes["n"];
    return names;
}

constexpr const char* kBrushes =
    "<?xml version='1.0' encoding='UTF-8'?><r><b n='1'/><a n='2'><c/></a>text<b n='3'/></r>";

} // namespace

using XmlReader = CoreFolder;

TEST_F(XmlReader, BuildsTheTree) {
    Document document;
    ASSERT_TRUE(document.load(Write("a.xml", kBrushes)));
    const NodeChildren& children = document.root()->children;
    // Children are ordered by name, and those with the same name stay in file order. The text
    // between them adds no node.
    EXPECT_EQ(Names(children), "a2b1b3");
    EXPECT_EQ(Names(children), "a2b1b3"); // after its end the walk begins again

    EXPECT_EQ(children.firstOf("b")->attributes["n"], "1");
    // Continues from the firstOf call above. After the null below, nextOf("a") still finds a node
    // that stands before both b nodes.
    EXPECT_EQ(children.nextOf("b")->attributes["n"], "3");
    EXPECT_EQ(children.nextOf("b"), nullptr);
    EXPECT_EQ(children.nextOf("a")->children.first()->parent->name, "a");
    EXPECT_EQ(children.firstOf("x"), nullptr);
    EXPECT_EQ(document.root()->attributes["missing"], "");
}

TEST_F(XmlReader, ReadsEveryFileAsLatin1) {
    Document document;
    ASSERT_TRUE(document.load(Write("a.xml", "<?xml version='1.0' encoding='UTF-8'?><r n='\xC3\xA9'/>")));
    // The declared encoding is ignored. Each of the two bytes counts as one Latin-1 letter and
    // comes out as two bytes of UTF-8.
    EXPECT_EQ(document.root()->attributes["n"], "\xC3\x83\xC2\xA9");
}

TEST_F(XmlReader, RefusesWhatIsNotWhole) {
    Document document;
    const std::string whole = kBrushes;
    // Starts with an empty file and ends with one that lacks only the last bracket.
    for (size_t size = 0; size < whole.size(); ++size)
        ASSERT_FALSE(document.load(Write("cut.xml", whole.substr(0, size)))) << size;
    EXPECT_FALSE(document.load(Name("missing.xml")));
    EXPECT_TRUE(document.load(Write("long.xml", "<r>" + std::string(300000, ' ') + "</r>")));

    std::string nested;
    for (int i = 0; i < 100000; ++i)
        nested += "<a>";
    for (int i = 0; i < 100000; ++i)
        nested += "</a>";
    // Every tag is closed, yet nesting this deep is refused.
    EXPECT_FALSE(document.load(Write("deep.xml", nested)));
}

TEST_F(XmlReader, ReadsWhatIsWritten) {
    const std::string name = "\"Sea\x05 & Sk\x8E\" <'1'>\x7F"; // in Mac Roman
    Document document;
    ASSERT_TRUE(document.load(Write("name.xml", "<r name=\"" + TextForXml(name) + "\"/>")));
    // The control character turns into a blank and \x8E into é. Plain UTF-8 bytes in the file
    // would have come back as two letters.
    EXPECT_EQ(document.root()->attributes["name"], "\"Sea  & Ské\" <'1'>\x7F");
}

TEST_F(XmlReader, EscapesAndBack) {
    const std::pair<std::string, std::string> texts[] = {
        {"a & b", "a &amp; b"}, {"&lt;", "&amp;lt;"}, {"<'\">", "&lt;&apos;&quot;&gt;"}, {"&&", "&amp;&amp;"}};
    for (const auto& [plain, escaped] : texts) {
        std::string text = plain;
        Node::processXMLString(text, true);
        EXPECT_EQ(text, escaped);
        // "&amp;lt;" must become "&lt;" and not "<", so text that was just unescaped may not be
        // unescaped again.
        Node::processXMLString(text, false);
        EXPECT_EQ(text, plain);
    }
}
