// What the host offers to plug-ins: tables of functions, asked for by name and version. Places are 16.16 pixels from
// the current document's bottom left, with y upwards.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct cruiser;
struct plugin_record;

using AIErr = int32_t; // 0, a negative number or four letters
inline constexpr AIErr kAIStopped = 'STOP', kAINotImplemented = '!IMP', kAIBadParameter = 'PARM', kAINoMemory = '!MEM',
                       kAINoSuite = 'STE?', kAITooManySegments = 'SEGM', kAINoDocument = 'DOC?';

using AIArtHandle = cruiser*;
enum class AIArtType { unknown, group, path, compoundPath };

struct AIFixedPoint {
    Fixed x = 0, y = 0;
    friend bool operator==(const AIFixedPoint&, const AIFixedPoint&) = default;
};
struct AIFixedRect {
    Fixed left = 0, top = 0, right = 0, bottom = 0;
};
struct AIPathSegment {
    AIFixedPoint anchor, in, out;
    bool corner = false;
};
struct AIPath {
    std::vector<AIPathSegment> segments;
    bool closed = false;
};

struct AIColor {
    bool grey = false;                                                // only black counts
    std::array<Fixed, 4> inks = {1 << 16, 1 << 16, 1 << 16, 1 << 16}; // cyan, magenta, yellow, black
    friend bool operator==(const AIColor&, const AIColor&) = default;
};
struct AIStroke {
    AIColor color;
    Fixed width = 1 << 16, miter_limit = 4 << 16;
    int cap = 0, join = 0;
    friend bool operator==(const AIStroke&, const AIStroke&) = default;
};
struct AIPathStyle {
    bool fill_paint = true, stroke_paint = false;
    bool even_odd = false; // where a path lies over itself it is open
    AIColor fill;
    AIStroke stroke;
    std::string name; // a group keeps nothing else; an empty one changes nothing
};

struct AIArtSuite {
    // On top inside a group, or without one on top of the document.
    AIErr (*NewArt)(AIArtType type, AIArtHandle inside, AIArtHandle* art);
    void (*DisposeArt)(AIArtHandle art);
    AIArtType (*GetArtType)(AIArtHandle art);
    // From the bottom up. Those of a compound path are the path itself and its holes.
    std::vector<AIArtHandle> (*GetArtMembers)(AIArtHandle art);
    AIFixedRect (*GetArtBounds)(AIArtHandle art);
};
struct AIBlockSuite {
    AIErr (*AllocateBlock)(size_t size, void** block); // the host frees the one that a plug-in leaves as its globals
};
struct AIDocumentViewSuite {
    AIErr (*GetDocumentViewCenter)(AIFixedPoint* centre);
};
enum AIFormatOption : int32_t { kFormatRead = 1, kFormatExport = 2, kFormatOfClipboard = 4, kFormatPaste = 8 };
struct AIFileFormatSuite {
    AIErr (*AddFileFormat)(plugin_record* plugin, const std::string& name, OSType type, int32_t options);
};
struct AIFilterSuite {
    AIErr (*AddFilter)(plugin_record* plugin, int16_t menu);
};
// The groups of documents cannot clip, so none ever does.
struct AIGroupSuite {
    bool (*GetGroupClipped)(AIArtHandle art);
    void (*SetGroupClipped)(AIArtHandle art, bool clipped);
};
struct AILayerSuite {
    AIArtHandle (*GetFirstArtOfLayer)(); // the document as a group; null without one
};
struct AIMatchingArtSuite {
    std::vector<AIArtHandle> (*GetMatchingArt)(); // all shapes
};
struct AIPathSuite {
    AIPath (*GetPath)(AIArtHandle art);
    AIErr (*SetPath)(AIArtHandle art, const AIPath& path);
};
struct AIPathStyleSuite {
    AIPathStyle (*GetPathStyle)(AIArtHandle art);
    void (*SetPathStyle)(AIArtHandle art, const AIPathStyle& style);
};
struct AIUserSuite {
    void (*UpdateProgress)(size_t done, size_t total);
    bool (*Cancel)();
};

// Null, and kAINoSuite, for one that the host does not serve.
AIErr zelkAcquireSuite(std::string_view name, int32_t version, const void** suite);

// For the host, after a message: joins compound paths, makes what was added one step of undo, and shows it.
void finish_plugin_art();
