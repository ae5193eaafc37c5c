// A list of content from which one item is chosen: brush categories, variants, papers. Menus and palettes show it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

class ItemSelector {
public:
    struct Cell {
        std::string key;          // by which the item is found; all texts are in Mac Roman
        std::string display_name; // empty: the key is shown
        std::string picture;      // path of the file, if any
    };

    virtual ~ItemSelector() = default;

    // Reads the items anew.
    virtual void ResetData() = 0;
    // Applies the selected item; to be called after a change of the selection that means it.
    virtual void OnSelectionChanged() = 0;

    int GetCellCount() const { return static_cast<int>(cells.size()); }
    const Cell* GetCell(int i) const { return i >= 0 && i < GetCellCount() ? &cells[static_cast<size_t>(i)] : nullptr; }
    // Empty when there is no such cell.
    std::string GetKey(int i) const { return GetCell(i) ? GetCell(i)->key : std::string(); }
    std::string GetDisplayName(int i) const {
        const Cell* cell = GetCell(i);
        return !cell ? std::string() : cell->display_name.empty() ? cell->key : cell->display_name;
    }
    int GetIndexByKey(const std::string& key) const { return IndexOf(std::ranges::find(cells, key, &Cell::key)); }
    int GetIndexByName(const std::string& name) const {
        return IndexOf(std::ranges::find(cells, name, &Cell::display_name));
    }

    int GetSelectedIndex() const { return selected; }
    std::string GetSelectedKey() const { return GetKey(selected); }
    std::string GetSelectedDisplayName() const { return GetDisplayName(selected); }
    // False, with the selection as it was, when there is no such cell.
    bool SelectByIndex(int i) {
        if (!GetCell(i)) return false;
        selected = i;
        return true;
    }
    bool SelectByKey(const std::string& key) { return SelectByIndex(GetIndexByKey(key)); }

protected:
    // The selection stays where it was if there is still a cell.
    void SetCells(std::vector<Cell> items) {
        cells = std::move(items);
        if (selected >= GetCellCount()) selected = 0;
    }

private:
    int IndexOf(std::vector<Cell>::const_iterator cell) const {
        return cell == cells.end() ? -1 : static_cast<int>(cell - cells.begin());
    }

    std::vector<Cell> cells;
    int selected = 0;
};
