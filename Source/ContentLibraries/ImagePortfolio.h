// The image portfolio, whose layers and groups are placed into documents; and folders of pattern and nozzle libraries.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/ContentLibraries/PortfolioItems.h"

#include <memory>

// False, with the one before still current, when the file cannot be opened.
bool open_portfolio(const LibraryPlace& file);
portfolio_port* GetImagePortfolioPort(); // null when none is open
LibraryPlace place_of(const portfolio_port* port);
extern std::string cur_floater_name; // of the item that was chosen or placed last
void redo_portfolio();               // its card lists it anew

// As a new layer of the current document, with its top left corner at a point. False when nothing was placed.
bool place_portfolio_item(Point where, const StoredItem& item);

struct PortCloser {
    void operator()(portfolio_port* port) const { close_port_file(port); }
};
using OwnedPort = std::unique_ptr<portfolio_port, PortCloser>;
// Null when it is missing, damaged or of another kind.
OwnedPort open_library_port(const LibraryPlace& file, OSType kind);

// Container files of one kind in a folder, one of them open.
class portfolio_folder {
public:
    // The first sound library in a folder. Without one, or when the default one is damaged, one is made with the
    // default name, if that is not empty.
    portfolio_folder(const LibraryPlace& folder, OSType kind, const std::string& default_name);
    // Just this file.
    portfolio_folder(const LibraryPlace& file, OSType kind) : port(open_library_port(file, kind)) {}

    portfolio_port* GetCurrentPort() const { return port.get(); } // null when none could be opened

private:
    OwnedPort port;
};
