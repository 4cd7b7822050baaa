#pragma once

#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>
#include <vector>

/// An effect as somebody else writes it, who knows the interface and nothing else of ours. It writes down what its host
/// asks of it, so that tests can read it.
class Effect : public AEffect {
public:
    struct Program {
        std::string name;
        std::array<float, 2> parameters{};
    };

    Effect(VstDispatcher theHost, int32_t id, int32_t inputCount, int32_t outputCount, int32_t theFlags)
        : AEffect{}, host(theHost) {
        magic = expectedMagic;
        uniqueID = id;
        AEffect::version = 7;
        numInputs = inputCount;
        numOutputs = outputCount;
        flags = theFlags;
        numParams = 2;
        dispatcher = [](AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* pointer, float opt) {
            return of(effect).answer(opcode, index, value, pointer, opt);
        };
        process = [](AEffect* effect, float** inputs, float** outputs, int32_t frames) {
            while (of(effect).isStuck)
                std::this_thread::yield();
            of(effect).addSound(inputs, outputs, frames);
        };
        processReplacing = [](AEffect* effect, float** inputs, float** outputs, int32_t frames) {
            for (int32_t channel = 0; channel < effect->numOutputs; ++channel)
                std::fill_n(outputs[channel], frames, 0.0f);
            of(effect).addSound(inputs, outputs, frames);
        };
        setParameter = [](AEffect* effect, int32_t index, float value) {
            of(effect).getParameters()[static_cast<size_t>(index)] = value;
        };
        getParameter = [](AEffect* effect, int32_t index) {
            return of(effect).getParameters()[static_cast<size_t>(index)];
        };
        calls.reserve(1000); // most come while a buffer is processed
    }
    virtual ~Effect() = default;

    std::array<float, 2>& getParameters() { return programs[static_cast<size_t>(program)].parameters; }
    intptr_t askHost(int32_t opcode, int32_t index = 0, intptr_t value = 0, void* pointer = nullptr) {
        return host(this, opcode, index, value, pointer, 0);
    }

    VstDispatcher host;
    std::string title;
    std::atomic<bool> isStuck{false}; ///< in its sound, as a thread that has crashed there
    int32_t interfaceVersion = 2300;  ///< from 2400 on, effects always replace their output
    std::vector<int32_t> calls;       ///< the opcodes that the host has sent since somebody cleared this
    std::vector<Program> programs{{"First", {}}};
    int32_t program = 0;
    std::vector<Program> presets; ///< those whose values are set anew when they are chosen, as many makers do
    intptr_t lastValue = 0;       ///< and what came with the last of them
    float lastOpt = 0;

protected:
    virtual void addSound(float** inputs, float** outputs, int32_t frames) = 0;

    virtual intptr_t answer(int32_t opcode, int32_t index, intptr_t value, void* pointer, float opt) {
        if (const char* failure = std::getenv("SAMPLE_EFFECT_THROWS_AT"); failure && std::atoi(failure) == opcode)
            throw opcode; // which is no exception of anybody
        calls.push_back(opcode);
        lastValue = value;
        lastOpt = opt;
        switch (opcode) {
        case effClose: delete this; return 1;
        case effGetVstVersion: return interfaceVersion;
        case effGetEffectName: return write(title, pointer);
        case effGetProgram: return program;
        case effSetProgram:
            program = static_cast<int32_t>(value);
            if (!presets.empty())
                getParameters() = presets[static_cast<size_t>(program)].parameters;
            return 0;
        case effGetProgramName: return write(programs[static_cast<size_t>(program)].name, pointer);
        case effSetProgramName:
            programs[static_cast<size_t>(program)].name = static_cast<const char*>(pointer);
            return 0;
        default: return 0;
        }
    }

    /// An effect that has nothing to say writes nothing.
    static intptr_t write(const std::string& text, void* buffer) {
        if (!text.empty())
            std::strcpy(static_cast<char*>(buffer), text.c_str());
        return !text.empty();
    }

private:
    static Effect& of(AEffect* effect) { return *static_cast<Effect*>(effect); }
};

/// Ends each library: the way in for hosts, and the last effect for tests.
#define EXPORT_EFFECT(entryPoint, newEffect)                                                 \
    static Effect* lastEffect = nullptr;                                                     \
    extern "C" [[gnu::visibility("default")]] Effect* getLastEffect() { return lastEffect; } \
    extern "C" [[gnu::visibility("default")]] AEffect* entryPoint(VstDispatcher host) {      \
        lastEffect = newEffect;                                                              \
        return lastEffect;                                                                   \
    }
