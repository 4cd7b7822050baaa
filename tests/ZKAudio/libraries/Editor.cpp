// An effect with an editor of its own, and three programs. It writes down what its editor is asked, and reports each
// value that it gets, whoever has set it.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <string>
#include <utility>

extern "C" std::string* getEditorLog() {
    static std::string log;
    return &log;
}

/// Whether its knob moves by itself from now on, as a meter does.
extern "C" bool* getMeterSwitch() {
    static bool isOn = false;
    return &isOn;
}

/// The value of a preset that is on its way; negative for none. Once it is loaded, the effect tells no more than that
/// something has changed.
extern "C" float* getLatePreset() {
    static float value = -1;
    return &value;
}

/// What its knob was turned to, if that waits for the next buffer; negative for nothing.
extern "C" float* getQueuedValue() {
    static float value = -1;
    return &value;
}

/// The number of programs from the next change of its knob on.
extern "C" int32_t* getProgramCount() {
    static int32_t count = 3;
    return &count;
}

namespace {

struct EditorEffect : LibraryEffect {
    explicit EditorEffect(VstDispatcher host) : LibraryEffect(0xED, nullptr), host(host) {
        numPrograms = 3;
        flags |= effFlagsHasEditor;
        setParameter = [](AEffect* effect, int32_t, float value) {
            auto& self = *static_cast<EditorEffect*>(effect);
            self.value = value;
            self.numPrograms = *getProgramCount();
            self.host(effect, audioMasterAutomate, 0, 0, nullptr, value);
        };
        process = processReplacing = [](AEffect* effect, float**, float**, int32_t) {
            if (float& value = *getQueuedValue(); value >= 0)
                effect->setParameter(effect, 0, std::exchange(value, -1.0f));
        };
        dispatcher = [](AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* pointer, float opt) {
            return static_cast<EditorEffect*>(effect)->answer(opcode, index, value, pointer, opt);
        };
    }

    intptr_t answer(int32_t opcode, int32_t index, intptr_t value, void* pointer, float opt) {
        std::string& log = *getEditorLog();
        switch (opcode) {
        case effClose: delete this; return 1;
        case effGetVstVersion: return 2400;
        case effGetProgram: return program;
        case effSetProgram: program = static_cast<int32_t>(value); return 1;
        case effGetProgramName: return tell(pointer, names[program].c_str());
        case effSetProgramName: names[program] = std::string(static_cast<const char*>(pointer)).substr(0, 5); return 1;
        case effEditGetRect: *static_cast<ERect**>(pointer) = &rect; return 1;
        case effEditOpen:
            log += pointer ? "open " : "open nowhere ";
            rect = {0, 0, 120, 300}; // known only now
            return 1;
        case effEditClose: log += "close "; return 1;
        case effEditIdle:
            if (*getMeterSwitch())
                setParameter(this, 0, this->value < 0.5f ? 0.75f : 0.25f);
            if (float& preset = *getLatePreset(); preset >= 0) {
                this->value = std::exchange(preset, -1.0f);
                host(this, audioMasterUpdateDisplay, 0, 0, nullptr, 0);
            }
            return 1;
        case effEditKeyDown:
            if (index == 'b') // wants to be bigger
                log += host(this, audioMasterSizeWindow, 320, 200, nullptr, 0) ? "bigger " : "refused ";
            if (index >= '0' && index <= '9') // the user turns its only knob, and lets go of it
                for (const float step : {0.5f, 1.0f})
                    setParameter(this, 0, step * static_cast<float>(index - '0') / 10);
            if (index >= '0' && index <= '9')
                host(this, audioMasterEndEdit, 0, 0, nullptr, 0);
            return logKey("down ", index, value, opt);
        case effEditKeyUp: return logKey("up ", index, value, opt);
        default: return 0;
        }
    }

    static intptr_t logKey(const char* kind, int32_t character, intptr_t number, float modifiers) {
        *getEditorLog() += kind + std::to_string(character) + "," + std::to_string(number) + "," +
                           std::to_string(static_cast<int>(modifiers)) + " ";
        return 1;
    }

    VstDispatcher host;
    ERect rect{};
    int32_t program = 0;
    std::string names[3] = {"Soft", "Loud", "Mad"};
};

} // namespace

extern "C" AEffect* VSTPluginMain(VstDispatcher host) { return new EditorEffect(host); }
