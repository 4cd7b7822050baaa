/*
 * Writes paths of the file system as a list of files for the desktop, and reads such a list back
 * as ZKFilePath objects. Paths of another kind are kept in the process.
 */
#include "ZKUserInterface/Transfer/ZKFilePathPasteboardCoder.h"

#include "Platform/UserInterface/Transfer.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

ZK_DESCRIBE(ZKFilePathPasteboardCoder);

// Other programs would not find what lies in an archive.
void ZKFilePathPasteboardCoder::writeObjectsToPasteboard(ZKList* objects, ZKPasteboard* pasteboard, ZKString* type) {
    std::vector<std::string> paths;
    bool staysInProcess = false;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(objects))
        if (!ZKCast<ZKWindowsFilePath>(path))
            staysInProcess = true;
        else if (path->getPosixPath())
            paths.push_back(path->getPosixPath()->getUTF8String());
    if (platform::TransferData* transfer = pasteboard->getWrittenData(); transfer && !paths.empty())
        transfer->setFiles(paths);
    // One such path is enough to keep the whole list. With one file on disk and one in an archive,
    // other programs get one file, while getObjectsForType finds the kept list first and returns
    // both. The in-process flag also keeps this call from coming back here.
    if (staysInProcess)
        pasteboard->setObjectsForType(objects, type, true);
}

ZKList* ZKFilePathPasteboardCoder::readObjectsFromPasteboard(ZKPasteboard* pasteboard, ZKString*) {
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (const std::string& file : pasteboard->getSourceData()->files())
        if (ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(file)))
            paths->addObject(path);
    return paths->getCount() > 0 ? paths.autorelease() : nullptr;
}
