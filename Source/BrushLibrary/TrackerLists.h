// The brushes used last, and the favourites: whole brushes as they were, also with changes that were never saved.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Framework/DataSource.h"
#include "Source/Framework/NativePicture.h"

#include <optional>
#include <set>

struct BLTrackerItem {
    static BLTrackerItem ofCurrentBrush();
    bool variantIsEqual(const BLTrackerItem& other) const; // with its settings
    // But for size, opacity, grain and colours.
    bool brushIsEqual(const BLTrackerItem& other) const;
    bool dabIsEqual(const BLTrackerItem& other) const; // as far as both are known
    bool isInHand() const;
    bool isOfVariant(const std::string& category, const std::string& variant) const;
    // Its variant is in hand then, with the item's dab but not yet its settings.
    void takeVariant() const;
    std::string getName() const; // as the user has it now
    std::string getNameAndSize() const;
    int getSize() const; // across, as the user reads it
    // Null when there is none.
    const Tessary::Umbrane::Framework::NativePicture* getPicture() const;

    std::string brush_style, key, display_name; // the category's key, the variant's key and name
    BrushDefinition brush;
    bool locked = false;
    bool lent = false; // by a script or a look, which had another brush of that name, or one that isn't here
    DabFile dab;       // of a brush that paints with a captured one; when null, its variant's
    mutable std::shared_ptr<Tessary::Umbrane::Framework::NativePicture> picture;
};

// Items count from 1; other numbers change nothing.
class BLTrackerBuddy {
public:
    static constexpr int kMostItems = 25;

    // Every change counts up the source of that name. Without a file name it is the list of recent brushes.
    BLTrackerBuddy(const std::string& source_name, const char* file_name);
    // The same brush may be there in several sizes and colours.
    void AllowDuplicates() { allow_duplicates = true; }

    int Count() const { return static_cast<int>(items.size()); }
    int GetSelected() const { return selection; }
    int ChangeCount() const { return changes.getValue(); }
    const BLTrackerItem* GetItem(int index) const;
    int FindLastLocked() const; // how many locked ones stand at the top
    bool CheckForDuplicate(const BLTrackerItem& item) const;

    void addCurrentBrush();
    // With `replace_equal` an item with much the same brush takes the new one and its place.
    void addTrackerItem(BLTrackerItem item, bool replace_equal, bool at_front, bool notify);
    void insertTrackerItem(BLTrackerItem item, int position); // whatever is there
    void DeleteItem(int index);
    void clearSelected();
    void clearAll(bool locked_too);                                          // tells nobody
    void forgetVariant(const std::string& category, const std::string& key); // which was deleted
    void forgetPictures();                                                   // which may have changed on the disk
    // A variant is stored anew: it paints so from here, too, but for a size that was not the one stored before, or
    // beside which the new one lies already.
    void followVariant(const BLTrackerItem& stored, int size_before);
    bool SetSelected(int index); // its brush becomes the current one
    void NotifyUserInterface(bool redraw);

    // The file lies among the user's content. A file that the program did not write is not read.
    bool SaveList(); // with what another program changed there
    void LoadList(bool notify);
    bool HasFile() const;

    // Of the recent brushes.
    static int16_t get_list_mode(); // 1 names, 2 thumbnails, 3 strokes
    static void set_list_mode(int16_t mode);
    // "Lock" or "Unlock", as the chosen brush stands.
    static void AdjustLockVariantWording(MenuRef menu, int16_t item);

private:
    void insert(BLTrackerItem item, int before);
    std::string path() const;
    void TakeInChanges();

    std::vector<BLTrackerItem> items;
    std::set<std::string> on_disk; // the items of the file as it was last read or written
    int selection = 1;
    int16_t mode = 1;
    bool allow_duplicates = false;
    std::string file_name;
    Tessary::Umbrane::Framework::DataSource<int> changes;
};

// The place of the list "favorites"; for any other name that of the recent brushes. Empty without a brush drawer.
std::unique_ptr<BLTrackerBuddy>& get_tracker_buddy(std::string_view name);
std::vector<BLTrackerBuddy*> tracker_lists();    // both, where there is a drawer
DabFile find_dab_of(const BLTrackerItem& brush); // where the lists have the same brush with its captured dab
void AddCurrentBrushToRecent();
void save_tracker_list();    // both
void keep_tracker_lists();   // the same meanwhile, so that they outlast a crash; quitting tells what fails
void reload_tracker_lists(); // of another workspace

// In lines of 76 characters. Decoding passes over whatever does not belong.
std::string Base64Encode(std::span<const uint8_t> bytes);
std::vector<uint8_t> Base64Decode(std::string_view text);
