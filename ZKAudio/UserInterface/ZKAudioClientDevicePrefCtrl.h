#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

/// Lets the user choose how sound is exchanged with a host that the system plays into, and connect to it anew.
///
/// The device takes the size of its buffers at once, and their number when it connects.
class ZKAudioClientDevicePrefCtrl : public ZKPreferenceController {
    ZK_OBJECT(ZKAudioClientDevicePrefCtrl, ZKPreferenceController)
public:
    ZKSize getSizeForWidth(float width, float height) override { return {width, 98}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override;

    // -- Sent by its controls

    void selectBufferSize(ZKAction* action);
    void selectBufferCount(ZKAction* action);
    void selectBufferPreload(ZKAction* action);
    void reconnect(ZKAction* action);

private:
    ZKRef<ZKPopUpButton> addRow(ZKRect row, ZKString* title, std::initializer_list<int32_t> values,
                                ZKString* actionName);

    ZKRef<ZKPopUpButton> _bufferSizePopUpButton; ///< null while no device is there, like the others
    ZKRef<ZKPopUpButton> _bufferCountPopUpButton;
    ZKRef<ZKPopUpButton> _bufferPreloadPopUpButton;
};
