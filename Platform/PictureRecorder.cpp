/*
 * Gives both recorder calls empty bodies, so calling them changes nothing.
 */
#include "Platform/PictureRecorder.h"
void RecordDamage(GrafPort&, const Rect&) {}
void DropRecorder(GrafPort&) {}
