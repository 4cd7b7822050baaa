#pragma once

#include "Common/Application/Surfaces/SXRemoteMixerMackieCtrl.h"

/// The set-up window of a Logic Control, which has the same keys.
class SXRemoteMixerLogicCtrl : public SXRemoteMixerMackieCtrl {
    ZK_OBJECT(SXRemoteMixerLogicCtrl, SXRemoteMixerMackieCtrl)
public:
    void didLoadUserInterface() override;
};
