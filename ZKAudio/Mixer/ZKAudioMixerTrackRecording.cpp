/*
 * Opens and closes the file that a track records into, as the mixer's recording mode and the time
 * manager's play state demand. updateRecordingState compares the wanted mode with the current one
 * and, where they differ, closes the old recording before it opens the next. A closed recording
 * passes its sound file to _recordedFiles, from which takeRecordedSoundFile gives them out, oldest
 * first. A path set on the track is used as it stands; otherwise a free numbered name is looked
 * for in the mixer's recording directory.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerDelegate.h"
#include "ZKAudio/Mixer/ZKAudioMixerRecording.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/SoundFiles/ZKKnownSoundFiles.h"
#include "ZKAudio/SoundFiles/ZKRecordingProblem.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKTakeInfo.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/Files/ZKVisibleFileName.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// What a track records into files: its input while it is armed, or its output for an export.

void ZKAudioMixerTrack::setIsRecording(bool isRecording) {
    // An undo calls this same setter with the former value, so it opens or closes the file too.
    ZKAudioMixer::edit(_mixer, this, getRecordingChangeKind(), [&] {
        registerUndo<&ZKAudioMixerTrack::setIsRecording>(_isRecording);
        _isRecording = isRecording;
    });
    updateRecordingState();
}

// While the mode stays the same, the open file simply goes on. Title, path and channel count are
// read only when a file is opened, so a change of them counts from the next file on.
void ZKAudioMixerTrack::updateRecordingState() {
    updateIsAudible();
    const int32_t mode = getWantedRecordingMode();
    if (mode == _currentRecordingMode)
        return;
    closeRecordingFile();
    if (mode != ZKAudioMixer::NoRecording)
        openRecordingFile(mode);
}

int32_t ZKAudioMixerTrack::getWantedRecordingMode() const {
    const ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    // About to play counts like playing, so that the file can be open before playback has begun.
    if (!_mixer || !(timeManager->isPlaying() || timeManager->isGoingToPlay()))
        return ZKAudioMixer::NoRecording;
    const int32_t mode = _mixer->getRecordingMode();
    // Each mode asks for its own condition: punching in needs a track that records its input, an
    // export needs a track that is selected for it. With another mode of the mixer the answer is
    // NoRecording.
    const bool isWanted = (mode == ZKAudioMixer::PunchRecording && recordsInput()) ||
                          (mode == ZKAudioMixer::TrackRecording && _isSelectedForExport);
    return isWanted ? mode : ZKAudioMixer::NoRecording;
}

namespace {

// The musician is about to play.
void tellThatNothingIsRecorded(ZKString* title, ZKFilePath* path, ZKString* reason) {
    ZKString* message = ZKString::createWithFormatString(
        ZKLocalizedString("\"%@\" is not being recorded.\n\n%@", "AudioMixer"), title, reason);
    ZKRecordingProblem{message, ZKLocalizedString("These tracks are not being recorded: %@", "AudioMixer"), title,
                       reason}
        .post(path);
}

} // namespace

// Whenever this gives up, _currentRecordingMode stays NoRecording, so the next
// updateRecordingState sees a difference again and makes another try.
void ZKAudioMixerTrack::openRecordingFile(int32_t mode) {
    if (!_mixer->getDevice())
        return ZKLog("Track: Cannot record, no device or mixer set.");
    ZKFilePath* path = getRecordingFilePath();
    if (!path)
        return ZKLog("Track: Cannot record, no path set.");
    const bool isOfInput = mode == ZKAudioMixer::PunchRecording;
    const ZKAudioMixer::Edit edit(_mixer);
    try {
        // The input has its own channel count, which may differ from the channel format of the
        // track's output.
        _recording = std::make_shared<ZKAudioMixerRecording>(_mixer, path, isOfInput ? _inChannelCount : _channelFormat,
                                                             isOfInput);
        _currentRecordingMode = mode;
    } catch (ZKException* exception) {
        ZKLog("Canot open soundfile for recording (%s)", exception->getReason());
        // A failed input is told at once and for this track, while a failed export is left with
        // the mixer as a reason.
        if (isOfInput)
            tellThatNothingIsRecorded(_title, path, exception->getReason());
        else
            _mixer->setRecordingFailure(exception->getReason());
    }
}

void ZKAudioMixerTrack::closeRecordingFile() {
    std::shared_ptr<ZKAudioMixerRecording> recording;
    {
        // Only the hand-over lies within the edit. Finishing, telling the delegate and closing
        // come after its scope has ended.
        const ZKAudioMixer::Edit edit(_mixer);
        // The move leaves _recording empty, so a second call ends at the null check below, and
        // getRecordingSoundFile already answers null while the delegate is told. The delegate
        // therefore gets the file as an argument.
        recording = std::move(_recording);
        _currentRecordingMode = ZKAudioMixer::NoRecording;
    }
    if (!recording)
        return;
    recording->finish();
    if (ZKAudioMixerDelegate* delegate = _mixer ? _mixer->getDelegate() : nullptr)
        delegate->mixerTrackDidFinishRecording(_mixer, this, recording->getSoundFile());
    recording->close();
    // Without samples the files on disk go, but the sound file object lives on and may still be
    // kept as an empty take.
    if (recording->getSoundFile()->getSampleCount() == 0)
        recording->deleteFiles();
    keepRecordedFile(*recording);
}

void ZKAudioMixerTrack::keepRecordedFile(const ZKAudioMixerRecording& recording) {
    ZKSoundFile* soundFile = recording.getSoundFile();
    // An empty take is kept only when the track chose the name itself; with a path that was set,
    // nothing is added.
    if (soundFile->getSampleCount() == 0) {
        if (!_recordingFilePath)
            _recordedFiles.add(soundFile); // a take without a time, which only tells that the track was armed
        return;
    }
    // The take info has to be in the sound file before it is listed, because keepsRecording finds
    // a finished take by the path in that info.
    recording.getTakeInfo().putInto(soundFile);
    _recordedFiles.add(soundFile);
}

ZKSoundFile* ZKAudioMixerTrack::getRecordingSoundFile() const {
    return _recording ? _recording->getSoundFile() : nullptr;
}

float ZKAudioMixerTrack::takeRecordedPeakLevel() { return _recording ? _recording->takePeakLevel() : 0; }

bool ZKAudioMixerTrack::hasRecordedSoundFiles() const { return _recordedFiles.getCount() > 0; }

// Covers the file being written and the finished ones that nobody has fetched yet with
// takeRecordedSoundFile.
bool ZKAudioMixerTrack::keepsRecording(ZKFilePath* path) const {
    const auto isThere = [path](const ZKSoundFile* file) { return ZKIsSameFile(ZKTakeInfo::of(file).path, path); };
    return (_recording && _recording->isWrittenTo(path)) || std::ranges::any_of(_recordedFiles, isThere);
}

ZKSoundFile* ZKAudioMixerTrack::takeRecordedSoundFile() {
    // The reference keeps the file alive when the list lets go of it; autorelease then hands it to
    // the caller. An empty list gives null.
    ZKRef<ZKSoundFile> soundFile = _recordedFiles.getFirst();
    if (soundFile)
        _recordedFiles.removeAtIndex(0);
    return soundFile.autorelease();
}

// -- Where a recording goes

ZKFilePath* ZKAudioMixerTrack::getRecordingFilePath() const {
    return _recordingFilePath ? _recordingFilePath.get() : findFreeRecordingFilePath();
}

namespace {

/// Also by what belongs to a sound that was deleted, such as the analysis "Title_1.wav.sxd": the new one would get it.
/// And by a take that a song still plays, though its file was moved away or its disk was taken out.
bool isNameTaken(ZKFilePath* path) {
    if (path->isFile() || ZKKnownSoundFiles::contains(path))
        return true;
    ZKString* name = path->getLastPathComponent();
    ZKFilePath* directory = path->getDirectory();
    // The name includes its extension, so "Title_1.wav.sxd" blocks "Title_1.wav", but
    // "Title_10.wav" does not.
    for (ZKFilePath* other : ZKEach<ZKFilePath>(directory ? directory->getDirectoryContent() : nullptr))
        if (other->getLastPathComponent()->hasPrefix(name))
            return true;
    return false;
}

} // namespace

// The first of "Title_1.wav", "Title_2.wav" ... that is free.
ZKFilePath* ZKAudioMixerTrack::findFreeRecordingFilePath() const {
    constexpr int32_t greatestNumber = 99998;
    ZKFilePath* directory = _mixer ? _mixer->getRecordingDirectory() : nullptr;
    if (!directory)
        return nullptr;
    if (!directory->isDirectory())
        ZKLog("No Dir");
    if (!directory->getPosixPath())
        ZKLog("No posixPath");
    // A track without a title, or with one that leaves no visible name, records into
    // "Soundfile_1", "Soundfile_2" and so on.
    ZKString* name = _title ? ZKGetVisibleFileName(ZKFilePath::createFileNameFromString(_title)) : nullptr;
    if (!name || name->getLength() == 0)
        name = "Soundfile"_zk;
    ZKFileType* fileType = ZKSoundFile::getFileTypeForFormat(_mixer->getRecordingFileFormat());
    ZKString* extension = fileType ? fileType->getExtension() : nullptr;
    for (int32_t number = 1; number <= greatestNumber; ++number) {
        ZKFilePath* path =
            directory->getPathToFileWithNameAndType(ZKString::createWithFormat("%@_%i", name, number), extension);
        // A path that cannot be made ends the search as well, and the caller gets null just as
        // when all numbers are taken.
        if (!path || !isNameTaken(path))
            return path;
    }
    return nullptr;
}
