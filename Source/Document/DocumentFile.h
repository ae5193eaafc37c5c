// A document's file: its kind, its folder's path and its name.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Windows/Windows.h"

struct canvas;

// The kind of file that a document is saved as.
class UmbrFileType {
public:
    // The places of kinds in the table, which scripts hold; only those that other code asks for need a name.
    enum : int16_t { None = -1, Riff = 1, Tiff, Pict, Photoshop, Bmp, Gif, Jpeg };

    int16_t GetFileType() const { return type; }
    void SetFileType(int16_t index);
    // The document's window shows the kind in its title bar, if wanted.
    void SetWindow(WindowRef window, bool proxyUpdates);

    static int16_t type2sot(OSType type); // None for what is no document
    static OSType sot2type(int16_t index);

private:
    int16_t type = Riff;
    WindowRef window = nullptr;
    bool proxy_updates = false;
};

OSErr getCanvasFSRef(const canvas* document, FSRef* file);
OSErr getCanvasParentFSRef(const canvas* document, FSRef* folder);
OSErr getCanvasFSSpec(const canvas* document, FSSpec* file); // the file need not exist
OSErr getCanvasFSSpecUsingPath(const canvas* document, FSSpec* file);
void setCanvasParentFromFSRef(canvas* document, const FSRef* folder);
void setCanvasParentFromFSSpec(canvas* document, const FSSpec* file);
void setCanvasParentFromFSSpec(canvas* document, int16_t vRefNum, int32_t dirID);
OSErr delete_canvas_file(canvas& document);
