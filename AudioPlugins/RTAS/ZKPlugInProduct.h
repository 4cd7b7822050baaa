#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <cstdint>

class ZKAudioProcessor;

/// What a plug-in's library is about. The product installs itself when the library is loaded, before a host has called
/// anything; all calls but one come on the thread of the user interface.
class ZKPlugInProduct {
public:
    virtual ~ZKPlugInProduct() = default;

    static ZKPlugInProduct* getProduct();
    /// The product stays its owner's.
    static void install(ZKPlugInProduct* product);

    /// Called for the first instance in a process, and when the last one has gone.
    virtual void launch() {}
    virtual void shutDown() {}

    /// A new one, which does not run yet.
    virtual ZKRef<ZKAudioProcessor> createProcessor() = 0;
    /// The host has nothing else to do.
    virtual void idle(ZKAudioProcessor* processor) {}
    /// The next buffers go into a file, at a tempo of their own, and the idle time would come too late. On the thread
    /// that renders them, while nobody edits.
    virtual void prepareForFile(ZKAudioProcessor* processor) {}
};
