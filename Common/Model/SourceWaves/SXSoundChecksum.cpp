/*
 * Tells whether an analysis file still belongs to a sound. There are two checksums: a quick one
 * from stretches spread over the file, and one of all samples, which is calculated only if the
 * time of writing has changed. The numbers lie in chunks of the analysis file, and readNumbers
 * fetches them for all the reading functions. A checksum of 0 means that none is known.
 */
#include "Common/Model/SourceWaves/SXSoundChecksum.h"

#include "Common/Model/SourceWaves/SXChecksum.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <ctime>
#include <vector>

uint32_t SXCalcSoundChecksum(ZKSoundFile* soundFile) {
    constexpr int32_t stretchCount = 32;
    constexpr int32_t stretchLength = 1024;
    const int32_t sampleCount = soundFile->getSampleCount();
    // In a file shorter than a stretch all stretches start at 0.
    const int64_t lastStart = std::max(sampleCount - stretchLength, 0);
    std::vector<float> samples(stretchLength);
    SXChecksum checksum;
    // The length goes in as well, as a change of it may leave the samples in the stretches equal.
    checksum.add(static_cast<uint32_t>(sampleCount));
    for (int32_t channel = 0; channel < soundFile->getChannelCount(); ++channel)
        for (int32_t index = 0; index < stretchCount; ++index) {
            // Spreads the starts evenly from 0 to the last possible one. With 32768 samples the
            // last start is 31744 and the stretches just adjoin, 1024 apart; longer files have
            // gaps that go unchecked. The product is calculated in 64 bits, as it can exceed 32.
            const int64_t start = lastStart * index / (stretchCount - 1);
            if (!soundFile->getSamplesOfChannelForRange(samples.data(), channel, start, stretchLength))
                return 0;
            for (const float sample : samples)
                checksum.add(std::bit_cast<uint32_t>(sample));
        }
    return checksum.getValue();
}

// -- All samples

namespace {

// Analysis files store this value, so another order of channels or samples would make unchanged
// sounds look changed.
uint32_t calcChecksumOfAllSamples(ZKSoundFile* soundFile) {
    constexpr int32_t blockLength = 32768;
    std::vector<float> samples(blockLength);
    SXChecksum checksum;
    for (int32_t channel = 0; channel < soundFile->getChannelCount(); ++channel)
        for (int64_t start = 0; start < soundFile->getSampleCount(); start += blockLength) {
            if (!soundFile->getSamplesOfChannelForRange(samples.data(), channel, start, blockLength))
                return 0;
            for (const float sample : samples)
                checksum.add(std::bit_cast<uint32_t>(sample));
        }
    return checksum.getValue();
}

// From nanoseconds to whole seconds, in the 32 bits that a number in the analysis file has.
uint32_t getSeconds(int64_t time) { return static_cast<uint32_t>(time / 1'000'000'000); }

} // namespace

// The later time of the two channels' files, or 0 if there is none to ask.
int64_t SXGetTimeOfWriting(ZKSoundFile* soundFile) {
    int64_t last = 0;
    for (const int32_t channel : {0, 1})
        if (ZKFilePath* path = soundFile->getFilePathOfChannel(channel); path && path->isFile())
            if (const auto version = ZKGetFileVersion(path))
                last = std::max(last, version->modified);
    return last;
}

SXSoundContent SXSoundContent::read(ZKSoundFile* soundFile) {
    // If that happens, the older time is kept with the checksum, and the next isThatOf compares
    // the samples again.
    const int64_t written = SXGetTimeOfWriting(soundFile); // somebody may write it again meanwhile
    return {.checksum = calcChecksumOfAllSamples(soundFile), .written = written};
}

bool SXSoundContent::isThatOf(ZKSoundFile* soundFile) {
    // Without a known checksum nothing speaks against the sound, and an equal time spares reading
    // all samples.
    if (checksum == 0 || SXGetTimeOfWriting(soundFile) == written)
        return true;
    const SXSoundContent present = read(soundFile);
    // Only the time has changed, not the sound. Taking over the new time makes the next call
    // quick.
    if (present.checksum == checksum)
        written = present.written;
    // A sound that can't be read now isn't taken for another one.
    return present.checksum == 0 || present.checksum == checksum;
}

// -- In analysis files

namespace {

// Empty if the chunk is absent, can't be read, or isn't a whole count of 32-bit numbers: 12 bytes
// give three, 10 give none.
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
    // Any other count than one isn't a valid entry and is treated as unknown.
    return checksums.size() == 1 ? checksums.front() : 0;
}

SXSoundIdentity SXReadSoundIdentity(ZKFilePath* sxdFilePath) {
    const std::vector<uint32_t> content = readNumbers(sxdFilePath, "WSUM"_zk);
    return {.checksum = SXReadSoundChecksum(sxdFilePath), .contentChecksum = content.empty() ? 0 : content.front()};
}

bool SXIsAnalysisOfOtherSound(ZKFilePath* sxdFilePath, ZKFilePath* soundFilePath) {
    const uint32_t checksum = SXReadSoundChecksum(sxdFilePath);
    // Without a stored checksum the sound file isn't even opened, and the answer is false.
    const ZKRef<ZKSoundFile> soundFile = checksum != 0 ? ZKSoundFile::soundFileWithPath(soundFilePath) : nullptr;
    // The quick checksum comes first; the content is compared only where it agrees.
    return soundFile && (SXCalcSoundChecksum(soundFile) != checksum ||
                         !SXSoundContent::readFromAnalysis(sxdFilePath, soundFile).isThatOf(soundFile));
}

// With the present time, which tells later whether the file was copied.
std::vector<uint32_t> SXSoundContent::getNumbersForAnalysis() const {
    // readFromAnalysis relies on this order: checksum, time of the sound, time of the analysis.
    return {checksum, getSeconds(written), static_cast<uint32_t>(std::time(nullptr))};
}

// A copied folder has other times: then the sound counts as unchanged if it isn't newer than its analysis.
SXSoundContent SXSoundContent::readFromAnalysis(ZKFilePath* sxdFilePath, ZKSoundFile* soundFile) {
    constexpr int64_t tolerance = 2; // as disks and archives round them
    constexpr int64_t longestWriting = 10;
    const std::vector<uint32_t> numbers = readNumbers(sxdFilePath, "WSUM"_zk);
    const std::optional<platform::FileVersion> analysis = ZKGetFileVersion(sxdFilePath);
    if (numbers.size() != 3 || !analysis)
        return {};
    const int64_t present = SXGetTimeOfWriting(soundFile);
    // The analysis notes when it was written. If that is 1000 and the file's time 1005, it is in
    // its place; at 5000 it was copied.
    const bool isCopied = std::abs(getSeconds(analysis->modified) - int64_t{numbers[2]}) > longestWriting;
    // In its place, the sound's time must match the noted one: for 500, 502 will do and 503 won't.
    const bool isUnchanged =
        isCopied ? present <= analysis->modified : std::abs(getSeconds(present) - int64_t{numbers[1]}) <= tolerance;
    // With 0 the time of an existing file doesn't match, so isThatOf has to compare the samples.
    return {.checksum = numbers[0], .written = isUnchanged ? present : 0};
}

std::vector<uint32_t> SXReadFormerSoundChecksums(ZKFilePath* sxdFilePath) {
    const bool isKept = ZKNew<ZKUnarchiver>()->hasChunk(sxdFilePath, "FSUM"_zk);
    // A missing chunk gives one unknown checksum; a chunk that can't be read gives an empty list.
    return isKept ? readNumbers(sxdFilePath, "FSUM"_zk) : std::vector<uint32_t>{0};
}

std::vector<SXSoundIdentity> SXReadFormerSoundsOfNotes(ZKFilePath* sxdFilePath) {
    const bool areOthers = ZKNew<ZKUnarchiver>()->hasChunk(sxdFilePath, "NSUM"_zk);
    // Without numbers of their own, the notes share the former sounds of the file.
    const std::vector<uint32_t> checksums =
        areOthers ? readNumbers(sxdFilePath, "NSUM"_zk) : SXReadFormerSoundChecksums(sxdFilePath);
    std::vector<uint32_t> contentChecksums = readNumbers(sxdFilePath, "NWSM"_zk);
    // The lists are paired by index, so the second is cut or filled with zeros: three checksums
    // and one content checksum give two sounds with unknown content.
    contentChecksums.resize(checksums.size());
    std::vector<SXSoundIdentity> sounds;
    for (size_t index = 0; index < checksums.size(); ++index)
        sounds.push_back({checksums[index], contentChecksums[index]});
    return sounds;
}

// Here a missing chunk gives an empty list, not a single zero as in SXReadFormerSoundChecksums.
std::vector<uint32_t> SXReadFormerSampleCounts(ZKFilePath* sxdFilePath) { return readNumbers(sxdFilePath, "FLEN"_zk); }
