/*
 * Looks objects up by key in a dictionary and fills it on demand. A miss goes to
 * createObjectForKey(), which makes nothing here and is meant to be overridden; initObject() has
 * to run first, since it creates the dictionary.
 */
#include "ZKFoundation/Model/ZKObjectProvider.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKObjectProvider);

void ZKObjectProvider::initObject() {
    _objectsByKey = ZKNew<ZKDictionary>();
    Inherited::initObject();
}

ZKObject* ZKObjectProvider::createObjectForKey(ZKObject* key, ZKObject* source, ZKObject* context) { return nullptr; }

ZKObject* ZKObjectProvider::getObjectForGlobalID(ZKObject* globalID) { return nullptr; }

ZKObject* ZKObjectProvider::getObjectForKey(ZKObject* key) {
    if (_objectsByKey->containsKey(key))
        return _objectsByKey->getObjectForKey(key);
    ZKObject* object = createObjectForKey(key, nullptr, nullptr);
    // A null answer is not stored, so the next request for that key calls createObjectForKey()
    // again.
    if (object)
        _objectsByKey->setObjectForKey(object, key);
    return object;
}

void ZKObjectProvider::removeObjectForKey(ZKObject* key) { _objectsByKey->removeObjectForKey(key); }

ZKObjectProvider* ZKObjectProvider::getSharedObjectProvider() { return nullptr; }

ZKList* ZKObjectProvider::fetchObjects(ZKString* classname, ZKQualifier* qualifier, ZKList* keys) { return nullptr; }
