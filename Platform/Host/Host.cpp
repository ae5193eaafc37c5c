/*
 * Keeps the single host in use, and tells the clock and the screen when it changes.
 */
#include "Platform/Host/Host.h"

#include "Platform/Events/EventInternals.h"
#include "Platform/Host/Memory.h"

namespace {

std::unique_ptr<Host>& HostInUse() {
    static std::unique_ptr<Host> host;
    return host;
}

} // namespace

Host& CurrentHost() {
    if (!HostInUse()) SetHost(std::make_unique<MemoryHost>());
    return *HostInUse();
}

void SetHost(std::unique_ptr<Host> host) {
    // Before the move below destroys the old host, as the clock in use may be its own.
    SetClockSource(host ? host->Clock() : nullptr);
    HostInUse() = std::move(host);
    if (!HostInUse()) return;
    const HostRect size = HostInUse()->ScreenSize();
    ScreenResized(size.right - size.left, size.bottom - size.top);
}
