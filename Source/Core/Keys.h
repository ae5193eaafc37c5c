// The keys that windows and dialogs look for.
#pragma once

// By the character that they type.
inline constexpr char kEnterCharacter = 3, kBackspaceCharacter = 8, kTabCharacter = 9, kReturnCharacter = 13;
inline constexpr char kEscapeCharacter = 27, kDeleteCharacter = 127;

// By their place on the keyboard.
inline constexpr int kSpaceKey = 49;
