#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Paths are UTF-8 and separated by "/". Names on the disk may hold bytes that are not well-formed UTF-8, or a "\",
// which some callers take for a separator: each such byte is shown as a private character (U+EF00 plus the byte). Every
// call here turns these back, so that such a file can be opened, renamed and deleted like any other, and no name can be
// taken for another path. Paths that hold a NUL name nothing.
//
// Calls that answer false or nothing have changed nothing, unless they say otherwise; `lastError()` tells why.
namespace platform {

enum class Creation {
    never,     ///< the file must exist
    ifMissing, ///< what exists is kept
    always,    ///< what exists is emptied
    onlyNew,   ///< the file must not exist
};

/// What a file is opened for, and what others may do with it meanwhile. The promise binds every program that opens
/// files through this layer.
struct OpenMode {
    bool read = true;
    bool write = false;
    Creation creation = Creation::never;
    bool othersMayRead = true;
    bool othersMayWrite = true;
    bool inheritedByChildren = false;

    /// For files with a known name in a folder that others may write to: the file is made readable by this user alone,
    /// and one that is a link or belongs to somebody else is refused.
    bool isPrivate = false;
};

/// An open file, closed when it goes. Used by one thread at a time.
class File {
public:
    File() = default;
    explicit File(int handle) : _handle(handle) {}
    File(File&& other) noexcept : _handle(other.release()) {}
    File& operator=(File&& other) noexcept;
    ~File() { close(); }

    /// Not open when the system refuses. Never waits, not even for the other end of a pipe.
    static File open(const std::string& path, const OpenMode& mode = {});

    explicit operator bool() const { return _handle >= 0; }

    /// How many bytes were read: fewer than wanted only at the end of the file. Nothing on an error.
    std::optional<size_t> readAt(int64_t position, void* bytes, size_t length);

    /// False when not all bytes could be written; some of them may have been.
    bool writeAt(int64_t position, const void* bytes, size_t length);

    std::optional<int64_t> size() const;
    bool setSize(int64_t size);

    /// Returns when the disk itself holds what was written.
    bool flush();

    /// False when the system reports only now that something could not be stored.
    bool close();

    /// The system's number for the open file, -1 when it is closed.
    int handle() const { return _handle; }

    /// Leaves closing the handle to the caller.
    int release();

private:
    int _handle = -1;
};

struct FileInfo {
    bool isFolder = false; ///< also true for a link to a folder
    bool isLink = false;
    bool isHidden = false;
    int64_t size = 0;
    int64_t created = 0;  ///< seconds since 1 January 1970, UTC
    int64_t modified = 0; ///< the same
};

/// Tells about what a link leads to; about the link itself when it leads nowhere. Nothing when nothing has that name.
std::optional<FileInfo> fileInfo(const std::string& path);

/// What tells an existing file or folder from all others at this moment, by whatever path it is named.
struct FileIdentity {
    uint64_t volume;
    uint64_t number;
    auto operator<=>(const FileIdentity&) const = default;
};

std::optional<FileIdentity> fileIdentity(const std::string& path);

/// True when both paths lead to one existing file or folder.
bool isSameFile(const std::string& path, const std::string& other);

bool setCreationTime(const std::string& path, int64_t secondsSince1970);
bool setModificationTime(const std::string& path, int64_t secondsSince1970);

/// Whether this user may not write to the file, or it is marked as not to be written by anybody.
bool isReadOnly(const std::string& path);
bool setReadOnly(const std::string& path, bool isReadOnly);

/// The names in a folder without "." and "..", in alphabetical order without regard to case. None of them is empty or
/// holds a "/".
std::optional<std::vector<std::string>> listFolder(const std::string& path);

bool makeFolder(const std::string& path);

/// Removes an empty folder. Of a link to a folder only the link goes.
bool removeFolder(const std::string& path);

/// Removes a file, or a link of any kind.
bool removeFile(const std::string& path);

/// Removes a file, or a folder with all that it holds. Links are removed, never followed. May stop half-way.
bool removeTree(const std::string& path);

/// Removes all that a folder holds, by the same rules. A link to a folder is refused.
bool emptyFolder(const std::string& path);

/// Renames a file or folder, and never replaces one. A file may go to another volume, a folder may not.
bool moveFile(const std::string& from, const std::string& to);

/// Copies one file with its date of modification, replacing the target whole or not at all. A target that is new has
/// the same rights, but can be written by those who may write beside it; one that is replaced keeps its own.
bool copyFile(const std::string& from, const std::string& to);

enum class VolumeKind { unknown, fixed, optical, removable, remote, memory };

struct Volume {
    std::string path;
    VolumeKind kind = VolumeKind::unknown;
};

/// The volumes that a user would know of: the root first, then the others in the order in which they were mounted.
std::vector<Volume> volumes();

} // namespace platform
