/*
 * Overrides what depends on the user's colours, the lanes and the note table, and adds a grid line
 * to match; the rest is inherited from the gray look.
 */
#pragma once

#include "Common/UserInterface/Appearances/SXAppearance.h"

/// In colours that the user chooses in the preferences.
class SXAppearanceX : public SXAppearance {
    ZK_OBJECT(SXAppearanceX, SXAppearance)
public:
    void drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode mode) override;
    void drawGridLine(float x1, float y1, float x2, float y2, LaneMode mode) override;

protected:
    bool isAppearancePreference(ZKString* key) override;
    void updateColorTable() override;
};
