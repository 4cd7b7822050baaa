#include "Platform/linux/AccessList.h"

#include <cstring>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/xattr.h>
#include <vector>

namespace platform {

namespace {

using Entry = posix_acl_xattr_entry;

constexpr const char* attribute = "system.posix_acl_access";
constexpr posix_acl_xattr_header header = {POSIX_ACL_XATTR_VERSION};

constexpr auto unnamed = static_cast<uint32_t>(ACL_UNDEFINED_ID);
constexpr std::pair<uint16_t, uint32_t> owner = {ACL_USER_OBJ, unnamed};
constexpr std::pair<uint16_t, uint32_t> group = {ACL_GROUP_OBJ, unnamed};
constexpr std::pair<uint16_t, uint32_t> mask = {ACL_MASK, unnamed};
constexpr std::pair<uint16_t, uint32_t> others = {ACL_OTHER, unnamed};

bool isMasked(uint16_t kind) { return kind == ACL_USER || kind == ACL_GROUP_OBJ || kind == ACL_GROUP; }

std::string pathOf(int file) { return "/proc/self/fd/" + std::to_string(file); }

} // namespace

AccessList::AccessList(const std::string& systemPath) {
    const ssize_t length = getxattr(systemPath.c_str(), attribute, nullptr, 0);
    if (length <= static_cast<ssize_t>(sizeof(header)))
        return;
    std::vector<char> bytes(static_cast<size_t>(length));
    if (getxattr(systemPath.c_str(), attribute, bytes.data(), bytes.size()) != length)
        return;
    for (size_t place = sizeof(header); place + sizeof(Entry) <= bytes.size(); place += sizeof(Entry)) {
        Entry entry;
        std::memcpy(&entry, &bytes[place], sizeof(entry));
        _rights[{entry.e_tag, entry.e_id}] = entry.e_perm;
    }
}

AccessList::AccessList(int file) : AccessList(pathOf(file)) {}

mode_t AccessList::getModeOfGroup(mode_t mode) const {
    const auto found = _rights.find(group);
    return found == _rights.end() ? mode : mode & (~0070U | static_cast<mode_t>(found->second) << 3);
}

// Who is on it may be there to do less than others. Then he is one of them, or of the group.
mode_t AccessList::getModeAlone(mode_t mode) const {
    const mode_t most = mode >> 3;
    mode_t alone = getModeOfGroup(mode);
    for (const auto& [holder, rights] : _rights) {
        if (holder.first == ACL_USER)
            alone &= ~0070U | (rights & most) << 3;
        if (holder.first == ACL_USER || holder.first == ACL_GROUP)
            alone &= ~0007U | (rights & most);
    }
    return alone;
}

bool AccessList::giveTo(int file, const struct stat& former) const {
    struct stat present;
    if (fstat(file, &present) != 0)
        return false;
    AccessList list = *this;
    if (present.st_uid != former.st_uid || present.st_gid != former.st_gid)
        list.nameFormerOwners(former, present);
    if (S_ISDIR(present.st_mode))
        for (auto& [holder, rights] : list._rights)
            rights |= rights & ACL_READ ? ACL_EXECUTE : 0;
    return list.store(file);
}

// The mask is made anew, as it held for none of the former owner's rights.
void AccessList::nameFormerOwners(const struct stat& former, const struct stat& present) {
    const uint16_t most = _rights.contains(mask) ? _rights[mask] : 07;
    for (auto& [holder, rights] : _rights)
        if (isMasked(holder.first))
            rights &= most;
    if (present.st_uid != former.st_uid)
        _rights[{ACL_USER, former.st_uid}] = _rights[owner];
    if (present.st_gid != former.st_gid) {
        _rights[{ACL_GROUP, former.st_gid}] |= _rights[group];
        for (const auto& [holder, rights] : _rights) // its members may be in any group that is on the list, or in none
            if (holder.first == ACL_GROUP || holder == others)
                _rights[group] &= rights;
    }
    _rights[mask] = 0;
    for (const auto& [holder, rights] : _rights)
        if (isMasked(holder.first))
            _rights[mask] |= rights;
}

bool AccessList::store(int file) const {
    std::vector<char> bytes(sizeof(header) + _rights.size() * sizeof(Entry));
    std::memcpy(bytes.data(), &header, sizeof(header));
    size_t place = sizeof(header);
    for (const auto& [holder, rights] : _rights) {
        const Entry entry = {holder.first, rights, holder.second};
        std::memcpy(&bytes[place], &entry, sizeof(entry));
        place += sizeof(entry);
    }
    return setxattr(pathOf(file).c_str(), attribute, bytes.data(), bytes.size(), 0) == 0;
}

void removeAccessList(int file) { removexattr(pathOf(file).c_str(), attribute); }

} // namespace platform
