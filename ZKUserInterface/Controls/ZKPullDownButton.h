#pragma once

#include "ZKUserInterface/Controls/ZKButton.h"

/// Opens a menu of commands below itself. Each item sends its own action to its own target; the title stays.
class ZKPullDownButton : public ZKButton {
    ZK_OBJECT(ZKPullDownButton, ZKButton)
public:
    ZKPullDownButton();

    void setMenu(ZKMenu* menu);
    ZKMenu* getMenu() const { return _menu; }
    /// A quick click then sends the button's own action, and the menu needs a longer press.
    void setSendsActionOnClick(bool sends) { _sendsActionOnClick = sends; }
    /// Returns when the user has chosen something or nothing.
    virtual void popUpMenu();
    /// The one whose menu is open, or null.
    static ZKPullDownButton* getCurrentPullDownButton();

    void setObjectValue(ZKObject* object) override;
    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;
    void applyToSubviews(ZKLocale* locale, ZKString* table) override;
    void breakResponderChain() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKMenu> _menu;
    bool _sendsActionOnClick = false;
};
