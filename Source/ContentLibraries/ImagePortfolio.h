// The image portfolio, and folders of pattern and nozzle libraries.
#pragma once

struct portfolio_port;

// Container files of one kind in a folder, one of them open.
class portfolio_folder {
public:
    virtual ~portfolio_folder();
    portfolio_port* GetCurrentPort() const;
};
