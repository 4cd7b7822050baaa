#include "Orvo/PlugIn/OVPlugInProduct.h"

#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVLaunch.h"
#include "ZKFoundation/ZKFoundation.h"

OVPlugInProduct::OVPlugInProduct() = default;
OVPlugInProduct::~OVPlugInProduct() = default;

// A guest keeps quiet, and leaves the host's crashes to the host.
void OVPlugInProduct::launch() {
    ZKLogOff();
    ZKSwitchOffCrashHandler();
    _launch = std::make_unique<OVLaunch>();
}

void OVPlugInProduct::shutDown() { _launch = nullptr; }

ZKRef<ZKAudioProcessor> OVPlugInProduct::createProcessor() {
    ZKRef<OVInstrument> instrument = ZKNew<OVInstrument>();
    instrument->createVoices();
    return instrument;
}

void OVPlugInProduct::idle(ZKAudioProcessor* processor) {
    if (auto* instrument = ZKCast<OVInstrument>(processor))
        instrument->updateWhileIdle();
}
