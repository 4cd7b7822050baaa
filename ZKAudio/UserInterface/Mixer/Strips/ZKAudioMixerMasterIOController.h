#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterControllerComponent.h"

class ZKAudioMeterView;

/// The lower part of the master strip: where the main output goes to and how loud it is, a fader for each side.
class ZKAudioMixerMasterIOController : public ZKAudioMixerMasterControllerComponent {
    ZK_OBJECT(ZKAudioMixerMasterIOController, ZKAudioMixerMasterControllerComponent)
public:
    ZKString* getUIDocumentName() override;
    void loadComponent() override;
    void update() override;
    void updateMeters();
    void performAction(ZKAction* action) override;

private:
    struct Side {
        ZKControl* gainControl;
        ZKLabel* gainLabel;
        ZKAudioMeterView* meterView;
        int32_t channel;
    };
    Side getLeftSide();
    Side getRightSide();
    void updateSide(const Side& side);
    static void updateMeter(const Side& side, float level);
    void editGain(const Side& side, const Side& otherSide);
    void selectOutput();
    void editPlayingThrough();

    ZKRef<ZKPopUpButton> _outputPopUp;
    ZKRef<ZKButton> _syncGainsButton;
    ZKRef<ZKButton> _playThoughButton;
    ZKRef<ZKControl> _leftGainControl; ///< in positions of a fader, as the right one
    ZKRef<ZKControl> _rightGainControl;
    ZKRef<ZKAudioMeterView> _leftMeterView;
    ZKRef<ZKAudioMeterView> _rightMeterView;
    ZKRef<ZKLabel> _leftGainLabel;
    ZKRef<ZKLabel> _rightGainLabel;
    ZKRef<ZKLabel> _titleLabel;
};
