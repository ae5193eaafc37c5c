/*
 * Sends documents through the Photoshop writer and reader and checks what comes back. The
 * fixture's Save turns a canvas into the bytes of a file; tests often change some of them before
 * Read makes a document again, which the fixture keeps in read. Shown composites a document, so
 * that two can be compared by what is seen rather than by structure. The last test works on single
 * rows without the fixture.
 */
#include "Platform/Basics/Text.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/FileIO/DocumentThumbnails.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Photoshop/PsdFormat.h"
#include "Source/FileIO/Photoshop/PsdPaths.h"
#include "Source/FileIO/Photoshop/PsdReader.h"
#include "Source/FileIO/Photoshop/PsdWriter.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Source/Document/Support.h"

#include <fstream>
#include <sstream>

namespace {

class PhotoshopFile : public DocumentTest {
protected:
    PhotoshopFile() { NoAlerts = true; }
    ~PhotoshopFile() override {
        // Being global, read_in_part would otherwise carry over into the next test.
        NoAlerts = read_in_part = false;
        dispose_picture(read);
    }

    // mkdtemp writes the real name over the X's in folder. The folder is gone on return, though
    // the document still names it as its place; only the bytes live on.
    static std::string Save(canvas* doc) {
        std::string folder = (std::filesystem::temp_directory_path() / "psd-XXXXXX").string();
        EXPECT_TRUE(mkdtemp(folder.data()));
        doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder + "/"));
        doc->setNameOnDisk(TQzStringUTF8::FromUTF8("a.psd"));
        EXPECT_EQ(create_PhotoShop({.doc = *doc, .document_name = doc->getFileName(), .with_resources = false}), 0);
        std::vector<uint8_t> bytes;
        ReadFile(folder + "/a.psd", &bytes);
        std::filesystem::remove_all(folder);
        return {bytes.begin(), bytes.end()};
    }
    // Pointers into the document read before are dead after this call. The result is null when the
    // file is refused.
    canvas* Read(const std::string& bytes) {
        dispose_picture(read);
        std::istringstream in(bytes);
        return read = open_PhotoShop(in, {.file = file, .quiet = true});
    }
    static std::vector<uint32_t> Shown(canvas* doc) {
        std::vector<uint32_t> pixels(static_cast<size_t>(doc->width) * doc->height);
        composite_start();
        for (int16_t y = 0; y < doc->height; ++y)
            pb_get_composited(doc, y, 0, doc->width, &pixels[static_cast<size_t>(y) * doc->width], false);
        // The top byte is no colour, so it stays out of the comparison.
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return pixels;
    }

    // Layers with all that the format can keep.
    canvas* Make() {
        canvas* doc = Open(60, 90, 0x80C0E0);
        Paint(doc, {5, 5, 50, 80}, [](int x, int y) { return static_cast<uint32_t>(x * y * 977) & 0xFFFFFF; });
        layer* low = AddLayer({-10, 20, 40, 100}, 0x204060);
        // The file has one byte for opacity. Multiplying by 257 spreads a byte over 16 bits, as
        // 255 * 257 is 65535, so this value can come back exactly.
        low->opacity = 128 * 257;
        low->method = 11;
        SetPascal(low->name, "Low");
        EXPECT_TRUE(new_layer_mask(low, {0, 30, 20, 60}, 255));
        // Hides columns 31 to 55 in rows 5 to 14 of a mask that starts out as 255. Rows and
        // columns of the mask count from its full rectangle, hence the subtractions.
        const std::vector<uint8_t> hidden(25, 0);
        const Rect full = low->layer_mask->GetFullRect();
        for (int y = 5; y < 15; ++y)
            low->layer_mask->pixels->pb_put_mask_packed(y - full.top, 31 - full.left, 25, hidden.data());

        auto* group = make_empty_cruiser_group();
        SetPascal(group->name, "Group");
        group->open = true;
        // The entry before the head of the ring is its last, so the group goes in after Low. The
        // tests rely on this order when they walk the children.
        insqueue(doc->children.prev, group);
        AddLayer({30, 30, 55, 80}, 0x80FF0000, group);
        AddLayer({35, 30, 55, 80}, 0x0000FF00, group)->flags |= kCruiserHidden;
        AddLayer({0, 0, 9, 9}, 0x00FFFF00);

        user_mask* channel = new_user_mask(doc, doc, PStr("Channel"));
        channel->color = 0xFF00FF00;
        const uint8_t value = 99;
        channel->pixels->pb_put_mask_packed(50, 60, 1, &value);
        auto* guide = new one_guide_rec;
        guide->position = 45 * kFixedOne;
        insqueue(&doc->guides->vertical_guides, guide);
        return doc;
    }

    FSSpec file;
    canvas* read = nullptr;
};

} // namespace

TEST_F(PhotoshopFile, KeepsLayersGroupsMasksAndChannels) {
    for (const bool uncompressed : {false, true}) {
        SCOPED_TRACE(uncompressed);
        canvas* doc = Make();
        doc->uncompressed = uncompressed;
        ASSERT_TRUE(Read(Save(doc)));
        EXPECT_FALSE(read_in_part);
        EXPECT_EQ(Shown(read), Shown(doc));

        ASSERT_EQ(countqueue(&read->children), 3);
        auto* low = static_cast<layer*>(static_cast<cruiser*>(read->children.next));
        EXPECT_EQ(TextOf(low->name), "Low");
        EXPECT_EQ(low->method, 11);
        EXPECT_EQ(low->opacity, 128 * 257);
        EXPECT_TRUE(low->layer_mask);
        auto* group = static_cast<cruiser_group*>(static_cast<cruiser*>(low->next));
        EXPECT_EQ(TextOf(group->name), "Group");
        EXPECT_TRUE(group->open);
        ASSERT_EQ(countqueue(&group->children), 2);
        EXPECT_TRUE(static_cast<cruiser*>(group->children.prev)->is_hidden());

        ASSERT_EQ(countqueue(&read->user_masks), 1);
        const auto* channel = static_cast<user_mask*>(read->user_masks.next);
        EXPECT_EQ(TextOf(channel->name), "Channel");
        EXPECT_EQ(channel->color, 0xFF00FF00u);
        uint8_t value = 0;
        channel->pixels->pb_get_mask_packed(50, 60, 1, &value, false);
        EXPECT_EQ(value, 99);
        EXPECT_TRUE(read->guides->shown);
        ASSERT_EQ(countqueue(&read->guides->vertical_guides), 1);
        EXPECT_EQ(static_cast<one_guide_rec*>(read->guides->vertical_guides.next)->position, 45 * kFixedOne);
    }
}

TEST_F(PhotoshopFile, HidesTheMembersOfAHiddenGroupAndKeepsAccents) {
    canvas* doc = Make();
    auto* group = static_cast<cruiser_group*>(doc->children.next->next);
    group->flags |= kCruiserHidden;
    PascalFromUTF8(group->name, "Été", 31);
    std::string bytes = Save(doc);
    // Swaps the Mac Roman bytes of the name for those of Latin-1. The new bytes do not contain the
    // old ones, so the search comes to an end.
    for (size_t at; (at = bytes.find("\x83t\x8E")) != std::string::npos;) // as another system spells it
        bytes.replace(at, 3, "\xC9t\xE9");
    ASSERT_TRUE(Read(bytes));
    group = static_cast<cruiser_group*>(read->children.next->next);
    EXPECT_EQ(UTF8FromPascal(group->name), "Été");
    // Make leaves this member visible, so the flag can only come from its group.
    EXPECT_TRUE(static_cast<cruiser*>(group->children.next)->is_hidden());
}

TEST_F(PhotoshopFile, HidesInEachMemberWhatTheMaskOfTheirGroupHides) {
    canvas* doc = Make();
    auto* group = static_cast<cruiser*>(doc->children.next->next);
    ASSERT_TRUE(new_layer_mask(group, {30, 40, 50, 70}, 0));
    std::string bytes = Save(doc);
    ASSERT_TRUE(Read(bytes));
    EXPECT_TRUE(static_cast<cruiser*>(read->children.next->next)->layer_mask) << "one that is off stays as it is";
    EXPECT_EQ(Shown(read), Shown(doc));

    const Rect full = group->layer_mask->GetFullRect();
    // Rebuilds the mask's rectangle as it stands in the file, 16 bytes in the order top, left,
    // bottom, right, to find its record. Behind it come the default value 0 and the flags, where 2
    // means that the mask is off.
    BigWriter mask;
    for (const int side : {full.top, full.left, full.bottom, full.right})
        mask.Int(static_cast<uint32_t>(side));
    const std::string place(mask.Data().begin(), mask.Data().end());
    const size_t flags = bytes.find(place + '\0' + '\2');
    ASSERT_NE(flags, bytes.npos);
    // Turns the mask on. As it is 0 all over, the group then shows nothing, and hiding the group
    // and its members in doc has to give the same picture.
    bytes[flags + place.size() + 1] = 0;
    ASSERT_TRUE(Read(bytes));
    static_cast<cruiser*>(doc->children.next->next)->flags |= kCruiserHidden;
    for (cruiser* member : listed<cruiser>(static_cast<cruiser_group*>(group)->children))
        member->flags |= kCruiserHidden;
    EXPECT_EQ(Shown(read), Shown(doc));
}

TEST_F(PhotoshopFile, BringsPathsBackAsShapesWithTheirHoles) {
    init_shape_defaults();
    canvas* doc = Open(100, 200);
    frisket* outer = make_rectangle_frisket({10, 20, 90, 180});
    append_frisket(outer->holes, make_rectangle_frisket({30, 40, 50, 60}));
    append_frisket(doc->friskets, outer);
    doc->selection_active = true;
    const std::string bytes = Save(doc);
    ASSERT_TRUE(Read(bytes));
    // The argument is worked out before Read disposes of the old document, so the one being saved
    // is still there.
    ASSERT_TRUE(Read(Save(read))); // saved over, they are paths again
    ASSERT_EQ(countqueue(&read->children), 1);
    const auto* made = static_cast<shape*>(read->children.next);
    EXPECT_EQ(countqueue(&made->children), 1);
    EXPECT_FALSE(made->is_visible());
    ASSERT_EQ(made->n_points, 4);
    // Corners lie at 20 and 180 across and at 10 and 90 down, so each is 80 and 40 away from the
    // centre at 100, 50.
    for (const control_point& corner : made->points()) {
        EXPECT_NEAR(std::abs(corner.point.xy[0] / 65536.0 - 100), 80, 0.01);
        EXPECT_NEAR(std::abs(corner.point.xy[1] / 65536.0 - 50), 40, 0.01);
    }
    for (size_t i = 60; i < 360; ++i) {
        std::string changed = bytes;
        changed[i] = static_cast<char>(~changed[i]);
        Read(changed);
    }
    {
        const ScopedValue left_out(convert_paths_reply, 0);
        ASSERT_TRUE(Read(bytes));
        EXPECT_TRUE(emptyqueue(&read->children));
    }

    // Makes 1000 paths with the one from above, while the format has numbers for 998, so the
    // writer reports that not all went in. Each takes 12 bytes of header and five records of 26,
    // one for its length and four for corners; the hole in the first adds five more records.
    for (int i = 0; i < 999; ++i)
        append_frisket(doc->friskets, make_rectangle_frisket({1, 1, 2, 2}));
    BigWriter resources;
    EXPECT_FALSE(psd_write_paths(resources, *doc));
    EXPECT_EQ(resources.Size(), 998u * (12 + 5 * 26) + 5 * 26);
}

TEST_F(PhotoshopFile, WithZippedLayersIsRefusedAndWithTooWideOnesOpensInPart) {
    canvas* doc = Open(20, 20);
    doc->uncompressed = true;
    layer* item = AddLayer({3, 5, 7, 11}, 0x414243);
    ASSERT_TRUE(new_layer_mask(item, {3, 5, 7, 11}, 255));
    const std::string bytes = Save(doc);

    std::string zipped = bytes;
    // Raw pixels of 0x41 read as AAAA. Just before them is the low byte of the compression number,
    // 0 for raw and 2 for zipped.
    zipped[zipped.find("AAAA") - 1] = 2;
    EXPECT_FALSE(Read(zipped));

    std::string wide = bytes;
    const size_t area = wide.find(std::string("\0\0\0\3\0\0\0\5\0\0\0\7\0\0\0\13", 16));
    ASSERT_NE(area, std::string::npos);
    // Changes the right edge from 0x0B to 0x7F0B, or 32523, far beyond the 20 columns of the
    // canvas.
    wide[area + 14] = 0x7F;
    ASSERT_TRUE(Read(wide));
    EXPECT_TRUE(read_in_part);
}

// A few bytes can promise millions of rows.
TEST_F(PhotoshopFile, EndsALayerWhereItsDataDoes) {
    constexpr uint32_t kSide = 1000;
    canvas* doc = Open(kSide, kSide);
    doc->uncompressed = true;
    AddLayer({3, 5, 7, 11}, 0x414243);
    std::string bytes = Save(doc);
    const size_t area = bytes.find(std::string("\0\0\0\3\0\0\0\5\0\0\0\7\0\0\0\13", 16));
    ASSERT_NE(area, std::string::npos);
    // Moves the bottom and right edges to 1000. The layer then claims 997 rows of 995 pixels,
    // while each of its channels has only 4 * 6 = 24 bytes.
    for (const size_t end : {area + 8, area + 12})
        PutBig<uint32_t>(&bytes[end], kSide);
    ASSERT_TRUE(Read(bytes));
    EXPECT_TRUE(read_in_part);
    const picture_database& plane = static_cast<layer*>(read->children.next)->color_plane;
    int made = 0;
    for (int i = 0; i < plane->GetXTiles() * plane->GetYTiles(); ++i)
        made += !plane->GetTileControl(i)->IsConstant();
    EXPECT_LE(made, 6) << "of a row or two";
}

TEST_F(PhotoshopFile, HasWhatFloatsOnALayerInThatLayer) {
    canvas* doc = Open(60, 90, 0x80C0E0);
    layer* below = AddLayer({10, 10, 40, 40}, 0x204060);
    AddLayer({30, 30, 55, 80}, 0x00FF0000, below);
    ASSERT_TRUE(Read(Save(doc)));
    EXPECT_EQ(countqueue(&below->children), 1);
    EXPECT_EQ(countqueue(&read->children), 1);
    EXPECT_TRUE(std::ranges::equal(Shown(read), Shown(doc), [](uint32_t a, uint32_t b) {
        // Lets each channel be off in its lowest bit: 0x40 passes for 0x41, but 0x41 does not pass
        // for 0x42.
        return (a | 0x010101) == (b | 0x010101); // dropping rounds in its own way
    }));
}

TEST_F(PhotoshopFile, IsNoPreviewWhenItWouldTakeAllMemory) {
    const TemporaryFolder folder;
    const std::string path = folder.path + "/a.psd";
    std::ofstream(path, std::ios::binary) << Save(Make());
    FSSpec spec;
    ASSERT_EQ(SpecFromPath(path, &spec), noErr);
    for (const bool huge : {false, true}) {
        // Only the length grows, to 600 MB; the picture at the start is the same, so the size
        // alone must decide.
        if (huge) std::filesystem::resize_file(path, 600 << 20);
        const PicHandle preview = preview_of_file(spec);
        EXPECT_EQ(preview == nullptr, huge);
        if (preview) KillPicture(preview);
    }
}

TEST_F(PhotoshopFile, MayBeDamaged) {
    const std::string whole = Save(Make());
    int opened = 0;
    // Tries each of the first 200 bytes, then takes steps that widen by one for every 200 bytes
    // passed.
    for (size_t i = 0; i < whole.size(); i += 1 + i / 200) {
        std::string changed = whole;
        changed[i] = static_cast<char>(~changed[i]);
        opened += Read(changed) != nullptr;
        Read(whole.substr(0, i));
    }
    // Guards against a reader that simply refuses everything.
    EXPECT_GT(opened, 0);
}

TEST(PhotoshopRows, ArePackedInRunsAndPieces) {
    // A count byte n up to 127 precedes n + 1 bytes as they are; above 128 it repeats one byte 257
    // - n times, so 0x81 gives 128 and 0xFE gives 3. Hence 130 equal bytes become a run of 128 and
    // a piece of two. Some literals are split because a and b would count as hex digits of the
    // escape before them, and those with a zero byte need their length.
    const struct {
        std::string row, packed;
    } cases[] = {
        {"a", std::string("\0a", 2)},
        {std::string(130, 'v'), "\x81v\x01vv"},
        {std::string(129, 'v') + "ab", std::string("\x81v\0v\x01"
                                                   "ab",
                                                   7)},
        {"aab", "\x02"
                "aab"},
        {"abb", std::string("\0a\x01"
                            "bb",
                            5)},
        {"xyyyz", std::string("\0x\xFEy\0z", 6)},
    };
    for (const auto& [row, packed] : cases) {
        std::vector<uint8_t> out;
        psd_pack_row({reinterpret_cast<const uint8_t*>(row.data()), row.size()}, out);
        EXPECT_EQ(std::string(out.begin(), out.end()), packed) << row;
    }
}
