#pragma once

#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"

#include <string>
#include <vector>

/// The samples of a sample stream: each tells where it belongs.
float sampleOfStream(int32_t channel, int64_t frame);
void writeSampleStream(const std::string& path, int32_t channelCount, int32_t frameCount, int32_t sampleRate = 44100);

/// Plays a sample stream through a client, as an instrument does on the audio thread, and knows what belongs there.
class SampleStreamPlayer {
public:
    static constexpr int32_t ringCapacity = 32768;

    explicit SampleStreamPlayer(ZKSoundFileClient* client, double secondsBefore = 1, double secondsAfter = 4);

    /// Editing side: has in memory what the player needs at that place.
    void prepare(int64_t start) { _client->requestRange(start, ringCapacity, _secondsBefore, _secondsAfter); }
    void keepBeginning(int32_t start) { _client->setPlayRange(start, ringCapacity, _secondsBefore, _secondsAfter); }

    /// Audio thread: goes on from there.
    void jump(int64_t start) { _position = start; }
    int64_t getPosition() const { return _position; }

    enum Heard { Sound, Silence, Nonsense };
    Heard play(int32_t frameCount);
    /// How many of the buffers were silent; -1 when one was nonsense.
    int32_t play(int32_t bufferCount, int32_t frameCount);

    ZKSoundFileClient* getClient() const { return _client; }

private:
    bool holds(const ZKAudioSampleRing& ring, int32_t frameCount, int32_t channel, bool isSilent) const;

    const ZKRef<ZKSoundFileClient> _client;
    const double _secondsBefore;
    const double _secondsAfter;
    const int32_t _sampleCount;
    std::vector<ZKAudioSampleRing> _rings;
    int64_t _position = 0;
};
