/*
 * Raises 2 to the control's value: -1 gives 0.50, 0 gives 1.00 and 4 gives 16.0.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKEQQFormatter.h"

#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(ZKEQQFormatter);

ZKString* ZKEQQFormatter::getStringForFloatValue(float octaves) {
    const float q = std::exp2(octaves);
    return ZKString::createWithFormat(q < 10 ? "%.2f" : "%.1f", q);
}
