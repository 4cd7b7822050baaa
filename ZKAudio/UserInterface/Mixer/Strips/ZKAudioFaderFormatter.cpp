/*
 * Turns a fader position into a gain first, since the inherited formatter makes decibels out of
 * gains.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioFaderFormatter.h"

#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioFaderFormatter);

ZKString* ZKAudioFaderFormatter::getStringForFloatValue(float position) {
    return Inherited::getStringForFloatValue(ZKAudioFaderPositionToGain(position));
}
