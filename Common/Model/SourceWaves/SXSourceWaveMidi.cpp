/*
 * Turns the detected notes into a tempo map and three parallel lists of note events.
 * createMidiTracks picks the bar at or before the first note as the common origin and passes it to
 * addMidiNoteEvents. There a tonal note or note group gets one span by score position, one by time
 * anchor and one by its extent in the sound. addNote then forces these spans into order and range
 * before it writes the events. The tempo map and the three tracks must count from the same origin,
 * whose time goes to the caller through timeOffset.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>

// The detected notes as the tracks of a MIDI file.

namespace {

/// Where a note lies in one track, in quanta. What damaged notes say does not fit into 32 bits.
struct Span {
    int64_t start = 0;
    int64_t end = 0;
};

/// The track's notes follow each other, whatever their positions say.
void addNote(ZKList* track, Span span, uint8_t key) {
    constexpr uint8_t velocity = 64;
    constexpr int64_t latest = 0x0FFFFFFF; // what a file can tell
    const auto* lastEvent = track->getLastObject<SXMidiEvent>();
    // The last event is the end of the former note. With that at 480, a span from 470 to 475
    // becomes 480 to 481. The inner std::max keeps the upper bound of the clamp from falling below
    // the lower one.
    const int64_t earliest = lastEvent ? lastEvent->getTime() : 0;
    const int64_t start = std::clamp(span.start, earliest, std::max(earliest, latest));
    const int64_t end = std::clamp(span.end, start + 1, std::max(start + 1, latest));
    track->addObject(SXMidiEvent::createMessage(static_cast<int32_t>(start), 0x90, key, velocity));
    track->addObject(SXMidiEvent::createMessage(static_cast<int32_t>(end), 0x80, key, velocity));
}

/// A note that nothing follows ends on a sixteenth.
int64_t getScoreEnd(SXTimeTrack* timeTrack, int64_t start, SXMelodyNote* lastNote) {
    const int64_t length = timeTrack->getQuantaForTime(lastNote->getEndInSourceWave()) - start;
    // The division drops the remainder: 2.6 sixteenths give 2, and less than one gives 1, so that
    // a short last note keeps a length.
    const int64_t sixteenths = length / SXQuantaPerSixteenth;
    return start + (sixteenths != 0 ? sixteenths : 1) * SXQuantaPerSixteenth;
}

} // namespace

ZKList* SXSourceWave::createMidiTracks(double* timeOffset) {
    *timeOffset = 0;
    // Null also comes back further down, when all notes were left out. The offset is then still 0.
    if (!_isDetected || _notes->getCount() == 0)
        return nullptr;
    int32_t offsetQuanta = _notes.getFirst()->getOrigScorePositionQuanta();
    const double offset = _timeTrack->getTimeOfBarAtOrBeforeQuanta(&offsetQuanta);

    const ZKRef<ZKList> scoreTrack = ZKNew<ZKList>();
    const ZKRef<ZKList> anchorTrack = ZKNew<ZKList>();
    const ZKRef<ZKList> soundTrack = ZKNew<ZKList>();
    addMidiNoteEvents(offsetQuanta, scoreTrack, anchorTrack, soundTrack);
    // A note goes into all three tracks or into none, so one of them tells for all.
    if (scoreTrack->getCount() == 0)
        return nullptr;
    ZKList* tempoMap =
        _timeTrack->createMidiTempoMapEvents(0, static_cast<float>(_duration), offsetQuanta, _toneScale, true);
    *timeOffset = offset;
    return ZKList::createWithObjects(tempoMap, scoreTrack, anchorTrack, soundTrack);
}

void SXSourceWave::addMidiNoteEvents(int32_t offsetQuanta, ZKList* scoreTrack, ZKList* anchorTrack,
                                     ZKList* soundTrack) {
    if (!_timeTrack || !_isDetected)
        return;
    // Widened to 64 bits before the subtraction, which could overflow in 32.
    const auto getQuanta = [&](double time) { return int64_t{_timeTrack->getQuantaForTime(time)} - offsetQuanta; };
    for (int32_t index = 0; index < _notes->getCount(); ++index) {
        auto* note = _notes[index];
        if (note->isNonTonal())
            continue;
        // A group sounds as one note.
        SXMelodyNote* mainNote = note;
        SXMelodyNote* lastNote = note;
        if (note->isInNoteGroup()) {
            mainNote = note->getNoteGroupMainNote();
            lastNote = note->getNoteGroup()->getLastObject<SXMelodyNote>();
            // The loop goes on behind the group, or its other notes would be written again. The
            // maximum keeps it from stepping back and running forever.
            index = std::max(index, _notes->getIndexOfObjectIdenticalTo(lastNote));
        }
        SXMelodyNote* next = lastNote->getNextNoteInSegment();
        const double end = lastNote->getEndInSourceWave();
        const int64_t scoreStart = note->getOrigScorePositionQuanta();
        const int64_t scoreEnd =
            next ? next->getOrigScorePositionQuanta() : getScoreEnd(_timeTrack, scoreStart, lastNote);

        const Span inScore{scoreStart - offsetQuanta, scoreEnd - offsetQuanta};
        const Span byAnchor{getQuanta(note->getTimeAnchorInSourceWave()),
                            getQuanta(next ? next->getTimeAnchorInSourceWave() : end)};
        const Span inSound{getQuanta(note->getStartInSourceWave()), getQuanta(end)};
        // A note that ends at or before the origin in one track is left out of all, which keeps
        // the tracks matched note for note. One that only starts before it stays, and addNote
        // raises its start.
        if (inScore.end <= 0 || byAnchor.end <= 0 || inSound.end <= 0)
            continue;

        constexpr int32_t keyOfSoundsWithoutPitch = 60;
        const int32_t noteNumber =
            hasTonalNotes() ? mainNote->getAssignedNoteNumber(SXPitchModeFree, _toneScale) : keyOfSoundsWithoutPitch;
        const auto key = static_cast<uint8_t>(std::clamp(noteNumber, 0, 127));
        addNote(scoreTrack, inScore, key);
        addNote(anchorTrack, byAnchor, key);
        addNote(soundTrack, inSound, key);
    }
}
