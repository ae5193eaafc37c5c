#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Photoshop/PsdFormat.h"
#include "Source/FileIO/Photoshop/PsdReader.h"
#include "Source/FileIO/Photoshop/PsdWriter.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Source/Document/Support.h"

#include <fstream>
#include <sstream>

namespace {

class PhotoshopFile : public DocumentTest {
protected:
    PhotoshopFile() { NoAlerts = true; }
    ~PhotoshopFile() override {
        NoAlerts = read_in_part = false;
        dispose_picture(read);
    }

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
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return pixels;
    }

    // Layers with all that the format can keep.
    canvas* Make() {
        canvas* doc = Open(60, 90, 0x80C0E0);
        Paint(doc, {5, 5, 50, 80}, [](int x, int y) { return static_cast<uint32_t>(x * y * 977) & 0xFFFFFF; });
        layer* low = AddLayer({-10, 20, 40, 100}, 0x204060);
        low->opacity = 128 * 257;
        low->method = 11;
        SetPascal(low->name, "Low");
        EXPECT_TRUE(new_layer_mask(low, {0, 30, 20, 60}, 255));
        const std::vector<uint8_t> hidden(25, 0);
        const Rect full = low->layer_mask->GetFullRect();
        for (int y = 5; y < 15; ++y)
            low->layer_mask->pixels->pb_put_mask_packed(y - full.top, 31 - full.left, 25, hidden.data());

        auto* group = make_empty_cruiser_group();
        SetPascal(group->name, "Group");
        group->open = true;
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
        ASSERT_EQ(countqueue(&read->guides->vertical_guides), 1);
        EXPECT_EQ(static_cast<one_guide_rec*>(read->guides->vertical_guides.next)->position, 45 * kFixedOne);
    }
}

TEST_F(PhotoshopFile, MayBeDamaged) {
    const std::string whole = Save(Make());
    int opened = 0;
    for (size_t i = 0; i < whole.size(); i += 1 + i / 200) {
        std::string changed = whole;
        changed[i] = static_cast<char>(~changed[i]);
        opened += Read(changed) != nullptr;
        Read(whole.substr(0, i));
    }
    EXPECT_GT(opened, 0);
}

TEST(PhotoshopRows, ArePackedInRunsAndPieces) {
    const struct {
        std::string row, packed;
    } cases[] = {
        {"a", std::string("\0a", 2)},
        {std::string(130, 'v'), "\x81v\x01vv"},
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
