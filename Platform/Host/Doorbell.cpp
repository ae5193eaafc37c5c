#include "Platform/Host/Doorbell.h"

#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

constexpr int kPatience = 2000;              // in ms, for one message
constexpr size_t kLongestMessage = 16 << 20; // some 10,000 paths
constexpr std::string_view kGreeting = "umbrane ";

class Socket {
public:
    explicit Socket(int descriptor) : descriptor_(descriptor) {}
    ~Socket() {
        if (descriptor_ >= 0) close(descriptor_);
    }
    Socket(const Socket&) = delete;
    int Get() const { return descriptor_; }
    int Release() { return std::exchange(descriptor_, -1); }

private:
    int descriptor_;
};

// A program that hangs answers nobody, and must not keep others waiting.
int NewSocket() {
    constexpr timeval kLongestWait{10, 0};
    const int made = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    for (const int direction : {SO_RCVTIMEO, SO_SNDTIMEO})
        setsockopt(made, SOL_SOCKET, direction, &kLongestWait, sizeof kLongestWait);
    return made;
}

std::string Variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

// In the session's own folder, which nobody else may enter: one name for each home and display.
std::string BellPath() {
    const std::string folder = Variable("XDG_RUNTIME_DIR");
    struct stat facts;
    if (folder.empty() || stat(folder.c_str(), &facts) != 0 || facts.st_uid != geteuid() || (facts.st_mode & 077))
        return {};
    const size_t key = std::hash<std::string>{}(Variable("HOME") + '\n' + Variable("XDG_DATA_HOME") + '\n' +
                                                Variable("WAYLAND_DISPLAY") + '\n' + Variable("DISPLAY"));
    return folder + "/umbrane-" + std::to_string(key);
}

std::optional<sockaddr_un> AddressOf(const std::string& path) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (path.empty() || path.size() >= sizeof address.sun_path) return {};
    path.copy(address.sun_path, path.size());
    return address;
}

bool IsOwn(int descriptor) {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(descriptor, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

bool Connect(const Socket& caller, const sockaddr_un& address) {
    return caller.Get() >= 0 && connect(caller.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

} // namespace

bool RingRunningProgram(const std::vector<std::string>& files) {
    const auto address = AddressOf(BellPath());
    if (!address) return false;
    const Socket caller(NewSocket());
    if (!Connect(caller, *address) || !IsOwn(caller.Get())) return false;
    // On Wayland only the program that was just started has the desktop's leave to come to the front.
    std::string message = std::string(kGreeting) + Variable("XDG_ACTIVATION_TOKEN");
    for (const std::string& file : files) {
        std::error_code error;
        const auto whole = std::filesystem::absolute(file, error);
        message += '\0' + (error ? file : whole.string());
    }
    for (size_t sent = 0; sent < message.size();) {
        const ssize_t count = send(caller.Get(), message.data() + sent, message.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) return false;
        sent += static_cast<size_t>(count);
    }
    // A program that is just ending takes nothing any more: then nobody answers, and its place is free.
    shutdown(caller.Get(), SHUT_WR);
    char answer = 0;
    return recv(caller.Get(), &answer, 1, 0) == 1;
}

Doorbell::Doorbell() : path_(BellPath()) {
    const auto address = AddressOf(path_);
    if (!address) return;
    // What a program left that was killed is in the way.
    if (const Socket caller(NewSocket()); !Connect(caller, *address)) unlink(path_.c_str());
    Socket listener(NewSocket());
    if (listener.Get() < 0 ||
        bind(listener.Get(), reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0 ||
        listen(listener.Get(), 16) != 0)
        return;
    fcntl(listener.Get(), F_SETFL, O_NONBLOCK);
    listener_ = listener.Release();
}

Doorbell::~Doorbell() {
    if (listener_ < 0) return;
    unlink(path_.c_str()); // first: who still waits for an answer listens there itself next
    close(listener_);
}

std::optional<std::vector<std::string>> Doorbell::Answer() {
    const Socket caller(accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC));
    if (caller.Get() < 0 || !IsOwn(caller.Get())) return {};
    std::string message;
    for (char part[4096]; message.size() < kLongestMessage;) {
        pollfd ready{caller.Get(), POLLIN, 0};
        if (poll(&ready, 1, kPatience) <= 0) return {};
        const ssize_t count = recv(caller.Get(), part, sizeof part, 0);
        if (count < 0) return {};
        if (count == 0) break;
        message.append(part, static_cast<size_t>(count));
    }
    if (send(caller.Get(), "", 1, MSG_NOSIGNAL) != 1) return {}; // it has given up, and opens them itself
    leave_ = message.starts_with(kGreeting) ? message.substr(kGreeting.size()).c_str() : "";
    std::vector<std::string> files;
    for (size_t end = message.find('\0'); end != message.npos;) {
        const size_t next = message.find('\0', end + 1);
        files.push_back(message.substr(end + 1, next == message.npos ? next : next - end - 1));
        end = next;
    }
    return files;
}
