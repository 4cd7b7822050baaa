#include "ZKFoundation/Archives/ZKArchiver.h"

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

ZK_DESCRIBE(ZKArchiver);

/// One coding. Every object is asked for its values once; they wait here until all objects have their numbers.
struct ZKArchiver::Graph {
    /// A place in the values where an object's number is to stand.
    struct Reference {
        int32_t position;
        ZKObject* object;
    };
    /// An object and what it wrote.
    struct Entry {
        ZKRef<ZKObject> object;
        int32_t start = 0;
        int32_t end = 0;
    };
    /// What an object told the archiver, in order: the version of a class, or an object that it owns.
    struct Event {
        ZKObject* object;
        ZKClassDescription* classDescription;
    };

    ZKRef<ZKTypedStream> values =
        ZKRef<ZKTypedStream>::adopt((new ZKTypedStream)->init()->initForWritingWithData(nullptr));
    std::vector<Reference> references;
    std::vector<Event> events;
    std::vector<Entry> mutableEntries;   ///< the root stands first
    std::vector<Entry> immutableEntries; ///< stand behind the root, the last one first
    ZKObjectNumbers numbers;
    std::vector<ZKClassDescription*> classDescriptions;
    ZKObjectNumbers classNumbers;
    bool isOk = true;

    void encodeGraph(ZKArchiver* archiver, ZKObject* rootObject);
    bool write(ZKTypedStream* stream);

private:
    /// The part of the events that one object left.
    struct Run {
        size_t first;
        size_t next;
        size_t end;
    };

    Run encode(ZKArchiver* archiver, ZKObject* object, bool isRoot);
    void addClass(ZKClassDescription* classDescription);
    std::vector<const Entry*> getEntriesInOrder() const;
    void setReferences();
    bool writeClasses(ZKTypedStream* stream);
};

ZKArchiver::Graph::Run ZKArchiver::Graph::encode(ZKArchiver* archiver, ZKObject* object, bool isRoot) {
    std::vector<Entry>& entries = isRoot || object->isMutable() ? mutableEntries : immutableEntries;
    numbers.add(object, 0);
    const size_t index = entries.size();
    entries.push_back({object, values->getPosition(), 0});
    const size_t firstEvent = events.size();
    object->encodeWithCoder(archiver);
    entries[index].end = values->getPosition();
    return {firstEvent, firstEvent, events.size()};
}

/// Numbers the objects depth first, in the order in which they are met, without calling one from within another:
/// a melody may be a chain of a hundred thousand notes.
void ZKArchiver::Graph::encodeGraph(ZKArchiver* archiver, ZKObject* rootObject) {
    std::vector<Run> runs = {encode(archiver, rootObject, true)};
    while (!runs.empty() && isOk) {
        Run& run = runs.back();
        if (run.next == run.end) {
            events.resize(run.first);
            runs.pop_back();
            continue;
        }
        const Event event = events[run.next++];
        if (event.classDescription)
            addClass(event.classDescription);
        else if (!numbers.find(event.object))
            runs.push_back(encode(archiver, event.object, false));
    }
}

void ZKArchiver::Graph::addClass(ZKClassDescription* classDescription) {
    const auto number = static_cast<int32_t>(classDescriptions.size() + 1);
    if (classNumbers.add(classDescription, number))
        classDescriptions.push_back(classDescription);
}

std::vector<const ZKArchiver::Graph::Entry*> ZKArchiver::Graph::getEntriesInOrder() const {
    std::vector<const Entry*> entries = {&mutableEntries.front()};
    entries.reserve(mutableEntries.size() + immutableEntries.size());
    for (auto entry = immutableEntries.rbegin(); entry != immutableEntries.rend(); ++entry)
        entries.push_back(&*entry);
    for (size_t i = 1; i < mutableEntries.size(); ++i)
        entries.push_back(&mutableEntries[i]);
    return entries;
}

void ZKArchiver::Graph::setReferences() {
    char* bytes = static_cast<char*>(values->getData()->bytes());
    for (const Reference& reference : references) {
        const int32_t* number = numbers.find(reference.object);
        // Objects that nobody owns are not in the archive: whoever points at them finds nothing.
        const uint32_t bigEndian = __builtin_bswap32(number ? static_cast<uint32_t>(*number) : 0);
        std::memcpy(bytes + reference.position, &bigEndian, sizeof bigEndian);
    }
}

bool ZKArchiver::Graph::writeClasses(ZKTypedStream* stream) {
    constexpr int32_t formatMarker = 1;
    bool isWritten = stream->writeInt(formatMarker) && stream->writeInt(static_cast<int32_t>(classDescriptions.size()));
    int32_t number = 0;
    for (ZKClassDescription* classDescription : classDescriptions)
        isWritten = isWritten && stream->writeInt(++number) && stream->writeInt(classDescription->getVersion()) &&
                    stream->writeString(classDescription->getClassname());
    return isWritten;
}

bool ZKArchiver::Graph::write(ZKTypedStream* stream) {
    const std::vector<const Entry*> entries = getEntriesInOrder();
    int32_t number = 0;
    for (const Entry* entry : entries) {
        *numbers.find(entry->object) = ++number;
        addClass(entry->object->getClassDescriptionForArchiving());
    }
    setReferences();

    bool isWritten = writeClasses(stream) && stream->writeInt(number);
    for (const Entry* entry : entries)
        isWritten = isWritten && stream->writeInt(*classNumbers.find(entry->object->getClassDescriptionForArchiving()));
    const char* bytes = static_cast<const char*>(values->getData()->bytes());
    for (const Entry* entry : entries)
        isWritten = isWritten && stream->writeItems(bytes + entry->start, entry->end - entry->start);
    return isWritten;
}

// -- Whole graphs

ZKArchiver::ZKArchiver() = default;
ZKArchiver::~ZKArchiver() noexcept(false) = default;

bool ZKArchiver::encodeRootObject(ZKObject* anObject, ZKTypedStream* stream) {
    ZKAssertNamed(anObject, "anObject != 0");
    _graph = std::make_unique<Graph>();
    ZKScopeExit endOfCoding([this] { _graph.reset(); });
    _graph->encodeGraph(this, anObject);
    bool isOk = _graph->isOk;
    if (isOk && !_graph->write(stream)) {
        ZKLog("ZKArchiver: Cannot write all objects.");
        isOk = false;
    }
    if (isOk)
        stream->finishWriting();
    return isOk;
}

ZKData* ZKArchiver::getDataForRootObject(ZKObject* rootObject) {
    ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    stream->initForWritingWithData(nullptr);
    if (!encodeRootObject(rootObject, stream))
        return nullptr;
    ZKRef<ZKData> data = stream->getData();
    stream = nullptr; // unlocks the data
    if (getCompressor())
        return getCompressor()->compressData(data);
    return data.autorelease();
}

ZKObject* ZKArchiver::getRootObjectForData(ZKData* data) {
    ZKAssert(data);
    ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    unarchiver->setCompressor(getCompressor());
    return unarchiver->getRootObjectForData(data);
}

bool ZKArchiver::writeRootObjectToFile(ZKObject* rootObject, ZKFilePath* path) {
    // The file holds the bare graph, whatever the compressor.
    ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    stream->initForWritingWithData(nullptr);
    if (!encodeRootObject(rootObject, stream))
        return false;
    ZKRef<ZKData> data = stream->getData();
    stream = nullptr;
    return data->writeToFileAtomically(path, true);
}

void ZKArchiver::setFailureReason(ZKString* reason) {
    Inherited::setFailureReason(reason);
    if (_graph && reason)
        _graph->isOk = false;
}

// -- Chunk files

namespace {

constexpr int32_t archiveMagic = 0x5A4B4F41; // "ZKOA"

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
    if (!body) {
        ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
        stream->initForWritingWithData(nullptr);
        if (!encodeRootObject(value, stream))
            return false;
        body = stream->getData();
    }
    return file->writeInt(body->getLength()) && file->writeData(body);
}

bool ZKArchiver::writeObjectsToFile(ZKDictionary* objects, ZKFilePath* path) {
    ZKRef<ZKData> data = ZKNew<ZKData>();
    ZKRef<ZKFile> file = ZKNew<ZKFile>();
    file->setData(data);
    bool isOk = file->writeInt(archiveMagic);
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

void ZKArchiver::encodeBool(bool value) { encodeChar(value ? 'Y' : 'N'); }

void ZKArchiver::encodeChar(char value) { getStream()->writeChar(value); }

void ZKArchiver::encodeInt(int32_t value) { getStream()->writeInt(value); }

void ZKArchiver::encodeFloat(float value) { getStream()->writeFloat(value); }

void ZKArchiver::encodeDouble(double value) { getStream()->writeDouble(value); }

// Geometry is stored as it stands in memory, little-endian: old archives hold it so.
static_assert(std::endian::native == std::endian::little);

void ZKArchiver::encodeRect(ZKRect value) { encodeBytes(&value, sizeof value); }

void ZKArchiver::encodeSize(ZKSize value) { encodeBytes(&value, sizeof value); }

void ZKArchiver::encodePoint(ZKPoint value) { encodeBytes(&value, sizeof value); }

void ZKArchiver::encodeObject(ZKObject* object) {
    encodeObjectReference(object);
    if (object)
        _graph->events.push_back({object, nullptr});
}

void ZKArchiver::encodeObjectReference(ZKObject* object) {
    getStream()->writeInt(0);
    if (object)
        _graph->references.push_back({getStream()->getPosition() - 4, object});
}

void ZKArchiver::encodeBytes(const void* bytes, int32_t length) { getStream()->writeBytes(bytes, length); }

void ZKArchiver::setVersionForClassname(ZKString* classname, int32_t version) {
    ZKAssert(classname);
    ZKClassDescription* desc = ZKClassDescription::getClassDescriptionForClassname(classname);
    ZKAssert(desc);
    desc->setVersion(version);
    if (_graph)
        _graph->events.push_back({nullptr, desc});
}
