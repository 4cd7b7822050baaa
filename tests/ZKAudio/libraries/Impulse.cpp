// An effect with an editor, a knob, and a sound that it loads, which is no parameter. What is set from outside it takes
// over a moment later, and says then that it looks different.

#include "tests/ZKAudio/libraries/LibraryEffect.h"

#include <string>
#include <utility>

/// What the user does there next, such as "turn 3" or "wheel 4". "load 7b" is a preset, of which the effect tells no
/// more than that it looks different: its knob stands at 0.7 then, and the sound is b. With "glide 9" its knob travels
/// there by itself, as it does from then on whoever sets it, and "tick" starts a clock which is part of its settings.
/// With "write" it uses all keys up to Return.
extern "C" std::string* getGesture() {
    static std::string gesture;
    return &gesture;
}

namespace {

struct Impulse : LibraryEffect {
    struct Settings {
        char knob = '5';
        char sound = 'a';
        char time = 0;
    };

    explicit Impulse(VstDispatcher host) : LibraryEffect(0x1B, nullptr), host(host) {
        flags |= effFlagsHasEditor | effFlagsProgramChunks;
        setParameter = [](AEffect* effect, int32_t, float value) {
            auto& self = *static_cast<Impulse*>(effect);
            const Settings& latest = self.idlesUntilTaken > 0 ? self.coming : self.settings;
            self.takeLater(
                {static_cast<char>('0' + static_cast<int32_t>(value * 10 + 0.5f)), latest.sound, latest.time});
        };
        getParameter = [](AEffect* effect, int32_t) {
            return static_cast<float>(static_cast<Impulse*>(effect)->settings.knob - '0') / 10;
        };
        dispatcher = [](AEffect* effect, int32_t opcode, int32_t, intptr_t value, void* pointer, float) {
            return static_cast<Impulse*>(effect)->answer(opcode, value, pointer);
        };
    }

    intptr_t answer(int32_t opcode, intptr_t value, void* pointer) {
        switch (opcode) {
        case effClose: delete this; return 1;
        case effEditGetRect: *static_cast<ERect**>(pointer) = &rect; return 1;
        case effGetChunk: *static_cast<void**>(pointer) = &settings; return sizeof(settings);
        case effSetChunk: takeLater(*static_cast<const Settings*>(pointer)); return 1;
        case effSetProgramName: takeLater(settings); return 1;
        case effEditIdle: idle(); return 1;
        case effEditKeyDown: return std::exchange(isWriting, isWriting && value != returnKey);
        default: return 0;
        }
    }

    void takeLater(Settings newSettings) {
        coming = newSettings;
        idlesUntilTaken = 2;
    }

    void idle() {
        if (idlesUntilTaken > 0 && --idlesUntilTaken == 0)
            take(coming);
        if (goal != 0)
            glide();
        if (isTicking && ++idles % 10 == 0)
            load({settings.knob, settings.sound, ++settings.time});
        const std::string gesture = std::exchange(*getGesture(), {});
        if (gesture.starts_with("load "))
            load({gesture[5], gesture[6], settings.time});
        else if (gesture.starts_with("glide "))
            takesItsTime = true, goal = gesture.back();
        else if (gesture == "tick")
            isTicking = true;
        else if (gesture == "write")
            isWriting = true;
        else if (!gesture.empty())
            turn(gesture.back(), gesture.starts_with("turn "));
    }

    void take(Settings newSettings) {
        goal = takesItsTime ? newSettings.knob : '\0';
        load({takesItsTime ? settings.knob : newSettings.knob, newSettings.sound, newSettings.time});
    }

    void glide() {
        if (settings.knob != goal)
            turn(static_cast<char>(settings.knob + (goal > settings.knob ? 1 : -1)), false);
        if (settings.knob == goal) {
            goal = 0;
            host(this, audioMasterUpdateDisplay, 0, 0, nullptr, 0);
        }
    }

    void load(Settings newSettings) {
        settings = newSettings;
        host(this, audioMasterUpdateDisplay, 0, 0, nullptr, 0);
    }

    void turn(char knob, bool isTouched) {
        if (isTouched)
            host(this, audioMasterBeginEdit, 0, 0, nullptr, 0);
        settings.knob = knob;
        host(this, audioMasterAutomate, 0, 0, nullptr, getParameter(this, 0));
        if (isTouched)
            host(this, audioMasterEndEdit, 0, 0, nullptr, 0);
    }

    static constexpr intptr_t returnKey = 4;

    VstDispatcher host;
    ERect rect{.top = 0, .left = 0, .bottom = 100, .right = 200};
    Settings settings;
    Settings coming;
    int32_t idlesUntilTaken = 0;
    char goal = 0;
    bool takesItsTime = false;
    bool isTicking = false;
    bool isWriting = false;
    int32_t idles = 0;
};

} // namespace

extern "C" AEffect* VSTPluginMain(VstDispatcher host) { return new Impulse(host); }
