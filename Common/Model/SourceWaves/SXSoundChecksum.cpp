#include "Common/Model/SourceWaves/SXSoundChecksum.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

namespace {

/// FNV-1a, by whole samples.
class Checksum {
public:
    void add(uint32_t value) { _value = (_value ^ value) * 16777619U; }
    uint32_t getValue() const { return _value ? _value : 1; }

private:
    uint32_t _value = 2166136261U;
};

} // namespace

uint32_t SXCalcSoundChecksum(ZKSoundFile* soundFile) {
    constexpr int32_t stretchCount = 32;
    constexpr int32_t stretchLength = 1024;
    const int32_t sampleCount = soundFile->getSampleCount();
    const int64_t lastStart = std::max(sampleCount - stretchLength, 0);
    std::vector<float> samples(stretchLength);
    Checksum checksum;
    checksum.add(static_cast<uint32_t>(sampleCount));
    for (int32_t channel = 0; channel < soundFile->getChannelCount(); ++channel)
        for (int32_t index = 0; index < stretchCount; ++index) {
            const int64_t start = lastStart * index / (stretchCount - 1);
            if (!soundFile->getSamplesOfChannelForRange(samples.data(), channel, start, stretchLength))
                return 0;
            for (const float sample : samples)
                checksum.add(std::bit_cast<uint32_t>(sample));
        }
    return checksum.getValue();
}

namespace {

std::vector<uint32_t> readNumbers(ZKFilePath* sxdFilePath, ZKString* key) {
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    ZKData* data = nullptr;
    try {
        if (unarchiver->hasChunk(sxdFilePath, key))
            data = unarchiver->getDataForChunk(key, sxdFilePath);
    } catch (ZKException* exception) {
        exception->log();
    }
    if (!data || data->getLength() == 0 || data->getLength() % sizeof(uint32_t) != 0)
        return {};
    std::vector<uint32_t> numbers(data->getLength() / sizeof(uint32_t));
    std::memcpy(numbers.data(), ZKLockedBytes(data).data(), numbers.size() * sizeof(uint32_t));
    for (uint32_t& number : numbers)
        ZKSwapBytes32(&number);
    return numbers;
}

} // namespace

uint32_t SXReadSoundChecksum(ZKFilePath* sxdFilePath) {
    const std::vector<uint32_t> checksums = readNumbers(sxdFilePath, "CSUM"_zk);
    return checksums.size() == 1 ? checksums.front() : 0;
}

std::vector<uint32_t> SXReadFormerSoundChecksums(ZKFilePath* sxdFilePath) {
    const bool isKept = ZKNew<ZKUnarchiver>()->hasChunk(sxdFilePath, "FSUM"_zk);
    return isKept ? readNumbers(sxdFilePath, "FSUM"_zk) : std::vector<uint32_t>{0};
}

std::vector<uint32_t> SXReadFormerSampleCounts(ZKFilePath* sxdFilePath) { return readNumbers(sxdFilePath, "FLEN"_zk); }
