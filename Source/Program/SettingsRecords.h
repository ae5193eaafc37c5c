// Records of fixed size in the user's settings file, and their fields. Numbers stand in native order, as the resource
// manager hands them out.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/RecordLayouts.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// Empty unless there is a record of this size; one of another size is removed. An older one may be shorter.
std::vector<uint8_t> LoadRecord(ResType type, int16_t id, size_t size, bool may_be_older = false);
void WriteRecord(ResType type, int16_t id, std::span<const uint8_t> bytes, const std::string& name = {});

// The width of the numbers that a field is made of; of text 1, of points and rectangles 2.
template <class T>
constexpr size_t kNumberWidth = std::is_arithmetic_v<T> || std::is_enum_v<T> ? sizeof(T)
                                : std::is_same_v<T, std::string>             ? 1
                                                                             : sizeof(int16_t);
template <class T, size_t Count>
constexpr size_t kNumberWidth<T[Count]> = kNumberWidth<T>;

// How many values fill a record of this type: its members, and each element of an array.
struct AnyValue {
    template <class T>
    operator T() const;
};
template <class Record, class... Values>
constexpr size_t CountValues() {
    if constexpr (requires { Record{Values()..., AnyValue()}; })
        return CountValues<Record, Values..., AnyValue>();
    else
        return sizeof...(Values);
}

// Whether the fields that `visit` hands to its argument lie within a record of this size, and none over another; and
// whether their numbers stand in the layout by which the file keeps them, `NumbersOf('TYPE')`. With a type of record
// they must be all its members. A static_assert below each layout asks it, since readers and writers trust the places.
template <class Record = void, class Visit>
constexpr bool FieldsFit(size_t size, std::optional<std::string_view> numbers, Visit visit) {
    std::vector<uint8_t> taken(size);
    bool fit = true;
    size_t values = 0;
    visit([&]<class T>(size_t offset, const T&, size_t length = sizeof(T)) {
        for (size_t at = offset; at < offset + length; ++at)
            fit = fit && at < size && !std::exchange(taken[at], 1);
        constexpr size_t kWidth = kNumberWidth<T>;
        for (size_t at = offset; numbers && kWidth > 1 && at < offset + length; at += kWidth)
            fit = fit && HasNumber(*numbers, at, kWidth);
        values += std::is_array_v<T> ? std::extent_v<T> : 1;
    });
    if constexpr (!std::is_void_v<Record>) fit = fit && values == CountValues<Record>();
    return fit;
}

// A record's layout is one function that visits each field with its place; these two read and write with it.
struct FieldReader {
    const uint8_t* record;
    size_t length = SIZE_MAX; // what lies beyond it stays as it is

    template <class T>
    void operator()(size_t offset, T& value) const {
        if (offset + sizeof value <= length) std::memcpy(&value, record + offset, sizeof value);
    }
    void operator()(size_t offset, bool& value) const {
        if (offset < length) value = record[offset] != 0;
    }
    // Texts end with a zero, or with their field.
    void operator()(size_t offset, std::string& text, size_t size) const {
        if (offset + size > length) return;
        const char* start = reinterpret_cast<const char*>(record + offset);
        text.assign(start, strnlen(start, size - 1));
    }
};

struct FieldWriter {
    uint8_t* record;

    template <class T>
    void operator()(size_t offset, const T& value) const {
        std::memcpy(record + offset, &value, sizeof value);
    }
    void operator()(size_t offset, const std::string& text, size_t size) const {
        std::memcpy(record + offset, text.data(), std::min(text.size(), size - 1));
    }
};

// Hands `visit` a reader of the record, if there is one. In one from before fields were added behind, those keep their
// defaults. For settings that make sense one by one; where a part would not, LoadRecord gives all or nothing.
template <class Visit>
bool LoadFields(ResType type, int16_t id, size_t size, Visit visit) {
    const std::vector<uint8_t> record = LoadRecord(type, id, size, true);
    if (!record.empty()) visit(FieldReader{record.data(), record.size()});
    return !record.empty();
}
