#pragma once

#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"

/// Shows the editors that effects bring along in the panels of their processors.
class ZKAudioEffectPanels : public ZKAudioVSTHostApplication {
public:
    ZKAudioEffectPanels() { install(this); }
    ~ZKAudioEffectPanels() override { install(nullptr); }

    ZKString* getInfo(ZKString* key) override;
    bool canEditorWork(ZKAudioProcessor* processor) override;
    ZKSize getSizeInWindow(ZKSize dots) override;
    bool growEditor(ZKAudioProcessor* processor, ZKSize growth) override;
    void redrawEditor(ZKAudioProcessor* processor) override;
};
