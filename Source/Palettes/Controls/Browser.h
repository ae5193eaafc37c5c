// The control that shows a web page on a card. The page lies in a window of its own, which is kept over the control.
#pragma once

#include "Source/Palettes/PaletteObject.h"
#include "Source/Shell/Welcome/WebControl.h"

struct browser_object : palette_obj {
    explicit browser_object(const packed_palette_obj& header);
    ~browser_object() override;
    static browser_object* OfCard(int16_t number); // null when it has none

    static void RaisePages(WindowRef palette); // over that window, which has come to the front

    void Navigate(const std::string& path); // which lasts while the control is hidden

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    void translatedeep(int, int) override { Place(); }
    void ShowHide(bool show) override { show ? ShowWebControl() : HideWebControl(); }
    void OnPaletteVisibilityChange(bool visible) override { ShowHide(visible); }
    void Enable(bool enable, bool redraw) override;
    void MoveToPalette(palette* p) override;

private:
    void ShowWebControl();
    void HideWebControl();
    void Place();

    std::unique_ptr<CWebControl> web_control;
    WindowGroupRef group = nullptr, palettes_group = nullptr;
    WindowRef host = nullptr;
    std::string url;
    bool disabled = false;
};

std::unique_ptr<palette_obj> unpack_browser_object(const packed_palette_obj& header, BigReader& in);
