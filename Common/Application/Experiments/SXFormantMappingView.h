#pragma once

#include "Common/Model/Curves/ZTBezierSegment.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <array>

class ZTBezierCurve;

/// Where each bin of a spectrum goes when its formants are moved. The user draws the way from the old frequency to the
/// new one as a curve over octaves; beside it the bins themselves can be seen.
class SXFormantMappingView : public ZKView {
    ZK_OBJECT(SXFormantMappingView, ZKView)
public:
    void initObject() override;

    /// Everything stays where it is.
    void resetMappingTable();
    /// The bins follow with the next drag.
    virtual void resetCurve();
    void updateMappingTable();
    float getMappedBin(size_t bin) const { return _mappingTable[bin]; }

    void drawRect(ZKRect rect) override;
    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;

private:
    static constexpr int32_t binCount = 512;

    void buildDefaultCurve();
    void shiftCurveBehindHit(double dx, double dy);
    ZKPoint getPlaceOfPoint(ZTBezierPoint point) const;
    void drawOctaves(ZKGraphicsContext* context);
    void drawSegments(ZKGraphicsContext* context);
    void drawCurve(ZKGraphicsContext* context);
    void drawBins(ZKGraphicsContext* context);

    std::array<float, binCount> _mappingTable{}; ///< where each bin goes, as a bin
    ZKRef<ZTBezierCurve> _curve;                 ///< in cents, from the old pitch to the new one
    ZTBezierSegment* _hitSegment = nullptr;      ///< of the curve, while the user drags one of its points
    int32_t _hitPointIndex = 0;
};
