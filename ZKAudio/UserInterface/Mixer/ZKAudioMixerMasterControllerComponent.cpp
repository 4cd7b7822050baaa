/*
 * Answers a component's question for its mixer controller by handing it on to the master
 * controller, which must be set by then.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerMasterControllerComponent.h"

#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerMasterController.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioMixerMasterControllerComponent);

ZKAudioMixerController* ZKAudioMixerMasterControllerComponent::getMixerController() {
    return _masterController->getMixerController();
}
