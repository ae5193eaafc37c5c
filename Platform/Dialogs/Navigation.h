// The choosers for opening and saving files: folders, a list, a format pop-up, a preview area, and an area with the
// program's own items. They run until the user has chosen or given up.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/AppleEvents.h"

struct NavChooser;
using NavDialogRef = NavChooser*;
using NavContext = NavChooser*;

using NavDialogOptionFlags = uint32_t;
enum : NavDialogOptionFlags {
    kNavDefaultNavDlogOptions = 0x00E4,
    kNavNoTypePopup = 0x0001,
    kNavDontAutoTranslate = 0x0002,
    kNavDontAddTranslateItems = 0x0004,
    kNavAllFilesInPopup = 0x0010,
    kNavAllowStationery = 0x0020,
    kNavAllowPreviews = 0x0040,
    kNavAllowMultipleFiles = 0x0080,
    kNavAllowInvisibleFiles = 0x0100,
    kNavSelectDefaultLocation = 0x0400,
    kNavSelectAllReadableItem = 0x0800,
};

// An entry of the format or filter pop-up.
struct NavMenuItemSpec {
    uint16_t version = 0;
    OSType menuCreator = 0;
    OSType menuType = 0;
    Str255 menuItemName = {};
    uint8_t reserved[245] = {};
};

struct NavDialogOptions {
    uint16_t version = 0;
    NavDialogOptionFlags dialogOptionFlags = kNavDefaultNavDlogOptions;
    Point location{-1, -1}; // -1: centred
    Str255 clientName = {};
    Str255 windowTitle = {};
    Str255 actionButtonLabel = {};
    Str255 cancelButtonLabel = {};
    std::string savedFileName; // UTF-8
    std::string ownFile;       // the path of one that may be replaced without a question
    Str255 message = {};
    uint32_t preferenceKey = 0;
    std::string emptyText;                       // of a folder with nothing to show; there is a text for all
    std::vector<NavMenuItemSpec> popupExtension; // entries of the pop-up
};
OSErr NavGetDefaultDialogOptions(NavDialogOptions* options);

struct NavReplyRecord {
    uint16_t version = 0;
    bool validRecord = false;
    bool replacing = false; // the user agreed to replace the file
    bool isStationery = false;
    AEDesc selection;            // a list of 'fsrf' references in order; for saving, the folder
    std::u16string saveFileName; // for saving
    std::string path;            // the first chosen file, or the one to write, in UTF-8
};
OSErr NavDisposeReply(NavReplyRecord* reply);

// --- Messages to the program's procedure, which runs at every step

using NavEventCallbackMessage = int32_t;
enum : NavEventCallbackMessage {
    kNavCBEvent = 0,
    kNavCBCustomize = 1, // enlarge customRect to what your items need
    kNavCBStart = 2,     // add your items
    kNavCBTerminate = 3,
    kNavCBAdjustRect = 4,
    kNavCBNewLocation = 5,
    kNavCBShowDesktop = 6,
    kNavCBSelectEntry = 7,     // param: AEDescList of what is selected now
    kNavCBPopupMenuSelect = 8, // param: NavMenuItemSpec
    kNavCBAccept = 9,          // for saving, the last moment to change or refuse the name
    kNavCBCancel = 10,
    kNavCBAdjustPreview = 11, // set previewPicture for files that only the program can read
};
using NavUserAction = uint32_t;
enum : NavUserAction {
    kNavUserActionNone = 0,
    kNavUserActionCancel = 1,
    kNavUserActionOpen = 2,
    kNavUserActionSaveAs = 3,
    kNavUserActionChoose = 4,
};

struct NavEventData {
    struct {
        EventRecord* event = nullptr; // of kNavCBEvent
        void* param = nullptr;        // of the others
    } eventDataParms;
    DialogItemIndex itemHit = 0;
};
struct NavCBRec {
    uint16_t version = 0;
    NavContext context = nullptr;
    WindowRef window = nullptr;
    Rect customRect;
    Rect previewRect;
    PicHandle previewPicture = nullptr; // the chooser disposes of it
    NavEventData eventData;
    NavUserAction userAction = kNavUserActionNone;
    bool refused = false; // set it on kNavCBAccept after saying why: the chooser stays open
};
using NavEventProcPtr = void (*)(NavEventCallbackMessage message, NavCBRec* parameters, void* data);
using NavEventUPP = NavEventProcPtr;

// True when it drew into previewRect.
using NavPreviewProcPtr = bool (*)(NavCBRec* parameters, void* data);
using NavPreviewUPP = NavPreviewProcPtr;

struct NavFileOrFolderInfo {
    uint16_t version = 1;
    bool isFolder = false;
    bool visible = true;
    FInfo fileInfo;
};
using NavFilterModes = int16_t;
// Whether to list an 'fsrf' item.
using NavObjectFilterProcPtr = bool (*)(AEDesc* item, void* info, void* data, NavFilterModes mode);
using NavObjectFilterUPP = NavObjectFilterProcPtr;

// --- The choosers

struct NavTypeList {
    OSType componentSignature = 0;
    std::vector<OSType> types; // empty or '****': every file
};
// `location` may be null: the folder of the last chooser. userCanceledErr with an invalid reply when given up.
OSErr NavGetFile(AEDesc* location, NavReplyRecord* reply, NavDialogOptions* options, NavEventUPP event,
                 NavPreviewUPP preview, NavObjectFilterUPP filter, const NavTypeList* types, void* data);
// Asks before an existing file is replaced.
OSErr NavPutFile(AEDesc* location, NavReplyRecord* reply, NavDialogOptions* options, NavEventUPP event, OSType fileType,
                 OSType fileCreator, void* data);

// --- What the procedure may ask of a running chooser

using NavCustomControlMessage = int32_t;
enum : NavCustomControlMessage {
    kNavCtlShowDesktop = 0,
    kNavCtlGetLocation = 4,       // AEDesc*: the current folder as 'fsrf'
    kNavCtlSetLocation = 5,       // AEDesc*
    kNavCtlGetSelection = 6,      // AEDesc*
    kNavCtlSetSelection = 7,      // AEDesc*
    kNavCtlSelectCustomType = 15, // NavMenuItemSpec*: chooses that entry of the pop-up
    kNavCtlCancel = 19,
    kNavCtlAccept = 20,
    kNavCtlAddControlList = 21,    // Handle of a 'DITL', laid into customRect
    kNavCtlGetFirstControlID = 23, // int16_t*: items of the program count from this number + 1
    kNavCtlGetEditFileName = 29,   // std::string, UTF-8
    kNavCtlSetEditFileName = 30,   // the same
};
OSErr NavCustomControl(NavContext context, NavCustomControlMessage message, void* parameter);
// The chooser's dialog, whose items the program's own are part of.
DialogRef NavGetDialog(NavContext context);
