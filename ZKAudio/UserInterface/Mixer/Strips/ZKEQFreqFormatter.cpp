/*
 * Asks the equalizer itself at each call and rounds to whole hertz; without an equalizer the text
 * is empty.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKEQFreqFormatter.h"

#include "ZKAudio/Effects/ZKParametricEqualizer.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKEQFreqFormatter);

ZKString* ZKEQFreqFormatter::getStringForFloatValue(float) {
    return _processor ? ZKString::createWithFormat("%0.0f Hz", _processor->getFreq()) : ""_zk;
}
