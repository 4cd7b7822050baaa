/*
 * Connects the tracks and the click with the mixer, the playback segments, MIDI output and
 * recorded files. The mixer is made on first request, unless an archive brought one, and takes its
 * tracks in the order of getMixerTracks. Most of the other methods pass a call on to each track,
 * and they ask first whether it has a mixer track or a melody.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXArrangementPlayer.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Processing/ZKAudioFilePlayer.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"

// How the tracks sound together, and what they record.

ZKRef<ZKAudioFilePlayer> SXArrangement::newFilePlayer() { return ZKNew<SXArrangementPlayer>(); }

void SXArrangement::setupAudioMixer() {
    // An existing mixer, such as a decoded one, is kept as it is, so calling this repeatedly does
    // no harm.
    if (_audioMixer)
        return;
    _audioMixer = ZKNew<ZKAudioMixer>();
    _audioMixer->setFilePlayer(newFilePlayer());
    _audioMixer->setSuperobject(this);
    _audioMixer->_addAux(ZKNew<ZKAudioMixerAux>());
    for (ZKAudioMixerTrack* mixerTrack : ZKEach<ZKAudioMixerTrack>(getMixerTracks()))
        _audioMixer->_addTrack(mixerTrack);
}

ZKAudioMixer* SXArrangement::getAudioMixer() {
    setupAudioMixer();
    return _audioMixer;
}

// The click comes first.
ZKList* SXArrangement::getMixerTracks() const {
    ZKList* mixerTracks = ZKList::createWithObjects(_timeTrack->getMixerTrack());
    for (SXTrack* track : _tracks)
        mixerTracks->addObject(track->getMixerTrack());
    return mixerTracks;
}

void SXArrangement::updateMixerTrackOrder() {
    // Without a mixer there is nothing to sort: setupAudioMixer adds the tracks in this same
    // order.
    if (_audioMixer)
        _audioMixer->setTrackOrder(getMixerTracks());
}

// A track that nobody has mixed is audible, and needs no mixer track for that.
void SXArrangement::setAudibleTracks(ZKList* tracks) {
    // Null makes all tracks audible. With tracks A, B, C and a list of B alone, A and C are muted,
    // while B is touched only if it already has a mixer track.
    for (SXTrack* track : _tracks) {
        const bool isMuted = tracks && !tracks->containsObjectIdenticalTo(track);
        if (isMuted || track->hasMixerTrack())
            track->getMixerTrack()->setIsApplicationMuted(isMuted);
    }
}

// -- Playback

void SXArrangement::syncPlaySegments(ZKAudioTimeStamp* timeStamp) {
    // Pending melody updates are flushed before the segments are synced, and only when there is a
    // time stamp. Without one the segments still get the call, with null.
    if (timeStamp)
        SXMelody::flushPendingUpdates();
    for (SXTrack* track : _tracks)
        track->syncPlaySegments(timeStamp);
    _timeTrack->getClickPlaySegment()->follow(timeStamp);
}

void SXArrangement::resetProcessors() {
    for (const SXTrack* track : _tracks)
        if (track->hasMixerTrack())
            track->getProcessor()->reset();
    // The click is reset only while audible; the tracks above are reset even when muted.
    if (_timeTrack->hasMixerTrack() && _timeTrack->getMixerTrack()->isAudible())
        _timeTrack->getClickProcessor()->reset();
}

void SXArrangement::setClickActive(bool isActive) {
    _timeTrack->getClickPlaySegment()->change([&](SXPlaySegment& segment) { segment.isEnabled = isActive; });
    post("ArrangementClickStateDidChangeNotification");
}

// A melody without a destination is given one, which the user hasn't done.
void SXArrangement::updateMidiSenders() {
    const ZKUndoPause pause(getUndoManager());
    // A track without a melody loses its sender, just as one whose melody shouldn't send, so a
    // call after a change brings all tracks up to date.
    for (SXTrack* track : _tracks)
        if (track->getMelody() && track->getMelody()->getMidiOutput()->shouldSendMidi())
            track->createMidiSender();
        else
            track->removeMidiSender();
}

void SXArrangement::finishMidiRefresh() {
    for (const SXTrack* track : _tracks)
        if (track->getMelody())
            track->getMelody()->getMidiOutput()->finishMidiRefresh();
}

void SXArrangement::removeMidiSenders() {
    for (SXTrack* track : _tracks)
        track->removeMidiSender();
}

// -- Recording

ZKList* SXArrangement::getTracksWithRecordedFiles() const {
    ZKRef<ZKList> tracks = ZKNew<ZKList>();
    // The mixer track is asked for only where one exists; a track without one is left out.
    for (SXTrack* track : _tracks)
        if (track->hasMixerTrack() && track->getMixerTrack()->hasRecordedSoundFiles())
            tracks->addObject(track);
    return tracks.autorelease();
}

bool SXArrangement::hasRecordedFiles() const { return getTracksWithRecordedFiles()->getCount() > 0; }

void SXArrangement::insertRecordedFiles(int32_t gridQuanta, bool determinesTempo) {
    // The list is gathered once, before anything is inserted, so the count below stays the same
    // for each track. With two recorded tracks neither determines the tempo; with one, the
    // caller's wish holds.
    const ZKRef<ZKList> tracks = getTracksWithRecordedFiles();
    // Recordings made together may differ in their tempos.
    for (SXTrack* track : ZKEach<SXTrack>(tracks))
        track->insertRecordedFiles(gridQuanta, determinesTempo && tracks->getCount() == 1);
}
