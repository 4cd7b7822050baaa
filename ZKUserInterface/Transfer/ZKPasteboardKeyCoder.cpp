/*
 * Replaces the byte methods of the plain coder with key-value archives; both must use the same
 * format to understand each other.
 */
#include "ZKUserInterface/Transfer/ZKPasteboardKeyCoder.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKPasteboardKeyCoder);

ZKData* ZKPasteboardKeyCoder::dataWithObject(ZKObject* o) {
    ZKAssert(o);
    return ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(o);
}

ZKObject* ZKPasteboardKeyCoder::objectWithData(ZKData* d) {
    ZKAssert(d);
    return ZKNew<ZKKeyValueUnarchiver>()->getRootObjectForData(d);
}
