/*
 * Lets a component reach its mixer controller and its track through the track controller, which
 * must be set before either is asked for.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerTrackControllerComponent.h"

#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerTrackController.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioMixerTrackControllerComponent);

ZKAudioMixerController* ZKAudioMixerTrackControllerComponent::getMixerController() {
    return _trackController->getMixerController();
}

ZKAudioMixerTrack* ZKAudioMixerTrackControllerComponent::getTrack() { return _trackController->getTrack(); }
