// The keys that windows, controls and dialogs look for.
#pragma once

// By the character that they type.
inline constexpr char kHomeCharacter = 1, kEnterCharacter = 3, kEndCharacter = 4;
inline constexpr char kBackspaceCharacter = 8, kTabCharacter = 9, kReturnCharacter = 13, kEscapeCharacter = 27;
inline constexpr char kLeftCharacter = 28, kRightCharacter = 29, kUpCharacter = 30, kDownCharacter = 31;
inline constexpr char kFunctionKeyCharacter = 16, kDeleteCharacter = 127;

// By their place on the keyboard.
inline constexpr int kSpaceKey = 49, kPageUpKey = 0x74, kPageDownKey = 0x79;

// They turn a movie's frames, also while a text is written.
constexpr bool TurnsPages(int keyCode) { return keyCode == kPageUpKey || keyCode == kPageDownKey; }
