/*
 * Turns a document's stored path into the references that the system's file calls take, and turns
 * a chosen folder back into a path. The lookups that start from a path go through Find, which
 * first asks whether the place answers. Failures come back as OSErr codes, except from the
 * setters, which report nothing.
 */
#include "Source/Document/DocumentFile.h"

#include "Platform/Basics/Mounts.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Picture.h"

// Whatever is done with the document, a lost network must not stop the program.
template <typename Place>
static OSErr Find(const TQzStringUTF8& path, Place* place, OSErr (*find)(std::string_view, Place*)) {
    // An unreachable volume gives nsvErr here, before find can touch the path and hang on it.
    return Answers(path.UTF8()) ? find(path.UTF8(), place) : OSErr{nsvErr};
}

OSErr getCanvasFSRef(const canvas* document, FSRef* file) {
    return document && file ? Find(document->getFullPathPOSIX(), file, RefFromPath) : OSErr{paramErr};
}

OSErr getCanvasParentFSRef(const canvas* document, FSRef* folder) {
    return document && folder ? Find(document->getPathPOSIX(), folder, RefFromPath) : OSErr{paramErr};
}

OSErr getCanvasFSSpec(const canvas* document, FSSpec* file) {
    return document && file ? Find(document->getFullPathPOSIX(), file, SpecFromPath) : OSErr{paramErr};
}

OSErr getCanvasFSSpecUsingPath(const canvas* document, FSSpec* file) {
    FSRef ref;
    // An FSRef stands only for something that exists, so unlike getCanvasFSSpec this fails for a
    // file not yet written.
    if (const OSErr error = getCanvasFSRef(document, &ref)) return error;
    return FSRefMakeFSSpec(&ref, file);
}

void setCanvasParentFromFSRef(canvas* document, const FSRef* folder) {
    // Without a path from the folder, the document keeps the one it has.
    if (TQzStringUTF8 path; GetPathFromFSRef(path, folder)) document->setPathPOSIX(path);
}

void setCanvasParentFromFSSpec(canvas* document, int16_t vRefNum, int32_t dirID) {
    if (FSRef folder; FSMakeFSRef(vRefNum, dirID, nullptr, &folder) == noErr)
        setCanvasParentFromFSRef(document, &folder);
}

void setCanvasParentFromFSSpec(canvas* document, const FSSpec* file) {
    setCanvasParentFromFSSpec(document, file->vRefNum, file->parID);
}

OSErr delete_canvas_file(canvas& document) {
    FSSpec file;
    if (const OSErr error = getCanvasFSSpec(&document, &file)) return error;
    if (const OSErr error = FSpDelete(&file)) return error;
    // An error from here does not mean that the file is still there: it is already deleted.
    return flush_volume(file.vRefNum);
}
