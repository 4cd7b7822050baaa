/*
 * Holds a phrase together: its tracks, time track, tone scale, mixer and the play values that all
 * tracks share. The setters for tracks and play values register the opposite step while the old
 * state can still be read, then change the member and announce a change kind, some of them a
 * notification as well. Members point back to the arrangement, so these pointers are set when a
 * member is adopted and cleared when it leaves. While an undo runs, changes of the time track are
 * only noted, and one message about the time scale follows at its end.
 */
#include "Common/Model/Arrangements/SXArrangement.h"

#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cmath>

// The arrangement and its members. Archives stand in a source of their own.

ZK_DESCRIBE(SXArrangement)
    .method<&SXArrangement::_addTrack>("_addTrack")
    .method<&SXArrangement::_insertTrackAtIndex>("_insertTrackAtIndex")
    .method<&SXArrangement::_resortTrackToIndex>("_resortTrackToIndex")
    .method<&SXArrangement::_resortTrackToIndexAndNotify>("_resortTrackToIndexAndNotify")
    .method<&SXArrangement::_removeTrack>("_removeTrack")
    .method<&SXArrangement::_setTracks>("_setTracks")
    .method<&SXArrangement::_setArrCurrentPos>("_setArrCurrentPos")
    .method<&SXArrangement::_setArrPlayTempo>("_setArrPlayTempo")
    .method<&SXArrangement::_setArrPortamentoTime>("_setArrPortamentoTime")
    .method<&SXArrangement::_setArrPitch>("_setArrPitch")
    .method<&SXArrangement::_setArrFormant>("_setArrFormant")
    .method<&SXArrangement::_setArrPlayRangeStartPos>("_setArrPlayRangeStartPos")
    .method<&SXArrangement::_setArrPlayRangeEndPos>("_setArrPlayRangeEndPos")
    .method<&SXArrangement::_setArrLoopMode>("_setArrLoopMode")
    .method<&SXArrangement::_setArrPlayRangeStartQuanta>("_setArrPlayRangeStartQuanta")
    .method<&SXArrangement::_setArrPlayRangeEndQuanta>("_setArrPlayRangeEndQuanta")
    .method<&SXArrangement::_keepPlayRange>("_keepPlayRange")
    .method<&SXArrangement::_keepPlaceInBars>("_keepPlaceInBars")
    .method<&SXArrangement::_setSoundStartTime>("_setSoundStartTime")
    .method<&SXArrangement::_setSoundEndTime>("_setSoundEndTime");

namespace {

bool loopsAtFirst() { return SXSettings::cycles.get(); }

} // namespace

// Each of these kinds is made at the first call and stays the same object from then on, so
// observers can compare kinds by pointer.
ZKModelObjectChangeKind* SXArrangement::tracksDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("tracksDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXArrangement::trackOrderDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("trackOrderDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXArrangement::currentPositionDidChangeKind() {
    static ZKModelObjectChangeKind* const kind =
        ZKModelObjectChangeKind::createWithName("currentPositionDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXArrangement::arrTempoDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("arrTempoDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXArrangement::arrPitchDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("arrPitchDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXArrangement::arrFormantDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("arrFormantDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXArrangement::playRangeDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("playRangeDidChangeKind"_zk);
    return kind;
}

ZKModelObjectChangeKind* SXArrangement::loopStateDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("loopStateDidChangeKind"_zk);
    return kind;
}

// -- Life

SXArrangement::SXArrangement() : _playParameters(std::make_shared<SXPlayParameters>()) {}

// The play parameters exist since the constructor, which adoptTimeTrack() relies on. The undo
// manager is not made here, so a new phrase records no steps until createUndoManager() is called.
void SXArrangement::initObject() {
    Inherited::initObject();
    _toneScale = ZKNew<ZTToneScale>()->setNotesPerOctave(12);
    _toneScale->_setSuperobject(this);
    _timeTrack = ZKNew<SXTimeTrack>();
    adoptTimeTrack();
    _userInfo = ZKNew<ZKDictionary>();
    // Replaces the member's default of true by the setting. It is written directly, so the first
    // state is neither undoable nor announced.
    _arrLoopMode = loopsAtFirst();
    getNotifications().observe(this);
}

// Others may keep a member longer than the arrangement.
void SXArrangement::releaseObjects() {
    _undoManager = nullptr; // nobody takes back what follows
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    // The tracks know the arrangement by a pointer that would dangle if one of them lived on.
    for (SXTrack* track : _tracks)
        track->_setArrangement(nullptr);
    // Cleared only while it still points here: a member that has meanwhile been given to another
    // owner keeps that one. The same holds for the time track and the mixer.
    if (_toneScale && _toneScale->getSuperobject() == this)
        _toneScale->_setSuperobject(nullptr);
    if (_timeTrack && _timeTrack->getArrangement() == this)
        _timeTrack->_setArrangement(nullptr);
    if (_audioMixer && _audioMixer->getSuperobject() == this)
        _audioMixer->setSuperobject(nullptr);
    // Stands apart from the test above, since observing the mixer does not depend on being its
    // superobject.
    if (_audioMixer)
        _audioMixer->removeObserverForChangeNotifications(this);
    Inherited::releaseObjects();
}

// Nobody takes the phrase back after this.
void SXArrangement::releaseResources() {
    _undoManager = nullptr;
    for (SXTrack* track : _tracks)
        track->releaseResources();
    _userInfo->removeAllObjects(); // damaged data can have the phrase itself in it
}

// A second call keeps the manager that is there, together with its steps.
void SXArrangement::createUndoManager() {
    if (!_undoManager)
        _undoManager = ZKNew<ZKUndoManager>();
}

// Has to follow every replacement of _timeTrack. The click shares the block of play parameters
// instead of copying it, so a later change of tempo reaches it, too. The base tempo is that of the
// first bar and is refreshed in observedObjectDidChange().
void SXArrangement::adoptTimeTrack() {
    _timeTrack->_setArrangement(this);
    _timeTrack->getClickProcessor()->setPlayParameters(_playParameters);
    _playParameters->baseTempo = _timeTrack->getFirstBarPosition()->getTempo();
}

// The list is a copy, so the time track and the tone scale added to it do not end up in _tracks.
// The mixer is not among the subobjects.
ZKList* SXArrangement::getSubobjects() {
    ZKList* subobjects = ZKList::createWithList(_tracks);
    subobjects->addObject(_timeTrack);
    subobjects->addObject(_toneScale);
    return subobjects;
}

// -- Notifications

void SXArrangement::post(const char* notificationName) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(ZKString::createStaticWithConstCString(notificationName),
                                                               this);
}

// The object given becomes the sender, which need not be the arrangement itself.
void SXArrangement::postDidChange(ZKObject* object) {
    ZKNotificationCenter::getDefaultCenter()->postNotification("ArrangementDidChangeNotification"_zk, object);
}

// One table serves all arrangements, which is why its handlers are given the arrangement instead
// of capturing one.
const ZKNotificationTable<SXArrangement>& SXArrangement::getNotifications() {
    static const ZKNotificationTable<SXArrangement> notifications = {
        {"ZKUndoManagerWillPerformNotification"_zk,
         [](SXArrangement& arrangement, ZKNotification* notification) {
             arrangement._isUndoing = true;
             // observedObjectDidChange() sets this outside of undo, too, so what is left from
             // earlier edits has to be cleared before the step begins.
             arrangement._timeTrackChangedDuringUndo = false;
             arrangement._keepsPlaceInBars = false;
             // Only a step of this phrase's own manager opens an edit of the mixer. It is held
             // until the step has finished, so that all its changes fall into one edit.
             if (notification->getSender() == arrangement.getUndoManager())
                 arrangement._mixerEditOfUndo = std::make_shared<ZKAudioMixer::Edit>(arrangement._audioMixer);
         }},
        // The views hear once of all that an undo has done to the map.
        {"ZKUndoManagerWillFinishPerformingNotification"_zk,
         [](SXArrangement& arrangement) {
             // Runs when the handler is left, after the message below. Whoever answers that
             // message still finds _isUndoing set and the kept bars in place.
             const ZKScopeExit end([&arrangement] {
                 arrangement._isUndoing = false;
                 arrangement._playRangeKeptBars.reset();
                 arrangement._mixerEditOfUndo = nullptr;
             });
             if (arrangement._timeTrackChangedDuringUndo)
                 arrangement.postTimeScaleChange(0);
         }},
        {"ToneScaleTuningDidChangeNotification"_zk, &SXArrangement::toneScaleDidTell},
        {"ToneScaleKeyStepsDidChangeNotification"_zk, &SXArrangement::toneScaleDidTell},
        {"ToneScaleNameDidChangeNotification"_zk, &SXArrangement::toneScaleDidTell},
    };
    return notifications;
}

// Other tone scales send these notifications as well, such as the one of a note editor. Only those
// of the phrase's own scale are passed on, with the arrangement as sender, so listeners need not
// know which scale it has.
void SXArrangement::toneScaleDidTell(ZKNotification* notification) {
    if (notification->getSender() == _toneScale)
        post("ArrangementToneScaleDidChangeNotification");
}

void SXArrangement::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
    Inherited::handleNotification(notification);
}

namespace {

// A host may show the tracks as its own.
void showTracksInHost(ZKAudioMixer* mixer, ZKModelObjectChangeKind* kind) {
    // Null for any other kind of device, and then nothing is shown.
    auto* host = ZKCast<ZKAudioClientDevice>(mixer->getDevice());
    if (host && kind == ZKAudioMixer::getTracksChangeKind())
        host->showTrackCount(mixer);
    if (host && kind == ZKAudioMixerTrack::getTitleChangeKind())
        host->showTracks(mixer);
}

} // namespace

void SXArrangement::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    if (sender == _timeTrack) {
        // Read only at the end of an undo, which posts the change of the time scale once, however
        // often the map has changed in that step.
        _timeTrackChangedDuringUndo = true;
        // The first bar may have another tempo now, and playback reads the base tempo from the
        // shared block.
        _playParameters->baseTempo = _timeTrack->getFirstBarPosition()->getTempo();
    }
    // Decided anew with each change of the scale: false during undo and redo, true for an edit.
    if (sender == _toneScale)
        _toneScaleMovesNotes = !_isUndoing;
    if (sender == _audioMixer)
        showTracksInHost(_audioMixer, kind);
    if (sender == _audioMixer && kind == ZKAudioMixer::getTracksChangeKind())
        forgetRemovedInstrumentTracks();
    Inherited::observedObjectDidChange(sender, kind);
}

// Melodies send MIDI to instruments of the mixer. Each then takes the first output, and already has it when the
// instrument goes: else undo would leave it there.
void SXArrangement::forgetRemovedInstrumentTracks() {
    const ZKList* instrumentTracks = _audioMixer->getInstrumentTracks();
    for (SXMelody* melody : ZKEach<SXMelody>(getMelodies())) {
        SXMelodyMidiOutput* output = melody->getMidiOutput();
        ZKAudioMixerTrack* instrumentTrack = output->getMidiSendInstrumentTrack();
        // Melodies without an instrument, or with one that is still in the mixer, stay as they
        // are.
        if (!instrumentTrack || instrumentTracks->containsObjectIdenticalTo(instrumentTrack))
            continue;
        // A port that was chosen before is kept, and a melody that sends no MIDI gets none. This
        // comes before the instrument is cleared, as the order matters to undo.
        if (output->shouldSendMidi() && !output->getMidiSendPortIdentifier())
            output->_setMidiSendPortIdentifier(SXModelServices::get()->getFirstMidiOutputName());
        output->_setMidiSendInstrumentTrack(nullptr);
    }
}

// -- Tracks

void SXArrangement::_addTrack(SXTrack* track) { _insertTrackAtIndex(track, _tracks.getCount()); }

// This and _removeTrack() are each other's opposite, so undo and redo go back and forth between
// them. The index is that of the place the track will have, and the count of tracks appends it.
void SXArrangement::_insertTrackAtIndex(SXTrack* track, int32_t index) {
    registerUndo<&SXArrangement::_removeTrack>(track);
    _tracks.insert(track, index);
    track->_setArrangement(this);
    didChangeWithKind(tracksDidChangeKind());
    postDidChange(this);
}

void SXArrangement::_resortTrackToIndex(SXTrack* track, int32_t index) {
    // The old index is read before the move: a track that goes from 3 to 1 registers 3. Undo uses
    // the variant that also posts the change of the arrangement, which a direct caller of this
    // method has to post itself.
    registerUndo<&SXArrangement::_resortTrackToIndexAndNotify>(track, track->getIndex());
    _tracks->moveObjectToIndex(track, index);
    didChangeWithKind(trackOrderDidChangeKind());
    post("ArrangementDidResortTracksNotification");
}

void SXArrangement::_resortTrackToIndexAndNotify(SXTrack* track, int32_t index) {
    _resortTrackToIndex(track, index);
    postDidChange(this);
}

void SXArrangement::_removeTrack(SXTrack* track) {
    // Without an undo manager the list may hold the last reference. This one keeps the track alive
    // until everybody has been told.
    const ZKRef<SXTrack> removed = track;
    // Registered before the insertion below. Undo takes steps back in reverse, so the track is in
    // the list again when it becomes the current one.
    if (_currentTrack == track)
        forgetCurrentTrack();
    // Has to be read while the track is still in the list and knows its arrangement.
    const int32_t index = track->getIndex();
    registerUndo<&SXArrangement::_insertTrackAtIndex>(track, index);
    track->_setArrangement(nullptr);
    _tracks.removeAtIndex(index);
    didChangeWithKind(tracksDidChangeKind());
    postDidChange(this);
}

// It is set again once the track is back.
void SXArrangement::forgetCurrentTrack() {
    // setCurrentTrack() registers nothing itself. Redo runs _removeTrack() or _setTracks() again,
    // and these come back here.
    registerUndo<&SXArrangement::setCurrentTrack>(_currentTrack);
    _currentTrack = nullptr;
}

void SXArrangement::_setTracks(ZKList* tracks) {
    // The current track survives when the new list has it, too.
    if (_currentTrack && !tracks->containsObjectIdenticalTo(_currentTrack))
        forgetCurrentTrack();
    // A copy, because _tracks is about to take other contents.
    registerUndo<&SXArrangement::_setTracks>(ZKList::createWithList(_tracks));
    // All old tracks are let go before the new ones are adopted. In the other order, a track that
    // is in both lists would end up without an arrangement.
    for (SXTrack* track : _tracks)
        track->_setArrangement(nullptr);
    _tracks = tracks;
    for (SXTrack* track : _tracks)
        track->_setArrangement(this);
    didChangeWithKind(tracksDidChangeKind());
}

// -- Values for all tracks

/// They are ratios. No phrase could be read again with one that is infinite.
template <auto Setter, class Member, class Value>
void SXArrangement::change(Member& member, Value value, ZKModelObjectChangeKind* kind) {
    // Zero, negative numbers, infinity and NaN leave the member as it is, and no undo step or
    // change kind comes from them. NaN needs the first test, as it would pass the comparison.
    if (!std::isfinite(value) || value <= 0)
        return;
    // Takes the old value out of the shared block before it is overwritten: going from 1 to 1.5
    // registers 1.
    registerUndoOnce<Setter>(Value(member));
    member = value;
    didChangeWithKind(kind);
}

// The getters stand here because the header only declares SXPlayParameters. They read the block
// that playback uses, so there is no second copy to keep in step.
double SXArrangement::getArrPlayTempo() const { return _playParameters->playTempo; }
float SXArrangement::getArrPortamentoTime() const { return _playParameters->portamentoTime; }
float SXArrangement::getArrPitch() const { return _playParameters->pitch; }
float SXArrangement::getArrFormant() const { return _playParameters->formant; }

void SXArrangement::_setArrPlayTempo(double playTempo) {
    change<&SXArrangement::_setArrPlayTempo>(_playParameters->playTempo, playTempo, arrTempoDidChangeKind());
    post("ArrangementPlayTempoDidChangeNotification");
}

// Does not go through change(), since this is a time and not a ratio: 0 is a proper value and lets
// a pitch change at once. Observers hear of it under the kind for pitch.
void SXArrangement::_setArrPortamentoTime(float seconds) {
    registerUndo<&SXArrangement::_setArrPortamentoTime>(getArrPortamentoTime());
    _playParameters->portamentoTime = seconds;
    didChangeWithKind(arrPitchDidChangeKind());
}

void SXArrangement::_setArrPitch(float pitch) {
    change<&SXArrangement::_setArrPitch>(_playParameters->pitch, pitch, arrPitchDidChangeKind());
    // MIDI that was made from the notes no longer fits the new pitch, so each melody's output is
    // marked. Tracks without a melody are passed over.
    for (SXTrack* track : _tracks)
        if (SXMelody* melody = track->getMelody())
            melody->getMidiOutput()->markChangedForMidi(SXMelodyMidiOutput::MidiNotesChange);
}

// Unlike a change of pitch, this leaves the MIDI outputs unmarked.
void SXArrangement::_setArrFormant(float formant) {
    change<&SXArrangement::_setArrFormant>(_playParameters->formant, formant, arrFormantDidChangeKind());
}

// -- For developers

void SXArrangement::setTestValue(int32_t index, float value) {
    // With the twenty values of the header, 0 to 19 are accepted and anything else is ignored. The
    // test for a negative index comes first, so the conversion to size_t cannot wrap around.
    if (index >= 0 && index < static_cast<int32_t>(_testValues.size()))
        _testValues[static_cast<size_t>(index)] = value;
}

// An index such as -1 or 20 gives 0, while a value that nobody has set gives 1.
float SXArrangement::getTestValue(int32_t index) const {
    return index >= 0 && index < static_cast<int32_t>(_testValues.size()) ? _testValues[static_cast<size_t>(index)] : 0;
}
