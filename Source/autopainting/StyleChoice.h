// The style of automatic painting that is in force: one of those that ship, or the user's changed copy of one.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/autopainting/Styles.h"

#include <functional>

class UmbrEditArea;

void start_auto_painting(); // at the end of start-up: reads the styles, and takes the one of last time
void save_auto_painting_style();

const AutoPaintingStyle& current_auto_painting_style();
// The custom style comes first while there is one. Items count from 0.
MenuRef auto_painting_style_menu();
int16_t auto_painting_style_item();
void SetAutoPaintingStyle(int16_t item);
void UpdateToCurrentAPStyle(); // applies it anew, for a new photograph

// The user has changed something that styles hold. Unless the style has that value already, it becomes the custom one.
void change_style(const std::function<void(AutoPaintingStyle&)>& change);
// To be called when another brush or paper has become current.
void auto_painting_follows_brush();
void auto_painting_follows_paper();
void use_stroke_mode(int16_t mode);
SmartStrokesStyle smart_strokes_named(const std::string& name); // the built-in ones when there is no such style

// Fourteen presets of tones, the colour schemes, and the open documents.
MenuRef auto_painting_color_menu();
int16_t auto_painting_color_item();
void SetAutoPaintingColor(int16_t item);
// Before it leaves the list of windows. The photograph keeps the colours that it has from there.
void auto_painting_loses(const UmbrEditArea* window);
