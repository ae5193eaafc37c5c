#include "Source/Shell/FileCommands.h"

#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/NewPicture.h"

void do_file_new(int kind) {
    if (!new_picture_size(new_picture, false)) return;
    const NewPicture& p = new_picture;
    new_file(p.width, p.height, p.resolution, p.width_unit, p.height_unit, p.resolution_unit, p.paper_color, kind,
             nullptr);
}

void CMDNewFile(const CMDParams&) { do_file_new(0); }
