// The program among others: what the machine offers, other programs, leaving.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Types.h"

#include <functional>
#include <string>
#include <vector>

inline constexpr OSErr gestaltUndefSelectorErr = -5551;
inline constexpr OSErr procNotFound = -600;
inline constexpr OSStatus kLSApplicationNotFoundErr = -10814;

// 'sysv' the system version in BCD, 'ram ' physical memory (stops below 4 GiB), 'fs  ' file attributes, 'drag', 'stdf',
// 'evnt', 'qtim' presence.
OSErr Gestalt(OSType selector, int32_t* response);
uint64_t PhysicalMemory(); // in bytes, uncapped

struct ProcessSerialNumber {
    uint32_t highLongOfPSN = 0;
    uint32_t lowLongOfPSN = 0;
};
struct ProcessInfoRec {
    uint32_t processInfoLength = 60;
    unsigned char* processName = nullptr;
    OSType processSignature = 0;
    FSSpec* processAppSpec = nullptr;
};
// The program sees itself alone.
OSErr GetCurrentProcess(ProcessSerialNumber* process);
OSErr GetNextProcess(ProcessSerialNumber* process); // procNotFound ends the walk
OSErr GetProcessInformation(const ProcessSerialNumber* process, ProcessInfoRec* info);
inline OSErr SetFrontProcess(const ProcessSerialNumber*) { return noErr; }

// Opens a web address or a file with the user's program for it. Addresses other than http and https are refused.
OSStatus LSOpenCFURLRef(CFURLRef url, CFURLRef* launched);
OSStatus OpenWithDesktop(const std::string& addressOrPath);
// The host and tests can take over from the desktop's opener.
void SetDesktopOpener(std::function<OSStatus(const std::string& addressOrPath)> opener);

// Runs a program found on PATH with these arguments, no shell between, and waits. The exit status, or -1 when it could
// not be started or was ended by a signal.
int RunProgram(const std::vector<std::string>& arguments, const std::string& workingFolder = {});
