// What documents ask of the program around them. Without it they work alone: nobody sees them.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>

struct canvas;
struct cruiser;
struct cruiser_plugin;
struct picture;
struct queue;

// What the painter has set, as far as it concerns them.
struct DocumentSettings {
    int16_t units = 1;                // of new documents
    bool averages = false;            // reduced views show the mean of the pixels that fall together
    Fixed wet_fringe = kFixedOne / 2; // how much darker wet paint is at its edge
};

struct DocumentHooks {
    DocumentSettings (*settings)() = [] { return DocumentSettings(); };
    // Null: all of it. With lenses, those over the rectangle show what has changed below them.
    void (*redraw)(canvas*, const Rect* in_picture, bool with_lenses) = [](canvas*, const Rect*, bool) {};
    bool (*marks_layers)() = [] { return false; }; // the bounds of chosen layers are seen
    // The frames of a movie that shine through the one that the document is.
    std::span<picture* const> (*onion_skins)(const canvas&) = [](const canvas&) { return std::span<picture* const>(); };
    // A new layer that shows a group, shape or text as it is, linked nowhere; null without memory.
    picture* (*flattened)(cruiser*) = [](cruiser*) -> picture* { return nullptr; };

    void (*item_replaced)(const queue* old, const queue* fresh) = [](const queue*, const queue*) {}; // null: it is gone
    void (*picture_goes)(picture&) = [](picture&) {};
    void (*plugin_goes)(cruiser_plugin&) = [](cruiser_plugin&) {};
    void (*clone_source_chosen)() = [] {}; // the layer that the document is cloned from

    // Before a step of undo opens for a picture, and when one has closed.
    void (*before_step)(canvas&, const picture& target, int16_t kind, int16_t command) = [](canvas&, const picture&,
                                                                                            int16_t, int16_t) {};
    void (*after_step)() = [] {};
    void (*take_back)() = [] {}; // undoes the newest step, for good
};
extern DocumentHooks document_hooks;
