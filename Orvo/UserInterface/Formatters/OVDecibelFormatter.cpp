#include "Orvo/UserInterface/Formatters/OVDecibelFormatter.h"

#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(OVDecibelFormatter);

ZKString* OVDecibelFormatter::getStringForFloatValue(float position) {
    return Inherited::getStringForFloatValue(ZKAudioFaderPositionToGain(position));
}

float OVDecibelFormatter::getFloatValueForString(ZKString* string) {
    return ZKAudioGainToFaderPosition(Inherited::getFloatValueForString(string));
}
