/*
 * Retitles the inherited set-up window after its user interface has loaded, the one thing that
 * differs here.
 */
#include "Common/Application/Surfaces/SXRemoteMixerLogicCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXRemoteMixerLogicCtrl);

void SXRemoteMixerLogicCtrl::didLoadUserInterface() {
    Inherited::didLoadUserInterface();
    getWindow()->setTitle(ZKLocalizedString("Logic Control Setup", "MidiDevice"));
}
