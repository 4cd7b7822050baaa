#include "Effect.h"

namespace {

/// A factor for each channel. It has an editor, which shows nothing.
class Gain : public Effect {
public:
    explicit Gain(VstDispatcher host)
        : Effect(host, 0x4761696E, 2, 2, effFlagsCanReplacing | effFlagsCanMono | effFlagsHasEditor) {
        programs = {{"Loud", {1, 1}}, {"Left", {1, 0}}, {"", {0.5f, 0.25f}}};
        numPrograms = static_cast<int32_t>(programs.size());
        initialDelay = 4410;
    }

protected:
    void addSound(float** inputs, float** outputs, int32_t frames) override {
        for (size_t channel = 0; channel < 2; ++channel)
            for (int32_t frame = 0; frame < frames; ++frame)
                outputs[channel][frame] += inputs[channel][frame] * getParameters()[channel];
    }

    intptr_t answer(int32_t opcode, int32_t index, intptr_t value, void* pointer, float opt) override {
        switch (opcode) {
        case effGetParamName: return write(index == 0 ? "Left" : "Right", pointer);
        case effGetParamLabel: return write("%", pointer);
        case effGetParamDisplay:
            return write(std::to_string(static_cast<int>(getParameters()[static_cast<size_t>(index)] * 100)), pointer);
        case effCanBeAutomated: return index == 1;
        case effGetVendorString: return write("Sample Effects", pointer);
        case effGetTailSize: return 22050;
        case effEditGetRect: *static_cast<ERect**>(pointer) = &_editor; return 1;
        case effEditOpen: _editor.right = 320; break;
        case effEditKeyDown: Effect::answer(opcode, index, value, pointer, opt); return index == 'g';
        }
        return Effect::answer(opcode, index, value, pointer, opt);
    }

private:
    ERect _editor{.top = 0, .left = 0, .bottom = 120, .right = 0}; // it knows its width when it is open
};

} // namespace

EXPORT_EFFECT(VSTPluginMain, new Gain(host))
