/*
 * Reads a folder into a sorted list of entries, leaving out names that begin with a dot and files
 * whose extension is not wanted. Each read replaces the former list.
 */
#include "ZKUserInterface/Panels/ZKFileList.h"

#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

namespace {

bool hasExtension(ZKString* name, const std::vector<std::string>& extensions) {
    return extensions.empty() || std::ranges::any_of(extensions, [=](const std::string& extension) {
               return name->getPathExtension()->isCaseInsensitiveEqualTo(ZKString::createWithUTF8String(extension));
           });
}

} // namespace

void ZKFileList::read(ZKFilePath* folder, const std::vector<std::string>& extensions, bool showsFiles) {
    const ZKPoolScope pool;
    _folder = folder;
    _entries.clear();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(folder->getDirectoryContent())) {
        ZKString* name = path->getLastPathComponent();
        if (name->hasPrefix("."_zk))
            continue;
        const bool isFolder = path->isDirectory();
        // Folders pass whatever their extension is, so that the user can still go into them.
        if (isFolder || (showsFiles && hasExtension(name, extensions)))
            _entries.push_back({path, name, isFolder});
    }
    std::ranges::stable_sort(_entries, [](const Entry& a, const Entry& b) {
        // A folder "b" comes before a file "A"; within each group case does not count.
        if (a.isFolder != b.isFolder)
            return a.isFolder;
        return a.name->compareWithOptions(b.name, ZKString::IgnoresCase) < 0;
    });
}
