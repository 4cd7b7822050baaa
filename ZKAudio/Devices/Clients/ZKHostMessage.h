#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

/// What a host has sent: little-endian fields at places that both sides know. A field that lies beyond the end is 0,
/// and so is what is no number: the host may be damaged, or somebody else.
class ZKHostMessageReader {
public:
    ZKHostMessageReader() = default;
    explicit ZKHostMessageReader(std::span<const uint8_t> bytes) : _bytes(bytes) {}

    size_t getLength() const { return _bytes.size(); }
    bool has(size_t offset, size_t length) const { return offset <= getLength() && length <= getLength() - offset; }
    uint8_t getUInt8(size_t offset) const { return static_cast<uint8_t>(getInteger(offset, 1)); }
    uint32_t getUInt32(size_t offset) const;
    int32_t getInt32(size_t offset) const { return static_cast<int32_t>(getUInt32(offset)); }
    double getDouble(size_t offset) const;
    void getSamples(size_t offset, std::span<float> samples) const;

private:
    uint64_t getInteger(size_t offset, size_t length) const;

    std::span<const uint8_t> _bytes;
};

/// A message for a host. The memory is there from the beginning, so that sound can be written without asking for more.
class ZKHostMessageWriter {
public:
    /// Longer than `capacity` no message can be.
    explicit ZKHostMessageWriter(size_t capacity) : _capacity(capacity) { _bytes.reserve(capacity); }

    /// A new message of so many zeros.
    void begin(size_t length);
    bool hasRoomFor(size_t length) const { return length <= _capacity - _bytes.size(); }
    const std::vector<uint8_t>& getBytes() const { return _bytes; }
    size_t getLength() const { return _bytes.size(); }

    // Fields of what is there already.
    void setUInt8(size_t offset, uint8_t value) { setInteger(offset, value, 1); }
    void setUInt32(size_t offset, uint32_t value) { setInteger(offset, value, 4); }
    void setDouble(size_t offset, double value);

    // More at the end.
    void addUInt32(uint32_t value) { addInteger(value, 4); }
    void addSamples(const float* samples, size_t count);
    void addBytes(std::span<const uint8_t> bytes);
    /// Its length in 16 bits, and its characters. Cut where the length ends.
    void addText(std::u16string_view text);

private:
    void setInteger(size_t offset, uint64_t value, size_t length);
    void addInteger(uint64_t value, size_t length);

    size_t _capacity;
    std::vector<uint8_t> _bytes;
};
