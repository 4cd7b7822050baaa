#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

class ZKColorWell;

/// Lets the user choose a color.
class ZKColorPrefCtrl : public ZKPreferenceController {
    ZK_OBJECT(ZKColorPrefCtrl, ZKPreferenceController)
public:
    ZKSize getSizeForWidth(float width, float height) override { return {width, 20}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override;
    void performAction(ZKAction* action) override;

private:
    ZKRef<ZKColorWell> _colorWell;
};
