// Streams over bytes in memory: numbers and strings as text, or in big-endian order.
#pragma once

#include "Platform/Basics/Endian.h"
#include "Source/Core/Qz/ByteString.h"

#include <cstddef>
#include <span>
#include <type_traits>

enum TQzStreamState : uint32_t { kStreamGood = 0, kStreamEnd = 1, kStreamFailed = 2 };

// The buffer belongs to the caller. Reading past the end sets kStreamEnd, anything impossible kStreamFailed; get, read,
// write and seek begin with a good state.
class TQzstrstream {
public:
    TQzstrstream(std::span<char> buffer, bool writable) : buffer(buffer), writable(writable) {}
    virtual ~TQzstrstream() = default;

    uint32_t state() const { return flags; }
    void clear(uint32_t newState = kStreamGood) { flags = newState; }
    uint32_t changestate(uint32_t bits) { return flags |= bits; }
    bool good() const { return flags == 0; }
    bool eof() const { return flags & kStreamEnd; }
    bool fail() const { return flags & kStreamFailed; }

    int32_t tell() const { return static_cast<int32_t>(position); }
    // From the start (0), from the position (1), or back from the end (2).
    void seek(int32_t offset, int direction = 0);
    bool get(char& c);
    void put(char c) { write(&c, 1); }
    void putback(char c);
    uint32_t read(void* destination, uint32_t count); // the bytes read
    void write(const void* source, uint32_t count);

protected:
    // Asked to make room when the buffer is full; a stream that keeps its data elsewhere empties it here.
    virtual void FlushBuffer() { changestate(kStreamFailed); }

    std::span<char> buffer;
    bool writable;
    size_t position = 0;
    uint32_t flags = kStreamGood;
};

// Numbers and words separated by blanks. Nothing separates written values by itself.
class TQzTextStream : public TQzstrstream {
public:
    using TQzstrstream::TQzstrstream;

    TQzTextStream& operator>>(int32_t& value);
    TQzTextStream& operator>>(uint32_t& value);
    TQzTextStream& operator>>(int16_t& value);
    TQzTextStream& operator>>(uint16_t& value);
    TQzTextStream& operator>>(double& value);
    TQzTextStream& operator>>(float& value);
    TQzTextStream& operator>>(char& value);
    TQzTextStream& operator>>(bool& value);      // whether there was anything but blanks
    TQzTextStream& operator>>(TQzString& value); // a word, or text between double quotes; at most 256 characters
    void readWord(char* destination, uint32_t size);

    TQzTextStream& operator<<(int32_t value);
    TQzTextStream& operator<<(uint32_t value);
    TQzTextStream& operator<<(double value);
    TQzTextStream& operator<<(float value);
    TQzTextStream& operator<<(char value);
    TQzTextStream& operator<<(const char* value);
    TQzTextStream& operator<<(const TQzString& value); // between double quotes

    using Manipulator = TQzTextStream& (*)(TQzTextStream&);
    TQzTextStream& operator>>(Manipulator manipulate) { return manipulate(*this); }
    TQzTextStream& operator<<(Manipulator manipulate) { return manipulate(*this); }

private:
    char skipBlanks();
    bool readDigits(char& c, uint32_t& value);
    void leave(char terminator);
};

// Big-endian numbers, and strings behind a length of one byte, or of four when the string can hold 256 bytes or more.
class TQzByteSwapStream : public TQzstrstream {
public:
    explicit TQzByteSwapStream(std::span<char> buffer) : TQzstrstream(buffer, true) {}

    // A value that is cut off is 0 and fails the stream.
    template <class T>
    requires std::is_arithmetic_v<T> TQzByteSwapStream& operator>>(T& value) {
        char bytes[sizeof(T)];
        const bool whole = read(bytes, sizeof(T)) == sizeof(T);
        if (!whole) changestate(kStreamFailed);
        value = whole ? GetBig<T>(bytes) : T{};
        return *this;
    }
    template <class T>
    requires std::is_arithmetic_v<T> TQzByteSwapStream& operator<<(T value) {
        char bytes[sizeof(T)];
        PutBig<T>(bytes, value);
        write(bytes, sizeof(T));
        return *this;
    }
    TQzByteSwapStream& operator>>(TQzString& value);
    TQzByteSwapStream& operator<<(const TQzString& value);
};
