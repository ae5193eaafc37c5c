/*
 * Remembers a folder for each kind of file the dialogs open or save, and keeps most of them in a
 * resource between runs. Initialize gives every place a default, ReadLocations then lays the
 * stored record over it, and SaveLocations writes the record back; both use the current resource
 * file. An SFDirectory holds its volume as the negated reference number, and volume 0 means that
 * no folder is set.
 */
#include "Source/FileIO/RememberedFolders.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/UserFolders.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>

namespace {

std::unique_ptr<SavedSFState> instance;

// Where the stored record has each folder, behind its mark.
constexpr ResType kType = 'SVSF';
constexpr uint32_t kMark = 'MMMM';
// A slot is a 32-byte volume name and a 4-byte folder number, so the last one, at 868, ends at
// 904.
constexpr size_t kSize = 904, kNameSize = 32;
struct Stored {
    size_t offset;
    SFDirectory SavedSFState::*folder;
};
constexpr Stored kStored[] = {
    {4, &SavedSFState::Open},
    {40, &SavedSFState::SaveAs},
    {112, &SavedSFState::Libraries},
    {148, &SavedSFState::Friskets},
    {184, &SavedSFState::Sessions},
    {220, &SavedSFState::Movies},
    {256, &SavedSFState::ImageHose},
    {508, &SavedSFState::ColorSets},
    {544, &SavedSFState::BrushLibrary},
    {580, &SavedSFState::ColorMixerColors},
    {616, &SavedSFState::ColorMixerPad},
    {652, &SavedSFState::CustomPalettes},
    {688, &SavedSFState::BrushLooks},
    {724, &SavedSFState::Nozzles},
    {760, &SavedSFState::ImagePortfolio},
    {796, &SavedSFState::Papers},
    {832, &SavedSFState::Patterns},
    {868, &SavedSFState::KeySets},
};
// These have no slot in the record, so they start from their defaults after each Initialize.
constexpr SFDirectory SavedSFState::*kNotStored[] = {&SavedSFState::Umbrane, &SavedSFState::Weavings,
                                                     &SavedSFState::Gradations, &SavedSFState::Lightings,
                                                     &SavedSFState::WorkspaceArchives};

// Numbers of folders have their low byte first in the record.
int32_t FolderNumber(const uint8_t* from) { return static_cast<int32_t>(__builtin_bswap32(GetBig<uint32_t>(from))); }
// Folder 0x102 is written as the bytes 02 01 00 00, and FolderNumber turns them back.
void PutFolderNumber(uint8_t* to, int32_t number) {
    PutBig<uint32_t>(to, __builtin_bswap32(static_cast<uint32_t>(number)));
}

} // namespace

// Takes the volume in negated form, as the low-memory global holds it, so volume 1 becomes vRefNum
// -1 in the FSSpec. With a location given, the caller has to dispose of the descriptor.
void set_stdfile_location(int16_t volume, int32_t folder, AEDesc* location) {
    LMSetSFSaveDisk(volume);
    LMSetCurDirStore(folder);
    if (!location) return;
    const FSSpec spec{.vRefNum = static_cast<int16_t>(-volume), .parID = folder};
    AECreateDesc(typeFSS, &spec, sizeof spec, location);
}

void get_stdfile_location(int16_t* volume, int32_t* folder) {
    *volume = LMGetSFSaveDisk();
    *folder = LMGetCurDirStore();
}

void forget_places_of_settings(const std::string& path) {
    FSSpec file;
    if (SpecFromPath(path, &file) != noErr) return;
    const int16_t settings = FSpOpenResFile(&file, fsRdWrPerm);
    if (settings == -1) return;
    {
        // The scope ends before the file is closed, so the file isn't closed while the scope still
        // has it in use.
        const ResFileScope current(settings);
        for (const auto& [type, id] :
             {std::pair(kType, int16_t{0}), std::pair(kRecentDocumentsType, kRecentDocumentsID)})
            if (Handle record = Get1Resource(type, id)) DestroyResourceAndHandle(record);
    }
    CloseResFile(settings);
}

SavedSFState* SavedSFState::GetInstance() {
    if (!instance) instance = std::make_unique<SavedSFState>();
    return instance.get();
}
// Pointers from GetInstance and GetDefaultFolder are dead after this. A later GetInstance makes a
// new object, which needs Initialize again.
void SavedSFState::finalize() { instance.reset(); }

void SavedSFState::Initialize() {
    const auto folder_of = [](ContentDomain domain) {
        const ContentsManager& contents = *ContentsManager::GetInstance();
        return SFDirectory{contents.GetDirID(domain), static_cast<int16_t>(-contents.GetVolRefNum(domain))};
    };
    SFDirectory documents = folder_of(ContentDomain::Pictures);
    int16_t volume = 0;
    int32_t folder = 0;
    if (FindFolder(kUserDomain, kDocumentsFolderType, kCreateFolder, &volume, &folder) == noErr)
        documents = {folder, static_cast<int16_t>(-volume)};
    for (const Stored& stored : kStored)
        this->*stored.folder = documents;
    for (const auto place : kNotStored)
        this->*place = documents;
    // Has to follow the loops, which have just set both of these to the documents folder. The
    // empty Open makes FolderToOpen fall back on SaveAs.
    Umbrane = folder_of(ContentDomain::Application);
    Open = {};
}

SFDirectory SavedSFState::FolderToOpen() const { return Open.volume ? Open : SaveAs; }

// Points Open at the pictures folder only if no folder is set yet and that one can be reached. The
// result is the earlier Open, with which a caller can undo the change.
SFDirectory SavedSFState::BeginAmongPhotographs() {
    const SFDirectory before = Open;
    int16_t volume = 0;
    int32_t folder = 0;
    if (!Open.volume && Answers(PicturesFolder()) && FolderFromPath(PicturesFolder(), &volume, &folder) == noErr)
        Open = {folder, static_cast<int16_t>(-volume)};
    return before;
}

void SavedSFState::ReadLocations() {
    if (Handle record = Get1Resource(kType, 0)) {
        const std::span<uint8_t> data = HandleBytes(record);
        // The size is tested first, so the mark is never read from a record too short to hold it.
        // A record that fails is removed.
        if (data.size() < kSize || GetBig<uint32_t>(data.data()) != kMark) {
            DestroyResourceAndHandle(record);
        } else {
            for (const Stored& stored : kStored) {
                const uint8_t* slot = &data[stored.offset];
                SavedDirectory saved{.folder = FolderNumber(slot + kNameSize)};
                std::copy_n(slot, kNameSize, saved.volumeName);
                // The first byte is the length of the name; more than 31 would run past the field.
                saved.volumeName[0] = std::min<uint8_t>(saved.volumeName[0], kNameSize - 1);
                if (stored.folder != &SavedSFState::ColorSets || saved.folder != 0)
                    get_saved_directory(&(this->*stored.folder), &saved);
            }
            ReleaseResource(record);
        }
    }
    // Runs without a record too, so these two places fall back on the Umbrane folder when their
    // volume is 0.
    for (SFDirectory* place : {&Libraries, &ColorMixerColors})
        if (place->volume == 0) *place = Umbrane;
}

void SavedSFState::SaveLocations() {
    std::vector<uint8_t> data(kSize);
    // Starts as zeros, which is what the gaps between the slots keep.
    PutBig<uint32_t>(data.data(), kMark);
    for (const Stored& stored : kStored) {
        SavedDirectory saved;
        put_saved_directory(&(this->*stored.folder), &saved);
        uint8_t* slot = &data[stored.offset];
        std::copy_n(saved.volumeName, kNameSize, slot);
        PutFolderNumber(slot + kNameSize, saved.folder);
    }
    int16_t id = 0;
    add_resource(CurResFile(), kSize, data.data(), kType, id, PStr("Saved SF State"), true);
}

// Kinds count from 1 in the order of this array: 3 gives BrushLooks, while 0 and 11 give null. The
// pointer leads into this object, so writing through it changes the remembered folder.
SFDirectory* SavedSFState::GetDefaultFolder(int16_t kind) {
    SFDirectory* const folders[] = {&Papers,     &Friskets, &BrushLooks, &Sessions, &ImagePortfolio,
                                    &Gradations, &Weavings, &Lightings,  &Patterns, &Nozzles};
    return kind >= 1 && kind <= static_cast<int16_t>(std::size(folders)) ? folders[kind - 1] : nullptr;
}
