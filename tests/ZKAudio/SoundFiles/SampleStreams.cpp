/*
 * Writes a sound file whose samples can be calculated from channel and frame, and plays it back
 * through a client while checking each one. Because sampleOfStream serves both sides, no copy of
 * the sound is needed, and a block from the wrong place is noticed. The player keeps one ring a
 * channel and a position that all channels share.
 */
#include "SampleStreams.h"

#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

// Values are whole multiples of 1/32768 between -32760 and 32760, so 16-bit storage keeps them
// exactly and `holds` may compare with !=.
float sampleOfStream(int32_t channel, int64_t frame) {
    // A prime, so that no two neighbouring blocks are alike.
    return static_cast<float>((2 * frame + channel) % 65521 - 32760) / 32768;
}

void writeSampleStream(const std::string& path, int32_t channelCount, int32_t frameCount, int32_t sampleRate) {
    ZKPoolScope pool;
    ZKSoundFile* file =
        ZKSoundFile::soundFileForWriting(pathOf(path), ZKSoundFileWAVE, channelCount, sampleRate, ZKAudioInt16);
    ASSERT_TRUE(file);
    const ZKAudioChannels buffers = ZKAudioMakeChannels(frameCount, channelCount);
    for (int32_t channel = 0; channel < channelCount; ++channel)
        for (int32_t frame = 0; frame < frameCount; ++frame)
            buffers[channel][frame] = sampleOfStream(channel, frame);
    file->appendSamples(buffers.get(), frameCount);
    file->close();
}

SampleStreamPlayer::SampleStreamPlayer(ZKSoundFileClient* client, double secondsBefore, double secondsAfter)
    : _client(client), _secondsBefore(secondsBefore), _secondsAfter(secondsAfter),
      _sampleCount(client->getSoundFile()->getSampleCount()),
      _rings(static_cast<size_t>(client->getSoundFile()->getChannelCount()), ZKAudioSampleRing(ringCapacity)) {}

// A channel that was not filled must hold zeros, and makes the whole buffer count as silence. The
// position moves on after silence too, but stays where it is after nonsense. A buffer must not be
// longer than the ring, or its frames would overwrite each other.
SampleStreamPlayer::Heard SampleStreamPlayer::play(int32_t frameCount) {
    Heard heard = Sound;
    for (int32_t channel = 0; channel < std::ssize(_rings); ++channel) {
        ZKAudioSampleRing& ring = _rings[static_cast<size_t>(channel)];
        const bool isFilled =
            _client->fillSampleRing(&ring, channel, _position, frameCount, _secondsBefore, _secondsAfter);
        if (!holds(ring, frameCount, channel, !isFilled))
            return Nonsense;
        if (!isFilled)
            heard = Silence;
    }
    _position += frameCount;
    return heard;
}

int32_t SampleStreamPlayer::play(int32_t bufferCount, int32_t frameCount) {
    int32_t silentCount = 0;
    for (int32_t i = 0; i < bufferCount; ++i) {
        const Heard heard = play(frameCount);
        if (heard == Nonsense)
            return -1;
        silentCount += heard == Silence;
    }
    return silentCount;
}

bool SampleStreamPlayer::holds(const ZKAudioSampleRing& ring, int32_t frameCount, int32_t channel,
                               bool isSilent) const {
    for (int64_t frame = _position; frame < _position + frameCount; ++frame) {
        // Beyond the end zeros are due: with 1000 samples, a buffer of 200 from 900 has 100 of
        // each.
        const float expected = isSilent || frame >= _sampleCount ? 0 : sampleOfStream(channel, frame);
        if (ring.storage[static_cast<size_t>(frame & ring.mask)] != expected)
            return false;
    }
    return true;
}
