// Choosing the brush that paints.
#pragma once

#include <functional>
#include <string>

struct BrushDefinition;

// Goes to a category and its variant of last time, or to a given one; an unknown category changes nothing, and for an
// unknown variant the category's first is taken.
void goto_brush_by_key(const std::string& category);
void goto_brush_by_key(const std::string& category, const std::string& variant);
// Takes a variant of the listed category, counted from 0 or by its key; false when it can't be used.
bool set_brush_variant(int index);
bool set_brush_variant(const std::string& key);
bool is_variant_usable(int index); // it can be read, and its plug-in is there
// Takes one from the drawer, which closes; the brush joins the recent ones.
void set_brush_variant_notify(int index);
void list_current_category(); // after looking through others
// For a brush that can't be chosen by its keys, as it is gone: what is set from now on is its own, and the variant in
// hand until then stays as it is.
void name_current_brush(const std::string& category, const std::string& variant, const std::string& name);
// Settings for the current variant, such as the lists of recent brushes keep; recorded.
void set_current_brush(const BrushDefinition& brush);
// Those saved with the current variant, until another brush is taken. Scripts bring their own.
void take_kept_colours();

// The same for scripts and commands. They answer whether the brush was found, and say so if wanted; what is missing is
// replaced by something near.
bool select_category(const std::string& category, bool alert);
bool select_variant(const std::string& category, const std::string& variant, bool alert);
bool address_variant(const std::string& library, const std::string& category, const std::string& variant, bool alert);

// A brush that clones, but has only the pattern to clone, has the current colour. It goes on with those of the source
// that is chosen next, also when a colour was chosen meanwhile; one that a picture carries leaves that colour.
void brush_has_source();
void brush_has_source_of_page();
void brush_has_lost_source();
void brush_has_chosen_colour();
bool brush_awaits_source();                  // it is kept as one that clones
std::function<void()> keep_awaited_source(); // puts that back, and whether a colour was chosen

// While this is set, going to a category lists its variants without taking one.
extern bool keep_current_variant;
// While this is set, taking a brush doesn't bring back the brush tool.
extern bool keep_current_tool;

// Reads the current variant anew, without the changes made to it since, and makes it paint.
void restore_current_variant();
