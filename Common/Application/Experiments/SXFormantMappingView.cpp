/*
 * Lets the user bend a curve that maps old pitches to new ones, and works out from it where the
 * bins of a spectrum go. The curve is kept in cents; mouse points are converted from pixels to
 * cents, and drawn points back again. A drag moves a handle, may shift the curve behind it,
 * rebuilds the mapping table and redraws. The curve is made when first needed, by drawing or by an
 * update of the table, and lies on the diagonal, which agrees with the table's initial state.
 */
#include "Common/Application/Experiments/SXFormantMappingView.h"

#include "Common/Model/Curves/ZTBezierCurve.h"
#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cmath>
#include <numeric>

ZK_DESCRIBE(SXFormantMappingView);

namespace {

constexpr float lowestFrequency = 8.1757989F; ///< of MIDI note 0, from which pitches are counted
constexpr float centsPerOctave = 1200;
constexpr float binWidth = 43.06640625F; ///< 44100 Hz by 1024

// Both plots begin at the same height, the second one behind the first.
constexpr ZKPoint origin{50, 550};
constexpr float binsX = 650;
constexpr float axisLength = 530;
constexpr float lowestOctave = 4;
constexpr float pixelsPerOctave = 70;
constexpr float centsPerPixel = centsPerOctave / pixelsPerOctave;

// 440 Hz gives 6900 cents, 100 for each semitone above note 0. Zero has no finite pitch, so bin 0
// must not come here.
double getPitch(float frequency) { return centsPerOctave * std::log2(frequency / lowestFrequency); }
float getFrequency(double pitch) { return lowestFrequency * static_cast<float>(std::exp2(pitch / centsPerOctave)); }
const float startFrequency = lowestFrequency * std::exp2(lowestOctave);

// 1000 Hz is 8321 cents or 6.93 octaves; less the 4 at the origin that makes 2.93 octaves and 205
// pixels. getPitchAtDistance goes the other way.
float getDistance(double pitch) {
    return (static_cast<float>(pitch / centsPerOctave) - lowestOctave) * pixelsPerOctave;
}
float getPitchAtDistance(float distance) { return (distance / pixelsPerOctave + lowestOctave) * centsPerOctave; }

ZKColor* gray() { return ZKColor::colorWithRGB(0.5F, 0.5F, 0.5F); }
ZKColor* getScaleColor() { return SXGetSkinColor("ink3"_zk, gray()); }
ZKColor* getCurveColor() { return SXGetSkinColor("ink"_zk, ZKColor::blackColor()); }

/// A tick on both axes of a plot.
void drawTicks(ZKGraphicsContext* context, float x, float distance) {
    context->setColor(getScaleColor());
    context->drawLine(x + distance, origin.y, x + distance, origin.y + 8);
    context->drawLine(x, origin.y - distance, x - 8, origin.y - distance);
}

void drawNumbers(ZKGraphicsContext* context, float x, float distance, int32_t number) {
    ZKString* text = ZKString::createWithFormat("%d", number);
    context->setColor(getScaleColor());
    context->drawString(text, x + distance - 11, origin.y + 22);
    context->drawString(text, x - 40, origin.y - distance + 5);
}

void drawAxes(ZKGraphicsContext* context, float x, float length) {
    context->setColor(SXGetSkinColor("track"_zk, gray()));
    context->drawLine(x, origin.y, x + length, origin.y);
    context->drawLine(x, origin.y, x, origin.y - length);
    // The diagonal, on which old and new frequency are the same.
    context->drawLine(x, origin.y, x + length, origin.y - length);
}

} // namespace

void SXFormantMappingView::initObject() {
    Inherited::initObject();
    // The array starts as zeros, which would send every bin to bin 0 until the curve is first
    // dragged.
    resetMappingTable();
}

void SXFormantMappingView::resetMappingTable() { std::iota(_mappingTable.begin(), _mappingTable.end(), 0.0F); }

void SXFormantMappingView::resetCurve() { buildDefaultCurve(); }

void SXFormantMappingView::buildDefaultCurve() {
    // It belongs to the curve that is replaced below, and a drag must not go on with it.
    _hitSegment = nullptr;
    _curve = ZKNew<ZTBezierCurve>();
    const double start = getPitch(startFrequency);
    const double firstControl = getPitch(1000);
    const double secondControl = getPitch(1500);
    const double end = getPitch(2500);
    const double high = getPitch(10000);
    const double highest = getPitch(22100);
    const ZKRef<ZTBezierSegment> bend = ZKNew<ZTBezierSegment>();
    // The points have the same pitch on both axes, so the three segments form one straight line
    // that moves nothing. The controls at 1000 and 1500 Hz are there to bend it.
    bend->initWithPoints(start, start, firstControl, firstControl, secondControl, secondControl, end, end);
    const ZKRef<ZTBezierSegment> middle = ZKNew<ZTBezierSegment>();
    middle->initLinear(end, end, high, high);
    const ZKRef<ZTBezierSegment> top = ZKNew<ZTBezierSegment>();
    top->initLinear(high, high, highest, highest);
    for (ZTBezierSegment* segment : {bend.get(), middle.get(), top.get()})
        segment->appendToBezierCurve(_curve);
}

void SXFormantMappingView::updateMappingTable() {
    if (!_curve)
        buildDefaultCurve();
    constexpr double tolerance = 0.01;
    // The default curve starts at 130.8 Hz, 3.04 bins up, so the loop begins with bin 4. Bins 0 to
    // 3 keep what resetMappingTable gave them. The last bin, 511, is at 22007 Hz and still below
    // that curve's end.
    for (int32_t bin = ZKTruncate(startFrequency / binWidth) + 1; bin < binCount; ++bin) {
        const double pitch = _curve->getYForX(getPitch(static_cast<float>(bin) * binWidth), tolerance);
        // The place is a fraction and may lie past the last bin: where the curve is an octave
        // higher, bin 300 goes to 600.
        _mappingTable[static_cast<size_t>(bin)] = getFrequency(pitch) / binWidth;
    }
}

// -- Dragging the points of the curve

void SXFormantMappingView::mouseDown(ZKPoint point, int32_t, int32_t) {
    // Five pixels in the curve's own units, about 86 cents.
    constexpr float radius = 5 * centsPerPixel;
    _hitPointIndex = 0;
    _hitSegment = _curve ? _curve->hitTest(radius, getPitchAtDistance(point.x - origin.x),
                                           getPitchAtDistance(origin.y - point.y), &_hitPointIndex)
                         : nullptr;
}

void SXFormantMappingView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    if (!_hitSegment)
        return;
    // A difference needs the scale alone, not the origin: 7 pixels to the right are 120 cents up.
    const double dx = (point.x - previousPoint.x) * centsPerPixel;
    const double dy = (previousPoint.y - point.y) * centsPerPixel;
    const bool isEnd = _hitPointIndex == ZTBezierSegment::StartPoint || _hitPointIndex == ZTBezierSegment::EndPoint;
    const bool isCurveStart = _hitSegment == _curve->getFirstSegment() && _hitPointIndex == ZTBezierSegment::StartPoint;
    // Dragging the start of the curve takes the rest along; at another end of a segment the Alt
    // key is needed for that. Without a next segment nothing is shifted.
    const bool shiftsRest = isEnd && (isCurveStart || (flags & ZKEvent::AltKey)) && _hitSegment->getNextSegment();
    // The move comes first in the condition, as it has to happen for a control point or a plain
    // drag, too. When it answers false, the rest stays.
    if (_hitSegment->moveHandle(_hitPointIndex, dx, dy) && shiftsRest) {
        shiftCurveBehindHit(dx, dy);
        constexpr int smoothingPasses = 3;
        for (int pass = 0; pass < smoothingPasses && !isCurveStart; ++pass)
            for (auto* segment = _curve->getFirstSegment()->getNextSegment(); segment;
                 segment = segment->getNextSegment())
                segment->makeJointSmooth(ZTBezierSegment::StartPoint);
    }
    updateMappingTable();
    setNeedsDisplay();
    getWindow()->displayIfNeeded();
}

/// As it is, but for its last point.
void SXFormantMappingView::shiftCurveBehindHit(double dx, double dy) {
    ZTBezierSegment* segment =
        _hitPointIndex == ZTBezierSegment::StartPoint ? _hitSegment : _hitSegment->getNextSegment();
    // Starts with the end control point, since moveHandle has already dealt with the dragged
    // joint; later segments move from their start point on. The handle numbers have to run in a
    // row up to EndPoint.
    for (int32_t firstHandle = ZTBezierSegment::EndControlPoint; segment; segment = segment->getNextSegment()) {
        for (int32_t handle = firstHandle; handle <= ZTBezierSegment::EndPoint; ++handle)
            segment->moveHandleBy(handle, dx, dy);
        firstHandle = ZTBezierSegment::StartPoint;
    }
    // The loop has moved the last point as well, so it is brought back.
    _curve->getLastSegment()->moveHandle(ZTBezierSegment::EndPoint, -dx, -dy);
}

// -- Drawing

ZKPoint SXFormantMappingView::getPlaceOfPoint(ZTBezierPoint point) const {
    return {origin.x + getDistance(point.x), origin.y - getDistance(point.y)};
}

void SXFormantMappingView::drawRect(ZKRect rect) {
    if (!_curve)
        buildDefaultCurve();
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    const ZKScopeExit end([&] { context->restoreGraphicsState(); });
    context->setColor(SXGetSkinColor("ground"_zk, ZKColor::colorWithRGB(1, 1, 1)));
    context->fillRect(rect);
    context->setLineWidth(1);
    context->setFont(ZKFont::defaultFontWithHeight(9));
    drawOctaves(context);
    drawSegments(context);
    drawCurve(context);
    drawBins(context);
}

void SXFormantMappingView::drawOctaves(ZKGraphicsContext* context) {
    drawAxes(context, origin.x, axisLength);
    for (int32_t frequency = 500; frequency <= 20000; frequency += 500)
        drawTicks(context, origin.x, getDistance(getPitch(static_cast<float>(frequency))));
    // Further up the steps of 500 Hz crowd together, as the axis counts octaves, so just these
    // five get numbers.
    for (const int32_t frequency : {1000, 2000, 5000, 10000, 20000})
        drawNumbers(context, origin.x, getDistance(getPitch(static_cast<float>(frequency))), frequency);
}

void SXFormantMappingView::drawSegments(ZKGraphicsContext* context) {
    ZKColor* const endColor = SXGetSkinColor("accent"_zk, ZKColor::colorWithRGB(1, 0, 0));
    ZKColor* const controlColor = SXGetSkinColor("accent"_zk, ZKColor::colorWithRGB(0, 0, 1));
    const auto drawArm = [&](ZTBezierPoint end, ZTBezierPoint control) {
        const ZKPoint endPlace = getPlaceOfPoint(end);
        const ZKPoint controlPlace = getPlaceOfPoint(control);
        context->setColor(controlColor);
        context->drawLine(endPlace.x, endPlace.y, controlPlace.x, controlPlace.y);
        context->fillCircle(controlPlace, 2);
        context->setColor(endColor);
        context->fillCircle(endPlace, 4);
    };
    for (ZTBezierSegment* segment : ZKEach<ZTBezierSegment>(_curve->bezierSegments())) {
        drawArm(segment->getStartPoint(), segment->getStartControlPoint());
        drawArm(segment->getEndPoint(), segment->getEndControlPoint());
    }
}

void SXFormantMappingView::drawCurve(ZKGraphicsContext* context) {
    context->setColor(getCurveColor());
    context->moveTo(origin.x, origin.y);
    const float end = getDistance(_curve->getLastSegment()->getEndPoint().x);
    // One point for each pixel: the place is turned into a pitch, looked up on the curve and
    // turned back. The tolerance can be coarser than the table's, as a cent is 0.06 pixels.
    for (float distance = 1; distance < end; ++distance)
        context->lineTo(origin.x + distance, origin.y - getDistance(_curve->getYForX(getPitchAtDistance(distance), 1)));
    context->strokePath();
}

void SXFormantMappingView::drawBins(ZKGraphicsContext* context) {
    drawAxes(context, binsX, binCount);
    for (int32_t frequency = 1000; frequency <= 20000; frequency += 1000) {
        // A bin is one pixel wide here, so 1000 Hz lies 23 pixels along and 20000 Hz 464.
        const float distance = static_cast<float>(frequency) / binWidth;
        drawTicks(context, binsX, distance);
        if (frequency % 2000 == 0)
            drawNumbers(context, binsX, distance, frequency);
    }
    context->setColor(getCurveColor());
    context->moveTo(binsX, origin.y);
    // The table holds bins, which are pixels in this plot, and needs no conversion.
    for (size_t bin = 1; bin < _mappingTable.size(); ++bin)
        context->lineTo(binsX + static_cast<float>(bin), origin.y - _mappingTable[bin]);
    context->strokePath();
}
