// Where the program's and the user's content lies.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/Workspaces/ContentFiles.h"

#include <array>

// Kinds of content that have a standard file name.
enum class ContentType : uint8_t {
    Settings = 1,
    DotGain = 2,
    Selections = 3,
    Gradients = 4,
    BrushLooks = 6,
    Papers = 7,
    Nozzles = 8,
    ImagePortfolio = 9,
    Patterns = 12,
    Weaves = 13,
    ColorSet = 14,
    BrushesFolder = 15,
    BrushLibrary = 16,
    Presets = 17,
    Shortcuts = 18,
    ColorManagement = 19,
    RecentBrushes = 20,
    ColorProfiles = 21,
    Templates = 22,
    WorkspaceXML = 23,
    AutoPaintingStyles = 24,
    SmartStrokeStyles = 25,
    CustomStyle = 26,
    Keys = 27,
};
// Libraries of other systems can carry another name.
enum class PlatformType : uint8_t { Own = 0, Common = 1 };

// What a start with the shift key held deletes first.
enum class ResetWorkspaceType : uint8_t { AllWorkspaces = 1, Nothing = 2, CurrentWorkspace = 3 };

class ContentsManager {
public:
    static ContentsManager* GetInstance();
    static void finalize();

    // Makes the user's folders where they are missing and tells every content object its places; opens none.
    OSErr Initialize(int16_t appVRefNum, int32_t appDirID, int16_t mainResFile, ResetWorkspaceType reset);
    // For another current workspace.
    OSErr Reinitialize();

    bool IsInitialized() const { return initialized; }
    // These throw before Initialize. Volume and folder are 0 for domains Workspaces and Layouts.
    int16_t GetVolRefNum(ContentDomain domain) const;
    int32_t GetDirID(ContentDomain domain) const;
    FSRef GetFSRef(ContentDomain domain) const;
    // Of a file there, by its name in UTF-8 or as a standard one; nobody says that it exists.
    std::string PathOf(ContentDomain domain, const std::string& name) const;
    std::string PathOf(ContentDomain domain, ContentType type) const;
    const TQzFile* GetUserFolder() const { return userFolder; }

    static std::string DefaultFileName(ContentType type);
    // Into 256 bytes, which stay as they are for a type without a name.
    static void GetDefaultFileName(unsigned char* name, ContentType type, PlatformType platform = PlatformType::Own);

    ResourceFile* GetPrinterSettings() { return &printerSettings; }
    ResourceFile* GetUmbraneSettings() { return &settings; }
    ResourceFile* GetUmbranePresets() { return &presets; }
    ResourceFile* GetUmbraneGradients() { return &gradients; }
    ResourceFile* GetUmbraneLooks() { return &looks; }
    ResourceFile* GetUmbraneWeaves() { return &weaves; }
    ResourceFile* GetSelections() { return &selections; }
    ResourceFile* GetPaperTextures() { return &papers; }
    PortfolioDataFile* GetImagePortfolio() { return &imagePortfolio; }
    PortfolioFolder* GetPatterns() { return &patterns; }
    PortfolioFolder* GetNozzles() { return &nozzles; }
    ScriptDataFile* GetScriptsData() { return &scriptsData; }
    ResourceFile* GetScriptsRsrc() { return &scriptsResources; }
    DataFile* GetUmbraneColors() { return &colors; }
    ContentsFolder* GetBrushesFolder() { return &brushes; }
    DataFile* GetWorkspaceFile() { return &shortcuts; }
    DataFile* GetKodakOP_ini() { return &colorManagement; }
    ContentsFolder* GetTemplatesFolder() { return &templates; }
    DataFile* GetWorkspaceXML() { return &workspaceXML; }
    ResourceFile* GetUmbraneKeys() { return &keys; }

private:
    struct Place {
        int16_t vRefNum = 0;
        int32_t dirID = 0;
        FSRef ref;
    };

    ContentsManager();
    ~ContentsManager();

    const Place& At(ContentDomain domain) const;
    Place& At(ContentDomain domain) { return places[static_cast<size_t>(domain)]; }
    OSErr CheckForUserFolder(ResetWorkspaceType reset);
    OSErr FindShippedFolders(int16_t appVRefNum, int32_t appDirID);
    void InitializeContents();
    void ActivateFonts();
    void DeactivateFonts();

    bool initialized = false;
    std::array<Place, 6> places;
    int16_t mainResFile = -1;
    TQzCountedPtr<TQzFile> userFolder;
    uint32_t fonts = 0; // those that ship, active in this program only

    ResourceFile printerSettings{true};
    ResourceFile settings, presets, gradients, looks, weaves, selections, papers, scriptsResources, keys;
    PortfolioDataFile imagePortfolio;
    PortfolioFolder patterns, nozzles;
    ScriptDataFile scriptsData;
    DataFile colors, shortcuts, colorManagement, workspaceXML;
    ContentsFolder brushes, templates;
};

// The resource file of the presets of the current workspace; -1 before it is open.
inline int16_t PresetsFile() { return ContentsManager::GetInstance()->GetUmbranePresets()->GetFRefNum(); }
