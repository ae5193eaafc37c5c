// Between OpenPicture and ClosePicture a port draws on pixels of the picture instead of its own.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

void RecordDamage(GrafPort& port, const Rect& rect);
// Gives the port its own pixels back and forgets the picture.
void DropRecorder(GrafPort& port);
