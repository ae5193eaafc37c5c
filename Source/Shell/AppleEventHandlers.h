// Requests to the program: from the desktop, to open or print files and to quit; and from the program to itself, for
// what must wait until the present call is over.
#pragma once

#include "Platform/Basics/Process.h"
#include "Platform/Events/AppleEvents.h"
#include "Source/Core/Signature.h"

void InstallAppleEventHandlers();

// What plays or paints until somebody stops it doesn't get to the requests of the desktop. It asks here:
bool desktop_waits(); // whether to stop, since the user quits or opens a picture
void follow_screen(); // lays the windows out for a new size

// The program's own requests.
inline constexpr AEEventClass kOwnEvents = kUmbraneSignature;
enum : AEEventID {
    kShowWelcome = 'welc',
    kHideWelcome = 'hwel',       // with a truth value: whether it shows at the next start
    kCloseAllDocuments = 'cdoc', // with a truth value: without asking for changes
    kQueuedAction = 'qact',      // of the welcome screen
};

// Sends a request without waiting; of type typeNull it carries nothing.
void SendAppleEvent(AEEventClass eventClass, AEEventID id, const ProcessSerialNumber& target, DescType type,
                    const void* data, size_t size);

// Moves palettes back that can't be seen any more.
void insure_palettes_visibility();
