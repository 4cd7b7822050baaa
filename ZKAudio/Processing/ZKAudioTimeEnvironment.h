#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// The music around a buffer, as the host tells it: tempo, cycle, time signature, and whether it plays.
class ZKAudioTimeEnvironment : public ZKObject {
    ZK_OBJECT(ZKAudioTimeEnvironment, ZKObject)
public:
    /// Whether the cycle is on stays known: it is a value, not a validity.
    void invalidate() { _flags &= CycleIsOn; }

    /// In quarter notes a minute.
    void setTempo(double tempo);
    bool isTempoValid() const { return _flags & TempoIsValid; }
    double getTempo() const;

    /// In quarter notes.
    void setCycle(double start, double end, bool isOn);
    bool isCycleValid() const { return _flags & CycleIsValid; }
    bool isCycleOn() const { return _flags & CycleIsOn; }
    double getCycleStart() const { return _cycleStart; }
    double getCycleEnd() const { return _cycleEnd; }

    void setTimeSignature(int32_t numerator, int32_t denominator);
    bool isTimeSignatureValid() const { return _flags & TimeSignatureIsValid; }
    void getTimeSignature(int32_t* numerator, int32_t* denominator) const;

    void setPlaying(bool isPlaying);
    bool isPlayStateValid() const { return _flags & PlayStateIsValid; }
    bool isPlaying() const { return _isPlaying; }

private:
    enum Flag : uint32_t {
        TempoIsValid = 1,
        CycleIsValid = 2,
        CycleIsOn = 4,
        TimeSignatureIsValid = 8,
        PlayStateIsValid = 16,
    };

    double _tempo = 0;
    double _cycleStart = 0;
    double _cycleEnd = 0;
    int32_t _numerator = 0;
    int32_t _denominator = 0;
    bool _isPlaying = false;
    uint32_t _flags = 0;
};
