/*
 * Answers questions about the machine and the running program, and starts other programs. Both
 * ways of starting go through `Start`, which gives the child default signal handling, and
 * `WaitFor`, which collects its exit status. `RunProgram` waits on the calling thread until the
 * child ends, while `OpenWithDesktop` leaves the waiting to a thread of its own and looks only
 * briefly for an early failure. An opener set with `SetDesktopOpener` takes the place of the
 * desktop's.
 */
#include "Platform/Basics/Process.h"

#include "Platform/Basics/FailedWrites.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <future>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

// Must not be 0, which marks the beginning and the end of the walk in `GetNextProcess`.
constexpr uint32_t kOwnProcess = 2;
constexpr OSType kOwnSignature = 'KVPC';

std::function<OSStatus(const std::string&)>& Opener() {
    static std::function<OSStatus(const std::string&)> opener;
    return opener;
}

// The pointers lead into `arguments`, which has to outlive the list and stay unchanged. The null
// at the end is how the started program finds where its arguments stop.
std::vector<char*> ArgumentList(const std::vector<std::string>& arguments) {
    std::vector<char*> list;
    for (const std::string& argument : arguments)
        list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);
    return list;
}

// Needs at least one argument, the program's name; both callers see to that. Gives -1 when it
// could not be started.
pid_t Start(const std::vector<std::string>& arguments, const std::string& workingFolder, bool ownSession) {
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    // Changes the folder of the child alone; this program stays where it is.
    if (!workingFolder.empty()) posix_spawn_file_actions_addchdir_np(&actions, workingFolder.c_str());
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t usual; // as other programs expect to begin
    // A signal that is ignored here would stay ignored in the child, so those of
    // `kSignalsOfWrites` are set back to their default.
    sigemptyset(&usual);
    for (const int signal : kSignalsOfWrites)
        sigaddset(&usual, signal);
    posix_spawnattr_setsigdefault(&attributes, &usual);
    posix_spawnattr_setflags(&attributes,
                             static_cast<short>(POSIX_SPAWN_SETSIGDEF | (ownSession ? POSIX_SPAWN_SETSID : 0)));
    pid_t child = -1;
    const int error =
        posix_spawnp(&child, arguments[0].c_str(), &actions, &attributes, ArgumentList(arguments).data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    // `posix_spawnp` returns its error instead of setting errno.
    return error == 0 ? child : -1;
}

int WaitFor(pid_t child) {
    int status = 0;
    // A signal may interrupt the waiting, which then begins again. The call also clears the ended
    // child from the system's table.
    while (waitpid(child, &status, 0) < 0)
        if (errno != EINTR) return -1;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

} // namespace

uint64_t PhysicalMemory() {
    return static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
}

OSErr Gestalt(OSType selector, int32_t* response) {
    struct Answer {
        OSType selector;
        int32_t value;
    };
    static constexpr Answer kAnswers[] = {
        {'sysv', 0x1068}, // the newest of the two ways that some modules know
        {'fs  ', 1 << 9}, // long numbers of free bytes
        {'drag', 1},      {'stdf', 1}, {'evnt', 1}, {'qtim', 0x07008000},
    };
    // 8 GiB is answered as 0xFFFFF000, one page of 4096 bytes below 4 GiB; a caller that reads it
    // as signed sees -4096.
    if (selector == 'ram ') {
        *response = static_cast<int32_t>(std::min<uint64_t>(PhysicalMemory(), 0xFFFFF000)); // read as unsigned
        return noErr;
    }
    const auto* found = std::ranges::find(kAnswers, selector, &Answer::selector);
    // `response` is left untouched for an unknown selector.
    if (found == std::end(kAnswers)) return gestaltUndefSelectorErr;
    *response = found->value;
    return noErr;
}

OSErr GetCurrentProcess(ProcessSerialNumber* process) {
    *process = {0, kOwnProcess};
    return noErr;
}

// From {0, 0} it goes to {0, 2} with noErr, and from there back to {0, 0} with procNotFound, so
// that another call would begin the walk again.
OSErr GetNextProcess(ProcessSerialNumber* process) {
    const bool first = process->highLongOfPSN == 0 && process->lowLongOfPSN == 0;
    process->lowLongOfPSN = first ? kOwnProcess : 0;
    return first ? noErr : procNotFound;
}

OSErr GetProcessInformation(const ProcessSerialNumber* process, ProcessInfoRec* info) {
    if (process->lowLongOfPSN != kOwnProcess) return procNotFound;
    if (info->processName) SetPascal(info->processName, "Umbrane");
    info->processSignature = kOwnSignature;
    // With it, a link that can't be read gives an empty path instead of an exception.
    std::error_code error;
    if (info->processAppSpec)
        SpecFromPath(std::filesystem::read_symlink("/proc/self/exe", error).string(), info->processAppSpec);
    return noErr;
}

OSStatus LSOpenCFURLRef(CFURLRef url, CFURLRef* launched) {
    if (launched) *launched = nullptr;
    const std::string path = PathFromURL(url);
    // An address for which there is no path is passed on as its text.
    return OpenWithDesktop(path.empty() ? UTF8FromCFString(CFURLGetString(url)) : path);
}

OSStatus OpenWithDesktop(const std::string& addressOrPath) {
    const bool isWeb = addressOrPath.starts_with("http://") || addressOrPath.starts_with("https://");
    // Comes before the opener that was set, so that one too gets only web addresses, absolute
    // paths and file addresses without a host. "notes.txt" is refused, and so is anything that
    // `xdg-open` would take for an option.
    if (!isWeb && !addressOrPath.starts_with('/') && !addressOrPath.starts_with("file:///")) return paramErr;
    if (Opener()) return Opener()(addressOrPath);
    const pid_t child = Start({"xdg-open", addressOrPath}, {}, true);
    if (child <= 0) return kLSApplicationNotFoundErr;
    // The opener fails at once. Where it succeeds, on some desktops it lasts as long as the program that it has
    // started.
    std::packaged_task<int(pid_t)> waiting(WaitFor);
    // Unlike one from `std::async`, this future doesn't wait in its destructor, so the function
    // can return while the opener still runs.
    std::future<int> status = waiting.get_future();
    try {
        // The thread stays until the child ends and collects it, however long that takes.
        std::thread(std::move(waiting), child).detach();
    } catch (const std::system_error&) { // no more threads for this user; the opener runs
        return noErr;
    }
    const bool ended = status.wait_for(std::chrono::milliseconds(300)) == std::future_status::ready;
    // `get` is called only after the end, as it would block otherwise. Exit status 3 after 20 ms
    // is an error; an opener still running after 300 ms counts as a success.
    return ended && status.get() != 0 ? kLSApplicationNotFoundErr : OSStatus{noErr};
}

// An empty function brings the desktop's opener back.
void SetDesktopOpener(std::function<OSStatus(const std::string&)> opener) { Opener() = std::move(opener); }

int RunProgram(const std::vector<std::string>& arguments, const std::string& workingFolder) {
    if (arguments.empty()) return -1;
    const pid_t child = Start(arguments, workingFolder, false);
    return child > 0 ? WaitFor(child) : -1;
}
