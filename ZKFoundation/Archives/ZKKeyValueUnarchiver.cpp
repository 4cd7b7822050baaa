#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"

#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKCompressor.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cstring>

ZK_DESCRIBE(ZKKeyValueUnarchiver);

namespace {

/// Documents by path, while the cache is on.
ZKRef<ZKDictionary>& parsedDocuments() {
    static ZKRef<ZKDictionary> documents;
    return documents;
}

ZKDictionary* parseData(ZKData* data) {
    if (!data)
        return nullptr;
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    if (unarchiver->canDecodeData(data))
        if (auto* document = ZKCast<ZKDictionary>(unarchiver->getRootObjectForData(data)))
            return document;
    return ZKDictionary::createWithPropertyListData(data);
}

ZKDictionary* parseFile(ZKFilePath* path) {
    if (!path)
        return nullptr;
    ZKDictionary* cache = parsedDocuments();
    if (cache)
        if (ZKObject* document = cache->getObjectForKey(path))
            return static_cast<ZKDictionary*>(document);

    ZKDictionary* document = parseData(ZKData::createWithContentsOfFile(path));
    if (!document)
        ZKLog("ZKKeyValueUnarchiver: parsing XML from %s failed.",
              path->getPosixPath() ? path->getPosixPath()->getCString() : "");
    else if (cache)
        cache->setObjectForKey(document, path);
    return document;
}

int64_t getId(ZKObject* number) {
    if (auto* id = ZKCast<ZKNumber>(number))
        return id->getInt64Value();
    auto* text = ZKCast<ZKString>(number);
    if (!text)
        ZKRaiseException("ZKCodingException", "Damaged data: an object's id is no number.");
    return text->getIntValue();
}

} // namespace

void ZKKeyValueUnarchiver::setCachesParsedDocuments(bool cachesParsedDocuments) {
    parsedDocuments() = cachesParsedDocuments ? ZKNew<ZKDictionary>() : nullptr;
}

bool ZKKeyValueUnarchiver::cachesParsedDocuments() { return parsedDocuments() != nullptr; }

// -- Whole documents

ZKObject* ZKKeyValueUnarchiver::getRootObjectForData(ZKData* data) {
    if (data && getCompressor())
        data = getCompressor()->decompressData(data);
    return decodeRootObject(parseData(data));
}

ZKObject* ZKKeyValueUnarchiver::decodeRootObjectFromFile(ZKFilePath* path) { return decodeRootObject(parseFile(path)); }

ZKObject* ZKKeyValueUnarchiver::decodeRootObject(ZKDictionary* document) {
    if (!document)
        return nullptr;
    ZKRef<ZKList> entries = ZKCast<ZKList>(document->getObjectForKey("objects"_zk));
    _decodedObjects = ZKNew<ZKList>();
    _objectsById.clear();
    if (entries)
        createObjects(entries);
    if (_decodedObjects->getCount() == 0) {
        ZKLog("ZKKeyValueUnarchiver: Archive does not contain an object.");
        return nullptr;
    }
    for (int32_t i = 0; i < entries->getCount(); ++i)
        fillObject(_decodedObjects->getObjectAtIndex(i), entries->getObjectAtIndex<ZKDictionary>(i));
    setCurrentEntry(nullptr);
    if (_awakesObjects)
        for (int32_t i = 0; i < _decodedObjects->getCount(); ++i)
            _decodedObjects->getObjectAtIndex(i)->awakeFromCoder(this);
    return _decodedObjects->getFirstObject()->retain()->autorelease();
}

/// All objects are there before the first one is decoded, so that each can be handed to every other.
void ZKKeyValueUnarchiver::createObjects(ZKList* entries) {
    for (ZKObject* element : *entries) {
        auto* entry = ZKCast<ZKDictionary>(element);
        if (!entry)
            ZKRaiseException("ZKCodingException", "Damaged data: an object has no entry.");
        ZKObject* objectId = entry->getObjectForKey("@id"_zk);
        ZKAssert(objectId);
        ZKRef<ZKObject> object = _delegate ? _delegate->createObjectForEntry(this, entry) : nullptr;
        if (!object)
            object = createObject(entry);
        _decodedObjects->addObject(object);
        _objectsById[getId(objectId)] = object;
    }
}

ZKRef<ZKObject> ZKKeyValueUnarchiver::createObject(ZKDictionary* entry) {
    auto* classDescriptionName = ZKCast<ZKString>(entry->getObjectForKey("@isa"_zk));
    ZKAssert(classDescriptionName);
    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(classDescriptionName);
    if (!description)
        ZKRaiseException("ZKCodingException", "Class %@ not registered.", classDescriptionName);
    ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(description->createNewObject());
    ZKAssert(object);
    object->initForDecoding(this);
    return object;
}

void ZKKeyValueUnarchiver::fillObject(ZKObject* object, ZKDictionary* entry) {
    ZKPoolScope pool;
    if (_delegate)
        _delegate->willDecodeObject(this, object, entry);
    setCurrentEntry(entry);
    try {
        if (object->hasInstanceVariables())
            object->decodeAttributesWithCoder(this);
        else
            object->initWithCoder(this);
    } catch (ZKException* exception) {
        if (!exception->hasName("ZKCodingDoneSignal"))
            throw;
    }
    if (_delegate)
        _delegate->didDecodeObject(this, object, entry);
}

// -- The entry of the object that is being decoded

void ZKKeyValueUnarchiver::setCurrentEntry(ZKDictionary* entry) {
    constexpr int32_t fewKeys = 16;
    _currentEntry = entry;
    _currentValues.clear();
    if (!entry || entry->getKeys()->getCount() <= fewKeys)
        return;
    for (int32_t i = 0; i < entry->getKeys()->getCount(); ++i) {
        std::string_view name = entry->getKeys()->getObjectAtIndex<ZKString>(i)->getCString();
        const bool isReference = name.starts_with('@');
        if (isReference)
            name.remove_prefix(1);
        _currentValues.try_emplace(name, Value{entry->getObjects()->getObjectAtIndex(i), isReference});
    }
}

/// A value and an object may stand under the same key: the first one in the entry counts.
ZKKeyValueUnarchiver::Value ZKKeyValueUnarchiver::findValue(ZKString* key) {
    if (!_currentEntry)
        return {};
    const std::string_view name = key->getCString();
    if (!_currentValues.empty()) {
        auto found = _currentValues.find(name);
        return found == _currentValues.end() ? Value{} : found->second;
    }
    ZKList* keys = _currentEntry->getKeys();
    for (int32_t i = 0; i < keys->getCount(); ++i) {
        const std::string_view candidate = keys->getObjectAtIndex<ZKString>(i)->getCString();
        const bool isReference = candidate.starts_with('@') && candidate.substr(1) == name;
        if (isReference || candidate == name)
            return {_currentEntry->getObjects()->getObjectAtIndex(i), isReference};
    }
    return {};
}

void ZKKeyValueUnarchiver::copyValueForKeyToKey(ZKString* key, ZKString* secondKey) {
    if (!key || !secondKey || !_currentEntry || !_currentEntry->containsKey(key))
        return;
    _currentEntry->setObjectForKey(_currentEntry->getObjectForKey(key), secondKey);
    setCurrentEntry(ZKRef<ZKDictionary>(_currentEntry));
}

// -- Values

bool ZKKeyValueUnarchiver::isKeyValueUnarchiver() { return true; }

/// Texts count as numbers: some forms of a document have no others.
ZKNumber* ZKKeyValueUnarchiver::getNumberForKey(ZKString* key) {
    const Value value = findValue(key);
    if (value.isReference)
        return ZKNumber::createWithInt(0);
    if (auto* number = ZKCast<ZKNumber>(value.object))
        return number;
    if (auto* text = ZKCast<ZKString>(value.object))
        return ZKNumber::createWithFloat(text->getFloatValue());
    return ZKNumber::createWithInt(0);
}

bool ZKKeyValueUnarchiver::decodeBoolForKey(ZKString* key) {
    // The XML form holds "YES" and "NO".
    if (auto* text = ZKCast<ZKString>(findValue(key).object); text && ZKBoolFromObject(text))
        return true;
    return getNumberForKey(key)->getBoolValue();
}

char ZKKeyValueUnarchiver::decodeCharForKey(ZKString* key) { return static_cast<char>(decodeIntForKey(key)); }

int32_t ZKKeyValueUnarchiver::decodeIntForKey(ZKString* key) { return getNumberForKey(key)->getIntValue(); }

float ZKKeyValueUnarchiver::decodeFloatForKey(ZKString* key) { return getNumberForKey(key)->getFloatValue(); }

double ZKKeyValueUnarchiver::decodeDoubleForKey(ZKString* key) { return getNumberForKey(key)->getDoubleValue(); }

float ZKKeyValueUnarchiver::getMemberOfKey(ZKString* key, const char* member) {
    auto* members = ZKCast<ZKDictionary>(findValue(key).object);
    ZKObject* value = members ? members->getObjectForKey(ZKString::createStaticWithConstCString(member)) : nullptr;
    return ZKCast<ZKNumber>(value) || ZKCast<ZKString>(value) ? ZKFloatFromObject(value) : 0;
}

ZKRect ZKKeyValueUnarchiver::decodeRectForKey(ZKString* key) {
    return {getMemberOfKey(key, "x"), getMemberOfKey(key, "y"), getMemberOfKey(key, "width"),
            getMemberOfKey(key, "height")};
}

ZKSize ZKKeyValueUnarchiver::decodeSizeForKey(ZKString* key) {
    return {getMemberOfKey(key, "width"), getMemberOfKey(key, "height")};
}

ZKPoint ZKKeyValueUnarchiver::decodePointForKey(ZKString* key) {
    return {getMemberOfKey(key, "x"), getMemberOfKey(key, "y")};
}

ZKObject* ZKKeyValueUnarchiver::decodeObjectForKey(ZKString* key) {
    const Value value = findValue(key);
    if (!value.isReference)
        return value.object;
    auto found = _objectsById.find(getId(value.object));
    return found == _objectsById.end() ? nullptr : found->second;
}

const void* ZKKeyValueUnarchiver::decodeBytesWithReturnedLengthForKey(int32_t* length, ZKString* key) {
    // The document keeps the data; the entry may lose it to another value.
    auto* data = ZKCast<ZKData>(findValue(key).object);
    if (length)
        *length = data ? data->getLength() : 0;
    if (!data || data->getLength() == 0)
        return nullptr;
    data->retain()->autorelease();
    return data->bytes();
}

void ZKKeyValueUnarchiver::decodeBytesForKey(void* buffer, int32_t length, ZKString* key) {
    int32_t storedLength = 0;
    const void* bytes = decodeBytesWithReturnedLengthForKey(&storedLength, key);
    if (length <= 0)
        return;
    const int32_t copiedLength = std::min(length, storedLength);
    if (copiedLength > 0)
        std::memcpy(buffer, bytes, static_cast<size_t>(copiedLength));
    std::memset(static_cast<char*>(buffer) + copiedLength, 0, static_cast<size_t>(length - copiedLength));
}

bool ZKKeyValueUnarchiver::hasObjectForKey(ZKString* key) { return findValue(key).object != nullptr; }
