#pragma once

#include "ZKUserInterface/Controls/ZKButton.h"

/// Mutes a track. While it is on it has another colour than what sounds.
class ZKAudioMuteButton : public ZKButton {
    ZK_OBJECT(ZKAudioMuteButton, ZKButton)
public:
    void drawRect(ZKRect rect) override;

    /// The button of a muted track without its title, also for views that draw their buttons themselves.
    static void drawMutedButton(ZKGraphicsContext* context, ZKRect rect, int32_t style, bool isFocused);
};
