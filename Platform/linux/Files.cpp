/*
 * Asks about, lists, changes, moves, copies and removes files and folders. A move first tries a
 * rename that refuses to replace anything; only when this fails with EXDEV is the file copied next
 * to its target, renamed there and removed at its source. A copy goes block by block into an
 * AtomicFile, which gets the rights before commit() and the date after it. Functions that answer
 * false or nothing leave the reason in lastError(), and moveFile() chooses its way by it.
 */
#include "Platform/Files.h"

#include "Platform/AtomicFile.h"
#include "Platform/Errors.h"
#include "Platform/linux/AccessList.h"
#include "Platform/linux/System.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <clocale>
#include <cstdlib>
#include <cwctype>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace platform {

namespace {

// The system lets nobody set the time at which it created a file. Where it was set by us, this attribute holds it, in
// decimal digits.
constexpr const char* creationTimeAttribute = "user.creation-time";

// Nothing is returned when the attribute is missing, isn't a number or is longer than the buffer.
// The longest 64-bit number has 20 characters, so 24 are enough. The value has no closing zero,
// hence the explicit end for from_chars.
std::optional<int64_t> creationTimeSetByUs(const std::string& systemPath) {
    std::array<char, 24> digits;
    const ssize_t length = getxattr(systemPath.c_str(), creationTimeAttribute, digits.data(), digits.size());
    int64_t time = 0;
    if (length <= 0 || std::from_chars(digits.data(), digits.data() + length, time).ec != std::errc())
        return std::nullopt;
    return time;
}

// is_symlink looks at the link itself, is_directory at what it points to. A link whose target is
// gone is therefore not a link to a folder.
bool isLinkToFolder(const std::string& systemPath) {
    std::error_code error;
    return std::filesystem::is_symlink(systemPath, error) && std::filesystem::is_directory(systemPath, error);
}

// For disks that cannot refuse by themselves to replace a file.
bool moveWhereNothingIs(const std::string& from, const std::string& to) {
    // Unlike rename, link fails with EEXIST when the name is taken. Until the unlink the file has
    // both names.
    if (link(from.c_str(), to.c_str()) == 0)
        return unlink(from.c_str()) == 0 || fail();
    if (errno == EEXIST)
        return fail();
    // Reached when the disk can't make the second name. lstat is used because a link whose target
    // is gone occupies the name as well, and stat would miss it.
    struct stat status;
    if (lstat(to.c_str(), &status) == 0)
        return fail(EEXIST);
    return rename(from.c_str(), to.c_str()) == 0 || fail();
}

bool renameOnVolume(const std::string& from, const std::string& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    // EINVAL is the answer of a disk that doesn't know RENAME_NOREPLACE. All other errors go to
    // the caller, among them EXDEV, for which moveFile() waits.
    return errno == EINVAL ? moveWhereNothingIs(from, to) : fail();
}

// Only for files: a folder is refused with EISDIR when copyFile() opens it. The copy gets a
// temporary name in the target's folder, so the last step is a rename within one disk, which still
// refuses a name that is taken.
bool moveToOtherVolume(const std::string& from, const std::string& to) {
    const std::string source = fromSystemPath(from);
    // The helpers called here take paths of the program, not of the system, so both are turned
    // back first.
    const std::string copy = fromSystemPath(parentFolder(to) + "/" + uniqueName(".move-"));
    const auto info = fileInfo(source);
    if (!info || !copyFile(source, copy))
        return false;
    setCreationTime(copy, info->created); // not every disk can keep it

    const bool isMoved = renameOnVolume(toSystemPath(copy), to);
    if (isMoved && removeFile(source))
        return true;
    // Set aside, as the removal below may fail too and would overwrite it. If the source couldn't
    // be removed, the finished copy goes again, so that the file doesn't stay in two places.
    const int error = lastError();
    removeFile(isMoved ? fromSystemPath(to) : copy);
    return fail(error);
}

// readAt() gives less than a full block only at the end of the file, so a short block ends the
// loop. 2.5 MiB are read as 1, 1 and 0.5 MiB; exactly 2 MiB need a third read, which gives 0
// bytes.
bool copyContent(File& from, AtomicFile& to) {
    constexpr size_t blockSize = 1024 * 1024;
    const auto block = std::make_unique_for_overwrite<char[]>(blockSize);
    for (int64_t position = 0;;) {
        const std::optional<size_t> length = from.readAt(position, block.get(), blockSize);
        if (!length || !to.append(block.get(), *length))
            return false;
        if (*length < blockSize)
            return true;
        position += static_cast<int64_t>(*length);
    }
}

/// That of every language lies in a file, which can't be read when too many are open. The plain one is always there.
locale_t makeLocaleForNames() {
    const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return unicode ? unicode : newlocale(LC_CTYPE_MASK, "C", nullptr);
}

/// Names that differ in nothing but case are equal, in every language.
std::wstring foldCase(const std::string& name) {
    // Made once, at the first call, and kept as long as the program runs.
    static const locale_t unicode = makeLocaleForNames();
    // mbstowcs knows only the current locale. uselocale changes it for this thread alone and must
    // be undone before returning, or the caller would go on with ours.
    const locale_t formerLocale = uselocale(unicode);
    // A name never has more characters than bytes. One of 4 bytes with a single two-byte letter is
    // cut to 3 characters. For invalid bytes mbstowcs returns the largest size_t, and min then
    // keeps the length as it was.
    std::wstring folded(name.size(), L'\0');
    folded.resize(std::min(folded.size(), mbstowcs(folded.data(), name.c_str(), folded.size())));
    uselocale(formerLocale);
    for (wchar_t& character : folded)
        character = static_cast<wchar_t>(towlower_l(static_cast<wint_t>(character), unicode));
    return folded;
}

/// The disk has an order of its own, which changes from copy to copy.
void sortNames(std::vector<std::string>& names) {
    // Pairs are compared by the folded name first and by the name itself on a tie: "A" comes
    // before "a", whatever order the disk gave.
    std::vector<std::pair<std::wstring, std::string>> entries;
    entries.reserve(names.size());
    // std::move only casts here; the name is emptied when the pair is built, after foldCase() has
    // read it.
    for (std::string& name : names)
        entries.emplace_back(foldCase(name), std::move(name));
    std::ranges::sort(entries);
    std::ranges::transform(entries, names.begin(), [](auto& entry) { return std::move(entry.second); });
}

// Not every disk can keep them. Who else may write is a matter of the new place.
void copyRights(const File& from, const File& to) {
    struct stat status;
    // The mask takes writing from the group and others and drops the special bits: 0664 becomes
    // 0644, 04775 becomes 0755. A failure is ignored and the copy goes on.
    if (fstat(from.handle(), &status) == 0)
        fchmod(to.handle(), AccessList(from.handle()).getModeAlone(status.st_mode) & 0755);
}

void copyDate(const File& from, const std::string& to) {
    struct stat status;
    if (fstat(from.handle(), &status) != 0)
        return;
    // UTIME_OMIT leaves the time of the last access alone; only the time of modification is set.
    const timespec times[] = {{0, UTIME_OMIT}, status.st_mtim};
    utimensat(AT_FDCWD, toSystemPath(to).c_str(), times, 0);
}

} // namespace

// For a link it describes the target, but isLink stays set and isHidden goes by the link's own
// name. If the target can't be reached, the values of the link itself remain.
std::optional<FileInfo> fileInfo(const std::string& path) {
    const std::string systemPath = toSystemPath(path);
    const unsigned wanted = STATX_BASIC_STATS | STATX_BTIME;
    struct statx status;
    if (statx(AT_FDCWD, systemPath.c_str(), AT_SYMLINK_NOFOLLOW, wanted, &status) != 0)
        return noAnswer();

    FileInfo info;
    info.isLink = S_ISLNK(status.stx_mode);
    if (info.isLink) {
        struct statx target;
        if (statx(AT_FDCWD, systemPath.c_str(), 0, wanted, &target) == 0)
            status = target;
    }
    info.isFolder = S_ISDIR(status.stx_mode);
    info.isHidden = lastName(systemPath).starts_with('.');
    info.size = static_cast<int64_t>(status.stx_size);
    info.modified = status.stx_mtime.tv_sec;
    // The mask tells which values the disk has really filled in. The time set by setCreationTime()
    // comes first, then the disk's own, and the time of modification if there is neither.
    const bool isBirthKnown = status.stx_mask & STATX_BTIME;
    info.created = creationTimeSetByUs(systemPath).value_or(isBirthKnown ? status.stx_btime.tv_sec : info.modified);
    return info;
}

// Device and inode number together name a file. Since stat follows links, a link and its target
// have the same identity, as have two hard links.
std::optional<FileIdentity> fileIdentity(const std::string& path) {
    struct stat status;
    if (stat(toSystemPath(path).c_str(), &status) != 0)
        return noAnswer();
    return FileIdentity{status.st_dev, status.st_ino};
}

bool isSameFile(const std::string& path, const std::string& other) {
    const std::optional<FileIdentity> identity = fileIdentity(path);
    // Without the first check two missing files would count as the same one, because two empty
    // answers are equal.
    return identity && identity == fileIdentity(other);
}

bool setCreationTime(const std::string& path, int64_t secondsSince1970) {
    const std::string digits = std::to_string(secondsSince1970);
    const std::string systemPath = toSystemPath(path);
    return setxattr(systemPath.c_str(), creationTimeAttribute, digits.data(), digits.size(), 0) == 0 || fail();
}

bool setModificationTime(const std::string& path, int64_t secondsSince1970) {
    // The first entry is the time of the last access, which is set to the same second.
    const timespec times[] = {{secondsSince1970, 0}, {secondsSince1970, 0}};
    return utimensat(AT_FDCWD, toSystemPath(path).c_str(), times, 0) == 0 || fail();
}

// True if nobody has the right to write, even where the system would let this user do it, and also
// if this user can't write for another reason, such as a disk mounted read-only. A file that can't
// be examined gives false with the error kept.
bool isReadOnly(const std::string& path) {
    const std::string systemPath = toSystemPath(path);
    struct stat status;
    if (stat(systemPath.c_str(), &status) != 0)
        return fail();
    const bool isMarked = !(status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH));
    return isMarked || faccessat(AT_FDCWD, systemPath.c_str(), W_OK, AT_EACCESS) != 0;
}

bool setReadOnly(const std::string& path, bool isReadOnly) {
    const std::string systemPath = toSystemPath(path);
    struct stat status;
    if (stat(systemPath.c_str(), &status) != 0)
        return fail();
    // Marking takes the right to write from everybody, unmarking gives it back to the owner alone:
    // 0664 becomes 0444 and then 0644.
    const mode_t writing = S_IWUSR | S_IWGRP | S_IWOTH;
    const mode_t rights = status.st_mode & 07777;
    return chmod(systemPath.c_str(), isReadOnly ? rights & ~writing : rights | S_IWUSR) == 0 || fail();
}

std::optional<std::vector<std::string>> listFolder(const std::string& path) {
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(toSystemPath(path).c_str()), closedir);
    if (!folder)
        return noAnswer();
    std::vector<std::string> names;
    for (;;) {
        // readdir returns null at the end and on failure alike; only errno tells them apart. It is
        // cleared before each call because the work in the loop may change it.
        errno = 0;
        const dirent* entry = readdir(folder.get());
        if (!entry)
            break;
        const std::string_view name = entry->d_name;
        if (name != "." && name != "..")
            names.push_back(fromSystemPath(name));
    }
    if (errno != 0)
        return noAnswer();
    sortNames(names);
    return names;
}

bool makeFolder(const std::string& path) { return mkdir(toSystemPath(path).c_str(), 0777) == 0 || fail(); }

// rmdir refuses a link, so a link to a folder is removed like a file and its target stays. A real
// folder must be empty.
bool removeFolder(const std::string& path) {
    const std::string systemPath = toSystemPath(path);
    if (isLinkToFolder(systemPath))
        return removeFile(path);
    return rmdir(systemPath.c_str()) == 0 || fail();
}

bool removeFile(const std::string& path) { return unlink(toSystemPath(path).c_str()) == 0 || fail(); }

bool removeTree(const std::string& path) {
    std::error_code error;
    // Links inside are removed, not followed. For a path that doesn't exist the count is 0 without
    // an error, which becomes ENOENT below.
    const std::uintmax_t count = std::filesystem::remove_all(toSystemPath(path), error);
    if (error)
        return fail(error.value());
    return count > 0 || fail(ENOENT);
}

bool emptyFolder(const std::string& path) {
    // Through the open folder the entries stay those of this folder, even if somebody puts a link in its place now.
    const File folder(open(toSystemPath(path).c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (!folder)
        return fail();
    const std::string openFolder = "/proc/self/fd/" + std::to_string(folder.handle()) + "/";
    const auto names = listFolder(openFolder + ".");
    if (!names)
        return false;
    // The names were all read before the first removal, so the listing isn't disturbed by it. The
    // first failure ends the loop; entries removed until then stay removed.
    for (const std::string& name : *names)
        if (!removeTree(openFolder + name))
            return false;
    return true;
}

bool moveFile(const std::string& from, const std::string& to) {
    const std::string systemFrom = toSystemPath(from);
    const std::string systemTo = toSystemPath(to);
    if (renameOnVolume(systemFrom, systemTo))
        return true;
    return lastError() == EXDEV && moveToOtherVolume(systemFrom, systemTo);
}

bool copyFile(const std::string& from, const std::string& to) {
    // Opened before the target is made, so a missing source leaves nothing behind.
    File source = File::open(from);
    if (!source)
        return false;
    // Also catches two names of one file, such as a link and its target. A target that doesn't
    // exist yet is never the same.
    if (isSameFile(from, to))
        return fail(EINVAL);
    AtomicFile target(to);
    if (!target || !copyContent(source, target))
        return false;
    copyRights(source, target.file());
    if (!target.commit())
        return false;
    copyDate(source, to); // in its place: what is written aside and looks old is taken for a leftover
    return true;
}

} // namespace platform
