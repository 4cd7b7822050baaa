/*
 * Sets and tells the routing of a track: its device inputs, its output and its aux sends. The
 * output has three layers, of which the main output comes before the group and the group before
 * the device channels; the lower ones keep their values while a higher one is in force. Groups may
 * feed other groups, so a new group is first checked for a circle. A send keeps its gain and its
 * off switch in one number, whose sign is the switch.
 */
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

// Where a track gets its sound from in the device, and where it goes: to outputs, to a group and to the auxes.

namespace {

// A text that tells no channel leaves both as they are.
void readChannels(ZKString* string, int32_t& first, int32_t& count) {
    const int32_t toldChannel = string ? ZKAudioMixer::getFirstChannelOfStringValue(string) : -1;
    if (toldChannel < 0)
        return;
    first = toldChannel;
    // More than two channels are cut to two.
    count = std::min(ZKAudioMixer::getChannelCountOfStringValue(string), 2);
}

} // namespace

// -- Input

void ZKAudioMixerTrack::setInChannels(int32_t first, int32_t count) {
    ZKAudioMixer::edit(_mixer, this, getInChangeKind(), [&] {
        // The text holds first channel and count together, so one undo step brings back both.
        registerUndo<&ZKAudioMixerTrack::setInChannelStringValue>(getInChannelStringValue());
        _inFirstChannel = first;
        // A count of 0 becomes 1, and one of 5 becomes 2.
        _inChannelCount = std::clamp(count, 1, 2);
    });
}

void ZKAudioMixerTrack::setInChannelStringValue(ZKString* string) {
    int32_t first = _inFirstChannel;
    int32_t count = _inChannelCount;
    readChannels(string, first, count);
    setInChannels(first, count);
}

ZKString* ZKAudioMixerTrack::getInChannelStringValue() const {
    return ZKAudioMixer::getStringValueOfChannels(_inFirstChannel, _inChannelCount);
}

void ZKAudioMixerTrack::setDefaultInput(int32_t channel) {
    if (_type != ZKAudioMixerAudioTrack)
        return;
    const ZKAudioMixer::Edit edit(_mixer);
    _inChannelCount = _channelFormat;
    // Integer division rounds down to a multiple of the channel count: with two channels, channel
    // 5 gives 5 / 2 * 2 = 4, so the track takes 4 and 5. With one channel it stays 5.
    _inFirstChannel = channel / _inChannelCount * _inChannelCount;
}

// -- Output

void ZKAudioMixerTrack::setIsRoutedToMainOut(bool isRoutedToMainOut) {
    ZKAudioMixer::edit(_mixer, this, getOutChangeKind(), [&] {
        registerUndo<&ZKAudioMixerTrack::setIsRoutedToMainOut>(_isRoutedToMainOut);
        _isRoutedToMainOut = isRoutedToMainOut;
        updateIsAudible();
    });
}

void ZKAudioMixerTrack::setOutChannels(int32_t first, int32_t count) {
    ZKAudioMixer::edit(_mixer, this, getOutChangeKind(), [&] {
        _outFirstChannel = first;
        _outChannelCount = count;
        _isRoutedToMainOut = false;
    });
}

void ZKAudioMixerTrack::setOutGroupTrack(ZKAudioMixerTrack* groupTrack) {
    // Also refuses the track itself as its group, since reaches is true at once for the same
    // track. A null group passes and takes the track out of its group.
    if (groupTrack && groupTrack->reaches(this))
        return ZKLog("Cannot route %s to %s: the sound would go in a circle.", _title, groupTrack->getTitle());
    ZKAudioMixer::edit(_mixer, this, getOutChangeKind(), [&] {
        // Has to come before goThroughGroup, which overwrites the former group.
        registerUndo<&ZKAudioMixerTrack::setOutGroupTrack>(_outGroupTrack);
        goThroughGroup(groupTrack);
    });
}

// A track that is played solo takes its solo along: else nobody would hear it.
void ZKAudioMixerTrack::goThroughGroup(ZKAudioMixerTrack* groupTrack) {
    // Without this, a solo track set to the group it already has would report its solo as gone and
    // come back.
    if (groupTrack == _outGroupTrack)
        return;
    if (_isSolo && _outGroupTrack)
        _outGroupTrack->updateSoloFromMemberTracks(false);
    // Changes between the two reports: the old group hears of the loss while the track is still
    // its member, the new one hears of the solo when the track has already joined.
    _outGroupTrack = groupTrack;
    if (_isSolo && groupTrack)
        groupTrack->updateSoloFromMemberTracks(true);
}

// Ends also where a damaged archive has made a circle.
bool ZKAudioMixerTrack::reaches(const ZKAudioMixerTrack* other) const {
    // Follows the groups with two pointers, of which halfway moves at every second step. In a
    // circle the faster one catches up. With A to B, B to C and C back to B, track goes to B, C
    // and B, while halfway has come to B: they meet, and a track outside the circle is not
    // reached.
    const ZKAudioMixerTrack* halfway = this;
    bool isHalfwayNext = false;
    for (const ZKAudioMixerTrack* track = this; track != other; isHalfwayNext = !isHalfwayNext) {
        track = track->_outGroupTrack;
        if (isHalfwayNext)
            halfway = halfway->_outGroupTrack;
        if (!track || track == halfway)
            return false;
    }
    return true;
}

void ZKAudioMixerTrack::setOutChannelStringValue(ZKString* string) {
    // "Main" is tested first, so a group with that title cannot be chosen by this text.
    const bool isMain = string && string->isEqual("Main"_zk);
    ZKAudioMixerTrack* groupTrack = _mixer && !isMain ? _mixer->getGroupTrackWithTitle(string) : nullptr;
    if (groupTrack && groupTrack->reaches(this))
        return ZKLog("Cannot route %s to %s: the sound would go in a circle.", _title, string);
    ZKAudioMixer::edit(_mixer, this, getOutChangeKind(), [&] {
        // Undo steps run from the last to the first. For a track in a group, the device channels
        // come back first, then the group by its title, and at the end the very group object,
        // which settles the matter when the title failed or matched another group.
        if (_outGroupTrack) // its title may be missing, or there twice
            registerUndo<&ZKAudioMixerTrack::setOutGroupTrack>(_outGroupTrack);
        registerUndo<&ZKAudioMixerTrack::setOutChannelStringValue>(getOutChannelStringValue());
        if (_isRoutedToMainOut || _outGroupTrack) // behind these it keeps the outputs that it had before
            registerUndo<&ZKAudioMixerTrack::setOutChannelStringValue>(
                ZKAudioMixer::getStringValueOfChannels(_outFirstChannel, _outChannelCount));
        _isRoutedToMainOut = isMain;
        goThroughGroup(groupTrack);
        // When the text is neither "Main" nor a group and tells no channel, the track leaves both
        // and returns to the channels it had.
        if (!isMain && !groupTrack)
            readChannels(string, _outFirstChannel, _outChannelCount);
    });
}

ZKString* ZKAudioMixerTrack::getOutChannelStringValue() const {
    if (_isRoutedToMainOut)
        return "Main"_zk;
    if (_outGroupTrack)
        return _outGroupTrack->getTitle();
    return ZKAudioMixer::getStringValueOfChannels(_outFirstChannel, _outChannelCount);
}

// -- Sends

float ZKAudioMixerTrack::getAuxSend(int32_t index) const {
    // An index without a send reads as silence, and setAuxSend ignores it.
    return index >= 0 && index < _auxSends->getCount() ? *_auxSends->getElementAtIndex<float>(index) : 0;
}

void ZKAudioMixerTrack::setAuxSend(float value, int32_t index) {
    if (index >= 0 && index < _auxSends->getCount())
        _auxSends->replaceElementAtIndex(&value, index);
}

// A stored -0.5 is a send with gain 0.5 that is switched off.
float ZKAudioMixerTrack::getAuxGainFloatValueAtIndex(int32_t index) const { return std::fabs(getAuxSend(index)); }

void ZKAudioMixerTrack::setAuxGainFloatValueAtIndex(float gain, int32_t index) {
    ZKAudioMixer::edit(_mixer, this, getAuxGainChangeKind(), [&] {
        const float formerGain = getAuxGainFloatValueAtIndex(index);
        const bool isOff = getAuxSend(index) < 0;
        // A send at -0.5 that is set to 0 becomes -0, which is not below 0, so the switch is lost.
        // Registered first, this step is undone last: the gain returns to 0.5, and then the switch
        // makes it -0.5.
        if (gain == 0 && isOff) // which a silent send doesn't know
            registerUndo<&ZKAudioMixerTrack::setIsAuxBypassingAtIndex>(true, index);
        if (gain != formerGain)
            registerUndo<&ZKAudioMixerTrack::setAuxGainFloatValueAtIndex>(formerGain, index);
        setAuxSend(isOff ? -gain : gain, index);
    });
}

// Where nothing is sent, there is nothing to be switched off.
void ZKAudioMixerTrack::setIsAuxBypassingAtIndex(bool isBypassing, int32_t index) {
    ZKAudioMixer::edit(_mixer, this, getAuxBypassChangeKind(), [&] {
        const float gain = getAuxGainFloatValueAtIndex(index);
        // A gain of 0 has no sign that could hold the switch.
        if (gain == 0 || isBypassing == isAuxBypassingAtIndex(index))
            return;
        registerUndo<&ZKAudioMixerTrack::setIsAuxBypassingAtIndex>(!isBypassing, index);
        setAuxSend(isBypassing ? -gain : gain, index);
    });
}

// Needs the mixer, so the track must have been given one before.
void ZKAudioMixerTrack::updateAuxSendCount() { _auxSends->setCount(_mixer->getNumberOfAuxs()); }

void ZKAudioMixerTrack::insertAuxSendAtIndex(int32_t index) {
    const float silence = 0;
    // An index past the end appends the send.
    _auxSends->insertElementAtIndex(&silence, std::min(index, _auxSends->getCount()));
}

void ZKAudioMixerTrack::removeAuxSendAtIndex(int32_t index) {
    if (index >= _auxSends->getCount())
        return;
    // An undo makes the send anew, and then does these from the last to the first.
    if (const float gain = getAuxGainFloatValueAtIndex(index); gain > 0) {
        // The order matters: undone last, the switch finds the gain already restored. On a send
        // that is still 0, it would do nothing.
        registerUndo<&ZKAudioMixerTrack::setIsAuxBypassingAtIndex>(isAuxBypassingAtIndex(index), index);
        registerUndo<&ZKAudioMixerTrack::setAuxGainFloatValueAtIndex>(gain, index);
    }
    _auxSends->removeElementAtIndex(index);
}
