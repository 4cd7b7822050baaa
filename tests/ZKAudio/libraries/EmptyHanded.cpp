// Has the entry point of an effect, and no effect.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

extern "C" AEffect* VSTPluginMain(VstDispatcher) { return nullptr; }
