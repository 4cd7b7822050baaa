#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <atomic>
#include <memory>

class SXArrangement;
class ZKAudioMixer;
class ZKAudioTimeManager;
class ZKAudioTimeStamp;
struct SXPlayParameters;

/// An arrangement on its way through an SXArrangementPlayer, with its transport. The editing side makes and frees it.
class SXArrangementPlayback {
public:
    explicit SXArrangementPlayback(SXArrangement* arrangement);
    ~SXArrangementPlayback();

    // -- Editing side

    SXArrangement* getArrangement() const { return _arrangement; }
    /// While the audio thread does not know it.
    void open(double sampleRate, int32_t bufferSize);
    void close();
    /// Begins at the first note.
    void restart();
    /// Lets what sounds soon be in memory.
    void followPosition();
    /// Whether the last note has ended, also when the arrangement has begun anew since.
    bool hasPassedEnd() const { return _hasPassedEnd; }

    // -- Audio thread

    void render(float** in, float** out, int32_t frames) noexcept;

private:
    const ZKRef<SXArrangement> _arrangement;
    const ZKRef<ZKAudioMixer> _mixer;
    const ZKRef<ZKAudioTimeManager> _timeManager;
    const ZKRef<ZKAudioTimeStamp> _timeStamp;
    const std::shared_ptr<const SXPlayParameters> _parameters;

    std::atomic<double> _songTime{0};
    std::atomic<bool> _hasPassedEnd{false};
    // The span of the notes. An arrangement that is played once more may still sound.
    std::atomic<double> _startTime{0};
    std::atomic<double> _endTime{0};
    std::atomic<bool> _loops{false};
};
