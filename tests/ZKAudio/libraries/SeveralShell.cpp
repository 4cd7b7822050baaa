// One library that holds two instruments, and a third that can't be made.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <iterator>

namespace {

struct Member {
    int32_t number;
    const char* title;
};
// The order counts: the shell lists the members in it, and VSTPluginMain refuses the one at index
// 2.
constexpr Member members[] = {{0xA1, "Organ"}, {0xB2, "Piano"}, {0xC3, "Broken"}};

intptr_t answerAsMember(LibraryEffect& effect, int32_t opcode, void*) { return opcode == effGetVstVersion ? 2400 : 0; }

intptr_t answerAsShell(LibraryEffect& effect, int32_t opcode, void* pointer) {
    // Shared by all shells of the process and never set back: successive calls return 0xA1, 0xB2,
    // 0xC3, and from then on 0.
    static size_t next = 0;
    if (opcode == effGetPlugCategory)
        return kPlugCategShell;
    if (opcode != effShellGetNextPlugin || next == std::size(members))
        return 0;
    LibraryEffect::tell(pointer, members[next].title);
    return members[next++].number;
}

} // namespace

// The number that the host gives decides: 0 makes the shell, 0xC3 gives null, and any other
// becomes an instrument with that number, whether it is listed or not.
extern "C" AEffect* VSTPluginMain(VstDispatcher host) {
    const auto wanted = static_cast<int32_t>(host(nullptr, audioMasterCurrentId, 0, 0, nullptr, 0));
    if (wanted == 0)
        return new LibraryEffect(0x5E11, answerAsShell);
    if (wanted == members[2].number)
        return nullptr;
    auto* effect = new LibraryEffect(wanted, answerAsMember);
    effect->flags |= effFlagsIsSynth;
    effect->numInputs = 0;
    return effect;
}
