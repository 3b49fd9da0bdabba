#include "wallet/storage/childreport.h"

#include "util/cleanse.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <iterator>
#include <stdexcept>
#include <streambuf>
#include <string>
#include <system_error>

namespace fs = std::filesystem;

namespace
{

size_t SizeOf(const fs::path& file)
{
    std::error_code error;
    const uintmax_t size = fs::file_size(file, error);
    return error ? 0 : size;
}

class MemoryWriter : public std::streambuf
{
public:
    MemoryWriter(char* memory, size_t size) { setp(memory, memory + size); }
};

void PrepareChild(pid_t parent, unsigned int seconds)
{
    // It holds the parent's locks on files, which must not outlive the parent.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != parent) _exit(1);
    prctl(PR_SET_DUMPABLE, 0);  // a core file would show keys
    // The processor's time, since a busy machine or a slow disk is no damage.
    const rlimit limit = {seconds, seconds + 1};  // first with a signal of its own
    setrlimit(RLIMIT_CPU, &limit);
    alarm(60 * seconds);  // should it only wait
    // The last words of a crash would only alarm the owner.
    dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);
}

// Of the signals that end a child only these follow from what it read.
bool MayFollowFromTheFile(int signal)
{
    constexpr int CRASHES[] = {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL, SIGTRAP, SIGXCPU};
    return std::ranges::find(CRASHES, signal) != std::end(CRASHES);
}

}  // namespace

CChildReport::CChildReport(const fs::path& file,
                           const std::function<void(std::ostream& report)>& work)
    : capacity((size_t(64) << 20) + 16 * SizeOf(file)),
      memory(static_cast<char*>(mmap(nullptr, capacity, PROT_READ | PROT_WRITE,
                                     MAP_SHARED | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0)))
{
    const auto fail = [] {
        throw std::system_error(errno, std::generic_category(), "Cannot start a process");
    };
    if (memory == MAP_FAILED) fail();
    const pid_t parent = getpid();
    const pid_t child = fork();
    if (child == 0) {
        // A sound file takes less than a hundredth of it.
        PrepareChild(parent, 2 + (SizeOf(file) >> 20));
        [&]() noexcept {
            MemoryWriter writer(memory, capacity - 1);
            std::ostream report(&writer);
            work(report);
            memory[capacity - 1] = report.good();
        }();
        _exit(0);
    }
    if (child < 0) {
        munmap(memory, capacity);
        fail();
    }
    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    if (!WIFSIGNALED(status) || MayFollowFromTheFile(WTERMSIG(status))) return;
    WipeAndUnmap();
    throw std::runtime_error("The process that read " + file.string() + " was ended by signal " +
                             std::to_string(WTERMSIG(status)));
}

CChildReport::~CChildReport()
{
    WipeAndUnmap();
}

void CChildReport::WipeAndUnmap()
{
    memory_cleanse(memory, Text().size());
    munmap(memory, capacity);
}

std::string_view CChildReport::Text() const
{
    return {memory, strnlen(memory, capacity - 1)};
}
