#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackControllerComponent.h"

class ZKAudioMixerAux;

/// How much of a track goes to one of the mixer's auxes.
class ZKAudioMixerTrackAuxController : public ZKAudioMixerTrackControllerComponent {
    ZK_OBJECT(ZKAudioMixerTrackAuxController, ZKAudioMixerTrackControllerComponent)
public:
    ZKString* getUIDocumentName() override;
    void loadComponent() override;
    void showSlotAtIndex(int32_t index) override;
    void update() override;
    void performAction(ZKAction* action) override;

private:
    /// -1 when the mixer doesn't have the aux any more.
    int32_t getAuxIndex();

    ZKRef<ZKSlider> _gainControl; ///< in positions of a fader
    ZKRef<ZKButton> _bypassButton;
    ZKRef<ZKAudioMixerAux> _aux;
};
