/*
 * Declares the part of the master strip that stands for one aux. setAux comes before update, which
 * reads the aux; null leaves the slot free.
 */
#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterControllerComponent.h"

class ZKAudioMixerAux;

/// The effect of an aux, in the master strip.
class ZKAudioMixerMasterAuxController : public ZKAudioMixerMasterControllerComponent {
    ZK_OBJECT(ZKAudioMixerMasterAuxController, ZKAudioMixerMasterControllerComponent)
public:
    ZKString* getUIDocumentName() override;
    void setAux(ZKAudioMixerAux* aux) { _aux = aux; }
    void update() override;
    void performAction(ZKAction* action) override;

private:
    ZKRef<ZKPullDownButton> _popUp;
    ZKRef<ZKAudioMixerAux> _aux;
};
