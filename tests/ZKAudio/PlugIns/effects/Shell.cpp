#include "Effect.h"

namespace {

/// Several effects in one library: the host's answer tells which one it wants. Each adds its own number to the sound.
class Member : public Effect {
public:
    Member(VstDispatcher host, int32_t id) : Effect(host, id, 2, 2, effFlagsCanReplacing) {}

protected:
    void addSound(float** inputs, float** outputs, int32_t frames) override {
        for (int32_t channel = 0; channel < 2; ++channel)
            for (int32_t frame = 0; frame < frames; ++frame)
                outputs[channel][frame] += inputs[channel][frame] + static_cast<float>(uniqueID);
    }
};

Effect* newMember(VstDispatcher host) {
    const intptr_t id = host(nullptr, audioMasterCurrentId, 0, 0, nullptr, 0);
    return id == 0x1ABCD || id == 2 ? new Member(host, static_cast<int32_t>(id)) : nullptr;
}

} // namespace

EXPORT_EFFECT(MAIN, newMember(host))
