#pragma once

#include "Common/Application/Overviews/SXScrollerOverview.h"

/// Shows how loud a melody is from its beginning to its end. Beside an editor, notes stand back whose pitch is not seen
/// there.
class SXHorizScrollerOverview : public SXScrollerOverview {
    ZK_OBJECT(SXHorizScrollerOverview, SXScrollerOverview)
protected:
    /// In seconds.
    Extent getExtent(SXZoroView* view) override;
    double getTolerance() const override { return 0.01; }
    void drawMelody(ZKGraphicsContext* context, SXZoroView* view, SXMelody* melody, const Extent& extent) override;
};
