#include "Effect.h"

// Answers a record that is none of the interface.
extern "C" [[gnu::visibility("default")]] AEffect* VSTPluginMain(VstDispatcher host) {
    static AEffect effect{.magic = 1};
    return &effect;
}
