// Recording into the tracks of the current arrangement: whether, from where to where, and into which folder.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Preferences/SXRecordingDirectory.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

// -- The folder

ZKFilePath* SXSonopticApplication::getRecordingFolderForDocument(ZKFilePath* documentPath) {
    // The path must be non-null and have a directory. The folder's name is the document's last
    // path component with " Audio" behind it, so "Song" gives "Song Audio" in the same directory.
    ZKAssert(documentPath);
    ZKFilePath* directory = documentPath->getDirectory();
    ZKAssert(directory);
    return directory->getPathToFileWithName(
        ZKString::createWithFormat("%@ Audio", documentPath->getLastPathComponent()));
}

// Beside the arrangement, or where the user wants what has no file yet.
ZKFilePath* SXSonopticApplication::getRecordingFolder() {
    // An arrangement that was never saved has no place beside it, so the folder comes from the
    // preferences. The result is null when nothing usable is stored there, and callers must test
    // for it.
    SXArrangementDocument* document = getCurrentDocument();
    if (!_currentArrangement || !document || !document->getFilePath()) {
        ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
        return ZKCast<ZKFilePath>(preferences ? preferences->getObjectForKey("SXDefaultRecordingDirectory"_zk)
                                              : nullptr);
    }
    ZKFilePath* folder = getRecordingFolderForDocument(document->getFilePath());
    // A plain file may already hold the name the folder needs. The user is told, and the null
    // makes setRecording stop before it touches the mixer.
    if (folder->isFile()) {
        runAlertPanel(ZKLocalizedString("Recording", "Application"),
                      ZKString::createWithFormatString(
                          ZKLocalizedString("We already have a file called %@ next to the arrangement. Please save the "
                                            "arrangement under a different name or into a different folder.",
                                            "Application"),
                          folder->getLastPathComponent()));
        return nullptr;
    }
    // Asking for the folder also creates it on disk, so call this only when something is about to
    // be recorded.
    if (!folder->isDirectory())
        folder->createDirectory();
    return folder;
}

// -- Recording

bool SXSonopticApplication::canRecord() {
    // setRecording doesn't ask this itself; toggleRecording and toggleSixTracksRecording do so
    // before they switch recording on.
    return ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::StandAlone;
}

// The mixer's mode is the only record of this state, so the answer follows whichever arrangement
// is current, and is false without one.
bool SXSonopticApplication::isRecording() {
    return _currentArrangement &&
           _currentArrangement->getAudioMixer()->getRecordingMode() == ZKAudioMixer::PunchRecording;
}

namespace {

// Of the tracks that are armed or, while there are none, of any.
bool hasInput(ZKAudioMixer* mixer) {
    // Channels count from zero: with two inputs, an armed track on channel 1 passes and one on
    // channel 2 fails. A single such track is enough for false. Without a device the count is 0,
    // which gives false with or without armed tracks.
    ZKAudioDevice* device = mixer->getDevice();
    const int32_t inputCount = device ? device->getDeviceInputChannelCount() : 0;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixer->getTracks()))
        if (track->isRecording() && track->getInFirstChannel() >= inputCount)
            return false;
    return inputCount > 0;
}

} // namespace

// Nothing is recorded without a place for it.
void SXSonopticApplication::setRecording(bool records) {
    if (!_currentArrangement)
        return;
    ZKAudioMixer* mixer = _currentArrangement->getAudioMixer();
    // Stopping comes before the questions about folders, so it never depends on one being
    // available.
    if (!records)
        return mixer->setRecordingMode(ZKAudioMixer::NoRecording);
    SXArrangementDocument* document = getCurrentDocument();
    const bool hasFile = document && document->getFilePath();
    // Only an arrangement without a file needs the preference. The user is asked when none is set,
    // and if he declines, the mixer keeps its mode.
    if (!hasFile && !SXHasRecordingDirectory() && !SXChooseRecordingDirectory())
        return;
    // Fetched after the choice above, because for an arrangement without a file this reads the
    // preferences.
    ZKFilePath* folder = getRecordingFolder();
    if (!folder)
        return;
    // The directory goes in before the mode, so that the mixer knows where to write by the time it
    // records.
    mixer->setRecordingDirectory(folder);
    mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
}

void SXSonopticApplication::toggleRecording() {
    // Stopping is handled before canRecord is asked, so a running recording can be ended in any
    // client mode.
    if (isRecording())
        return setRecording(false);
    if (!_currentArrangement || !canRecord())
        return;
    if (!hasInput(_currentArrangement->getAudioMixer())) {
        runAlertPanel(ZKLocalizedString("Recording", "Application"),
                      ZKLocalizedString("There is nothing to record from: the sound card has no such input. Please "
                                        "choose another input in the mixer, or another device in the preferences.",
                                        "Application"));
        return;
    }
    setRecording(true);
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    // setRecording may have given up for want of a folder, so the mixer is asked again before the
    // cycle is paused.
    if (isRecording() && timeManager->isPlaying())
        pauseCycleForRecording(timeManager);
}

void SXSonopticApplication::toggleSixTracksRecording() {
    constexpr int32_t mostTracks = 6;
    SXTrack* first = _currentArrangement ? _currentArrangement->getTrackAtIndex(0) : nullptr;
    if (!first)
        return;
    // The first track decides for all: if it is armed and the second is not, both end up disarmed.
    // A mixed row becomes uniform with one call.
    const bool records = !first->getMixerTrack()->isRecording();
    // Four tracks give 4, nine give 6, so the loop never asks for an index beyond the list.
    const int32_t count = std::min(_currentArrangement->getTracks()->getCount(), mostTracks);
    for (int32_t index = 0; index < count; ++index)
        _currentArrangement->getTrackAtIndex(index)->getMixerTrack()->setIsRecording(records);
    // The tracks are armed or disarmed in any client mode; only the mixer's recording mode depends
    // on canRecord.
    if (canRecord())
        setRecording(records);
    nameUndoStep("Activate Recording");
}

// -- From where to where

void SXSonopticApplication::setPunchIn(bool isPunchIn) { setPunchFlag(_isPunchIn, isPunchIn); }

void SXSonopticApplication::setPunchOut(bool isPunchOut) { setPunchFlag(_isPunchOut, isPunchOut); }

void SXSonopticApplication::setPunchFlag(bool& flag, bool value) {
    // The exchange returns the old value, so false to true posts and true to true stays silent.
    // The flag is already new when observers hear of it.
    if (std::exchange(flag, value) != value)
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXPunchInOutChangedNotification"_zk, this, nullptr,
                                                                   ZKPostNow);
}
