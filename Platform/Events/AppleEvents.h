// Requests to the program: open these files, print them, quit; and descriptors, the typed values that such requests
// carry. Requests come from the desktop or from the program itself, and always through the queue.
#pragma once

#include "Platform/Events/EventQueue.h"

#include <string>

using DescType = OSType;
using AEKeyword = OSType;
using AEEventClass = OSType;
using AEEventID = OSType;

struct AEDesc {
    DescType descriptorType = 'null';
    Handle dataHandle = nullptr;
};
using AEDescList = AEDesc;
using AERecord = AEDesc;
using AEAddressDesc = AEDesc;
using AppleEvent = AEDesc;

enum : OSType {
    kCoreEventClass = 'aevt',
    kAEOpenApplication = 'oapp',
    kAEReopenApplication = 'rapp',
    kAEOpenDocuments = 'odoc',
    kAEPrintDocuments = 'pdoc',
    kAEQuitApplication = 'quit',
    kAEAnswer = 'ansr',
    kAESystemConfigNotice = 'cnfg', // the screen has another size
    keyDirectObject = '----',
    keyErrorNumber = 'errn',
    keyMissedKeywordAttr = 'miss',
    typeNull = 'null',
    typeAEList = 'list',
    typeAppleEvent = 'aevt',
    typeWildCard = '****',
    typeFSRef = 'fsrf',
    typeFSS = 'fss ',
    typeCString = 'cstr',
    typeUTF8Text = 'utf8',
    typeAlias = 'alis',
    typeProcessSerialNumber = 'psn ',
    typeKeyword = 'keyw',
    typeApplSignature = 'sign',
};
enum : OSErr {
    errAECoercionFail = -1700,
    errAEDescNotFound = -1701,
    errAEWrongDataType = -1703,
    errAEEventNotHandled = -1708,
    errAEParamMissed = -1715,
    errAEIllegalIndex = -1719,
    errOSAScriptError = -1753,
    userCanceledErr = -128,
};
inline constexpr int16_t kAutoGenerateReturnID = -1;
inline constexpr int32_t kAnyTransactionID = 0;
inline constexpr int32_t kAENoReply = 1;
inline constexpr int16_t kAENormalPriority = 0;

// --- Descriptors

OSErr AECreateDesc(DescType type, const void* data, size_t size, AEDesc* descriptor);
OSErr AEDisposeDesc(AEDesc* descriptor); // makes it null
size_t AEGetDescDataSize(const AEDesc* descriptor);
OSErr AEGetDescData(const AEDesc* descriptor, void* data, size_t size);
OSErr AECountItems(const AEDescList* list, int32_t* count);
// `index` from 1. 'fsrf', 'fss ', 'utf8' and 'cstr' of a file turn into each other.
OSErr AEGetNthPtr(const AEDescList* list, int32_t index, DescType wanted, AEKeyword* keyword, DescType* actual,
                  void* data, size_t size, size_t* actualSize);
OSErr AECreateList(AEDescList* list);
OSErr AEPutPtr(AEDescList* list, DescType type, const void* data, size_t size); // at the end

// --- Events

OSErr AECreateAppleEvent(AEEventClass eventClass, AEEventID id, const AEAddressDesc* target, int16_t returnID,
                         int32_t transaction, AppleEvent* event);
OSErr AEGetParamDesc(const AppleEvent* event, AEKeyword keyword, DescType wanted, AEDesc* descriptor);
OSErr AEPutParamDesc(AppleEvent* event, AEKeyword keyword, const AEDesc* descriptor);
OSErr AEPutParamPtr(AppleEvent* event, AEKeyword keyword, DescType type, const void* data, size_t size);
OSErr AEGetAttributePtr(const AppleEvent* event, AEKeyword keyword, DescType wanted, DescType* actual, void* data,
                        size_t size, size_t* actualSize);
// An event to the program itself is queued, never handled inside the call. One to the tablet driver makes the pen's
// last proximity event come again. Nobody else is there to receive any.
OSErr AESend(const AppleEvent* event, AppleEvent* reply, int32_t mode, int16_t priority, int32_t timeout, void* idle,
             void* filter);

using AEEventHandlerUPP = OSErr (*)(const AppleEvent* event, AppleEvent* reply, intptr_t data);
OSErr AEInstallEventHandler(AEEventClass eventClass, AEEventID id, AEEventHandlerUPP handler, intptr_t data,
                            bool system);
OSErr AEProcessAppleEvent(const EventRecord* event);
// Files that the desktop hands over wait until they aren't held any more.
void HoldFiles(bool hold);
// Whether one waits to be processed, like files that the desktop handed over while a dialog was open.
bool IsAppleEventWaiting(AEEventID id);
// Whether the program ends because the desktop wishes it, whatever its user is doing.
bool DesktopEndsProgram();
