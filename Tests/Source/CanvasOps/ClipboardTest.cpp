/*
 * Tests the clipboard in both directions: what copy() offers to other programs as a picture, and
 * what becomes of pictures they put there. The shared state is the system scrap and scrap_cruiser,
 * the program's own copy. After a change to the scrap, update_private_scrap() brings scrap_cruiser
 * into line, and read_copied_picture() turns a foreign picture into a layer. Layers keep
 * transparency in the high byte, with 0 for opaque, while pictures on the scrap hold alpha, with
 * 0xFF for opaque, so the expected values are often complements.
 */
#include "Tests/Source/Document/Support.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Exchange/Scrap.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/CanvasOps/Layers/LayerMoveTokens.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Shell/NewPicture.h"

class ClipboardTest : public DocumentTest {
protected:
    // Runs before the destructor of DocumentTest, so the copy is gone before the base class cleans
    // up, and the next test starts without it.
    ~ClipboardTest() override { forget_clipboard(); }

    // Asked for anew at each use, because clearing the scrap makes earlier references invalid.
    static ScrapRef Scrap() {
        ScrapRef scrap = nullptr;
        GetCurrentScrap(&scrap);
        return scrap;
    }

    // What another program gets.
    static std::optional<ImagePixels> CopiedPicture() {
        int32_t size = 0;
        if (GetScrapFlavorSize(Scrap(), kScrapFlavorTypePicture, &size) != noErr) return {};
        const OwnedHandle data(NewHandle(size));
        if (GetScrapFlavorData(Scrap(), kScrapFlavorTypePicture, &size, *data.get()) != noErr) return {};
        return PixelsFromPicture(reinterpret_cast<PicHandle>(data.get()));
    }
};

TEST_F(ClipboardTest, OtherProgramsGetACopiedLayerWithItsTransparency) {
    canvas* doc = Open(50, 80);
    EXPECT_FALSE(copy()) << "nothing is selected";
    // Rectangles are top, left, bottom, right: this layer is 20 rows high and 30 columns wide.
    layer* item = AddLayer({10, 10, 30, 40}, 0x3060C0);
    item->method = kCombineMultiply; // but not with the paper of new pictures
    const ScopedValue<uint32_t> cream(new_picture.paper_color, 0xF0E0C0);
    // Makes the first row fully clear. The next fill makes the third row a quarter clear, and the
    // second stays opaque.
    Fill(item, {10, 10, 11, 40}, 0xFF000000);
    Fill(item, {12, 10, 13, 40}, 0x403060C0);
    layer* floating = AddLayer({32, 10, 34, 40}, 0xA02040);
    // Moves the layer from the list of the page to the children of the item, so that it is copied
    // as part of it.
    remqueue(floating);
    insqueue(&item->children, floating);
    set_floating_picture(doc, item);
    ASSERT_TRUE(copy());

    const auto image = CopiedPicture();
    ASSERT_TRUE(image);
    EXPECT_EQ(image->width, 30);
    EXPECT_EQ(image->height, 24) << "with what floats on it";
    // Indices are row * 30 + column, with row 0 at page row 10.
    EXPECT_EQ(image->pixels[5], 0x00F0E0C0U) << "paper, for programs that know no alpha";
    EXPECT_EQ(image->pixels[30 + 5], 0xFF3060C0U);
    // 0xFF - 0x40 = 0xBF.
    EXPECT_EQ(image->pixels[60 + 5], 0xBF3060C0U);
    // Page row 31, in the gap between the layer's end at 30 and the floating one's start at 32.
    EXPECT_EQ(image->pixels[21 * 30], 0x00F0E0C0U);
    EXPECT_EQ(image->pixels[23 * 30], 0xFFA02040U);
    update_private_scrap();
    EXPECT_NE(scrap_cruiser, nullptr) << "its own picture is not read back";
}

TEST_F(ClipboardTest, OtherProgramsGetAPictureOfAGroupAsItIsSeen) {
    canvas* doc = Open(50, 80);
    cruiser_group* group = make_empty_cruiser_group();
    insqueue(&doc->children, group);
    Fill(AddLayer({10, 10, 30, 40}, 0x3060C0, group), {10, 10, 11, 40}, 0x80FF0000);
    // Hidden, and so it must not show in the picture, although it covers the rows checked below.
    show_item(doc, AddLayer({10, 10, 20, 40}, 0xA02040, group), false);
    AddLayer({30, 10, 40, 40}, 0x3060C0, group)->method = kCombineMultiply;
    set_floating_picture(doc, group);
    ASSERT_TRUE(copy());
    const auto image = CopiedPicture();
    ASSERT_TRUE(image);
    EXPECT_EQ(image->width, 30);
    EXPECT_EQ(image->height, 30);
    EXPECT_EQ(image->pixels[5], 0x7FFF0000U);
    EXPECT_EQ(image->pixels[30 + 5], 0xFF3060C0U);
    // Page row 35, in the multiplying layer. Alpha 0xD0 lets 47 of 255 of a white ground through:
    // red 0 + 47, green 48 + 47 and blue 144 + 47 come within 1 of 0x3060C0.
    EXPECT_EQ(image->pixels[25 * 30], 0xD0003BB1U) << "as dark a blue on white";
    update_private_scrap();
    EXPECT_EQ(scrap_cruiser->kind, CruiserKind::Group) << "here it stays one";
}

TEST_F(ClipboardTest, APictureOfAnotherProgramBecomesALayerAsClearAsItIs) {
    // With a high byte of 0 in all four pixels, the picture counts as opaque and not as wholly
    // clear. With 0xC0 in one of them the byte is taken as alpha: 0xFF - 0xC0 = 0x3F.
    for (const auto& [given, pasted] : {std::pair{0x708090U, 0x708090U}, {0xC0708090U, 0x3F708090U}}) {
        const uint32_t pixels[] = {0x102030, 0x405060, given, 0xA0B0C0};
        const PicHandle picture = PictureFromPixels(pixels, 2, 2, 2);
        const auto data = reinterpret_cast<Handle>(picture);
        ClearCurrentScrap();
        PutScrapFlavor(Scrap(), kScrapFlavorTypePicture, kScrapFlavorMaskNone, GetHandleSize(data), *data);
        // The scrap has its own copy of the bytes by now. The picture and the data are the same
        // handle, so this frees both.
        KillPicture(picture);
        update_private_scrap();
        EXPECT_EQ(scrap_cruiser, nullptr) << "it takes time, and is read when it is pasted";
        EXPECT_TRUE(clipboard_has_picture());
        EXPECT_TRUE(read_copied_picture());
        auto* item = dynamic_cast<layer*>(scrap_cruiser);
        ASSERT_TRUE(item);
        EXPECT_EQ(item->bounds, (Rect{0, 0, 2, 2}));
        // Row 1, column 0, which is the third of the four pixels.
        EXPECT_EQ(item->color_plane->GetPixel(1, 0), pasted);
    }
}

TEST_F(ClipboardTest, WhatIsAsLargeAsThePageCoversItWhenPasted) {
    canvas* doc = Open(51, 36);
    // Multiplying by half of the fixed-point one keeps the half pixel: a side of 51 has its centre
    // at 25.5. Rounded to whole pixels, the pasted layer could land one off the page.
    doc->picture_centre[0] = doc->width * (kFixedOne / 2);
    doc->picture_centre[1] = doc->height * (kFixedOne / 2);
    const Rect page{0, 0, doc->height, doc->width};
    set_floating_picture(doc, AddLayer(page, 0x3060C0));
    ASSERT_TRUE(copy());
    ASSERT_TRUE(paste(false, 0, 0));
    EXPECT_TRUE(EqualRect(&doc->current_layer->bounds, &page));
}

TEST_F(ClipboardTest, APictureThatIsCutShortIsRefused) {
    const ScopedValue logged(NoAlerts, true);
    ClearCurrentScrap();
    // Six bytes are fewer than the size and frame that begin a picture, which take 10. The length
    // is given because the text consists of zeros.
    PutScrapFlavor(Scrap(), kScrapFlavorTypePicture, kScrapFlavorMaskNone, 6, "\0\0\0\0\0\0");
    update_private_scrap();
    EXPECT_FALSE(read_copied_picture());
    EXPECT_EQ(scrap_cruiser, nullptr);
}
