/*
 * Turns a graph of objects into a document, a dictionary with a list of entries, and writes it out
 * in one of three forms. The root is numbered and given an entry; then each object with an entry
 * encodes itself back into this coder, whose keyed calls store into the entry being filled and
 * number the objects they meet. Items, numbers and entries are shared by these calls and last for
 * one coding, so an object must not start a second coding on the same archiver while it is
 * encoded.
 */
#include "ZKFoundation/Archives/ZKKeyValueArchiver.h"

#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKCompressor.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZK_DESCRIBE(ZKKeyValueArchiver);

namespace {

// Stored as they are; every other object gets an entry of its own.
bool isPlainValue(ZKObject* object) {
    // The class itself must be one of these four: a list, a dictionary or an object whose class
    // has its own description goes into an entry, which keeps its class name.
    const ZKClassDescription* description = object->getClassDescription();
    return description == ZKString::classDescription() || description == ZKNumber::classDescription() ||
           description == ZKData::classDescription() || description == ZKValue::classDescription();
}

} // namespace

ZKData* ZKKeyValueArchiver::getDataForRootObject(ZKObject* rootObject) {
    ZKAssert(rootObject);
    ZKDictionary* document = createDocumentForRootObject(rootObject);
    // Stays null for a format outside the three, since the setter takes any number; the caller
    // then gets null.
    ZKData* data = nullptr;
    switch (_outputFormat) {
    case XMLPropertyList: data = document->getXMLPropertyListData(); break;
    case TextPropertyList: data = document->getTextPropertyListData(); break;
    case BinaryGraph: data = ZKNew<ZKArchiver>()->getDataForRootObject(document); break;
    }
    return data && getCompressor() ? getCompressor()->compressData(data) : data;
}

ZKObject* ZKKeyValueArchiver::getRootObjectForData(ZKData* data) {
    ZKAssert(data);
    ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    unarchiver->setCompressor(getCompressor());
    return unarchiver->getRootObjectForData(data);
}

bool ZKKeyValueArchiver::writeRootObjectToFile(ZKObject* rootObject, ZKFilePath* path) {
    ZKData* data = getDataForRootObject(rootObject);
    return data && data->writeToFileAtomically(path, true);
}

// -- The document: a list of entries, one an object

ZKDictionary* ZKKeyValueArchiver::createDocumentForRootObject(ZKObject* rootObject) {
    // Runs once the document is built, and also when an object's encoding throws. The current
    // entry is a bare pointer that would outlast the items and entries holding its dictionary, so
    // it is reset with them.
    ZKScopeExit endOfCoding([this] {
        _items.clear();
        _ids = ZKObjectNumbers();
        _entries = nullptr;
        _currentEntry = nullptr;
    });
    _entries = ZKNew<ZKList>();
    // No items exist yet, so the root gets id 0 and the first entry; the unarchiver takes the
    // first object as the root.
    addEntryForObject(getIdOfObject(rootObject));
    // An object that was only pointed at may find its owner after its place has been passed.
    while (fillNewEntries()) {
    }
    return ZKDictionary::createWithObjectsAndKeys(_entries, "objects"_zk, nullptr);
}

int32_t ZKKeyValueArchiver::getIdOfObject(ZKObject* object) {
    const auto [id, isNew] = _ids.findOrAdd(object, static_cast<int32_t>(_items.size()));
    if (isNew)
        _items.emplace_back().object = object;
    return id;
}

void ZKKeyValueArchiver::addEntryForObject(int32_t id) {
    ZKRef<ZKDictionary>& entry = _items[static_cast<size_t>(id)].entry;
    if (entry)
        return;
    entry = ZKNew<ZKDictionary>();
    _entries->addObject(entry);
}

bool ZKKeyValueArchiver::fillNewEntries() {
    bool hasFilled = false;
    // The size is asked anew each time, as filling adds items. Say 0 points at 1 and then owns 2,
    // and 2 owns 1: this pass fills 0, skips 1 and fills 2, which gives 1 its entry. The next pass
    // fills 1, and a third finds nothing and ends the coding.
    for (size_t id = 0; id < _items.size(); ++id) {
        if (_items[id].isFilled || !_items[id].entry)
            continue;
        _items[id].isFilled = true;
        fillEntryOfObject(static_cast<int32_t>(id));
        hasFilled = true;
    }
    return hasFilled;
}

void ZKKeyValueArchiver::fillEntryOfObject(int32_t id) {
    const Item& item = _items[static_cast<size_t>(id)];
    ZKObject* object = item.object;
    _currentEntry = item.entry;
    setValue(ZKNumber::createWithInt(id), "@id"_zk);
    setValue(object->getClassDescription()->getClassname(), "@isa"_zk);
    try {
        // ZKKeyValueUnarchiver asks the same question to choose how it reads, and the two choices
        // must agree.
        if (object->hasInstanceVariables())
            object->encodeAttributesWithCoder(this);
        else
            object->encodeWithCoder(this);
    } catch (ZKException* exception) {
        // The signal ends an object's encoding early; what it has stored so far remains in its
        // entry.
        if (!exception->hasName("ZKCodingDoneSignal"))
            throw;
    }
}

// -- Values

bool ZKKeyValueArchiver::isKeyValueArchiver() { return true; }

void ZKKeyValueArchiver::setValue(ZKObject* value, ZKString* key) {
    constexpr int32_t fewKeys = 16;
    ZKAssertNamed(_currentEntry, "d");
    _currentEntry->setObjectForKey(value, key);
    // A list has a key for each of its objects.
    if (_currentEntry->getCount() == fewKeys)
        _currentEntry->setUsesHashIndex(true);
}

void ZKKeyValueArchiver::encodeBoolForKey(bool value, ZKString* key) { setValue(ZKNumber::createWithBool(value), key); }

void ZKKeyValueArchiver::encodeCharForKey(char value, ZKString* key) { setValue(ZKNumber::createWithInt(value), key); }

void ZKKeyValueArchiver::encodeIntForKey(int32_t value, ZKString* key) {
    setValue(ZKNumber::createWithInt(value), key);
}

void ZKKeyValueArchiver::encodeFloatForKey(float value, ZKString* key) {
    setValue(ZKNumber::createWithFloat(value), key);
}

void ZKKeyValueArchiver::encodeDoubleForKey(double value, ZKString* key) {
    setValue(ZKNumber::createWithDouble(value), key);
}

void ZKKeyValueArchiver::encodeRectForKey(ZKRect value, ZKString* key) {
    setValue(ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithFloat(value.x), "x"_zk,
                                                    ZKNumber::createWithFloat(value.y), "y"_zk,
                                                    ZKNumber::createWithFloat(value.width), "width"_zk,
                                                    ZKNumber::createWithFloat(value.height), "height"_zk, nullptr),
             key);
}

void ZKKeyValueArchiver::encodeSizeForKey(ZKSize value, ZKString* key) {
    setValue(ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithFloat(value.width), "width"_zk,
                                                    ZKNumber::createWithFloat(value.height), "height"_zk, nullptr),
             key);
}

void ZKKeyValueArchiver::encodePointForKey(ZKPoint value, ZKString* key) {
    setValue(ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithFloat(value.x), "x"_zk,
                                                    ZKNumber::createWithFloat(value.y), "y"_zk, nullptr),
             key);
}

void ZKKeyValueArchiver::encodeBytesForKey(const void* bytes, int32_t length, ZKString* key) {
    setValue(ZKData::createWithBytes(bytes, length), key);
}

void ZKKeyValueArchiver::encodeObjectForKey(ZKObject* object, ZKString* key) {
    // No key is written for null, so the reader finds none and answers null.
    if (!object)
        return;
    // A plain value goes under the key itself. Any other object goes as its id, with a sign before
    // the key: object 3 under "parent" becomes "@parent" with the number 3.
    if (isPlainValue(object)) {
        setValue(object, key);
        return;
    }
    encodeObjectReferenceForKey(object, key);
    addEntryForObject(getIdOfObject(object));
}

void ZKKeyValueArchiver::encodeObjectReferenceForKey(ZKObject* object, ZKString* key) {
    // This numbers the object without giving it an entry. If no owner encodes it during the
    // coding, the id leads nowhere and is read back as null.
    if (object)
        setValue(ZKNumber::createWithInt(getIdOfObject(object)), getReferenceKey(key));
}

ZKString* ZKKeyValueArchiver::getReferenceKey(ZKString* key) {
    // The text for a key is formatted once and kept for later codings too, as it depends on the
    // key alone.
    if (!_referenceKeys) {
        _referenceKeys = ZKNew<ZKDictionary>();
        _referenceKeys->setUsesHashIndex(true);
    }
    ZKObject* referenceKey = _referenceKeys->getObjectForKey(key);
    if (!referenceKey) {
        referenceKey = ZKString::createWithFormat("@%@", key);
        _referenceKeys->setObjectForKey(referenceKey, key);
    }
    return static_cast<ZKString*>(referenceKey);
}
