#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioMixerController);

ZKAudioMixerController* ZKAudioMixerController::getSharedController() {
    static ZKAudioMixerController* const controller = ZKNew<ZKAudioMixerController>().detach();
    return controller;
}

void ZKAudioMixerController::registerMixerClasses() { classDescription(); }

void ZKAudioMixerController::setMixer(ZKAudioMixer* mixer) { _mixer = mixer; }

void ZKAudioMixerController::showMixer() { Inherited::showWindow(); }
