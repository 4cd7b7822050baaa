#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerControllerComponent.h"

class ZKAudioMixerTrack;
class ZKAudioMixerTrackController;

/// A part of a track's strip.
class ZKAudioMixerTrackControllerComponent : public ZKAudioMixerControllerComponent {
    ZK_OBJECT(ZKAudioMixerTrackControllerComponent, ZKAudioMixerControllerComponent)
public:
    /// Not retained.
    void setTrackController(ZKAudioMixerTrackController* controller) { _trackController = controller; }
    /// For one of several: takes the slot, or the aux, of that place in the track from now on; -1 for none.
    virtual void showSlotAtIndex(int32_t index) {}

protected:
    ZKAudioMixerController* getMixerController() override;
    ZKAudioMixerTrack* getTrack();

private:
    ZKAudioMixerTrackController* _trackController = nullptr;
};
