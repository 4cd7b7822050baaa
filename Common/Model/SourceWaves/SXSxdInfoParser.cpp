/*
 * Reads MIDI data into a dictionary of notes, tempo changes, signatures and a key for the views.
 * The reader calls back for each event: track 0 gives tempo and signatures, and the tracks after
 * it give notes. Those of the first note track are the result, while the second and third only
 * lend their lengths. Note times are worked out from the tempo changes collected so far, so track
 * 0 has to be read before the others. After reading, open notes are closed, and then the three
 * tracks are combined.
 */
#include "Common/Model/SourceWaves/SXSxdInfoParser.h"

#include "Common/Model/Curves/ZTPosValue2.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

// The lists are filled by the callbacks and not emptied by parse, so one parser serves one parse.
SXSxdInfoParser::SXSxdInfoParser() : _tempoChanges(ZKNew<ZKList>()), _timeSignatures(ZKNew<ZKList>()) {
    for (NoteTrack& track : _noteTracks)
        track.notes = ZKNew<ZKList>();
}

ZKDictionary* SXSxdInfoParser::parse(ZKData* midiData, double timeOffset) {
    const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
    reader->setData(midiData, this);
    reader->read();

    // The beat length reached at the end of the last note track read. Without a walk it is 0.5 s,
    // which matches the 120 beats a minute entered below.
    const double secondsPerBeat = _tempoWalk ? _tempoWalk->getSecondsPerBeat() : 0.5;
    // Must come before combineTimings, which passes on the lengths of the notes.
    for (const NoteTrack& track : _noteTracks)
        closeOpenNotes(track.notes, secondsPerBeat);
    combineTimings();
    ZKList* notes = _noteTracks[0].notes;
    // Without notes in the first note track there is no result, whatever the other tracks hold.
    const auto* lastNote = notes->getLastObject<SXRawNote>();
    if (!lastNote)
        return nullptr;

    // The views draw a tempo and a signature in any case.
    if (_timeSignatures->getCount() == 0)
        _timeSignatures->addObject(ZTPosValue2::create(0, 4.1, 4.1));
    if (_tempoChanges->getCount() == 0)
        _tempoChanges->addObject(ZTPosValue::create(0, 120));
    const double end = lastNote->getStartBeat() + lastNote->getBeatLength();
    return ZKDictionary::createWithObjectsAndKeys(
        ZKNumber::createWithBool(true), "hasNotes"_zk, ZKNumber::createWithDouble(timeOffset), "timeOffset"_zk,
        ZKNumber::createWithDouble(end), "totalBeatDuration"_zk, ZKNumber::createWithInt(_keySignature),
        "keySignature"_zk, notes, "notes"_zk, _tempoChanges, "tempoChanges"_zk, _timeSignatures, "timeSignatures"_zk,
        nullptr);
}

/// A note that was never ended lasts until the next one.
void SXSxdInfoParser::closeOpenNotes(ZKList* notes, double secondsPerBeat) {
    const SXRawNote* next = nullptr;
    // Walks backwards, so that next is the note that follows in the list. An open note at beat 2
    // before one at beat 3 ends at 3; an open last note gets one beat.
    for (int32_t index = notes->getCount(); index-- > 0;) {
        auto* note = notes->getObjectAtIndex<SXRawNote>(index);
        if (note->isOpen()) {
            if (next)
                note->setEnd(next->getStartBeat(), next->getStartTime());
            else
                note->setLengths(1, secondsPerBeat);
        }
        next = note;
    }
}

void SXSxdInfoParser::combineTimings() {
    ZKList* notes = _noteTracks[0].notes;
    ZKList* seconds = _noteTracks[1].notes;
    ZKList* sources = _noteTracks[2].notes;
    // The tracks are matched by index alone, so their counts must agree. If either differs, both
    // are replaced by the first track, and each note takes the spans from itself.
    if (seconds->getCount() != notes->getCount() || sources->getCount() != notes->getCount())
        seconds = sources = notes;
    for (int32_t index = 0; index < notes->getCount(); ++index) {
        auto* note = notes->getObjectAtIndex<SXRawNote>(index);
        note->setSecondSpanFrom(seconds->getObjectAtIndex<SXRawNote>(index));
        note->setSourceSpanFrom(sources->getObjectAtIndex<SXRawNote>(index));
    }
}

// -- Events

double SXSxdInfoParser::getBeat(ZKMidiFileReader* reader) {
    // With 480 ticks to a quarter note, tick 720 is beat 1.5. A division of 0 is refused in
    // header.
    return static_cast<double>(reader->getTicks()) / reader->getDivision();
}

void SXSxdInfoParser::header(ZKMidiFileReader* reader, uint16_t format, uint16_t trackCount, uint16_t division) {
    if (division == 0)
        ZKRaiseException("ZKMidiFileReaderException", "A quarter note has no ticks.");
}

void SXSxdInfoParser::tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) {
    // A value of 0 would make the tempo infinite. 500000 microseconds give 60e6 / 500000 = 120.
    if (reader->getCurrentTrack() == 0 && microsecondsPerQuarter != 0)
        _tempoChanges->addObject(ZTPosValue::create(getBeat(reader), 60e6 / microsecondsPerQuarter));
}

void SXSxdInfoParser::timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator,
                                    uint8_t clocksPerClick, uint8_t thirtySecondsPerQuarter) {
    constexpr double aboveInteger = 0.1; // whoever truncates the values gets the integers
    if (reader->getCurrentTrack() == 0)
        _timeSignatures->addObject(
            ZTPosValue2::create(getBeat(reader), numerator + aboveInteger, denominator + aboveInteger));
}

void SXSxdInfoParser::keySignature(ZKMidiFileReader* reader, uint8_t sharpsOrFlats, uint8_t minor) {
    // Flats arrive as a negative number in one byte: 0xFD is read as -3, three flats. A later
    // event replaces an earlier one.
    if (reader->getCurrentTrack() == 0)
        _keySignature = static_cast<int8_t>(sharpsOrFlats);
}

void SXSxdInfoParser::midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) {
    const int32_t trackIndex = reader->getCurrentTrack();
    if (trackIndex < 1 || trackIndex > noteTrackCount)
        return;
    // A new track starts again at its first beat, so it needs a walk that starts at the first
    // tempo change.
    if (!_tempoWalk || trackIndex != _walkedTrack)
        _tempoWalk.emplace(_tempoChanges);
    _walkedTrack = trackIndex;
    const double beat = getBeat(reader);
    // Done for messages other than notes too, so the walk also moves on past the last note.
    const double time = _tempoWalk->getTimeAtBeat(beat);

    const int32_t kind = status & 0xF0;
    if (kind != ZKMidiEvent::NoteOn && kind != ZKMidiEvent::NoteOff)
        return;
    NoteTrack& track = _noteTracks[static_cast<size_t>(trackIndex - 1)];
    // One slot for each channel and key. It is a reference, so the assignment below stores the new
    // note in the track.
    SXRawNote*& lastNote = track.lastNotes[status & 0x0F][data1];
    // Serves both cases: a note off ends the sounding note, and a second note on of the same key
    // ends the first before a new one begins.
    if (lastNote && lastNote->isOpen())
        lastNote->setEnd(beat, time);
    // In MIDI a note on with velocity 0 is a note off.
    if (kind == ZKMidiEvent::NoteOff || data2 == 0)
        return;
    // The note stays open until another event of its key ends it, or closeOpenNotes does.
    lastNote = SXRawNote::create(beat, time, data1, status & 0x0F);
    track.notes->addObject(lastNote);
}
