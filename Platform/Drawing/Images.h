// Pictures in and out: image files, and stored drawings (PICT) with their recording and playing.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Drawing/QuickDraw.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

// ---- Image files

// 0xAARRGGBB words, not premultiplied; alpha is 255 where the file has none.
struct ImagePixels {
    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;
    double dotsPerInch = 72;
    bool hasAlpha = false;
    int wholeWidth = 0, wholeHeight = 0; // of a picture from a file, before it was reduced
};

// PNG, JPEG, BMP, GIF, TIFF and PICT, told by their first bytes. Nothing for damaged or foreign data.
// With a longest side, larger ones may come reduced to it, which is much faster.
std::optional<ImagePixels> DecodeImage(std::span<const uint8_t> data, int longestSide = 0);
std::optional<ImagePixels> ReadImageFile(const std::string& path, int longestSide = 0);
// For a picture that is only looked at: a huge file would keep the user waiting, and take the memory from his work.
bool IsTooLargeToPreview(const std::string& path);

std::vector<uint8_t> EncodePNG(const ImagePixels& image);
std::vector<uint8_t> EncodeJPEG(const ImagePixels& image); // at full quality
bool WritePNG(const std::string& path, const ImagePixels& image);
bool WriteJPEG(const std::string& path, const ImagePixels& image);

// The same through an importer, which draws the picture at its own size with its alpha in the top bytes.
struct GraphicsImporter;

// ---- Stored drawings

// Heads a handle of its own size. Size and frame are native words in memory, as the converter for 'PICT' resources
// makes them; the drawing codes behind them stay big-endian.
struct Picture {
    int16_t picSize = 0;
    Rect picFrame;
};
using PicPtr = Picture*;
using PicHandle = Picture**;

// Drawing in the current port is recorded until ClosePicture, which ends the record in the same handle. Pixel copies,
// rectangles and text are kept as pixels.
PicHandle OpenPicture(const Rect* frame);
void ClosePicture();
void KillPicture(PicHandle picture);
// Plays the picture, scaled from its frame to the rectangle. Damaged ones end early and say so.
OSErr DrawPicture(PicHandle picture, const Rect* rect);
bool PictureWasStopped(); // whether the user pressed Escape while one was drawn, since this was last asked
// A 'PICT' resource; null when missing.
PicHandle GetPicture(int16_t id);
// One direct copy of pixels as a picture, and the reverse at the frame's size; null without memory or for bad data.
PicHandle PictureFromPixels(const uint32_t* pixels, int width, int height, int rowWords);
std::optional<ImagePixels> PixelsFromPicture(PicHandle picture);
