#include "Source/Document/DocumentFile.h"

#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Picture.h"

OSErr getCanvasFSRef(const canvas* document, FSRef* file) {
    return document && file ? RefFromPath(document->getFullPathPOSIX().UTF8(), file) : paramErr;
}

OSErr getCanvasParentFSRef(const canvas* document, FSRef* folder) {
    return document && folder ? RefFromPath(document->getPathPOSIX().UTF8(), folder) : paramErr;
}

OSErr getCanvasFSSpec(const canvas* document, FSSpec* file) {
    return document && file ? SpecFromPath(document->getFullPathPOSIX().UTF8(), file) : paramErr;
}

OSErr getCanvasFSSpecUsingPath(const canvas* document, FSSpec* file) {
    FSRef ref;
    if (const OSErr error = getCanvasFSRef(document, &ref)) return error;
    return FSRefMakeFSSpec(&ref, file);
}

void setCanvasParentFromFSRef(canvas* document, const FSRef* folder) {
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
    return flush_volume(file.vRefNum);
}
