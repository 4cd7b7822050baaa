/*
 * Declares what a host may ask of the plug-in, around one application object that is held from
 * launch() until shutDown() lets it go.
 */
#pragma once

#include "AudioPlugins/RTAS/ZKPlugInProduct.h"

class OVApplication;

/// The instrument as a plug-in.
class OVPlugInProduct : public ZKPlugInProduct {
public:
    OVPlugInProduct();
    ~OVPlugInProduct() override;

    void launch() override;
    void shutDown() override;
    ZKRef<ZKAudioProcessor> createProcessor() override;
    void idle(ZKAudioProcessor* processor) override;
    void prepareForFile(ZKAudioProcessor* processor) override;

private:
    ZKRef<OVApplication> _application;
};
