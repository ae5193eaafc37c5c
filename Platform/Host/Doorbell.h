// One program for one user: a second start hands its files to the program that runs already on the same display.
#pragma once

#include <optional>
#include <string>
#include <vector>

// True when a running program has taken them; without files it comes to the front.
bool RingRunningProgram(const std::vector<std::string>& files);

// What the first program listens at. Without a folder for it, each start is a program of its own.
class Doorbell {
public:
    Doorbell();
    ~Doorbell();
    Doorbell(const Doorbell&) = delete;

    int Descriptor() const { return listener_; } // readable when somebody has rung; -1: it doesn't listen
    std::optional<std::vector<std::string>> Answer();
    // The desktop's token that lets the window come to the front, as the last caller gave it; empty when it had none.
    const std::string& Leave() const { return leave_; }

private:
    int listener_ = -1;
    std::string path_, leave_;
};
