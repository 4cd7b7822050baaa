// An effect with an editor, and two programs of three parameters: two knobs, and a switch that ties them together. What
// the user turns there it tells, but not what goes along. It has no form of its own for its settings.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <string>
#include <utility>

/// What the user does there next. "turn 07" and "wheel 07" set the first parameter to 0.7, "choose 1" takes the other
/// program, and so does "slip 1", of which the effect tells nothing. With "swing" a fourth parameter moves from then
/// on, and with "roam" the program changes, both untold. With "wobble" the fourth one moves with each buffer, and is
/// told. "take 07" takes hold of a knob and turns it, and "leave 07" turns it and lets it go.
extern "C" std::string* getGesture() {
    static std::string gesture;
    return &gesture;
}

/// The current program, and what is set in each.
extern "C" std::string* getSettings() {
    static std::string settings;
    return &settings;
}

namespace {

struct Tied : LibraryEffect {
    explicit Tied(VstDispatcher host) : LibraryEffect(0x71, nullptr), host(host) {
        numPrograms = 2;
        numParams = 4;
        flags |= effFlagsHasEditor;
        setParameter = [](AEffect* effect, int32_t index, float value) {
            static_cast<Tied*>(effect)->set(index, static_cast<char>('0' + static_cast<int32_t>(value * 10 + 0.5f)));
        };
        getParameter = [](AEffect* effect, int32_t index) {
            const auto& self = *static_cast<Tied*>(effect);
            const char digit = index == 3 ? self.swing : self.programs[self.program][static_cast<size_t>(index)];
            return static_cast<float>(digit - '0') / 10;
        };
        process =
            processReplacing = [](AEffect* effect, float**, float**, int32_t) { static_cast<Tied*>(effect)->render(); };
        dispatcher = [](AEffect* effect, int32_t opcode, int32_t, intptr_t value, void* pointer, float) {
            return static_cast<Tied*>(effect)->answer(opcode, value, pointer);
        };
        describe();
    }

    intptr_t answer(int32_t opcode, intptr_t value, void* pointer) {
        switch (opcode) {
        case effClose: delete this; return 1;
        case effGetProgram: return program;
        case effGetProgramName: return tell(pointer, program == 0 ? "Low" : "High");
        case effSetProgram: choose(static_cast<int32_t>(value)); return 1;
        case effEditGetRect: *static_cast<ERect**>(pointer) = &rect; return 1;
        case effEditIdle: idle(); return 1;
        default: return 0;
        }
    }

    void idle() {
        if (isSwinging)
            swing = swing == '9' ? '0' : static_cast<char>(swing + 1);
        if (isRoaming)
            choose(1 - program);
        const std::string gesture = std::exchange(*getGesture(), {});
        if (gesture == "swing")
            isSwinging = true;
        else if (gesture == "wobble")
            isWobbling = true;
        else if (gesture == "roam")
            isRoaming = !isRoaming;
        else if (gesture.starts_with("choose ") || gesture.starts_with("slip "))
            choose(gesture.back() - '0');
        else if (!gesture.empty())
            turn(gesture[gesture.size() - 2] - '0', gesture.back(), gesture.substr(0, gesture.find(' ')));
        if (gesture.starts_with("choose "))
            host(this, audioMasterUpdateDisplay, 0, 0, nullptr, 0);
    }

    void render() {
        if (isWobbling)
            turn(3, swing == '9' ? '0' : static_cast<char>(swing + 1), {});
    }

    void turn(int32_t index, char digit, std::string_view way) {
        if (way == "turn" || way == "take")
            host(this, audioMasterBeginEdit, index, 0, nullptr, 0);
        set(index, digit);
        host(this, audioMasterAutomate, index, 0, nullptr, getParameter(this, index));
        if (way == "turn" || way == "leave")
            host(this, audioMasterEndEdit, index, 0, nullptr, 0);
    }

    void set(int32_t index, char digit) {
        std::string& values = programs[program];
        (index == 3 ? swing : values[static_cast<size_t>(index)]) = digit;
        if (values[2] != '0')
            values[0] = values[1] = values[index == 1 ? 1 : 0];
        describe();
    }

    void choose(int32_t index) {
        program = index;
        describe();
    }

    void describe() const { *getSettings() = std::to_string(program) + " " + programs[0] + " " + programs[1]; }

    VstDispatcher host;
    ERect rect{.top = 0, .left = 0, .bottom = 100, .right = 200};
    int32_t program = 0;
    std::string programs[2] = {"590", "340"};
    char swing = '0';
    bool isSwinging = false;
    bool isRoaming = false;
    bool isWobbling = false;
};

} // namespace

extern "C" AEffect* VSTPluginMain(VstDispatcher host) { return new Tied(host); }
