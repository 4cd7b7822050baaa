/*
 * Turns octaves into cents for showing and cents into octaves for reading, by the same factor of
 * 1200, so 0.25 and 300 belong together. The inherited formatter does the text itself.
 */
#include "Orvo/UserInterface/Formatters/OVCentFormatter.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(OVCentFormatter);

namespace {

constexpr float centsOfOctave = 1200;

} // namespace

void OVCentFormatter::initObject() {
    Inherited::initObject();
    setPositivePrefix("+"_zk);
    setPrecision(0);
    setUnit(ZKLocalizedString("cent", "CentFormatter")->getCString());
}

ZKString* OVCentFormatter::getStringForFloatValue(float octaves) {
    return Inherited::getStringForFloatValue(octaves * centsOfOctave);
}

float OVCentFormatter::getFloatValueForString(ZKString* string) {
    return Inherited::getFloatValueForString(string) / centsOfOctave;
}
