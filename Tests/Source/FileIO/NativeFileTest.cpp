/*
 * Checks the program's own file format by saving documents and reading them back. Save writes the
 * current document and returns the file's bytes; Read replaces the current document with one made
 * from bytes, which a test may have cut or altered in between. The global read_in_part tells
 * whether something was lost on the way, so tests of sound files expect it to be false and tests
 * of damaged ones true. Other tests look at single fields by their offsets, at the reuse of rows
 * from the last file, at the companion of foreign formats, at the thumbnail and at a full disk.
 */
#include <gtest/gtest.h>

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/FileIO/Native/RiffPreview.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/Shapes/PackedShape.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/FullDisk.h"
#include "Tests/Source/Document/Support.h"

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <thread>

#include <sys/stat.h>

class NativeFile : public DocumentTest {
protected:
    NativeFile() { NoAlerts = true; }
    ~NativeFile() override { NoAlerts = false; }

    // The bytes of the current document's file.
    std::string Save(const std::string& name = "saved.rif") {
        // Works on whatever document is current, so a test that has just called Read saves what
        // was read. Using the same name again replaces the file.
        canvas* doc = canvas::main_buffer;
        doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder));
        doc->setFileName(PStr(name));
        EXPECT_EQ(save_data(doc, true), 0);
        std::vector<uint8_t> bytes;
        EXPECT_EQ(ReadFile(folder + "/" + name, &bytes), noErr);
        return {bytes.begin(), bytes.end()};
    }
    // Reads a file as the current document.
    canvas* Read(const std::string& bytes) {
        // The former document is closed first, so pointers to it or its layers must be fetched
        // anew from the result. That is null when the bytes are refused, and then there is no
        // current document either.
        Close();
        std::istringstream in(bytes);
        canvas::main_buffer = open_RIFF(in, nullptr, true, false);
        return canvas::main_buffer;
    }
    // Depends on the place alone, so the same area can be painted alike at any time. The mask
    // leaves the top byte 0, and callers add one where they want it.
    static uint32_t Noise(int x, int y) { return (x * 2654435761u ^ y * 40503u) >> 7 & 0xFFFFFF; }

    // Every plane's cells in document coordinates, around and inside the document.
    static std::vector<uint32_t> Pixels(picture* p) {
        // Covers rows -20 to 159 and columns -20 to 179. Subtracting the offsets turns document
        // coordinates into those of the plane, so a layer that came back at another place would
        // differ even if its own pixels were right.
        std::vector<uint32_t> all, row(200);
        for (int y = -20; y < 160; ++y) {
            p->color_plane->pb_get_extended(y - p->offset_v, -20 - p->offset_h, 200, row.data());
            all.insert(all.end(), row.begin(), row.end());
        }
        return all;
    }

    // Must stay ahead of folder, which refers to its path: members are initialized in the order of
    // their declaration.
    const TemporaryFolder own;
    const std::string& folder = own.path;
};

// Numbers in the file are big-endian. Nothing checks the place, so it must lie inside the bytes.
template <typename T>
T At(const std::string& bytes, size_t place) {
    return GetBig<T>(bytes.data() + place);
}

// Reckoned by hand from the format.
TEST_F(NativeFile, PutsAPlainPictureWhereOthersLookForIt) {
    canvas* doc = Open(50, 100, 0x00FFFFFF);
    const std::string coded = Save();
    EXPECT_EQ(At<uint32_t>(coded, 0), 0x22000u);
    EXPECT_EQ(At<uint16_t>(coded, 34), 2); // entries of the dictionary
    // The pixels begin here. Without compression they begin at 360, as the dictionary and its two
    // entries are then missing.
    EXPECT_EQ(At<uint32_t>(coded, 14), 368u);
    // 72 pixels an inch as a fixed number with 16 bits of fraction: 72 << 16.
    EXPECT_EQ(At<uint32_t>(coded, 30), 0x00480000u);
    EXPECT_EQ(At<uint32_t>(coded, 40), 0x3FE66666u);
    EXPECT_EQ(At<uint16_t>(coded, 370), 20);
    // Each coded row has its own length in its third and fourth byte, so adding the lengths leads
    // from row to row. The first takes 20 bytes and the other 49 together 490, and 368 + 510 =
    // 878.
    size_t end = 368;
    for (int row = 0; row < 50; ++row)
        end += At<uint16_t>(coded, end + 2);
    EXPECT_EQ(end, 878u);
    EXPECT_EQ(At<uint32_t>(coded, 52), 878u); // records begin
    // The place of the first layer's header, or 0 as here when there is none.
    EXPECT_EQ(At<uint32_t>(coded, 56), 0u);
    EXPECT_EQ(At<uint32_t>(coded, coded.size() - 4), 0u);

    doc->uncompressed = true;
    const std::string raw = Save();
    EXPECT_EQ(At<uint16_t>(raw, 8), 3);
    EXPECT_EQ(At<uint32_t>(raw, 14), 360u);
    EXPECT_EQ(At<uint32_t>(raw, 360), 0x00FFFFFFu);
    // 360 and 50 rows of 100 pixels of 4 bytes.
    EXPECT_EQ(At<uint32_t>(raw, 52), 20360u);
}

class PaintedDocument : public NativeFile {
protected:
    // Layers, groups, masks, a channel and a shape; most pixels differ from their neighbours.
    canvas* Make() {
        canvas* doc = Open(120, 150, 0x80C0E0);
        doc->color_plane->SetConstValue(0xFF80C0E0); // nothing beyond the page is selected
        doc->color_plane->FillExtraData(doc->width, doc->height, 0xFF80C0E0);
        Paint(doc, {10, 10, 90, 140}, Noise);
        doc->AddNote(PStr("of the picture"));
        doc->wrap_on = true;
        doc->resolution = 300.5f;

        // Reaches ten rows above the page and twenty columns beyond its right edge, since pixels
        // off the page have to be kept as well.
        layer* low = AddLayer({-10, 20, 60, 170}, 0x204060);
        Paint(low, {0, 30, 50, 60}, [](int x, int y) { return Noise(x, y) | 0x40000000; });
        SetPascal(low->name, "Low");
        low->opacity = 30000;
        low->method = kCombineMultiply;
        // The 200 is the value wherever the mask has not been painted. Its full rectangle takes in
        // the layer too: {5, 5, 40, 40} and {-10, 20, 60, 170} together give {-10, 5, 60, 170}.
        EXPECT_TRUE(new_layer_mask(low, {5, 5, 40, 40}, 200));
        const uint8_t values[] = {1, 2, 3, 4, 5};
        const Rect full = low->layer_mask->GetFullRect();
        // The mask counts from its own corner, so row 20, column 30 of the document is row 30,
        // column 25 here.
        low->layer_mask->pixels->pb_put_mask_packed(20 - full.top, 30 - full.left, 5, values);
        // Switched off, but still to be stored with its pixels.
        low->layer_mask->enabled = false;

        auto* group = make_empty_cruiser_group();
        SetPascal(group->name, "Group");
        group->flags |= kCruiserHidden;
        group->open = true;
        // Inserts after the given element, so passing the last one appends. The group thus comes
        // after the layer, and the tests find them at prev and next.
        insqueue(doc->children.prev, group);
        AddLayer({30, 30, 80, 80}, 0x10FF0000, group)->AddNote(PStr("of a layer"));

        auto* item = new shape;
        item->kind = CruiserKind::Shape;
        item->fill_color = 0x123456;
        item->n_points = 1;
        item->point_handle = NewHandleClear(2 * sizeof(control_point));
        reinterpret_cast<control_point*>(*item->point_handle)[0].point[0] = 77;
        item->AddNote(PStr("s"));
        insqueue(group->children.prev, item);

        user_mask* channel = new_user_mask(doc, doc, PStr("Channel"));
        channel->color = 0xFF00FF00;
        channel->pixels->pb_put_mask_packed(50, 60, 5, values);
        return doc;
    }
};

TEST_F(PaintedDocument, ComesBackAsItWas) {
    canvas* doc = Make();
    // Taken before the first Read, which closes this document.
    const std::vector<uint32_t> page = Pixels(doc), low_pixels = Pixels(static_cast<picture*>(doc->children.next));
    // The second round saves what the first has read, so anything lost in the compressed form
    // would be missing from both.
    for (const bool raw : {false, true}) {
        doc->uncompressed = raw;
        doc = Read(Save());
        ASSERT_TRUE(doc);
        EXPECT_FALSE(read_in_part);
        EXPECT_FALSE(has_selection);
        EXPECT_EQ(doc->uncompressed, raw);
        EXPECT_TRUE(Pixels(doc) == page);
        EXPECT_EQ(TextOf(doc->note.get()), "of the picture");
        EXPECT_TRUE(doc->wrap_on);
        EXPECT_EQ(doc->resolution, 300.5f);

        ASSERT_EQ(countqueue(&doc->children), 2);
        auto* low = static_cast<layer*>(doc->children.next);
        EXPECT_TRUE(Pixels(low) == low_pixels);
        EXPECT_EQ(TextOf(low->name), "Low");
        EXPECT_EQ(low->opacity, 30000);
        EXPECT_EQ(low->method, kCombineMultiply);
        EXPECT_TRUE(low->mask_on);
        EXPECT_TRUE(low->bounds == (Rect{-10, 20, 60, 170}));
        ASSERT_TRUE(low->layer_mask);
        const Rect full = low->layer_mask->GetFullRect();
        EXPECT_TRUE(full == (Rect{-10, 5, 60, 170}));
        EXPECT_FALSE(low->layer_mask->enabled);
        uint8_t values[6];
        // Six values where five were painted: the sixth must be the ground, 200 for this mask and
        // 0 for the channel below.
        low->layer_mask->pixels->pb_get_mask_packed(20 - full.top, 30 - full.left, 6, values, false);
        EXPECT_EQ(values[4], 5);
        EXPECT_EQ(values[5], 200);

        auto* group = static_cast<cruiser_group*>(doc->children.prev);
        EXPECT_TRUE(group->is_hidden());
        EXPECT_TRUE(group->open);
        ASSERT_EQ(countqueue(&group->children), 2);
        EXPECT_EQ(TextOf(static_cast<cruiser*>(group->children.next)->note.get()), "of a layer");
        const auto* item = dynamic_cast<shape*>(static_cast<cruiser*>(group->children.prev));
        ASSERT_TRUE(item);
        EXPECT_EQ(item->fill_color, 0x123456u);
        EXPECT_EQ(reinterpret_cast<const control_point*>(*item->point_handle)[0].point[0], 77);

        ASSERT_EQ(countqueue(&doc->user_masks), 1);
        const auto* channel = static_cast<user_mask*>(doc->user_masks.next);
        EXPECT_EQ(TextOf(channel->name), "Channel");
        EXPECT_EQ(channel->color, 0xFF00FF00u);
        channel->pixels->pb_get_mask_packed(50, 60, 6, values, false);
        EXPECT_EQ(values[4], 5);
        EXPECT_EQ(values[5], 0);
    }
}

TEST(RowDigest, TellsApartWhatDiffersInOneBitOrInLength) {
    constexpr size_t kSize = 200;
    // On an even ground a weak sum is most easily fooled: with zeros, only the length tells 199
    // bytes from 200.
    for (const uint8_t ground : {0x00, 0xFF}) {
        std::set<uint64_t> found;
        std::vector<uint8_t> bytes(kSize, ground);
        const auto digest = [&](size_t size) {
            row_digest one;
            // Split at a third, so that the cut falls at many different places as the size
            // changes.
            one.Add(bytes.data(), size / 3); // the pieces don't matter
            one.Add(bytes.data() + size / 3, size - size / 3);
            found.insert(one.Value());
        };
        for (size_t bit = 0; bit < 8 * kSize; ++bit) {
            bytes[bit / 8] ^= 1 << bit % 8;
            digest(kSize);
            // Flips the bit back, so each digest differs from the plain ground in one bit only.
            bytes[bit / 8] ^= 1 << bit % 8;
        }
        for (size_t size = 0; size <= kSize; ++size)
            digest(size);
        // 1600 flipped bits and the 201 lengths from 0 to 200, one of them the untouched whole.
        // Two equal digests would make the set smaller.
        EXPECT_EQ(found.size(), 8 * kSize + kSize + 1);
    }
}

TEST(StoredNames, KeepNothingOfLongerOnes) {
    // The short name covers only the first five letters. Were the rest left in place, the field
    // would hold "Partyise party", and the search below would find the small "party" behind the
    // name's end.
    const auto rename = [](unsigned char* name) {
        SetPascal(name, "Surprise party");
        SetPascal(name, "Party");
    };
    layer pixels;
    shape drawn;
    user_mask channel;
    for (unsigned char* name : {pixels.name, drawn.name, channel.name})
        rename(name);
    BigWriter packed_shape;
    externalize_shape(packed_shape, drawn);
    for (const std::vector<uint8_t>& stored : {pack_IPAR(pixels), packed_shape.Data(), pack_MASK(channel)}) {
        const std::string text(stored.begin(), stored.end());
        EXPECT_NE(text.find("Party"), text.npos);
        EXPECT_EQ(text.find("party"), text.npos);
    }
}

// Rows that have not changed are copied from the last file, but only as they were written.
TEST_F(PaintedDocument, IsWrittenTheSameWhateverHasBecomeOfItsLastFile) {
    // The document stays in memory unchanged throughout, so every save must give the same bytes as
    // the first, whether rows could be copied or had to be coded again.
    Make();
    const std::string first = Save("0");
    int number = 0;
    // Refers to number itself and so names the newest file, also after the count has moved on.
    const auto last = [&] { return folder + "/" + std::to_string(number); };
    const std::function<void()> accidents[] = {
        [] {},
        [&] {
            // The contents are overwritten at the same length and the old time is put back, so
            // neither size nor time of modification shows that the file is no longer the one that
            // was written.
            const auto time = std::filesystem::last_write_time(last());
            std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the system's clock is coarse
            std::fstream(last()) << std::string(first.size(), '?');
            std::filesystem::last_write_time(last(), time);
        },
        [&] { std::filesystem::resize_file(last(), first.size() / 3); },
        [&] { std::filesystem::remove(last()); },
        [&] { std::filesystem::remove(last()), std::filesystem::create_directory(last()); },
        [&] { std::filesystem::remove(last()), mkfifo(last().c_str(), 0600); },
    };
    for (const auto& happens : accidents) {
        // Must come before the count goes up: it harms the file saved last, while the next save
        // goes to a new name.
        happens();
        ++number;
        EXPECT_EQ(Save(std::to_string(number)), first) << number;
    }

    // A single pixel, so nearly all rows are as they were when this file is written.
    Paint(canvas::main_buffer, {100, 70, 101, 71}, [](int, int) { return 0x123456u; });
    const std::vector<uint32_t> painted = Pixels(canvas::main_buffer);
    ASSERT_TRUE(Read(Save("painted")));
    EXPECT_EQ(Pixels(canvas::main_buffer), painted);
}

// What changes is coded anew from one row of tiles to the next, while the others are copied.
TEST_F(NativeFile, HoldsEveryChangeToATallPicture) {
    // Ten rows short of five tiles, so the last row of tiles is not a full one.
    constexpr int16_t kWidth = 300, kHeight = 5 * kTileSide - 10;
    const auto pixels = [] {
        std::vector<uint32_t> all(kWidth * kHeight);
        for (int y = 0; y < kHeight; ++y)
            canvas::main_buffer->color_plane->pb_get(y, 0, kWidth, &all[y * kWidth]);
        return all;
    };
    // Four bits a channel at first, under a hundred rows of bare paper, so that full noise later
    // brings in values the first file had no need of.
    Paint(Open(kHeight, kWidth), {100, 0, kHeight, kWidth}, [](int x, int y) { return Noise(x, y) & 0x0F0F0F; });
    Save();
    // A corner, both sides of the borders between rows of tiles, the last line of the picture, a
    // strip across a border and a whole row of tiles.
    const Rect changes[] = {{0, 0, 1, 1},
                            {kTileSide - 1, 7, kTileSide, 9},
                            {2 * kTileSide, 290, 2 * kTileSide + 1, kWidth},
                            {kHeight - 1, 0, kHeight, kWidth},
                            {kTileSide - 5, 20, kTileSide + 5, 200},
                            {3 * kTileSide, 0, 4 * kTileSide, kWidth}}; // needs a code of its own
    for (const Rect& change : changes) {
        // The changes pile up, as each is painted on the document that the last Read returned.
        Paint(canvas::main_buffer, change, Noise);
        const std::vector<uint32_t> painted = pixels();
        ASSERT_TRUE(Read(Save())) << change.top;
        EXPECT_TRUE(pixels() == painted) << change.top;
    }
}

TEST_F(NativeFile, HoldsPaintThatHasMovedByATileLessAPixel) {
    canvas* doc = Open(kTileSide, 2 * kTileSide);
    const auto paint = [&](int16_t x, uint32_t color) {
        Paint(doc, {50, x, 51, static_cast<int16_t>(x + 1)}, [color](int, int) { return color; });
    };
    paint(kTileSide + 20, 0xFF123456);
    Save("before.rif");
    paint(kTileSide + 20, 0xFFFFFFFF);
    paint(21, 0xFF123456);
    ASSERT_TRUE(Read(Save()));
    uint32_t found = 0;
    canvas::main_buffer->color_plane->pb_get(50, 21, 1, &found);
    EXPECT_EQ(found & 0xFFFFFF, 0x123456u);
}

TEST_F(PaintedDocument, KeepsWhatItDoesNotUnderstand) {
    auto unknown = std::make_unique<kept_records>();
    // A kind of record that stands for one from some later program, with an id, a name and data
    // that all have to come back.
    unknown->records.push_back({'Futr', 7, "later", {1, 2, 3}});
    Make()->attachment = std::move(unknown);
    canvas* doc = Read(Save());
    // The first save writes the record attached above, the second the one that reading has kept.
    // Only one may be there at the end, so it must not be doubled either.
    doc = Read(Save());
    const auto* kept = dynamic_cast<const kept_records*>(doc->attachment.get());
    ASSERT_TRUE(kept && kept->records.size() == 1);
    EXPECT_EQ(kept->records[0].id, 7);
    EXPECT_EQ(kept->records[0].name, "later");
    EXPECT_EQ(kept->records[0].data, (std::vector<uint8_t>{1, 2, 3}));
}

TEST_F(PaintedDocument, KeepsTheSourceOfAReferenceLayer) {
    canvas* doc = Make();
    auto* shown = static_cast<layer*>(doc->children.next);
    dispose_layer_mask(shown);
    auto* source = AddLayer({40, 30, 90, 100}, 0x00ABCDEF);
    // Takes the source out of the document's own layers, so that it hangs on the reference alone.
    // The count of two below shows that reading doesn't put it back among them.
    remqueue(source);
    shown->ref_kind = 1;
    shown->ref_source = source;
    // Different numbers in each field, so that two of them exchanged would be noticed.
    shown->ref_transform = {.source_x = 31 * kFixedOne, .source_y = 42 * kFixedOne, .forwards_xx = 7, .dest_y = 9};
    doc = Read(Save());
    ASSERT_TRUE(doc);
    EXPECT_FALSE(read_in_part);
    EXPECT_EQ(countqueue(&doc->children), 2);
    shown = static_cast<layer*>(doc->children.next);
    ASSERT_TRUE(shown->is_reference());
    EXPECT_TRUE(shown->ref_source->bounds == (Rect{40, 30, 90, 100}));
    EXPECT_EQ(shown->ref_transform.source_x, 31 * kFixedOne);
    EXPECT_EQ(shown->ref_transform.source_y, 42 * kFixedOne);
    EXPECT_EQ(shown->ref_transform.forwards_xx, 7);
    EXPECT_EQ(shown->ref_transform.dest_y, 9);
}

// Whatever the damage, the answer is a message or a document, and what is missing does not go unnoticed.
TEST_F(PaintedDocument, OpensAsFarAsItGoes) {
    Make();
    const std::string whole = Save();
    int opened = 0;
    // Stops short of the last four bytes, the closing zero, so that every length tried has lost
    // something. Steps of 97 keep the number of readings down.
    for (size_t length = 0; length < whole.size() - 4; length += 97)
        if (Read(whole.substr(0, length))) {
            ++opened;
            EXPECT_TRUE(read_in_part) << length;
        }
    // Keeps the test from passing because everything was refused.
    EXPECT_GT(opened, 100);
    constexpr int kChanges = 500;
    for (int i = 0; i < kChanges; ++i) {
        std::string changed = whole;
        // Even rounds change only the first 500 bytes, odd ones the whole file. Nothing is
        // expected of the document but that it can be read or refused, and every tenth that opens
        // must also save.
        for (int n = 0; n < 3; ++n) // the first hundred bytes of a section matter most
            changed[random() % (i % 2 ? whole.size() : 500)] = static_cast<char>(random());
        if (canvas* doc = Read(changed); doc && i % 10 == 0) Save();
    }
}

// A few bytes would fill the memory.
TEST_F(NativeFile, HasNoHundredLayersThatShareTheirPixels) {
    canvas* doc = Open(50, 60);
    AddLayer({0, 0, 50, 60}, 0x204060);
    doc->uncompressed = true;
    std::string bytes = Save();
    // The first layer's header, which is copied in front of itself.
    const size_t place = At<uint32_t>(bytes, 56);
    constexpr uint32_t kHead = 64, kCopies = 100;
    const std::string head = bytes.substr(place, kHead);
    // Each copy goes in ahead of the earlier ones, and offsets count from the header that holds
    // them. The first copy ends 64 bytes before the original and adds 64, the second adds 128, and
    // so on to 6400, so all hundred lead to the same pixels. The link at 56 leads on to the next
    // header.
    for (uint32_t way = kHead; way <= kCopies * kHead; way += kHead) {
        bytes.insert(place, head);
        for (const size_t offset : {14, 26, 52}) // pixels, the table of chunks, records
            PutBig<uint32_t>(&bytes[place + offset], At<uint32_t>(head, offset) + way);
        PutBig<uint32_t>(&bytes[place + 56], kHead);
    }
    doc = Read(bytes);
    ASSERT_TRUE(doc);
    EXPECT_TRUE(read_in_part);
    // Reading has to stop early and say so, while still returning a document.
    EXPECT_LT(countqueue(&doc->children), 10);
}

TEST_F(NativeFile, TheMaskOfALostShapeFallsOnNobody) {
    canvas* doc = Open(50, 60);
    AddLayer({0, 0, 50, 60}, 0x204060);
    auto* lost = new shape;
    lost->kind = CruiserKind::Shape;
    insqueue(doc->children.prev, lost);
    ASSERT_TRUE(new_layer_mask(lost, {5, 5, 40, 40}, 200));
    BigWriter packed;
    externalize_shape(packed, *lost);
    std::string bytes = Save();
    // Packing the shape separately gives the bytes to look for in the file. Changing one bit at
    // their start makes the shape unreadable, while the mask stored for it stays whole.
    const size_t place = bytes.find(std::string(packed.Data().begin(), packed.Data().begin() + 4));
    ASSERT_NE(place, bytes.npos);
    bytes[place] ^= 1;
    doc = Read(bytes);
    ASSERT_TRUE(doc);
    // Only the layer is left, and it must not receive the mask that belonged to the shape.
    ASSERT_EQ(countqueue(&doc->children), 1);
    EXPECT_FALSE(static_cast<cruiser*>(doc->children.next)->layer_mask);
}

TEST_F(NativeFile, KeepsWhatTheViewShows) {
    canvas* doc = Open(50, 60);
    doc->rulers->origin_x = 70000;
    doc->rulers->unit = 3;
    doc->guides->snapping = true;
    // Each guide is inserted at the head, so 10 ends up before 20, and the last one read must
    // again be 20.
    for (const Fixed position : {20 * kFixedOne, 10 * kFixedOne}) {
        auto* guide = new one_guide_rec;
        guide->position = position;
        guide->locked = true;
        insqueue(&doc->guides->vertical_guides, guide);
    }
    auto* label = new annotation;
    label->destination = {7, -8};
    SetPascal(label->label, "Sea green", 31);
    insqueue(&doc->annotations, label);
    doc->golden_grid.on = doc->layout_grid.on = true;
    doc->golden_grid.levels = 9;
    doc->layout_grid.angle = 1.25;
    doc->layout_grid.equal_sizes = true;
    doc = Read(Save());
    ASSERT_TRUE(doc);
    EXPECT_FALSE(read_in_part);
    EXPECT_EQ(doc->rulers->origin_x, 70000);
    EXPECT_EQ(doc->rulers->unit, 3);
    EXPECT_TRUE(doc->guides->snapping);
    ASSERT_EQ(countqueue(&doc->guides->vertical_guides), 2);
    const auto* last = static_cast<one_guide_rec*>(doc->guides->vertical_guides.prev);
    EXPECT_EQ(last->position, 20 * kFixedOne);
    EXPECT_TRUE(last->locked);
    ASSERT_EQ(countqueue(&doc->annotations), 1);
    label = static_cast<annotation*>(doc->annotations.next);
    EXPECT_EQ(TextOf(label->label), "Sea green");
    EXPECT_EQ(label->destination.h, -8);
    EXPECT_TRUE(doc->golden_grid.on);
    EXPECT_EQ(doc->golden_grid.levels, 9);
    EXPECT_EQ(doc->layout_grid.angle, 1.25);
    EXPECT_TRUE(doc->layout_grid.equal_sizes);
}

// Files of other formats keep these in a companion.
TEST_F(NativeFile, PutsNotesBesideOtherFiles) {
    canvas* doc = Open(50, 60, 0x336699);
    doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder));
    doc->setFileName(PStr("picture.bmp"));
    doc->AddNote(PStr("Sea"));
    // The picture itself need not be sound, as only what lies beside it is written and read here.
    std::ofstream(folder + "/picture.bmp") << "BM";
    write_resources(doc);
    FSSpec file;
    SpecFromPath(folder + "/picture.bmp", &file);
    // A new document with neither the colour nor the note, so both can only come from the
    // companion.
    doc = Open(50, 60);
    std::vector<stored_record> none;
    EXPECT_TRUE(read_resources(doc, &file, none));
    EXPECT_EQ(doc->paper_color, 0x336699u);
    EXPECT_EQ(TextOf(doc->note.get()), "Sea");

    const int16_t fork = FSpOpenResFile(&file, fsRdPerm);
    // GetPicture looks in the open resource file, so the pixels are taken before that is closed
    // and checked afterwards.
    const auto preview = PixelsFromPicture(GetPicture(128));
    EXPECT_TRUE(Get1Resource('icns', -16455) && Get1Resource('pnot', 0));
    CloseResFile(fork);
    ASSERT_TRUE(preview);
    EXPECT_EQ(preview->width, 60);
    EXPECT_EQ(preview->pixels.back() & 0xFFFFFF, 0x336699u);
}

TEST_F(NativeFile, CarriesAThumbnail) {
    Open(3000, 2000, 0x102030);
    AddLayer({0, 0, 1500, 2000}, 0x00FF0000);
    // One line of the thirty that make a line of the thumbnail. A plain average would leave it
    // almost as dark as the paper.
    AddLayer({2011, 0, 2012, 2000}, 0x00FFFFFF); // a thin line
    std::istringstream in(Save());
    const PicHandle picture = getEmbeddedThumbnail(in);
    ASSERT_TRUE(picture);
    const auto image = PixelsFromPicture(picture);
    KillPicture(picture);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->height, 100);
    // The longer side is brought to 100, so 2000 columns become 2000 * 100 / 3000, rounded to 67.
    EXPECT_EQ(image->width, 67);
    EXPECT_EQ(image->pixels.front() & 0xFFFFFF, 0xFF0000u);
    EXPECT_EQ(image->pixels.back() & 0xFFFFFF, 0x102030u);
    EXPECT_GT(image->pixels[67 * 67] & 0xFFFFFF, 0x808080u);
}

TEST_F(NativeFile, ReadsWhatIsOnePixelWide) {
    Open(30, 1, 0x123456);
    // Gives the file a mask of one column too, besides the picture.
    new_user_mask(canvas::main_buffer, canvas::main_buffer, nullptr);
    ASSERT_TRUE(Read(Save()));
    EXPECT_FALSE(read_in_part);
}

TEST_F(NativeFile, SaysWhenTheDiskIsFull) {
    canvas* doc = Open(400, 400);
    // Noise hardly compresses, and 160000 pixels of it need far more than the 100000 bytes
    // allowed.
    Paint(doc, doc->bounds, Noise);
    doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder));
    doc->setFileName(PStr("saved.rif"));
    const FullDisk disk(100000);
    // Calls save_data itself because Save expects success. The failure must be reported and no
    // half-written file may stay under the name.
    EXPECT_EQ(save_data(doc, true), 1);
    EXPECT_FALSE(std::filesystem::exists(folder + "/saved.rif"));
}
