#include "Platform/AtomicFile.h"

#include "Platform/Errors.h"
#include "Platform/OwnFiles.h"
#include "Platform/linux/AccessList.h"
#include "Platform/linux/System.h"

#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

namespace {

std::string pathOf(const File& file) { return "/proc/self/fd/" + std::to_string(file.handle()); }

constexpr const char* prefixAside = ".save-";

std::string pathBeside(const std::string& systemPath) {
    return parentFolder(systemPath) + "/" + uniqueName(prefixAside);
}

bool isNameAside(const std::string& name) {
    static const size_t length = uniqueName(prefixAside).size();
    return name.size() == length && name.starts_with(prefixAside) &&
           name.find_first_not_of("0123456789abcdef", std::strlen(prefixAside)) == name.npos;
}

// Some disks don't know who uses a file on another computer, which may also sleep over a weekend: there, the time must
// tell. It is the disk's own, by which the newest file has just been made.
bool isLeftover(const File& file, const File& newest) {
    constexpr time_t longestPause = 7 * 24 * 60 * 60;
    struct stat status, newestStatus;
    return file && fstat(file.handle(), &status) == 0 && fstat(newest.handle(), &newestStatus) == 0 &&
           S_ISREG(status.st_mode) && newestStatus.st_mtime - status.st_mtime > longestPause &&
           isUsedByNobody(file.handle());
}

// Of programs that were killed while they wrote aside. Nobody sees these files, and they may be large.
void removeLeftovers(const std::string& systemFolder, const File& newest) {
    for (const std::string& name : listFolder(fromSystemPath(systemFolder)).value_or(std::vector<std::string>())) {
        const std::string path = systemFolder + '/' + name;
        if (isNameAside(name) &&
            isLeftover(File(open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC)), newest))
            unlink(path.c_str());
    }
}

bool isReplaceable(const File& file) {
    struct stat status;
    if (fstat(file.handle(), &status) != 0)
        return fail();
    if (!S_ISREG(status.st_mode))
        return fail(EINVAL);
    const bool isReadOnly = !(status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)); // which does not stop the superuser
    return !isReadOnly || fail(EACCES);
}

bool takePlace(const std::string& systemFrom, const std::string& systemTo) {
    if (rename(systemFrom.c_str(), systemTo.c_str()) != 0)
        return fail();
    // The new name is to outlast a power failure too. Some disks cannot promise it; the file is in place all the same.
    const File folder(open(parentFolder(systemTo).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    fsync(folder.handle());
    return true;
}

/// No others than the former file has: not every disk lets them be changed later.
mode_t getRights(const File& former) {
    struct stat status;
    if (!former || fstat(former.handle(), &status) != 0)
        return 0666;
    return AccessList(former.handle()).getModeAlone(status.st_mode) & 0666;
}

// Rights, owner and date of creation stay as they were. Where the user or the disk does not allow it, the new ones do.
void takeOver(const File& from, const File& to) {
    takeOverRights(from.handle(), to.handle());
    if (const auto info = fileInfo(pathOf(from)))
        setCreationTime(pathOf(to), info->created);
}

} // namespace

AtomicFile::AtomicFile(const std::string& path) : _path(toSystemPath(pathBehindLink(path))) {
    _replaced = File::open(fromSystemPath(_path), {.write = true});
    const bool isNew = !_replaced && lastError() == ENOENT;
    if (!isNew && !(_replaced && isReplaceable(_replaced)))
        return;

    // A file without a name leaves nothing behind when the process dies. Not every disk can have one.
    const mode_t rights = getRights(_replaced);
    _file = File(open(parentFolder(_path).c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, rights));
    if (!_file) {
        const std::string pathAside = pathBeside(_path);
        _file = File(open(pathAside.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, rights));
        if (_file) {
            _pathAside = pathAside;
            markAsUsed(_file.handle());
            removeLeftovers(parentFolder(_path), _file);
        } else {
            fail();
        }
    }
    if (_file && _replaced)
        takeOverRights(_replaced.handle(), _file.handle()); // nobody else reads what is written aside
}

AtomicFile::~AtomicFile() {
    if (!_pathAside.empty())
        unlink(_pathAside.c_str());
}

bool AtomicFile::append(const void* bytes, size_t length) {
    const auto end = _file.size();
    if (end && _file.writeAt(*end, bytes, length))
        return true;
    _error = lastError();
    return false;
}

bool AtomicFile::commit() {
    if (_error != 0)
        return fail(_error);
    if (_replaced)
        takeOver(_replaced, _file);
    else
        shareFile(_file.handle(), fromSystemPath(_path));
    if (!_file.flush() || !nameContent() || !takePlace(_pathAside, _path))
        return false;
    _pathAside.clear();
    _replaced.close();
    return _file.close();
}

bool AtomicFile::nameContent() {
    if (!_pathAside.empty())
        return true;
    const std::string pathAside = pathBeside(_path);
    if (linkat(AT_FDCWD, pathOf(_file).c_str(), AT_FDCWD, pathAside.c_str(), AT_SYMLINK_FOLLOW) != 0)
        return fail();
    _pathAside = pathAside;
    return true;
}

bool writeFileAtomically(const std::string& path, const void* bytes, size_t length) {
    AtomicFile file(path);
    return file && file.append(bytes, length) && file.commit();
}

} // namespace platform
