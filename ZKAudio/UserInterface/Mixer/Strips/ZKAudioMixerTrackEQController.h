#pragma once

#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackControllerComponent.h"

class ZKAudioMixerEqualizer;
class ZKParametricEqualizer;

/// A place for an equalizer in a track's strip: its type, gain, frequency and Q, and a switch.
///
/// The equalizer may be changed elsewhere, by the graph or by undo; its flags tell, and the window's timer asks for
/// them.
class ZKAudioMixerTrackEQController : public ZKAudioMixerTrackControllerComponent {
    ZK_OBJECT(ZKAudioMixerTrackEQController, ZKAudioMixerTrackControllerComponent)
public:
    void initObject() override;
    void releaseObjects() override;
    ZKString* getUIDocumentName() override;
    void loadComponent() override;
    void showSlotAtIndex(int32_t index) override;
    void update() override;
    void performAction(ZKAction* action) override;

    /// Null for a free slot.
    void setEqualizerProcessor(ZKParametricEqualizer* processor);
    void checkParameterChanges();

private:
    void updateType();
    void updateControl(ZKControl* control, int32_t parameter);
    void selectType(int32_t index);
    void editParameter(ZKControl* control, int32_t parameter, const char* editName);
    void switchEqualizer(bool isOn);
    void reportActiveEqualizers();

    ZKRef<ZKControl> _gainControl; ///< in decibels
    ZKRef<ZKControl> _freqControl; ///< in octaves
    ZKRef<ZKSlider> _qControl;     ///< in octaves
    ZKRef<ZKPopUpButton> _popUp;
    ZKRef<ZKButton> _bypassButton;
    ZKRef<ZKAudioMixerEqualizer> _equalizer;
    ZKRef<ZKStorage> _parameterChanges;
    ZKRef<ZKParametricEqualizer> _processor;
};
