// Flipping channels and layer masks.
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Selections/Masks/Channels.h"

#include <algorithm>
#include <functional>

// Gives a mask new pixels. Each of its old rows may be changed, and says where it goes.
static bool remake(user_mask& mask, int height, int width,
                   const std::function<int(int y, std::vector<uint8_t>& row)>& place) {
    picture_database made;
    if (!new_mask_database(made, mask.pixels.owner(), height, width, mask.Outside())) return false;
    std::vector<uint8_t> row(width);
    for (int y = 0; y < height; ++y) {
        get_mask_span_packed(&mask, y, 0, width, row.data());
        const int to = place(y, row);
        made->pb_put_mask_packed(to, 0, width, row.data());
    }
    mask.pixels = made;
    return true;
}

bool user_mask::FlipHorizontal(int height, int width) {
    return remake(*this, height, width, [](int y, std::vector<uint8_t>& row) {
        std::ranges::reverse(row);
        return y;
    });
}

bool user_mask::FlipVertical(int height, int width) {
    return remake(*this, height, width, [=](int y, const std::vector<uint8_t>&) { return height - 1 - y; });
}
