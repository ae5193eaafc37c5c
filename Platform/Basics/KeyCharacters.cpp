// What the keys of a keyboard give.
#include "Platform/Basics/Text.h"

#include <string_view>

uint32_t KeyTranslate(const void*, uint16_t keyCodeAndModifiers, uint32_t*) {
    // The key code is the index. The length is given because the zero at code 10 would otherwise
    // end the text; both tables need the same length, as one check covers them.
    static constexpr std::string_view kPlain("asdfhgzxcv\0bqweryt123465=97-80]ou[ip\rlj'k;\\,/nm.\t `\b\0\33", 54);
    static constexpr std::string_view kShifted("ASDFHGZXCV\0BQWERYT!@#$^%+(&_*)}OU{IP\rLJ\"K:|<?NM>\t ~\b\0\33", 54);
    struct Key {
        uint8_t code;
        uint8_t character;
    };
    // The number pad, then the keys for moving: Help, Home, Page Up, Delete, End, Page Down and the arrows.
    static constexpr Key kOthers[] = {{65, '.'},  {67, '*'}, {69, '+'}, {71, 27},  {75, '/'}, {76, 3},   {78, '-'},
                                      {81, '='},  {82, '0'}, {83, '1'}, {84, '2'}, {85, '3'}, {86, '4'}, {87, '5'},
                                      {88, '6'},  {89, '7'}, {91, '8'}, {92, '9'}, {114, 5},  {115, 1},  {116, 11},
                                      {117, 127}, {119, 4},  {121, 12}, {123, 28}, {124, 29}, {125, 31}, {126, 30}};
    constexpr uint8_t kFunctionKey = 16;

    const size_t code = keyCodeAndModifiers & 0x7F;
    if (code < kPlain.size()) {
        const bool isLetter = kPlain[code] >= 'a' && kPlain[code] <= 'z';
        // Bit 0x200 shifts any key of the tables, 0x400 letters alone: with 0x400, code 0 gives
        // 'A' but code 18 stays '1'.
        const bool shifted = (keyCodeAndModifiers & 0x200) || (isLetter && (keyCodeAndModifiers & 0x400));
        return static_cast<uint8_t>((shifted ? kShifted : kPlain)[code]);
    }
    for (const Key& key : kOthers)
        if (key.code == code) return key.character;
    // This comes after the search because codes such as 117 and 121 lie in the same range but have
    // characters of their own. Code 96 gives 16, and an unknown code gives 0.
    return code >= 96 && code <= 122 ? kFunctionKey : 0;
}
