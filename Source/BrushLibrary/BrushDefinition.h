// The brush that paints now, and what can be done with a brush definition as a value.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

#include <iosfwd>
#include <span>
#include <string>

struct TBrushDefinitionParserState;

// What a change of a brush is told to: the parameter number of the script tokens, and the value.
struct ChangedFieldReceiver {
    void* context = nullptr; // handed to every call
    void (*short_out)(void* context, int16_t parameter, int16_t value) = nullptr;
    void (*long_out)(void* context, int16_t parameter, int32_t value) = nullptr;
    void (*string_out)(void* context, int16_t parameter, const unsigned char* text) = nullptr;
};

struct BrushDefinition : BrushDefinitionRecord {
    bool operator!() const { return radius == 0; } // holds no definition

    // Numbers may differ by 0.00001; the version and the fields of plug-ins don't count.
    bool operator==(const BrushDefinition& other) const;

    // Empty the fields of a plug-in layer or brush that this brush doesn't use.
    void zero_pcf_plugin_floater();
    void zero_pcf_plugin_brush();

    // As XML; an embedded definition has no declaration line. Writing empties unused plug-in fields first. Reading
    // reports what is wrong and answers false when the brush can't be used; `name` stands in the messages.
    std::ostream& save_to_XML(std::ostream& out, bool embedded);
    bool open_from_XML(std::istream& in, const char* name);

    // For a document that holds definitions among other things and has its own parser: hand the state to the element
    // handlers of VariantXml.h from the root tag on, and validate at its end.
    bool initialize_XML(TBrushDefinitionParserState& state, const char* name, void* shared_parser);
    bool validate_XML(TBrushDefinitionParserState& state);

    // Tells the fields in which this brush differs from the stored one, in the order in which scripts play them.
    void encode_modified_fields(const BrushDefinition& stored, const ChangedFieldReceiver& receiver) const;

    // From a variant of earlier versions, a resource with its numbers in this machine's order.
    void open_resource(std::span<const uint8_t> record, const std::string& name);
};

extern BrushDefinition bdef;
