/*
 * Draws the joint response of several equalizers and lets the user drag their handles. Frequencies
 * run logarithmically from left to right and gains linearly from top to bottom; two pairs of
 * inverse functions translate between these and places in the view, for drawing as well as for
 * dragging. Each equalizer has a storage of change flags at the same index in a second list. A
 * timer takes these flags and asks for a redraw, so edits made elsewhere show up too. A drag
 * writes to the equalizer's parameters and stores nothing in the view.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphView.h"

#include "ZKAudio/Effects/ZKParametricEqualizer.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKAudioEqualizerGraphView);

namespace {

constexpr float lowestFrequency = 8;
constexpr float highestFrequency = 22050;
// Decibels at the upper edge; the lower edge is the same below zero.
constexpr float gainAtEdge = 24;
// The most that a drag can set, up or down. It is less than the gain at the edge, which leaves
// room above and below the handle.
constexpr float greatestGain = 18;
constexpr float handleRadius = 4;

/// How many octaves the view is wide.
float getRange() { return std::log2(highestFrequency / lowestFrequency); }

ZKColor* findColor(ZKString* key, float red, float green, float blue) {
    ZKColor* color = ZKAppearance::getCurrentAppearance()->getColorForKey(key);
    return color ? color : ZKColor::colorWithRGB(red, green, blue);
}

// Needs at least one point, as it starts from the first. It leaves the path open for the caller to
// stroke or to extend.
void addToPath(ZKGraphicsContext* context, const std::vector<ZKPoint>& points) {
    context->moveToPoint(points.front());
    for (const ZKPoint point : points)
        context->lineToPoint(point);
}

void strokeCurve(ZKGraphicsContext* context, const std::vector<ZKPoint>& points, float width) {
    context->setLineWidth(width);
    addToPath(context, points);
    context->strokePath();
}

} // namespace

void ZKAudioEqualizerGraphView::initObject() {
    Inherited::initObject();
    // Looks for changes 20 times a second from here until releaseObjects. The timer holds a bare
    // pointer to the view, so it must be invalidated there.
    _timer = ZKTimer::scheduledTimerWithFunction(checkChanges, this, 0.05, true);
}

void ZKAudioEqualizerGraphView::releaseObjects() {
    removeAllProcessors();
    if (_timer)
        _timer->invalidate();
    Inherited::releaseObjects();
}

// -- Equalizers

void ZKAudioEqualizerGraphView::addProcessor(ZKParametricEqualizer* processor) {
    // Each equalizer gets flags of its own, and both lists grow together: the index is all that
    // links an equalizer to its flags.
    const ZKRef<ZKStorage> flags = ZKNew<ZKStorage>();
    processor->addParameterObserver(flags);
    _processors.add(processor);
    _changeFlags.add(flags);
    setNeedsDisplay();
}

void ZKAudioEqualizerGraphView::removeAllProcessors() {
    // The observers have to go before the lists are emptied, because the lists are what tells
    // which flags belong to which equalizer.
    for (int32_t index = 0; index < _processors.getCount(); ++index)
        _processors[index]->removeParameterObserver(_changeFlags[index]);
    _processors.removeAll();
    _changeFlags.removeAll();
    setNeedsDisplay();
}

void ZKAudioEqualizerGraphView::setCurrentProcessor(ZKParametricEqualizer* processor) {
    // Membership is not checked here but in drawRect, so the current equalizer may be set before
    // it is added or stay set after it is removed.
    _currentProcessor = processor;
    setNeedsDisplay();
}

void ZKAudioEqualizerGraphView::checkChanges(void* view) {
    auto* self = static_cast<ZKAudioEqualizerGraphView*>(view);
    bool isChanged = false;
    // The |= does not stop at the first change, so the flags of all equalizers are taken in the
    // same pass and lead to one redraw.
    for (ZKStorage* flags : self->_changeFlags)
        for (int32_t index = 0; index < ZKParametricEqualizer::ParameterCount; ++index)
            isChanged |= ZKAudioProcessor::takeParameterChange(flags, index);
    if (isChanged)
        self->setNeedsDisplay();
}

// -- Frequencies and gains as places

float ZKAudioEqualizerGraphView::getPositionOfFrequency(float frequency) {
    // Each octave gets the same width. The range is about 11.43 octaves, so in a view 300 wide 8
    // Hz stands at 0 and 16 Hz at about 26.
    return getBounds().width * std::log2(frequency / lowestFrequency) / getRange();
}

float ZKAudioEqualizerGraphView::getFrequencyAtPosition(float x) {
    // Inverse of getPositionOfFrequency: 0 gives the lowest frequency and the full width the
    // highest. The width must not be zero.
    return lowestFrequency * std::exp2(getRange() * x / getBounds().width);
}

float ZKAudioEqualizerGraphView::getPositionOfGain(float decibels) {
    // y grows downwards. At a height of 200, 24 dB is at 0, 12 dB at 50, 0 dB at 100 and -24 dB at
    // 200.
    return getBounds().height / 2 * (1 - decibels / gainAtEdge);
}

// Inverse of getPositionOfGain: at a height of 200, y = 50 gives 24 * (1 - 0.5) = 12 dB.
float ZKAudioEqualizerGraphView::getGainAtPosition(float y) { return gainAtEdge * (1 - 2 * y / getBounds().height); }

float ZKAudioEqualizerGraphView::getGainAtFrequency(float frequency) {
    // Decibels add where factors multiply, so the sum is the response of the equalizers one after
    // another. With none of them it is 0, a flat line.
    float gain = 0;
    for (ZKParametricEqualizer* processor : _processors)
        gain += processor->getMagnitudeAtFrequency(frequency);
    return gain;
}

// The handle lies on the equalizer's own curve, while the dots in drawRect lie on the joint one.
// Both have the same x, which is why dragHandle can go by x alone.
ZKPoint ZKAudioEqualizerGraphView::getHandle(ZKParametricEqualizer* processor) {
    const float frequency = processor->getFreq();
    return {getPositionOfFrequency(frequency), getPositionOfGain(processor->getMagnitudeAtFrequency(frequency))};
}

// -- Drawing

ZKColor* ZKAudioEqualizerGraphView::getBackgroundColor() { return findColor("ground"_zk, 0, 0.1f, 0); }
ZKColor* ZKAudioEqualizerGraphView::getResponseAreaColor() { return findColor("deep"_zk, 0, 0.2f, 0); }
ZKColor* ZKAudioEqualizerGraphView::getGridColor() { return findColor("line"_zk, 0, 0.666f, 0); }
ZKColor* ZKAudioEqualizerGraphView::getGridTextColor() { return findColor("ink3"_zk, 0, 0.666f, 0); }
ZKColor* ZKAudioEqualizerGraphView::getCurveColor() { return findColor("crest"_zk, 0.666f, 1, 0.666f); }
ZKColor* ZKAudioEqualizerGraphView::getHighlightColor() { return findColor("accent"_zk, 1, 1, 1); }

std::vector<ZKPoint> ZKAudioEqualizerGraphView::getCurve(ZKParametricEqualizer* processor) {
    std::vector<ZKPoint> points;
    // Takes whole columns from 0 to below the width: 300 points for a width of 300, none for a
    // width of 0.
    for (float x = 0; x < getBounds().width; ++x) {
        const float frequency = getFrequencyAtPosition(x);
        const float gain = processor ? processor->getMagnitudeAtFrequency(frequency) : getGainAtFrequency(frequency);
        points.push_back({x, getPositionOfGain(gain)});
    }
    return points;
}

void ZKAudioEqualizerGraphView::drawRect(ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Without a width the curve would have no points, and addToPath needs one.
    if (getBounds().width <= 0)
        return;
    // Computed once, for the area as well as for the line. What follows is painted from back to
    // front: ground, area, grid, joint curve, current curve, dots and handle.
    const std::vector<ZKPoint> curve = getCurve(nullptr);
    context->setColor(getBackgroundColor());
    context->fillRect(getBounds());
    drawResponseArea(curve);
    if (isGridVisible())
        drawGrid();
    context->setColor(getCurveColor());
    strokeCurve(context, curve, 3);

    // The current equalizer may no longer be among those shown; then it gets neither a curve nor a
    // handle.
    const bool hasCurrentOne = _currentProcessor && _processors.contains(_currentProcessor);
    if (hasCurrentOne) {
        context->setColor(getHighlightColor());
        strokeCurve(context, getCurve(_currentProcessor), 1);
    }
    context->setColor(getCurveColor());
    for (ZKParametricEqualizer* processor : _processors) {
        const float frequency = processor->getFreq();
        context->fillCircle({getPositionOfFrequency(frequency), getPositionOfGain(getGainAtFrequency(frequency))},
                            handleRadius);
    }
    if (hasCurrentOne) {
        context->setColor(getHighlightColor());
        context->fillCircle(getHandle(_currentProcessor), handleRadius);
        // A smaller disc in the colour of the ground leaves a ring one unit wide, which tells the
        // handle from the filled dots.
        context->setColor(getBackgroundColor());
        context->fillCircle(getHandle(_currentProcessor), handleRadius - 1);
    }
}

void ZKAudioEqualizerGraphView::drawResponseArea(const std::vector<ZKPoint>& curve) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRect bounds = getBounds();
    context->setColor(getResponseAreaColor());
    // The path follows the curve to the right and returns along the lower edge, so that the fill
    // covers all that is below the curve.
    addToPath(context, curve);
    context->lineTo(bounds.width, bounds.height);
    context->lineTo(0, bounds.height);
    context->fillPath();
}

void ZKAudioEqualizerGraphView::drawGrid() {
    constexpr float columnWidth = 60;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setFont(getAppearance()->getSystemFont());
    context->setLineWidth(1);
    for (float x = 0; x < getBounds().width; x += columnWidth)
        drawFrequencyLine(x);
    // The edges themselves, at 24 dB, get no line.
    for (const int32_t decibels : {0, 6, 12, 18})
        drawGainLines(decibels);
}

void ZKAudioEqualizerGraphView::drawFrequencyLine(float x) {
    constexpr float roomForLabel = 60;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const ZKRect bounds = getBounds();
    context->setColor(getGridColor());
    context->drawLine(x, 0, x, bounds.height);
    // Near the right edge a label would be cut off, so the line stands alone. At a width of 300
    // the lines at 0, 60, 120 and 180 are labelled, and the one at 240 is not.
    if (x >= bounds.width - roomForLabel)
        return;
    const int32_t frequency = ZKTruncate(getFrequencyAtPosition(x));
    // Whole kilohertz are cut off, not rounded: 12800 becomes 12 kHz. Exactly 10000 is still
    // written in hertz.
    ZKString* label = frequency > 10000 ? ZKString::createWithFormat("%i kHz", frequency / 1000)
                                        : ZKString::createWithFormat("%i Hz", frequency);
    context->setColor(getGridTextColor());
    context->drawString(label, x + 2, bounds.height - 2);
}

void ZKAudioEqualizerGraphView::drawGainLines(int32_t decibels) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const float width = getBounds().width;
    const float upper = getPositionOfGain(static_cast<float>(decibels));
    const float lower = getPositionOfGain(static_cast<float>(-decibels));
    context->setColor(getGridColor());
    context->drawLine(0, upper, width, upper);
    // Zero has one line and no label; its lower line would fall on the upper one.
    if (decibels == 0)
        return;
    context->drawLine(0, lower, width, lower);
    context->setColor(getGridTextColor());
    // Both labels stand on the side of their line that faces zero: below the upper line and above
    // the lower one.
    context->drawString(ZKString::createWithFormat("+ %i db", decibels), 2, upper + 12);
    context->drawString(ZKString::createWithFormat("- %i db", decibels), 2, lower - 2);
}

// -- Dragging

void ZKAudioEqualizerGraphView::handleEvent(ZKEvent* event) {
    // dragHandle fetches the following events itself and returns when the drag is over.
    if (event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton)
        dragHandle(convertPointFromScreen(event->getMouseLocation()));
    else
        Inherited::handleEvent(event);
}

// A handle is found by its frequency, however far above or below it the click was.
void ZKAudioEqualizerGraphView::dragHandle(ZKPoint point) {
    // The reference keeps the equalizer alive during the loop below, even if it is taken out of
    // the view meanwhile. Where handles overlap, the first in the list wins.
    ZKRef<ZKParametricEqualizer> processor;
    for (ZKParametricEqualizer* candidate : _processors)
        if (!processor && std::abs(getHandle(candidate).x - point.x) < handleRadius)
            processor = candidate;
    if (!processor)
        return;
    setCurrentProcessor(processor);
    const ZKPoint handle = getHandle(processor);
    // Keeps the handle from jumping to the pointer, which may be far above or below it. With the
    // handle at (100, 50) and a click at (98, 80) the offset is (2, -30); moving the pointer to
    // (110, 80) then aims at (112, 50).
    const ZKSize grabOffset{handle.x - point.x, handle.y - point.y};
    while (const ZKRef<ZKEvent> next = waitForNextEvent()) {
        // A drag also ends when no event comes or when the view has lost its root view, after
        // which places on the screen could not be converted.
        if (next->getType() == ZKEvent::MouseUp || !getRootView())
            break;
        if (next->getType() != ZKEvent::MouseMoved)
            continue;
        point = convertPointFromScreen(next->getMouseLocation());
        moveProcessor(processor, {point.x + grabOffset.width, point.y + grabOffset.height});
    }
}

// At its own frequency a shelf has only half of its gain.
void ZKAudioEqualizerGraphView::moveProcessor(ZKParametricEqualizer* processor, ZKPoint target) {
    // The pointer may leave the view during a drag, so both values are limited before they reach
    // the equalizer.
    const float frequency = std::clamp(getFrequencyAtPosition(target.x), lowestFrequency, highestFrequency);
    const bool isShelf = !processor->isMemberOfClassWithName("ZKPeakingEqualizer"_zk);
    // Doubling brings a shelf's handle under the pointer: aiming at 6 dB sets a gain of 12, of
    // which the handle shows half. With the limit of 18 a shelf's handle stops at 9 dB.
    const float gain = std::clamp(getGainAtPosition(target.y) * (isShelf ? 2 : 1), -greatestGain, greatestGain);
    processor->editParameterAtIndex(gain, ZKParametricEqualizer::Gain);
    // The frequency parameter is kept in octaves, so hertz have to be converted first.
    processor->editParameterAtIndex(ZKParametricEqualizer::frequencyToOctaves(frequency),
                                    ZKParametricEqualizer::Frequency);
    if (ZKUndoManager* undoManager = processor->getUndoManager())
        undoManager->setActionName(ZKLocalizedString("Edit Equalizer", "AudioMixer"));
    if (getActionName() && getResponder())
        sendAction();
}
