#pragma once

#include <cerrno>
#include <optional>
#include <string>
#include <string_view>

// What the sources of this folder share.
namespace platform {

/// Our folders among those of other programs.
inline constexpr const char* systemName = "orvo";

/// Remembers for `lastError` why a call fails.
bool fail(int error = errno) noexcept;

/// The same for a call that answers nothing then.
inline std::nullopt_t noAnswer(int error = errno) noexcept {
    fail(error);
    return std::nullopt;
}

/// A path as the system takes it, without a "/" at its end, which would make the system follow a link. Empty when it
/// holds a NUL: the system then says that nothing has that name.
std::string toSystemPath(std::string_view path);

/// A name or path as the system gave it, in well-formed UTF-8.
std::string fromSystemPath(std::string_view bytes);

/// The folder that a path, as the system takes it, lies in.
std::string parentFolder(const std::string& systemPath);

/// What stands behind the last "/" of such a path.
std::string lastName(const std::string& systemPath);

/// A name that no other file has.
std::string uniqueName(const char* prefix);

/// Two digits a byte.
std::string toHex(std::string_view bytes);

/// Makes an open file readable by this user alone. Refused when it is not a plain file, belongs to somebody else or has
/// a second name. Allowed during a crash.
bool makePrivate(int handle) noexcept;

/// Tells every program that looks for it that this one uses the open file, until it is closed.
void markAsUsed(int handle) noexcept;
/// Whether no program does, this one included. Also false when the disk can't tell.
bool isUsedByNobody(int handle) noexcept;

/// As far as the user may give them, the new file gets the owner, the group and the rights of the old one.
void takeOverRights(int oldFile, int newFile) noexcept;

} // namespace platform
