#include "Orvo/Engine/OVLaunch.h"

#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVPreferences.h"
#include "Orvo/Engine/OVServices.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

constexpr double secondsInMemory = 128; // no phrase is longer

ZKString* getVersionKey() { return "SXApplicationVersion"_zk; }

} // namespace

OVLaunch::OVLaunch() : OVLaunch(std::make_unique<OVServices>()) {}

OVLaunch::OVLaunch(std::unique_ptr<SXModelServices> services) : _services(std::move(services)) {
    const ZKPoolScope pool;
    ZKContinueAfterFatalErrors();
    SXModelServices::install(_services.get());
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\SOFTWARE\\Kestrelhorn\\vaspeninstrument\\prefs"_zk);
    SXSourceWavePool::getSharedPool()->setInteractive(false);
    SXPreferences::install(ZKNew<OVPreferences>());
    OVSoundbankRegistry::getSharedRegistry()->setUpSoundbanks();
    checkLastUsedVersion();
    ZKSoundFile::setCachePrefetchDuration(secondsInMemory);
    ZKSoundFile::setCacheBufferDuration(secondsInMemory);
    SXPlaySegStruct::setPreStartMargin(secondsInMemory);
}

OVLaunch::~OVLaunch() {
    ZKTask::getCurrentTask()->runExitHandlers();
    SXModelServices::install(nullptr);
}

void OVLaunch::checkLastUsedVersion() {
    ZKString* version = "1.5"_zk;
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* lastVersion = ZKCast<ZKString>(preferences->getObjectForKey(getVersionKey()));
    if (lastVersion && lastVersion->getFloatValue() > version->getFloatValue()) {
        ZKString* title = "VaspenInstrument"_zk;
        ZKString* format =
            ZKLocalizedString("Last time you have used %@ %@. It is recommended to quit this application "
                              "and to use the newer version.",
                              "Application");
        constexpr int32_t quit = 0;
        if (SXModelServices::get()->ask(
                ZKString::createWithFormat("%@ %@", title, version),
                ZKString::createWithFormatString(format, title, lastVersion),
                ZKList::createWithObjects(ZKLocalizedString("Quit", "Application"),
                                          ZKLocalizedString("Continue anyway", "Application"))) == quit) {
            preferences->setObjectForKey(ZKNumber::createWithBool(false), "applicationCrashed"_zk);
            preferences->save();
            ZKHandleFatalError();
        }
    }
    preferences->setObjectForKeyIfChanged(version, getVersionKey());
}
