/*
 * Holds the tracks and auxes of a mixer and fits the tracks to it: a send for each aux, and as
 * many insert and equalizer slots as the mixer says. Inserting and removing are each other's undo,
 * and both end in tracksDidChange, which renews the list of visible tracks and what can be heard.
 * The slots grow and shrink on all tracks together with the mixer's own number. updateFreeSlots
 * uses all this to keep room for the next effect.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// The tracks and auxes of a mixer, and the slots that all tracks have.

// -- Tracks

void ZKAudioMixer::_addTrack(ZKAudioMixerTrack* track) { _insertTrackAtIndex(track, getNumberOfTracks()); }

void ZKAudioMixer::_insertTrackAtIndex(ZKAudioMixerTrack* track, int32_t index) {
    edit(this, this, getTracksChangeKind(), [&] {
        registerUndo<&ZKAudioMixer::_removeTrack>(track);
        _tracks.insert(track, index);
        // Comes before the three updates below, since they ask the track's mixer for its numbers.
        track->_setMixer(this);
        track->updateAuxSendCount();
        track->updateInsertSlotCount();
        track->updateEqualizerSlotCount();
        if (_isPrepared)
            track->startProcessing();
        tracksDidChange(track);
    });
}

void ZKAudioMixer::_removeTrack(ZKAudioMixerTrack* track) {
    const int32_t index = _tracks->getIndexOfObjectIdenticalTo(track);
    // A track that is not in this mixer is left alone, without an edit or an undo step.
    if (index < 0)
        return;
    // Keeps the track alive to the end, even if the list was its last owner.
    const ZKRef<ZKAudioMixerTrack> removedTrack = track;
    // Done while the track still has its mixer, because closing a recording reports the finished
    // file to the mixer's delegate.
    track->closeRecordingFile();
    edit(this, this, getTracksChangeKind(), [&] {
        // Nobody would hear them any more.
        for (ZKAudioMixerTrack* member : ZKEach<ZKAudioMixerTrack>(getMemberTracksOfGroupTrack(track)))
            member->setOutChannelStringValue("Main"_zk);
        // Registered after the members were sent to "Main", so an undo first brings the group back
        // and then lets the members return to it.
        registerUndo<&ZKAudioMixer::_insertTrackAtIndex>(track, index);
        // Otherwise the mixer would go on pointing to a track that it no longer has.
        if (track == _permanentlyProcessedTrack)
            setPermanentlyProcessedTrack(nullptr);
        _tracks.removeAtIndex(index);
        if (track->isProcessing())
            track->stopProcessing();
        track->_setMixer(nullptr);
        tracksDidChange(track);
    });
}

void ZKAudioMixer::tracksDidChange(ZKAudioMixerTrack* track) {
    // Only groups can be chosen as an output by their title, so the texts need renewing only when
    // one comes or goes.
    if (track->getType() == ZKAudioMixerGroupTrack)
        updateChannelStringValues();
    updateVisibleTracks();
    // A solo track silences those that come, and with the last one all others sound again.
    updateAudibilityOfTracks();
}

void ZKAudioMixer::updateAudibilityOfTracks() {
    for (int32_t index = getNumberOfTracks() - 1; index >= 0; --index)
        getTrackAtIndex(index)->updateIsAudible();
}

// An undo may bring the order of other times, when there were other tracks.
void ZKAudioMixer::_setTrackOrder(ZKList* tracks) {
    // Builds an order with exactly the present tracks, each once. If B, X, A is asked for while
    // the mixer has A, B, C, then X is dropped and C goes to the end: B, A, C.
    const ZKRef<ZKList> order = ZKNew<ZKList>();
    for (ZKObject* track : *tracks)
        if (_tracks->containsObjectIdenticalTo(track))
            order->addObjectIfAbsent(track);
    order->addObjectsIfAbsentFromList(_tracks);
    edit(this, this, getTracksChangeKind(), [&] {
        // Registers a list of its own, because _tracks itself is rearranged in the next step.
        registerUndo<&ZKAudioMixer::_setTrackOrder>(ZKList::createWithList(_tracks));
        _tracks->setObjectsInOrderOfList(order);
        updateVisibleTracks();
    });
}

int32_t ZKAudioMixer::getNumberOfTracks() const { return _tracks.getCount(); }

ZKAudioMixerTrack* ZKAudioMixer::getTrackAtIndex(int32_t index) const { return _tracks[index]; }

// Before the first updateVisibleTracks there is no list, which counts as no visible tracks.
int32_t ZKAudioMixer::getNumberOfVisibleTracks() const { return _visibleTracks ? _visibleTracks->getCount() : 0; }

ZKAudioMixerTrack* ZKAudioMixer::getVisibleTrackAtIndex(int32_t index) const {
    return _visibleTracks ? _visibleTracks->getObjectAtIndex<ZKAudioMixerTrack>(index) : nullptr;
}

template <class Test>
ZKList* ZKAudioMixer::findTracks(Test&& test) const {
    // The answer is a new list, so a caller may change the tracks while going through it, as
    // _removeTrack does when it sends the members of a group elsewhere.
    ZKList* tracks = ZKNew<ZKList>().autorelease();
    for (ZKAudioMixerTrack* track : _tracks)
        if (test(track))
            tracks->addObject(track);
    return tracks;
}

// The list is a snapshot. A track that becomes visible or invisible later shows up in it only
// after another call.
void ZKAudioMixer::updateVisibleTracks() {
    _visibleTracks = findTracks([](ZKAudioMixerTrack* track) { return !track->isInvisible(); });
}

ZKList* ZKAudioMixer::getGroupTracks() const {
    return findTracks([](ZKAudioMixerTrack* track) { return track->getType() == ZKAudioMixerGroupTrack; });
}

int32_t ZKAudioMixer::getNumberOfGroupTracks() const { return getGroupTracks()->getCount(); }

ZKList* ZKAudioMixer::getInstrumentTracks() const {
    return findTracks([](ZKAudioMixerTrack* track) { return track->getType() == ZKAudioMixerInstrumentTrack; });
}

int32_t ZKAudioMixer::getNumberOfInstrumentTracks() const { return getInstrumentTracks()->getCount(); }

ZKList* ZKAudioMixer::getMemberTracksOfGroupTrack(ZKAudioMixerTrack* groupTrack) const {
    // The test for null matters: without it, a null group would match every track that goes
    // through no group.
    return findTracks(
        [groupTrack](ZKAudioMixerTrack* track) { return groupTrack && track->getOutGroupTrack() == groupTrack; });
}

// Among groups with the same title the first one wins; groups without a title are passed over.
ZKAudioMixerTrack* ZKAudioMixer::getGroupTrackWithTitle(ZKString* title) const {
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(getGroupTracks()))
        if (track->getTitle() && track->getTitle()->isEqual(title))
            return track;
    return nullptr;
}

bool ZKAudioMixer::usesProcessor(ZKAudioProcessor* processor) const {
    const ZKEach<ZKAudioMixerTrack> tracks(_tracks);
    const ZKEach<ZKAudioMixerAux> auxes(_auxs);
    return std::ranges::any_of(tracks, [=](ZKAudioMixerTrack* track) { return track->usesProcessor(processor); }) ||
           std::ranges::any_of(auxes, [=](ZKAudioMixerAux* aux) { return aux->getProcessor() == processor; });
}

bool ZKAudioMixer::hasSoloTrack() const {
    const ZKEach<ZKAudioMixerTrack> tracks(_tracks);
    return std::ranges::any_of(tracks, [](ZKAudioMixerTrack* track) { return track->isSolo(); });
}

void ZKAudioMixer::clearSolo() {
    const Edit edit(this);
    for (ZKAudioMixerTrack* track : _tracks)
        track->setIsSolo(false);
}

void ZKAudioMixer::setPermanentlyProcessedTrack(ZKAudioMixerTrack* track) {
    if (track == _permanentlyProcessedTrack)
        return;
    const Edit edit(this);
    registerUndo<&ZKAudioMixer::setPermanentlyProcessedTrack>(_permanentlyProcessedTrack);
    // The new track is in place before either one is updated, so both judge by the new state. The
    // reference keeps the old one alive until then.
    const ZKRef<ZKAudioMixerTrack> oldTrack = std::exchange(_permanentlyProcessedTrack, track);
    for (ZKAudioMixerTrack* changedTrack : {track, oldTrack.get()})
        if (changedTrack)
            changedTrack->updateIsAudible();
}

// -- Auxes

void ZKAudioMixer::_addAux(ZKAudioMixerAux* aux) { _insertAuxAtIndex(aux, getNumberOfAuxs()); }

// Each track gets its send at the index of the new aux, so that send and aux of the same index
// belong together. The sends of later auxes move up by one with them.
void ZKAudioMixer::_insertAuxAtIndex(ZKAudioMixerAux* aux, int32_t index) {
    edit(this, this, getAuxsChangeKind(), [&] {
        registerUndo<&ZKAudioMixer::_removeAux>(aux);
        _auxs.insert(aux, index);
        for (ZKAudioMixerTrack* track : _tracks)
            track->insertAuxSendAtIndex(index);
        aux->_setMixer(this);
        if (_isPrepared)
            aux->startProcessing();
    });
}

void ZKAudioMixer::_removeAux(ZKAudioMixerAux* aux) {
    const int32_t index = getIndexOfAux(aux);
    if (index < 0)
        return;
    const ZKRef<ZKAudioMixerAux> removedAux = aux;
    edit(this, this, getAuxsChangeKind(), [&] {
        for (ZKAudioMixerTrack* track : _tracks)
            track->removeAuxSendAtIndex(index);
        // Registered after the sends were removed, so an undo first inserts the aux with silent
        // sends, and then the steps of removeAuxSendAtIndex give these their gains and switches
        // back.
        registerUndo<&ZKAudioMixer::_insertAuxAtIndex>(aux, index);
        _auxs.removeAtIndex(index);
        aux->stopProcessing();
        aux->_setMixer(nullptr);
    });
}

int32_t ZKAudioMixer::getNumberOfAuxs() const { return _auxs.getCount(); }

ZKAudioMixerAux* ZKAudioMixer::getAuxAtIndex(int32_t index) const { return _auxs[index]; }

int32_t ZKAudioMixer::getIndexOfAux(ZKAudioMixerAux* aux) const { return _auxs->getIndexOfObjectIdenticalTo(aux); }

// -- Slots

void ZKAudioMixer::addInsertSlot() {
    const Edit edit(this);
    for (ZKAudioMixerTrack* track : _tracks)
        track->addInsertSlot();
    _setNumberofInserts(_numberOfInserts + 1);
}

void ZKAudioMixer::removeInsertSlot() {
    // Keeps the number from falling below 0.
    if (_numberOfInserts == 0)
        return;
    const Edit edit(this);
    _setNumberofInserts(_numberOfInserts - 1);
    // Each track chooses its own slot to give up, so the slots that go need not have the same
    // index on all tracks.
    for (ZKAudioMixerTrack* track : _tracks)
        track->removeInsertSlot();
}

// Changes and restores the number alone. The slots of the tracks have undo steps of their own.
void ZKAudioMixer::_setNumberofInserts(int32_t number) {
    registerUndo<&ZKAudioMixer::_setNumberofInserts>(_numberOfInserts);
    _numberOfInserts = number;
    didChangeWithKind(getInsertsChangeKind());
}

void ZKAudioMixer::addEqualizerSlot() {
    const Edit edit(this);
    for (ZKAudioMixerTrack* track : _tracks)
        track->addEqualizerSlot();
    _setNumberOfEqualizers(_numberOfEqualizers + 1);
}

void ZKAudioMixer::removeEqualizerSlot() {
    if (_numberOfEqualizers == 0)
        return;
    const Edit edit(this);
    _setNumberOfEqualizers(_numberOfEqualizers - 1);
    for (ZKAudioMixerTrack* track : _tracks)
        track->removeEqualizerSlot();
}

void ZKAudioMixer::_setNumberOfEqualizers(int32_t number) {
    registerUndo<&ZKAudioMixer::_setNumberOfEqualizers>(_numberOfEqualizers);
    _numberOfEqualizers = number;
    didChangeWithKind(getEqualizersChangeKind());
}

// -- Room for the next effect

void ZKAudioMixer::updateFreeSlots() {
    const Edit edit(this);
    updateFreeAuxes();

    int32_t usedInserts = 0;
    int32_t usedEqualizers = 0;
    for (ZKAudioMixerTrack* track : _tracks) {
        // The fullest track decides, because all tracks have the same number of slots.
        usedInserts = std::max(usedInserts, track->countUsedInserts());
        usedEqualizers = std::max(usedEqualizers, track->countUsedEqualizers());
    }
    // Aims at one slot more than the fullest track uses, and moves by one slot in a call. With 4
    // slots, 4 used add a fifth, 3 used change nothing, and 2 used remove one. With 0 slots, 0
    // used add the first.
    if (usedInserts >= _numberOfInserts)
        addInsertSlot();
    else if (usedInserts < _numberOfInserts - 1)
        removeInsertSlot();
    if (usedEqualizers >= _numberOfEqualizers)
        addEqualizerSlot();
    else if (usedEqualizers < _numberOfEqualizers - 1)
        removeEqualizerSlot();
}

// Leaves exactly one aux without a processor.
void ZKAudioMixer::updateFreeAuxes() {
    // Collected beforehand, since removing an aux changes _auxs, which must not happen while the
    // loop goes through it.
    const ZKRef<ZKList> emptyAuxes = ZKNew<ZKList>();
    for (ZKAudioMixerAux* aux : _auxs)
        if (!aux->getProcessor())
            emptyAuxes->addObject(aux);
    if (emptyAuxes->getCount() == 0)
        _addAux(ZKNew<ZKAudioMixerAux>());
    // Goes from the last to the first, so of three empty auxes the third and the second are
    // removed and the first one stays.
    for (; emptyAuxes->getCount() > 1; emptyAuxes->removeLastObject())
        _removeAux(emptyAuxes->getLastObject<ZKAudioMixerAux>());
}
