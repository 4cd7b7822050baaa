/*
 * Reaches the mixer's controller and the track through the strip's controller, looked up on every
 * call, so setTrackController has to come before either is asked for.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackControllerComponent.h"

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackController.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioMixerTrackControllerComponent);

ZKAudioMixerController* ZKAudioMixerTrackControllerComponent::getMixerController() {
    return _trackController->getMixerController();
}

ZKAudioMixerTrack* ZKAudioMixerTrackControllerComponent::getTrack() { return _trackController->getTrack(); }
