// The libraries, settings files and folders of content. Each knows where its shipped copy lies, and finds the user's
// own.
#pragma once

#include "Source/Core/Qz/File.h"

#include <memory>

enum class ContentDomain : uint8_t {
    Application, // the folder that holds the program
    Resources,   // what ships with it
    Pictures,    // where file dialogs start
    User,        // of the current workspace
    Workspaces,  // a folder for each
    Layouts,     // of palettes, with the texts of the interface
};

struct portfolio_port;
class portfolio_folder;
struct scr_file;

// A file of the user's own that can't be read any more makes room for another, and stays beside it. The user is told.
bool put_damaged_aside(const std::string& path);
// Some couldn't be made, as the disk may be full. The start says so, once for all of them.
extern bool workspace_lacks_files;

class UmbraneContents {
public:
    virtual ~UmbraneContents() = default;

    void Initialize(int16_t vRefNum, int32_t dirID, int16_t mainResFile, const TQzFile* userFolder);

    // In domain Application the shipped copy, for reading only. In domain User the user's own, which begins as a copy
    // of the shipped one, also in place of a damaged one; without one, a resource file is made when a file type is
    // given. Other domains give fnfErr.
    OSErr Open(const unsigned char* name, ContentDomain domain, OSType fileType = 0, bool isFolder = false);
    // Throws for kinds that keep nothing open.
    virtual void Close();

    // The folder in which the content was found last.
    int16_t GetVolRefNum() const { return found.vRefNum; }
    int32_t GetDirID() const { return found.dirID; }
    OSErr GetFSRef(FSRef* ref, const unsigned char* name) const;
    // That of the shipped copy.
    int16_t GetAppVolRefNum() const { return shipped.vRefNum; }
    int32_t GetAppDirID() const { return shipped.dirID; }

    int16_t GetMainRsrcID() const { return mainResFile; }
    const TQzFile* GetUserFolder() const { return userFolder; }

protected:
    struct Place {
        int16_t vRefNum = 0;
        int32_t dirID = 0;
    };
    // Finds or provides the user's own copy. With fnfErr the place is where it can be made.
    virtual OSErr GetUserFolderInfo(const unsigned char* name, Place& place) const;
    // Whether its users could read the user's own copy.
    virtual bool IsSound(const unsigned char*, Place) const { return true; }
    // Opens it as its users need it; by itself only looks whether it is there.
    virtual OSErr PrepareForUse(const unsigned char* name, Place place, int8_t permission);

    // The file of that name in the user's folder; null for a name that could lead elsewhere.
    TQzCountedPtr<TQzFile> InUserFolder(const unsigned char* name, bool asFolder) const;

private:
    Place shipped, found;
    int16_t mainResFile = -1;
    bool isFolder = false;
    const TQzFile* userFolder = nullptr;
};

// Stays open, and hands out its number.
class ResourceFile : public UmbraneContents {
public:
    explicit ResourceFile(bool dataForkOnly = false) : dataForkOnly(dataForkOnly) {}
    void Close() override { SetFRefNum(-1, true); }

    int16_t GetFRefNum() const { return refNum; } // -1 when it is not open
    void SetFRefNum(int16_t newRefNum, bool closePrevious);

private:
    bool IsSound(const unsigned char* name, Place place) const override;
    OSErr PrepareForUse(const unsigned char* name, Place place, int8_t permission) override;

    bool dataForkOnly;
    int16_t refNum = -1;
};

// Only tested: its readers open it themselves.
class DataFile : public UmbraneContents {
    OSErr PrepareForUse(const unsigned char* name, Place place, int8_t permission) override;
};

class ScriptDataFile : public UmbraneContents {
public:
    scr_file* GetScriptFile() const { return file; } // null when it is not open

private:
    OSErr PrepareForUse(const unsigned char* name, Place place, int8_t permission) override;

    scr_file* file = nullptr;
};

class PortfolioDataFile : public UmbraneContents {
public:
    ~PortfolioDataFile() override { SetPortfolioPort(nullptr); }
    portfolio_port* GetPortfolioPort() const { return port; }
    void SetPortfolioPort(portfolio_port* newPort); // closes the previous one

private:
    bool IsSound(const unsigned char* name, Place place) const override;
    OSErr PrepareForUse(const unsigned char* name, Place place, int8_t permission) override;

    portfolio_port* port = nullptr;
};

class ContentsFolder : public UmbraneContents {
    OSErr GetUserFolderInfo(const unsigned char* name, Place& place) const override;
};

// A library in two folders, the shipped one and the user's. One of them is current.
class PortfolioFolder : public UmbraneContents {
public:
    PortfolioFolder();
    ~PortfolioFolder() override;

    // The new folder becomes the current one.
    void SetApplicationPortfolioFolder(std::unique_ptr<portfolio_folder> folder);
    void SetUserPortfolioFolder(std::unique_ptr<portfolio_folder> folder);

    // The open library of a folder, which becomes the current one; null without a folder.
    portfolio_port* GetApplicationPortfolioPort();
    portfolio_port* GetUserPortfolioPort();
    portfolio_port* GetCurrentPortfolioPort() const;
    // Makes the folder current that has this library open; false when neither has.
    bool SetCurrentPortfolioPort(const portfolio_port* port);

private:
    std::unique_ptr<portfolio_folder> application, user;
    portfolio_folder* current = nullptr;
};
