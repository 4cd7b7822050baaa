#include "Effect.h"

namespace {

/// An instrument whose sound is as high as the last key was hit hard. Its settings are one block of bytes.
class Tone : public Effect {
public:
    explicit Tone(VstDispatcher host) : Effect(host, 0x546F6E65, 0, 2, effFlagsIsSynth | effFlagsProgramChunks) {
        interfaceVersion = 2400;
        process = nullptr; // of older interfaces
        programs = {{"Soft", {0.5f, 0}}, {"Hard", {1, 0}}};
        numPrograms = static_cast<int32_t>(programs.size());
    }

protected:
    void addSound(float** inputs, float** outputs, int32_t frames) override {
        size_t next = 0;
        for (int32_t frame = 0; frame < frames; ++frame) {
            while (next < _messageCount && _messages[next].deltaFrames <= frame)
                play(_messages[next++]);
            for (int32_t channel = 0; channel < 2; ++channel)
                outputs[channel][frame] = _level * getParameters()[0];
        }
        _messageCount = 0;
    }

    intptr_t answer(int32_t opcode, int32_t index, intptr_t value, void* pointer, float opt) override {
        switch (opcode) {
        case effProcessEvents: takeMessages(*static_cast<VstEvents*>(pointer)); break;
        case effMainsChanged: _level = 0; break;
        case effGetChunk:
            Effect::answer(opcode, index, value, pointer, opt);
            _chunk = {'s', 'e', 't', ' ', static_cast<char>(getParameters()[0] * 100)};
            *static_cast<void**>(pointer) = _chunk.data();
            return static_cast<intptr_t>(_chunk.size());
        case effSetChunk: getParameters()[0] = static_cast<const char*>(pointer)[value - 1] / 100.0f; break;
        }
        return Effect::answer(opcode, index, value, pointer, opt);
    }

private:
    void takeMessages(const VstEvents& events) {
        _messageCount = static_cast<size_t>(events.numEvents);
        for (size_t index = 0; index < _messageCount; ++index)
            _messages[index] = *events.events[index];
    }
    void play(const VstMidiEvent& message) {
        const int status = message.midiData[0] & 0xF0;
        if (status == 0x90 || status == 0x80)
            _level = status == 0x90 ? static_cast<float>(message.midiData[2]) / 127 : 0;
    }

    float _level = 0;
    std::array<VstMidiEvent, VstEvents::capacity> _messages{};
    size_t _messageCount = 0;
    std::vector<char> _chunk;
};

} // namespace

EXPORT_EFFECT(VSTPluginMain, new Tone(host))
