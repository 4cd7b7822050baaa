// Works, and crashes when it is closed.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <cstdlib>

namespace {

intptr_t answer(LibraryEffect&, int32_t opcode, void*) {
    if (opcode == effClose)
        std::abort();
    return 0;
}

} // namespace

extern "C" AEffect* VSTPluginMain(VstDispatcher) { return new LibraryEffect(7, answer); }
