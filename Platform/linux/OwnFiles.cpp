#include "Platform/OwnFiles.h"

#include "Platform/Files.h"
#include "Platform/linux/System.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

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
    if (fstat(oldFile, &status) == 0)
        fchmod(newFile, takeOverOwner(newFile, status));
}

bool removeLink(const std::string& path) {
    const std::string systemPath = toSystemPath(path);
    struct stat status;
    const bool isLink = lstat(systemPath.c_str(), &status) == 0 && S_ISLNK(status.st_mode);
    return !isLink || unlink(systemPath.c_str()) == 0 || fail();
}

void limitReaders(int file, const std::string& path) {
    struct stat other;
    struct stat status;
    if (path.empty() || stat(toSystemPath(path).c_str(), &other) != 0 || fstat(file, &status) != 0)
        return;
    const mode_t rights = takeOverOwner(file, other);
    mode_t kept = (status.st_mode & 07777) | 0600; // folders may hand on their group
    for (const mode_t readers : {groupsRights, othersRights})
        if (!(rights & readers & anyReading))
            kept &= ~readers;
    fchmod(file, kept);
}

void limitReadersOfFolder(const std::string& folder, const std::string& path) {
    const File file(open(toSystemPath(folder).c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (file)
        limitReaders(file.handle(), path);
}

} // namespace platform
