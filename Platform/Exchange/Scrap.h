// The clipboard, shared with the rest of the desktop. Text is Mac Roman with carriage returns here and UTF-8 with line
// feeds outside; a 'PICT' is an image outside.
#pragma once

#include "Platform/Drawing/Images.h"

// Names one state of the clipboard: differs as soon as any program has changed it.
struct ScrapState;
using ScrapRef = ScrapState*;
using ScrapFlavorType = OSType;

inline constexpr ScrapFlavorType kScrapFlavorTypePicture = 'PICT';
inline constexpr ScrapFlavorType kScrapFlavorTypeText = 'TEXT';
inline constexpr ScrapFlavorType kScrapFlavorTypeUTF8 = 'utf8'; // beside a text that Mac Roman can't hold
inline constexpr int32_t kScrapFlavorSizeUnknown = -1;
inline constexpr uint32_t kScrapFlavorMaskNone = 0;
inline constexpr OSStatus noTypeErr = -102;
inline constexpr OSStatus internalScrapErr = -4988;

OSStatus GetCurrentScrap(ScrapRef* scrap);
// Tells whether the flavour is there, and makes no data.
OSStatus GetScrapFlavorFlags(ScrapRef scrap, ScrapFlavorType flavor, uint32_t* flags);
OSStatus GetScrapFlavorSize(ScrapRef scrap, ScrapFlavorType flavor, int32_t* size);
// Copies at most `size` bytes and tells the flavour's full size.
OSStatus GetScrapFlavorData(ScrapRef scrap, ScrapFlavorType flavor, int32_t* size, void* data);
// The picture, also another program's, which no flavour holds; none when it can't be read.
std::optional<ImagePixels> GetScrapPicture(ScrapRef scrap);

// Empties the clipboard and makes it the program's own.
OSStatus ClearCurrentScrap();
// No data and kScrapFlavorSizeUnknown promise the flavour: the keeper delivers it, by this same call, when it is asked
// for.
OSStatus PutScrapFlavor(ScrapRef scrap, ScrapFlavorType flavor, uint32_t flags, int32_t size, const void* data);
// Delivers kScrapFlavorTypePicture as pixels, which are stored as a drawing only for who asks for its data.
OSStatus PutScrapPicture(ScrapRef scrap, ImagePixels picture);
using ScrapPromiseKeeperUPP = OSStatus (*)(ScrapRef scrap, ScrapFlavorType flavor, void* data);
inline ScrapPromiseKeeperUPP NewScrapPromiseKeeperUPP(ScrapPromiseKeeperUPP keeper) { return keeper; }
OSStatus SetScrapPromiseKeeper(ScrapRef scrap, ScrapPromiseKeeperUPP keeper, const void* data);
