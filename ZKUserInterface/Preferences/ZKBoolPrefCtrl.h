#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

/// Yes or no, by a check box.
class ZKBoolPrefCtrl : public ZKPreferenceController {
    ZK_OBJECT(ZKBoolPrefCtrl, ZKPreferenceController)
public:
    void updateControls() override;
    ZKSize getSizeForWidth(float width, float height) override { return {width, 16}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void performAction(ZKAction* action) override;

private:
    ZKRef<ZKSwitchButton> _button;
};
