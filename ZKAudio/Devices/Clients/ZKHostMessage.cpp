/*
 * Turns numbers, samples and text into little-endian bytes and back by shifting, so the byte order
 * of the processor doesn't matter. Each read ends in getInteger, which checks the range first. The
 * writer fills the memory reserved by its constructor, and tests for room before it grows, since a
 * longer vector would have to allocate.
 */
#include "ZKAudio/Devices/Clients/ZKHostMessage.h"

#include "ZKFoundation/Runtime/ZKException.h"

#include <bit>
#include <cmath>

// -- Reading

uint64_t ZKHostMessageReader::getInteger(size_t offset, size_t length) const {
    // A field that is only partly there counts as missing: 4 bytes at offset 6 of an 8-byte
    // message give 0, not the two bytes that exist.
    if (!has(offset, length))
        return 0;
    uint64_t value = 0;
    // The lowest byte comes first: 34 12 gives 0x34 | 0x12 << 8, which is 0x1234.
    for (size_t index = 0; index < length; ++index)
        value |= static_cast<uint64_t>(_bytes[offset + index]) << (8 * index);
    return value;
}

uint32_t ZKHostMessageReader::getUInt32(size_t offset) const { return static_cast<uint32_t>(getInteger(offset, 4)); }

double ZKHostMessageReader::getDouble(size_t offset) const {
    const auto value = std::bit_cast<double>(getInteger(offset, 8));
    return std::isfinite(value) ? value : 0;
}

void ZKHostMessageReader::getSamples(size_t offset, std::span<float> samples) const {
    for (float& sample : samples) {
        const auto value = std::bit_cast<float>(getUInt32(offset));
        sample = std::isfinite(value) ? value : 0;
        offset += sizeof(float);
    }
}

// -- Writing

void ZKHostMessageWriter::begin(size_t length) {
    // Must come before the test, as hasRoomFor counts the bytes still held. It also makes resize
    // fill the whole message with zeros.
    _bytes.clear();
    ZKAssert(hasRoomFor(length));
    _bytes.resize(length);
}

void ZKHostMessageWriter::setInteger(size_t offset, uint64_t value, size_t length) {
    ZKAssert(offset <= _bytes.size() && length <= _bytes.size() - offset);
    for (size_t index = 0; index < length; ++index)
        _bytes[offset + index] = static_cast<uint8_t>(value >> (8 * index));
}

void ZKHostMessageWriter::setDouble(size_t offset, double value) {
    setInteger(offset, std::bit_cast<uint64_t>(value), 8);
}

void ZKHostMessageWriter::addInteger(uint64_t value, size_t length) {
    ZKAssert(hasRoomFor(length));
    const size_t offset = _bytes.size();
    _bytes.resize(offset + length);
    setInteger(offset, value, length);
}

void ZKHostMessageWriter::addSamples(const float* samples, size_t count) {
    ZKAssert(hasRoomFor(count * sizeof(float)));
    size_t offset = _bytes.size();
    _bytes.resize(offset + count * sizeof(float));
    for (const float sample : std::span(samples, count)) {
        const auto value = std::bit_cast<uint32_t>(sample);
        for (int shift = 0; shift < 32; shift += 8)
            _bytes[offset++] = static_cast<uint8_t>(value >> shift);
    }
}

void ZKHostMessageWriter::addBytes(std::span<const uint8_t> bytes) {
    ZKAssert(hasRoomFor(bytes.size()));
    _bytes.insert(_bytes.end(), bytes.begin(), bytes.end());
}

void ZKHostMessageWriter::addText(std::u16string_view text) {
    // The count has 16 bits. Without the cut, 65536 characters would be announced as 0.
    text = text.substr(0, UINT16_MAX);
    addInteger(text.size(), 2);
    for (const char16_t character : text)
        addInteger(character, 2);
}
