/*
 * Gives the processes of one user blocks of shared memory by name, and builds a mutex and an event
 * on them. Opening and closing a block both take the registry's lock first, then try for an
 * exclusive lock on the block's own file to learn whether others hold it. Whoever gets it on
 * opening sizes and prepares the memory, and then steps down to the shared lock that holders keep.
 * Whoever gets it on closing was the last, and removes the file.
 */
#include "Platform/SharedObjects.h"

#include "Platform/Digest.h"
#include "Platform/Threads.h"
#include "Platform/linux/System.h"
#include "Platform/linux/UserFolders.h"
#include "Platform/linux/Waiting.h"

#include <fcntl.h>
#include <new>
#include <pthread.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// Each name is a file in memory that all who hold the name have mapped and locked together. The system gives the locks
// back when a process ends, however it ends, so a file that nobody has locked is left over from a crash.
namespace platform {

namespace {

std::string sharedFolder() {
    const std::string user = std::to_string(geteuid());
    const std::string runtimeFolder = toSystemPath(folderIn("XDG_RUNTIME_DIR").value_or("/run/user/" + user));
    if (access(runtimeFolder.c_str(), W_OK) == 0)
        return runtimeFolder + "/" + systemName;
    // The user's number keeps the folders of different users apart in a place they share.
    return std::string("/dev/shm/") + systemName + "-" + user;
}

// Others may write to the folder that ours lies in.
bool makePrivateFolder(const std::string& path) {
    struct stat status;
    // A folder that exists already is accepted here and judged below. lstat doesn't follow a
    // symbolic link, so a link in its place fails the folder test.
    if ((mkdir(path.c_str(), 0700) != 0 && errno != EEXIST) || lstat(path.c_str(), &status) != 0)
        return fail();
    const bool isOurs = S_ISDIR(status.st_mode) && status.st_uid == geteuid() && !(status.st_mode & 0077);
    return isOurs || fail(EPERM);
}

constexpr OpenMode privateFile = {.write = true, .creation = Creation::ifMissing, .isPrivate = true};

bool lockFile(const File& file, int operation) {
    while (flock(file.handle(), operation) != 0)
        if (errno != EINTR)
            return fail();
    return true;
}

// While this object lives no name begins or ends.
class Registry {
public:
    Registry() : _folder(sharedFolder()) {
        if (makePrivateFolder(_folder))
            _lock = File::open(_folder + "/lock", privateFile);
        if (_lock && !lockFile(_lock, LOCK_EX))
            _lock.close();
    }

    explicit operator bool() const { return bool(_lock); }

    std::string pathFor(const std::string& name) const {
        // A name may hold slashes or be too long for a file. Its digest of 16 bytes always makes
        // 32 plain hex digits.
        const auto digest = md5(name.data(), name.size());
        return _folder + "/" + toHex({reinterpret_cast<const char*>(digest.data()), digest.size()});
    }

private:
    std::string _folder;
    File _lock;
};

// This is more than a question: when the answer is no, the file is left locked exclusively. Locks
// belong to each opening of a file, so another block in this same process counts as others too. A
// failure of any kind also counts as held.
bool isHeldByOthers(const File& file) { return !lockFile(file, LOCK_EX | LOCK_NB); }

// The memory is there once this succeeds; without that, using it could end the process.
bool allocate(File& file, size_t size) {
    // Cutting the file to nothing first drops what a crash left behind, so the new memory starts
    // as zeros. posix_fallocate returns its error and doesn't set errno.
    const int error = file.setSize(0) ? posix_fallocate(file.handle(), 0, static_cast<off_t>(size)) : errno;
    return error == 0 || fail(error);
}

} // namespace

bool sharedNameExists(const std::string& name) {
    const Registry registry;
    if (!registry)
        return false;
    const std::string path = registry.pathFor(name);
    const File file = File::open(path, {.write = true, .isPrivate = true});
    if (file && isHeldByOthers(file))
        return true;
    // Nobody holds the name, so whatever file is there is a leftover. If there is none, this does
    // nothing.
    unlink(path.c_str());
    return false;
}

SharedBlock SharedBlock::open(const std::string& name, size_t size, Sharing sharing) {
    return open(name, size, sharing, [](void*) {});
}

SharedBlock SharedBlock::open(const std::string& name, size_t size, Sharing sharing, Prepare prepare) {
    const Registry registry;
    if (!registry)
        return {};

    const std::string path = registry.pathFor(name);
    File file = File::open(path, privateFile);
    if (!file)
        return {};
    const bool isNew = !isHeldByOthers(file);
    // The opening above may have just created the file, so it has to go again when only an
    // existing block was wanted.
    if (isNew && sharing == Sharing::openExisting) {
        unlink(path.c_str());
        fail(ENOENT);
        return {};
    }

    SharedBlock block;
    if ((isNew && !allocate(file, size)) || !block.map(file, size))
        return {};
    if (isNew)
        prepare(block._bytes);
    // A new block steps down from its exclusive lock, and any other gets its first one here. The
    // change isn't atomic, but the registry's lock keeps others from testing the file in between.
    lockFile(file, LOCK_SH);
    block._path = path;
    block._file = std::move(file);
    block._isNew = isNew;
    return block;
}

bool SharedBlock::map(const File& file, size_t smallestSize) {
    // An existing block may be larger than asked for and is then mapped whole; a smaller one is
    // refused. An unknown size counts as 0.
    const auto size = static_cast<size_t>(file.size().value_or(0));
    if (size < smallestSize)
        return fail(EINVAL);
    void* bytes = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file.handle(), 0);
    if (bytes == MAP_FAILED)
        return fail();
    _bytes = bytes;
    _size = size;
    return true;
}

SharedBlock::SharedBlock(SharedBlock&& other) noexcept { *this = std::move(other); }

SharedBlock& SharedBlock::operator=(SharedBlock&& other) noexcept {
    std::swap(_path, other._path);
    std::swap(_file, other._file);
    std::swap(_bytes, other._bytes);
    std::swap(_size, other._size);
    std::swap(_isNew, other._isNew);
    return *this;
}

SharedBlock::~SharedBlock() {
    // Nothing is mapped after a failed opening, a move or keepUntilExit.
    if (!_bytes)
        return;
    munmap(_bytes, _size);
    const Registry registry;
    // The registry stays locked from the test to the removal, so nobody can open the file in
    // between and be left with a nameless one.
    if (registry && !isHeldByOthers(_file))
        unlink(_path.c_str());
}

void SharedBlock::keepUntilExit() {
    _file.release();
    _bytes = nullptr;
}

SharedMutex SharedMutex::open(const std::string& name, Sharing sharing) {
    SharedMutex mutex;
    // The mutex is made only by whoever creates the block. Making it again would wipe out the
    // state of one that others may hold.
    mutex._block =
        SharedBlock::open(name, sizeof(pthread_mutex_t), sharing, [](void* bytes) { makeMutex(bytes, true); });
    return mutex;
}

SharedMutex::SharedMutex(SharedMutex&& other) noexcept { *this = std::move(other); }

SharedMutex& SharedMutex::operator=(SharedMutex&& other) noexcept {
    std::swap(_block, other._block);
    std::swap(_depth, other._depth);
    return *this;
}

SharedMutex::~SharedMutex() {
    // Each successful unlock lowers the depth by one, so a mutex locked three times takes three
    // rounds. A failure ends the loop with the depth above zero.
    while (_depth > 0 && unlock()) {
    }
    // Another thread of ours has it. The system gives it on when that thread ends, and looks at this memory then.
    if (_depth > 0)
        _block.keepUntilExit();
}

bool SharedMutex::lock(Milliseconds timeout) {
    auto* mutex = static_cast<pthread_mutex_t*>(_block.bytes());
    const Deadline deadline(timeout);
    // Without a time in the deadline this waits for as long as it takes.
    const int error =
        deadline.time() ? pthread_mutex_clocklock(mutex, CLOCK_MONOTONIC, deadline.time()) : pthread_mutex_lock(mutex);
    if (error != 0 && error != EOWNERDEAD)
        return fail(error);
    // The former owner ended while holding the mutex, and it is now ours. Unless it is marked
    // consistent before being unlocked, nobody could lock it again. Locks counted for the former
    // owner no longer exist, so the depth starts over and becomes 1.
    if (error == EOWNERDEAD) {
        pthread_mutex_consistent(mutex);
        _depth = 0;
    }
    _depth++;
    return true;
}

bool SharedMutex::unlock() {
    const int error = pthread_mutex_unlock(static_cast<pthread_mutex_t*>(_block.bytes()));
    if (error != 0)
        return fail(error);
    _depth--;
    return true;
}

namespace {

// Needs a block that was opened successfully, since an empty one has no memory to find an event
// in.
Event& eventIn(const SharedBlock& block) { return *static_cast<Event*>(block.bytes()); }

} // namespace

SharedEvent SharedEvent::open(const std::string& name, Sharing sharing) {
    SharedEvent event;
    // The event is built in the shared memory by the creator alone; those who come later use it as
    // they find it.
    event._block = SharedBlock::open(name, sizeof(Event), sharing, [](void* bytes) { new (bytes) Event; });
    return event;
}

bool SharedEvent::wait(Milliseconds timeout) noexcept { return eventIn(_block).wait(timeout); }

void SharedEvent::signal() noexcept { eventIn(_block).signal(); }

void SharedEvent::reset() noexcept { eventIn(_block).reset(); }

} // namespace platform
