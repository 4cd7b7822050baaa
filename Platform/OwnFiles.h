#pragma once

#include <cstdint>
#include <string>

// For files that the program names itself, such as the analysis of a sound. They lie among the user's files, and
// somebody else may have put a link there.
namespace platform {

/// Where the file itself lies, beside which others belong that the program names, if the path is that of a link.
std::string pathBehindLink(const std::string& path);

/// The same without any link on the way, also among the folders. What isn't there has the path that it is given.
std::string pathWithoutLinks(const std::string& path);

/// Takes a link away, so that what is written next takes its place. False when one stays there.
bool removeLink(const std::string& path);

/// The owner of the open file can write it then, and nobody else can read it who can't read the one at the path. An
/// empty or missing path changes nothing.
void limitReaders(int file, const std::string& path);

/// Who may do what with a file, for when it can't be asked any more. At first nobody but the user.
struct FileRights {
    uint32_t owner = UINT32_MAX; ///< the one that a file has anyway
    uint32_t group = UINT32_MAX; ///< likewise
    uint32_t mode = 0600;
};
/// Those of a file that isn't there are the user's alone. People whom its access list names are left out.
FileRights fileRights(const std::string& path);
void giveRights(int file, const FileRights& rights);

/// The same as `limitReaders` for a folder, and so for all that lies in it.
void limitReadersOfFolder(const std::string& folder, const std::string& path);

/// Whether it is a file of this user's own, and not of somebody else.
bool isFileOfUser(const std::string& path);

/// Lets those write to the open file who may read it, and write into the folder that its path leads to. They could put
/// another one in its place anyway.
void shareFile(int file, const std::string& path);
/// The same for a folder.
void shareFolder(const std::string& folder);

} // namespace platform
