#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Application/ZKResponder.h"

class ZKColorPicker;
class ZKTextField;

/// A window in which the user chooses a colour.
class ZKColorPanel : public ZKResponder {
    ZK_OBJECT(ZKColorPanel, ZKResponder)
public:
    /// Null when he chooses nothing. Channels are whole numbers up to 255.
    ZKColor* run(ZKColor* initialColor);

    // Sent by its controls.
    void takePickedColor(ZKAction* action);
    void takeChannels(ZKAction* action);
    void keepColor(ZKAction* action);
    void performCancel(ZKAction* action);
    void performOK(ZKAction* action);

private:
    void addPicker(ZKView* view, ZKColor* color);
    void addChannelFields(ZKView* view);
    void addButtons(ZKView* view);

    ZKRef<ZKColorPicker> _picker;
    ZKListOf<ZKTextField> _channelFields; ///< red, green and blue
};
