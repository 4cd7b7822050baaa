#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackControllerComponent.h"

class ZKAudioMeterView;

/// The lower part of a track's strip: where the track's sound comes from and goes to, how loud it is, and its name.
class ZKAudioMixerTrackIOController : public ZKAudioMixerTrackControllerComponent {
    ZK_OBJECT(ZKAudioMixerTrackIOController, ZKAudioMixerTrackControllerComponent)
public:
    ZKString* getUIDocumentName() override;
    void loadComponent() override;
    void update() override;
    void updateMeter();
    /// Gives the track the name that is being typed.
    void finishNaming();
    void performAction(ZKAction* action) override;

private:
    // Tracks that play an instrument have a button for it in the place of the input.
    template <class Button, class OtherButton>
    void replaceButton(ZKRef<OtherButton>& present, ZKRef<Button>& next);
    void updateSource();
    void updateInstrument();
    void updateInput();
    void updateOutput();
    ZKRef<ZKMenu> createGroupOutputMenu();
    void updateFormat();
    void updateLevels();
    void updateSwitches();

    void chooseInstrument(ZKAction* action);
    void editGain();
    void editPanorama();
    void editMute();
    void editSolo();
    void editRecording();
    void openInstrument();
    void selectInput();
    void selectOutput();
    void selectFormat();
    void editTitle();
    /// Said to whoever lists the instruments.
    void postInstrumentsDidChange();

    ZKRef<ZKAudioMeterView> _meterView;
    ZKRef<ZKControl> _gainControl;     ///< in positions of a fader
    ZKRef<ZKControl> _panoramaControl; ///< -1 left ... 1 right
    ZKRef<ZKButton> _muteButton;
    ZKRef<ZKButton> _soloButton;
    ZKRef<ZKButton> _recordButton;
    ZKRef<ZKPopUpButton> _inputPopUp;
    ZKRef<ZKPopUpButton> _outputPopUp;
    ZKRef<ZKPopUpButton> _formatPopUp;
    ZKRef<ZKLabel> _panoramaLabel;
    ZKRef<ZKLabel> _gainLabel;
    ZKRef<ZKMenu> _groupOutputMenu; ///< without the places from which the track's sound would come back to it
    ZKRef<ZKTextField> _trackTitleTextField;
    ZKRef<ZKPullDownButton> _instrumentPullDown;
};
