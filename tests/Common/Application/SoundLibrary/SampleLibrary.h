#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <utility>
#include <vector>

/// A sound library that holds these files: their paths, and what is in them.
inline ZKFilePath* writeLibrary(const std::string& path,
                                const std::vector<std::pair<const char*, std::string>>& files) {
    const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(pathOf(path));
    for (const auto& [name, content] : files)
        archive->createFileData(ZKString::createWithCString(name), dataOf(content));
    archive->close();
    return pathOf(path);
}

/// The same with nothing but its names.
inline ZKFilePath* writeLibrary(const std::string& path, const std::string& identifier, const std::string& title) {
    return writeLibrary(path, {{"/Info.plist", "{ identifier = \"" + identifier + "\"; title = \"" + title + "\"; }"}});
}
