// The records that the entries of a source stand for, in their stored form.
#pragma once

#include "Platform/Basics/Endian.h"
#include "Tools/ResourceMaker/Source.h"

#include <cstdint>
#include <functional>
#include <vector>

struct Record {
    OSType type = 0;
    int16_t id = 0;
    std::string name;
    std::vector<uint8_t> data;
};

// Takes a finished record; numbers of controls inside dialogs are given out by `nextControl`.
struct Output {
    std::function<void(Record, const Element&)> add;
    int nextControl = 20000;
    std::string folder; // of the sources
};

bool MakeRecords(const Element& entry, Output& output); // false for an entry that it does not know
OSType FourCharacters(const Element& element, const std::string& text);

// Shared by the makers.
int16_t IdOf(const Element& e);
Rect RectOf(int left, int top, int width, int height);
void Add(Output& output, const Element& e, OSType type, BigWriter& data); // under the entry's number and name

void MakeCursor(const Element& e, Output& output);
void MakeIcon(const Element& e, Output& output);
