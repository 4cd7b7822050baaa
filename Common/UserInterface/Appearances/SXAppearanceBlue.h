/*
 * Turns the inherited drawing blue by answering one question differently.
 */
#pragma once

#include "Common/UserInterface/Appearances/SXAppearance.h"

/// The same in blue.
class SXAppearanceBlue : public SXAppearance {
    ZK_OBJECT(SXAppearanceBlue, SXAppearance)
public:
    bool isGray() override { return false; }
};
