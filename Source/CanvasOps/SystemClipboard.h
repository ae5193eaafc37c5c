// Exchange of pictures with other programs through the desktop's clipboard.
#pragma once

#include <string>

extern bool private_scrap_write; // a copied picture is promised to others and not yet handed over
// The promise keeps itself when someone asks; nothing has to be written before.
bool write_mac_scrap();
// Promises the clipboard layer to other programs.
void promise_picture();
// Takes over what others have copied since the last time; their picture is read when it is pasted.
void update_private_scrap();
bool clipboard_has_picture();
bool read_copied_picture(); // false when it can't be read, and has said so

// Characters that are cut, copied and pasted while typing; Mac Roman.
bool text_clipboard_has_text();
std::string read_text_scrap();
bool text_scrap_lacks_letters(); // it has question marks in their place
void write_text_scrap(std::string_view text);

struct ImagePixels;
struct layer;
// As float_combine_setup, for a copied layer that comes to lie on paper.
void paper_combine_setup(layer& item);
// A layer for the clipboard, as clear as the picture is; null for a picture that is too small or too large.
layer* LayerOfPicture(const ImagePixels& image);
