// The axis of time: zooming and scrolling; and how high notes are.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float zoomInFactor = 1.4142137F; // two of them double the scale
constexpr float zoomOutFactor = 0.7071070F;
constexpr float marginBesideTime = 36;
constexpr float smallestLeadIn = 500;
constexpr double freeSecondsAtEnd = 10;

void redraw(ZKView* ruler) {
    if (auto* zoroRuler = ZKCast<SXZoroRulerView>(ruler))
        zoroRuler->discardTiles();
    else if (ruler)
        ruler->setNeedsDisplay();
}

} // namespace

// -- Zooming. A view that has a second axis scales both; here only the play line is found again.

void SXZoroView::zoomBy(float, float, int32_t) {
    _playPositionLine->forget();
    setNeedsDisplay();
}

void SXZoroView::zoomInVertically() { zoomBy(1, zoomInFactor, ZoomsVertically); }
void SXZoroView::zoomOutVertically() { zoomBy(1, zoomOutFactor, ZoomsVertically); }
void SXZoroView::zoomInHorizontally() { zoomBy(zoomInFactor, 1, ZoomsHorizontally); }
void SXZoroView::zoomOutHorizontally() { zoomBy(zoomOutFactor, 1, ZoomsHorizontally); }

// Several steps that come at once zoom as they would one after the other.
void SXZoroView::zoomWithWheel(ZKPoint, int32_t wheelDelta) {
    constexpr float factorPerDelta = 0.033F;
    constexpr int32_t deltaPerStep = 5;
    const auto step = static_cast<float>(std::clamp(wheelDelta, -deltaPerStep, deltaPerStep));
    const float stepCount = std::max(1.0F, std::abs(static_cast<float>(wheelDelta)) / deltaPerStep);
    const float factor = std::pow(step * factorPerDelta + 1, stepCount);
    zoomBy(factor, factor, ZoomsVertically | ZoomsHorizontally);
}

void SXZoroView::zoomToMarker(SXTimeMarker* marker) {
    selectMarkerInRuler(marker);
    const ZKRect visibleRect = getVisibleRect();
    const auto width = static_cast<float>((marker->getEndTime() - marker->getStartTime()) * _pixelsPerSecond);
    const float margin = width * 0.1F;
    zoomToRect({getXForTime(marker->getStartTime()) - std::floor(margin), visibleRect.y, width + std::floor(2 * margin),
                visibleRect.height},
               false);
}

// -- Scrolling

void SXZoroView::scrollToTime(int32_t place, double seconds) {
    ZKClipView* clipView = getEnclosingClipView();
    if (!clipView)
        return;
    const float x = getXForTime(seconds);
    const float width = getVisibleRect().width;
    ZKPoint position = clipView->getScrollPosition();
    if (place == AtRight)
        position.x = x - width + marginBesideTime;
    else if (place == AtLeft)
        position.x = x - marginBesideTime;
    else if (place == AtMiddle)
        position.x = x - width * 0.5F;
    clipView->scrollToPointAndUpdateScrollers(position);
}

void SXZoroView::scrollToMarker(SXTimeMarker* marker) {
    selectMarkerInRuler(marker);
    const ZKRect visibleRect = getVisibleRect();
    if (getXForTime(marker->getStartTime()) <= visibleRect.x ||
        getXForTime(marker->getEndTime()) >= ZKGetLastX(visibleRect))
        scrollToTime(AtLeft, marker->getStartTime());
}

void SXZoroView::revealPlayPosition() {
    const float x = getPlayPositionX();
    const ZKRect visibleRect = getVisibleRect();
    if (x < visibleRect.x || x > ZKGetLastX(visibleRect))
        scrollToTime(AtMiddle, getCurrentPosition());
}

// Whole bars: one or more before the first note, and enough of them before the first bar of the map. While the user
// moves bars, the notes stay in their places below the pointer.
float SXZoroView::getLeadInWidth() {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return 0;
    if (SXZoroHorizRulerView* ruler = getTimeRuler(); ruler && ruler->isMovingBars())
        return _originX;
    SXBarTimeDefinition* firstBar = arrangement->getTimeTrack()->getFirstBarPosition();
    const double start = static_cast<float>(firstBar->getExternalTime());
    const double barLength = static_cast<float>(firstBar->getSecondsPerBar());
    const double firstNote = static_cast<float>(arrangement->getFirstNoteStartTime());
    const double barWidth = barLength * _pixelsPerSecond;
    if (!(barWidth > 0))
        return 0;
    const double barsToFirstNote = std::max(0.0, std::ceil((start - firstNote) / barLength));
    const double barCount = std::max(barsToFirstNote + 1, std::ceil(smallestLeadIn / barWidth));
    const double width = barCount * barWidth - start * _pixelsPerSecond;
    return std::isfinite(width) ? static_cast<float>(width) : 0;
}

double SXZoroView::getShownEndTime() {
    SXArrangement* arrangement = getArrangement();
    double end = _playedExtent;
    if (!arrangement)
        return end;
    if (const double lastNoteEnd = arrangement->getLastNoteEndTime(); end < lastNoteEnd)
        end = lastNoteEnd + freeSecondsAtEnd;
    if (const double mapStart = arrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime(); end < mapStart)
        end = mapStart + freeSecondsAtEnd;
    return end;
}

/// Nothing of what is on the screen can be kept: it is not copied to its new place, and not drawn there before.
void SXZoroView::scrollToNewContent(ZKPoint position) {
    discardDrawing();
    redrawAllLater();
    if (ZKClipView* clipView = getEnclosingClipView(); clipView && clipView == getSuperview())
        clipView->scrollToPoint({std::max(position.x, 0.0F), std::max(position.y, 0.0F)});
    if (SXZoroHorizRulerView* ruler = getTimeRuler())
        ruler->followEditedMarker();
    redrawScrollers();
}

// -- How high notes are

namespace {

struct Loudness {
    float average;
    float peak;
};

/// Null without notes.
std::optional<Loudness> getLoudness(const SXMelody* melody) {
    const ZKList* notes = melody->getMelodyNotes();
    if (notes->getCount() == 0)
        return {};
    Loudness loudness{};
    for (const SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        loudness.average += note->getMaximumEnergy() / static_cast<float>(notes->getCount());
        loudness.peak = std::max(loudness.peak, note->getMaximumEnergy());
    }
    return loudness;
}

} // namespace

// The loudest note may be more than twice as high. Small differences are left, or every edit would draw all notes anew.
void SXZoroView::fitEnergyScale(float& scale, float usualScale) {
    constexpr float averageHeight = 0.5F;
    constexpr float greatestHeight = 1.2F;
    constexpr float smallestChange = 0.1F;
    constexpr float silence = 0.0003F; // the detection finds some 0.0001 in each of two bands where there is nothing

    float sumOfAverages = 0;
    float peak = 0.00001F;
    float count = 0;
    for (const ZTDisplayRep* representation : _representations)
        if (const SXMelody* melody = ZKCast<SXMelody>(representation->getDisplayedItem()))
            if (const std::optional<Loudness> loudness = getLoudness(melody)) {
                sumOfAverages += loudness->average;
                peak = std::max(peak, loudness->peak);
                ++count;
            }
    if (count == 0)
        return;
    const float average = sumOfAverages / count;
    const float factor = std::min(average < silence ? 1 : averageHeight / average, greatestHeight / peak);
    if (std::abs(scale / (factor * usualScale) - 1) <= smallestChange)
        return;
    scale = factor * usualScale;
    invalidateAllRepresentations();
}

// -- The rulers beside it

SXZoroHorizRulerView* SXZoroView::getTimeRuler() {
    ZKClipView* clipView = getEnclosingClipView();
    return clipView ? ZKCast<SXZoroHorizRulerView>(clipView->getHorizontalRulerView()) : nullptr;
}

void SXZoroView::selectMarkerInRuler(SXTimeMarker* marker) {
    if (SXZoroHorizRulerView* ruler = getTimeRuler())
        ruler->selectMarker(marker);
}

void SXZoroView::redrawHorizontalRuler() {
    if (ZKClipView* clipView = getEnclosingClipView())
        redraw(clipView->getHorizontalRulerView());
}

// Each tells apart what is seen in the other direction.
void SXZoroView::redrawScrollers() {
    const ZKScrollView* scrollView = getEnclosingScrollView();
    if (!scrollView)
        return;
    for (ZKScroller* scroller : {scrollView->getHorizontalScroller(), scrollView->getVerticalScroller()})
        if (scroller)
            scroller->setNeedsDisplay();
}

void SXZoroView::redrawVerticalRuler() {
    if (ZKClipView* clipView = getEnclosingClipView())
        redraw(clipView->getVerticalRulerView());
}
