#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

class ZKAudioDevice;
class ZKNumberFormatter;

/// Lets the user choose the audio device, its sample rate and its buffer size. The device keeps what was chosen.
///
/// Transport and device stand still while something changes, and go on afterwards.
class ZKAudioDevicePrefCtrl : public ZKPreferenceController {
    ZK_OBJECT(ZKAudioDevicePrefCtrl, ZKPreferenceController)
public:
    ZKSize getSizeForWidth(float width, float height) override;
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override;
    void handleNotification(ZKNotification* notification) override;
    void performAction(ZKAction* action) override;

    // -- Sent by its controls

    void chooseDevice(ZKAction* action);
    void selectSampleRate(ZKAction* action);
    void selectBufferSize(ZKAction* action);
    void showControlPanel(ZKAction* action);
    void changeIgnoreBufferUnderruns(ZKAction* action);

private:
    ZKRect getRect(int32_t row) const;
    ZKRef<ZKPopUpButton> addRow(int32_t row, ZKString* title, ZKString* actionName);
    void buildParameterControls();
    void fillParameterControls(ZKAudioDevice* device);
    void removeParameterControls();
    void updateDriverButton(bool isShown);

    ZKRect _firstRow; ///< of controls; the later ones are as wide as it is
    ZKRef<ZKPopUpButton> _defaultDevicePopUpButton;
    ZKRef<ZKButton> _driverButton; ///< only for drivers that have a window of their own
    ZKRef<ZKPopUpButton> _sampleRatePopUpButton;
    ZKRef<ZKPopUpButton> _bufferSizePopUpButton;
    ZKRef<ZKSwitchButton> _ignoreBufferUnderrunsSwitch;
    ZKListOf<ZKControl> _parameterControls; ///< while the device is open
};
