/*
 * Translates between sample formats and their names. Float and object values are converted to and
 * from integers and go through the same two integer methods, so a new format needs a change only
 * in the search for digits here. A null or unknown name gives `ZKAudioNoSampleFormat`.
 */
#include "ZKAudio/UserInterface/ZKAudioSampleFormatFormatter.h"

#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioSampleFormatFormatter);

ZKString* ZKAudioSampleFormatFormatter::getStringForIntValue(int32_t value) {
    return ZKAudioGetSampleFormatName(value);
}

// Also of a translated name, which keeps the digits.
int32_t ZKAudioSampleFormatFormatter::getIntValueForString(ZKString* string) {
    const auto contains = [&](ZKString* part) { return string && string->containsString(part); };
    if (contains("8"_zk))
        return ZKAudioInt8;
    if (contains("16"_zk))
        return ZKAudioInt16;
    if (contains("24"_zk))
        return ZKAudioInt24;
    // The digits 32 fit two formats, so a word has to decide: "32 bit float" gives
    // `ZKAudioFloat32`, and "32 bit" alone gives no format.
    if (contains("32"_zk) && contains("linear"_zk))
        return ZKAudioInt32;
    return contains("32"_zk) && contains("float"_zk) ? ZKAudioFloat32 : ZKAudioNoSampleFormat;
}

ZKString* ZKAudioSampleFormatFormatter::getStringForFloatValue(float value) {
    return getStringForIntValue(ZKTruncate(value));
}

float ZKAudioSampleFormatFormatter::getFloatValueForString(ZKString* string) {
    return static_cast<float>(getIntValueForString(string));
}

ZKString* ZKAudioSampleFormatFormatter::getStringForObjectValue(ZKObject* value) {
    auto* number = ZKCast<ZKNumber>(value);
    return number ? getStringForIntValue(number->getIntValue()) : ""_zk;
}

ZKObject* ZKAudioSampleFormatFormatter::getObjectValueForString(ZKString* string) {
    return ZKNumber::createWithInt(getIntValueForString(string));
}
