// An effect with an editor, where the user chooses what is no parameter: a sound that it loads. All that it tells of
// that is that it looks different.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <utility>

/// The number of the next sound that the user chooses there; 0 for none.
extern "C" char* getChoice() {
    static char number = 0;
    return &number;
}

namespace {

struct Impulse : LibraryEffect {
    explicit Impulse(VstDispatcher host) : LibraryEffect(0x1B, nullptr), host(host) {
        flags |= effFlagsHasEditor | effFlagsProgramChunks;
        dispatcher = [](AEffect* effect, int32_t opcode, int32_t, intptr_t, void* pointer, float) {
            return static_cast<Impulse*>(effect)->answer(opcode, pointer);
        };
    }

    intptr_t answer(int32_t opcode, void* pointer) {
        switch (opcode) {
        case effClose: delete this; return 1;
        case effEditGetRect: *static_cast<ERect**>(pointer) = &rect; return 1;
        case effGetChunk: *static_cast<void**>(pointer) = &sound; return 1;
        case effSetChunk: sound = *static_cast<const char*>(pointer); return 1;
        case effEditIdle:
            if (*getChoice() != 0) {
                sound = std::exchange(*getChoice(), 0);
                host(this, audioMasterUpdateDisplay, 0, 0, nullptr, 0);
            }
            return 1;
        default: return 0;
        }
    }

    VstDispatcher host;
    ERect rect{.top = 0, .left = 0, .bottom = 100, .right = 200};
    char sound = 'a';
};

} // namespace

extern "C" AEffect* VSTPluginMain(VstDispatcher host) { return new Impulse(host); }
