#pragma once

#include "Orvo/Engine/OVPhraseFiles.h"
#include "Orvo/Engine/OrvoEngine.h"
#include "tests/Orvo/Engine/SampleRecording.h"

#include <map>
#include <string>
#include <vector>

class SXArrangement;

/// A sound of one channel or more.
using SampleSound = std::vector<std::vector<float>>;

/// An instrument that a host plays, buffer by buffer.
class SampleInstrument {
public:
    explicit SampleInstrument(int32_t channelCount = 2, int32_t bufferSize = 512);
    ~SampleInstrument();
    SampleInstrument(SampleInstrument&&) = default;

    OVInstrument* operator->() const { return _instrument; }
    OVInstrument* get() const { return _instrument; }
    OVProgram* getProgram() const { return _instrument->getProgram(); }
    OVKeyMapping* getKeyMapping(int32_t key) const { return getProgram()->getKeyMapping(key); }

    // -- The host. Frames are counted from now on.

    void setTempo(double tempo) { _timeEnvironment->setTempo(tempo); }
    void noteOn(int32_t key, int32_t velocity = 127, int32_t frame = 0) { send(0x90, key, velocity, frame); }
    void noteOff(int32_t key, int32_t frame = 0) { send(0x80, key, 0, frame); }
    void send(int32_t status, int32_t data1, int32_t data2, int32_t frame);
    SampleSound play(int32_t frameCount);
    /// Of the first output.
    std::vector<float> playLeft(int32_t frameCount) { return play(frameCount).front(); }
    /// Where the key, which nobody plays just now, will sound different once the session is opened again; empty when it
    /// doesn't.
    std::string findDifferenceInReopenedSession(int32_t key, int32_t frameCount = 2 * SampleRecordings::sampleRate);

private:
    void playBuffer(float** out, int32_t frames);

    const int32_t _bufferSize;
    ZKRef<OVInstrument> _instrument = ZKNew<OVInstrument>();
    ZKRef<ZKAudioTimeEnvironment> _timeEnvironment = ZKNew<ZKAudioTimeEnvironment>();
    std::multimap<int32_t, ZKRef<ZKMidiEvent>> _events;
};

/// Recordings of beats, and the phrases that they become.
class SampleBeats : public SampleRecordings {
public:
    /// Eight short beats at that tempo, each as high as that.
    ZKFilePath* writeBeats(const std::string& name, double tempo, double frequency = 300) const;
    /// Plays at the tempo of the host, as a user gets it.
    static ZKRef<SXArrangement> newPhrase(ZKFilePath* path, double hostTempo = 120);

    /// Where beats begin, in frames.
    static std::vector<int32_t> findOnsets(const std::vector<float>& sound);
};
