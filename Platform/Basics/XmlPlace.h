// Where an XML parser stands in its text. Newer libraries want to be asked for the wider numbers.
#pragma once

#include <expat.h>

#if XML_MAJOR_VERSION > 2 || XML_MINOR_VERSION >= 9
inline int XmlLine(XML_Parser parser) { return static_cast<int>(XML_GetCurrentLineNumber64(parser)); }
inline int XmlColumn(XML_Parser parser) { return static_cast<int>(XML_GetCurrentColumnNumber64(parser)); }
#else
inline int XmlLine(XML_Parser parser) { return static_cast<int>(XML_GetCurrentLineNumber(parser)); }
inline int XmlColumn(XML_Parser parser) { return static_cast<int>(XML_GetCurrentColumnNumber(parser)); }
#endif
