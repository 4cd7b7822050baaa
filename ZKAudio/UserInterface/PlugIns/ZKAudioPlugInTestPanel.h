#pragma once

#include "ZKAudio/PlugIns/ZKAudioPlugInTestProgress.h"

/// While it lives, the progress panel shows how plug-ins are tested, and the Escape key ends that.
class ZKAudioPlugInTestPanel : public ZKAudioPlugInTestProgress {
public:
    ZKAudioPlugInTestPanel() { install(this); }
    ~ZKAudioPlugInTestPanel() override { install(nullptr); }
    ZKAudioPlugInTestPanel(const ZKAudioPlugInTestPanel&) = delete;

    void tellLaunchProgress(ZKString* message) override;
    void begin(bool isCancelable) override;
    void setMessage(ZKString* message) override;
    void setProgress(float progress) override;
    bool isCancelled() override;
    void end() override;
};
