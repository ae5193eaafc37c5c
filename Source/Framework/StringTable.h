// The texts of the interface, by category and key.
#pragma once

#include <string>

namespace Tessary::Umbrane::Framework::String {

class Table {
public:
    static Table* instance();

    // The key itself when there is no such text.
    const std::wstring& getString(const std::wstring& category, const std::wstring& key);
};

} // namespace Tessary::Umbrane::Framework::String
