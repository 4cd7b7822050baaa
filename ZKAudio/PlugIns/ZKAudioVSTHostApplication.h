#pragma once

#include "ZKFoundation/Runtime/ZKInstallable.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKFoundation/ZKForward.h"

class ZKAudioProcessor;

/// What effects ask of the application around them. The user interface installs it; until then nobody is there to
/// answer. Main thread.
class ZKAudioVSTHostApplication : public ZKInstallable<ZKAudioVSTHostApplication> {
public:
    /// Who has made the application: "ZKVendorInfo", "ZKTitleInfo", "ZKVersionInfo". May be null.
    virtual ZKString* getInfo(ZKString* key) { return nullptr; }

    /// Whether there is a window with the processor's editor, and the user could answer now what that asks him.
    virtual bool canEditorWork(ZKAudioProcessor* processor) { return false; }
    /// The size in our windows of an editor, which counts in the dots of the screen.
    virtual ZKSize getSizeInWindow(ZKSize dots) { return dots; }
    /// Gives the editor so many pixels more, and its window with it. False when it is not shown.
    virtual bool growEditor(ZKAudioProcessor* processor, ZKSize growth) { return false; }
    virtual void redrawEditor(ZKAudioProcessor* processor) {}
};
