#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Holds the strips of all tracks, and draws a line between them.
class ZKAudioMixerStripsView : public ZKView {
    ZK_OBJECT(ZKAudioMixerStripsView, ZKView)
public:
    void drawRect(ZKRect rect) override;
};
