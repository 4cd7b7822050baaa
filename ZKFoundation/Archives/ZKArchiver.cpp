#include "ZKFoundation/Archives/ZKArchiver.h"

#include "ZKFoundation/Archives/ZKArchiveChecks.h"
#include "ZKFoundation/Archives/ZKObjectNumbers.h"
#include "ZKFoundation/Archives/ZKTypedStream.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKCompressor.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <bit>
#include <cstring>
#include <deque>

ZK_DESCRIBE(ZKArchiver);

// One coding. Every object is asked for its values once; they wait here until all objects have their numbers.
struct ZKArchiver::Graph {
    // An object that was handed over or only pointed at, and what it wrote.
    struct Item {
        ZKRef<ZKObject> object;
        int32_t start = 0;
        int32_t end = 0;
        bool isEncoded = false;
        int32_t number = 0; // in the archive; 0 for an object that nobody owns
        int32_t classNumber = 0;
    };
    // A place in the values where an object's number is to stand.
    struct Reference {
        Item* item;
        int32_t position;
    };
    struct NamedClass {
        ZKRef<ZKString> name;
        ZKClassDescription* classDescription;
        bool isNumbered = false;
    };
    // What an object told the archiver, in order: the version of a class, or an object that it owns.
    struct Event {
        NamedClass* namedClass;
        Item* item;
    };

    ZKRef<ZKTypedStream> values =
        ZKRef<ZKTypedStream>::adopt((new ZKTypedStream)->init()->initForWritingWithData(nullptr));
    bool isOk = true;

    NamedClass& getClass(ZKString* classname);
    void addClass(NamedClass& namedClass);
    void addObject(ZKObject* object);
    // The number that was just written stands for the object.
    Item& addReference(ZKObject* object);
    void encodeObjects(ZKArchiver* archiver, ZKObject* rootObject);
    void numberObjects();
    bool writeClassTable(ZKTypedStream* stream);
    bool writeObjectTable(ZKTypedStream* stream);

private:
    // The events that one object left.
    struct Run {
        size_t first;
        size_t next;
        size_t end;
    };

    Item& getItem(ZKObject* object);
    Run encode(ZKArchiver* archiver, Item& item);
    int32_t getClassNumber(ZKClassDescription* classDescription);
    void setReferences();

    std::deque<Item> _items; // in the order in which they were first mentioned
    ZKObjectNumbers _itemNumbers;
    std::vector<Reference> _references;
    std::vector<Event> _events;
    std::vector<Item*> _mutableItems;   // the root stands first
    std::vector<Item*> _immutableItems; // stand behind the root, the last one first
    std::vector<Item*> _numberedItems;
    std::vector<ZKClassDescription*> _classDescriptions;
    ZKObjectNumbers _classNumbers;
    std::deque<NamedClass> _namedClasses;
    ZKObjectNumbers _namedClassNumbers;
};

// Every object tells its class by the same text: the registry is asked once for each.
ZKArchiver::Graph::NamedClass& ZKArchiver::Graph::getClass(ZKString* classname) {
    const auto [index, isNew] = _namedClassNumbers.findOrAdd(classname, static_cast<int32_t>(_namedClasses.size()));
    if (isNew)
        _namedClasses.push_back({classname, ZKClassDescription::getClassDescriptionForClassname(classname)});
    return _namedClasses[static_cast<size_t>(index)];
}

ZKArchiver::Graph::Item& ZKArchiver::Graph::getItem(ZKObject* object) {
    const auto [index, isNew] = _itemNumbers.findOrAdd(object, static_cast<int32_t>(_items.size()));
    if (isNew)
        _items.emplace_back().object = object;
    return _items[static_cast<size_t>(index)];
}

void ZKArchiver::Graph::addClass(NamedClass& namedClass) {
    if (!namedClass.isNumbered)
        _events.push_back({&namedClass, nullptr});
}

void ZKArchiver::Graph::addObject(ZKObject* object) {
    Item& item = addReference(object);
    if (!item.isEncoded)
        _events.push_back({nullptr, &item});
}

ZKArchiver::Graph::Item& ZKArchiver::Graph::addReference(ZKObject* object) {
    constexpr int32_t sizeOfNumber = 4;
    Item& item = getItem(object);
    _references.push_back({&item, values->getPosition() - sizeOfNumber});
    return item;
}

ZKArchiver::Graph::Run ZKArchiver::Graph::encode(ZKArchiver* archiver, Item& item) {
    const bool isRoot = _mutableItems.empty();
    (isRoot || item.object->isMutable() ? _mutableItems : _immutableItems).push_back(&item);
    item.isEncoded = true;
    item.start = values->getPosition();
    const size_t firstEvent = _events.size();
    item.object->encodeWithCoder(archiver);
    item.end = values->getPosition();
    return {firstEvent, firstEvent, _events.size()};
}

// Goes from object to object depth first, as if each called the next, but never calls one from within another: a
// melody may be a chain of a hundred thousand notes.
void ZKArchiver::Graph::encodeObjects(ZKArchiver* archiver, ZKObject* rootObject) {
    std::vector<Run> runs = {encode(archiver, getItem(rootObject))};
    while (!runs.empty() && isOk) {
        Run& run = runs.back();
        if (run.next == run.end) {
            _events.resize(run.first);
            runs.pop_back();
            continue;
        }
        const Event event = _events[run.next++];
        if (event.namedClass) {
            getClassNumber(event.namedClass->classDescription);
            event.namedClass->isNumbered = true;
        } else if (!event.item->isEncoded) {
            runs.push_back(encode(archiver, *event.item));
        }
    }
}

// Classes are numbered in the order in which they are first asked for.
int32_t ZKArchiver::Graph::getClassNumber(ZKClassDescription* classDescription) {
    const auto [number, isNew] =
        _classNumbers.findOrAdd(classDescription, static_cast<int32_t>(_classDescriptions.size() + 1));
    if (isNew)
        _classDescriptions.push_back(classDescription);
    return number;
}

void ZKArchiver::Graph::numberObjects() {
    _numberedItems = {_mutableItems.front()};
    _numberedItems.reserve(_mutableItems.size() + _immutableItems.size());
    _numberedItems.insert(_numberedItems.end(), _immutableItems.rbegin(), _immutableItems.rend());
    _numberedItems.insert(_numberedItems.end(), _mutableItems.begin() + 1, _mutableItems.end());
    int32_t number = 0;
    for (Item* item : _numberedItems) {
        ZKClassDescription* d = item->object->getClassDescriptionForArchiving();
        if (!d)
            ZKLog("Some archived object does not have a class description");
        ZKAssert(d != 0);
        item->number = ++number;
        item->classNumber = getClassNumber(d);
    }
}

// Objects that nobody owns are not in the archive: whoever points at them finds nothing.
void ZKArchiver::Graph::setReferences() {
    char* bytes = static_cast<char*>(values->getData()->bytes());
    for (const Reference& reference : _references) {
        const uint32_t bigEndian = __builtin_bswap32(static_cast<uint32_t>(reference.item->number));
        std::memcpy(bytes + reference.position, &bigEndian, sizeof bigEndian);
    }
}

bool ZKArchiver::Graph::writeClassTable(ZKTypedStream* stream) {
    constexpr int32_t formatMarker = 1;
    bool isWritten =
        stream->writeInt(formatMarker) && stream->writeInt(static_cast<int32_t>(_classDescriptions.size()));
    int32_t number = 0;
    for (ZKClassDescription* classDescription : _classDescriptions)
        isWritten = isWritten && stream->writeInt(++number) && stream->writeInt(classDescription->getVersion()) &&
                    stream->writeString(classDescription->getClassname());
    return isWritten;
}

bool ZKArchiver::Graph::writeObjectTable(ZKTypedStream* stream) {
    bool isWritten = stream->writeInt(static_cast<int32_t>(_numberedItems.size()));
    for (const Item* item : _numberedItems)
        isWritten = isWritten && stream->writeInt(item->classNumber);
    setReferences();
    const char* bytes = static_cast<const char*>(values->getData()->bytes());
    for (const Item* item : _numberedItems)
        isWritten = isWritten && stream->writeItems(bytes + item->start, item->end - item->start);
    return isWritten;
}

// -- Whole graphs

ZKArchiver::ZKArchiver() = default;
ZKArchiver::~ZKArchiver() = default;

bool ZKArchiver::encodeRootObject(ZKObject* anObject, ZKTypedStream* stream) {
    ZKAssertNamed(anObject, "anObject != 0");
    _graph = std::make_unique<Graph>();
    ZKScopeExit endOfCoding([this] { _graph.reset(); });
    _graph->encodeObjects(this, anObject);
    if (_graph->isOk) {
        _graph->numberObjects();
        checkWritten(_graph->writeClassTable(stream) && _graph->writeObjectTable(stream));
    }
    if (_graph->isOk)
        stream->finishWriting();
    else
        ZKLog("Encoding %s failed. %@", anObject->getClassTable().getName(), getFailureReason());
    return _graph->isOk;
}

// Null when the objects could not be written.
ZKRef<ZKData> ZKArchiver::encodeRootObject(ZKObject* rootObject) {
    ZKRef<ZKData> data = ZKNew<ZKData>();
    ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    return encodeRootObject(rootObject, stream->initForWritingWithData(data)) ? data : nullptr;
}

ZKData* ZKArchiver::getDataForRootObject(ZKObject* rootObject) {
    ZKRef<ZKData> data = encodeRootObject(rootObject);
    return data && getCompressor() ? getCompressor()->compressData(data) : data.autorelease();
}

ZKObject* ZKArchiver::getRootObjectForData(ZKData* data) {
    ZKAssert(data);
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    unarchiver->setCompressor(getCompressor());
    return unarchiver->getRootObjectForData(data);
}

bool ZKArchiver::writeRootObjectToFile(ZKObject* rootObject, ZKFilePath* path) {
    // The file holds the bare graph, whatever the compressor.
    ZKRef<ZKData> data = encodeRootObject(rootObject);
    return data && data->writeToFileAtomically(path, true);
}

void ZKArchiver::setFailureReason(ZKString* reason) {
    Inherited::setFailureReason(reason);
    if (_graph && reason)
        _graph->isOk = false;
}

// -- Chunk files

namespace {

ZKString* checkChunkKey(ZKObject* key) {
    ZKString* text = ZKCast<ZKString>(key);
    if (!text)
        ZKRaiseException("ZKCodingException", "ZKArchiver::writeObjectsToFile: All keys have to be strings");
    if (text->getLength() != 4)
        ZKRaiseException("ZKCodingException", "ZKArchiver::writeObjectsToFile: All keys have to be strings of a "
                                              "length of 4 ascii chars.");
    return text;
}

ZKData* getBytesOfString(ZKString* string) {
    return ZKData::createWithBytes(string->getCString(), string->getLength());
}

} // namespace

bool ZKArchiver::writeChunk(ZKString* key, ZKObject* value, ZKFile* file) {
    file->writeBytes(key->getCString(), 4);
    if (std::strcmp(key->getCString(), "VRSN") == 0) {
        ZKNumber* number = ZKCast<ZKNumber>(value);
        if (!number)
            ZKRaiseExceptionWithName("ZKCodingException");
        return file->writeInt(4) && file->writeInt(number->getIntValue());
    }
    ZKRef<ZKData> body = ZKCast<ZKData>(value);
    if (ZKString* string = ZKCast<ZKString>(value))
        body = getBytesOfString(string);
    if (!body)
        body = encodeRootObject(value);
    return body && file->writeInt(body->getLength()) && file->writeData(body);
}

bool ZKArchiver::writeObjectsToFile(ZKDictionary* objects, ZKFilePath* path) {
    ZKRef<ZKData> data = ZKNew<ZKData>();
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    file->setData(data);
    bool isOk = file->writeInt(ZKChunkFileMagic);
    for (ZKObject* key : *objects->getKeys())
        isOk = isOk && writeChunk(checkChunkKey(key), objects->getObjectForKey(key), file);
    isOk = file->close() && isOk;
    // What stands at the path is replaced whole, whether or not the caller asked for a careful save.
    return isOk && data->writeToFileAtomically(path, true);
}

ZKFilePath* ZKArchiver::getSecureFilePath(ZKFilePath* path) {
    ZKRef<ZKString> sibling = ZKNew<ZKString>();
    sibling->setString(path->getPosixPath());
    const int32_t last = sibling->getLength() - 1;
    if (last < 0)
        return nullptr;
    sibling->setCharacterAtIndex(sibling->getCharacterAtIndex(last) == '-' ? '+' : '-', last);
    return ZKFilePath::createWithPosixPath(sibling);
}

// -- Values

ZKTypedStream* ZKArchiver::getStream() {
    ZKAssertNamed(_graph, "_stream");
    return _graph->values;
}

void ZKArchiver::checkWritten(bool isWritten) {
    if (!isWritten)
        setFailureReason("There is more data than an archive can hold."_zk);
}

void ZKArchiver::encodeBool(bool value) { encodeChar(value ? 'Y' : 'N'); }

void ZKArchiver::encodeChar(char value) { checkWritten(getStream()->writeChar(value)); }

void ZKArchiver::encodeInt(int32_t value) { checkWritten(getStream()->writeInt(value)); }

void ZKArchiver::encodeFloat(float value) { checkWritten(getStream()->writeFloat(value)); }

void ZKArchiver::encodeDouble(double value) { checkWritten(getStream()->writeDouble(value)); }

// Geometry is stored as it stands in memory, little-endian: old archives hold it so.
static_assert(std::endian::native == std::endian::little);

void ZKArchiver::encodeRect(ZKRect value) { encodeBytes(&value, sizeof value); }

void ZKArchiver::encodeSize(ZKSize value) { encodeBytes(&value, sizeof value); }

void ZKArchiver::encodePoint(ZKPoint value) { encodeBytes(&value, sizeof value); }

// The number of an object is known when all have been met; until then a 0 stands in its place.

void ZKArchiver::encodeObject(ZKObject* object) {
    encodeInt(0);
    if (object)
        _graph->addObject(object);
}

void ZKArchiver::encodeObjectReference(ZKObject* object) {
    encodeInt(0);
    if (object)
        _graph->addReference(object);
}

void ZKArchiver::encodeBytes(const void* bytes, int32_t length) {
    checkWritten(getStream()->writeBytes(bytes, length));
}

void ZKArchiver::setVersionForClassname(ZKString* classname, int32_t version) {
    ZKAssert(classname);
    ZKAssertNamed(_graph, "_classDescriptions");
    Graph::NamedClass& namedClass = _graph->getClass(classname);
    ZKClassDescription* desc = namedClass.classDescription;
    ZKAssert(desc);
    desc->setVersion(version);
    _graph->addClass(namedClass);
}
