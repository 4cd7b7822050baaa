#pragma once

#include "Platform/Files.h"

namespace platform {

/// Replaces a file whole or not at all; every save goes through it. The new content is written aside, and takes the
/// place of the old one when `commit` has seen all of it on the disk. Until then, and whatever happens, the old file
/// stands. The new one keeps its date of creation, its rights and its owner. A link stays and what it leads to is
/// replaced. A file that is new can be written by all who may write beside it.
class AtomicFile {
public:
    /// Refused when the file exists and may not be written: it is read-only, not a plain file, or somebody else has it
    /// open for writing and lets nobody else write.
    explicit AtomicFile(const std::string& path);
    ~AtomicFile();
    AtomicFile(const AtomicFile&) = delete;
    AtomicFile& operator=(const AtomicFile&) = delete;

    explicit operator bool() const { return bool(_file); }

    /// Adds to the end. After a failure `commit` answers false.
    bool append(const void* bytes, size_t length);

    /// The content so far, for reading, and for writing out of order. Who writes here checks the results.
    File& file() { return _file; }

    bool commit();

private:
    bool nameContent();

    std::string _path;      ///< these two as the system takes them
    std::string _pathAside; ///< empty while the content has no name
    File _replaced;
    File _file;
    int _error = 0;
};

/// The whole of it in one call.
bool writeFileAtomically(const std::string& path, const void* bytes, size_t length);

} // namespace platform
