/*
 * Decodes the archive of a report or checklist and turns a ZKException into a log line and null,
 * so that callers have one result to check.
 */
#include "Common/Application/Reports/ZKReportArchive.h"

#include "ZKFoundation/ZKFoundation.h"

ZKObject* ZKReadReportArchive(ZKData* archive, ZKList* classnames) {
    if (!archive)
        return nullptr;
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    // The classes must be restricted before decoding, because the archive itself names the classes
    // of its objects.
    unarchiver->setAllowedClassnames(classnames);
    unarchiver->setCompressor(ZKCompressor::getCompressorForName("ZKBzip2Compressor"_zk)); // leaves plain text alone
    try {
        return unarchiver->getRootObjectForData(archive);
    } catch (ZKException* exception) {
        ZKLog("A report can't be read: %@", exception->getReason());
        return nullptr;
    }
}
