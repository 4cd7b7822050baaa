#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKAudioPlugInDescription;

/// Keeps a plug-in's name in the preferences while the plug-in is put to work. If the program does not survive that,
/// its next start finds the name there, and switches the plug-in off.
class ZKAudioPlugInActivation {
public:
    /// Null where no plug-in is involved.
    explicit ZKAudioPlugInActivation(ZKAudioPlugInDescription* description);
    ~ZKAudioPlugInActivation();
    ZKAudioPlugInActivation(const ZKAudioPlugInActivation&) = delete;
    ZKAudioPlugInActivation& operator=(const ZKAudioPlugInActivation&) = delete;

    /// Tells the user which plug-in it was, if there was one.
    static void disableCrashedPlugIn();

private:
    const bool _isMarked;
};
