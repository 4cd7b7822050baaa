#include "Common/Application/Depot/SXFolderDetection.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Depot/SXFolderContents.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/Files.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "TuneDepot"); }

bool isLink(ZKFilePath* path) {
    auto* diskPath = ZKCast<ZKWindowsFilePath>(path);
    const auto info = diskPath ? platform::fileInfo(diskPath->getPlatformPath()) : std::nullopt;
    return info && info->isLink;
}

// One that fails does not keep the others from being analysed.
void detect(ZKFilePath* path, ZKProgressPanel* progress) {
    const ZKPoolScope pool;
    progress->setProgress(0);
    progress->setTitle(textOf("Batch Detect Sound Files"));
    progress->setMessage(ZKString::createWithFormatString(textOf("Detecting %s"), path->getLastPathComponent()));
    try {
        SXSourceWavePool::getSharedPool()->ensureDetected(SXDetectSoundfileParameters::createForSoundFile(path), path);
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    } catch (ZKException* exception) {
        ZKLog("Cannot detect %@: %@", path->getPosixPath(), exception->getReason());
    }
}

} // namespace

ZKRef<ZKList> SXFolderDetection::collectSoundFiles(ZKFilePath* folder) const {
    ZKRef<ZKList> files = ZKNew<ZKList>();
    collect(folder, files);
    return files;
}

void SXFolderDetection::collect(ZKFilePath* folder, ZKList* files) const {
    const ZKRef<ZKList> content = SXFolderContents::readFolder(folder);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(content)) {
        if (!path->isDirectory()) {
            if (SXFolderContents::isListedSoundFile(path))
                files->addObject(path);
        } else if (_includesSubfolders && !isLink(path)) {
            collect(path, files);
        }
    }
}

// What is detected belongs to no song: its tempo and scale must not have a say.
void SXFolderDetection::run(ZKFilePath* folder) {
    ZKProgressPanel* progress = ZKProgressPanel::getSharedProgressPanel();
    const ZKScopeExit end([progress] { ZKCallWithoutRaising([progress] { progress->closeAndDetach(); }); });
    const auto hiding = SXCurrentWork::get()->hideCurrentArrangement(); // until then: another one may be current now
    SXSettings::asksForCustomDetection.set(true);
    progress->setCancelable(false);
    progress->setProgress(0);
    progress->setTitle(" "_zk);
    progress->setMessage(" "_zk);
    progress->begin();
    const ZKRef<ZKList> files = collectSoundFiles(folder);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(files))
        detect(path, progress);
}
