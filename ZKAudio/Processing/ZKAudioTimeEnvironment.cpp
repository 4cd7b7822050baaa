/*
 * Stores what the host tells and raises a bit in `_flags` for each group of values. Invalidating
 * clears bits but leaves the old numbers in place, so ask for validity before reading; only the
 * getter of the tempo asserts it.
 */
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKAudioTimeEnvironment);

void ZKAudioTimeEnvironment::setTempo(double tempo) {
    _tempo = tempo;
    _flags |= TempoIsValid;
}

double ZKAudioTimeEnvironment::getTempo() const {
    ZKAssertNamed(isTempoValid(), "_flags.tempoIsValid");
    return _tempo;
}

void ZKAudioTimeEnvironment::setCycle(double start, double end, bool isOn) {
    _cycleStart = start;
    _cycleEnd = end;
    // Both bits go up first, so that a cycle switched off is still valid and loses an earlier on
    // bit.
    _flags |= CycleIsValid | CycleIsOn;
    if (!isOn)
        _flags &= ~CycleIsOn;
}

void ZKAudioTimeEnvironment::setTimeSignature(int32_t numerator, int32_t denominator) {
    _numerator = numerator;
    _denominator = denominator;
    _flags |= TimeSignatureIsValid;
}

void ZKAudioTimeEnvironment::getTimeSignature(int32_t* numerator, int32_t* denominator) const {
    *numerator = _numerator;
    *denominator = _denominator;
}

void ZKAudioTimeEnvironment::setPlaying(bool isPlaying) {
    _isPlaying = isPlaying;
    _flags |= PlayStateIsValid;
}
