#pragma once

#include "Platform/Clock.h"

#include <string>
#include <vector>

namespace platform {

/// Lets the disk begin to take what was written to an open file, and does not wait for it: so a power failure costs the
/// last seconds alone. The handle is that of a `File`.
void beginStoring(int fileHandle) noexcept;

/// Whether the disk of that folder takes a file, or refuses it, within that time. Whoever writes to one that doesn't,
/// as that of a lost server, may have to wait for good.
bool doesDiskAnswer(const std::string& folder, Milliseconds longestWait);
/// The same for many folders, whose disks all have that time together.
std::vector<bool> doDisksAnswer(const std::vector<std::string>& folders, Milliseconds longestWait);

/// For a disk that may be asleep.
constexpr Milliseconds longestAwakening(15000);
/// For who can go on without an answer.
constexpr Milliseconds shortWait(200);
/// Whether somebody who looks for files in that folder gets an answer within that time. Cheap enough to ask for each
/// file: a folder that has just answered is trusted, and what lies in one that doesn't answer isn't asked.
bool canLookInto(const std::string& folder, Milliseconds longestWait = longestAwakening);

} // namespace platform
