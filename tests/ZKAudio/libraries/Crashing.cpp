// Crashes as soon as somebody wants an effect.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <cstdlib>

extern "C" AEffect* VSTPluginMain(VstDispatcher) {
    std::fputs("Out of order!\n", stderr);
    std::abort();
}
