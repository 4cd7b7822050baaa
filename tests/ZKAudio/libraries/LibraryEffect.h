/*
 * Sets up a stereo effect whose dispatcher hands each opcode to a plain function, so a library has
 * to supply just that function and a number. What setParameter stores in the value is the factor
 * that processReplacing applies to both channels. A subclass that passes null for the function has
 * to put its own dispatcher in place, since the one here calls the pointer without a check.
 */
#pragma once

#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"

#include <cstdio>

/// What the effects of the tests have in common: stereo in, stereo out, one parameter. Each library answers in its own
/// way what it is asked.
struct LibraryEffect : AEffect {
    using Answer = intptr_t (*)(LibraryEffect& effect, int32_t opcode, void* pointer);

    Answer answer;
    float value = 0.5f;

    LibraryEffect(int32_t number, Answer answer) : AEffect{}, answer(answer) {
        magic = expectedMagic;
        numParams = 1;
        numInputs = 2;
        numOutputs = 2;
        flags = effFlagsCanReplacing;
        uniqueID = number;
        version = 1;
        dispatcher = [](AEffect* effect, int32_t opcode, int32_t, intptr_t, void* pointer, float) {
            auto& self = *static_cast<LibraryEffect*>(effect);
            const intptr_t result = self.answer(self, opcode, pointer);
            // The answer comes first because it may still use the effect, and its result waits in
            // a local while the effect goes.
            if (opcode == effClose)
                delete &self;
            return result;
        };
        setParameter = [](AEffect* effect, int32_t, float value) {
            static_cast<LibraryEffect*>(effect)->value = value;
        };
        getParameter = [](AEffect* effect, int32_t) { return static_cast<LibraryEffect*>(effect)->value; };
        processReplacing = [](AEffect* effect, float** in, float** out, int32_t frames) {
            for (int32_t channel = 0; channel < 2; ++channel)
                for (int32_t frame = 0; frame < frames; ++frame)
                    out[channel][frame] = in[channel][frame] * static_cast<LibraryEffect*>(effect)->value;
        };
        process = processReplacing;
    }

    static intptr_t tell(void* pointer, const char* text) {
        // Writes at most 63 characters and the closing zero, so the buffer needs room for 64
        // bytes.
        std::snprintf(static_cast<char*>(pointer), 64, "%s", text);
        return 1;
    }
};
