#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

/// One of several values, by a pop-up button. The preferences hold the value itself.
class ZKPopUpPrefCtrl : public ZKPreferenceController {
    ZK_OBJECT(ZKPopUpPrefCtrl, ZKPreferenceController)
public:
    void setValues(ZKList* values);
    ZKList* getValues() const { return _values; }
    /// Without a formatter and titles the values are strings, and their own titles.
    void setFormatter(ZKFormatter* formatter) { _formatter = formatter; }
    void setItemTitles(ZKList* titles) { _itemTitles = titles; }

    ZKSize getSizeForWidth(float width, float height) override { return {width, 20}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void performAction(ZKAction* action) override;

protected:
    /// Whether a stored value that is not offered stays, as that of a device which is away. Otherwise the first one
    /// takes its place when the user sees the choice.
    virtual bool keepsUnknownValue() const { return false; }

private:
    void showItems();
    int32_t getIndexOfStoredValue() const;
    ZKString* getItemTitleAtIndex(int32_t index) const;

    ZKRef<ZKList> _values;
    ZKRef<ZKPopUpButton> _popUpButton;
    ZKRef<ZKFormatter> _formatter;
    ZKRef<ZKList> _itemTitles;
};
