// An application in miniature for the brush engine: a document, a layer, a brush and the two tables, without windows.
#pragma once

#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/PlainBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/BrushEngine/WetRows.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"

// The engine knows pictures only as pointers, so any record will do behind them.
struct HostPicture {
    // Its plane pointers lead into the planes below, so the record has to stay where the tables
    // and views expect it.
    PictureView view;
    // Indexed by PictureLayerType, as are the copies, so that undo_plane can find the counterpart
    // of a plane by the same number.
    picture_database planes[5];
    picture_database copies[5]; // what the open undo step keeps

    HostPicture(int width, int height, uint32_t color) {
        view.width = static_cast<int16_t>(width);
        view.height = static_cast<int16_t>(height);
        view.color = add_plane(kColorPlane, color, kPixelData);
    }
    // Does nothing when the plane exists, because prepare_digital_wet calls this again and paint
    // that is already there must survive.
    void add_digital_wet() {
        if (!view.digital_wet) view.digital_wet = add_plane(kDigitalWetPlane, 0, kPixelData);
    }
    void add_depth() { view.depth = add_plane(kDepthPlane, 32768, kLongData); }
    // Replaces the depth and wet planes with ones of another data type, so it belongs before the
    // first stroke; whatever they held is lost.
    void make_watercolour() {
        view.kind = CruiserKind::WaterColor;
        view.wet = add_plane(kWetPlane, 0, kFloatData);
        view.depth = add_plane(kDepthPlane, 0, kDyeData);
        view.digital_wet = add_plane(kDigitalWetPlane, 0, kDyeData);
    }
    void make_liquid_ink() {
        view.kind = CruiserKind::LiquidInk;
        // The fill value is passed as 32 raw bits, hence the bit pattern of the float and not a
        // conversion, which could not hold -0.5.
        view.depth = add_plane(kDepthPlane, std::bit_cast<uint32_t>(-0.5f), kFloatData);
        view.wet = add_plane(kWetPlane, 0xFF000000, kPixelData);
    }

    // Both conversions yield the address of the record itself. That keeps the rule that a document
    // has the same address as picture and as canvas, which painting_a_layer compares. The pointers
    // may only be turned back with of() and never followed as real pictures.
    operator picture*() { return reinterpret_cast<picture*>(this); }
    operator canvas*() { return reinterpret_cast<canvas*>(this); }
    static HostPicture& of(picture* p) { return *reinterpret_cast<HostPicture*>(p); }
    static HostPicture& of(canvas* p) { return *reinterpret_cast<HostPicture*>(p); }

    // Takes h before v like the engine's functions, while the database wants the row first.
    uint32_t pixel(int h, int v) const { return planes[kColorPlane]->GetPixel(v, h); }

private:
    // Makes the plane and its undo copy with the same size, type and fill value, and returns the
    // plane for the view to point to. The copy exists from the start, so touch_tile has somewhere
    // to save a tile before the first change.
    IPictureDatabase* add_plane(PictureLayerType type, uint32_t value, tile_data_type data) {
        for (picture_database* db : {&planes[type], &copies[type]})
            picture_database::new_database(*db, nullptr, view.width, view.height, value, data, false, 0, 65535);
        return planes[type];
    }
};

// Owns everything the engine's tables point to and plays the application's part in a stroke. The
// constructor connects the tables and chooses the document as target; a caller then changes brush,
// colour, paper or target, calls build, and paints with stroke. Results are read from the pictures
// and from updates. The tables hold addresses of members, so a host must not be moved or copied
// while it is connected.
class EngineHost {
public:
    HostPicture document;
    HostPicture layer;
    BrushDefinitionRecord brush;
    MaskView channel;
    std::vector<uint8_t> paper;
    std::vector<Rect> updates; // what the engine reported as changed

    // connect comes before everything that works through the global tables: load_colormix_tables,
    // for one, writes through pBSR, which is only set there.
    explicit EngineHost(int width = 960, int height = 720)
        : document(width, height, 0x00FFFFFF), layer(width, height, 0xFFFFFFFF) {
        document.view.is_document = true;
        brush = plain_brush();
        connect();
        RIP::RRandomData::instance()->Reset(1); // the same roundings in every run and any order of tests
        seed_eng_rnd(1);
        load_colormix_tables();
        paint_on(document);
        // An even paper of 64 by 64 with the value 255 throughout, so that grain makes no
        // difference between places until a caller sets another.
        set_paper(64, 64, [](int, int) { return 255; });
    }
    // The tables still name this host afterwards, so the engine must not be used again until
    // another host has been constructed.
    ~EngineHost() {
        connect(); // another one may have been there since
        dispose_brush();
        // The host allocated the paper in set_paper and so gives it back itself; dispose_brush
        // comes first, while all that the tables name still exists.
        DisposeHandle(grain_body_);
        DisposePtr(reinterpret_cast<Ptr>(state_.mask_table));
    }

    // The layer is recognised by its address. Since preserve_transparency is read here, a change
    // of it takes effect on alter_transparency only with the next call.
    void paint_on(HostPicture& target) {
        drawing_picture_ = target;
        const bool on_layer = &target == &layer;
        state_.alter_transparency = on_layer && !preserve_transparency;
    }
    // The colour is kept in several places that must agree: the foreground as RGB and HSV, the
    // brush state, and the brush globals once there are any. Setting only one would let parts of
    // the engine paint with the old colour.
    void set_color(uint32_t color) {
        fore_rgb_ = state_.color = color;
        fore_hsv_ = rgb2hsv(color);
        if (CBrushGlobals* globals = *glbUmbrane.fBrushGlobals) globals->color.Put(color);
    }
    // A channel of the document takes the paint; null ends that.
    void paint_channel(IPictureDatabase* plane) {
        // Assigning a whole new view also resets the fields not named here, so nothing of an
        // earlier channel remains.
        channel = {.kind = MaskKind::DocumentChannel, .plane = plane};
        // The entry is only a mark that a mask is chosen: view_mask ignores the pointer it gets
        // and returns channel. With null, painted_mask returns an empty view without asking.
        drawing_mask_ = plane ? reinterpret_cast<mask_entry*>(&channel) : nullptr;
    }
    // To be called after changes of the brush.
    int16_t build(const uint8_t* captured_dab = nullptr) {
        // The pen type and the store procedures are set after the build, and whatever its result
        // was; the caller has to look at the result.
        const int16_t result = build_brush(captured_dab, false);
        set_pen_type();
        set_standard_store_level_procs();
        return result;
    }

    // Calls value(column, row) for each byte, with the column wrapped to the paper's width. Both
    // sizes must be above 0.
    template <typename Value>
    void set_paper(int columns, int rows, Value value) {
        DisposeHandle(grain_body_);
        grain_ncols_ = static_cast<int16_t>(columns);
        grain_nrows_ = static_cast<int16_t>(rows);
        // Rows are longer than the paper is wide, so that a run starting near the right edge can
        // be read without wrapping. With 64 columns a row takes 304 bytes, and bytes 64 to 303
        // repeat the paper from column 0; with 10 columns it takes 300, not 250.
        grain_x_ncols_ = static_cast<int16_t>(std::max(columns + 240, 300));
        grain_body_ = NewHandle(grain_x_ncols_ * rows);
        for (int r = 0; r < rows; ++r)
            for (int c = 0; c < grain_x_ncols_; ++c)
                (*grain_body_)[r * grain_x_ncols_ + c] = static_cast<char>(value(c % columns, r));
    }

    // Takes pixels and a pressure where 1 is full, and turns them into 16.16 fixed point: an x of
    // 1.5 becomes 98304.
    static BrushSavePnt point(double x, double y, double pressure = 1) {
        return {.x = to_fixed(x), .y = to_fixed(y), .pressure = to_fixed(pressure), .wheel = kFixedOne};
    }
    // Plays a whole stroke: the first point opens it, the others continue it, and the end is
    // reported once. The points come by value because the engine receives pointers to them, so the
    // caller's list stays as it was. An empty list reports only the end.
    void stroke(std::vector<BrushSavePnt> points, StructuredCloneParams hose = {}) {
        // Points to the same variable as stroke_direc in the tables, so both ways of reading the
        // direction agree.
        StrokeParams params{.direc = &stroke_direc_};
        for (size_t i = 0; i < points.size(); ++i)
            (i == 0 ? BrushEngine_brush_first_point : BrushEngine_brush_next_point)(&points[i], params, hose, false);
        BrushEngine_brush_draw_end();
    }

    BrushStateRec& state() { return state_; }

    // Control points of cloning, h before v: from the source, and where they come to lie.
    void clone_from(HostPicture& source, std::vector<std::array<int16_t, 4>> points = {}) {
        clone_source_ = source;
        // Equal counts say that all the control points needed have been placed. There may be at
        // most four, the size of the arrays; with none, the arrays keep their former values and
        // the counts become 0.
        max_ = cnt_ = static_cast<int16_t>(points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            const auto [h, v, to_h, to_v] = points[i];
            // Each point is stored twice, as whole pixels here and as doubles in the next line,
            // because the tables offer both forms.
            org_h_[i] = h, org_v_[i] = v, dest_h_[i] = to_h, dest_v_[i] = to_v;
            src_[i][0] = h, src_[i][1] = v, dest_[i][0] = to_h, dest_[i][1] = to_v;
        }
    }
    // Read anew at each call of get_methods_category, so it can be changed between strokes.
    int16_t methods_category = 0; // 5: cloning
    // Goes up by one with each call of start_undo_stroke_start.
    int strokes_begun = 0;
    // The engine sees a change at once through the tables, but alter_transparency follows only
    // when paint_on is called.
    bool preserve_transparency = false;

private:
    // The functions in the table are plain pointers and their lambdas can capture nothing, so they
    // find their host here. It is the one that connected last.
    static EngineHost*& current() {
        static EngineHost* host = nullptr;
        return host;
    }

    void connect();
    // Entry i has the weight 16 * i: entry 0 is the background, entry 2048 with 32768 lies
    // halfway. The last, 4096, would give 65536, which becomes 0 in 16 bits and would bring back
    // the background; the limit of 65535 keeps it at the foreground.
    void make_ramp() {
        colors_.resize(4097);
        for (uint32_t i = 0; i < colors_.size(); ++i)
            colors_[i] = mix_colors(back_rgb_, fore_rgb_, static_cast<uint16_t>(std::min(i * 16, 65535u)));
        ramp_ = colors_.data();
    }
    // Storage behind ramp_, which is null until the engine first asks for the ramp.
    std::vector<uint32_t> colors_;

    int16_t org_h_[4] = {}, org_v_[4] = {}, dest_h_[4] = {}, dest_v_[4] = {};
    double src_[4][2] = {}, dest_[4][2] = {};
    BrushStateRec state_;
    picture* drawing_picture_ = nullptr;
    // Stays the document even when the layer is painted; the difference between this and
    // drawing_picture_ is how painting_a_layer tells the two cases apart.
    canvas* drawing_buffer_ = document;
    mask_entry* drawing_mask_ = nullptr;
    // Serves only as an address other than null and must not be followed; the saved planes are
    // handed out by undo_plane.
    undo_stack_entry* undo_ = reinterpret_cast<undo_stack_entry*>(this);
    picture* clone_source_ = nullptr;
    CBrushGlobals* brush_globals_ = nullptr;
    CBrush** engines_ = nullptr;
    DabPlan dab_plan_;
    std::vector<aa_pen> pens_;
    StoreProc store_ = nullptr;
    ColorModifyProc modify_ = nullptr, standard_modify_ = nullptr;
    Handle color_set_ = nullptr, grain_body_ = nullptr;
    uint32_t fore_rgb_ = 0, fore_hsv_ = 0, back_rgb_ = 0x00FFFFFF, last_dab_ = 0, timestamp_ = 0;
    uint32_t* ramp_ = nullptr;
    int16_t colors_in_set_ = 0, awaiting_ = 0, delta_h_ = 0, delta_v_ = 0, master_h_ = 0, master_v_ = 0, cnt_ = 0,
            max_ = 0, grain_x_ = 0, grain_y_ = 0, grain_ncols_ = 0, grain_nrows_ = 0, grain_x_ncols_ = 0,
            grain_row_org_ = 0, grain_col_org_ = 0, penpic_nrows_ = 0, penpic_ncols_ = 0, application_file_ = -1;
    Fixed cur_radius_ = 0, stroke_direc_ = 0, vscale_ = 50 * kFixedOne, vpower_ = kFixedOne, following_amount_ = 0;
    bool following_ = false, pick_up_ = false, replaying_ = false;
};

// Points the global tables at this host. It can be repeated, and the destructor does so, because
// it only hands over addresses and changes none of the host's values.
inline void EngineHost::connect() {
    // A static, so that the library is set up once per process however many hosts connect.
    static const bool ready = RIP_init();
    (void)ready;
    current() = this;
    const UmbraneGlobalContext context{
        .color_set_handle = &color_set_,
        .n_colors_in_set = &colors_in_set_,
        .clone_src = src_,
        .clone_dest = dest_,
        .clone_awaiting = &awaiting_,
        .clone_delta_h = &delta_h_,
        .clone_delta_v = &delta_v_,
        .clone_org_h = org_h_,
        .clone_org_v = org_v_,
        .clone_dest_h = dest_h_,
        .clone_dest_v = dest_v_,
        .master_clone_delta_h = &master_h_,
        .master_clone_delta_v = &master_v_,
        .clone_cnt = &cnt_,
        .clone_max = &max_,
        .clone_following = &following_,
        .grain_x_offset = &grain_x_,
        .grain_y_offset = &grain_y_,
        .grain_ncols = &grain_ncols_,
        .grain_nrows = &grain_nrows_,
        .grain_x_ncols = &grain_x_ncols_,
        .grain_row_org = &grain_row_org_,
        .grain_col_org = &grain_col_org_,
        .penpic_nrows = &penpic_nrows_,
        .penpic_ncols = &penpic_ncols_,
        .fore_hsv_color = &fore_hsv_,
        .fore_rgb_color = &fore_rgb_,
        .back_rgb_color = &back_rgb_,
        .draw_extents_timestamp = &timestamp_,
        .application_rsrcid = &application_file_,
        .preserve_transparency = &preserve_transparency,
        .pick_up_underlying_color = &pick_up_,
        .cur_radius = &cur_radius_,
        .last_dab_color = &last_dab_,
        .stroke_direc = &stroke_direc_,
        .sample_ramp = &ramp_,
        .standard_colormodifyproc = &standard_modify_,
        .colormodifyproc = &modify_,
        .storeproc = &store_,
        .fBrushGlobals = &brush_globals_,
        .dab_plan = &dab_plan_,
        .pen_vector = &pens_,
        .grain_body = &grain_body_,
        .fBrushes = &engines_,
        .clone_source = &clone_source_,
        .main_drawing_picture = &drawing_picture_,
        .main_drawing_buffer = &drawing_buffer_,
        .main_buffer = &drawing_buffer_,
        .main_drawing_mask = &drawing_mask_,
        .main_drawing_undo = &undo_,
        .BSR = &state_,
        .bdef = &brush,
        .replaying_stroke = &replaying_,
        .vscale = &vscale_,
        .vpower = &vpower_,
        .master_clone_following_amount = &following_amount_,
    };
    // Functions that are not set below stay null. An engine path that calls another one needs it
    // added here first.
    UmbraneGlobalFunctions f;
    f.zelkTouchCanvas = [] {};
    f.zelkGetPictureSize = [](picture* p, int16_t& width, int16_t& height) {
        width = HostPicture::of(p).view.width;
        height = HostPicture::of(p).view.height;
    };
    f.zelkTouchRect = [](const Rect&, picture*, int16_t) -> int16_t { return 0; };
    f.zelkGetPicturePixel = [](picture* p, PictureLayerType plane, uint32_t& out, int16_t h, int16_t v) {
        out = load_pixel_layer(HostPicture::of(p).view, plane, h, v);
    };
    // The plane is ignored: the interpolated pixel is taken from the paint whatever was asked for.
    f.zelkGetPicturePixelInterp = [](picture* p, PictureLayerType, uint32_t& out, Fixed h, Fixed v) {
        out = pb_get_tmap_paint(HostPicture::of(p).view, h, v);
    };
    f.zelkGetPictureRow = [](picture* p, PictureLayerType plane, int16_t row, int16_t column, int16_t count,
                             uint32_t* out) {
        // Selection rows come from the document's colour plane, whichever picture was passed;
        // other planes come from that picture.
        const PictureView& view = plane == kSelectionRows ? current()->document.view : HostPicture::of(p).view;
        view.plane(plane == kSelectionRows ? kColorPlane : plane)->pb_get_extended(row, column, count, out);
    };
    f.zelkPutPictureRow = [](picture* p, PictureLayerType plane, int16_t row, int16_t column, int16_t count,
                             const uint32_t* in) {
        HostPicture::of(p).view.plane(plane)->pb_put(row, column, count, in);
    };
    f.clone_screen_update = [](Point) {};
    f.composite_start = [] {};
    // Hands out the canvas's own colour plane. The layer is not mixed in, so a stroke on it does
    // not show here.
    f.pb_get_composited = [](canvas* c, int16_t row, int16_t column, int16_t count, uint32_t* out, bool) {
        HostPicture::of(c).view.color->pb_get(row, column, count, out);
    };
    // Only the flat variants are there; the entries for norm and inv remain null.
    f.fc_max_mask_flat = RIP_fc_max_mask_flat;
    f.fc_opacity_mask_flat = RIP_fc_opacity_mask_flat;
    f.pb_get_tmap = [](picture* p, Fixed h, Fixed v) { return pb_get_tmap(HostPicture::of(p).view, h, v); };
    f.pb_get_tmap_alpha = [](picture* p, Fixed h, Fixed v) { return pb_get_tmap_alpha(HostPicture::of(p).view, h, v); };
    f.pb_get_tmap_dd = [](picture* p, Fixed h, Fixed v) { return pb_get_tmap_dd(HostPicture::of(p).view, h, v); };
    f.pb_get_cubic_tmap_alpha = [](picture* p, Fixed h, Fixed v) {
        return pb_get_cubic_tmap_alpha(HostPicture::of(p).view, h, v);
    };
    f.get_draw_style_brush_value = []() -> int16_t { return 0; };
    f.GetMixerBrushWells = [](uint32_t*, uint32_t*, bool&) { return false; };
    f.CopyToMixerBrushWells = [](const uint32_t*, bool) {};
    f.SetDeformableGhost = [](int, int, int, Point*, int, int) {};
    // The paper is fixed to the document, so positions within a picture are shifted by its offset.
    // On a layer with offset_h 10, column 5 reads the paper from column 15.
    f.grain_get = [](int16_t row, int16_t column, int16_t count, uint8_t* out) {
        const PictureView& target = HostPicture::of(current()->drawing_picture_).view;
        read_grain(row + target.offset_v, column + target.offset_h, count, out);
    };
    f.ChargeWellFromMixer = [] { return false; };
    // Answers with the layer's offset for any picture, the document included.
    f.GetOrgX = [](picture*) { return current()->layer.view.offset_h; };
    f.GetOrgY = [](picture*) { return current()->layer.view.offset_v; };
    f.load_pixel_layer = [](picture* p, PictureLayerType plane, int16_t h, int16_t v) {
        return HostPicture::of(p).view.plane(plane)->GetPixel(v, h);
    };
    // The radius has no effect: the single pixel at the centre stands for the average, and
    // likewise for the median below.
    f.load_averaged_pixel_depth = [](picture* p, int16_t h, int16_t v, Fixed) {
        return HostPicture::of(p).view.depth->GetPixel(v, h);
    };
    f.load_median_dye_pixel = [](picture* p, PictureLayerType plane, int16_t h, int16_t v, Fixed) {
        return HostPicture::of(p).view.plane(plane)->GetPixel(v, h);
    };
    // Mixes the ramp afresh each time, so a change of either colour is picked up without any mark.
    f.test_update_ramp = [] { current()->make_ramp(); };
    f.build_brush_notify_change = [] {};
    f.InvalidateMixerWells = [] {};
    f.try_reuse_dab_from_current_variant = [] { return false; };
    f.start_undo_stroke_start = [] { ++current()->strokes_begun; };
    f.stop_alert = [](int16_t) {};
    f.GetDirectionalGrain = [] { return false; };
    f.get_methods_category = [] { return current()->methods_category; };
    // Saves only when asked to and when there is a copy. A tile that should be saved but has no
    // copy is reported with true, which tells the engine to leave it alone; without save the
    // answer is false and nothing happens.
    f.touch_tile = [](IPictureDatabase* db, int16_t column, int16_t row, bool save, IPictureDatabase* copy) {
        if (save && copy) db->TouchTile(copy, column, row);
        return save && !copy;
    };
    f.printable_color_check = [](uint32_t*) {};
    f.RIP_memory_prep = [](uint64_t bytes) { return ::RIP_memory_prep(bytes); };
    f.finish_batch_draw = [] {};
    // The list only grows; a caller who wants the changes of one stroke has to clear it
    // beforehand.
    f.output_point_update = [](Rect* dab, int16_t, bool) { current()->updates.push_back(*dab); };
    f.prepare_digital_wet = [](picture* p) { HostPicture::of(p).add_digital_wet(); };
    f.touch_digital_wet = [](picture*) {};
    f.paint_left = [](picture*, int, int) -> uint8_t* { return nullptr; };
    // A copy of the view: its planes are the real ones, but a later change of, say, the offset
    // shows only in the next view.
    f.view_picture = [](picture* p) { return HostPicture::of(p).view; };
    f.view_document = [](canvas* c) {
        DocumentView view;
        // Copies the part shared with pictures; the selected mask is then added from the host, so
        // that paint_channel takes effect.
        static_cast<PictureView&>(view) = HostPicture::of(c).view;
        view.selected_mask = current()->drawing_mask_;
        return view;
    };
    f.view_mask = [](mask_entry*) { return current()->channel; };
    // A picture and a canvas look alike as pointers here, so the flag set in the constructor
    // decides.
    f.as_document = [](picture* p) {
        return HostPicture::of(p).view.is_document ? reinterpret_cast<canvas*>(p) : nullptr;
    };
    // Returns the copies of the picture being painted, whichever canvas is passed, so the target
    // must be chosen before the stroke begins.
    f.undo_plane = [](canvas*, PictureLayerType plane) -> IPictureDatabase* {
        return HostPicture::of(current()->drawing_picture_).copies[plane];
    };
    BEInit(context, f);
}
