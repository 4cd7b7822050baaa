#pragma once

#include "Common/Application/Surfaces/SXRemoteMixerSetupCtrl.h"

/// The set-up window of a Radikal SAC, with the channel on which it talks.
class SXRemoteMixerSACCtrl : public SXRemoteMixerSetupCtrl {
    ZK_OBJECT(SXRemoteMixerSACCtrl, SXRemoteMixerSetupCtrl)
public:
    void openWindow() override;
    void performAction(ZKAction* action) override;

protected:
    void updateControls() override;

private:
    ZKRef<ZKTextField> _systemChannelField; ///< counts from 1
};
