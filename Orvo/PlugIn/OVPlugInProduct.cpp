/*
 * Carries a host's calls to the instrument. launch() prepares the framework and then the
 * application, shutDown() takes both away in the opposite order, and between them
 * createProcessor() makes instruments that idle() and prepareForFile() serve.
 */
#include "Orvo/PlugIn/OVPlugInProduct.h"

#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/UserInterface/Application/OVApplication.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKFrameworkClasses.h"

OVPlugInProduct::OVPlugInProduct() = default;
OVPlugInProduct::~OVPlugInProduct() = default;

// A guest keeps quiet, and leaves the host's crashes to the host.
void OVPlugInProduct::launch() {
    ZKLogOff();
    ZKSwitchOffCrashHandler();
    registerFrameworkClasses();
    // Before the application is launched, and taken away only after it has gone, so that timers
    // can be had for as long as it lives.
    ZKTimerService::installService(&ZKEventLoop::getMainLoop());
    _application = ZKNew<OVApplication>();
    _application->launch();
}

void OVPlugInProduct::shutDown() {
    _application->shutDown();
    _application = nullptr;
    ZKTimerService::installService(nullptr);
}

ZKRef<ZKAudioProcessor> OVPlugInProduct::createProcessor() {
    ZKRef<OVInstrument> instrument = ZKNew<OVInstrument>();
    // The instrument leaves here with its voices already made.
    instrument->createVoices();
    return instrument;
}

void OVPlugInProduct::idle(ZKAudioProcessor* processor) {
    if (auto* instrument = ZKCast<OVInstrument>(processor))
        instrument->updateWhileIdle();
    ZKEventLoop::getMainLoop().processWaiting(); // last: the host may take the instrument away meanwhile
}

void OVPlugInProduct::prepareForFile(ZKAudioProcessor* processor) {
    if (auto* instrument = ZKCast<OVInstrument>(processor))
        instrument->timeNotesForFile();
}
