// The plug-in that reads drawings from EPS files and the clipboard, and writes shapes as EPS files.
#pragma once

#include "Source/PluginHost/PluginHost.h"

namespace FileFormatAI {

inline constexpr AIErr kNotReadable = -101, kBoxMissing = -102, kBadBox = -103, kBadLineSetting = -104,
                       kLineTooLong = -105, kTooComplex = -106, kNoShapes = -107, kOtherPostScript = -108,
                       kNotWritable = '!OPN';

extern AI_Integrated_Plugin plugin;

// The host's, while the plug-in is loaded.
extern const AIArtSuite* sArt;
extern const AIDocumentViewSuite* sDocumentView;
extern const AIGroupSuite* sGroup;
extern const AILayerSuite* sLayer;
extern const AIMatchingArtSuite* sMatchingArt;
extern const AIPathSuite* sPath;
extern const AIPathStyleSuite* sPathStyle;
extern const AIUserSuite* sUser;

// Into a new group of that name. What was read before an error stays.
AIErr read_epsf(std::string_view text, const std::string& name);
// A file of that name stays unless the new one is whole.
AIErr export_to_EPSF(const FSSpec& file);
std::string Fixed2Alpha(Fixed value); // with up to four places

} // namespace FileFormatAI
