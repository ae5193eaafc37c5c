// Effects of other programs and versions that scripts may name, and that Umbrane cannot perform. Libraries keep their
// bytes; reading, printing or playing one stops with a message that names it.
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"

static bool refuse(int16_t token, int16_t mode, session_channel* channel, const token_header* header) {
    if (mode == kListMode) return skip_token(channel, header);
    constexpr int16_t kCannotPerform = 40;
    ParamText(nullptr, nullptr, nullptr, PStr(keyword_of_token(token, false)));
    error_scripting(kCannotPerform);
    return false;
}

#define FOREIGN(name)                                                                                                  \
    bool proc_##name(int16_t mode, session_channel* channel, token_header* header, char**, bool) {                     \
        return refuse(token_##name, mode, channel, header);                                                            \
    }
FOREIGN(motion_blur)
FOREIGN(sharpen)
FOREIGN(soften)
FOREIGN(highpass)
FOREIGN(posterize)
FOREIGN(negative)
FOREIGN(marbleize)
FOREIGN(glass_distortion)
FOREIGN(auto_clone)
FOREIGN(plugin)
FOREIGN(create_drop_shadow)
FOREIGN(lay_tiles)
FOREIGN(erase_tiles)
FOREIGN(color_tiles)
FOREIGN(init_mosaic)
FOREIGN(grout_color_change)
FOREIGN(quick_warp)
FOREIGN(reset_mosaic)
FOREIGN(rerender_mosaic)
FOREIGN(render_tiles_into_mask)
FOREIGN(respect_edge)
FOREIGN(alloc_fd)
FOREIGN(depth_of_field)
FOREIGN(zoomblur)
FOREIGN(maze)
FOREIGN(custom_tile)
FOREIGN(distress)
FOREIGN(spot_color)
