/*
 * Drives an instrument as a host would, and makes and measures recordings of beats. Events wait in
 * a queue whose frames count from the next buffer to be played; play() cuts a stretch into
 * buffers, and playBuffer() hands over the events that are due and moves the others closer. The
 * queue has no lock, so sending and playing must not overlap on two threads. writeBeats() and
 * findOnsets() belong together: the loudness and decay of the one suit the threshold and rest of
 * the other.
 */
#include "SampleInstrument.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"

#include <algorithm>

// -- The instrument and its host

SampleInstrument::SampleInstrument(int32_t channelCount, int32_t bufferSize) : _bufferSize(bufferSize) {
    // Like the cache durations below, this is set for the whole process and not put back by the
    // destructor.
    SXSourceWavePool::getSharedPool()->setInteractive(false);
    // Whole phrases stay in memory, as in the plug-in.
    ZKSoundFile::setCachePrefetchDuration(128);
    ZKSoundFile::setCacheBufferDuration(128);
    _instrument->setOutputChannelFormat(channelCount);
    _instrument->setTimeEnvironment(_timeEnvironment);
    _instrument->createVoices();
    _instrument->setSampleRate(SampleRecordings::sampleRate);
    _instrument->setBufferSize(bufferSize);
    _instrument->run();
}

SampleInstrument::~SampleInstrument() {
    if (_instrument) // it may have moved
        _instrument->stop();
}

// Events for the same frame keep the order in which they were sent, as a multimap adds equal keys
// at the end of their range.
void SampleInstrument::send(int32_t status, int32_t data1, int32_t data2, int32_t frame) {
    _events.emplace(frame, ZKMidiEvent::createWithBytes(static_cast<uint8_t>(status), static_cast<uint8_t>(data1),
                                                        static_cast<uint8_t>(data2)));
}

// The last buffer may be shorter: with a buffer size of 512, 1200 frames are played as 512, 512
// and 176.
SampleSound SampleInstrument::play(int32_t frameCount) {
    const auto channelCount = static_cast<size_t>(_instrument->getOutputChannelCount());
    SampleSound sound(channelCount, std::vector<float>(static_cast<size_t>(frameCount)));
    for (int32_t frame = 0; frame < frameCount; frame += _bufferSize) {
        std::vector<float*> out;
        for (std::vector<float>& channel : sound)
            out.push_back(channel.data() + frame);
        playBuffer(out.data(), std::min(_bufferSize, frameCount - frame));
    }
    return sound;
}

std::string SampleInstrument::findDifferenceInReopenedSession(int32_t key, int32_t frameCount) {
    constexpr float audible = 0.001f;
    SampleInstrument reopened(_instrument->getOutputChannelCount(), _bufferSize);
    reopened->setParameterState(_instrument->getParameterState());
    if (reopened.getProgram()->isAutosyncTempo())
        reopened->setHostTempo(_instrument->getHostTempo());
    // The sound is taken while the key is held. The extra buffer then delivers the release, so
    // that the key isn't left down in the instrument under test.
    const auto playKey = [=](SampleInstrument& player) {
        player.noteOn(key);
        SampleSound sound = player.play(frameCount);
        player.noteOff(key);
        player.play(player._bufferSize);
        return sound;
    };
    const SampleSound now = playKey(*this);
    const SampleSound then = playKey(reopened);
    // Goes through one channel after the other, so the frame reported is the first in the first
    // channel that differs. The negated comparison also reports a NaN, for which <= is false.
    for (size_t channel = 0; channel < now.size(); ++channel)
        for (size_t frame = 0; frame < now[channel].size(); ++frame)
            if (const float a = now[channel][frame], b = then[channel][frame]; !(std::abs(a - b) <= audible))
                return "key " + std::to_string(key) + ", frame " + std::to_string(frame) + ": " + std::to_string(a) +
                       " now, " + std::to_string(b) + " then";
    return {};
}

void SampleInstrument::playBuffer(float** out, int32_t frames) {
    const ZKPoolScope pool;
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    // An event at exactly the buffer's length is not due yet; it becomes frame 0 of the next one.
    const auto end = _events.lower_bound(frames);
    for (auto event = _events.begin(); event != end; ++event)
        events->addObject(ZKAudioProcessorEvent::createWithMidiEvent(event->second, event->first));
    _events.erase(_events.begin(), end);
    // Keys of a map can't be changed in place, so the rest is built anew. With buffers of 512, an
    // event at frame 1000 moves to 488.
    std::multimap<int32_t, ZKRef<ZKMidiEvent>> later;
    for (const auto& [frame, event] : _events)
        later.emplace(frame - frames, event);
    _events = std::move(later);

    _instrument->setCurrentEventList(events);
    _instrument->applyQueuedEvents();
    _instrument->process(nullptr, out, frames);
    // The list is local to this call, so the instrument must not keep it.
    _instrument->setCurrentEventList(nullptr);
}

// -- Beats

ZKFilePath* SampleBeats::writeBeats(const std::string& name, double tempo, double frequency) const {
    constexpr int32_t beatCount = 8;
    const double distance = 60 / tempo * sampleRate;
    // Exactly eight beats long, so a loop comes round on the beat: at 120 a beat is 22050 frames
    // and the whole 176400.
    std::vector<float> sound(static_cast<size_t>(beatCount * distance));
    for (int32_t beat = 0; beat < beatCount; ++beat) {
        float* samples = &sound[static_cast<size_t>(beat * distance)];
        // A beat rings for 6300 frames. The last one fits as long as beats are at least that far
        // apart, which holds up to a tempo of 420.
        for (int32_t frame = 0; frame < sampleRate / 7; ++frame) {
            const double time = frame / double(sampleRate);
            samples[frame] += static_cast<float>(0.8 * std::exp(-time * 30) * std::min(1.0, time * 2000) *
                                                 std::sin(2 * std::numbers::pi * frequency * time));
        }
    }
    return writeSound(name, sound);
}

ZKRef<SXArrangement> SampleBeats::newPhrase(ZKFilePath* path, double hostTempo) {
    ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(path);
    // The play tempo is a ratio: a phrase whose first bar is at 100 gets 1.2 for a host at 120.
    phrase->setPlayTempo(hostTempo / phrase->getTimeTrack()->getFirstBarPosition()->getTempo());
    return phrase;
}

std::vector<int32_t> SampleBeats::findOnsets(const std::vector<float>& sound) {
    constexpr float level = 0.1f;
    // 2205 frames, or 50 ms. A 300 Hz beat crosses zero about every 74 frames, so its own quiet
    // moments don't split it.
    constexpr int32_t shortestRest = sampleRate / 20;
    std::vector<int32_t> onsets;
    // Lets a sound at frame 0 count as an onset.
    int32_t lastSound = -shortestRest;
    for (int32_t frame = 0; frame < static_cast<int32_t>(sound.size()); ++frame) {
        if (std::abs(sound[static_cast<size_t>(frame)]) < level)
            continue;
        if (frame - lastSound >= shortestRest)
            onsets.push_back(frame);
        // Moves on with every loud frame, so the rest is measured from the end of a sound, not
        // from its onset.
        lastSound = frame;
    }
    return onsets;
}
