#include "Platform/OpenFiles.h"

#include "Platform/Files.h"
#include "Platform/linux/System.h"

#include <fcntl.h>
#include <random>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

// What somebody does with an open file, or forbids everybody else to do. Who opens a file holds a shared lock on one
// byte for each of these, far behind any content, and then looks whether somebody else holds the opposite. The system
// gives the locks back with the file, also after a crash.
enum class Claim : off_t { reads, writes, forbidsReading, forbidsWriting };

flock makeLock(off_t start, off_t length, short type) {
    flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = start;
    lock.l_len = length;
    return lock;
}

bool isLockedByOthers(int handle, off_t start, off_t length) {
    flock lock = makeLock(start, length, F_WRLCK);
    return length > 0 && fcntl(handle, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

void lockPlace(int handle, off_t place) {
    flock lock = makeLock(place, 1, F_RDLCK);
    fcntl(handle, F_OFD_SETLK, &lock);
}

off_t getPlaceOf(Claim claim) {
    constexpr off_t behindAnyContent = 0x7FFF'FFFF'FFFF'FF00;
    return behindAnyContent + static_cast<off_t>(claim);
}

// One more lock tells who has opened the file: each program has a byte of its own, by a number that it has drawn. So it
// can tell the others from itself, also those on other computers.
constexpr off_t placeOfPrograms = 0x7FFF'FFFE'0000'0000;
constexpr off_t programCount = off_t{1} << 32;

off_t getNumberOfThisProgram() {
    static const uint32_t number = std::random_device()();
    return number ^ static_cast<uint32_t>(getpid()); // a child is another program
}

// Two who come at once may both be refused, but never both be let in. On a disk that knows no locks all are let in.
bool makeClaims(int handle, const OpenMode& mode) {
    const struct {
        bool isMade;
        Claim claim;
        Claim opposite;
    } claims[] = {
        {mode.read, Claim::reads, Claim::forbidsReading},
        {mode.write, Claim::writes, Claim::forbidsWriting},
        {!mode.othersMayRead, Claim::forbidsReading, Claim::reads},
        {!mode.othersMayWrite, Claim::forbidsWriting, Claim::writes},
    };
    markAsUsed(handle);
    for (const auto& each : claims)
        if (each.isMade)
            lockPlace(handle, getPlaceOf(each.claim));
    for (const auto& each : claims)
        if (each.isMade && isLockedByOthers(handle, getPlaceOf(each.opposite), 1))
            return fail(EBUSY);
    return true;
}

int openFlags(const OpenMode& mode) {
    // Without O_NONBLOCK the call would wait for the other end of a pipe.
    int flags = O_NONBLOCK | O_NOCTTY;
    const bool isChanged = mode.write || mode.creation == Creation::always;
    flags |= isChanged ? O_RDWR : O_RDONLY; // claims can only be made on what may be read
    if (!mode.inheritedByChildren)
        flags |= O_CLOEXEC;
    if (mode.isPrivate)
        flags |= O_NOFOLLOW;
    if (mode.creation != Creation::never)
        flags |= O_CREAT;
    if (mode.creation == Creation::onlyNew)
        flags |= O_EXCL;
    return flags;
}

bool prepare(File& file, const OpenMode& mode) {
    struct stat status;
    if (fstat(file.handle(), &status) != 0)
        return fail();
    if (S_ISDIR(status.st_mode))
        return fail(EISDIR);
    if (mode.isPrivate && !makePrivate(file.handle()))
        return false;
    if (!S_ISREG(status.st_mode))
        return true;
    return makeClaims(file.handle(), mode) && (mode.creation != Creation::always || file.setSize(0));
}

} // namespace

void markAsUsed(int handle) noexcept { lockPlace(handle, placeOfPrograms + getNumberOfThisProgram()); }

bool isUsedByNobody(int handle) noexcept {
    flock lock = makeLock(placeOfPrograms, programCount, F_WRLCK);
    return fcntl(handle, F_OFD_GETLK, &lock) == 0 && lock.l_type == F_UNLCK;
}

bool makePrivate(int handle) noexcept {
    struct stat status;
    if (fstat(handle, &status) != 0)
        return fail();
    const bool isOurs = S_ISREG(status.st_mode) && status.st_uid == geteuid() && status.st_nlink == 1;
    return isOurs ? fchmod(handle, 0600) == 0 || fail() : fail(EPERM);
}

File File::open(const std::string& path, const OpenMode& mode) {
    const std::string systemPath = toSystemPath(path);
    const mode_t rights = mode.isPrivate ? 0600 : 0666;
    int flags = openFlags(mode);
    int handle = ::open(systemPath.c_str(), flags, rights);
    if (handle < 0 && errno == EACCES && mode.write && !mode.read) {
        flags = (flags & ~O_ACCMODE) | O_WRONLY;
        handle = ::open(systemPath.c_str(), flags, rights);
    }
    if (handle < 0)
        fail();

    File file(handle);
    if (file && !prepare(file, mode))
        return {};
    return file;
}

bool isNameless(int handle) {
    struct stat status;
    return fstat(handle, &status) == 0 && status.st_nlink == 0;
}

bool copyOpenFile(int handle, const std::string& to) { return copyFile("/proc/self/fd/" + std::to_string(handle), to); }

bool isOpenElsewhere(const std::string& path) {
    const File file(::open(toSystemPath(path).c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    const off_t own = getNumberOfThisProgram();
    return file && (isLockedByOthers(file.handle(), placeOfPrograms, own) ||
                    isLockedByOthers(file.handle(), placeOfPrograms + own + 1, programCount - own - 1));
}

File& File::operator=(File&& other) noexcept {
    if (this != &other) {
        close();
        _handle = other.release();
    }
    return *this;
}

std::optional<size_t> File::readAt(int64_t position, void* bytes, size_t length) {
    size_t done = 0;
    while (done < length) {
        const ssize_t count =
            pread(_handle, static_cast<char*>(bytes) + done, length - done, position + static_cast<int64_t>(done));
        if (count < 0 && errno == EINTR)
            continue;
        if (count < 0)
            return noAnswer();
        if (count == 0)
            break;
        done += static_cast<size_t>(count);
    }
    return done;
}

bool File::writeAt(int64_t position, const void* bytes, size_t length) {
    size_t done = 0;
    while (done < length) {
        const ssize_t count = pwrite(_handle, static_cast<const char*>(bytes) + done, length - done,
                                     position + static_cast<int64_t>(done));
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            return fail(count == 0 ? ENOSPC : errno);
        done += static_cast<size_t>(count);
    }
    return true;
}

std::optional<int64_t> File::size() const {
    struct stat status;
    if (fstat(_handle, &status) == 0)
        return status.st_size;
    return noAnswer();
}

bool File::setSize(int64_t size) { return ftruncate(_handle, size) == 0 || fail(); }

bool File::flush() { return fsync(_handle) == 0 || fail(); }

bool File::close() { return _handle < 0 || ::close(release()) == 0 || fail(); }

int File::release() { return std::exchange(_handle, -1); }

} // namespace platform
