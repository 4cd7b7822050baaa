/*
 * Gives controls their float by narrowing the double that a subclass reads.
 */
#include "Common/UserInterface/Formatters/SXSongTimeFormatter.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXSongTimeFormatter);

float SXSongTimeFormatter::getFloatValueForString(ZKString* string) {
    return static_cast<float>(getTimeForString(string));
}
