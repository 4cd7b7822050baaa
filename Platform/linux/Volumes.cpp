#include "Platform/linux/Volumes.h"

#include "Platform/linux/System.h"

#include <algorithm>
#include <fstream>
#include <memory>
#include <mntent.h>
#include <string_view>
#include <sys/stat.h>
#include <sys/sysmacros.h>

namespace platform {

namespace {

template <typename List>
bool contains(const List& list, std::string_view value) {
    return std::find(std::begin(list), std::end(list), value) != std::end(list);
}

// Mounted below these is what belongs to the system itself.
bool isSystemPath(std::string_view path) {
    constexpr std::string_view systemFolders[] = {"/boot", "/dev", "/etc", "/proc", "/run", "/snap", "/sys", "/var"};
    if (path.starts_with("/run/media/"))
        return false;
    return contains(systemFolders, path.substr(0, path.find('/', 1)));
}

// Tells from the device, which answers at once. The volume itself may hang when its server is gone.
bool isRemovable(const char* device) {
    struct stat status;
    if (stat(device, &status) != 0 || !S_ISBLK(status.st_mode))
        return false;
    const std::string folder =
        "/sys/dev/block/" + std::to_string(major(status.st_rdev)) + ":" + std::to_string(minor(status.st_rdev));
    for (const char* place : {"/removable", "/../removable"}) { // of a disk, of a part of one
        std::ifstream file(folder + place);
        if (int value = 0; file >> value)
            return value != 0;
    }
    return false;
}

VolumeKind kindOf(const mntent& mount) {
    constexpr std::string_view memoryTypes[] = {"tmpfs", "ramfs"};
    constexpr std::string_view opticalTypes[] = {"iso9660", "udf"};
    constexpr std::string_view remoteTypes[] = {"9p",  "afs",  "ceph", "cifs",       "davfs",      "fuse.davfs2",
                                                "nfs", "nfs4", "smb3", "fuse.sshfs", "fuse.rclone"};
    const std::string_view type = mount.mnt_type;
    if (contains(memoryTypes, type))
        return VolumeKind::memory;
    if (contains(opticalTypes, type))
        return VolumeKind::optical;
    if (contains(remoteTypes, type))
        return VolumeKind::remote;
    if (std::string_view(mount.mnt_fsname).starts_with("/dev/"))
        return isRemovable(mount.mnt_fsname) ? VolumeKind::removable : VolumeKind::fixed;
    return VolumeKind::unknown;
}

} // namespace

std::vector<Volume> volumesIn(const char* tablePath) {
    std::vector<Volume> volumes = {{"/", VolumeKind::fixed}};
    const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent(tablePath, "re"), endmntent);
    mntent mount;
    char line[8192];
    while (table && getmntent_r(table.get(), &mount, line, sizeof line)) {
        const VolumeKind kind = kindOf(mount);
        const std::string path = fromSystemPath(mount.mnt_dir);
        const bool isRoot = path == "/";
        if (isRoot && kind != VolumeKind::unknown)
            volumes.front().kind = kind;
        if (!isRoot && kind != VolumeKind::unknown && !isSystemPath(path))
            volumes.push_back({path, kind});
    }
    return volumes;
}

std::vector<Volume> volumes() { return volumesIn("/proc/self/mounts"); }

} // namespace platform
