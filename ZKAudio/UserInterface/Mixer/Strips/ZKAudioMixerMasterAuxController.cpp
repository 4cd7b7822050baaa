/*
 * Fills the slot of one aux with the effect menu of the mixer controller, and answers its two
 * actions: choosing from the menu replaces the effect, a click on the button opens the panel of
 * the present one.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterAuxController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerAux.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"

ZK_DESCRIBE(ZKAudioMixerMasterAuxController)
    .toOne<&ZKAudioMixerMasterAuxController::_popUp>("_popUp", "ZKPullDownButton");

ZKString* ZKAudioMixerMasterAuxController::getUIDocumentName() { return "AudioMixerMasterAux"_zk; }

void ZKAudioMixerMasterAuxController::update() {
    // Without an aux the slot is shown as free.
    showEffect(_popUp, _aux ? _aux->getProcessor() : nullptr, getMixerController()->getAuxEffectMenu(),
               "Effect Return");
}

void ZKAudioMixerMasterAuxController::performAction(ZKAction* action) {
    // chooseEffect ignores the choice when there is no aux.
    if (isNamed(action, "ZKAudioMixerChoosePlugIn"))
        chooseEffect(action, _aux.get(), "Select AUX Effect");
    else if (isNamed(action, "ZKAudioMixerEditPlugIn"))
        getMixerController()->openProcessorPanel(_aux ? _aux->getProcessor() : nullptr);
    else
        Inherited::performAction(action);
}
