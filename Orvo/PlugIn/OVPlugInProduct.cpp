#include "Orvo/PlugIn/OVPlugInProduct.h"

#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVLaunch.h"
#include "Platform/Clock.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

OVPlugInProduct::OVPlugInProduct() = default;
OVPlugInProduct::~OVPlugInProduct() = default;

// A guest keeps quiet, and leaves the host's crashes to the host.
void OVPlugInProduct::launch() {
    ZKLogOff();
    ZKSwitchOffCrashHandler();
    _lastIdleTime = platform::monotonicSeconds();
    ZKTimerService::installService(&_timers);
    _launch = std::make_unique<OVLaunch>();
}

void OVPlugInProduct::shutDown() {
    _launch = nullptr;
    ZKTimerService::installService(nullptr);
}

ZKRef<ZKAudioProcessor> OVPlugInProduct::createProcessor() {
    ZKRef<OVInstrument> instrument = ZKNew<OVInstrument>();
    instrument->createVoices();
    return instrument;
}

void OVPlugInProduct::idle(ZKAudioProcessor* processor) {
    constexpr double longestStep = 0.5; // nobody makes up for what was due while the host was busy
    const double now = platform::monotonicSeconds();
    _timers.advance(std::min(now - std::exchange(_lastIdleTime, now), longestStep));
    if (auto* instrument = ZKCast<OVInstrument>(processor))
        instrument->updateWhileIdle();
}
