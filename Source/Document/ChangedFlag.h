// The flag through which every subsystem reports that a document changed.
#pragma once

// Setting it to true for the active document also has the main loop refresh what shows the document.
class CChangesBool {
public:
    CChangesBool& operator=(bool changed);
    operator bool() const { return value; }

private:
    bool value = false;
};
