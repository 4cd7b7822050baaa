/*
 * Collects the tempo and time signature changes of a MIDI file in one flat list. readFile starts a
 * ZKMidiFileReader that calls back into this object, and each change asks getEnvironment for the
 * entry at the reader's present tick and fills it in. Stamps and environments are added in pairs,
 * and only the last pair is compared with a new place.
 */
#include "Common/Model/Midi/SXMidiFileTimeMapReader.h"

#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(SXMidiFileTimeMapReader);

void SXMidiFileTimeMapReader::initObject() {
    Inherited::initObject();
    _timeMap = ZKNew<ZKList>();
}

void SXMidiFileTimeMapReader::readFile(ZKFilePath* path) {
    const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
    reader->setFile(path, this);
    reader->read();
}

void SXMidiFileTimeMapReader::header(ZKMidiFileReader* reader, uint16_t, uint16_t, uint16_t division) {
    // In a standard MIDI file the upper bit of the division marks time code in place of ticks a
    // quarter note.
    constexpr uint16_t countsFrames = 0x8000;
    if (division & countsFrames)
        ZKRaiseExceptionWithName("ZKMidiFileReaderException");
}

// Changes at one place share their time stamp.
ZKAudioTimeEnvironment* SXMidiFileTimeMapReader::getEnvironment(ZKMidiFileReader* reader) {
    if (reader->getCurrentTrack() != 0 || reader->getDivision() == 0)
        return nullptr;
    const double beat = static_cast<double>(reader->getTicks()) / reader->getDivision();
    const int32_t count = _timeMap->getCount();
    // The stamp of the last pair lies at count - 2. Comparing doubles exactly works here, as equal
    // ticks and division give the same quotient: 1440 ticks at 480 make 3.0 each time.
    if (count > 0 && _timeMap->getObjectAtIndex<ZKAudioTimeStamp>(count - 2)->getBeat() == beat)
        return _timeMap->getLastObject<ZKAudioTimeEnvironment>();
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKNew<ZKAudioTimeStamp>();
    timeStamp->setBeat(beat);
    _timeMap->addObject(timeStamp);
    // Nothing is copied from the pair before, so a tempo change alone leaves the signature as a
    // new environment has it.
    _timeMap->addObject(ZKNew<ZKAudioTimeEnvironment>());
    return _timeMap->getLastObject<ZKAudioTimeEnvironment>();
}

void SXMidiFileTimeMapReader::tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) {
    if (microsecondsPerQuarter == 0)
        return;
    // 500000 microseconds a quarter note make a tempo of 120.
    if (ZKAudioTimeEnvironment* environment = getEnvironment(reader))
        environment->setTempo(60e6 / microsecondsPerQuarter);
}

void SXMidiFileTimeMapReader::timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator, uint8_t,
                                            uint8_t) {
    if (numerator == 0 || denominator == 0)
        return;
    if (ZKAudioTimeEnvironment* environment = getEnvironment(reader))
        environment->setTimeSignature(numerator, denominator);
}
