/*
 * Lets the keys of a MIDI keyboard set the pitch of notes. handleEvent assigns each key to an
 * entry, for one channel or for all of them, and pressKey then transposes, steps to the next note,
 * or plays along with the song. For the last of these a timer calls follow, which ends released
 * keys and cuts what was recorded at the borders of notes, so that applyKeys can hand finished
 * parts to the melody. Recorded keys carry a song time, which places them in the melody, and a
 * system time, which keeps their order when the song jumps back.
 */
#include "Common/UserInterface/Views/Melody/SXMidiNoteInput.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Curves/ZTPosValue.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double timeBetweenKeys = 0.1; // in seconds; whoever waits longer has finished

SXTransportServices* getTransport() { return SXTransportServices::get(); }

/// While the user is asked something, or has to wait, the notes stay as they are.
bool mayPlayNotes() {
    const ZKApplication* application = ZKApplication::getApplication();
    return !application || !application->isRunningModally();
}

/// As a step of undo by itself: the user may be in the middle of another one.
template <class Change>
void changePitches(SXZoroView* view, Change change) {
    const ZKRef<ZKUndoManager> undoManager = view->getArrangement()->getUndoManager();
    const auto closeStep = [&] {
        if (undoManager)
            undoManager->closeCurrentFrame();
    };
    // What is open has to be closed first, or this change would join it; the second call keeps
    // later changes out of this step.
    closeStep();
    change();
    view->showChangedNotes();
    view->setUndoActionName(ZKLocalizedString("Changing Note Pitch", "Melody"), false);
    closeStep();
    getTransport()->closePendingEdits();
}

} // namespace

SXMidiNoteInput::~SXMidiNoteInput() {
    // The timer holds a plain pointer to this object, so it must not outlive it.
    if (_timer)
        _timer->invalidate();
    forgetKeys();
}

// -- Keys

void SXMidiNoteInput::handleEvent(ZKMidiEvent* event, double systemTime) {
    // System messages start at this status and have no channel, so they must not reach the
    // entries.
    if (!_view->getArrangement() || event->getStatus() >= ZKMidiEvent::SystemExclusive)
        return;
    const auto channel = static_cast<size_t>(event->getChannel());
    const bool isNoteOn = event->getStatus() == ZKMidiEvent::NoteOn;
    // In MIDI, a note-on with velocity 0 is a release, and goes to the other branch.
    if (isNoteOn && event->getData2() > 0) {
        const int32_t mode = getTransport()->getMidiInMode();
        // Editing works on the current melody, whatever the channel.
        const bool hasTrackOfItsOwn = mode != EditMode && getTransport()->getMidiChannelMode() == ChannelsToTracks;
        if (mode != NothingMode)
            pressKey(hasTrackOfItsOwn ? channel : allChannels, event->getData1(), systemTime, mode);
    } else if (isNoteOn || event->getStatus() == ZKMidiEvent::NoteOff) {
        // The user may have chosen since then that keys do something else.
        for (const size_t entry : {channel, allChannels})
            releaseKey(entry, event->getData1(), systemTime);
    }
}

void SXMidiNoteInput::releaseAllKeys() {
    const double now = ZKAudioTimeManager::getCurrentSystemTime();
    for (size_t entry = 0; entry < _entries.size(); ++entry)
        if (_entries[entry].heldKey != noKey)
            releaseKey(entry, _entries[entry].heldKey, now);
}

/// Null when it has no notes.
SXMelody* SXMidiNoteInput::getMelodyForEntry(size_t entry) const {
    // The channel number serves as the index of the track, which may not exist.
    const SXTrack* track =
        entry == allChannels ? nullptr : _view->getArrangement()->getTrackAtIndex(static_cast<int32_t>(entry));
    SXMelody* melody = entry == allChannels ? _view->getCurrentMelody() : track ? track->getMelody() : nullptr;
    return melody && melody->getMelodyNotes()->getCount() > 0 ? melody : nullptr;
}

void SXMidiNoteInput::pressKey(size_t entry, int32_t key, double systemTime, int32_t mode) {
    const ZKRef<SXMelody> melody = getMelodyForEntry(entry);
    if (!melody || !mayPlayNotes())
        return;
    // Set after the checks, so that the release of a refused key finds nothing to end. A second
    // key in the same entry takes the place of the first.
    _entries[entry].heldKey = key;
    // A step runs the transport too, so _isPlayingStep has to tell it from the song; otherwise the
    // next key would play along instead of stepping on.
    if (mode == TransposeAllMode || mode == TransposeTrackMode)
        transpose(melody, key, mode == TransposeAllMode);
    else if (getTransport()->isPlaying() && !_isPlayingStep)
        playKey(_entries[entry], melody, systemTime, mode == EditMode);
    else
        stepToNextNote(melody, key, mode == EditMode);
}

void SXMidiNoteInput::releaseKey(size_t entry, int32_t key, double systemTime) {
    // If 60 is held, 62 is pressed and then 60 is released, the entry holds 62 and this release is
    // ignored.
    if (_entries[entry].heldKey != key)
        return;
    _entries[entry].heldKey = noKey;
    // From here on endReleasedKeys counts the time that the next key has to arrive.
    _entries[entry].releaseTime = ZKAudioTimeManager::getCurrentSystemTime();
    if (_isRecording && getTransport()->isPlaying())
        _recordedKeys.push_back({getSongTime(systemTime), noKey, systemTime});
}

void SXMidiNoteInput::transpose(SXMelody* melody, int32_t key, bool transposesAll) {
    ZKBeginDeviceStep();
    constexpr int32_t middleKey = 60; // leaves the notes where they are
    SXArrangement* arrangement = _view->getArrangement();
    // Key 72 gives 2, an octave up, and key 48 gives 0.5.
    const float ratio = std::exp2(static_cast<float>(key - middleKey) / 12);
    if (transposesAll) {
        arrangement->_setArrPitch(ratio);
        arrangement->applyGlobalOffsetsToMelodies();
    } else
        melody->setPitchRatioAndUpdateNotes(ratio);
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXChangesMadeByRemoteControlNotification"_zk,
                                                               transposesAll ? static_cast<ZKObject*>(arrangement)
                                                                             : static_cast<ZKObject*>(_view));
    const char* undoTitle = transposesAll ? "Global Pitch change" : "Track Pitch change";
    _view->setUndoActionName(ZKLocalizedString(undoTitle, "Melody"), false);
}

// -- From note to note, while nothing plays

void SXMidiNoteInput::stepToNextNote(SXMelody* melody, int32_t key, bool edits) {
    // Read before the transport is stopped, because transportDidStop clears _isPlayingStep.
    // Without a running step, the search starts at the current position.
    ZKRef<SXMelodyNote> note = _isPlayingStep ? _lastStepNote : nullptr;
    if (getTransport()->isPlaying())
        getTransport()->stopPlaying();
    if (!note || note->getMelody() != melody)
        note = melody->getNoteWithNearestEnd(_view->getCurrentPosition());
    // After the last tonal note there is none, and stepping starts again at the beginning. A
    // melody with no tonal notes falls back to its first note.
    note = note ? note->getNextTonalNote() : nullptr;
    if (!note)
        note = melody->getFirstTonalNoteFrom(melody->getFirstNoteStartTime()); // most recordings begin with silence
    if (!note)
        note = melody->getFirstNote();
    _lastStepNote = note;

    // The non-tonal notes that follow belong to the step: they are played with it and, when
    // editing, are passed on with the same key.
    const ZKRef<ZKList> notes = ZKList::createWithObjects(note);
    for (SXMelodyNote* next = note->getNextNote(); next && next->isNonTonal(); next = next->getNextNote())
        notes->addObject(next);
    if (edits)
        changePitches(_view, [&] { melody->setNotesToKeyNote(notes, key); });
    else
        melody->setStepFrequencyForScaleNote(key);
    getTransport()->setPlayRange(note->getStartTime(), notes->getLastObject<SXMelodyNote>()->getEndTime());
    getTransport()->startPlaying();
    _isPlayingStep = true;
}

// Recorded keys are not dropped here: the next follow sees that nothing plays and applies them.
void SXMidiNoteInput::transportDidStop() { _isRecording = _isPlayingStep = false; }

// -- Along with the song

double SXMidiNoteInput::getSongTime(double systemTime) const {
    // The event may be older than this call. If it came 0.02 s ago at a play tempo of 1.5, the key
    // belongs 0.03 s earlier in the song.
    const double passedTime = ZKAudioTimeManager::getCurrentSystemTime() - systemTime;
    return getTransport()->getTransportTime() - passedTime * _view->getArrangement()->getArrPlayTempo();
}

void SXMidiNoteInput::playKey(Entry& entry, SXMelody* melody, double systemTime, bool records) {
    constexpr double interval = 0.05;
    // The melody that this entry sounded in before must not keep its key.
    if (entry.melody && entry.melody != melody)
        entry.melody->setStepFrequencyForScaleNote(noKey);
    entry.melody = melody;
    melody->setStepFrequencyForScaleNote(entry.heldKey);
    const double songTime = getSongTime(systemTime);
    if (records) {
        _isRecording = true;
        // Comes before the new key is added, since a change of melody applies the whole list to
        // the former one.
        recordInto(melody, songTime, systemTime);
        _recordedKeys.push_back({songTime, entry.heldKey, systemTime});
    }
    // One timer serves all entries.
    if (_timer)
        return;
    _lastSongTime = songTime;
    _timer = ZKTimer::scheduledTimerWithFunction([](void* input) { static_cast<SXMidiNoteInput*>(input)->follow(); },
                                                 this, interval, true);
}

/// What was played into another one ends there.
void SXMidiNoteInput::recordInto(SXMelody* melody, double songTime, double systemTime) {
    if (_recordingMelody == melody)
        return;
    if (!_recordedKeys.empty() && _recordedKeys.back().key != noKey)
        _recordedKeys.push_back({songTime, noKey, systemTime});
    // Still goes to the former melody, so _recordingMelody must change after this.
    applyKeys(_recordedKeys.size());
    _recordingMelody = melody;
    _recordingNote = melody->getNoteAtTime(songTime);
}

void SXMidiNoteInput::follow() {
    // The timer goes on meanwhile, and the keys are dealt with once the user is free again.
    if (!mayPlayNotes())
        return;
    if (!_view->getArrangement() || !getTransport()->isPlaying()) {
        stopFollowing();
        forgetKeys();
    } else if (endReleasedKeys())
        stopFollowing();
    else if (_isRecording)
        takeRecordedKeys();
}

void SXMidiNoteInput::stopFollowing() {
    if (const ZKRef<ZKTimer> timer = std::exchange(_timer, nullptr))
        timer->invalidate();
    _recordingNote = nullptr;
    // applyKeys needs _recordingMelody, which is therefore cleared last.
    applyKeys(_recordedKeys.size());
    _recordingMelody = nullptr;
}

void SXMidiNoteInput::forgetKeys() {
    for (Entry& entry : _entries)
        if (const ZKRef<SXMelody> melody = std::exchange(entry, {}).melody)
            melody->setStepFrequencyForScaleNote(noKey);
}

/// Their melodies sound as before. True when none is left.
bool SXMidiNoteInput::endReleasedKeys() {
    const double now = ZKAudioTimeManager::getCurrentSystemTime();
    bool isOver = true;
    for (Entry& entry : _entries) {
        // With a release at 10.00, the entry still counts at 10.05 and is let go at 10.15. Until
        // then the timer stays, so a quick next key continues the same recording.
        if (entry.heldKey != noKey || now - entry.releaseTime <= timeBetweenKeys) {
            isOver = false;
        } else if (const ZKRef<SXMelody> melody = std::exchange(entry.melody, nullptr)) {
            melody->setStepFrequencyForScaleNote(noKey);
        }
    }
    return isOver;
}

void SXMidiNoteInput::takeRecordedKeys() {
    const double now = ZKAudioTimeManager::getCurrentSystemTime();
    const double songTime = getTransport()->getTransportTime();
    // The lower limit keeps the division below from failing at a tempo of 0.
    const double tempo = std::max(_view->getArrangement()->getArrPlayTempo(), 0.001);
    SXMelodyNote* note = _recordingMelody ? _recordingMelody->getNoteAtTime(songTime) : nullptr;
    // Tells when the song was at a given time: 2 s back in the song at a tempo of 2 is 1 s ago.
    const auto getSystemTime = [&](double time) { return now - (songTime - time) / tempo; };
    // The song has jumped back, as in a cycle. A held key ends at the end of the range and begins
    // anew at its start. The last time seen may lie behind that end, so the later of the two is
    // taken.
    if (songTime < _lastSongTime) {
        const SXArrangement* arrangement = _view->getArrangement();
        const double start = arrangement->getArrPlayRangeStartPos();
        splitRecording(getSystemTime(start), std::max(arrangement->getArrPlayRangeEndPos(), _lastSongTime), start);
    } else if (note != _recordingNote) {
        // The former note may have left its melody; then the start of the present one serves as
        // the border, or else the present time.
        const double border = _recordingNote && _recordingNote->getMelody() ? _recordingNote->getEndTime()
                              : note                                        ? note->getStartTime()
                                                                            : songTime;
        splitRecording(getSystemTime(border), border, border);
    }
    _recordingNote = note;
    _lastSongTime = songTime;
}

void SXMidiNoteInput::splitRecording(double systemTime, double endTime, double nextTime) {
    constexpr double shortestGap = 0.001;
    // Compared by system time, because song times don't grow steadily across a jump.
    const auto next =
        std::ranges::find_if(_recordedKeys, [=](const KeyChange& change) { return change.systemTime > systemTime; });
    // Nothing was played before the border, so there is nothing to cut off, and no earlier change
    // to look at below.
    if (next == _recordedKeys.begin())
        return;
    const int32_t heldKey = std::prev(next)->key;
    // The changes before the border and the release that is inserted next.
    const auto count = static_cast<size_t>(next - _recordedKeys.begin()) + 1;
    // If 60 is held since 10.0 and the border is at 12.0, a release comes in at 11.999 and 60
    // starts again at 12.0. The insertion makes older iterators invalid, so the second one starts
    // from the returned iterator.
    const auto release = _recordedKeys.insert(next, {endTime - shortestGap, noKey, systemTime - shortestGap});
    if (heldKey != noKey)
        _recordedKeys.insert(release + 1, {nextTime, heldKey, systemTime});
    applyKeys(count);
}

/// The first ones: the notes that they were played to take their pitches.
void SXMidiNoteInput::applyKeys(size_t count) {
    const ZKRef<ZKList> pattern = ZKNew<ZKList>();
    const SXArrangement* arrangement = _view->getArrangement();
    const auto end = _recordedKeys.begin() + static_cast<std::ptrdiff_t>(count);
    if (arrangement)
        for (auto change = _recordedKeys.begin(); change != end; ++change)
            pattern->addObject(
                ZTPosValue::create(arrangement->getTimeTrack()->getQuantaForTime(change->songTime), change->key));
    // Removed before the checks, so keys that can't be applied are dropped instead of reaching a
    // later note.
    _recordedKeys.erase(_recordedKeys.begin(), end);
    const ZKRef<SXMelody> melody = _recordingMelody;
    SXMelodyTrack* track = melody ? melody->getTrack() : nullptr;
    // The melody may have left the arrangement since the key was pressed. A pattern needs two
    // changes, as it reaches from the first to the last.
    if (!track || track->getArrangementObject() != arrangement || pattern->getCount() < 2)
        return;
    const auto first = ZKTruncate(pattern->getFirstObject<ZTPosValue>()->getPosition());
    const auto last = ZKTruncate(pattern->getLastObject<ZTPosValue>()->getPosition());
    if (last <= first)
        return;
    changePitches(_view,
                  [&] { melody->applyPitchPattern(melody->getTonalNotesOverlappingQuanta(first, last), pattern, 0); });
}
