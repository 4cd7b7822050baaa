/*
 * Maps a value linearly and lets the target formatter, or the inherited one, write the result.
 */
#include "Orvo/UserInterface/Formatters/OVScaledFormatter.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(OVScaledFormatter);

void OVScaledFormatter::setInput(float offset, float scale) {
    _inputOffset = offset;
    _inputScale = scale;
}

void OVScaledFormatter::setOutput(float offset, float scale) {
    _outputOffset = offset;
    _outputScale = scale;
}

ZKString* OVScaledFormatter::getStringForFloatValue(float value) {
    // With input 10, 20 and output -1, 2, a value of 25 becomes 0.75, then 1.5, then 0.5.
    const float shown = (value - _inputOffset) / _inputScale * _outputScale + _outputOffset;
    return _targetFormatter ? _targetFormatter->getStringForFloatValue(shown)
                            : Inherited::getStringForFloatValue(shown);
}

float OVScaledFormatter::getFloatValueForString(ZKString*) { ZKNotImplemented(); }
