#include "ZKFoundation/Archives/ZKUnarchiver.h"

#include "Platform/Errors.h"
#include "ZKFoundation/Archives/ZKArchiveChecks.h"
#include "ZKFoundation/Archives/ZKObjectNumbers.h"
#include "ZKFoundation/Archives/ZKTypedStream.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKCompressor.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <cstring>
#include <deque>
#include <vector>

ZK_DESCRIBE(ZKUnarchiver);

// One decoding: the classes and objects of the archive by their numbers.
struct ZKUnarchiver::Graph {
    struct ArchivedClass {
        ZKRef<ZKString> name;
        int32_t version = 0;
        ZKClassDescription* description = nullptr; // looked up when the first object needs it
    };
    struct AskedVersion {
        ZKRef<ZKString> classname;
        int32_t version;
    };
    struct Replacement {
        ZKRef<ZKObject> decodedObject;
        ZKRef<ZKObject> object;
    };

    ZKRef<ZKTypedStream> stream;
    std::vector<ArchivedClass> classes;
    std::vector<AskedVersion> askedVersions;
    ZKObjectNumbers askedVersionNumbers;
    std::deque<ZKRef<ZKObject>> objects;
    std::vector<Replacement> replacements;
    ZKObjectNumbers replacementNumbers;
    bool isOk = true;

    int32_t findVersion(ZKString* classname) {
        for (const ArchivedClass& archived : classes)
            if (archived.name->isEqual(classname))
                return archived.version;
        return 0;
    }

    Replacement* findReplacement(ZKObject* decodedObject) {
        const int32_t* number = replacementNumbers.find(decodedObject);
        return number ? &replacements[static_cast<size_t>(*number)] : nullptr;
    }

    // Lists that were read in vain may hold each other in a circle.
    void emptyLists() {
        for (ZKObject* object : objects)
            if (auto* list = ZKCast<ZKList>(object))
                list->removeAllObjects();
    }
};

ZKUnarchiver::ZKUnarchiver() = default;
ZKUnarchiver::~ZKUnarchiver() = default;

// -- Whole graphs

ZKObject* ZKUnarchiver::getRootObjectForData(ZKData* data) {
    if (!data || data->getLength() == 0)
        return nullptr;
    return decodeData(getCompressor() ? getCompressor()->decompressData(data) : data);
}

ZKObject* ZKUnarchiver::decodeData(ZKData* data) {
    if (!data) {
        failReading();
        return nullptr;
    }
    ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    return decodeRootObject(stream->initForReadingWithData(data));
}

ZKObject* ZKUnarchiver::decodeRootObject(ZKTypedStream* stream) {
    bool isDecoded = false;
    _graph = std::make_unique<Graph>();
    _graph->stream = stream;
    ZKScopeExit endOfDecoding([&] {
        if (!isDecoded)
            _graph->emptyLists();
        _graph.reset();
    });
    if (!readClassTable() || !createObjects())
        return nullptr;
    // The first object is the root, even if another stands in for it everywhere else.
    ZKRef<ZKObject> root = _graph->objects.front();
    isDecoded = decodeObjects() && finishObjects();
    return isDecoded ? root.autorelease() : nullptr;
}

bool ZKUnarchiver::readClassTable() {
    int32_t formatMarker = 0;
    int32_t count = 0;
    if (!readNumber(&formatMarker) || !readNumber(&count))
        return false;
    for (int32_t i = 0; i < count; ++i) {
        int32_t number = 0; // classes are numbered by their order
        Graph::ArchivedClass archived;
        archived.name = ZKNew<ZKString>();
        if (!readNumber(&number) || !readNumber(&archived.version) || !_graph->stream->readString(archived.name))
            return failReading();
        if (_classnameSubstitutions)
            if (auto* substitute = _classnameSubstitutions->getObjectForKey<ZKString>(archived.name))
                archived.name = substitute;
        _graph->classes.push_back(std::move(archived));
    }
    return true;
}

// Objects come into being before any of them is decoded, so that each can be handed to every other.
bool ZKUnarchiver::createObjects() {
    int32_t count = 0;
    if (!readNumber(&count))
        return false;
    if (count <= 0)
        setFailureReason("Damaged data: there is no object."_zk);
    for (int32_t i = 0; i < count; ++i) {
        int32_t classNumber = 0;
        if (!readNumber(&classNumber))
            return false;
        ZKClassDescription* description = _classDescriptionForClassNumber(classNumber);
        if (!description)
            return false;
        ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(description->createNewObject());
        if (!object)
            return failForClass(description->getClassname());
        object->initForDecoding(this);
        _graph->objects.push_back(std::move(object));
    }
    return _graph->isOk;
}

ZKClassDescription* ZKUnarchiver::_classDescriptionForClassNumber(int32_t number) {
    if (number < 1 || number > static_cast<int32_t>(_graph->classes.size())) {
        setFailureReason(ZKString::createWithFormat("Damaged data: no class has the number %i.", number));
        return nullptr;
    }
    Graph::ArchivedClass& archived = _graph->classes[static_cast<size_t>(number - 1)];
    if (archived.description)
        return archived.description;
    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(archived.name);
    if (!description || !ZKHasClassObjects(description) || !ZKIsClassExpected(description, _allowedClassnames)) {
        failForClass(archived.name);
        return nullptr;
    }
    return archived.description = description;
}

bool ZKUnarchiver::failForClass(ZKString* classname) {
    setFailureReason(ZKString::createWithFormat("Damaged data: unexpected class %@.", classname));
    return false;
}

bool ZKUnarchiver::decodeObjects() {
    const size_t count = _graph->objects.size();
    const size_t progressStep = count / 100 + 1;
    for (size_t i = 0; i < count; ++i) {
        if (_notifiesProgress && i % progressStep == 0)
            postProgress(static_cast<float>(i) / static_cast<float>(count));
        ZKObject* object = _graph->objects[i];
        object->initWithCoder(this);
        if (_graph->isOk)
            continue;
        ZKLog("Decoding %s failed.", object->getClassTable().getName());
        return false;
    }
    return true;
}

void ZKUnarchiver::postProgress(float progress) {
    ZKDictionary* userInfo =
        ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithFloat(progress), "progress"_zk, nullptr);
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKCodingProgressNotification"_zk, this, userInfo,
                                                               ZKPostNow);
}

bool ZKUnarchiver::finishObjects() {
    ZKNestingCheck check(!_allowedClassnames);
    for (const ZKRef<ZKObject>& object : _graph->objects)
        if (!check.accepts(object)) {
            setFailureReason("Damaged data: lists lie within each other without an end."_zk);
            return false;
        }
    for (const ZKRef<ZKObject>& object : _graph->objects) {
        object->finishDecodingWithCoder(this);
        if (!_graph->isOk)
            return false;
    }
    // From here on those that stand in for others are awakened in their place.
    std::erase_if(_graph->objects, [this](ZKObject* object) { return _graph->findReplacement(object) != nullptr; });
    for (const Graph::Replacement& replacement : _graph->replacements)
        _graph->objects.push_back(replacement.object);
    for (const ZKRef<ZKObject>& object : _graph->objects) {
        object->awakeFromCoder(this);
        if (!_graph->isOk)
            return false;
    }
    return true;
}

void ZKUnarchiver::setFailureReason(ZKString* reason) {
    Inherited::setFailureReason(reason);
    if (_graph && reason)
        _graph->isOk = false;
}

bool ZKUnarchiver::hasFailed() { return _graph && !_graph->isOk; }

bool ZKUnarchiver::failReading() {
    setFailureReason("Damaged data: a value is missing, or another one stands in its place."_zk);
    return false;
}

bool ZKUnarchiver::readNumber(int32_t* number) { return _graph->stream->readInt(number) || failReading(); }

// -- What a file or data holds

namespace {

// A file that is read in this block. Whoever looks into thousands of files cannot leave them open until a pool ends.
class OpenFile {
public:
    explicit OpenFile(ZKFilePath* path) : _file(path ? path->openFileForReading() : nullptr) {}
    ~OpenFile() {
        if (_file)
            _file->close();
    }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    ZKFile* operator->() const { return _file; }
    operator ZKFile*() const { return _file; }

private:
    ZKFile* _file;
};

} // namespace

ZKObject* ZKUnarchiver::decodeRootObjectFromFile(ZKFilePath* path) {
    const OpenFile file(path);
    if (!file && path) { // its data may be whole
        setFailureReason(ZKString::createWithFormat("%@ cannot be read: %s.", path->getLastPathComponent(),
                                                    platform::errorText(platform::lastError()).c_str()));
        return nullptr;
    }
    return decodeData(file ? file->readDataToEnd() : nullptr);
}

bool ZKUnarchiver::readFormatMarker(ZKTypedStream* stream) {
    int32_t formatMarker = 0;
    return stream && stream->readInt(&formatMarker) && formatMarker == 1;
}

bool ZKUnarchiver::canDecodeData(ZKData* data) {
    if (!data)
        return false;
    ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    return readFormatMarker(stream->initForReadingWithData(data));
}

bool ZKUnarchiver::canDecodeFile(ZKFilePath* path) {
    const OpenFile file(path);
    if (!file)
        return false;
    ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    return readFormatMarker(stream->initForReadingWithFile(file));
}

// -- Names and classes

void ZKUnarchiver::setAllowedClassnames(ZKList* classnames) { _allowedClassnames = classnames; }

void ZKUnarchiver::replaceClassname(ZKString* archivedClassname, ZKString* classname) {
    if (!_classnameSubstitutions)
        _classnameSubstitutions = ZKNew<ZKDictionary>();
    _classnameSubstitutions->setObjectForKey(classname, archivedClassname);
}

int32_t ZKUnarchiver::getVersionForClassname(ZKString* classname) {
    ZKAssertNamed(_graph, "_classDescriptions");
    ZKAssert(classname);
    // All objects of a class ask with the same text.
    std::vector<Graph::AskedVersion>& asked = _graph->askedVersions;
    const auto [index, isNew] = _graph->askedVersionNumbers.findOrAdd(classname, static_cast<int32_t>(asked.size()));
    if (isNew)
        asked.push_back({classname, _graph->findVersion(classname)});
    return asked[static_cast<size_t>(index)].version;
}

// -- Replacements

void ZKUnarchiver::setReplacementObjectForDecodedObject(ZKObject* decodedObject, ZKObject* replacementObject) {
    ZKAssert(decodedObject);
    ZKAssert(replacementObject);
    ZKAssertNamed(_graph, "_replacementDict");
    const auto newNumber = static_cast<int32_t>(_graph->replacements.size());
    if (_graph->replacementNumbers.add(decodedObject, newNumber))
        _graph->replacements.push_back({decodedObject, replacementObject});
    else
        _graph->findReplacement(decodedObject)->object = replacementObject;
}

ZKObject* ZKUnarchiver::getReplacementObjectForDecodedObject(ZKObject* decodedObject) {
    ZKAssert(decodedObject);
    Graph::Replacement* replacement = _graph ? _graph->findReplacement(decodedObject) : nullptr;
    return replacement ? replacement->object.get() : nullptr;
}

ZKObject* ZKUnarchiver::getDecodedObjectForReplacementObject(ZKObject* replacement) {
    ZKError("ZKUnarchiver::getDecodedObjectForReplacementObject() not implemeneted.");
    return nullptr;
}

// -- Values. After a failure nothing is read any more and every value is empty.

ZKTypedStream* ZKUnarchiver::getStream() {
    ZKAssertNamed(_graph, "_stream");
    return _graph->isOk ? _graph->stream.get() : nullptr;
}

template <class Value>
Value ZKUnarchiver::decodeItem(bool (ZKTypedStream::*read)(Value*)) {
    Value value{};
    ZKTypedStream* stream = getStream();
    if (stream && !(stream->*read)(&value))
        failReading();
    return value;
}

char ZKUnarchiver::decodeChar() { return decodeItem(&ZKTypedStream::readChar); }

int32_t ZKUnarchiver::decodeInt() { return decodeItem(&ZKTypedStream::readInt); }

float ZKUnarchiver::decodeFloat() { return decodeItem(&ZKTypedStream::readFloat); }

double ZKUnarchiver::decodeDouble() { return decodeItem(&ZKTypedStream::readDouble); }

bool ZKUnarchiver::decodeBool() { return decodeChar() == 'Y'; }

void ZKUnarchiver::decodeBytes(void* data, int32_t byteSize) {
    ZKAssert(byteSize >= 0);
    ZKAssertNamed(data || byteSize == 0, "data");
    ZKTypedStream* stream = getStream();
    if (stream && !stream->readBytes(data, byteSize))
        failReading();
}

void* ZKUnarchiver::decodeBytesWithReturnedLength(int32_t* length) {
    int32_t itemLength = 0;
    ZKTypedStream* stream = getStream();
    void* bytes = stream ? stream->readBytesWithReturnedLength(&itemLength) : nullptr;
    if (stream && !bytes)
        failReading();
    if (length)
        *length = bytes ? itemLength : 0;
    return bytes;
}

ZKRect ZKUnarchiver::decodeRect() {
    ZKRect rect;
    decodeBytes(&rect, sizeof rect);
    return rect;
}

ZKSize ZKUnarchiver::decodeSize() {
    ZKSize size;
    decodeBytes(&size, sizeof size);
    return size;
}

ZKPoint ZKUnarchiver::decodePoint() {
    ZKPoint point;
    decodeBytes(&point, sizeof point);
    return point;
}

ZKObject* ZKUnarchiver::decodeObject() {
    const int32_t number = decodeInt();
    if (number == 0)
        return nullptr;
    if (number < 0 || number > static_cast<int32_t>(_graph->objects.size())) {
        setFailureReason(ZKString::createWithFormat("Damaged data: no object has the number %i.", number));
        return nullptr;
    }
    ZKObject* object = _graph->objects[static_cast<size_t>(number - 1)];
    if (_graph->replacements.empty())
        return object;
    ZKObject* replacement = getReplacementObjectForDecodedObject(object);
    return replacement ? replacement : object;
}

// -- Chunk files

bool ZKUnarchiver::isArchiveFile(ZKFilePath* path) {
    const OpenFile file(path);
    int32_t magic = 0;
    return file && file->readInt(&magic) && magic == ZKChunkFileMagic;
}

int32_t ZKUnarchiver::findChunk(ZKString* key, ZKFile* file) {
    ZKAssert(key);
    ZKAssert(file);
    file->seekToPosition(0);
    int32_t magic = 0;
    if (!file->readInt(&magic))
        ZKRaiseException("ZKCodingException", "Cannot read magic.");
    if (magic != ZKChunkFileMagic)
        ZKRaiseException("ZKUnsupportedFileFormatException", "Unsupported file format: 'ZKOA' missing");
    if (key->getLength() != 4)
        ZKRaiseException("ZKCodingException", "Archive chunk keys have to be 4 chars long.");

    struct Head {
        char key[4];
        int32_t length;
    };
    constexpr int32_t mostChunks = 1000; // a damaged file may go on with empty ones for a gigabyte
    int64_t position = sizeof magic;
    for (int32_t count = 0; count < mostChunks; ++count) {
        Head head;
        int32_t headLength = sizeof head;
        file->seekToPosition(position);
        if (!file->readBytes(&head, &headLength) || headLength != sizeof head)
            return -1;
        ZKSwapBytes32(&head.length); // it is stored big-endian
        position += headLength;
        if (head.length < 0 || head.length > file->getLength() - position)
            return -1; // nothing behind a damaged chunk can be trusted
        if (std::memcmp(head.key, key->getCString(), sizeof head.key) == 0)
            return head.length;
        position += head.length;
    }
    return -1;
}

bool ZKUnarchiver::hasChunk(ZKFilePath* path, ZKString* key) {
    const OpenFile file(path);
    if (!file)
        return false;
    try {
        return findChunk(key, file) != -1;
    } catch (ZKException*) {
        return false;
    }
}

ZKData* ZKUnarchiver::getDataForChunk(ZKString* key, ZKFilePath* path) {
    const OpenFile file(path);
    if (!file)
        return nullptr;
    try {
        const int32_t length = findChunk(key, file);
        if (length == -1)
            ZKRaiseExceptionWithName("ZKArchiveTagNotFoundException");
        ZKData* data = file->readDataOfLength(length);
        if (!data || data->getLength() != length)
            ZKRaiseExceptionWithName("ZKCodingException");
        return data;
    } catch (ZKException* exception) {
        exception->log();
        return nullptr;
    }
}

ZKString* ZKUnarchiver::getStringForChunk(ZKString* key, ZKFilePath* path) {
    ZKData* data = getDataForChunk(key, path);
    if (!data)
        return nullptr;
    if (data->getLength() == 0)
        return ZKString::getEmptyString();
    const char* text = static_cast<const char*>(data->bytes());
    return ZKString::createWithCStringAndLength(
        text, static_cast<int32_t>(strnlen(text, static_cast<size_t>(data->getLength()))));
}

ZKNumber* ZKUnarchiver::getNumberForChunk(ZKString* key, ZKFilePath* path) {
    ZKData* data = getDataForChunk(key, path);
    int32_t number;
    if (!data || data->getLength() < static_cast<int32_t>(sizeof number))
        return nullptr;
    std::memcpy(&number, data->bytes(), sizeof number);
    ZKSwapBytes32(&number); // it is stored big-endian
    return ZKNumber::createWithInt(number);
}

ZKObject* ZKUnarchiver::decodeObjectForChunk(ZKString* key, ZKFilePath* path) {
    const OpenFile file(path);
    if (!file)
        return nullptr;
    const int32_t length = findChunk(key, file);
    if (length == -1) {
        ZKException::createWithNameAndReason("ZKArchiveTagNotFoundException"_zk, nullptr)->log();
        return nullptr;
    }
    return decodeData(file->readDataOfLength(length));
}
