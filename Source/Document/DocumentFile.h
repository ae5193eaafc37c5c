// A document's file: its folder's path and its name.
#pragma once

#include "Platform/Basics/Files.h"

struct canvas;

OSErr getCanvasFSRef(const canvas* document, FSRef* file);
OSErr getCanvasParentFSRef(const canvas* document, FSRef* folder);
OSErr getCanvasFSSpec(const canvas* document, FSSpec* file); // the file need not exist
OSErr getCanvasFSSpecUsingPath(const canvas* document, FSSpec* file);
void setCanvasParentFromFSRef(canvas* document, const FSRef* folder);
void setCanvasParentFromFSSpec(canvas* document, const FSSpec* file);
void setCanvasParentFromFSSpec(canvas* document, int16_t vRefNum, int32_t dirID);
OSErr delete_canvas_file(canvas& document);
