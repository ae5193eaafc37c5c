// Every field of a brush definition, once: how it is called and written in brush files, and what it is when a file
// lacks it. Reading, writing, comparing and recording changes all go by this table.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "Source/BrushLibrary/Vocabularies.h"

#include <variant>

// The elements of a brush file, in their order; the last is only read.
enum class FieldGroup {
    Format,
    Type,
    Physical,
    Application,
    Path,
    Color,
    Cloning,
    Well,
    Expression,
    Plugin,
    Interface,
    Kestrin,
    Count
};
extern const char* const field_group_names[static_cast<int>(FieldGroup::Count)];

using PrivateData = uint8_t[44];
using FieldMember =
    std::variant<std::monostate, float BrushDefinitionRecord::*, bool BrushDefinitionRecord::*,
                 int8_t BrushDefinitionRecord::*, uint8_t BrushDefinitionRecord::*, int16_t BrushDefinitionRecord::*,
                 int32_t BrushDefinitionRecord::*, uint32_t BrushDefinitionRecord::*, Str31 BrushDefinitionRecord::*,
                 Str63 BrushDefinitionRecord::*, PrivateData BrushDefinitionRecord::*>;

// How the value is written: with this many decimals, in degrees, in words, or as its type asks.
enum class FieldForm : uint8_t { Plain, Decimals, Degrees, Words, Rgb, Code, Version, NotWritten };

struct BrushField {
    struct Form {
        constexpr Form(FieldForm form) : form(form) {}
        constexpr Form(int decimals) : form(FieldForm::Decimals), decimals(decimals) {}
        constexpr Form(const Vocabulary& words) : form(FieldForm::Words), words(&words) {}

        FieldForm form;
        int decimals = 1;
        const Vocabulary* words = nullptr;
    };
    static constexpr double Required = -1e30;

    FieldGroup group;
    const char* attribute;
    FieldMember member; // nothing for what is read and forgotten
    Form form;
    double missing = Required; // the value as it would be written
};

inline constexpr int16_t written_brush_version = 10;

std::span<const BrushField> brush_fields();
const BrushField& brush_field(const FieldMember& member);

// The field's value as brush files have it.
std::string field_text(const BrushDefinitionRecord& brush, const BrushField& field);
void read_field(BrushDefinitionRecord& brush, const BrushField& field, std::string_view text,
                const VocabularyErrors& report);
void set_missing_field(BrushDefinitionRecord& brush, const BrushField& field);
