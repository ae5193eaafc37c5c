// Looking into native documents without opening them.
#pragma once

#include "Frameworks/Travik/Travik.h"
#include "Platform/Drawing/Images.h"

#include <fstream>

// The application's files as the framework reads them.
class CRiffDataStream : public IDataStream {
public:
    explicit CRiffDataStream(std::iostream& stream) : stream(stream) {}
    void read(void* buffer, int count) override;
    void write(const void* buffer, int count) override;
    void seek(int offset, seek_direction direction) override;
    int tellg() override;
    bool fail() override;
    void clear() override;
    void release() override { delete this; }

private:
    std::iostream& stream;
};

// False, with both numbers as they were, when the file is no document.
bool read_RIFF_size(std::iostream& stream, int16_t& rows, int16_t& columns);

// The thumbnail that the document carries, or else the preview of its resource fork; null without one.
PicHandle read_RIFF_preview(std::istream& stream, const FSSpec* file);
PicHandle getEmbeddedThumbnail(std::istream& stream);
PicHandle read_preview(const FSSpec* file);
