// The list of a folder's files in a chooser.
#pragma once

#include "Platform/Controls/DataBrowser.h"

#include <functional>
#include <string>

struct FolderItem {
    std::string name; // UTF-8
    bool isFolder = false;
    int64_t size = 0;
    int64_t modified = 0; // seconds since 1970
};

class FolderView {
public:
    // `shows` judges each file and folder by its path; `selected` and `opened` follow the user.
    struct Events {
        std::function<bool(const std::string& path, bool isFolder)> shows;
        std::function<void()> selected;
        std::function<void()> opened; // two clicks
    };
    FolderView(WindowRef window, const Rect& place, bool multiple, Events events);
    FolderView(const FolderView&) = delete;
    FolderView& operator=(const FolderView&) = delete;

    // False when the folder can't be read; the view then stays where it was.
    bool show(const std::string& folder);
    void refresh() { show(folder_); }
    const std::string& folder() const { return folder_; }
    // Selects the item of that name, if it is listed.
    void select(const std::string& name);
    std::vector<const FolderItem*> selection() const;
    std::string pathOf(const std::string& name) const;
    std::string pathOf(const FolderItem& item) const { return pathOf(item.name); }
    ControlRef control() const { return browser_; }

private:
    static OSStatus answer(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID property,
                           DataBrowserItemDataRef data, bool setValue);
    static void notify(ControlRef browser, DataBrowserItemID item, DataBrowserItemNotification message);
    static void draw(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID property, uint32_t state,
                     const Rect* area, int16_t depth, bool colourDevice);
    void drawItem(const FolderItem& item, const Rect& area) const;

    ControlRef browser_ = nullptr;
    Events events_;
    std::string folder_;
    std::vector<FolderItem> items_;
};

// "1.4 MB"
std::string ReadableSize(int64_t bytes);
std::string ReadableTime(int64_t seconds);
