// Where pointer events and keys in a document's window go: the current tool, the rulers, the tools of the space bar,
// the dropper, the fields.
#pragma once

#include "Platform/Events/LateInput.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/Shell/EventLoop.h"

void EDI__mouse_down_event(const DocEvent& e, bool is_stroke = false);
// A stroke that is to cover the page up to its edge begins beside it. Where the page fills the window that is on a bar,
// whose press it stays unless it soon goes on over the page; until that is known this waits.
bool comes_over_page(const DocEvent& press);
void EDI__mouse_up_event(const DocEvent& e);
void EDI__null_event(const DocEvent& e); // again and again while the button is down
void EDI__track_cursor(const DocEvent& e);

// A press is being followed: cursors stay as they are.
bool edit_null_active();
// What served it has failed: keys wait for it no longer.
void abandon_press();

// Before each event: the hand, once the space bar is up again, makes way for the tool before it, wherever the pointer
// is.
void end_tool_of_space_key();

void edit_key(const KeyEvent& key);
bool takes_back_a_step(const KeyEvent& key);
// The one rule for keys that the hand touches while it holds a button.
bool counts_in_press(const TouchedInPress& touched);
// What the arrow keys move: control points, layers or selection paths, by 16.16 picture pixels; ten times as far when
// large.
void ProcessArrowKeys(const KeyEvent& key, Fixed dx, Fixed dy, bool large);

extern bool escape_mode; // its command flips it; no tool depends on it
