/*
 * Reads ranges of samples into float buffers, with silence where a range lies outside the sound.
 * getSamplesOfChannelForRange and fillSampleRing both lead to readSamples, which clips the range,
 * clears what lies around it, and takes the rest from one reader or, for split stereo, from the
 * reader of each side. Access to the readers goes through one lock for all files, and a read that
 * raises is logged and answered with false.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileRingFilling.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <array>
#include <mutex>

// How ZKSoundFile takes samples from the file.

namespace {

using Buffers = std::array<float*, ZKSoundFileReader::greatestChannelCount>;

// One for all files: only one of them is read at a time.
ZKLock& getReaderLock() {
    static ZKLock* const lock = ZKNew<ZKLock>().detach();
    return *lock;
}

bool readFrom(ZKSoundFileReader* reader, float* const* buffers, int64_t start, int32_t count) {
    const std::lock_guard guard(getReaderLock());
    try {
        reader->readPresentSamples(buffers, start, count);
        return true;
    } catch (ZKException* exception) {
        exception->log();
        return false;
    }
}

} // namespace

bool ZKSoundFile::hasOtherForm() const {
    const std::lock_guard guard(getReaderLock());
    try {
        return (_reader && _reader->hasOtherForm()) || (_sides[Right].reader && _sides[Right].reader->hasOtherForm());
    } catch (ZKException*) {
        return false; // it may still be being written
    }
}

// With 1000 samples, start -10 and count 50 give start 0, offset 10 and count 40. Start 980 gives
// offset 0 and count 20. A range wholly before the sound gets an offset equal to its count, and
// one wholly behind it an offset of 0, both with nothing to read.
ZKSoundFile::Part ZKSoundFile::getPartWithinSound(int64_t start, int32_t count) const {
    const int64_t sampleCount = getSampleCount();
    const int64_t first = std::clamp<int64_t>(start, 0, sampleCount);
    const int64_t end = std::clamp<int64_t>(start + count, first, sampleCount);
    return {.start = first,
            .offset = static_cast<int32_t>(std::clamp<int64_t>(first - start, 0, count)),
            .count = static_cast<int32_t>(end - first)};
}

void ZKSoundFile::clearAroundPart(const Part& part, float* samples, int32_t count) {
    // Clears before and behind the part, which together is the whole buffer when the part is
    // empty.
    std::fill_n(samples, part.offset, 0.0f);
    std::fill(samples + part.offset + part.count, samples + count, 0.0f);
}

bool ZKSoundFile::readSamples(float* const* channelBuffers, int64_t start, int32_t count) {
    if (!_reader) {
        ZKLog("ZKSoundFile::getSamplesOfChannelForRange(): File already closed.");
        return false;
    }
    const Part part = getPartWithinSound(start, count);
    // Entries start as null, and null marks a channel that nobody wants.
    Buffers buffers{};
    for (int32_t channel = 0; channel < getChannelCount(); ++channel) {
        if (float* samples = channelBuffers[channel]) {
            clearAroundPart(part, samples, count);
            buffers[static_cast<size_t>(channel)] = samples + part.offset;
        }
    }
    // Silence alone counts as success and needs no reader.
    if (part.count == 0)
        return true;
    if (!_isSplitStereo)
        return readFrom(_reader, buffers.data(), part.start, part.count);
    bool isRead = true;
    // Each reader sees just the buffer of its own side. readFrom stands before isRead in the
    // condition, so the right side is read even if the left one failed.
    for (int32_t side : {Left, Right})
        if (float* const* buffer = &buffers[static_cast<size_t>(side)]; *buffer)
            isRead = readFrom(_sides[side].reader, buffer, part.start, part.count) && isRead;
    return isRead;
}

bool ZKSoundFile::getSamplesOfChannelForRange(float* samples, int32_t channel, int64_t start, int32_t count) {
    const int32_t channelCount = getChannelCount();
    // A closed file passes this check on purpose of the order: readSamples then logs it and
    // returns false.
    if (_reader && channelCount == 0)
        return false;
    Buffers buffers{};
    // A channel out of range becomes the nearest one, so channel 1 of a mono file reads channel 0.
    buffers[static_cast<size_t>(std::clamp(channel, 0, std::max(channelCount - 1, 0)))] = samples;
    return readSamples(buffers.data(), start, count);
}

bool ZKSoundFile::fillSampleRing(ZKAudioSampleRing* ring, int32_t channel, int64_t start, int32_t count) {
    // Called twice when the missing frames run past the end of the ring's storage.
    return ZKSoundFileFillRing(*ring, start, count, [&](float* samples, int64_t first, int32_t length) {
        return getSamplesOfChannelForRange(samples, channel, first, length);
    });
}
