#pragma once

#include "Common/Application/Surfaces/SXRemoteMixerSetupCtrl.h"

/// The set-up window of a Mackie Control.
class SXRemoteMixerMackieCtrl : public SXRemoteMixerSetupCtrl {
    ZK_OBJECT(SXRemoteMixerMackieCtrl, SXRemoteMixerSetupCtrl)
public:
    void openWindow() override;
};
