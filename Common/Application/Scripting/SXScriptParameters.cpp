/*
 * Reads the values a script has given to an action and checks them before they are used. The
 * getters build on one another, from getObject() through getNumber() and getString() to those that
 * ask more of a value. A missing key gives nothing, whereas a value of the wrong kind ends in
 * refuse(), which raises an exception and does not return.
 */
#include "Common/Application/Scripting/SXScriptParameters.h"

#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <algorithm>

// The dictionary is held by a plain pointer, so it has to outlive this object.
SXScriptParameters::SXScriptParameters(ZKAction* action) : _values(action->getUserInfo()) {}

void SXScriptParameters::refuse(const char* key, const char* fault) {
    SXRaiseScriptingException("Parameter '%s' %s", key, fault);
}

ZKObject* SXScriptParameters::getObject(const char* key) const {
    return _values->getObjectForKey(ZKString::createWithCString(key));
}

std::optional<double> SXScriptParameters::getNumber(const char* key) const {
    ZKObject* object = getObject(key);
    if (!object)
        return std::nullopt;
    // This check is what allows the cast below.
    if (!object->isMemberOfClassWithName("ZKNumber"_zk))
        refuse(key, "has to be a number!");
    return static_cast<ZKNumber*>(object)->getDoubleValue();
}

std::optional<double> SXScriptParameters::getPositiveNumber(const char* key) const {
    const std::optional<double> number = getNumber(key);
    // Written as a negation so that a value that is not a number is refused, too.
    if (number && !(*number > 0))
        refuse(key, "has invalid data!");
    return number;
}

ZKString* SXScriptParameters::getString(const char* key) const {
    ZKObject* object = getObject(key);
    if (object && !object->isMemberOfClassWithName("ZKString"_zk))
        refuse(key, "has to be a string!");
    return static_cast<ZKString*>(object);
}

std::optional<int32_t> SXScriptParameters::getChoice(const char* key, std::span<const Choice> choices) const {
    ZKString* name = getString(key);
    if (!name)
        return std::nullopt;
    const auto found =
        std::ranges::find_if(choices, [name](const Choice& choice) { return name->isEqualToCString(choice.name); });
    // As refuse() does not return, the end is never dereferenced below.
    if (found == choices.end())
        refuse(key, "has invalid string!");
    return found->value;
}

std::optional<float> SXScriptParameters::getFrequencyOfNote(const char* key) const {
    ZKString* name = getString(key);
    if (!name)
        return std::nullopt;
    const ZTToneScale* toneScale = ZTToneScale::getDefaultToneScale();
    bool hasOctave = false;
    const int32_t note = ZTToneScale::getNoteNumberForName(name, &hasOctave);
    // A name without an octave fits several notes, so it is refused like an unknown one.
    if (toneScale->getNotesPerOctave() != 12 || note < 0 || !hasOctave)
        refuse(key, "has invalid data!");
    return ZTToneScale::centsToHertz(toneScale->getCentsForNote(note));
}

void SXScriptParameters::take(const char* key, bool& value) const {
    // Whatever is not 0 counts as true, even 0.5.
    if (const std::optional<double> number = getNumber(key))
        value = *number != 0;
}
