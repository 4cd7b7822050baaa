/*
 * Makes notes that are open at first and get their lengths later, and copies spans of time from
 * one note to another.
 */
#include "Common/Model/SourceWaves/SXRawNote.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(SXRawNote);

SXRawNote* SXRawNote::create(double startBeat, double startTime, int32_t key, int32_t channel) {
    ZKRef<SXRawNote> note = ZKNew<SXRawNote>();
    note->_startBeat = startBeat;
    note->_startTime = startTime;
    note->_key = key;
    note->_channel = channel;
    return note.autorelease();
}

// With a start at beat 4, an end at beat 6 gives a length of 2.
void SXRawNote::setEnd(double beat, double time) { setLengths(beat - _startBeat, time - _startTime); }

void SXRawNote::setLengths(double beatLength, double timeLength) {
    _beatLength = beatLength;
    _timeLength = timeLength;
}

// Takes the other note's main span, not its second one.
void SXRawNote::setSecondSpanFrom(const SXRawNote* note) {
    _secondStartTime = note->_startTime;
    _secondTimeLength = note->_timeLength;
}

void SXRawNote::setSourceSpanFrom(const SXRawNote* note) {
    _sourceStartTime = note->_startTime;
    _sourceTimeLength = note->_timeLength;
}
