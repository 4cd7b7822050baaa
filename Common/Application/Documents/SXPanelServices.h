#pragma once

#include "ZKFoundation/Runtime/ZKInstallable.h"
#include "ZKFoundation/Runtime/ZKRef.h"

class SXZoroView;
class ZKAudioTimeStamp;
class ZKSoundFile;
class ZTToneScale;

/// The panels that documents and their windows open. Whoever brings one installs services that know it; without one
/// nothing is asked, and the answers are neutral.
class SXPanelServices : public ZKInstallable<SXPanelServices> {
public:
    struct Region {
        bool isCancelled = false;
        // Null where the whole file was chosen, or the region lacks them.
        ZKRef<ZKAudioTimeStamp> userTime;
        ZKRef<ZKAudioTimeStamp> start;
        ZKRef<ZKAudioTimeStamp> end;
    };
    virtual Region chooseRegion(ZKSoundFile* soundFile) { return {}; }

    /// Adds it to those that the tone scale editor offers. Answers its new name there where its own was taken, or null.
    virtual ZKString* registerToneScale(ZTToneScale* toneScale);

    enum EditAssistant : int32_t { CorrectPitch, QuantizeTime };
    virtual void openEditAssistant(int32_t assistant, SXZoroView* view) {}
    /// Edits once more with the values that the panel has.
    virtual void applyEditAssistant(int32_t assistant, SXZoroView* view) {}
};
