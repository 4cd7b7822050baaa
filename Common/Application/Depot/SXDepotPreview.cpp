/*
 * Plays one sound or arrangement at a time through the file player of the current mixer and keeps
 * the depot's rows drawn to match. playRequested decides between stopping, an arrangement and a
 * sound; both ways of playing end by starting a timer, whose ticks redraw the row that is heard
 * and which ends itself once the player has stopped. The play mode and the selected range are kept
 * here and not in the player, so they outlast a stop and are applied when the next sound starts.
 * The player is looked up anew for each call and may be null.
 */
#include "Common/Application/Depot/SXDepotPreview.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/Depot/SXFileBrowserDataField.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/Depot/SXSoundFileBrowser.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXArrangementPlayer.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

SXArrangementPlayer* SXDepotPreview::getPreviewPlayer() const {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    ZKAudioMixer* mixer = application ? application->getCurrentAudioMixer() : nullptr;
    return mixer ? ZKCast<SXArrangementPlayer>(mixer->getFilePlayer()) : nullptr;
}

namespace {

/// Null when nothing is heard.
ZKFilePath* getPlayedPath(SXArrangementPlayer* player) {
    if (!player || !player->isPlaying())
        return nullptr;
    // An arrangement is known by the path that playArrangement leaves as associated object; a
    // sound file brings its own.
    return player->getArrangement() ? ZKCast<ZKFilePath>(player->getAssociatedObject())
                                    : player->getSoundFile()->getFilePath();
}

} // namespace

bool SXDepotPreview::isPlayingPath(ZKFilePath* path) const {
    ZKFilePath* played = getPlayedPath(getPreviewPlayer());
    return played && played->isEqual(path);
}

// -- Starting. Who asks for what is heard already stops it.

namespace {

/// As for a song: the sound server may have started anew, or be gone.
bool wakeLoudspeakers() {
    SXSongTransport::get()->resumeAudioDevice();
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    // Asked only after the attempt to resume. A device that still does not run has its failure
    // told, and playRequested then plays nothing.
    if (!device->isRunning())
        device->tellFailure();
    return device->isRunning();
}

} // namespace

void SXDepotPreview::playRequested(ZKFilePath* path, ZKObject* sender) {
    // What cannot be reached counts as null, and a request for null falls through to the last
    // branch, which stops what is playing.
    const ZKRef<ZKFilePath> wanted = SXFolderContents::canReach(path) ? path : nullptr;
    const ZKRef<SXArrangementPlayer> player = getPreviewPlayer();
    if (!player)
        return;
    // Comes before the loudspeakers are woken, so a sound can be stopped even when the device does
    // not run.
    if (wanted && isPlayingPath(wanted))
        return stopPlayer();
    if (wanted && !wakeLoudspeakers())
        return;
    if (SXFolderContents::isArrangementFile(wanted))
        return playArrangement(player, wanted, sender);
    ZKSoundFile* sound = wanted && wanted->isFile() ? ZKSoundFile::soundFileWithPath(wanted) : nullptr;
    if (sound)
        playSound(player, sound, wanted);
    else if (player->isPlaying())
        stopPlayer();
}

void SXDepotPreview::playArrangement(SXArrangementPlayer* player, ZKFilePath* path, ZKObject* sender) {
    constexpr int64_t quicklyLoadedSize = 102400;
    stopPlayer();
    ZKRef<SXArrangement> arrangement;
    {
        const ZKRef<SXFileBrowserDataField> cell = ZKCast<SXFileBrowserDataField>(sender);
        const bool tellsOfLoading = cell && path->getFileSize() > quicklyLoadedSize;
        const ZKScopeExit end([&] {
            if (tellsOfLoading)
                cell->setLoading(false);
        });
        if (tellsOfLoading) {
            cell->setLoading(true);
            // Loading blocks this thread, so the window is drawn now; otherwise the sign would be
            // set and cleared again without being seen.
            _depot.getWindow()->displayIfNeeded();
        }
        arrangement = SXArrangement::createWithContentsOfFile(path);
    }
    player->setArrangement(arrangement);
    // getPlayedPath reads this. When loading fails it is cleared, so that no file passes for the
    // one that is heard.
    player->setAssociatedObject(arrangement ? path : nullptr);
    _depot.getBrowser()->setNeedsDisplayForItem(path);
    startPlayTimer();
}

void SXDepotPreview::playSound(SXArrangementPlayer* player, ZKSoundFile* sound, ZKFilePath* path) {
    // Must precede the change of sound below: afterwards the player would name the new path, and
    // the old row would keep its cursor.
    if (ZKFilePath* played = getPlayedPath(player))
        _depot.getBrowser()->setNeedsDisplayForItem(played);
    player->setGain(ZKAudioFaderPositionToGain(_depot.getVolume()));
    // Loops and sequence are set at each start, because stopPreview clears them in the player but
    // leaves _playMode as it is.
    player->setLoops(_playMode == Loops);
    player->setSequence(_playMode == PlaysFolder ? getSequenceForSelection() : nullptr);

    const auto [start, length] = getRangeToPlay(sound, path);
    const int32_t sampleCount = sound->getSampleCount();
    const double sampleRate = sound->getSampleRate();
    // Seconds become samples, cut to what the file holds. At 44100 Hz, a start of 0.5 s and a
    // length of 2 s in a file of 66150 samples give first 22050 and rest 44100; the 88200 wanted
    // are cut to 44100.
    const int32_t first = std::clamp(ZKTruncate(sampleRate * start), 0, sampleCount);
    const int32_t rest = sampleCount - first;
    const int32_t count = std::clamp(ZKTruncate(sampleRate * length), 0, rest);
    // A count of 0, as from a selection without width, means all the rest from the start point on.
    player->setSoundFileRange(sound, first, count == 0 ? rest : count, first);
    startPlayTimer();
}

/// In seconds: what the user has selected, or else from the first note on, where notes are shown.
SXSoundFileOverView::Range SXDepotPreview::getRangeToPlay(ZKSoundFile* sound, ZKFilePath* path) const {
    // The range belongs to the selected file alone; another row may be asked to play while it
    // stands.
    if (_selectedRange.time.location >= 0 && path->isEqual(_depot.getSingleSelectedPath()))
        return _selectedRange.time;
    const auto duration = static_cast<float>(sound->getDuration());
    float start = 0;
    if (_depot.showsNotes() && SXFolderContents::hasNotes(path)) {
        ZKDictionary* analysis = SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(path);
        start = std::clamp(static_cast<float>(SXMidiFileFromSxdReader::getTimeOffset(analysis)), 0.0F, duration);
    }
    return {start, duration - start};
}

// -- While it plays

void SXDepotPreview::startPlayTimer() {
    constexpr double interval = 0.1;
    // One timer at most: a start while it runs changes nothing. It holds a plain pointer to this
    // object, so stopPlayTimer must run before the object goes.
    if (!_playTimer)
        _playTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* preview) { static_cast<SXDepotPreview*>(preview)->playTimerFired(); }, this, interval, true);
}

void SXDepotPreview::stopPlayTimer() {
    // The member is emptied first while the local reference keeps the timer alive, since this can
    // be called from the timer's own tick.
    if (const ZKRef<ZKTimer> timer = std::exchange(_playTimer, nullptr))
        timer->invalidate();
}

void SXDepotPreview::playTimerFired() {
    SXArrangementPlayer* player = getPreviewPlayer();
    if (!player)
        return;
    if (!ZKAudioDevice::getDefaultDevice()->isOpen())
        return stopPreview(); // or it would go on beside a song, once the card is back
    // No return here: the row is drawn once more after the end, which takes the cursor away.
    if (!player->isPlaying())
        stopPlayTimer();
    if (ZKSoundFile* sound = player->getSoundFile())
        _depot.getBrowser()->setNeedsDisplayForItem(sound->getFilePath());
}

void SXDepotPreview::playerDidChooseNextSound() {
    ZKSoundFile* sound = getPreviewPlayer()->getSoundFile();
    if (!sound)
        return;
    _depot.getBrowser()->selectItemInLastColumn(sound->getFilePath());
    // A tick between two sounds may have ended the timer.
    startPlayTimer();
}

// -- Stopping

void SXDepotPreview::stopPlayer() {
    stopPlayTimer();
    SXArrangementPlayer* player = getPreviewPlayer();
    if (player && (player->isPlaying() || player->getSoundFile()))
        player->setSoundFile(nullptr);
    if (_depot.getBrowser())
        _depot.getBrowser()->setNeedsDisplay();
}

void SXDepotPreview::stopPreview() {
    if (SXArrangementPlayer* player = getPreviewPlayer()) {
        // Cleared before the stop, so that the player has nothing left to go on with.
        player->setLoops(false);
        player->setSequence(nullptr);
    }
    stopPlayer();
}

// -- How it plays

void SXDepotPreview::updateVolume() {
    if (SXArrangementPlayer* player = getPreviewPlayer())
        player->setGain(ZKAudioFaderPositionToGain(_depot.getVolume()));
}

void SXDepotPreview::setPlayMode(int32_t mode) {
    _playMode = mode;
    SXArrangementPlayer* player = getPreviewPlayer();
    if (!player || mode < PlaysOnce || mode > PlaysFolder)
        return;
    player->setLoops(mode == Loops);
    player->setSequence(mode == PlaysFolder ? getSequenceForSelection() : nullptr);
}

ZKList* SXDepotPreview::getSequenceForSelection() {
    ZKFilePath* path = _depot.getSingleSelectedPath();
    ZKFilePath* folder = path && ZKSoundFile::isReadableFile(path) ? path->getDirectory() : nullptr;
    const ZKRef<ZKList> content = folder ? SXFolderContents::readFolder(folder) : nullptr;
    const ZKRef<ZKList> sounds = ZKNew<ZKList>();
    for (ZKFilePath* file : ZKEach<ZKFilePath>(content))
        if (SXFolderContents::isListedSoundFile(file))
            sounds->addObject(file);
    return sounds->getCount() > 0 ? ZKRef<ZKList>(sounds).autorelease() : nullptr;
}

// -- The part that the user selects in the overview

void SXDepotPreview::overviewDidSelect(SXSoundFileOverView* overView) {
    ZKFilePath* path = overView ? overView->getFilePath() : nullptr;
    // An overview of a file other than the one selected, or none at all, clears the range instead
    // of leaving an old one.
    if (path && path->isEqual(_depot.getSingleSelectedPath()))
        _selectedRange = {overView->getSelectedTimeRange(), overView->getSelectedPixelRange(), overView->hasNotes()};
    else
        resetSelectedRange();
}
