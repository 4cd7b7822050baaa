#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Shows a colour, and lets the user choose another one. For a gradient it has a smaller well for each colour in it.
class ZKColorWell : public ZKControl {
    ZK_OBJECT(ZKColorWell, ZKControl)
public:
    ZKColorWell() { setIsContinuous(true); }

    /// Null for none.
    void setColor(ZKColor* color);
    ZKColor* getColor() const { return _color; }
    /// Shows whether there is a colour, and switches it on and off. The button keeps the well, not the other way round:
    /// it counts while it stands in the same window.
    void setNullValueIndicatorButton(ZKSwitchButton* button) { _nullValueIndicatorButton = button; }

    /// The wells of a gradient's colours are only enabled with the well that they stand in.
    bool getIsEnabled() override;
    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    bool canBecomeKeyView() override { return getIsEnabled(); }
    void handleEvent(ZKEvent* event) override;
    bool handleKeySequence(ZKString* keySequence, int32_t keyFlags) override;
    void performAction(ZKAction* action) override;
    void drawRect(ZKRect rect) override;
    void breakResponderChain() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKSwitchButton* findNullValueIndicatorButton();
    void letUserChoose();
    void updateSubwells();
    void takeColorOfSubwell(ZKColorWell* subwell);

    ZKRef<ZKColor> _color;
    ZKSwitchButton* _nullValueIndicatorButton = nullptr;
};
