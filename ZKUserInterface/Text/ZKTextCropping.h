#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// The text with dots in the place of what has no room, at that end which a ZKControl::TextCropping says. Short ones
/// stay whole.
ZKString* ZKCropText(ZKString* text, ZKFont* font, float width, int32_t cropping);
