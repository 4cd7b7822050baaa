#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

/// Lets the user choose a number by a slider, a text field, or both.
class ZKFloatPrefCtrl : public ZKPreferenceController {
    ZK_OBJECT(ZKFloatPrefCtrl, ZKPreferenceController)
public:
    void setShowsSlider(bool shows) { _showsSlider = shows; }
    void setShowsTextField(bool shows) { _showsTextField = shows; }
    /// Also says what the range is; without one the number is between 0 and 1.
    void setFormatter(ZKNumberFormatter* formatter) { _formatter = formatter; }

    ZKSize getSizeForWidth(float width, float height) override { return {width, 18}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override;
    void performAction(ZKAction* action) override;

private:
    float getTextFieldWidth();
    void setSliderRange();

    ZKRef<ZKSlider> _slider;
    ZKRef<ZKTextField> _textField;
    bool _showsSlider = true;
    bool _showsTextField = false;
    ZKRef<ZKNumberFormatter> _formatter;
};
