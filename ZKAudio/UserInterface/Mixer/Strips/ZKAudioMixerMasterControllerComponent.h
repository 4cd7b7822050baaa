/*
 * Base of the parts of the master strip. Each part keeps a plain pointer to the strip's controller
 * and asks it for the mixer controller at every use, holding no copy.
 */
#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerControllerComponent.h"

class ZKAudioMixerMasterController;

/// A part of the master strip.
class ZKAudioMixerMasterControllerComponent : public ZKAudioMixerControllerComponent {
    ZK_OBJECT(ZKAudioMixerMasterControllerComponent, ZKAudioMixerControllerComponent)
public:
    /// Not retained.
    void setMasterController(ZKAudioMixerMasterController* controller) { _masterController = controller; }

protected:
    ZKAudioMixerController* getMixerController() override;

private:
    ZKAudioMixerMasterController* _masterController = nullptr;
};
