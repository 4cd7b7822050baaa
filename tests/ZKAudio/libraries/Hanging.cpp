// Never comes back.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <unistd.h>

// A signal handler that returns ends pause, hence the endless loop around it.
extern "C" AEffect* VSTPluginMain(VstDispatcher) {
    for (;;)
        pause();
}
