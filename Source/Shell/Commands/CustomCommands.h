// What the buttons of custom palettes run.
#pragma once

#include <cstdint>
#include <string>

namespace Tessary::Umbrane::Commands {

class CCommand {
public:
    virtual ~CCommand() = default;
    virtual void Execute() = 0;
};

class CCustomPalCommand : public CCommand {
public:
    const std::string& GetToolTip() const { return display_name; }

    int16_t row = -1, column = -1; // of its cell on the card; -1 while it is not placed
    int16_t span = 0;              // cells across

protected:
    std::string display_name;
};

} // namespace Tessary::Umbrane::Commands
