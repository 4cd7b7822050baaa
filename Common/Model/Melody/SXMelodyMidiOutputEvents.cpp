/*
 * Turns a melody's notes into lists of MIDI packets timed in quarter notes. createMidiSendEvents
 * follows the sound: PlayedNotes adds bends and envelope values where they are switched on, then a
 * note on and a note off. createScoreMidiEvents follows the score positions and makes only note
 * ons and offs. Both take their notes from getNotes, share velocity, transposition and sorting,
 * and return null without a time track or before all source waves are detected. Both call
 * updatePitchSummary first, because velocities divide by the amplitude scale it sets.
 */
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// The notes as MIDI events, as they are played or as they stand in the score.

namespace {

constexpr int32_t lastDataByte = 127;
constexpr int32_t lastChannel = 15;
constexpr int32_t noteOffVelocity = 64;
// A bend has 14 bits, 0 to 16383, and 8192 leaves the pitch as it is.
constexpr int32_t bendCenter = 8192;
constexpr int32_t highestBend = 2 * bendCenter - 1;

/// How often a value that moves is looked at, and how far it must have moved to be sent again.
struct Steps {
    // The value is read only at frames whose index is a multiple of this.
    int32_t frames;
    // In the unit of the value that is sent, not in cents.
    int32_t distance;
};

using Events = std::vector<ZKRef<ZKMidiEventPacket>>;

/// In the order of their times; those of one time stay as they were added.
ZKList* makeList(Events& events) {
    // The sort must be stable: bends and levels are added before their note on, and have to stay
    // ahead of it when the times are equal.
    std::stable_sort(events.begin(), events.end(), [](const auto& first, const auto& second) {
        return first->getTimeStamp() < second->getTimeStamp();
    });
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (ZKMidiEventPacket* event : events)
        list->addObject(event);
    return list.autorelease();
}

// The casts keep only the low eight bits, so callers bring numbers and velocities into range
// first.
void addEvent(Events& events, int32_t status, int32_t data1, int32_t data2, double quarterNotes) {
    events.push_back(SXMelodyMidiOutput::createMidiEventPacket(
        static_cast<uint8_t>(status), static_cast<uint8_t>(data1), static_cast<uint8_t>(data2), quarterNotes));
}

// With limits 0.2 and 1, power 1 and loudness 0.5 the velocity is 0.6, and 76.2 + 0.5 is cut to
// 76. Loudness may exceed 1, so the result is clamped. It stays at 1 or more because a note on
// with velocity 0 means a note off in MIDI.
int32_t getVelocity(const SXMelodyMidiOutput& output, SXMelodyNote* note) {
    const float low = output.getVelocityMapLowLimit();
    const float high = output.getVelocityMapHighLimit();
    const float loudness = note->getScaledMaximumEnergy() / note->getMelody()->getAmplitudeScale();
    const float velocity = low > high ? low : low + (high - low) * std::pow(loudness, output.getVelocityMapPower());
    return std::clamp(ZKTruncate(velocity * 127.0 + 0.5), 1, lastDataByte);
}

/// In cents, how far above its notes the melody is played. Hits keep their numbers: others are other drums.
float getTransposition(SXMelody* melody) {
    // A ratio of 2 gives 1200 cents, a ratio of 0.5 gives -1200.
    return melody->notesHaveTonalMeaning() ? 1200 * std::log2(melody->getEffectivePitchRatio()) : 0;
}

// The result can lie outside 0 to 127 after a transposition; callers clamp it.
int32_t getPlayedNumber(SXMelodyNote* note, ZTToneScale* toneScale, float transposition) {
    const int32_t number = note->getAssignedNoteNumber(SXPitchModeFree, toneScale);
    return transposition == 0 ? number
                              : toneScale->getNearestKeyNote(toneScale->getCentsForNote(number) + transposition);
}

/// Makes the events of notes that are played: when they are, and with the bends and the envelope of their sound.
class PlayedNotes {
public:
    // With a bend range of 2 semitones one cent is 8192 / 200 = 40.96 steps. The lower limit of 1
    // keeps a range of 0 from dividing by zero. _output must stay declared before _bendPerCent,
    // which is computed from it.
    explicit PlayedNotes(SXMelody* melody)
        : _melody(melody), _output(*melody->getMidiOutput()), _timeTrack(melody->getTimeTrack()),
          _toneScale(melody->getToneScale()), _transposition(getTransposition(melody)),
          _bendPerCent(bendCenter / (100.0f * static_cast<float>(std::max(_output.getPitchBendRange(), 1)))) {}

    void add(SXMelodyNote* note) {
        // The helpers below read _waveSegment and _channel, so both are set before anything is
        // added.
        _waveSegment = note->getWaveSegment();
        _channel = getNextChannel();
        const int32_t number = getNumber(note);
        SXMelodyNote* next = note->getNextNoteInSegment();
        const int32_t firstFrame = _waveSegment->getFrameIndex(note->getTimeAnchorInSourceWave());
        // If the next note begins at frame 100, this one sends its last values and its note off no
        // later than frame 98, and the next sends its first values at 99. So they do not reach
        // into the note before.
        const int32_t endFrame =
            _waveSegment->getFrameIndex(next ? next->getTimeAnchorInSourceWave() : note->getEndInSourceWave());
        if (_output.shouldUsePitchBend())
            addBends(firstFrame, endFrame, number);
        if (_output.shouldUseEnvelope())
            addEnvelope(firstFrame, endFrame);
        const double start = _timeTrack->getQuarterNotesForTime(note->getTimeAnchorPlayTime());
        addEvent(_events, ZKMidiEvent::NoteOn | _channel, number, getVelocity(_output, note), start);
        // However short it is, it ends after it has begun.
        addEvent(_events, ZKMidiEvent::NoteOff | _channel, number, noteOffVelocity,
                 std::max(getQuarterNotesOfFrame(endFrame - 2), start));
    }

    // Sorts the events in place, so it is called after the last note was added.
    ZKList* getEvents() { return makeList(_events); }

private:
    bool hasBendMode(int32_t mode) const { return _output.shouldUsePitchBend() && _output.getPitchBendMode() == mode; }

    // Counts the notes, so it may be called only once for each. From channel 4 the notes go to 4,
    // 5, 4, 5; from 15 the mask leads to 0. A bend acts on a whole channel, so alternating keeps
    // the bend of a new note away from the one still fading.
    int32_t getNextChannel() {
        const bool isSecond = hasBendMode(SXMelodyMidiOutput::BendOnAlternateChannels) && _noteCount % 2 == 1;
        ++_noteCount;
        return (_output.getMidiSendChannel() + isSecond) & lastChannel;
    }

    /// When one number stands for all notes, it is that from the middle of the melody.
    int32_t getNumber(SXMelodyNote* note) const {
        const auto getOwnNumber = [&](SXMelodyNote* other) {
            return getPlayedNumber(other, _toneScale, _transposition);
        };
        // Highest and lowest numbers of 71 and 60 give 65. These two notes come from the pitch
        // summary, which must be up to date.
        const int32_t number =
            hasBendMode(SXMelodyMidiOutput::BendFromReferenceNote)
                ? (getOwnNumber(_melody->getHighestNote()) + getOwnNumber(_melody->getLowestNote())) / 2
                : getOwnNumber(note);
        // Clamped before addBends uses it, so that the bends are measured from the number that is
        // really sent.
        return std::clamp(number, 0, lastDataByte);
    }

    // Goes from time in the segment to source time, play time and quarter notes. The clamp lets
    // callers pass frame -1 or one past the end: they fall on the segment's limits.
    double getQuarterNotesOfFrame(int32_t frame) {
        const double time = std::clamp(frame * _waveSegment->getFrameDuration(), 0.0, _waveSegment->getDuration());
        return _timeTrack->getQuarterNotesForTime(
            _waveSegment->getPlayTimeForSourceTime(time + _waveSegment->getTimeOffsetToSourceWave()));
    }

    // With a range of 2 semitones 5 cents are 204.8 steps, rounded to 205.
    int32_t getBendOfCents(float cents) const { return ZKTruncate(static_cast<double>(cents * _bendPerCent) + 0.5); }

    // The table holds the untransposed pitch in bend steps, so the transposition is taken off the
    // number's cents before the two are compared. Half a semitone above the number, at a range of
    // 2, gives 2048 + 8192 = 10240. The number is measured in the default scale, so deviations of
    // the melody's own scale come out as bends.
    void addBends(int32_t firstFrame, int32_t endFrame, int32_t number) {
        const SXElements<int32_t> pitches = _waveSegment->lockPitchBendTable();
        const int32_t center =
            getBendOfCents(ZTToneScale::getDefaultToneScale()->getCentsForNote(number) - _transposition);
        follow(
            firstFrame, endFrame, {.frames = 3, .distance = getBendOfCents(5)},
            [&](int32_t frame) { return std::clamp(pitches[frame] - center + bendCenter, 0, highestBend); },
            [&](int32_t bend, double quarterNotes) {
                // The low seven bits go first: 10240 is sent as 0 and 80.
                addEvent(_events, ZKMidiEvent::PitchBend | _channel, bend % 128, bend / 128, quarterNotes);
            });
    }

    // Levels are looked at in each frame and sent again once they differ by 2 or more.
    void addEnvelope(int32_t firstFrame, int32_t endFrame) {
        const SXElements<uint8_t> levels = _waveSegment->lockEnvelopeTable();
        const int32_t controller = _output.getEnvelopeCtrlNum() & lastDataByte;
        follow(
            firstFrame, endFrame, {.frames = 1, .distance = 2}, [&](int32_t frame) { return int32_t{levels[frame]}; },
            [&](int32_t level, double quarterNotes) {
                addEvent(_events, ZKMidiEvent::ControlChange | _channel, controller, level, quarterNotes);
            });
    }

    /// Sends a value just before the note, and then whenever it has moved.
    template <class GetValue, class Send>
    void follow(int32_t firstFrame, int32_t endFrame, Steps steps, GetValue getValue, Send send) {
        int32_t sent = getValue(firstFrame);
        // One frame early, so that the receiver has the value when the note begins.
        send(sent, getQuarterNotesOfFrame(firstFrame - 1));
        for (int32_t frame = firstFrame + 1; frame < endFrame - 1; ++frame) {
            // The index itself is tested, not the distance from the first frame: with steps of 3
            // and a start at frame 10, frames 12, 15 and 18 are read. In between the value counts
            // as unmoved.
            const int32_t value = frame % steps.frames == 0 ? getValue(frame) : sent;
            // Compared with the value last sent, not last read, so that a slow drift adds up. At a
            // distance of 2 the levels 50, 51, 52 send 50 and 52.
            if (std::abs(value - sent) >= steps.distance)
                send(sent = value, getQuarterNotesOfFrame(frame));
        }
    }

    SXMelody* _melody;
    const SXMelodyMidiOutput& _output;
    SXTimeTrack* _timeTrack;
    ZTToneScale* _toneScale;
    float _transposition;
    float _bendPerCent;
    // Its parity chooses the channel when channels alternate.
    int32_t _noteCount = 0;
    Events _events;

    // Of the note that is being added.
    SXWaveSegment* _waveSegment = nullptr;
    int32_t _channel = 0;
};

} // namespace

ZKRef<ZKMidiEventPacket> SXMelodyMidiOutput::createMidiEventPacket(uint8_t status, uint8_t data1, uint8_t data2,
                                                                   double quarterNotes) {
    const ZKRef<ZKMidiEvent> event = ZKNew<ZKMidiEvent>();
    event->setBytes(status, data1, data2);
    ZKRef<ZKMidiEventPacket> packet = ZKNew<ZKMidiEventPacket>();
    packet->setEvent(event, quarterNotes);
    return packet;
}

/// Those that sound; of all notes when the last position lies before the first.
std::vector<SXMelodyNote*> SXMelodyMidiOutput::getNotes(int32_t firstQuanta, int32_t lastQuanta) {
    // A range such as 0 to -1 asks for the whole melody. Otherwise the last position is excluded,
    // so 0 to 0 yields no notes.
    std::vector<SXMelodyNote*> notes =
        SXGetNotes(lastQuanta < firstQuanta ? _melody->getMelodyNotes()
                                            : _melody->getTonalNotesStartingInQuanta(firstQuanta, lastQuanta));
    // Needed for both sources: the whole list also holds non-tonal notes, and neither leaves out
    // muted ones.
    std::erase_if(notes, [](SXMelodyNote* note) { return note->isNonTonal() || note->isMuted(); });
    return notes;
}

ZKList* SXMelodyMidiOutput::createMidiSendEvents(int32_t firstQuanta, int32_t lastQuanta) {
    if (!_melody->getTimeTrack() || !_melody->areAllSourceWavesDetected())
        return nullptr;
    _melody->updatePitchSummary();
    // PlayedNotes reads the bend and envelope tables without updating them, so this has to come
    // first.
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(_melody->getAllWaveSegments()))
        waveSegment->updateTables();
    PlayedNotes playedNotes(_melody);
    for (SXMelodyNote* note : getNotes(firstQuanta, lastQuanta))
        playedNotes.add(note);
    // A melody whose notes are all muted gives an empty list, not null; rebuildMidiSendEvents
    // counts that as valid.
    return playedNotes.getEvents();
}

ZKList* SXMelodyMidiOutput::createScoreMidiEvents(int32_t firstQuanta, int32_t lastQuanta) {
    SXTimeTrack* timeTrack = _melody->getTimeTrack();
    if (!timeTrack || !_melody->areAllSourceWavesDetected())
        return nullptr;
    _melody->updatePitchSummary();
    Events events;
    const int32_t channel = _midiSendChannel & lastChannel;
    const float transposition = getTransposition(_melody);
    for (SXMelodyNote* note : getNotes(firstQuanta, lastQuanta)) {
        const int32_t number =
            std::clamp(getPlayedNumber(note, _melody->getToneScale(), transposition), 0, lastDataByte);
        const SXMelodyNote* next = note->getNextNote();
        const int32_t start = note->getCurrentScorePositionQuanta();
        // One quanta before the next note, so that a repeated number is released before it is
        // struck again. The last note has no successor and ends where its sound does.
        const int32_t end = next ? next->getCurrentScorePositionQuanta() - 1
                                 : timeTrack->getQuantaForTime(note->getTimeSegmentEndPlayTime());
        addEvent(events, ZKMidiEvent::NoteOn | channel, number, getVelocity(*this, note),
                 SXGetQuarterNotesOfQuanta(start));
        // Two notes at position 480 would end the first at 479, before it starts. It is ended at
        // 480 instead, and the stable sort keeps the note on ahead of the note off.
        addEvent(events, ZKMidiEvent::NoteOff | channel, number, noteOffVelocity,
                 SXGetQuarterNotesOfQuanta(std::max(end, start)));
    }
    return makeList(events);
}
