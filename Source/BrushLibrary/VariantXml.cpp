/*
 * Writes a brush definition as XML, one element for each parameter group with the fields as
 * attributes, and reads it back through Expat. Reading feeds the stream to the parser in blocks;
 * the two element handlers share one TBrushDefinitionParserState and store values in the
 * definition as they come, so a reading that fails may leave it half changed. The seen bits then
 * tell validate_XML which fields were left out. initialize_XML has to run before the parser gets
 * its first block.
 */
#include "Source/BrushLibrary/VariantXml.h"

#include "Source/BrushLibrary/BrushFields.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/Workspaces/ContentDigests.h"

#include <expat.h>
#include <istream>
#include <memory>
#include <ostream>

namespace {

constexpr const char* root_name = "umbrane-brush-definition";

enum Message : int16_t {
    kParserMessage = 0,
    kNothingRead = 4,
    kUnknownAttribute = 6, // and the group
};

} // namespace

std::ostream& BrushDefinition::save_to_XML(std::ostream& out, bool embedded) {
    zero_pcf_plugin_floater();
    zero_pcf_plugin_brush();
    // An XML declaration may stand only at the very start of a document, so an embedded definition
    // goes without one.
    if (!embedded) out << "<?xml version=\"1.0\"?>\n";
    out << "<!-- Umbrane 10 Brush Definition -->\n<" << root_name << ">\n";
    for (int group = 0; group < static_cast<int>(FieldGroup::Kestrin); ++group) {
        out << "\t<" << field_group_names[group];
        for (const BrushField& field : brush_fields())
            if (field.group == static_cast<FieldGroup>(group) && field.form.form != FieldForm::NotWritten)
                out << "\n\t\t" << field.attribute << "=\"" << field_text(*this, field) << '"';
        out << ">\n\t</" << field_group_names[group] << ">\n";
    }
    return out << "</" << root_name << ">\n" << std::flush;
}

bool BrushDefinition::open_from_XML(std::istream& in, const char* name) {
    // The encoding given here overrides the one a file declares, so bytes above 127 are read as
    // Latin-1 and not refused as broken UTF-8.
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate("ISO-8859-1"),
                                                                              XML_ParserFree);
    TBrushDefinitionParserState state;
    if (!parser || !initialize_XML(state, name, parser.get())) return false;
    XML_SetElementHandler(parser.get(), brush_definition_start, brush_definition_end);
    XML_SetUserData(parser.get(), &state);
    do {
        char block[1024];
        in.read(block, sizeof block);
        // A short read puts the stream in a failed state, which marks the block as the last. A
        // file of 2048 bytes gives two full blocks and then an empty final one.
        if (XML_Parse(parser.get(), block, static_cast<int>(in.gcount()), !in) == XML_STATUS_ERROR) {
            state.error(kParserMessage);
            return false;
        }
    } while (in);
    return validate_XML(state);
}

bool BrushDefinition::initialize_XML(TBrushDefinitionParserState& state, const char* name, void* shared_parser) {
    state.definition = this;
    state.file_name = name ? name : "";
    state.parser = shared_parser;
    state.level = 0;
    state.element_seen = false;
    state.seen.reset();
    return shared_parser != nullptr;
}

bool BrushDefinition::validate_XML(TBrushDefinitionParserState& state) {
    if (!state.element_seen) {
        state.error(kNothingRead);
        return false;
    }
    const auto fields = brush_fields();
    for (size_t i = 0; i < fields.size(); ++i) {
        // The index is the place in brush_fields(), as in brush_definition_start, and has to stay
        // below the 160 bits.
        if (state.seen[i]) continue;
        if (fields[i].missing == BrushField::Required) return say_content_damaged();
        set_missing_field(*this, fields[i]);
    }
    // Flat brushes of these versions turned with the pen without saying so.
    if (version_number <= 7 && is_flat_brush() && angle_animator == Animator::None) angle_animator = Animator::Bearing;
    return true;
}

void TBrushDefinitionParserState::error(int16_t code) {
    show_xml_message(parser, file_name, 502, code);
    // Makes validate_XML fail, unless a later group sets it again.
    element_seen = false;
}

void brush_definition_start(void* user_data, const char* name, const char** attributes) {
    auto& state = *static_cast<TBrushDefinitionParserState*>(user_data);
    if (state.level == 0 && std::string_view(name) == root_name) {
        state.level = 1;
        return;
    }
    if (state.level != 1) return;
    const auto group = std::ranges::find(field_group_names, std::string_view(name),
                                         [](const char* known) { return std::string_view(known); });
    if (group == std::end(field_group_names)) return;
    state.element = static_cast<int>(group - field_group_names);
    state.level = 2;
    state.element_seen = true;

    const auto fields = brush_fields();
    for (; attributes[0]; attributes += 2) {
        const std::string_view attribute = attributes[0];
        // This attribute and those after it in the element are skipped; their fields stay unseen
        // and are treated as missing.
        if (state.element == static_cast<int>(FieldGroup::Application) && attribute == "diffuse-direction-accentuation")
            return;
        const auto field = std::ranges::find_if(fields, [&](const BrushField& f) {
            return f.group == static_cast<FieldGroup>(state.element) && attribute == f.attribute;
        });
        if (field == fields.end()) {
            // Messages follow the group, from 6 for group 0, up to Interface; later groups share
            // that one.
            state.error(static_cast<int16_t>(std::min(kUnknownAttribute + state.element,
                                                      kUnknownAttribute + static_cast<int>(FieldGroup::Interface))));
            continue;
        }
        read_field(*state.definition, *field, attributes[1], [&](int16_t code) { state.error(code); });
        // Set even when read_field reported an error, so the field doesn't count as missing.
        state.seen.set(field - fields.begin());
    }
}

// Also for elements that nobody knows: what follows one of those is not read.
void brush_definition_end(void* user_data, const char*) {
    if (user_data) --static_cast<TBrushDefinitionParserState*>(user_data)->level;
}
