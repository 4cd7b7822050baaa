/*
 * Analyses the sounds of a folder one after another behind a progress panel and writes the results
 * to disk. run stops the song, collects the files, detects and saves each, and last tells in a
 * single message which could not be saved. A failed detection is only logged, while a failed
 * saving is gathered in _unsavedSounds, with the reason of the first in _reason.
 */
#include "Common/Application/Depot/SXFolderDetection.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/Files.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "TuneDepot"); }

bool isLink(ZKFilePath* path) {
    auto* diskPath = ZKCast<ZKWindowsFilePath>(path);
    // Only paths on disk can be links here; others have no information and give false.
    const auto info = diskPath ? platform::fileInfo(diskPath->getPlatformPath()) : std::nullopt;
    return info && info->isLink;
}

/// What a song has brought along, or the user is correcting, is written only when he says so.
bool isAnalysisKeptForUser(ZKFilePath* path) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    const SXSourceWave* sound = pool->findOpenSourceWave(path);
    // Both parts are needed: an analysis not yet written, and either an SXD file that writing
    // would replace or an open sound with an edited segment. An unwritten analysis with neither is
    // saved like a new one.
    return pool->hasUnwrittenAnalysis(path) &&
           (pool->getSXDFilePath(path)->isFile() || (sound && sound->getEditedWaveSegment()));
}

} // namespace

ZKRef<ZKList> SXFolderDetection::collectSoundFiles(ZKFilePath* folder) const {
    ZKRef<ZKList> files = ZKNew<ZKList>();
    collect(folder, files);
    return files;
}

void SXFolderDetection::collect(ZKFilePath* folder, ZKList* files) const {
    // Read from the disk and not from the browser's listings, so hidden files and recent changes
    // are included.
    const ZKRef<ZKList> content = SXFolderContents::readFolder(folder);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(content)) {
        if (!path->isDirectory()) {
            if (SXFolderContents::isListedSoundFile(path))
                files->addObject(path);
        } else if (_includesSubfolders && !isLink(path)) {
            // Links are not followed, since one that points to a folder above would never let this
            // end. The files of a subfolder join the list at the place of its name.
            collect(path, files);
        }
    }
}

void SXFolderDetection::run(ZKFilePath* folder) {
    SXWorkBesideMachine([&] {
        if (SXSongTransport* transport = SXSongTransport::get())
            transport->setPlaying(false); // the song would stand still meanwhile, but not what is recorded
        detectSounds(folder);
        return true;
    });
    // Only now, when detectSounds has closed the progress panel.
    if (_unsavedSounds->getCount() > 0)
        tellOfUnsavedAnalyses();
}

// What is detected belongs to no song: its tempo and scale must not have a say.
void SXFolderDetection::detectSounds(ZKFilePath* folder) {
    ZKProgressPanel* progress = ZKProgressPanel::getSharedProgressPanel();
    // This also runs when an exception leaves the method, and a second one thrown while closing
    // must not get out then.
    const ZKScopeExit end([progress] { ZKCallWithoutRaising([progress] { progress->closeAndDetach(); }); });
    // Kept in a variable, because the arrangement stays hidden only as long as this object lives,
    // which is to the end of the method.
    const auto hiding = SXCurrentWork::get()->hideCurrentArrangement(); // until then: another one may be current now
    SXSettings::asksForCustomDetection.set(true);
    progress->setCancelable(false);
    progress->setProgress(0);
    progress->setTitle(" "_zk);
    progress->setMessage(" "_zk);
    progress->begin();
    // The list is complete before the first sound is detected, so files written along the way
    // don't disturb the walk.
    const ZKRef<ZKList> files = collectSoundFiles(folder);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(files))
        detect(path, progress);
}

// One that fails does not keep the others from being analysed.
void SXFolderDetection::detect(ZKFilePath* path, ZKProgressPanel* progress) {
    const ZKPoolScope pool;
    progress->setProgress(0);
    progress->setTitle(textOf("Batch Detect Sound Files"));
    progress->setMessage(ZKString::createWithFormatString(textOf("Detecting %s"), path->getLastPathComponent()));
    try {
        // Must be asked before detecting, which may itself leave an unwritten analysis; afterwards
        // the two could not be told apart.
        const bool isKept = isAnalysisKeptForUser(path);
        SXSourceWavePool::getSharedPool()->ensureDetected(SXDetectSoundfileParameters::createForSoundFile(path), path);
        if (!isKept)
            ensureSaved(path);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    } catch (ZKException* exception) {
        ZKLog("Cannot detect %@: %@", path->getPosixPath(), exception->getReason());
    }
}

// Also what could not be written when it was detected.
void SXFolderDetection::ensureSaved(ZKFilePath* path) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    if (!pool->hasUnwrittenAnalysis(path))
        return;
    pool->rewriteSXDFile(path);
    // Asking again is how success is known here: if the analysis still counts as unwritten, the
    // writing failed.
    if (!pool->hasUnwrittenAnalysis(path))
        return;
    // Only the first failure is explained. If three sounds fail, the message counts 3 and gives
    // the reason of the first.
    if (_unsavedSounds->getCount() == 0)
        _reason = ZKExplainWritingFailure(""_zk, pool->getSXDFilePath(path));
    _unsavedSounds->addObject(path);
}

void SXFolderDetection::tellOfUnsavedAnalyses() const {
    const int32_t count = _unsavedSounds->getCount();
    ZKString* message =
        count == 1
            ? ZKString::createWithFormatString(textOf("Saving melody definition of %s failed."),
                                               _unsavedSounds->getFirstObject<ZKFilePath>()->getLastPathComponent())
            : ZKString::createWithFormatString(textOf("Saving melody definitions of %d sounds failed."), count);
    ZKApplication::getApplication()->runAlertPanel(textOf("Detect Sound Files"),
                                                   ZKString::createWithFormat("%@%@", message, _reason.get()));
}
