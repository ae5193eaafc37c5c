/*
 * Loads a damaged file of texts into a table and checks that a reference, made of category, bar
 * and key, gives its text or else the key alone.
 */
#include "Source/Framework/StringTable.h"
#include "Tests/Core/CoreFolder.h"

using Tessary::Umbrane::Framework::String::Table;

class StringTable : public CoreFolder {};

TEST_F(StringTable, AnswersWithTheKeyWhereItHasNoText) {
    Table table;
    // The last category started holds the strings, whether they lie in it or not. The damaged end loses nothing.
    EXPECT_FALSE(table.load(Write("StringData.xml", R"(<?xml version="1.0" encoding="ISO-8859-1"?>
<strings><string key="lost" value="x"/>
<category key="A"><string key="1" value="one"/><string key="empty" value=""/></category>
<category key=""><string key="d|e" value="°"/></category>
<category key="B"/><string key="1" value="eins"/><string key="1" value="uno"/>
<category key="A"/><string key="2" value="two"/>)")));
    // Only the first bar divides, so A|d|e asks for d|e. A category with an empty key leaves A in
    // force, and a later string replaces an earlier one.
    const struct {
        std::wstring reference, text;
    } cases[] = {
        {L"A|1", L"one"}, {L"A|2", L"two"}, {L"A|d|e", L"°"},    {L"A|empty", L"empty"},
        {L"B|1", L"uno"}, {L"C|1", L"1"},   {L"|lost", L"lost"}, {L"plain", L"plain"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(table.getString(c.reference), c.text);
}
