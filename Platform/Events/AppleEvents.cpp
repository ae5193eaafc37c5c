/*
 * Keeps lists and Apple events as rows of items in a handle, converts files between paths and file
 * references, and brings events to the program's handlers. An event to be delivered is copied into
 * `pending` under a number, and a carrier event with that number goes into the ordinary queue.
 * AEProcessAppleEvent later takes the bytes out by the number, rebuilds the event and calls the
 * first handler that fits. Files, quit requests and other news from the desktop take the same way.
 */
#include "Platform/Events/AppleEvents.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Process.h"
#include "Platform/Events/EventInternals.h"

#include <cstring>

namespace {

// Lists, records and events are rows of items, one after the other in the descriptor's handle.
struct ItemHead {
    // 0 for the items of a list, which have no names.
    AEKeyword keyword = 0;
    DescType type = 0;
    // Bytes of data after the head. Rows are not padded, so a following head may lie at an odd
    // address and has to be copied out with memcpy.
    uint32_t size = 0;
    uint32_t asked = 0; // an item of an event that somebody has read
};

constexpr AEKeyword kEventClassItem = 'evcl';
constexpr AEKeyword kEventIDItem = 'evid';
constexpr OSType kTabletDriver = 'WaCM';

// The head is a copy, but `data` points into the row's handle. It is good until the handle is
// resized or disposed of.
struct Item {
    ItemHead head;
    uint8_t* data = nullptr;
    // Writes to the row itself, as the head here is a copy. `data` must therefore lie right behind
    // a head in a row.
    void MarkAsked() const {
        const uint32_t asked = 1;
        std::memcpy(data - sizeof(ItemHead) + offsetof(ItemHead, asked), &asked, sizeof asked);
    }
};

bool IsRow(DescType type) { return type == typeAEList || type == typeAppleEvent; }

// Walks the row from its start and gives nothing for null or for a descriptor that is no row.
std::vector<Item> ItemsOf(const AEDesc* row) {
    std::vector<Item> items;
    if (!row || !IsRow(row->descriptorType)) return items;
    std::span<uint8_t> rest = HandleBytes(row->dataHandle);
    while (rest.size() >= sizeof(ItemHead)) {
        Item item;
        std::memcpy(&item.head, rest.data(), sizeof item.head);
        rest = rest.subspan(sizeof item.head);
        // An item that claims more bytes than are left ends the walk; the items before it still
        // count.
        if (rest.size() < item.head.size) break;
        item.data = rest.data();
        rest = rest.subspan(item.head.size);
        items.push_back(item);
    }
    return items;
}

// The result points into `items`, which must outlive it. Of several items with the same keyword
// the first is found.
const Item* FindItem(const std::vector<Item>& items, AEKeyword keyword) {
    const auto found = std::ranges::find(items, keyword, [](const Item& item) { return item.head.keyword; });
    return found == items.end() ? nullptr : &*found;
}

// Adds at the end without looking for the same keyword, so an earlier item keeps precedence in
// FindItem. `data` must not point into this row, because growing the handle may move it.
OSErr Append(AEDesc* row, AEKeyword keyword, DescType type, const void* data, size_t size) {
    if (!IsRow(row->descriptorType)) return errAEWrongDataType;
    const int32_t before = GetHandleSize(row->dataHandle);
    const ItemHead head{keyword, type, static_cast<uint32_t>(size), 0};
    SetHandleSize(row->dataHandle, before + static_cast<int32_t>(sizeof head + size));
    if (const OSErr error = MemError(); error != noErr) return error;
    // Looked up after the resize, since the block may have moved.
    uint8_t* place = HandleBytes(row->dataHandle).data() + before;
    std::memcpy(place, &head, sizeof head);
    // Empty data may come with a null pointer.
    if (size) std::memcpy(place + sizeof head, data, size);
    return noErr;
}

template <class T>
std::vector<uint8_t> BytesOf(const T& value) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
    return {bytes, bytes + sizeof value};
}

// Files travel as paths and are handed out in the form that is asked for.
std::optional<std::vector<uint8_t>> Converted(const Item& item, DescType wanted) {
    // Same type or any type: the bytes go out untouched, whatever they are. This is also how a
    // nested list comes back whole.
    if (wanted == item.head.type || wanted == typeWildCard) return std::vector(item.data, item.data + item.head.size);
    std::string path;
    if (item.head.type == typeUTF8Text || item.head.type == typeCString) {
        // Text is taken as a path; every other conversion goes through a path as well.
        path.assign(reinterpret_cast<const char*>(item.data), item.head.size);
    } else if (item.head.type == typeFSRef && item.head.size == sizeof(FSRef)) {
        FSRef ref;
        std::memcpy(&ref, item.data, sizeof ref);
        path = PathFromRef(ref);
    } else if (item.head.type == typeFSS && item.head.size == sizeof(FSSpec)) {
        FSSpec spec;
        std::memcpy(&spec, item.data, sizeof spec);
        path = PathFromSpec(spec);
    } else {
        return {};
    }
    // No closing zero is added, so callers must go by the size.
    if (wanted == typeUTF8Text || wanted == typeCString) return std::vector<uint8_t>(path.begin(), path.end());
    FSRef ref;
    if (wanted == typeFSRef && RefFromPath(path, &ref) == noErr) return BytesOf(ref);
    FSSpec spec;
    if (wanted == typeFSS && SpecFromPath(path, &spec) == noErr) return BytesOf(spec);
    return {};
}

// Reports the full size even when the buffer is smaller: 10 bytes into a buffer of 4 copies 4,
// reports 10 and still returns noErr. Without a buffer it can be used to ask for the size.
OSErr HandOut(const Item& item, DescType wanted, DescType* actual, void* data, size_t size, size_t* actualSize) {
    const auto converted = Converted(item, wanted);
    if (!converted) return errAECoercionFail;
    if (actual) *actual = wanted == typeWildCard ? item.head.type : wanted;
    if (actualSize) *actualSize = converted->size();
    if (data) std::memcpy(data, converted->data(), std::min(size, converted->size()));
    return noErr;
}

// A class or ID of typeWildCard fits every event; `data` is handed back to the procedure as it
// came.
struct Handler {
    AEEventClass eventClass;
    AEEventID id;
    AEEventHandlerUPP procedure;
    intptr_t data;
};
std::vector<Handler>& EventHandlers() {
    static std::vector<Handler> handlers;
    return handlers;
}

// Events that wait for AEProcessAppleEvent, by the number in the classic record's message.
struct {
    std::map<uint32_t, std::vector<uint8_t>> events;
    // Raised before use, so the first event gets number 1.
    uint32_t last = 0;
} pending;

// Names of parameters on the carrier: the number in `pending`, the place of a drop, and the mark
// that files are inside.
constexpr OSType kPendingNumber = 'penr';
constexpr OSType kDroppedAt = 'drop';
constexpr OSType kWithFiles = 'file';

// Copies the event's bytes, so the caller may dispose of the event at once. The carrier must then
// be queued, or the copy stays in `pending`.
OwnedEvent EventCarrying(const AppleEvent* event) {
    const std::span<uint8_t> bytes = HandleBytes(event->dataHandle);
    pending.events[++pending.last].assign(bytes.begin(), bytes.end());
    OwnedEvent carrier = MakeEvent(kEventClassAppleEvent, kEventAppleEvent);
    SetParameter(carrier.get(), kPendingNumber, typeUInt32, pending.last);
    return carrier;
}

// The caller disposes of the event.
AppleEvent CoreEvent(AEEventID id) {
    AppleEvent event;
    AECreateAppleEvent(kCoreEventClass, id, nullptr, kAutoGenerateReturnID, kAnyTransactionID, &event);
    return event;
}

} // namespace

// --- Descriptors

OSErr AECreateDesc(DescType type, const void* data, size_t size, AEDesc* descriptor) {
    // The type is set after the handle exists, so a failed call leaves typeNull.
    descriptor->descriptorType = typeNull;
    const OSErr error = PtrToHand(data, &descriptor->dataHandle, static_cast<int32_t>(size));
    if (error == noErr) descriptor->descriptorType = type;
    return error;
}

OSErr AEDisposeDesc(AEDesc* descriptor) {
    DisposeHandle(descriptor->dataHandle);
    *descriptor = {};
    return noErr;
}

// For a list or an event this counts the item heads too.
size_t AEGetDescDataSize(const AEDesc* descriptor) { return HandleBytes(descriptor->dataHandle).size(); }

// A short buffer gets the beginning without an error; AEGetDescDataSize tells the size needed.
OSErr AEGetDescData(const AEDesc* descriptor, void* data, size_t size) {
    const std::span<uint8_t> bytes = HandleBytes(descriptor->dataHandle);
    std::memcpy(data, bytes.data(), std::min(size, bytes.size()));
    return noErr;
}

OSErr AECreateList(AEDescList* list) { return AECreateDesc(typeAEList, nullptr, 0, list); }
OSErr AEPutPtr(AEDescList* list, DescType type, const void* data, size_t size) {
    return Append(list, 0, type, data, size);
}

OSErr AECountItems(const AEDescList* list, int32_t* count) {
    // An event is a row too, but is refused here.
    if (list->descriptorType != typeAEList) return errAEWrongDataType;
    *count = static_cast<int32_t>(ItemsOf(list).size());
    return noErr;
}

OSErr AEGetNthPtr(const AEDescList* list, int32_t index, DescType wanted, AEKeyword* keyword, DescType* actual,
                  void* data, size_t size, size_t* actualSize) {
    const std::vector<Item> items = ItemsOf(list);
    // Indexes start at 1.
    if (index < 1 || index > static_cast<int32_t>(items.size())) return errAEIllegalIndex;
    const Item& item = items[index - 1];
    if (keyword) *keyword = item.head.keyword;
    return HandOut(item, wanted, actual, data, size, actualSize);
}

// --- Events

OSErr AECreateAppleEvent(AEEventClass eventClass, AEEventID id, const AEAddressDesc* target, int16_t, int32_t,
                         AppleEvent* event) {
    if (const OSErr error = AECreateDesc(typeAppleEvent, nullptr, 0, event); error != noErr) return error;
    // Class and ID are ordinary items at the front of the row, and the address follows as 'addr',
    // where AESend looks for it.
    Append(event, kEventClassItem, typeKeyword, &eventClass, sizeof eventClass);
    OSErr error = Append(event, kEventIDItem, typeKeyword, &id, sizeof id);
    if (target && error == noErr) error = AEPutParamDesc(event, 'addr', target);
    return error;
}

OSErr AEGetParamDesc(const AppleEvent* event, AEKeyword keyword, DescType wanted, AEDesc* descriptor) {
    *descriptor = {};
    const std::vector<Item> items = ItemsOf(event);
    const Item* item = FindItem(items, keyword);
    if (!item) return errAEDescNotFound;
    // Marked before the conversion, so a parameter counts as read even if it cannot be had in the
    // wanted type.
    item->MarkAsked();
    // A single value asked for as a list comes back as a list of one, so handlers can loop over
    // files in either case.
    if (wanted == typeAEList && item->head.type != typeAEList) {
        const OSErr error = AECreateList(descriptor);
        return error ? error : AEPutPtr(descriptor, item->head.type, item->data, item->head.size);
    }
    const auto converted = Converted(*item, wanted);
    if (!converted) return errAECoercionFail;
    return AECreateDesc(wanted == typeWildCard ? item->head.type : wanted, converted->data(), converted->size(),
                        descriptor);
}

OSErr AEPutParamDesc(AppleEvent* event, AEKeyword keyword, const AEDesc* descriptor) {
    // The descriptor's bytes become the data of one item, which is how a list nests in an event.
    // They are copied, and the descriptor stays the caller's.
    const std::span<uint8_t> bytes = HandleBytes(descriptor->dataHandle);
    return Append(event, keyword, descriptor->descriptorType, bytes.data(), bytes.size());
}

OSErr AEPutParamPtr(AppleEvent* event, AEKeyword keyword, DescType type, const void* data, size_t size) {
    return Append(event, keyword, type, data, size);
}

OSErr AEGetAttributePtr(const AppleEvent* event, AEKeyword keyword, DescType wanted, DescType* actual, void* data,
                        size_t size, size_t* actualSize) {
    const std::vector<Item> items = ItemsOf(event);
    // Reading by keyword here leaves no mark, unlike AEGetParamDesc.
    if (keyword != keyMissedKeywordAttr) {
        const Item* item = FindItem(items, keyword);
        return item ? HandOut(*item, wanted, actual, data, size, actualSize) : OSErr{errAEDescNotFound};
    }
    // Finds the first parameter that nobody has read and hands out its keyword. Class, ID and
    // address are no parameters and are passed over.
    for (const Item& item : items) {
        if (item.head.asked || item.head.keyword == kEventClassItem || item.head.keyword == kEventIDItem ||
            item.head.keyword == 'addr')
            continue;
        // An item made up on the spot, so that HandOut can deliver the keyword like any other
        // value. It lies in no row and must not be marked.
        Item missed{{0, typeKeyword, sizeof(AEKeyword), 0}, nullptr};
        AEKeyword name = item.head.keyword;
        missed.data = reinterpret_cast<uint8_t*>(&name);
        return HandOut(missed, wanted, actual, data, size, actualSize);
    }
    // For the missed keyword this is the good answer: everything has been read.
    return errAEDescNotFound;
}

OSErr AESend(const AppleEvent* event, AppleEvent* reply, int32_t, int16_t, int32_t, void*, void*) {
    // Events are not answered here, so the reply stays empty.
    if (reply) *reply = {};
    const std::vector<Item> items = ItemsOf(event);
    if (items.empty()) return errAEWrongDataType;
    const Item* address = FindItem(items, 'addr');
    // Of programs addressed by signature only the tablet driver is known, and any event to it
    // repeats the proximity event.
    if (address && address->head.type == typeApplSignature) {
        OSType signature = 0;
        std::memcpy(&signature, address->data, std::min<size_t>(sizeof signature, address->head.size));
        if (signature != kTabletDriver) return procNotFound;
        RepeatProximity();
        return noErr;
    }
    // Everything else goes to this program's own queue. noErr means queued, not handled.
    QueueEvent(EventCarrying(event));
    return noErr;
}

OSErr AEInstallEventHandler(AEEventClass eventClass, AEEventID id, AEEventHandlerUPP handler, intptr_t data, bool) {
    // One handler for each pair of class and ID: a new one replaces the old and moves to the end
    // of the search order.
    std::erase_if(EventHandlers(), [=](const Handler& old) { return old.eventClass == eventClass && old.id == id; });
    EventHandlers().push_back({eventClass, id, handler, data});
    return noErr;
}

// While the program asks about unsaved work, another wish to quit says nothing new.
static bool answersQuit = false;

bool DesktopEndsProgram() { return answersQuit; }

OSErr AEProcessAppleEvent(const EventRecord* record) {
    // Takes the bytes out of `pending`, so an event is handled once, even if its handler fails.
    const auto waiting = pending.events.extract(static_cast<uint32_t>(record->message));
    if (record->what != kHighLevelEvent || waiting.empty()) return errAEEventNotHandled;
    AppleEvent event, reply;
    if (const OSErr error = AECreateDesc(typeAppleEvent, waiting.mapped().data(), waiting.mapped().size(), &event);
        error != noErr)
        return error;
    AEEventClass eventClass = 0;
    AEEventID id = 0;
    AEGetAttributePtr(&event, kEventClassItem, typeKeyword, nullptr, &eventClass, sizeof eventClass, nullptr);
    AEGetAttributePtr(&event, kEventIDItem, typeKeyword, nullptr, &id, sizeof id, nullptr);
    AECreateAppleEvent(kCoreEventClass, kAEAnswer, nullptr, kAutoGenerateReturnID, kAnyTransactionID, &reply);
    // The first fit in order of installation wins, so a wildcard installed earlier goes before an
    // exact handler installed later.
    const auto handler = std::ranges::find_if(EventHandlers(), [=](const Handler& candidate) {
        return (candidate.eventClass == eventClass || candidate.eventClass == typeWildCard) &&
               (candidate.id == id || candidate.id == typeWildCard);
    });
    struct Answering { // also when the handler fails
        AppleEvent &event, &reply;
        // Must be read before the flag is set below. Restoring the old value, not false, keeps the
        // flag up when a quit handler's dialog processes another event meanwhile.
        bool before = answersQuit;
        ~Answering() {
            answersQuit = before;
            AEDisposeDesc(&event);
            AEDisposeDesc(&reply);
        }
    } const answering{event, reply};
    answersQuit |= id == kAEQuitApplication;
    if (handler == EventHandlers().end()) return errAEEventNotHandled;
    // The handler may fill the reply, but it is disposed of on return and goes nowhere.
    return handler->procedure(&event, &reply, handler->data);
}

// Searches `pending`, where the bytes lie, and not the queue, rebuilding each event to read its
// ID.
bool IsAppleEventWaiting(AEEventID id) {
    constexpr EventTypeSpec kAny{kEventClassAppleEvent, kEventAppleEvent};
    FindQueuedEvent(1, &kAny); // takes in what has come since the program last waited
    return std::ranges::any_of(pending.events, [id](const auto& waiting) {
        AppleEvent event;
        AEEventID itsID = 0;
        if (AECreateDesc(typeAppleEvent, waiting.second.data(), waiting.second.size(), &event) != noErr) return false;
        AEGetAttributePtr(&event, kEventIDItem, typeKeyword, nullptr, &itsID, sizeof itsID, nullptr);
        AEDisposeDesc(&event);
        return itsID == id;
    });
}

// --- What comes from the desktop

uintptr_t MessageOfAppleEvent(EventRef event) { return EventParameter<uint32_t>(event, kPendingNumber, typeUInt32); }

void FilesArrived(const std::vector<std::string>& paths, bool dropped, Point where) {
    AppleEvent event = CoreEvent(kAEOpenDocuments);
    AEDescList files;
    AECreateList(&files);
    for (const std::string& path : paths)
        AEPutPtr(&files, typeUTF8Text, path.data(), path.size());
    // Copies the list into the event, so both are disposed of separately below.
    AEPutParamDesc(&event, keyDirectObject, &files);
    OwnedEvent carrier = EventCarrying(&event);
    // Lets HoldsFiles recognise the carrier without unpacking the event.
    SetParameter(carrier.get(), kWithFiles, typeUInt32, uint32_t{1});
    // Set for drops alone; TakeDroppedFiles goes by its presence.
    if (dropped) carrier->SetPlace(kDroppedAt, where.h, where.v);
    AEDisposeDesc(&files);
    AEDisposeDesc(&event);
    QueueEvent(std::move(carrier));
}

namespace {

void QueueCoreEvent(AEEventID id) {
    AppleEvent event = CoreEvent(id);
    QueueEvent(EventCarrying(&event));
    AEDisposeDesc(&event);
}

} // namespace

void QuitRequested() {
    // Without this test, repeated wishes to quit would queue up behind the open question.
    if (!answersQuit) QueueCoreEvent(kAEQuitApplication);
}
void ScreensChanged() { QueueCoreEvent(kAESystemConfigNotice); }

void ProgramStarted() {
    // If the program was started with files, their event is already pending and takes the place of
    // the plain start.
    if (pending.events.empty()) QueueCoreEvent(kAEOpenApplication);
}

static bool filesAreHeld = false;

void HoldFiles(bool hold) {
    // Acts just on the change from held to free, when the events passed over must be looked at
    // again.
    if (std::exchange(filesAreHeld, hold) && !hold) LookAtAllEvents();
}

bool HoldsFiles(const CarbonEvent& event) {
    const auto hasFiles = [](const auto& parameter) { return parameter.name == kWithFiles; };
    return filesAreHeld && std::ranges::any_of(event.parameters, hasFiles);
}

// Offers dropped files to DropFiles at the place of the drop. On false the bytes stay in
// `pending`, so the event can still be processed as a request to open documents.
bool TakeDroppedFiles(EventRef event) {
    Point where;
    if (GetEventParameter(event, kDroppedAt, typeQDPoint, nullptr, sizeof where, nullptr, &where) != noErr)
        return false;
    const auto waiting = pending.events.find(static_cast<uint32_t>(MessageOfAppleEvent(event)));
    if (waiting == pending.events.end()) return false;
    AppleEvent request;
    AEDescList files;
    AECreateDesc(typeAppleEvent, waiting->second.data(), waiting->second.size(), &request);
    AEGetParamDesc(&request, keyDirectObject, typeAEList, &files);
    std::vector<std::string> paths;
    // The items are read as text without a conversion, relying on FilesArrived storing paths.
    for (const Item& item : ItemsOf(&files))
        paths.emplace_back(reinterpret_cast<char*>(item.data), item.head.size);
    AEDisposeDesc(&files);
    AEDisposeDesc(&request);
    if (!DropFiles(paths, where)) return false;
    // Erased by number and not through `waiting`, which holds even if the entry went away while
    // DropFiles ran. Left in place, the files would be opened a second time.
    pending.events.erase(static_cast<uint32_t>(MessageOfAppleEvent(event)));
    return true;
}
