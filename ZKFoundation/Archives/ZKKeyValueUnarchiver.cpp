/*
 * Rebuilds a graph of objects from a dictionary that holds a list of entries. Data or a file is
 * parsed into that dictionary; then all objects are created, each is filled from its entry, and at
 * last they are finished and awakened. While an object is filled it calls back the keyed decoders,
 * which search the current entry and turn ids into the objects created before. A damaged document
 * raises an exception, while an object that fails sets the failure reason, which stops the work
 * and makes the answer null.
 */
#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"

#include "ZKFoundation/Archives/ZKArchiveChecks.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKCompressor.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cstring>

ZK_DESCRIBE(ZKKeyValueUnarchiver);

namespace {

// Documents by path, while the cache is on.
ZKRef<ZKDictionary>& parsedDocuments() {
    static ZKRef<ZKDictionary> documents;
    return documents;
}

ZKDictionary* parseData(ZKData* data) {
    if (!data)
        return nullptr;
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    unarchiver->setAllowedClassnames(ZKNew<ZKList>()); // a document is made of plain values alone
    // The binary form is tried first. Data that it does not take, or whose root is no dictionary,
    // goes on to the property list parser.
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
        if (auto* document = cache->getObjectForKey<ZKDictionary>(path))
            return document;

    ZKDictionary* document = parseData(ZKData::createWithContentsOfFile(path));
    if (!document)
        ZKLog("ZKKeyValueUnarchiver: parsing XML from %s failed.", path->getPosixPath());
    else if (cache)
        cache->setObjectForKey(document, path);
    return document;
}

} // namespace

void ZKKeyValueUnarchiver::setCachesParsedDocuments(bool cachesParsedDocuments) {
    ZKRef<ZKDictionary>& documents = parsedDocuments();
    if (!cachesParsedDocuments)
        documents = nullptr;
    else if (!documents)
        documents = ZKNew<ZKDictionary>();
}

bool ZKKeyValueUnarchiver::cachesParsedDocuments() { return parsedDocuments() != nullptr; }

// -- Whole documents

ZKObject* ZKKeyValueUnarchiver::getRootObjectForData(ZKData* data) {
    if (data && getCompressor())
        data = getCompressor()->decompressData(data);
    return decodeRootObject(parse([data] { return parseData(data); }));
}

ZKObject* ZKKeyValueUnarchiver::decodeRootObjectFromFile(ZKFilePath* path) {
    return decodeRootObject(parse([path] { return parseFile(path); }));
}

template <class Parse>
ZKDictionary* ZKKeyValueUnarchiver::parse(Parse&& parseDocument) {
    // Null passes through and means that there is no document. An exception from the parser
    // becomes a ZKCodingException, so callers have one kind to catch for damaged data.
    try {
        return parseDocument();
    } catch (ZKException*) {
        raise("Damaged data: the document is no property list."_zk);
    }
}

ZKObject* ZKKeyValueUnarchiver::decodeRootObject(ZKDictionary* document) {
    if (!document)
        return nullptr;
    clearFailureReason();
    _document = document;
    _decodedObjects = ZKNew<ZKList>();
    _objectsById.clear();
    bool isDecoded = false;
    ZKScopeExit endOfDecoding([&] {
        // Lists that were read in vain may hold each other. A delegate's own lists are left alone.
        if (!isDecoded && !_delegate)
            for (ZKList* list : ZKEach<ZKList>(_decodedObjects))
                list->removeAllObjects();
    });
    // A document without this key, or with an empty list under it, gives null and a log line; a
    // value of another kind is damage and raises.
    ZKObject* objects = document->getObjectForKey("objects"_zk);
    auto* entries = ZKCast<ZKList>(objects);
    if (objects && !entries)
        raise("Damaged data: the archive has no list of objects."_zk);
    if (entries)
        createObjects(entries);
    if (_decodedObjects->getCount() == 0) {
        ZKLog("ZKKeyValueUnarchiver: Archive does not contain an object.");
        return nullptr;
    }
    // The root is the first entry, as the archiver puts it there. If filling fails, the next line
    // finishes and awakens nothing.
    ZKRef<ZKObject> root = _decodedObjects->getFirstObject();
    isDecoded = fillObjects(entries) && finishObjects();
    return isDecoded ? root.autorelease() : nullptr;
}

void ZKKeyValueUnarchiver::raise(ZKString* reason) {
    // The reason is kept as well as thrown, so getFailureReason tells it to whoever catches. It is
    // passed as an argument because a percent sign in it must not be read as a format.
    setFailureReason(reason);
    ZKRaiseException("ZKCodingException", "%@", reason);
}

// All objects are there before the first one is decoded, so that each can be handed to every other.
void ZKKeyValueUnarchiver::createObjects(ZKList* entries) {
    for (ZKObject* element : *entries) {
        auto* entry = ZKCast<ZKDictionary>(element);
        if (!entry)
            raise("Damaged data: an object has no entry."_zk);
        ZKObject* objectId = entry->getObjectForKey("@id"_zk);
        if (!objectId)
            raise("Damaged data: an object has no id."_zk);
        ZKRef<ZKObject> object = _delegate ? _delegate->createObjectForEntry(this, entry) : nullptr;
        if (!object)
            object = createObject(entry);
        // One object is added for each entry, in order, because fillObjects pairs the two lists by
        // index. Should an id occur twice, both objects are filled, but references lead to the
        // later one.
        _decodedObjects->addObject(object);
        _objectsById[getId(objectId)] = object;
    }
}

ZKRef<ZKObject> ZKKeyValueUnarchiver::createObject(ZKDictionary* entry) {
    auto* classDescriptionName = entry->getObjectForKey<ZKString>("@isa"_zk);
    if (!classDescriptionName)
        raise("Damaged data: an object has no class."_zk);
    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(classDescriptionName);
    if (!description)
        raise(ZKString::createWithFormat("Class %@ not registered.", classDescriptionName));
    if (!ZKHasClassObjects(description) || !ZKIsClassExpected(description, _allowedClassnames))
        raise(ZKString::createWithFormat("Damaged data: unexpected class %@.", classDescriptionName));
    ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(description->createNewObject());
    ZKAssert(object);
    object->initForDecoding(this);
    return object;
}

// Ids are numbers; some forms of a document hold them as texts.
int64_t ZKKeyValueUnarchiver::getId(ZKObject* object) {
    // 12 and "12" give the same id, so an entry and a reference to it may differ in form.
    if (auto* number = ZKCast<ZKNumber>(object))
        return number->getInt64Value();
    auto* text = ZKCast<ZKString>(object);
    if (!text)
        raise("Damaged data: an object's id is no number."_zk);
    return text->getIntValue();
}

bool ZKKeyValueUnarchiver::fillObjects(ZKList* entries) {
    for (int32_t index = 0; index < _decodedObjects->getCount(); ++index) {
        ZKObject* object = _decodedObjects->getObjectAtIndex(index);
        fillObject(object, entries->getObjectAtIndex<ZKDictionary>(index));
        if (!hasFailed())
            continue;
        ZKLog("Decoding %s failed.", object->getClassTable().getName());
        return false;
    }
    return true;
}

void ZKKeyValueUnarchiver::fillObject(ZKObject* object, ZKDictionary* entry) {
    // Temporary objects of one entry are released before the next is read; what an object wants to
    // keep it must retain while it decodes.
    ZKPoolScope pool;
    setCurrentEntry(entry);
    if (_delegate) {
        _delegate->willDecodeObject(this, object, entry);
        setCurrentEntry(entry); // it may have changed the entry
    }
    if (!_delegate || _delegate->shouldDecodeObject(this, object))
        decodeCurrentEntry(object);
    // Told even when the delegate declined the decoding or the object set a failure, but not when
    // an exception leaves decodeCurrentEntry.
    if (_delegate)
        _delegate->didDecodeObject(this, object, entry);
}

void ZKKeyValueUnarchiver::decodeCurrentEntry(ZKObject* object) {
    try {
        if (object->hasInstanceVariables())
            object->decodeAttributesWithCoder(this);
        else
            object->initWithCoder(this);
    } catch (ZKException* exception) {
        // There are three ways out: a value that does not fit becomes a failure and a null answer,
        // the signal ends the reading early and keeps the object, and anything else goes on to the
        // caller.
        if (exception->hasName("ZKKeyValueCodingException"))
            setFailureReason(exception->getReason()); // a value that its field cannot hold
        else if (!exception->hasName("ZKCodingDoneSignal"))
            throw;
    }
}

bool ZKKeyValueUnarchiver::finishObjects() {
    // From here on keyed reads find nothing: they answer null, zero or false.
    setCurrentEntry(nullptr);
    ZKNestingCheck check(!_allowedClassnames);
    for (ZKObject* object : *_decodedObjects)
        if (!check.accepts(object))
            setFailureReason("Damaged data: lists lie within each other without an end."_zk);
    // Every object is finished before the first one awakes, so that awakening can count on a
    // finished graph. Both loops stop at the first failure.
    for (int32_t index = 0; index < _decodedObjects->getCount() && !hasFailed(); ++index)
        _decodedObjects->getObjectAtIndex(index)->finishDecodingWithCoder(this);
    for (int32_t index = 0; index < _decodedObjects->getCount() && !hasFailed() && _awakesObjects; ++index)
        _decodedObjects->getObjectAtIndex(index)->awakeFromCoder(this);
    return !hasFailed();
}

// -- The entry of the object that is being decoded

namespace {

// The id of an object stands under its key with this sign before it.
constexpr char referenceSign = '@';

std::string_view withoutSign(std::string_view key) { return key.starts_with(referenceSign) ? key.substr(1) : key; }

std::string_view getNameAt(ZKDictionary* entry, int32_t index) {
    auto* key = entry->getKeys()->getObjectAtIndex<ZKString>(index);
    return key ? key->getCStringView() : std::string_view();
}

} // namespace

void ZKKeyValueUnarchiver::setCurrentEntry(ZKDictionary* entry) {
    // Entries of up to four keys are searched one by one. The archiver's "@id" and "@isa" count
    // too, so an object with three values has five keys and gets the table.
    constexpr int32_t fewKeys = 4;
    _currentEntry = entry;
    _currentKeys.clear();
    if (!entry || entry->getCount() <= fewKeys)
        return;
    // try_emplace keeps the first place of a name, which is also what the search one by one finds.
    // Places and names go stale when the entry changes, so whoever changes it must call this
    // again.
    for (int32_t index = 0; index < entry->getCount(); ++index)
        _currentKeys.try_emplace(withoutSign(getNameAt(entry, index)), index);
}

// The place in the entry of the value, or of the id of an object. Both may be there: the first one counts. Or -1.
int32_t ZKKeyValueUnarchiver::findKey(std::string_view name) {
    name = withoutSign(name);
    if (!_currentKeys.empty()) {
        auto found = _currentKeys.find(name);
        return found == _currentKeys.end() ? -1 : found->second;
    }
    for (int32_t index = 0; _currentEntry && index < _currentEntry->getCount(); ++index)
        if (withoutSign(getNameAt(_currentEntry, index)) == name)
            return index;
    return -1;
}

// The value under the very key, or null.
ZKObject* ZKKeyValueUnarchiver::getValue(ZKString* key) {
    const int32_t index = findKey(key->getCStringView());
    if (index == -1)
        return nullptr;
    // If "@size" stands before "size", findKey gives the place of the former, which holds an id.
    // The exact key is then looked up instead, so that the id is not taken for the value.
    const bool isVeryKey = getNameAt(_currentEntry, index) == key->getCStringView();
    return isVeryKey ? _currentEntry->getObjects()->getObjectAtIndex(index) : _currentEntry->getObjectForKey(key);
}

ZKObject* ZKKeyValueUnarchiver::decodeObjectForKey(ZKString* key) {
    const int32_t index = findKey(key->getCStringView());
    if (index == -1)
        return nullptr;
    ZKObject* object = _currentEntry->getObjects()->getObjectAtIndex(index);
    if (!getNameAt(_currentEntry, index).starts_with(referenceSign))
        return object;
    // For "parent", stored as "@parent" with 3, this finds the object created for id 3, which may
    // not be filled yet. An id without an entry gives null and is no failure.
    auto found = _objectsById.find(getId(object));
    return found == _objectsById.end() ? nullptr : found->second;
}

bool ZKKeyValueUnarchiver::hasObjectForKey(ZKString* key) { return findKey(key->getCStringView()) != -1; }

void ZKKeyValueUnarchiver::copyValueForKeyToKey(ZKString* key, ZKString* secondKey) {
    // The keys are taken as they stand: to carry an object's id over, both need the sign, as in
    // "@old" and "@new".
    if (!key || !secondKey || !_currentEntry || !_currentEntry->containsKey(key))
        return;
    _currentEntry->setObjectForKey(_currentEntry->getObjectForKey(key), secondKey);
    // A new key can take the entry from four keys to five, so the table is built again. The extra
    // reference holds the entry while _currentEntry is assigned to itself.
    setCurrentEntry(ZKRef<ZKDictionary>(_currentEntry));
}

// -- Values

bool ZKKeyValueUnarchiver::isKeyValueUnarchiver() { return true; }

// Texts count as numbers: some forms of a document have no others.
ZKNumber* ZKKeyValueUnarchiver::getNumberForKey(ZKString* key) {
    ZKObject* value = getValue(key);
    if (auto* number = ZKCast<ZKNumber>(value))
        return number;
    // A missing key counts as 0, so callers can use the answer without a test. The text "12"
    // reaches decodeIntForKey by way of the float 12.
    auto* text = ZKCast<ZKString>(value);
    return text ? ZKNumber::createWithFloat(text->getFloatValue()) : ZKNumber::createWithInt(0);
}

bool ZKKeyValueUnarchiver::decodeBoolForKey(ZKString* key) {
    // The XML form holds "YES" and "NO".
    if (auto* text = ZKCast<ZKString>(getValue(key)); text && ZKBoolFromObject(text))
        return true;
    return getNumberForKey(key)->getBoolValue();
}

char ZKKeyValueUnarchiver::decodeCharForKey(ZKString* key) { return static_cast<char>(decodeIntForKey(key)); }

int32_t ZKKeyValueUnarchiver::decodeIntForKey(ZKString* key) { return getNumberForKey(key)->getIntValue(); }

float ZKKeyValueUnarchiver::decodeFloatForKey(ZKString* key) { return getNumberForKey(key)->getFloatValue(); }

double ZKKeyValueUnarchiver::decodeDoubleForKey(ZKString* key) { return getNumberForKey(key)->getDoubleValue(); }

float ZKKeyValueUnarchiver::getMemberOfKey(ZKString* key, const char* member) {
    auto* members = ZKCast<ZKDictionary>(getValue(key));
    // A gap counts as 0: a rect stored with nothing but a width of 20 becomes {0, 0, 20, 0}.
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

const void* ZKKeyValueUnarchiver::decodeBytesWithReturnedLengthForKey(int32_t* length, ZKString* key) {
    // The pointer leads into data that the document holds, so count on it only until this coder
    // decodes another document or goes away. Empty data looks like a missing key: null and length
    // 0.
    auto* data = ZKCast<ZKData>(getValue(key));
    if (length)
        *length = data ? data->getLength() : 0;
    return data && data->getLength() > 0 ? data->bytes() : nullptr;
}

void ZKKeyValueUnarchiver::decodeBytesForKey(void* buffer, int32_t length, ZKString* key) {
    int32_t storedLength = 0;
    const void* bytes = decodeBytesWithReturnedLengthForKey(&storedLength, key);
    if (length <= 0)
        return;
    // The whole buffer is written: with length 8 and 5 stored bytes, 5 are copied and 3 set to
    // zero; with 12 stored, 8 are copied and the rest is left out.
    const int32_t copiedLength = std::min(length, storedLength);
    if (copiedLength > 0)
        std::memcpy(buffer, bytes, static_cast<size_t>(copiedLength));
    std::memset(static_cast<char*>(buffer) + copiedLength, 0, static_cast<size_t>(length - copiedLength));
}
