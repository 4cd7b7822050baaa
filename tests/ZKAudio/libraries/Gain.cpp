// An effect as it should be, but for what it prints.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

namespace {

intptr_t answer(LibraryEffect&, int32_t opcode, void* pointer) {
    switch (opcode) {
    case effOpen: return std::puts("Gain is open.");
    case effClose: return std::puts("Gain is closed.");
    case effGetEffectName: return LibraryEffect::tell(pointer, "Half-Gain");
    case effGetVendorString: return LibraryEffect::tell(pointer, "Sample Makers");
    case effGetVstVersion: return 2400;
    default: return 0;
    }
}

} // namespace

extern "C" AEffect* VSTPluginMain(VstDispatcher) { return new LibraryEffect(0x1234ABCD, answer); }
