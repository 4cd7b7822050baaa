/*
 * Connects the mixer track with the processor, takes the melody's wave segments into the processor
 * and out of it, and decides whether they follow the play time or stop. setMixerTrack moves the
 * processor from the old mixer track to the new one, while _setMixerTrack exchanges the track and
 * its observer, with undo. A new title or channel format of the mixer track comes back through
 * observedObjectDidChange to the melody. Without a mixer track, syncPlaySegments hands the time on
 * unchanged.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Text/ZKString.h"

// How a track sounds: the processor plays the melody's wave segments, and the mixer track says whether they are heard.

// -- Mixer track

// Who only asks for it has changed nothing that the user could undo.
ZKAudioMixerTrack* SXTrack::getMixerTrack() {
    if (!_mixerTrack) {
        const ZKUndoPause pause(getUndoManager());
        setMixerTrack(ZKNew<ZKAudioMixerTrack>());
    }
    return _mixerTrack;
}

void SXTrack::_setMixerTrack(ZKAudioMixerTrack* mixerTrack) {
    registerUndo<&SXTrack::_setMixerTrack>(_mixerTrack);
    if (_mixerTrack)
        _mixerTrack->removeObserverForChangeNotifications(this);
    _mixerTrack = mixerTrack;
    if (_mixerTrack)
        _mixerTrack->addObserverForChangeNotifications(this);
    didChangeWithKind(mixerTrackWasExchangedKind());
}

void SXTrack::setMixerTrack(ZKAudioMixerTrack* mixerTrack) {
    // The old mixer track gives up the processor first, while the field still leads to it.
    if (_mixerTrack)
        _mixerTrack->setOutProcessor(nullptr);
    _setMixerTrack(mixerTrack);
    if (!_mixerTrack)
        return;
    adaptMixerTrackToMelody();
    _mixerTrack->setOutProcessor(_processor);
}

void SXTrack::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    if (sender == _mixerTrack && _melody) {
        if (kind == ZKAudioMixerTrack::getChannelFormatChangeKind())
            for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(_melody->getAllWaveSegments()))
                waveSegment->syncPlaySegment();
        ZKString* title = _mixerTrack->getTitle();
        // adaptMixerTrackToMelody sets the title to getName() while this track observes it. The
        // comparison ends that circle, so only a title that differs is passed on to the melody.
        if (kind == ZKAudioMixerTrack::getTitleChangeKind() && title && !title->isEqual(getName()))
            setName(title);
    }
    Inherited::observedObjectDidChange(sender, kind);
}

// -- Play chain. Only what has changed it is taken back: a segment that was there before stays.

void SXTrack::_addWaveSegmentToPlayChain(SXWaveSegment* waveSegment) {
    if (!_processor->addSegment(waveSegment->getPlaySegment()))
        return;
    // Undo and redo call these two methods in turn, as each registers the other.
    registerUndo<&SXTrack::_removeWaveSegmentFromPlayChain>(waveSegment);
    didChangeWithKind(playChainDidChangeKind());
}

void SXTrack::_removeWaveSegmentFromPlayChain(SXWaveSegment* waveSegment) {
    if (!_processor->removeSegment(waveSegment->getPlaySegment()))
        return;
    registerUndo<&SXTrack::_addWaveSegmentToPlayChain>(waveSegment);
    didChangeWithKind(playChainDidChangeKind());
}

void SXTrack::rebuildPlayChain() {
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(_melody ? _melody->getAllWaveSegments() : nullptr))
        _addWaveSegmentToPlayChain(waveSegment);
}

void SXTrack::syncPlaySegments(ZKAudioTimeStamp* timeStamp) {
    const ZKAudioMixer* mixer = _mixerTrack ? _mixerTrack->getMixer() : nullptr;
    const int32_t recordingMode = mixer ? mixer->getRecordingMode() : ZKAudioMixer::NoRecording;
    // Neither mode can come up without a mixer, which is found through _mixerTrack, so that is not
    // null inside.
    if (recordingMode == ZKAudioMixer::MixdownRecording || recordingMode == ZKAudioMixer::TrackRecording) {
        if (!_mixerTrack->isAudible()) // also one that is in the files through its group
            timeStamp = nullptr;
    } else if (_mixerTrack && !_mixerTrack->isCapturing() && !_mixerTrack->isSelectedForExport()) {
        // If track A is solo and B is not, B is outdone and its segments get null. While B is
        // capturing or selected for export, this branch is not entered and B keeps its time.
        const bool isOutdone = mixer && mixer->hasSoloTrack() && !_mixerTrack->isSolo();
        if (_mixerTrack->isMuted() || _mixerTrack->isApplicationMuted() || isOutdone)
            timeStamp = nullptr;
    }
    // Runs with null too, as the segments have to be told to stop.
    for (SXPlaySegStruct* segment : _processor->getSegments())
        segment->follow(timeStamp);
}
