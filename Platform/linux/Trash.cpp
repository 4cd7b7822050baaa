#include "Platform/Clock.h"
#include "Platform/Errors.h"
#include "Platform/Files.h"
#include "Platform/Shell.h"
#include "Platform/linux/System.h"
#include "Platform/linux/UserFolders.h"

#include <cstdio>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

// The trash that all desktops share: a folder with the thrown away files, and one that tells for each where it was.
// A file stays on its volume, so that throwing it away is only a new name for it.
namespace platform {

namespace {

// All paths here are as the system takes them.
struct TrashCan {
    std::string folder;
    std::string volume; // places are written down relative to it; empty in the can of the user's home
};

std::optional<struct stat> statusOf(const std::string& path) {
    struct stat status;
    if (lstat(path.c_str(), &status) == 0)
        return status;
    return noAnswer();
}

// Absolute, and without links but for the last name, which may be one itself.
std::string placeOf(const std::string& path) {
    std::error_code error;
    const std::string folder = std::filesystem::canonical(parentFolder(path), error);
    return (folder == "/" ? "" : folder) + "/" + lastName(path);
}

std::string volumeOf(const std::string& place, dev_t device) {
    std::string top = parentFolder(place);
    while (top != "/") {
        const auto parent = statusOf(parentFolder(top));
        if (!parent || parent->st_dev != device)
            break;
        top = parentFolder(top);
    }
    return top;
}

bool makeOwnFolder(const std::string& path) {
    if (mkdir(path.c_str(), 0700) != 0 && errno != EEXIST)
        return fail();
    const auto status = statusOf(path);
    return status && ((S_ISDIR(status->st_mode) && status->st_uid == getuid()) || fail(EPERM));
}

std::optional<TrashCan> canInHome(dev_t device) {
    const std::string data = toSystemPath(userFolder("XDG_DATA_HOME", ".local/share"));
    std::error_code error;
    std::filesystem::create_directories(data, error);
    struct stat status;
    if (stat(data.c_str(), &status) != 0 || status.st_dev != device || !makeOwnFolder(data + "/Trash"))
        return std::nullopt;
    return TrashCan{data + "/Trash", ""};
}

std::optional<TrashCan> canOnVolume(const std::string& volume) {
    const std::string user = std::to_string(getuid());
    const std::string start = volume == "/" ? "/" : volume + "/";

    // A folder for all users counts only when nobody can take away what belongs to somebody else.
    const auto common = statusOf(start + ".Trash");
    const bool isSafe = common && S_ISDIR(common->st_mode) && common->st_mode & S_ISVTX;
    for (const std::string& folder : {isSafe ? start + ".Trash/" + user : std::string(), start + ".Trash-" + user})
        if (!folder.empty() && makeOwnFolder(folder))
            return TrashCan{folder, volume};
    return std::nullopt;
}

std::string percentEncode(std::string_view path) {
    constexpr std::string_view plain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_.!~*'()/";
    std::string text;
    for (const char byte : path) {
        char code[4];
        std::snprintf(code, sizeof code, "%%%02X", static_cast<unsigned char>(byte));
        text += plain.find(byte) == plain.npos ? std::string(code) : std::string(1, byte);
    }
    return text;
}

std::string describe(const TrashCan& can, const std::string& place) {
    const size_t start = can.volume.empty() ? 0 : can.volume == "/" ? 1 : can.volume.size() + 1;
    const LocalTime now = toLocalTime(currentTime()).value_or(LocalTime());
    char date[80];
    std::snprintf(date, sizeof date, "%04d-%02d-%02dT%02d:%02d:%02d", now.year, now.month, now.day, now.hour,
                  now.minute, now.second);
    return "[Trash Info]\nPath=" + percentEncode(std::string_view(place).substr(start)) + "\nDeletionDate=" + date +
           "\n";
}

// False with EEXIST when the can holds something of that name.
bool throwAway(const std::string& place, const TrashCan& can, const std::string& name) {
    const std::string notePath = fromSystemPath(can.folder + "/info/" + name + ".trashinfo");
    const std::string note = describe(can, place);
    File file = File::open(notePath, {.write = true, .creation = Creation::onlyNew});
    if (!file)
        return false;
    if (file.writeAt(0, note.data(), note.size()) && file.close() &&
        moveFile(fromSystemPath(place), fromSystemPath(can.folder + "/files/" + name)))
        return true;
    const int error = lastError();
    removeFile(notePath);
    return fail(error);
}

} // namespace

bool moveToTrash(const std::string& path) {
    const std::string systemPath = toSystemPath(path);
    const std::string wholeName = lastName(systemPath);
    if (wholeName.empty() || wholeName == "." || wholeName == "..")
        return fail(EINVAL);
    const std::string place = placeOf(systemPath);
    const auto status = statusOf(place);
    if (!status)
        return false;
    auto can = canInHome(status->st_dev);
    if (!can)
        can = canOnVolume(volumeOf(place, status->st_dev));
    if (!can || !makeOwnFolder(can->folder + "/files") || !makeOwnFolder(can->folder + "/info"))
        return false;

    constexpr size_t longestName = 200; // leaves room for what is added to it
    const std::string name = wholeName.size() <= longestName ? wholeName : uniqueName("");
    return throwAway(place, *can, name) || (lastError() == EEXIST && throwAway(place, *can, name + uniqueName(".")));
}

bool isInTrash(int handle) {
    std::error_code error;
    std::filesystem::path place = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(handle), error);
    for (; place.has_relative_path(); place = place.parent_path()) {
        const std::filesystem::path folder = place.parent_path();
        const std::string note = "info/" + place.filename().string() + ".trashinfo";
        if (folder.filename() == "files" && std::filesystem::exists(folder.parent_path() / note, error))
            return true;
    }
    return false;
}

} // namespace platform
