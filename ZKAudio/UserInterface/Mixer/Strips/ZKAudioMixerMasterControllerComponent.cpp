/*
 * Reaches the mixer controller through the master strip's controller, so setMasterController has
 * to be called before anything that needs it.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterControllerComponent.h"

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterController.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioMixerMasterControllerComponent);

ZKAudioMixerController* ZKAudioMixerMasterControllerComponent::getMixerController() {
    return _masterController->getMixerController();
}
