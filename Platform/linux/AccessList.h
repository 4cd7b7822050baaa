#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <sys/stat.h>
#include <utility>

namespace platform {

/// What a file lets single users and groups do, beside its mode. Most files have no such list. Where one is, the mode's
/// bits for the group say what everybody on it may do at most, and the group's own rights stand on the list.
class AccessList {
public:
    explicit AccessList(const std::string& systemPath);
    explicit AccessList(int file);

    explicit operator bool() const { return !_rights.empty(); }

    /// The mode with the group's own rights.
    mode_t getModeOfGroup(mode_t mode) const;
    /// The mode that lets nobody do more when the list is gone.
    mode_t getModeAlone(mode_t mode) const;

    /// Puts this list, which is that of the former file, in place of the open file's own. A former owner or group that
    /// the open file doesn't have is on it by name. Who may read can also open a folder.
    bool giveTo(int file, const struct stat& former) const;

private:
    using Holder = std::pair<uint16_t, uint32_t>; ///< the kind, and the user or group; sorted as the system wants it

    void nameFormerOwners(const struct stat& former, const struct stat& present);
    bool store(int file) const;

    std::map<Holder, uint16_t> _rights;
};

/// Also takes away the one that a new file has from its folder.
void removeAccessList(int file);

} // namespace platform
