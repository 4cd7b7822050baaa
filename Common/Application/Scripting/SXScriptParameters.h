#pragma once

#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <optional>
#include <span>

/// What a script says of one of its actions. Everything raises ScriptingException, with a reason for whoever has
/// written the script.
class SXScriptParameters {
public:
    explicit SXScriptParameters(ZKAction* action);

    bool has(const char* key) const { return getObject(key); }
    ZKObject* getObject(const char* key) const;

    // -- Nothing, or null, where the script says nothing

    std::optional<double> getNumber(const char* key) const;
    ZKString* getString(const char* key) const;
    /// A factor, a tempo: more than 0.
    std::optional<double> getPositiveNumber(const char* key) const;
    /// One of several names.
    struct Choice {
        const char* name;
        int32_t value;
    };
    std::optional<int32_t> getChoice(const char* key, std::span<const Choice> choices) const;
    /// A note such as "C 3", in Hz.
    std::optional<float> getFrequencyOfNote(const char* key) const;

    // -- They leave the value as it is where the script says nothing.

    void take(const char* key, bool& value) const;
    template <class Number>
    void take(const char* key, Number& value) const {
        if (const std::optional<double> number = getNumber(key))
            value = static_cast<Number>(*number);
    }

private:
    [[noreturn]] static void refuse(const char* key, const char* fault);

    ZKDictionary* _values;
};

template <class... Arguments>
[[noreturn]] void SXRaiseScriptingException(const char* format, const Arguments&... arguments) {
    ZKRaiseException("ScriptingException", format, arguments...);
}
