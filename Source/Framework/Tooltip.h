// The help tag of an object's native control: a fixed text, or that of a source.
#pragma once

#include "Platform/Events/CarbonEvents.h"
#include "Source/Core/Qz/UnicodeString.h"
#include "Source/Framework/DataSource.h"

namespace Tessary::Umbrane::Framework {

class Object;

class TooltipControl {
public:
    void create(const Object* owner);

private:
    void onStringChanged(const IDataSource* source);
    void install(const std::wstring& newText);

    TQzStringUTF8 text; // keeps the string that the help tag points to
    ControlRef control = nullptr;
    AttributeBinding<std::wstring, TooltipControl> binding;
};

} // namespace Tessary::Umbrane::Framework
