#pragma once

#include "AudioPlugins/RTAS/ZKPlugInProduct.h"
#include "ZKFoundation/System/ZKTimerService.h"

#include <memory>

class OVLaunch;

/// The instrument as a plug-in.
class OVPlugInProduct : public ZKPlugInProduct {
public:
    OVPlugInProduct();
    ~OVPlugInProduct() override;

    void launch() override;
    void shutDown() override;
    ZKRef<ZKAudioProcessor> createProcessor() override;
    void idle(ZKAudioProcessor* processor) override;

private:
    ZKManualTimerService _timers; ///< moved on while the host is idle
    double _lastIdleTime = 0;
    std::unique_ptr<OVLaunch> _launch;
};
