/*
 * Lists a folder sorted by the last component of the paths, and answers with an empty list rather
 * than null, so that callers can go through it unchecked.
 */
#include "Common/Application/Help/SXFolderOrder.h"

#include "ZKFoundation/ZKFoundation.h"

ZKList* SXGetSortedFolderContent(ZKFilePath* folder) {
    ZKList* content = folder && folder->isDirectory() ? folder->getDirectoryContent() : nullptr;
    if (!content)
        return ZKList::createWithObjects();
    content->sortUsingFunction([](ZKObject* first, ZKObject* second, void*) {
        const auto getName = [](ZKObject* path) { return static_cast<ZKFilePath*>(path)->getLastPathComponent(); };
        return getName(first)->compareWithOptions(getName(second), ZKString::IgnoresCase);
    });
    return content;
}
