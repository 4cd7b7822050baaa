#pragma once

#include "Platform/Processes.h"

#include <string>

namespace platform {

enum class SpecialFolder {
    documents,
    applicationData,
    temporary,
    system,
    desktop,
    caches,
};

/// The folder as the user has set it up, without a "/" at its end. The user's home stands in for a documents or desktop
/// folder that does not exist. Empty when there is none.
std::string specialFolder(SpecialFolder folder);

/// The whole path of what was named on the command line, in whatever bytes.
std::string pathFromArgument(const char* argument);

/// A new folder among the temporary files, into which nobody but this user can look. Empty when none can be made. Who
/// made it removes it.
std::string makeTemporaryFolder();

/// Where a file of that name lies among the temporary files, apart from those of other users, for a later run to find.
/// Somebody may have put another one there: it is opened as a private file.
std::string pathOfTemporaryFile(const std::string& name);

/// Puts a file or folder where the desktop keeps what the user may want back. False when it stays where it was.
bool moveToTrash(const std::string& path);
/// Whether an open file lies there by now, also with its folder. By the system's number for it.
bool isInTrash(int handle);

/// Whether this is an address on the net or for mail (http, https or mailto), and leads to no file on this machine.
bool isPage(const std::string& url);

/// Shows a page or an existing file in the program that the user prefers for it. Empty when that can't even be tried.
/// What is started looks for that program, and ends with another exit code than 0 when there is none.
Process openForUser(const std::string& urlOrPath);

/// The language that the user wants to read, as its two or three letters in ISO 639: "de", "en".
std::string userLanguage();

} // namespace platform
