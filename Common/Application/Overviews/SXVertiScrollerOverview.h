#pragma once

#include "Common/Application/Overviews/SXScrollerOverview.h"

/// Shows the notes of a melody at their pitches, beside a note editor. Those stand back whose time is not seen there.
class SXVertiScrollerOverview : public SXScrollerOverview {
    ZK_OBJECT(SXVertiScrollerOverview, SXScrollerOverview)
protected:
    bool isHorizontal() const override { return false; }
    /// In cents.
    Extent getExtent(SXZoroView* view) override;
    double getTolerance() const override { return 1; }
    void drawMelody(ZKGraphicsContext* context, SXZoroView* view, SXMelody* melody, const Extent& extent) override;
};
