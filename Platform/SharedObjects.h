#pragma once

#include "Platform/Clock.h"
#include "Platform/Files.h"

#include <cstddef>
#include <string>

// Objects that processes of one user share by name. A name lives as long as some process holds an object of that name,
// and ends with the last of them, also when they crash; whoever comes next starts afresh. Names may have any length and
// hold any character. One name stands for one kind of object.
namespace platform {

enum class Sharing {
    createOrOpen,
    openExisting,
};

/// Whether somebody, this process included, holds an object of that name.
bool sharedNameExists(const std::string& name);

/// Memory that several processes see. It is zero when it is new.
class SharedBlock {
public:
    SharedBlock() = default;
    SharedBlock(SharedBlock&& other) noexcept;
    SharedBlock& operator=(SharedBlock&& other) noexcept;
    ~SharedBlock();

    /// An existing block keeps its size, and is refused when that is below the one asked for. Empty on failure.
    static SharedBlock open(const std::string& name, size_t size, Sharing sharing = Sharing::createOrOpen);

    explicit operator bool() const { return _bytes != nullptr; }
    void* bytes() const { return _bytes; }
    size_t size() const { return _size; }

    /// Whether this object has brought the name to life.
    bool isNew() const { return _isNew; }

private:
    friend class SharedMutex;
    friend class SharedEvent;

    using Prepare = void (*)(void* bytes);

    static SharedBlock open(const std::string& name, size_t size, Sharing sharing, Prepare prepare);
    bool map(const File& file, size_t smallestSize);
    void keepUntilExit();

    std::string _path;
    File _file;
    void* _bytes = nullptr;
    size_t _size = 0;
    bool _isNew = false;
};

/// A lock between processes that its owner may take again, and then gives back as many times. When the owner dies the
/// next one gets it.
class SharedMutex {
public:
    SharedMutex() = default;
    SharedMutex(SharedMutex&& other) noexcept;
    SharedMutex& operator=(SharedMutex&& other) noexcept;
    ~SharedMutex();

    static SharedMutex open(const std::string& name, Sharing sharing = Sharing::createOrOpen);

    explicit operator bool() const { return bool(_block); }

    /// False after the time-out.
    [[nodiscard]] bool lock(Milliseconds timeout = forever);

    /// Only on the thread that has the lock; false on any other.
    bool unlock();

private:
    SharedBlock _block;
    int _depth = 0;
};

/// The `Event` of Threads.h between processes.
class SharedEvent {
public:
    static SharedEvent open(const std::string& name, Sharing sharing = Sharing::createOrOpen);

    explicit operator bool() const { return bool(_block); }
    bool isNew() const { return _block.isNew(); }

    /// False after the time-out.
    bool wait(Milliseconds timeout = forever) noexcept;
    void signal() noexcept;
    void reset() noexcept;

private:
    SharedBlock _block;
};

} // namespace platform
