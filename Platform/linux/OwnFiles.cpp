#include "Platform/OwnFiles.h"

#include "Platform/Files.h"
#include "Platform/linux/AccessList.h"
#include "Platform/linux/System.h"

#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

std::string pathBehindLink(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_symlink(toSystemPath(path), error) ? pathWithoutLinks(path) : path;
}

std::string pathWithoutLinks(const std::string& path) {
    std::error_code error;
    const std::string target = std::filesystem::canonical(toSystemPath(path), error);
    return error ? path : fromSystemPath(target);
}

namespace {

constexpr mode_t ownersRights = 0700;
constexpr mode_t groupsRights = 0070;
constexpr mode_t othersRights = 0007;
constexpr mode_t anyReading = 0444;

// Few may give a file to another user, but everybody to a group that he belongs to. Where even that fails, the members
// of the file's own group may do what the former group and all others could.
mode_t takeOverOwner(int file, const struct stat& former) {
    const bool isGiven =
        fchown(file, former.st_uid, former.st_gid) == 0 || fchown(file, static_cast<uid_t>(-1), former.st_gid) == 0;
    struct stat status;
    if (isGiven || (fstat(file, &status) == 0 && status.st_gid == former.st_gid))
        return former.st_mode & 0777;
    const mode_t common = former.st_mode >> 3 & former.st_mode & othersRights;
    return (former.st_mode & ownersRights) | common << 3 | common;
}

} // namespace

void takeOverRights(int oldFile, int newFile) noexcept {
    struct stat status;
    if (fstat(oldFile, &status) != 0)
        return;
    const AccessList list(oldFile);
    status.st_mode = list.getModeAlone(status.st_mode);
    const mode_t rights = takeOverOwner(newFile, status);
    if (list && list.giveTo(newFile, status))
        return;
    removeAccessList(newFile);
    fchmod(newFile, rights);
}

bool removeLink(const std::string& path) {
    const std::string systemPath = toSystemPath(path);
    struct stat status;
    const bool isLink = lstat(systemPath.c_str(), &status) == 0 && S_ISLNK(status.st_mode);
    return !isLink || unlink(systemPath.c_str()) == 0 || fail();
}

namespace {

/// That of a new file comes from its folder, and may name people who can't read what the file belongs to.
mode_t dropAccessList(int file, mode_t mode) {
    const AccessList list(file);
    removeAccessList(file);
    return list.getModeAlone(mode);
}

} // namespace

void limitReaders(int file, const std::string& path) {
    struct stat other;
    struct stat status;
    if (path.empty() || stat(toSystemPath(path).c_str(), &other) != 0 || fstat(file, &status) != 0)
        return;
    const AccessList list(toSystemPath(path));
    other.st_mode = list.getModeAlone(other.st_mode);
    const mode_t rights = takeOverOwner(file, other);
    if (list && list.giveTo(file, other) && fstat(file, &status) == 0) {
        fchmod(file, (status.st_mode & 07777) | 0600);
        return;
    }
    if ((rights & anyReading) != anyReading)
        status.st_mode = dropAccessList(file, status.st_mode);
    mode_t kept = (status.st_mode & 07777) | 0600; // folders may hand on their group
    if (other.st_gid != status.st_gid && !AccessList(file))
        kept &= ~0020U; // which was meant for the members of the former one
    for (const mode_t readers : {groupsRights, othersRights})
        if (!(rights & readers & anyReading))
            kept &= ~readers;
    fchmod(file, kept);
}

FileRights fileRights(const std::string& path) {
    const std::string systemPath = toSystemPath(path);
    struct stat status;
    if (stat(systemPath.c_str(), &status) != 0)
        return {};
    return {status.st_uid, status.st_gid, AccessList(systemPath).getModeAlone(status.st_mode)};
}

void giveRights(int file, const FileRights& rights) {
    struct stat former = {};
    former.st_uid = rights.owner;
    former.st_gid = rights.group;
    former.st_mode = rights.mode;
    removeAccessList(file);
    fchmod(file, (takeOverOwner(file, former) & 0666) | 0600);
}

bool isFileOfUser(const std::string& path) {
    struct stat status;
    return stat(toSystemPath(path).c_str(), &status) == 0 && status.st_uid == geteuid();
}

namespace {

File openFolder(const std::string& path) {
    return File(open(toSystemPath(path).c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
}

} // namespace

void limitReadersOfFolder(const std::string& folder, const std::string& path) {
    if (const File file = openFolder(folder))
        limitReaders(file.handle(), path);
}

namespace {

/// Who may write into the other folder. In one like /tmp everybody does, but has things of his own there.
mode_t getWriters(const struct stat& folder) { return folder.st_mode & S_ISVTX ? 0 : folder.st_mode & 0022; }

/// Nobody loses anything by another group where everybody may read.
bool takeGroup(int file, const struct stat& status, mode_t reading, gid_t group) {
    const mode_t allReading = reading & (groupsRights | othersRights);
    const bool isOpenToAll = (status.st_mode & allReading) == allReading;
    return status.st_gid == group || (isOpenToAll && fchown(file, static_cast<uid_t>(-1), group) == 0);
}

} // namespace

void shareFile(int file, const std::string& path) {
    struct stat status;
    struct stat parent;
    if (fstat(file, &status) != 0 || stat(parentFolder(toSystemPath(path)).c_str(), &parent) != 0)
        return;
    if (!(status.st_mode & S_IWUSR)) // somebody wants it to stay as it is
        return;
    parent.st_mode = AccessList(parentFolder(toSystemPath(path))).getModeOfGroup(parent.st_mode);
    const mode_t reading = S_ISDIR(status.st_mode) ? 0555 : 0444;
    mode_t writers = getWriters(parent);
    if ((writers & groupsRights) && !takeGroup(file, status, reading, parent.st_gid))
        writers &= ~groupsRights;
    for (const mode_t readers : {groupsRights, othersRights})
        if ((status.st_mode & readers & reading) != (readers & reading))
            writers &= ~readers;
    const bool isGroupReading = (status.st_mode & groupsRights & reading) == (groupsRights & reading);
    if ((writers & othersRights) && isGroupReading) // whose members may not do less than all others
        writers |= 0020;
    if (AccessList(file)) // whose people would all get what the group's bits say
        writers &= ~groupsRights;
    if (writers != 0)
        fchmod(file, (status.st_mode & 07777) | writers);
}

void shareFolder(const std::string& folder) {
    if (const File file = openFolder(folder))
        shareFile(file.handle(), folder);
}

} // namespace platform
