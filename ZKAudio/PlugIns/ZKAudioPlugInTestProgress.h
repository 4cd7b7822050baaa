#pragma once

#include "ZKFoundation/Runtime/ZKInstallable.h"
#include "ZKFoundation/ZKForward.h"

/// Shows the user how far the test of his plug-ins is, and hears when he has waited long enough. The user interface
/// installs one; until then nobody watches, and nobody cancels. Main thread.
class ZKAudioPlugInTestProgress : public ZKInstallable<ZKAudioPlugInTestProgress> {
public:
    /// The application is starting, and the user sees what it does.
    virtual void tellLaunchProgress(ZKString* message) {}

    virtual void begin(bool isCancelable) {}
    virtual void setMessage(ZKString* message) {}
    /// From 0 to 1, for each plug-in.
    virtual void setProgress(float progress) {}
    /// Asked again and again, also while nothing is shown.
    virtual bool isCancelled() { return false; }
    virtual void end() {}
};
