/*
 * Sets up what is shared by the whole process when it is constructed, and ends it when it is
 * destroyed. The model services are installed before the preferences and the soundbanks, and go
 * last.
 */
#include "Orvo/Engine/OVLaunch.h"

#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Preferences/SXLastUsedVersion.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVPreferences.h"
#include "Orvo/Engine/OVServices.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

constexpr double secondsInMemory = 128;
// About 31 years, longer than phrases last.
constexpr double wholePhrase = 1e9; ///< in seconds: a voice goes through the phrase without anybody who follows it

} // namespace

OVLaunch::OVLaunch() : OVLaunch(std::make_unique<OVServices>()) {}

OVLaunch::OVLaunch(std::unique_ptr<SXModelServices> services) : _services(std::move(services)) {
    const ZKPoolScope pool;
    ZKContinueAfterFatalErrors();
    // Installed as a bare pointer that `_services` owns, which is why the destructor installs null
    // before the member goes.
    SXModelServices::install(_services.get());
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\SOFTWARE\\Kestrelhorn\\vaspeninstrument\\prefs"_zk);
    SXSourceWavePool::getSharedPool()->setInteractive(false);
    SXPreferences::install(ZKNew<OVPreferences>());
    OVSoundbankRegistry::getSharedRegistry()->setUpSoundbanks();
    SXCheckLastUsedVersion("VaspenInstrument"_zk, "1.5"_zk);
    ZKSoundFile::setCachePrefetchDuration(secondsInMemory);
    ZKSoundFile::setCacheBufferDuration(secondsInMemory);
    SXPlaySegStruct::setPreStartMargin(wholePhrase);
}

OVLaunch::~OVLaunch() {
    // The handlers run while the services are still installed, so that they can use them.
    ZKTask::getCurrentTask()->runExitHandlers();
    SXModelServices::install(nullptr);
}
