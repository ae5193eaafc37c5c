// A control that shows rows of items by number: the program answers for their texts and may draw them itself.
#pragma once

#include "Platform/Controls/HIView.h"

using DataBrowserItemID = uint32_t;
using DataBrowserPropertyID = uint32_t;
using DataBrowserItemNotification = uint32_t;
struct DataBrowserItemData;
using DataBrowserItemDataRef = DataBrowserItemData*;

inline constexpr DataBrowserItemID kDataBrowserNoItem = 0;
inline constexpr OSStatus errDataBrowserPropertyNotSupported = -4979;
inline constexpr OSStatus errDataBrowserItemNotFound = -4971;

enum : DataBrowserPropertyID {
    kDataBrowserItemIsActiveProperty = 1,
    kDataBrowserItemIsSelectableProperty = 2,
    kDataBrowserItemIsEditableProperty = 3,
    kDataBrowserItemIsContainerProperty = 4,
};
enum : DataBrowserItemNotification {
    kDataBrowserItemSelected = 5,
    kDataBrowserItemDeselected = 6,
    kDataBrowserItemDoubleClicked = 7,
    kDataBrowserContainerOpened = 8,
};

struct DataBrowserCallbacks {
    uint32_t version = 0;
    // Answers through the SetDataBrowserItemData calls; with `setValue` a change of the user's.
    OSStatus (*itemDataCallback)(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID property,
                                 DataBrowserItemDataRef data, bool setValue) = nullptr;
    bool (*itemCompareCallback)(ControlRef browser, DataBrowserItemID one, DataBrowserItemID two,
                                DataBrowserPropertyID sortProperty) = nullptr;
    // A new selection tells first of the row that lost it.
    void (*itemNotificationCallback)(ControlRef browser, DataBrowserItemID item,
                                     DataBrowserItemNotification message) = nullptr;
};

inline constexpr uint32_t kDataBrowserItemIsSelected = 1;
inline constexpr int16_t kDataBrowserNothingHit = 0;
inline constexpr int16_t kDataBrowserContentHit = 1;
inline constexpr int16_t kDataBrowserStopTracking = -1;
struct DataBrowserCustomCallbacks {
    uint32_t version = 0;
    // Draws into the current port, clipped to the rows.
    void (*drawItemCallback)(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID property,
                             uint32_t itemState, const Rect* area, int16_t depth, bool colourDevice) = nullptr;
    bool (*hitTestCallback)(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID property,
                            const Rect* area, const Rect* mouse) = nullptr;
    // Runs a whole click or drag.
    int16_t (*trackingCallback)(ControlRef browser, DataBrowserItemID item, DataBrowserPropertyID property,
                                const Rect* area, Point start, EventModifiers modifiers) = nullptr;
};

inline constexpr uint32_t kDataBrowserListView = 'lstv';
OSStatus CreateDataBrowserControl(WindowRef window, const Rect* bounds, uint32_t style, ControlRef* browser);
OSStatus SetDataBrowserCallbacks(ControlRef browser, const DataBrowserCallbacks* callbacks);
OSStatus SetDataBrowserCustomCallbacks(ControlRef browser, const DataBrowserCustomCallbacks* callbacks);

inline constexpr uint32_t kDataBrowserCustomType = 0x3F3F3F3F;
inline constexpr uint32_t kDataBrowserTextType = 'text';
// Sent to the browser for a custom row when there is no draw callback, with these parameters. The context and the
// rectangle are in the view's coordinates, y pointing down.
inline constexpr uint32_t kEventClassDataBrowser = 'hidb';
inline constexpr uint32_t kEventDataBrowserDrawCustomItem = 1;
inline constexpr OSType kEventParamDataBrowserItemID = 'dbid'; // typeUInt32
inline constexpr OSType kEventParamBounds = 'boun';            // typeHIRect
inline constexpr OSType typeHIRect = 'hirc';
struct DataBrowserListViewColumnDesc {
    DataBrowserPropertyID propertyID = 0;
    uint32_t propertyType = kDataBrowserTextType;
    uint16_t minimumWidth = 0;
    uint16_t maximumWidth = 0;
};
OSStatus AddDataBrowserListViewColumn(ControlRef browser, const DataBrowserListViewColumnDesc* column,
                                      uint32_t position);
OSStatus SetDataBrowserTableViewNamedColumnWidth(ControlRef browser, DataBrowserPropertyID column, uint16_t width);
// What stands in place of the rows when there are none.
OSStatus SetDataBrowserEmptyText(ControlRef browser, const std::string& utf8);
OSStatus SetDataBrowserTableViewRowHeight(ControlRef browser, uint16_t height);
// The column with the triangles that open a row's own rows.
OSStatus SetDataBrowserListViewDisclosureColumn(ControlRef browser, DataBrowserPropertyID column, bool expandable);
OSStatus SetDataBrowserHasScrollBars(ControlRef browser, bool horizontal, bool vertical);
OSStatus SetDataBrowserScrollPosition(ControlRef browser, uint32_t top, uint32_t left);

// Without a list of items: 1 to count.
OSStatus AddDataBrowserItems(ControlRef browser, DataBrowserItemID container, uint32_t count,
                             const DataBrowserItemID* items, DataBrowserPropertyID sortProperty);
// Without a list: all. Notifications may arrive meanwhile.
OSStatus RemoveDataBrowserItems(ControlRef browser, DataBrowserItemID container, uint32_t count,
                                const DataBrowserItemID* items, DataBrowserPropertyID sortProperty);
enum : uint32_t {
    kDataBrowserItemsAdd = 0,
    kDataBrowserItemsAssign = 1,
    kDataBrowserItemsToggle = 2,
    kDataBrowserItemsRemove = 3
};
OSStatus SetDataBrowserSelectedItems(ControlRef browser, uint32_t count, const DataBrowserItemID* items,
                                     uint32_t operation);
// From top to bottom.
std::vector<DataBrowserItemID> SelectedDataBrowserItems(ControlRef browser);
// Several rows may be selected; else one at a time.
OSStatus SetDataBrowserMultipleSelection(ControlRef browser, bool multiple);

// Answers of an item data callback.
OSStatus SetDataBrowserItemDataText(DataBrowserItemDataRef data, CFStringRef text);
OSStatus SetDataBrowserItemDataBooleanValue(DataBrowserItemDataRef data, bool value);
