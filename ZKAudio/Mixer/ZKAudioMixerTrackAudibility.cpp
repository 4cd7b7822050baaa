/*
 * Keeps _isAudible in step with mute, solo, the choice for export and the mixer's recording mode.
 * The setters store their flag and have the audibility computed anew; updateIsAudible then resets
 * the effects and notifies listeners, but only if the result differs. Solo also decides about
 * other tracks, so setIsSolo has the mixer update them all. The functions for the user's buttons
 * sit on top of these setters and carry a change down to the members of a group and, for solo, up
 * to the groups above.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// Which tracks are heard.

void ZKAudioMixerTrack::setIsMuted(bool isMuted) {
    ZKAudioMixer::edit(_mixer, this, getMuteChangeKind(), [&] {
        // Takes the old value, so it must come before the assignment. There is no test for an
        // unchanged value here; setIsMutedWithMembers makes it before it calls.
        registerUndo<&ZKAudioMixerTrack::setIsMuted>(_isMuted);
        _isMuted = isMuted;
        updateIsAudible();
    });
}

void ZKAudioMixerTrack::setIsSolo(bool isSolo) {
    if (!_mixer || isSolo == _isSolo)
        return;
    ZKAudioMixer::edit(_mixer, this, getSoloChangeKind(), [&] {
        registerUndo<&ZKAudioMixerTrack::setIsSolo>(_isSolo);
        _isSolo = isSolo;
        // One solo track silences others that are not solo, so updating this track alone would
        // leave the rest with a stale state.
        _mixer->updateAudibilityOfTracks();
    });
}

// Registers no undo and names no change kind, unlike the user's mute.
void ZKAudioMixerTrack::setIsApplicationMuted(bool isMuted) {
    if (isMuted == _isApplicationMuted)
        return;
    const ZKAudioMixer::Edit edit(_mixer);
    _isApplicationMuted = isMuted;
    updateIsAudible();
}

void ZKAudioMixerTrack::setIsSelectedForExport(bool isSelected) {
    const ZKAudioMixer::Edit edit(_mixer);
    _isSelectedForExport = isSelected;
    updateIsAudible();
}

void ZKAudioMixerTrack::updateIsAudible() {
    const bool isAudible = computeIsAudible();
    if (isAudible == _isAudible)
        return;
    const ZKAudioMixer::Edit edit(_mixer);
    resetEffects();
    const bool isHeard = _mixer && _mixer->isDeviceRunning();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // Posted before _isAudible changes, while the pause below is posted after it. A listener that
    // is called at once and asks isAudible() gets false both times.
    if (isHeard && isAudible)
        center->postNotification(ZKAudioMixer::getWillResumeProcessingNotificationName(), this, nullptr, ZKPostNow);
    _isAudible = isAudible;
    if (isHeard && !isAudible)
        center->postNotification(ZKAudioMixer::getDidPauseProcessingNotificationName(), this, nullptr, ZKPostNow);
}

// The first case that applies decides. An export looks at the choice of tracks first, and solo
// does not count there. Otherwise solo, invisible and permanently processed tracks are heard even
// when muted, and the rest only if nothing mutes them and no track is solo.
bool ZKAudioMixerTrack::computeIsAudible() const {
    const int32_t mode = _mixer ? _mixer->getRecordingMode() : ZKAudioMixer::NoRecording;
    if (mode == ZKAudioMixer::MixdownRecording || mode == ZKAudioMixer::TrackRecording)
        return isHeardInExport([](const ZKAudioMixerTrack* track) { return track->_isSelectedForExport; },
                               mode == ZKAudioMixer::MixdownRecording);
    const bool isProcessedPermanently = _mixer && _mixer->getPermanentlyProcessedTrack() == this;
    if (_isSolo || _isInvisible || isProcessedPermanently)
        return true;
    return !_isMuted && !_isApplicationMuted && !(_mixer && _mixer->hasSoloTrack());
}

namespace {

template <class Test>
bool hasTrack(ZKAudioMixer* mixer, Test&& test) {
    return mixer && std::ranges::any_of(*mixer->getTracks(), [&](ZKObject* object) {
               return test(static_cast<const ZKAudioMixerTrack*>(object));
           });
}

} // namespace

// A chosen track is heard even if it is muted. When tracks are written each by itself, an unmuted
// track is also heard if it feeds a chosen group, whose file would otherwise lack it.
bool ZKAudioMixerTrack::isHeardInExport(const IsChosen& isChosen, bool isMixdown) const {
    if (isChosen(this))
        return true;
    if (isMixdown)
        return isInMixdown(isChosen);
    return !_isMuted && hasTrack(_mixer, [&](const auto* group) { return isChosen(group) && reaches(group); });
}

// The track itself is left out because it reaches itself. Without countsGroups a chosen group
// further down does not count, only a chosen track that is no group.
bool ZKAudioMixerTrack::hasChosenMember(const IsChosen& isChosen, bool countsGroups) const {
    return hasTrack(_mixer, [&](const ZKAudioMixerTrack* member) {
        return member != this && (countsGroups || member->_type != ZKAudioMixerGroupTrack) && isChosen(member) &&
               member->reaches(this);
    });
}

// A chosen track is heard through its groups, and a group for which none of its tracks was chosen, with all of them.
bool ZKAudioMixerTrack::isInMixdown(const IsChosen& isChosen) const {
    // Take tracks A and B in group G. With only A chosen, G is heard because A passes through it,
    // even if G is muted. With only G chosen, A and B are heard unless muted. With G and A chosen,
    // B is silent, as G now has a chosen member.
    return hasChosenMember(isChosen, true) || (!_isMuted && hasTrack(_mixer, [&](const ZKAudioMixerTrack* group) {
               return isChosen(group) && reaches(group) && !group->hasChosenMember(isChosen, false);
           }));
}

// -- With the other tracks of a group

template <class Function>
void ZKAudioMixerTrack::forEachMember(Function&& function) {
    // Does nothing for other types, which is where the recursion through nested groups ends.
    if (_mixer && _type == ZKAudioMixerGroupTrack)
        for (ZKAudioMixerTrack* member : ZKEach<ZKAudioMixerTrack>(_mixer->getMemberTracksOfGroupTrack(this)))
            function(member);
}

void ZKAudioMixerTrack::changeIsMuted(bool isMuted) { setIsMutedWithMembers(isMuted); }

void ZKAudioMixerTrack::setIsMutedWithMembers(bool isMuted) {
    // A group that already has the wanted state returns here and leaves its members alone, even if
    // one of them was switched by itself.
    if (isMuted == _isMuted)
        return;
    const ZKAudioMixer::Edit edit(_mixer);
    forEachMember([isMuted](ZKAudioMixerTrack* member) { member->setIsMutedWithMembers(isMuted); });
    setIsMuted(isMuted);
}

void ZKAudioMixerTrack::changeIsSolo(bool isSolo) {
    if (isSolo == _isSolo)
        return;
    const ZKAudioMixer::Edit edit(_mixer);
    forEachMember([isSolo](ZKAudioMixerTrack* member) { member->setIsSoloWithMembers(isSolo); });
    // Must come before setIsSolo below, because the group counts its solo members and expects this
    // track to have its old state still.
    if (_mixer && _outGroupTrack)
        _outGroupTrack->updateSoloFromMemberTracks(isSolo);
    setIsSolo(isSolo);
}

// Goes down only. changeIsSolo sees to the groups above, once, for the track whose button was
// used.
void ZKAudioMixerTrack::setIsSoloWithMembers(bool isSolo) {
    if (isSolo == _isSolo)
        return;
    const ZKAudioMixer::Edit edit(_mixer);
    forEachMember([isSolo](ZKAudioMixerTrack* member) { member->setIsSoloWithMembers(isSolo); });
    setIsSolo(isSolo);
}

// Comes before the member changes. With the last solo member the group's solo ends.
void ZKAudioMixerTrack::updateSoloFromMemberTracks(bool isSolo) {
    ZKAssert(_type == ZKAudioMixerGroupTrack);
    int32_t soloMemberCount = 0;
    forEachMember([&](ZKAudioMixerTrack* member) { soloMemberCount += member->isSolo(); });
    // The member being switched off is still in the count. With A and B solo, switching A off
    // finds 2 and the group stays solo; switching B off then finds 1 and the group's solo ends. A
    // group that is not solo does not become so by a member's being switched off.
    const bool isSoloNow = isSolo || (soloMemberCount > 1 && _isSolo);
    if (isSoloNow == _isSolo)
        return;
    // Again before this group's own change, so that the next group up counts it with its old
    // state.
    if (_outGroupTrack)
        _outGroupTrack->updateSoloFromMemberTracks(isSoloNow);
    setIsSolo(isSoloNow);
}
