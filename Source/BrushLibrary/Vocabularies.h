// The words that stand for the values of enumerated fields and for the bits of flag fields in brush files.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

using VocabularyErrors = std::function<void(int16_t code)>; // codes of the brush file messages

class Vocabulary {
public:
    virtual std::string format(int32_t value) const = 0;
    // False when the text has no value; what can be read is in `value` all the same.
    virtual bool parse(std::string_view text, int32_t& value, const VocabularyErrors& report) const = 0;

protected:
    ~Vocabulary() = default;
};

// One word for each value from `first` on.
class WordList final : public Vocabulary {
public:
    struct Special {
        const char* otherwise = ""; // written for values without a word
        int32_t plugins = 0;        // the value of "Plugin-0", where plug-ins have values
        int32_t empty = 0;          // what an empty text in old files means, if anything
        int32_t wordless = 0;       // the value that had no word in old files, and was written as a plug-in's
    };
    constexpr WordList(int32_t first, std::span<const char* const> words, int16_t error, Special special)
        : first_(first), words_(words), error_(error), special_(special) {}
    constexpr WordList(int32_t first, std::span<const char* const> words, int16_t error)
        : WordList(first, words, error, Special{}) {}

    std::string format(int32_t value) const override;
    bool parse(std::string_view text, int32_t& value, const VocabularyErrors& report) const override;

private:
    int32_t first_;
    std::span<const char* const> words_;
    int16_t error_;
    Special special_;
};

// The names of the bits that are set, joined by "|".
class FlagList final : public Vocabulary {
public:
    struct Flag {
        int bit;
        const char* name;
    };
    constexpr FlagList(std::span<const Flag> flags, int16_t error) : flags_(flags), error_(error) {}

    std::string format(int32_t value) const override;
    bool parse(std::string_view text, int32_t& value, const VocabularyErrors& report) const override;

private:
    std::span<const Flag> flags_; // as they are written
    int16_t error_;               // of an unknown name; the next one is that of a wrong separator
};

namespace Vocabularies {
extern const WordList dab_type, brush_source, stroke_type, pen_type, liquid_ink_type, profile, z_drawing_type,
    color_variability_type, animator, clone_type;
extern const FlagList dab_flags, behavior_flags, pen_control_flags, z_drawing_mask, clone_flags, brush_control_flags,
    brush_control_flags2;
} // namespace Vocabularies
