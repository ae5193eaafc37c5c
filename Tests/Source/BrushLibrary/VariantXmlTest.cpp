// Brush definitions as values, as files and as changes. The files are read by an XML parser of our own tests too.
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/Vocabularies.h"
#include "Source/Dialogs/Alerts.h"

#include <expat.h>
#include <gtest/gtest.h>
#include <map>
#include <sstream>

namespace {

// The sample that the tests below write, read and change. Its values differ in form on purpose of
// coverage: words, joined flags, fractions, an angle, a colour, a negative number, and a name with
// characters that XML must escape.
BrushDefinition some_brush() {
    BrushDefinition b;
    SetPascal(b.variant_name, MacRomanFromUTF8("Thick & thin \"ink\" <é>"), 63);
    b.dab_type = DabType::Captured;
    b.stroke_type = StrokeType::ImageHose;
    b.pen_type = PenMethod::GrainFlatOpacity;
    b.liquid_ink_type = LiquidInkType::Resist;
    b.behavior_flags = BehaviorFlag::Grain | BehaviorFlag::MultiColorBrush | BehaviorFlag::TwoDimensionalWell;
    b.radius = 12.25f;
    b.min_radius_fraction = 0.5f;
    // Radians here but degrees in the file, where this is 45.0.
    b.min_angle = 0.7853982f;
    b.profile = b.oil_profile = DabProfile::Wedge;
    b.opacity = 0.125f;
    b.wet = true;
    b.njitter = -3;
    b.foreground_color = 0xFF000A;
    b.clone_type = CloneType::PerspectiveClone4;
    b.radius_animator = Animator::Pressure;
    // Walks over the fields as if they were an array, both ends included. This holds as long as
    // the animators from angle to volume are declared one after another as int8_t with nothing
    // else between them.
    for (int8_t* a = &b.angle_animator; a <= &b.volume_animator; ++a)
        *a = Animator::None;
    b.brush_control_flags = BrushControlFlag::SpacingSize | BrushControlFlag::CopyCloneSel;
    b.substitution_table = b.substitution_index = -1;
    return b;
}

std::string xml_of(BrushDefinition brush) {
    std::ostringstream out;
    brush.save_to_XML(out, false);
    return out.str();
}

class BrushFile : public testing::Test {
protected:
    void SetUp() override { NoAlerts = true; }
    void TearDown() override { NoAlerts = false; }

    bool read(const std::string& text) {
        std::istringstream in(text);
        // Starts from the defaults, so that a setting missing from the text shows its default and
        // not what an earlier read left.
        brush = {};
        return brush.open_from_XML(in, "Test");
    }
    // The sample file with one attribute changed.
    bool read_with(const std::string& attribute, const std::string& value) {
        std::string text = xml_of(some_brush());
        // Finds the first character of the value: the 3 stands for the tab, the equals sign and
        // the opening quote. The tab keeps "radius" from being found inside a longer name. The
        // attribute must be in the sample, as a failed search isn't noticed here.
        const size_t start = text.find("\t" + attribute + "=\"") + attribute.size() + 3;
        return read(text.replace(start, text.find('"', start) - start, value));
    }
    BrushDefinition brush;
};

TEST_F(BrushFile, OtherParsersFindEverySettingInItsGroup) {
    // Counts the elements that have at least one attribute, so a bare root element doesn't count
    // as a group.
    struct Found {
        std::map<std::string, std::string> attributes;
        int groups = 0;
    } found;
    XML_Parser parser = XML_ParserCreate(nullptr);
    XML_SetUserData(parser, &found);
    // Expat takes a plain function pointer, so the lambda captures nothing and gets its results
    // object through the user data. The attributes come as names and values in turn, ended by a
    // null. Keys are the first five letters of the element, a space and the attribute, as in
    // "physi radius".
    XML_SetStartElementHandler(parser, [](void* data, const char* name, const char** attributes) {
        auto& found = *static_cast<Found*>(data);
        found.groups += attributes[0] != nullptr;
        for (; *attributes; attributes += 2)
            found.attributes[std::string(name).substr(0, 5) + ' ' + attributes[0]] = attributes[1];
    });
    const std::string text = xml_of(some_brush());
    // The last argument says that no more text follows, so that expat also reports elements left
    // open.
    ASSERT_EQ(XML_Parse(parser, text.data(), static_cast<int>(text.size()), true), XML_STATUS_OK);
    XML_ParserFree(parser);

    EXPECT_EQ(found.groups, 11);
    // Has to come before the lookups below, since indexing the map adds an empty entry for a name
    // that isn't there. Two attributes with the same key would also show here, as a lower count.
    EXPECT_EQ(found.attributes.size(), 142u);
    const std::pair<const char*, const char*> expected[] = {
        {"forma version-number", "10"},
        {"forma variant-name", "Thick & thin \"ink\" <é>"},
        {"brush dab-type", "Captured"},
        {"brush behavior-flags", "Grain|MultiColorBrush|TwoDimensionalWell"},
        {"physi radius", "12.25"},
        {"physi min-radius-fraction", "0.5"},
        {"physi min-angle", "45.0"},
        {"dab-a wet", "True"},
        {"strok njitter", "-3"},
        {"color foreground-color", "(255,0,10)"},
        {"inter brush-control-flags", "SpacingSize|CopyCloneSel"},
    };
    for (const auto& [attribute, value] : expected)
        EXPECT_EQ(found.attributes[attribute], value) << attribute;
    EXPECT_EQ(found.attributes["plugi private-data"], std::string(88, '0'));
}

TEST_F(BrushFile, KeepsEveryMethod) {
    // Goes through the numbers and not a list of names, so a method added before End is tested
    // without a change here.
    for (int16_t method = PenMethod::FlatOverwrite; method < PenMethod::End; ++method) {
        BrushDefinition original = some_brush();
        original.pen_type = method;
        EXPECT_TRUE(read(xml_of(original))) << method;
        EXPECT_EQ(brush.pen_type, method);
    }
}

TEST_F(BrushFile, GivesTheSameBrushBack) {
    const BrushDefinition original = some_brush();
    ASSERT_TRUE(read(xml_of(original)));
    EXPECT_TRUE(brush == original);
    EXPECT_EQ(xml_of(brush), xml_of(original));

    brush.spread = 0.436f; // 25 degrees
    brush.min_flow = 0.25f;
    brush.behavior_flags |= BehaviorFlag::VolumeInvert;
    // Reading replaces the brush, so the comparison needs a copy of what was written.
    const BrushDefinition changed = brush;
    ASSERT_TRUE(read(xml_of(changed)));
    EXPECT_TRUE(brush == changed);

    brush.dab_type = DabType::FlatBristleBlend;
    ASSERT_TRUE(read(xml_of(brush)));
    EXPECT_EQ(brush.dab_type, DabType::FlatBristleBlend);
}

TEST_F(BrushFile, OlderFilesLackSomeSettings) {
    std::istringstream lines(xml_of(some_brush()));
    std::string text, line;
    // Drops whole lines, which works because the writer puts each of these attributes on a line of
    // its own.
    while (std::getline(lines, line)) {
        bool newer = false;
        for (const char* name :
             {"wetness=", "dry-rate=", "diffuse-direction=", "diffuse-accurate=", "oil-load=", "oil-profile="})
            newer |= line.find(std::string("\t") + name) != line.npos;
        if (!newer) text += line + '\n';
    }
    ASSERT_TRUE(read(text));
    EXPECT_FLOAT_EQ(brush.wetness, 38);
    EXPECT_FLOAT_EQ(brush.dry_rate, 0.03f);
    // Three quarters of a turn, 270 degrees, in radians.
    EXPECT_FLOAT_EQ(brush.diffuse_direction, 4.712389f);
    EXPECT_TRUE(brush.diffuse_accurate);
    EXPECT_FLOAT_EQ(brush.oil_load, 0.35f);
    // The sample has Wedge for both profiles, so this shows that the default is fixed and not
    // taken from the other profile.
    EXPECT_EQ(brush.oil_profile, DabProfile::SoftRound);

    std::string without = xml_of(some_brush());
    const size_t wheel = without.find("\t\tmouse-wheel");
    // Cuts from mouse-wheel up to the end of its tag. Unlike the six settings above, what is lost
    // here has no default to fall back on, and the brush is refused.
    EXPECT_FALSE(read(without.erase(wheel, without.find('>', wheel) - wheel)));
}

TEST_F(BrushFile, ReadsNumbersInAllTheirForms) {
    // The first four are accepted forms. A leading plus, a second point, too large an exponent and
    // an empty text each give 0.
    const std::pair<const char*, float> cases[] = {{"1e-2", 0.01f}, {"1e2", 100}, {"-.5", -0.5f}, {"5.", 5},
                                                   {"+1", 0},       {"1.0.0", 0}, {"1e36", 0},    {"", 0}};
    for (const auto& [text, value] : cases) {
        // An error counts until the next group begins, so that only those of the last group refuse the brush.
        read_with("radius", text);
        EXPECT_NEAR(brush.radius, value, 1e-6) << text;
    }
    // An empty word between two bars is an error, and these flags are in the last group, so the
    // whole brush is refused.
    EXPECT_FALSE(read_with("brush-control-flags", "SpacingSize||CopyCloneSel"));
    // A space inside, a part above 255, a missing bracket and a space at the end. Each gives 0 and
    // not the sample's (255,0,10).
    for (const char* color : {"( 255,0,10)", "(256,0,0)", "(1,2,3", "(1,2,3) "}) {
        read_with("foreground-color", color);
        EXPECT_EQ(brush.foreground_color, 0u) << color;
    }
}

TEST_F(BrushFile, DamagedFilesAreRefused) {
    const std::string text = xml_of(some_brush());
    // Cuts the text at 0, 97, 194 and so on. The last 30 characters are left out because they hold
    // the closing tag of the root, 27 characters long, so each cut loses at least that tag.
    for (size_t length = 0; length < text.size() - 30; length += 97)
        EXPECT_FALSE(read(text.substr(0, length))) << length;
    // Well-formed XML, but without any of the groups.
    EXPECT_FALSE(read("<umbrane-brush-definition></umbrane-brush-definition>"));
}

TEST(BrushWords, StandForValuesAndFlags) {
    int errors = 0;
    const auto count = [&](int16_t) { ++errors; };
    // Plugin numbers are added to a base: "Plugin-3" is 100 + 3 for a method, "Plugin-0" is 10 + 0
    // for a stroke. A refused single word still sets a value, such as 38 for methods. Among flags
    // an unknown word is counted and passed over while the others are kept: Grain and FullEdge
    // give 0x01 | 0x20 = 0x21.
    const struct {
        const Vocabulary& words;
        const char* text;
        bool good;
        int32_t value;
        int errors;
    } cases[] = {
        {Vocabularies::dab_type, "", true, 24, 0},
        {Vocabularies::pen_type, "Plugin-3", true, 103, 0},
        {Vocabularies::pen_type, "Plugin-3x", false, 38, 1},
        {Vocabularies::pen_type, "Plugin--95", true, PenMethod::GrainOpacity, 0}, // written by older versions
        {Vocabularies::pen_type, "Plugin--94", false, 38, 1},
        {Vocabularies::stroke_type, "Plugin-101", false, 4, 1},
        {Vocabularies::stroke_type, "Plugin-0", true, 10, 0},
        {Vocabularies::brush_source, "", false, 6, 1},
        {Vocabularies::behavior_flags, "Grain|Nonsense|FullEdge", true, 0x21, 1},
        {Vocabularies::behavior_flags, "Grain|", true, 1, 0},
        {Vocabularies::behavior_flags, "Grain FullEdge", false, 1, 1},
        {Vocabularies::brush_control_flags2, "4PointCloning|AitbrushFlow", true, 1 << 24 | 1 << 9, 0},
    };
    for (const auto& c : cases) {
        errors = 0;
        int32_t value = 0;
        EXPECT_EQ(c.words.parse(c.text, value, count), c.good) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
        EXPECT_EQ(errors, c.errors) << c.text;
    }
    EXPECT_EQ(Vocabularies::animator.format(0), "None");
    // The way back: 12 is 2 above the base of 10 for strokes.
    EXPECT_EQ(Vocabularies::stroke_type.format(12), "Plugin-2");
}

TEST(BrushChanges, ToldAsScriptsPlayThem) {
    using Change = std::array<int32_t, 3>; // which receiver, parameter, value
    // Starts with two equal samples, lets one function alter the stored brush and the other the
    // present one, and collects what is reported as different. The order of the reports counts
    // too, since the lists are compared item by item.
    const auto changes = [](auto change, auto was) {
        BrushDefinition now = some_brush(), stored = some_brush();
        was(stored);
        change(now);
        std::vector<Change> out;
        // The two outputs are plain functions that get the list through the context. The first
        // number they store tells them apart: 0 for short values, 1 for long ones.
        now.encode_modified_fields(stored, {.context = &out,
                                            .short_out =
                                                [](void* o, int16_t p, int16_t v) {
                                                    static_cast<std::vector<Change>*>(o)->push_back({0, p, v});
                                                },
                                            .long_out =
                                                [](void* o, int16_t p, int32_t v) {
                                                    static_cast<std::vector<Change>*>(o)->push_back({1, p, v});
                                                }});
        return out;
    };
    const auto none = [](BrushDefinition&) {};
    using Changes = std::vector<Change>;
    EXPECT_EQ(changes(none, none), Changes{});
    // Fractions are sent in 16.16 fixed point, so 0.5 is 0x8000.
    EXPECT_EQ(changes([](auto& b) { b.thinness = 0.5f; }, none), (Changes{{1, 31, 0x8000}, {0, 33, 0}}));
    // One changed field gives two long values: 0xC4000 is 12.25, the radius of the sample, and
    // 0x10000 is 1.
    EXPECT_EQ(changes([](auto& b) { b.min_radius_fraction = 1; }, none),
              (Changes{{1, 105, 0xC4000}, {1, 106, 0x10000}, {0, 33, 0}}));
    // The sample has this flag on, so the toggle turns it off and 0 is sent.
    EXPECT_EQ(changes([](auto& b) { b.behavior_flags ^= BehaviorFlag::MultiColorBrush; }, none),
              (Changes{{0, 166, 0}}));
    EXPECT_EQ(changes(
                  [](auto& b) {
                      b.njitter = 2;
                      b.pen_type = 101;
                  },
                  none),
              (Changes{{0, 3, 2}, {1, 11, 0x20000}}));
    // A stored 0 counts as equal to what the sample has here, so nothing is sent. The stored
    // Sequential in the next case is a real difference.
    EXPECT_EQ(changes(none, [](auto& b) { b.graduation_animator = 0; }), Changes{});
    EXPECT_EQ(changes(none, [](auto& b) { b.graduation_animator = Animator::Sequential; }), (Changes{{0, 23, 1}}));
}

} // namespace
