#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// The place of the master strip, which stands on another ground than the tracks' ones.
class ZKAudioMixerMasterView : public ZKView {
    ZK_OBJECT(ZKAudioMixerMasterView, ZKView)
public:
    void drawRect(ZKRect rect) override;
};
