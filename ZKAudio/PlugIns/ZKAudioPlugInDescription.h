#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKAudioProcessor;

/// What a plug-in is. Its processors are made from it, and remember it: archives hold only its identifier.
class ZKAudioPlugInDescription : public ZKObject {
    ZK_OBJECT(ZKAudioPlugInDescription, ZKObject)
public:
    /// What the last search has found. Editing side.
    static void setKnownPlugIns(ZKList* descriptions);
    /// Looks only among the known plug-ins, and never searches for others.
    static ZKAudioPlugInDescription* getKnownPlugInWithIdentifier(ZKString* identifier);

    virtual ZKString* getIdentifier() = 0;
    /// Null when the plug-in does not work. The processor has this description.
    virtual ZKAudioProcessor* createProcessor() = 0;
};
