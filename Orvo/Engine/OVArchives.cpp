/*
 * Reads a stored object back from its archive, and copies phrases and key mappings by writing them
 * to an archive and reading that. Reading goes through the shared pool of source waves, which is
 * set to drop missing sounds for just that long. What cannot be read comes out as null with the
 * reason in the log, so a caller has to check the result.
 */
#include "Orvo/Engine/OVArchives.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

void setMissingSoundsAside(ZKObject* object) {
    if (auto* program = ZKCast<OVProgram>(object))
        program->setMissingSoundsAside();
    if (auto* mapping = ZKCast<OVKeyMapping>(object))
        mapping->setMissingSoundsAside();
}

} // namespace

ZKRef<ZKObject> OVNewObjectWithData(ZKData* data) {
    const ZKPoolScope pool;
    SXSourceWavePool* sourceWaves = SXSourceWavePool::getSharedPool();
    sourceWaves->setDropsMissingSounds(true);
    // The pool is shared, so its settings are taken back however the function is left: with an
    // object, with null or by an exception.
    const ZKScopeExit endOfReading([=] {
        sourceWaves->setDropsMissingSounds(false);
        sourceWaves->setDocumentPaths(nullptr, nullptr);
        sourceWaves->forgetDroppedSoundFiles();
    });
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    try {
        if (ZKObject* object = unarchiver->getRootObjectForData(data)) {
            setMissingSoundsAside(object);
            // The reference to be returned is made before the unarchiver and the pool scope end,
            // so the object has an owner by then.
            return object;
        }
    } catch (ZKException* exception) {
        exception->log();
    }
    if (unarchiver->getFailureReason())
        ZKLog("%s", unarchiver->getFailureReason());
    return nullptr;
}

namespace {

template <class Object>
ZKRef<Object> newCopy(Object* object) {
    return ZKCast<Object>(OVNewObjectWithData(ZKNew<ZKArchiver>()->getDataForRootObject(object)));
}

} // namespace

ZKRef<SXArrangement> OVNewCopyOfPhrase(SXArrangement* phrase) { return newCopy(phrase); }

ZKRef<OVKeyMapping> OVNewCopyOfKeyMapping(OVKeyMapping* mapping) { return newCopy(mapping); }
