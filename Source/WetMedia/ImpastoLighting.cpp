// The dialog for the light on thick paint: a sphere under the same light, with a mark for each of the lights.
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Look/Look.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/WetMedia/Impasto.h"

#include <algorithm>
#include <cmath>

namespace {

// A light is marked where its highlight lies on the sphere: half way between the viewer and the light.
CPoint2D mark_of(const illuminant& light) {
    if (light.z >= 0.99999f) return {};
    const float distance = std::sin(std::acos(std::clamp(light.z, -1.0f, 1.0f)) / 2);
    const float angle = std::atan2(light.y, light.x);
    return {distance * std::cos(angle), -distance * std::sin(angle)};
}
void point_light(illuminant& light, CPoint2D mark) {
    const float distance = std::min(std::hypot(mark.x, mark.y), 1.0f), twice = 2 * std::asin(distance);
    const float angle = std::atan2(-mark.y, mark.x);
    light.x = std::sin(twice) * std::cos(angle);
    light.y = std::sin(twice) * std::sin(angle);
    light.z = std::cos(twice);
}

uint32_t color_of(const illuminant& light) {
    const auto channel = [](float value) {
        return static_cast<uint32_t>(std::lround(std::clamp(value, 0.f, 1.f) * 255));
    };
    return channel(light.red) << 16 | channel(light.green) << 8 | channel(light.blue);
}

class LightingDialog : public CDialogHandler {
public:
    explicit LightingDialog(canvas& doc)
        : CDialogHandler(299, nullptr), doc_(doc), emap_(*doc.impasto), before_(emap_) {
        if (!Dialog()) return;
        static constexpr struct {
            int16_t item, label;
            double most;
            SliderReport report;
        } kSliders[] = {{3, 2, 2, percent_report_proc},  {4, 3, 1, percent_report_proc}, {5, 4, 1, percent_report_proc},
                        {6, 11, 1, percent_report_proc}, {8, 5, 2, f42_report_proc},     {9, 7, 7, f42_report_proc},
                        {10, 6, 2, f42_report_proc}};
        constexpr int16_t kTitleWidth = 76, kNumberWidth = 40;
        TakeValues();
        for (size_t i = 0; i < std::size(kSliders); ++i)
            sliders_[i] =
                MakeSlider(kSliders[i].item, 0, kSliders[i].most, values_[i], IndexedString(299, kSliders[i].label),
                           kSliders[i].report, kTitleWidth, kNumberWidth);
        AddHandler(kSphere);
        AddHandler(kColor);
        SetControlValue(kShowMarks, true);
        SetControlValue(kVisible, doc_.impasto_shown);
    }

private:
    enum Item : int16_t { kSphere = 7, kColor = 12, kShowMarks = 13, kVisible = 14 };
    enum Value { kAmount, kShine, kPicture, kReflection, kBrightness, kConcentration, kExposure, kValues };

    illuminant* light() { return light_ < emap_.light_count ? &emap_.lights[static_cast<size_t>(light_)] : nullptr; }

    void TakeValues() {
        const auto fixed = [](double value) { return static_cast<Fixed>(value * kFixedOne + 0.5); };
        values_[kAmount] = fixed(emap_.amount / 100.0);
        values_[kShine] = emap_.shine * 16, values_[kPicture] = emap_.picture * 16,
        values_[kReflection] = emap_.refl * 16;
        values_[kExposure] = fixed(emap_.exposure);
        if (!light()) return;
        values_[kBrightness] = fixed(light()->brightness);
        values_[kConcentration] = light()->conc * kFixedOne;
    }
    void GiveValues() {
        emap_.amount = static_cast<int16_t>((int64_t{values_[kAmount]} * 100 + 0x8000) >> 16);
        emap_.shine = static_cast<int16_t>(values_[kShine] >> 4);
        emap_.picture = static_cast<int16_t>(values_[kPicture] >> 4);
        emap_.refl = static_cast<int16_t>(values_[kReflection] >> 4);
        emap_.exposure = static_cast<float>(values_[kExposure]) / kFixedOne;
        if (!light()) return;
        light()->brightness = static_cast<float>(values_[kBrightness]) / kFixedOne;
        light()->conc = static_cast<int16_t>((values_[kConcentration] + 0x8000) >> 16);
    }
    void ShowChange() {
        emap_.compute_map();
        TakeValues();
        for (slider* s : sliders_)
            draw_slider(s);
        HandleItem(kSphere);
        HandleItem(kColor);
        doc_.Invalidate();
    }

    void HandleItem(int16_t item) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect area = ItemArea(Dialog(), item);
        if (item == kSphere) return DrawSphere(area);
        DrawSwatch(area);
    }
    void DrawSwatch(Rect area) {
        if (!light()) return;
        const RGBColor line = Look::rgb(Look::colours().line), color = Look::rgb(color_of(*light()));
        RGBForeColor(&line);
        FrameRect(&area);
        InsetRect(&area, 1, 1);
        RGBForeColor(&color);
        PaintRect(&area);
    }
    void DrawSphere(const Rect& area) {
        const int width = area.right - area.left, height = area.bottom - area.top;
        const uint32_t ground = Look::colours().panel;
        std::vector<uint32_t> pixels(static_cast<size_t>(width) * height, ground);
        const int middle_h = (width - 1) / 2, middle_v = (height - 1) / 2;
        int brightest = 4096;
        if (emap_.map)
            for (const emap_entry& e : *emap_.map)
                brightest = std::max(brightest, e.common + std::max({e.red, e.green, e.blue}));
        for (int v = 0; v < height && emap_.map; ++v)
            for (int h = 0; h < width; ++h) {
                const int x = (h - middle_h) * 4096 / middle_h, y = (middle_v - v) * 4096 / middle_v;
                if (x * x + y * y > 4096 * 4096) continue;
                const int16_t normal[2] = {static_cast<int16_t>(x), static_cast<int16_t>(y)};
                int16_t term[4];
                emap_.get_emap(emap_.map->data(), normal, term);
                uint32_t pixel = 0;
                for (int i = 1; i < 4; ++i)
                    pixel =
                        pixel << 8 | static_cast<uint32_t>(std::clamp((term[0] + term[i]) * 255 / brightest, 0, 255));
                pixels[static_cast<size_t>(v) * width + h] = pixel;
            }
        const PicHandle sphere = PictureFromPixels(pixels.data(), width, height, width);
        if (sphere) DrawPicture(sphere, &area);
        KillPicture(sphere);
        if (!show_marks_) return;
        for (int i = 0; i < emap_.light_count; ++i) {
            Rect mark = MarkArea(area, i);
            const RGBColor color = Look::rgb(color_of(emap_.lights[static_cast<size_t>(i)]));
            const RGBColor frame = Look::rgb(i == light_ ? Look::colours().accent : 0);
            RGBForeColor(&frame);
            PaintOval(&mark);
            InsetRect(&mark, i == light_ ? 2 : 1, i == light_ ? 2 : 1);
            RGBForeColor(&color);
            PaintOval(&mark);
        }
    }
    Rect MarkArea(const Rect& area, int i) const {
        constexpr int16_t kReach = 5;
        const CPoint2D mark = mark_of(emap_.lights[static_cast<size_t>(i)]);
        const auto place = [](int from, int to, float at) {
            return static_cast<int16_t>(from + static_cast<int>((at + 1) * 0.5f * static_cast<float>(to - from - 1)));
        };
        const int16_t h = place(area.left, area.right, mark.x), v = place(area.top, area.bottom, mark.y);
        return {static_cast<int16_t>(v - kReach), static_cast<int16_t>(h - kReach),
                static_cast<int16_t>(v + kReach + 1), static_cast<int16_t>(h + kReach + 1)};
    }

    // A press on a mark takes that light, one beside them makes another; both follow the pointer.
    void MoveLight() {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect area = ItemArea(Dialog(), kSphere);
        Point where;
        GetMouse(&where);
        int hit = show_marks_ ? emap_.light_count - 1 : -1;
        for (; hit >= 0; --hit)
            if (const Rect mark = MarkArea(area, hit); PtInRect(where, &mark)) break;
        if (hit < 0) {
            if (emap_.light_count >= emap_.light_capacity) return;
            hit = emap_.light_count++;
            emap_.lights[static_cast<size_t>(hit)] = {.conc = 4, .brightness = 1.2f};
        }
        light_ = hit;
        do {
            GetMouse(&where);
            const auto place = [](int from, int to, int at) {
                return 2 * static_cast<float>(std::clamp(at, from, to - 1) - from) / static_cast<float>(to - from - 1) -
                       1;
            };
            point_light(*light(), {place(area.left, area.right, where.h), place(area.top, area.bottom, where.v)});
            ShowChange();
        } while (StillDown());
    }

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kSphere) {
            MoveLight();
        } else if (item == kColor && light()) {
            Str255 prompt;
            GetIndString(prompt, 1, 384);
            uint32_t color = color_of(*light());
            if (!choose_local_color(color, color, prompt, nullptr)) return DialogChoice::None;
            const auto channel = [color](int shift) { return static_cast<float>(color >> shift & 255) / 255; };
            light()->red = channel(16), light()->green = channel(8), light()->blue = channel(0);
            ShowChange();
        } else if (item == kShowMarks) {
            SetControlValue(item, show_marks_ = !show_marks_);
            HandleItem(kSphere);
        } else if (item == kVisible) {
            SetControlValue(item, doc_.impasto_shown = !doc_.impasto_shown);
            doc_.Invalidate();
        } else if (std::ranges::find(sliders_, item, &slider::item) != std::end(sliders_)) {
            GiveValues();
            ShowChange();
        }
        return DialogChoice::None;
    }
    bool OnKey(char key, const EventRecord&) override {
        constexpr char kBackspace = 8, kDelete = 127;
        if ((key != kBackspace && key != kDelete) || emap_.light_count < 2) return false;
        std::copy(emap_.lights.begin() + light_ + 1, emap_.lights.end(), emap_.lights.begin() + light_);
        light_ = std::min(light_, --emap_.light_count - 1);
        ShowChange();
        return true;
    }
    bool OnOk() override {
        doc_.dirty = true;
        rec_impasto_lighting(emap_);
        return true;
    }
    void OnCancel() override {
        emap_ = before_;
        doc_.impasto_shown = shown_before_;
        emap_.compute_map();
        doc_.Invalidate();
    }

    canvas& doc_;
    emap_impasto& emap_;
    emap_impasto before_;
    bool shown_before_ = doc_.impasto_shown, show_marks_ = true;
    int light_ = 0;
    Fixed values_[kValues] = {};
    slider* sliders_[kValues] = {};
};

} // namespace

bool impasto_dialog() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    if (!doc->depth_plane.valid() || !doc->impasto) toggle_impasto();
    return doc->impasto && LightingDialog(*doc).DoModal();
}
