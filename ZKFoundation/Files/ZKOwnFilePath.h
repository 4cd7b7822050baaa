#pragma once

#include "ZKFoundation/Files/ZKWindowsFilePath.h"

/// The path of a file or folder that the program names itself, such as the analysis of a sound. What is written there
/// takes the place of a link, which a stranger may have made. Nobody reads a new file who can't read the user's file
/// that it belongs to. Those who may write beside it may write to a new file or folder.
class ZKOwnFilePath : public ZKWindowsFilePath {
public:
    /// Without a file that it belongs to, everybody may read it.
    static ZKFilePath* createWithPosixPath(ZKString* posixPath, ZKFilePath* usersFile = nullptr);

    bool createDirectory() override;
    ZKFile* openFileForWriting() override;
    ZKFile* openFileForAppending() override;
    ZKFile* openFileForReplacing() override;

private:
    template <class Open>
    ZKFile* openWith(Open open);

    std::string _usersFile;
};
