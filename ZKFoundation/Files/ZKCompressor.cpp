/*
 * Finds compressors by class name, making one when a name is first asked for and sharing it
 * afterwards, while the compressing itself is left to subclasses.
 */
#include "ZKFoundation/Files/ZKCompressor.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

#include <mutex>

ZK_DESCRIBE(ZKCompressor);

ZKCompressor* ZKCompressor::getCompressorForName(ZKString* classname) {
    static std::mutex mutex;
    static ZKDictionary* compressors = ZKNew<ZKDictionary>().detach(); // for the life of the process
    if (!classname)
        return nullptr;
    // Held across lookup and creation, so that two threads asking for the same new name get the
    // same compressor.
    std::lock_guard guard(mutex);
    if (ZKCompressor* compressor = compressors->getObjectForKey<ZKCompressor>(classname))
        return compressor;

    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(classname);
    ZKObject* object = description ? description->createNewObject() : nullptr;
    if (!object)
        return nullptr;
    ZKRef<ZKObject> created = ZKRef<ZKObject>::adopt(object->init());
    // Null for an object of another class, which is then not stored and goes away with `created`.
    ZKCompressor* compressor = ZKCast<ZKCompressor>(created);
    if (compressor)
        compressors->setObjectForKey(compressor, classname);
    return compressor;
}

ZKData* ZKCompressor::compressData(ZKData*) { ZKNotImplemented(); }
ZKData* ZKCompressor::decompressData(ZKData*) { ZKNotImplemented(); }
