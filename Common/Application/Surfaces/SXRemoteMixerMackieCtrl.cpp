/*
 * Opens the set-up window from the UI document named SXRemoteMixerMackieCtrl.
 */
#include "Common/Application/Surfaces/SXRemoteMixerMackieCtrl.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXRemoteMixerMackieCtrl);

void SXRemoteMixerMackieCtrl::openWindow() { openWindowFromUserInterface("SXRemoteMixerMackieCtrl"_zk); }
