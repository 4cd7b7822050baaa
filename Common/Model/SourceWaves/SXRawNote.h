#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A note of a sound as views draw it: where it lies in the score and in the sound, and its key.
class SXRawNote : public ZKObject {
    ZK_OBJECT(SXRawNote, ZKObject)
public:
    static SXRawNote* create(double startBeat, double startTime, int32_t key, int32_t channel);

    // Lengths are negative while the end is not known.

    /// In quarter notes.
    double getStartBeat() const { return _startBeat; }
    double getBeatLength() const { return _beatLength; }
    /// The same in seconds.
    double getStartTime() const { return _startTime; }
    double getTimeLength() const { return _timeLength; }
    /// From the strongest onset of the note to that of the next one.
    double getSecondStartTime() const { return _secondStartTime; }
    double getSecondTimeLength() const { return _secondTimeLength; }
    /// The span in the recording.
    double getSourceStartTime() const { return _sourceStartTime; }
    double getSourceTimeLength() const { return _sourceTimeLength; }
    int32_t getKey() const { return _key; }
    int32_t getChannel() const { return _channel; }

    bool isOpen() const { return _beatLength < 0; }
    void setEnd(double beat, double time);
    void setLengths(double beatLength, double timeLength);
    void setSecondSpanFrom(const SXRawNote* note);
    void setSourceSpanFrom(const SXRawNote* note);

private:
    double _startBeat = 0;
    double _beatLength = -1;
    double _startTime = 0;
    double _timeLength = -1;
    double _secondStartTime = 0;
    double _secondTimeLength = -1;
    double _sourceStartTime = 0;
    double _sourceTimeLength = -1;
    int32_t _key = 0;
    int32_t _channel = 0;
};
