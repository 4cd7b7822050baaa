/*
 * Holds a block of bytes that can grow and be swapped out, or refers to bytes kept outside it.
 * Setting and appending go through changeLength, which refuses while the block is locked and
 * leaves the allocation to reserve. Bytes are reached through ZKLockedBytes, which locks the data
 * and so brings it back from the swap file first. Files, URLs, Base64 text and archives build on
 * these steps.
 */
#include "ZKFoundation/Values/ZKData.h"

#include "Platform/Network.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKSwapFile.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Text/ZKURL.h"

#include <algorithm>
#include <array>
#include <limits>
#include <string_view>

ZK_DESCRIBE(ZKData);

// -- Making data

ZKData* ZKData::createWithBytes(const void* bytes, int32_t length) {
    ZKAssert(length >= 0);
    ZKAssert(length == 0 || bytes);
    ZKRef<ZKData> data = ZKNew<ZKData>();
    data->setBytes(bytes, length);
    return data.autorelease();
}

ZKData* ZKData::createWithLength(int32_t length) {
    ZKAssert(length >= 0);
    ZKRef<ZKData> data = ZKNew<ZKData>();
    data->setLength(length);
    // changeLength writes no bytes itself, so the zeros are put in here.
    std::ranges::fill(ZKLockedBytes(data), uint8_t{0});
    return data.autorelease();
}

ZKData* ZKData::createWithData(ZKData* data) {
    ZKRef<ZKData> copy = ZKNew<ZKData>();
    copy->appendData(data);
    return copy.autorelease();
}

ZKData* ZKData::createWithContentsOfFile(ZKFilePath* path) {
    ZKFile* file = path ? path->openFileForReading() : nullptr;
    if (!file)
        return nullptr;
    int64_t length = file->getLength();
    if (length > std::numeric_limits<int32_t>::max()) {
        ZKLog("ZKData::createWithContentsOfFile(). '%@' is too large.", path->getPosixPath());
        file->close();
        return nullptr;
    }
    ZKData* data = file->readDataOfLength(static_cast<int32_t>(length));
    file->close();
    // A file that yields fewer bytes than it announced counts as not read.
    return data && data->getLength() == length ? data : nullptr;
}

ZKData* ZKData::createWithContentsOfURL(ZKURL* url, ZKString* userAgent) {
    if (!url)
        return nullptr;
    platform::NetworkReply reply = platform::readUrl({
        .url = url->getString()->getUTF8String(),
        .agentText = userAgent ? userAgent->getUTF8String() : "",
    });
    // An error is only logged; whether there is a result depends on the bytes that came.
    if (reply.error != 0)
        ZKLog("InternetOpenUrl fails (LastError %d) for %s", reply.error, url->getString());
    if (reply.bytes.empty() || reply.bytes.size() > std::numeric_limits<int32_t>::max())
        return nullptr;
    return createWithBytes(reply.bytes.data(), static_cast<int32_t>(reply.bytes.size()));
}

void ZKData::releaseObjects() {
    // The swap file must let go of this object before its block is disposed of.
    if (_isRegistered)
        ZKSwapFile::getDefaultSwapFile()->unregisterData(this);
    if (_memory) {
        // The size has to be read while the block still exists; this takes back what reserve has
        // added to the count.
        if (isAllocationMonitorEnabled())
            getClassDescription()->addExtraBytes(-ZKMemoryGetSize(_memory));
        ZKDisposeMemory(_memory);
        _memory = nullptr;
        _length = 0;
    }
    Inherited::releaseObjects();
}

// -- Bytes

int32_t ZKData::getLength() { return _outsideBytes ? _outsideLength : _length; }

void* ZKData::bytes() {
    if (_outsideBytes)
        return _outsideBytes;
    if (!_memory)
        ZKLog("ZKData::bytes(). Data object doesn't have alloced memory yet.");
    return getBlock();
}

uint8_t* ZKData::getBlock() const { return _memory ? static_cast<uint8_t*>(_memory->data) : nullptr; }

void ZKData::lockBytes() {
    if (!_memory)
        return;
    // Bytes that are swapped out must be back before the block is locked and read.
    if (_isSwappedOut)
        ZKSwapFile::getDefaultSwapFile()->swapInDataAndLog(this);
    ZKMemoryLock(_memory);
}

void ZKData::unlockBytes() {
    // Data that was empty when it was locked has no lock to give back.
    if (_memory && ZKMemoryIsLocked(_memory))
        ZKMemoryUnlock(_memory);
}

void ZKData::setLength(int32_t length) { changeLength(length); }

bool ZKData::changeLength(int64_t length) {
    if (length == _length && !_outsideBytes)
        return true;
    // A resize may move the block and leave pointers obtained under a lock dangling.
    if (_outsideBytes || (_memory && ZKMemoryIsLocked(_memory))) {
        ZKError("ZKData: Cannot change size while beeing locked.");
        return false;
    }
    // The 64-bit length lets callers add two lengths without overflow: 2000000000 + 500000000
    // arrives whole and is turned down here.
    if (length < 0 || length > std::numeric_limits<int32_t>::max()) {
        ZKError(length < 0 ? "ZKMemorySetSize(): size needs to be greater than 0."
                           : "ZKMemorySetSize(): realloc() failed.");
        return false;
    }
    if (_isSwappedOut)
        ZKSwapFile::getDefaultSwapFile()->swapInDataAndLog(this);
    if (!reserve(static_cast<int32_t>(length)))
        return false;
    // Set last, so that a failed allocation leaves the old length.
    _length = static_cast<int32_t>(length);
    return true;
}

// A block that grows does so by half at least, and one that has become far too large shrinks.
bool ZKData::reserve(int32_t length) {
    int32_t present = _memory ? ZKMemoryGetSize(_memory) : 0;
    // With a block of 100 bytes, a length of 60 changes nothing, 40 asks for 40, and 101 asks for
    // 150.
    if (length <= present && length >= present / 2)
        return true;
    int64_t wanted = std::max(length, 1);
    if (length > present)
        wanted =
            std::min<int64_t>(std::max(wanted, int64_t{present} + present / 2), std::numeric_limits<int32_t>::max());

    if (_memory)
        ZKMemorySetSize(_memory, static_cast<int32_t>(wanted));
    else
        _memory = ZKAllocateMemoryWithSize(static_cast<int32_t>(wanted));
    // The size is read back from the block, so growth that failed shows as too small in the
    // result.
    int32_t size = _memory ? ZKMemoryGetSize(_memory) : 0;
    if (isAllocationMonitorEnabled())
        getClassDescription()->addExtraBytes(size - present);
    return _memory && size >= length;
}

void ZKData::setBytes(const void* bytes, int32_t length) {
    ZKAssert(length >= 0);
    if (length == 0)
        return;
    ZKAssert(bytes);
    if (changeLength(length))
        std::copy_n(static_cast<const uint8_t*>(bytes), length, ZKLockedBytes(this).data());
}

void ZKData::appendBytes(const void* bytes, int32_t length) {
    ZKAssert(bytes);
    // The new bytes go to the old end, so it is read before the length changes. They must not come
    // from this object's own block, which may move as it grows.
    int32_t end = getLength();
    if (length > 0 && changeLength(int64_t{end} + length))
        std::copy_n(static_cast<const uint8_t*>(bytes), length, ZKLockedBytes(this).data() + end);
}

void ZKData::appendData(ZKData* data) {
    ZKAssert(data);
    // When "ab" is appended to itself, end and length are both 2 before the change; the first 2
    // bytes are then copied to offset 2, giving "abab".
    int32_t end = getLength();
    int32_t length = data->getLength();
    // The other data may be this one: its bytes are asked for only when they have moved.
    if (length > 0 && changeLength(int64_t{end} + length))
        std::copy_n(ZKLockedBytes(data).data(), length, ZKLockedBytes(this).data() + end);
}

bool ZKData::isMutable() { return _isMutable; }

void ZKData::makeImmutable() { _isMutable = false; }

ZKLockedBytes::ZKLockedBytes(ZKData* data) : _owner(data) {
    // Locking comes first because it may swap the bytes in, and the pointer is fetched only after
    // that. Empty data skips bytes(), which would log a missing block.
    _owner->lockBytes();
    _size = static_cast<size_t>(_owner->getLength());
    if (_size > 0)
        _bytes = static_cast<uint8_t*>(_owner->bytes());
}

// -- Files

bool ZKData::writeToFile(ZKFilePath* path) { return writeToFileAtomically(path, false); }

// Without the flag there is no less reason to keep the old file until the new one is there.
bool ZKData::writeToFileAtomically(ZKFilePath* path, bool) {
    ZKAssert(path);
    ZKFile* file = path->openFileForReplacing();
    return file && file->writeData(this) && file->close();
}

// -- Base64

namespace {

constexpr std::string_view base64Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr uint8_t notBase64 = 0xFF;

// The inverse of the alphabet, with an entry for each of the 256 byte values, so a character can
// be looked up without a range check.
constexpr std::array<uint8_t, 256> base64Values = [] {
    std::array<uint8_t, 256> values;
    values.fill(notBase64);
    for (size_t value = 0; value < base64Alphabet.size(); ++value)
        values[static_cast<uint8_t>(base64Alphabet[value])] = static_cast<uint8_t>(value);
    return values;
}();

} // namespace

ZKString* ZKData::getBase64String() {
    ZKLockedBytes bytes(this);
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (size_t index = 0; index < bytes.size(); index += 3) {
        size_t count = std::min<size_t>(bytes.size() - index, 3);
        // Three bytes make 24 bits, read as four groups of 6; missing bytes count as 0. For the
        // two bytes "Ma" count is 2, so places 0 to 2 give "TWE" and place 3 gives "=".
        uint32_t group = 0;
        for (size_t place = 0; place < 3; ++place)
            group = group << 8 | (place < count ? bytes.data()[index + place] : 0u);
        for (size_t place = 0; place < 4; ++place)
            text += place <= count ? base64Alphabet[group >> (18 - 6 * place) & 63] : '=';
    }
    return ZKString::createWithCStringAndLength(text.data(), static_cast<int32_t>(text.size()));
}

ZKData* ZKData::createWithBase64String(ZKString* string) {
    std::string_view text = string->getCStringView();
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    uint32_t bits = 0;
    int32_t bitCount = 0;
    for (char character : text) {
        uint8_t value = base64Values[static_cast<uint8_t>(character)];
        // Padding, a line break or any other character outside the alphabet ends the reading, and
        // what came before it is the result.
        if (value == notBase64)
            break;
        bits = bits << 6 | value;
        bitCount += 6;
        // "TWE" brings 18 bits: the 12 after "W" give the first byte and leave 4, the 10 after "E"
        // give the second and leave 2, which are dropped.
        if (bitCount >= 8) {
            bitCount -= 8;
            bytes += static_cast<char>(bits >> bitCount);
        }
    }
    return createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}

// -- Archives

void ZKData::encodeWithCoder(ZKCoder* coder) {
    // initWithCoder reads in this same order, so both must change together.
    coder->encodeInt(_elementKind);
    if (_elementKind != 0)
        coder->encodeInt(1); // the elements are stored big-endian
    coder->encodeInt(getLength());

    ZKLockedBytes bytes(this);
    if (_elementKind == 0) {
        coder->encodeBytes(bytes.data(), getLength());
        return;
    }
    // The swap is done in a copy, so this object's own bytes keep their order.
    std::string swapped(bytes.begin(), bytes.end());
    ZKSwapBytesArray(swapped.data(), getLength(), _elementKind);
    coder->encodeBytes(swapped.data(), getLength());
}

void ZKData::initWithCoder(ZKCoder* coder) {
    _elementKind = coder->decodeInt();
    // For kind 0 no mark was written; asking for one would take the length instead.
    bool isSwapped = _elementKind != 0 && coder->decodeInt() == 1;
    int32_t length = coder->decodeInt();

    // The coder knows how many bytes there are; the length alone may be anything.
    int32_t storedLength = -1;
    const ZKOwnedMemory bytes(coder->decodeBytesWithReturnedLength(&storedLength));
    // Bytes are taken only if their number matches the length. Empty data may come without bytes
    // and is no failure.
    if (bytes && storedLength == length) {
        if (isSwapped)
            ZKSwapBytesArray(bytes.get(), length, _elementKind);
        setBytes(bytes.get(), length);
    } else if (length != 0) {
        coder->setFailureReason("Damaged data."_zk);
    }
}
