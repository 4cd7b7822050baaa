/*
 * Turns objects into archives and back for types that have no coder of their own. The byte methods
 * serve values that stay in the process, the pasteboard methods work on the transfer data.
 */
#include "ZKUserInterface/Transfer/ZKPasteboardCoder.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKClipboardFormats.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

ZK_DESCRIBE(ZKPasteboardCoder);

ZKData* ZKPasteboardCoder::dataWithObject(ZKObject* o) {
    ZKAssert(o);
    return ZKNew<ZKArchiver>()->getDataForRootObject(o);
}

ZKObject* ZKPasteboardCoder::objectWithData(ZKData* d) {
    ZKAssert(d);
    return ZKNew<ZKUnarchiver>()->getRootObjectForData(d);
}

void ZKPasteboardCoder::writeObjectsToPasteboard(ZKList* list, ZKPasteboard* pasteboard, ZKString* type) {
    ZKAssert(list);
    // Null before the first clearContents, and then nothing is written.
    if (platform::TransferData* transfer = pasteboard->getWrittenData())
        ZKSetClipboardDataForType(*transfer, ZKNew<ZKArchiver>()->getDataForRootObject(list), type);
}

// The bytes may be another program's.
ZKList* ZKPasteboardCoder::readObjectsFromPasteboard(ZKPasteboard* pasteboard, ZKString* type) {
    ZKData* data = ZKGetClipboardDataForType(*pasteboard->getSourceData(), type);
    if (!data)
        return nullptr;
    // Bytes that can't be decoded read like a missing type, and so does an archive whose root is
    // no list.
    try {
        return ZKCast<ZKList>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
    } catch (ZKException*) {
        return nullptr;
    }
}
