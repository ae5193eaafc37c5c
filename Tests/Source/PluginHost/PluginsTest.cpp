/*
 * Runs a small plug-in inside the host and checks what the host sends it, what its layers show,
 * and how they are undone, resized, selected and saved. The Plugins fixture opens a canvas with a
 * red layer and invokes the plug-in's menu item, so a test starts with a blue lens as the current
 * layer. SmallPlugin answers the host's selectors and leaves its traces in the file's variables,
 * which the tests read. The last two tests turn to the EPS plug-in, its list of suites and its
 * reading of drawings.
 */
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/PluginBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/CanvasOps/CanvasSize.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/FileIO/Eps/EpsPlugin.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/PluginHost/LayerSuite.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Shapes/PathStrings.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Source/Document/Support.h"

#include <fstream>

namespace {

// SmallPlugin is a plain function, so its traces are kept outside the fixture and carry over
// between tests. Clear this before counting messages that an earlier step may also have caused.
std::vector<std::string_view> heard;
bool loaded = false;
Rect rendered;

// PtrToHand copies the four bytes into a new handle, so the colour outlives this call once a layer
// holds the handle as its data.
Handle Tint(uint32_t colour) {
    Handle settings = nullptr;
    PtrToHand(&colour, &settings, sizeof colour);
    return settings;
}

// A lens that shows one colour, and two brushes.
AIErr SmallPlugin(std::string_view selector, AIPluginMessage& message) {
    const AIFloaterSuite& host = kFloaterSuite;
    // These two return before the selector is recorded, so lists of expected messages do not
    // contain loading and unloading.
    if (selector == kAIReload || selector == kAIUnload) return loaded = selector == kAIReload, 0;
    heard.push_back(selector);
    if (selector == kAIStartup) {
        // The function is fetched from the suite's table, as a plug-in would get it, and needs its
        // real type back before the call.
        const auto add = reinterpret_cast<decltype(&add_brush)>(brush_suite().entries[0]);
        // The names are Pascal strings, in which \4 is the length byte.
        add({message.plugin, "\4Zigs", false});
        add({message.plugin, "\4Dots", true, true});
        host.AddFloater(message.plugin, "Tint", false);
    }
    // A test looks for this 7 in the brush's private data to see that the settings came through.
    if (selector == kBrushSave) static_cast<AIBrushMessage&>(message).settings[0] = 7;
    // The cast below is valid only for floater messages, so the other selectors must leave here.
    if (!selector.starts_with("Plugin Floater")) return 0;
    auto& about = static_cast<AIFloaterMessage&>(message);
    if (selector == kFloaterMenuHit) {
        // NewFloater stores the new lens in about.layer. Its data has to be set before Render,
        // because the render branch below draws nothing for a layer without data.
        host.NewFloater(message.plugin, cruiser_plugin::kSavedPlane | cruiser_plugin::kLens, &about.layer);
        about.layer->data = Tint(0x0000FF);
        host.Render(about.layer, nullptr);
    } else if (selector == kFloaterOptions) {
        init_operations_undo(token_plugin);
        // The exchange moves the old colour into the undo record and gives the layer green in one
        // step, so neither handle is lost.
        plugin_operation change{.layer = about.layer, .data = std::exchange(about.layer->data, Tint(0x00FF00))};
        change.pixels = about.layer, change.area = about.layer->whole(), change.color = true;
        // Both records belong to one undo step, and are added before Render paints over the old
        // pixels.
        host.AddUndo(&change), host.AddPictureUndo(&change);
        done_with_undo();
        host.Render(about.layer, nullptr);
    } else if (selector == kFloaterRender && about.layer->data) {
        // Only the area the host asks for is filled. It is kept in the layer's own coordinates,
        // and a later render overwrites it.
        fill_picture_rect(about.layer, &(rendered = about.area), **reinterpret_cast<uint32_t**>(about.layer->data),
                          true, false);
    }
    return 0;
}

class Plugins : public DocumentTest {
protected:
    // The plug-in member is already constructed when this body runs. The red picture must be
    // current before the command, which puts the lens in its place.
    Plugins() {
        NoAlerts = true;
        install_plugins();
        doc = Open(100, 100);
        set_floating_picture(doc, AddLayer({20, 30, 60, 70}, 0xFF0000));
        CMDInvokeCurrentPluginFloater(command);
    }
    // The document is closed first, since a lens in it keeps the plug-in loaded. After the
    // shutdown nothing may hold it any longer.
    ~Plugins() override {
        Close();
        shutdown_plugins();
        EXPECT_FALSE(loaded);
        NoAlerts = false;
    }
    // Samples row 40, column 50 of the document, the middle of the red layer. Taking off the
    // offsets gives the layer's own position, row 20 and column 20 for a layer placed at 20, 30.
    static std::pair<int, uint32_t> Shown(cruiser* item) {
        auto* p = static_cast<layer*>(item);
        uint32_t pixel = 0;
        p->color_plane->pb_get(40 - p->offset_v, 50 - p->offset_h, 1, &pixel);
        return {item->kind, pixel};
    }
    std::pair<int, uint32_t> Shown() const { return Shown(doc->current_layer); }
    // The queue is a ring, so the one before its head is the last child, the topmost layer.
    std::pair<int, uint32_t> Top() const { return Shown(static_cast<cruiser*>(doc->children.prev)); }
    static std::pair<int, uint32_t> Dynamic(uint32_t colour) { return {CruiserKind::Plugin, colour}; }
    static std::pair<int, uint32_t> Image(uint32_t colour) { return {CruiserKind::Layer, colour}; }

    AI_Integrated_Plugin plugin{SmallPlugin};
    const CMDParams command{0, 0, true};
    canvas* doc;
};

TEST_F(Plugins, LayersAreMadeChangedRevertedAndCommittedWithUndo) {
    EXPECT_EQ(Shown(), Dynamic(0x0000FF));
    EXPECT_TRUE(loaded); // a lens holds its plug-in
    pf_options(static_cast<cruiser_plugin*>(doc->current_layer));
    EXPECT_EQ(Shown(), Dynamic(0x00FF00));
    undo(false);
    EXPECT_EQ(Shown(), Dynamic(0x0000FF));
    // The step held two records, one for the data and one for the pixels, yet the plug-in is told
    // of the undo once.
    EXPECT_EQ(std::ranges::count(heard, kFloaterUndo), 1);

    ASSERT_TRUE(commit_to_floater(nullptr));
    EXPECT_EQ(Shown(), Image(0x0000FF));
    undo(false);
    // The lens is made current again, by its place in the queue, before the revert is tried on it.
    set_floating_picture(doc, static_cast<cruiser*>(doc->children.prev));
    CMDRevertToOriginal(command);
    EXPECT_EQ(Shown(), Image(0xFF0000));
    undo(false);
    // Looks at the topmost layer, so the check does not depend on which layer is current after the
    // undo.
    EXPECT_EQ(Top(), Dynamic(0x0000FF));
}

TEST_F(Plugins, ALayerGrowsWithItsSourceAndIsToldSo) {
    auto* item = static_cast<cruiser_plugin*>(doc->current_layer);
    item->plugin_flags |= kPluginFixedSize;
    heard.clear();
    // The numbers are amounts to grow outwards at each edge. From 20, 30, 60, 70 the top moves up
    // 5 to 15 and the right edge moves out 10 to 80.
    kFloaterSuite.SetSize(item, {5, 0, 0, 10});
    EXPECT_EQ(item->bounds, (Rect{15, 30, 60, 80}));
    EXPECT_EQ(item->rendered->bounds, item->bounds);
    EXPECT_EQ(std::ranges::count(heard, kFloaterResize), 1);
    // Makes the upper 15 rows fully transparent, which gives trimming something it could cut off.
    Fill(item->rendered, {15, 30, 30, 80}, 0xFF000000);
    EXPECT_FALSE(trim_proc(item)); // which has its size from the plug-in
    EXPECT_EQ(item->rendered->bounds, item->bounds);
    CMDRevertToOriginal(command);
    EXPECT_EQ(Shown(), Image(0xFF0000));
}

TEST_F(Plugins, ARecordingChoosesThemAsOtherLayers) {
    cruiser* lens = doc->current_layer;
    const std::string path = create_item_selection_path();
    // With nothing selected, the last check can only succeed if the path itself finds the lens.
    set_floating_picture(doc, nullptr);
    ASSERT_TRUE(interpret_item_selection_path(path, false));
    EXPECT_EQ(doc->current_layer, lens);
}

TEST_F(Plugins, LensesRenderWhatChangesBelowThemAndCopiesAreLensesToo) {
    cruiser* lens = doc->current_layer;
    cruiser* copy = duplicate_cruiser(lens, nullptr);
    ASSERT_TRUE(copy);
    // The copy is not yet among the document's layers, and has to be queued before changes below
    // can reach it.
    insqueue(lens, copy);
    layer* above = AddLayer({0, 0, 100, 100}, 0xFF000000);
    const Rect changed{0, 0, 25, 40};
    heard.clear();
    // A change that starts at the layer above both lenses must not make them render. The next call
    // starts at the canvas, and both do.
    inval_back(doc, above, &changed, true, false);
    EXPECT_TRUE(heard.empty());
    inval_back(doc, doc, &changed, true, false);
    EXPECT_EQ(heard.size(), 2u);
    // Moves the latest rendered area into document coordinates. Only the overlap of the change
    // with the lens is drawn: rows 20 to 25 and columns 30 to 40.
    OffsetRect(&rendered, copy->offset_h, copy->offset_v);
    EXPECT_EQ(rendered, (Rect{20, 30, 25, 40}));
}

TEST_F(Plugins, ASavedLayerOpensAsAnImageOfWhatItShowed) {
    const TemporaryFolder folder;
    doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder.path + '/'));
    doc->setNameOnDisk(TQzStringUTF8::FromUTF8("lens.rif"));
    AddLayer({0, 0, 100, 100}, 0x123456);
    ASSERT_EQ(save_data(doc, true), 0);
    std::ifstream in(folder.path + "/lens.rif", std::ios::binary);
    canvas* opened = open_RIFF(in, nullptr, true, false);
    ASSERT_TRUE(opened);
    // Both layers arrive, but the lens comes back as a plain image, and this flag is set.
    EXPECT_TRUE(read_in_part);
    ASSERT_EQ(countqueue(&opened->children), 2);
    EXPECT_EQ(Shown(static_cast<cruiser*>(opened->children.next)), Image(0x0000FF));
    EXPECT_EQ(Shown(static_cast<cruiser*>(opened->children.prev)), Image(0x123456));
    // The fixture closes only its own document, so the opened one is disposed of here.
    dispose_cruiser(opened);
}

TEST_F(Plugins, BrushesGetTheirNumbersAndTheCurrentOneIsLocked) {
    BrushDefinition stored;
    stored.pen_type = 117, stored.stroke_type = 0;
    // Zigs is installed but is turned down here just like the unknown name. Dots is accepted and
    // replaces pen type 117 with 100.
    EXPECT_FALSE(set_brush_type(PStr("Zigs"), &stored));
    EXPECT_FALSE(set_brush_type(PStr("Gone"), &stored));
    EXPECT_TRUE(set_brush_type(PStr("Dots"), &stored));
    EXPECT_EQ(stored.pen_type, 100);

    heard.clear();
    bdef.pen_type = 2;
    ASSERT_TRUE(set_plugin_brush_by_identifier(PStr("Dots")));
    EXPECT_TRUE(plugin_brush_has_options());
    EXPECT_EQ(bdef.private_data[0], 7);
    bdef.pen_type = 2, bdef.stroke_type = 10;
    update_plugin_brushes();
    EXPECT_EQ(TextOf(plugin_brush_pcp->identifier), "Zigs");
    // Choosing Dots locks it and asks for its settings. Switching to Zigs then unlocks the old
    // brush before locking the new one.
    EXPECT_EQ(heard, (std::vector{kAILock, kBrushSave, kAIUnlock, kAILock}));
}

TEST_F(Plugins, TheEpsPluginNamesItsSuites) {
    AIPropertyMessage asked;
    asked.vendor = 'ADBE', asked.key = 'impt';
    FileFormatAI::plugin.Send(kAIAcquireProperty, asked);
    constexpr size_t kNames = 16 + 16 + 24 + 24 + 16 + 16 + 24 + 16 + 20 + 16;
    // The property counts in words of 4 bytes. The names take 188 bytes, so the whole is 288 bytes
    // or 72 words. Word 3 gives the bytes that follow it, 288 - 16 = 272.
    ASSERT_EQ(4 * asked.property.size(), 100 + kNames);
    EXPECT_EQ(asked.property[3], 84 + kNames);
}

TEST_F(Plugins, TheEpsPluginSaysWhatIsWrongWithADrawing) {
    using namespace FileFormatAI;
    init_shape_defaults();
    // The art is finished after failed reads too, so that one text leaves nothing behind for the
    // next.
    const auto read = [](const std::string& text) {
        const AIErr error = read_epsf(text, "drawing");
        finish_plugin_art();
        return error;
    };
    const std::string head = "%%BoundingBox: 0 0 90 90\r\n%%EndSetup\n";
    // Together with the head this uses all three line endings, and nests a compound path inside a
    // group.
    const std::string whole =
        head + "u 0 1 1 0 k *u 0 0 m 9 0 L 9 9 5 20 0 9 c f 2 2 m 4 2 L 4 4 L f *U 3 w 1 1 m 8 8 l S U\r";
    const std::pair<std::string, AIErr> cases[] = {
        {whole, 0},
        {"%%DocumentData: Binary\n" + whole, kOtherPostScript},
        {"%%EndSetup\n0 0 m", kBoxMissing},
        {"%%BoundingBox: (atend)\n", kOtherPostScript},
        {"/m {neg moveto} bdef\n" + head + "500 700 m 900 700 l 900 800 l f", kOtherPostScript},
        {"%%BoundingBox: 0 0 0 0\n%%EndSetup\n5 7 m 9 7 l 9 8 l f", kOtherPostScript},
        {head + "3 j", kBadLineSetting},
        {head + std::string(250, ' '), kLineTooLong},
        {head + "(Hello) show", kNoShapes},
    };
    for (const auto& [text, error] : cases)
        EXPECT_EQ(read(text), error) << text;
    // Tries each shortened text and each text with one character replaced. The results are not
    // compared, since the point is that damaged drawings are read to an end without a crash.
    for (size_t i = 0; i < whole.size(); ++i) {
        Open(100, 100);
        read(whole.substr(0, i));
        for (const char letter : {'9', 'U', '(', 'm'})
            read(std::string(whole).replace(i, 1, 1, letter));
    }
}

} // namespace
