// Documents for tests of selections.
#pragma once

#include "Source/Document/Undo/UndoPool.h"
#include "Source/Selections/SelectionState.h"
#include "Tests/Source/Document/Support.h"

// Selection helpers working on canvas::main_buffer, so they read the current document, not one
// passed in.
class SelectionTest : public DocumentTest {
protected:
    SelectionTest() {
        ITileManager::instance()->open_temp_file();
        redo_max_undo_vector(5);
    }

    // Setting the top byte to kUnselected starts the document with nothing selected; color should
    // leave that byte clear.
    canvas* Open(int height, int width, uint32_t color = 0xFFFFFF) {
        return DocumentTest::Open(height, width, color | kUnselected << 24);
    }

    // Takes x first, whereas GetPixel takes the row first.
    static uint32_t ByteAt(int x, int y) { return top_byte(canvas::main_buffer->color_plane->GetPixel(y, x)); }

    static std::vector<uint32_t> Bytes() {
        const canvas* doc = canvas::main_buffer;
        const Rect whole = doc->whole();
        std::vector<uint32_t> all(size_t{1} * doc->height * doc->width);
        doc->color_plane->pb_get_rect(&whole, all.data());
        std::ranges::transform(all, all.begin(), top_byte);
        return all;
    }

    // In pixels.
    static double SelectedArea() {
        // Partly selected pixels count by their share: a byte of 127 adds 128 / 255.
        double area = 0;
        for (const uint32_t byte : Bytes())
            area += (kUnselected - byte) / 255.0;
        return area;
    }
};
