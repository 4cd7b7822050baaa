/*
 * Decides what the mixer records and with which settings. A mixdown needs two things at once: a
 * frame counter, which is there between startRecording() and stopRecording(), and the mode
 * MixdownRecording. Whoever changes one of them calls updateMixdown() afterwards, which opens or
 * closes the file to match. Tracks look after their own files and are merely told to update.
 * Fields are changed under an Edit, and file and sample formats fall back from the mixer's own
 * choice to the preferences and then to fixed values.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerDelegate.h"
#include "ZKAudio/Mixer/ZKAudioMixerRecording.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

// What a mixer records: its mixdown, and how its tracks record.

void ZKAudioMixer::setRecordingMode(int32_t mode) {
    {
        // The braces end this edit before tracks and mixdown are updated. Those come before the
        // change is told, so that observers find the recording already in its new state.
        const Edit edit(this);
        _recordingMode = mode;
    }
    updateRecordingOfTracks();
    updateMixdown();
    didChangeWithKind(getRecordingModeChangeKind());
}

void ZKAudioMixer::updateRecordingOfTracks() {
    for (ZKAudioMixerTrack* track : _tracks)
        track->updateRecordingState();
}

// Tracks are updated even if the mode is NoRecording already. Otherwise setRecordingMode() updates
// them once more, now with the new mode, and closes the mixdown.
void ZKAudioMixer::transportDidStop() {
    updateRecordingOfTracks();
    if (_recordingMode != NoRecording)
        setRecordingMode(NoRecording);
}

// Leaves mode and frame counter as they are, so a later updateMixdown() may open a new mixdown.
void ZKAudioMixer::finishRecordings() {
    closeMixdown();
    for (ZKAudioMixerTrack* track : _tracks)
        track->closeRecordingFile();
}

// -- Mixdown

void ZKAudioMixer::startRecording() {
    const Edit edit(this);
    // A new counter starts at 0; that it exists is what marks the recording as started.
    _recordedFrames = std::make_shared<int64_t>(0);
    updateMixdown();
}

void ZKAudioMixer::stopRecording() {
    {
        const Edit edit(this);
        _recordedFrames = nullptr;
    }
    updateMixdown();
}

void ZKAudioMixer::updateMixdown() {
    // With a mixdown already open and both conditions met nothing happens, so repeated calls do
    // not begin the file anew.
    if (!_recordedFrames || _recordingMode != MixdownRecording)
        closeMixdown();
    else if (!_mixdown)
        openMixdown();
}

void ZKAudioMixer::openMixdown() {
    if (!_recordingFilePath)
        return ZKLog("Mixer: Cannot record, no path set.");
    if (!_device)
        return ZKLog("Mixer: Cannot record, no device set.");
    const Edit edit(this);
    // If the constructor throws, _mixdown stays null, and the next updateMixdown() tries again.
    try {
        _mixdown = std::make_shared<ZKAudioMixerRecording>(this, _recordingFilePath, ZKAudioStereo, false);
    } catch (ZKException* exception) {
        setRecordingFailure(exception->getReason());
        ZKLog("Mixer: Cannot record, can't open soundfile for writing. %s", exception->getReason());
    }
}

void ZKAudioMixer::closeMixdown() {
    std::shared_ptr<ZKAudioMixerRecording> mixdown;
    {
        // The edit lasts just long enough to take the mixdown out of the mixer. Finishing and
        // closing the file happen after it, on the local pointer. The move leaves _mixdown null,
        // so a second call returns early.
        const Edit edit(this);
        mixdown = std::move(_mixdown);
    }
    if (!mixdown)
        return;
    mixdown->finish();
    mixdown->close();
}

ZKSoundFile* ZKAudioMixer::getRecordingSoundFile() const { return _mixdown ? _mixdown->getSoundFile() : nullptr; }

// -- Settings

void ZKAudioMixer::setRecordingFrameLimit(int32_t frames) {
    const Edit edit(this);
    _recordingFrameLimit = frames;
}

void ZKAudioMixer::setRecordsOnlyWhilePlaying(bool recordsOnlyWhilePlaying) {
    const Edit edit(this);
    _recordsOnlyWhilePlaying = recordsOnlyWhilePlaying;
}

bool ZKAudioMixer::canRecord() const {
    return !_recordsOnlyWhilePlaying || ZKAudioTimeManager::getDefaultTimeManager()->isPlaying();
}

void ZKAudioMixer::setIsPlayingThrough(bool isPlayingThrough) {
    const Edit edit(this);
    _isPlayingThrough = isPlayingThrough;
}

int32_t ZKAudioMixer::getRecordingFileFormat() const {
    return _recordingFileFormat != ZKSoundFileNoFormat ? _recordingFileFormat : getDefaultSoundFileFormat();
}

int32_t ZKAudioMixer::getRecordingSampleFormat() const {
    return _recordingSampleFormat != ZKAudioNoSampleFormat ? _recordingSampleFormat : getDefaultSoundFileSampleFormat();
}

int32_t ZKAudioMixer::getDefaultSoundFileFormat() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKString* name =
        preferences ? ZKCast<ZKString>(preferences->getObjectForKey("ZKAudioMixerDefaultSoundFileFormat"_zk)) : nullptr;
    // Without preferences or an entry, or with a name that yields no format, the answer is WAVE.
    const int32_t fileFormat = name ? ZKSoundFile::getFileFormatForTypeName(name) : ZKSoundFileNoFormat;
    return fileFormat != ZKSoundFileNoFormat ? fileFormat : ZKSoundFileWAVE;
}

int32_t ZKAudioMixer::getDefaultSoundFileSampleFormat() {
    if (ZKNumber* sampleFormat = getNumberPreference("ZKAudioMixerDefaultSoundFileSampleFormat"_zk))
        return sampleFormat->getIntValue();
    // Older preferences tell the number of bits.
    ZKNumber* bits = getNumberPreference("ZKAudioMixerDefaultSoundFileChannelFormat"_zk);
    // Without an entry it counts as 16 bits, and so does a number not listed, such as 20. 32 bits
    // mean float samples, not integers.
    switch (bits ? bits->getIntValue() : 16) {
    case 8: return ZKAudioInt8;
    case 24: return ZKAudioInt24;
    case 32: return ZKAudioFloat32;
    default: return ZKAudioInt16;
    }
}

// -- Punch range

void ZKAudioMixer::setPunchInTimeStamp(ZKAudioTimeStamp* timeStamp) {
    const Edit edit(this);
    // A time stamp without valid song time removes the old punch point too, as null does, but null
    // is not logged.
    _punchInTimeStamp = timeStamp && timeStamp->isSongTimeValid() ? timeStamp : nullptr;
    if (timeStamp && !_punchInTimeStamp)
        ZKLog("ZKAudioMixer::setPunchInTimeStamp(): song time is required to be valid.");
}

void ZKAudioMixer::setPunchOutTimeStamp(ZKAudioTimeStamp* timeStamp) {
    const Edit edit(this);
    _punchOutTimeStamp = timeStamp && timeStamp->isSongTimeValid() ? timeStamp : nullptr;
    if (timeStamp && !_punchOutTimeStamp)
        ZKLog("ZKAudioMixer::setPunchOutTimeStamp(): song time is required to be valid.");
}

bool ZKAudioMixer::hasPunchRange() const {
    constexpr double shortestRange = 0.1; // seconds
    if (_punchInTimeStamp && _punchOutTimeStamp)
        return _punchOutTimeStamp->getSongTime() - _punchInTimeStamp->getSongTime() > shortestRange;
    return _punchInTimeStamp || _punchOutTimeStamp;
}
