// What the time ruler shows.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKTextCropping.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>

namespace {

constexpr float secondsBaseline = 14;

/// In pixels: what a label needs for itself.
constexpr float barNumberRoom = 28;
// Also the least distance between two labels: at 15 pixels per second drawSecondsInRect labels
// every third second, 45 pixels apart.
constexpr float secondsRoom = 40;

constexpr float signatureX = 20; ///< from the bar line on
constexpr float tempoX = 35;

/// Longer beats are filled up with the end of their image.
constexpr float widestTile = 2000;

// Drops trailing zeros but keeps one decimal: at precision 3, 97.25 is first written as "97.250"
// and becomes "97.25", while 120 ends as "120.0". The loop removes at most precision - 1 digits,
// so for the precisions 1 to 3 it can't reach the point.
ZKString* makeTempoText(double tempo, int32_t precision) {
    const char* format = precision == 3 ? "%.3f" : precision == 2 ? "%.2f" : "%.1f";
    std::string text = ZKString::createWithFormat(format, tempo)->getUTF8String();
    for (int32_t count = 1; count < precision && text.ends_with('0'); ++count)
        text.pop_back();
    return ZKString::createWithUTF8String(text);
}

/// Where the bar begins; bars before the map and after it go on.
double getTimeOfBar(const SXTimeTrack& timeTrack, int64_t bar) {
    // Counts in whole bars from the definition that the map gives for this bar: with one that
    // starts at bar 4, at 10 s and with 2 s per bar, bar 6 lies at 14 s. Callers add and subtract
    // powers of two, so the index may leave the 32-bit range and is saturated for the lookup only.
    const SXBarTimeDefinition* definition = timeTrack.getBarPositionForBarIndex(ZKSaturate<int32_t>(bar));
    return definition->getExternalTime() +
           static_cast<double>(bar - definition->getStartBar()) * definition->getSecondsPerBar();
}

// Indices count from 0 and labels from 1, and there is no label 0: index 0 reads "1", and index -1
// reads "-1".
ZKString* makeBarNumber(int64_t bar) {
    return ZKString::createWithFormat("%d", static_cast<int32_t>(bar < 0 ? bar : bar + 1));
}

// The margins allow for pictures that stand beside x. That of the start locator begins 9 pixels to
// its left, so it still reaches into the rect when x lies just beyond the right edge.
bool isNearRect(float x, ZKRect rect) { return x > rect.x - 10 && x < rect.x + rect.width + 9; }

/// Grips that are drawn for a dark window would be pale on the light rulers of the classic styles.
ZKImage* getGripImage(ZKString* name) {
    // An appearance that has a colour for marker titles counts as dark; drawMarkers tells the two
    // kinds apart in the same way. The result may be null, and callers then draw no picture.
    const bool isDark = SXAppearance::getSharedAppearance()->getMarkColor(SXAppearance::TitleMark);
    return isDark ? ZKImage::imageNamed(name) : ZKImage::imageWithResourceNamed(name);
}

} // namespace

void SXZoroHorizRulerView::drawRect(ZKRect rect) {
    SXZoroView* view = getZoroView();
    const ZKRef<SXArrangement> arrangement = getShownArrangement();
    // The methods called below use the shown arrangement without a check of their own, so nothing
    // may be drawn without one.
    if (!arrangement)
        return;
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    Inherited::drawRect(rect);
    // The order is that of the layers: the band of the play range lies under labels and titles,
    // while the locators and the flag come last and stay visible above them.
    drawBandOfPlayRange();
    drawRulerBorderInRect(rect);
    if (view->allowsBarOriginDragInRuler() && view->isNoteAdaptionToTempoOff())
        drawAnchor(timeTrack);
    if (view->isClockTimeBackground()) {
        drawSecondsInRect(rect);
    } else {
        drawBarNumbersInRect(timeTrack, rect);
        if (view->showsTimeSignatures())
            drawDefinitionsInRect(timeTrack, rect);
    }
    drawOverlayInRect(rect);
    drawMarkers(timeTrack);
    drawPlayRangeInRect(rect);
    drawPlayPositionFlag();
}

void SXZoroHorizRulerView::drawRulerBorderInRect(ZKRect rect) {
    // The last row of pixels: 31 for the usual thickness of 32.
    const float bottom = getRuleThickness() - 1;
    SXAppearance::getSharedAppearance()->drawRulerEdge(rect.x - 1, bottom, rect.x + rect.width, bottom);
}

void SXZoroHorizRulerView::drawAnchor(SXTimeTrack* timeTrack) {
    ZKImage* image = getGripImage("Indicator1"_zk);
    if (!image)
        return;
    // While dragAnchorByGrid waits for the next step of the grid, the map still has its old place
    // and only the picture goes with the pointer. The delta is what lies between the two, and is 0
    // again after the release.
    const float x = getXForTime(timeTrack->getFirstBarPosition()->getExternalTime()) + _anchorDragDelta;
    image->drawAtPoint({std::floor(x - 9), 0});
}

// -- Seconds: they count from the first bar

void SXZoroHorizRulerView::drawSecondsInRect(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setFont(getSecondsFont());
    context->setColor(getSecondsColor());
    const double start = getShownArrangement()->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    // Whole seconds, and at least one as long as the scale is finite: 100 pixels per second give
    // 0.4 and so 1, and 15 give 2.67 and so 3.
    const double step = std::ceil(secondsRoom / getZoroView()->getPixelsPerSecond());
    const double end = getTimeForX(rect.x + rect.width + secondsRoom) - start;
    // Starts at a multiple of the step, so that the same seconds are labelled whichever part is
    // redrawn: with a step of 3, a left edge at 7.4 s starts at 6, and one at -1.2 s starts at -3.
    // The range is wider than the rect on both sides, for labels that only reach into it.
    for (double second = std::floor((getTimeForX(rect.x - secondsRoom) - start) / step) * step; second < end;
         second += step) {
        // The sign is left to the format, as division would otherwise put it on both parts: -65 s
        // becomes "-01:05".
        const int32_t count = ZKTruncate(std::abs(second));
        ZKString* text = ZKString::createWithFormat(second < 0 ? "-%02d:%02d" : "%02d:%02d", count / 60, count % 60);
        context->drawString(text, getXForTime(start + second) - (second < 0 ? 16 : 13), secondsBaseline);
    }
}

// -- Bars

// Numbers give way to those of rounder bars: of every second bar, then of every fourth. Each has room on both sides up
// to the next rounder ones, and so none meets another.
bool SXZoroHorizRulerView::showsBarNumber(const SXTimeTrack& timeTrack, int64_t bar) {
    const double pixelsPerSecond = getZoroView()->getPixelsPerSecond();
    const double time = getTimeOfBar(timeTrack, bar);
    // Lets a subclass keep the place for something else. As getBarNumberWidthAt asks this method
    // too, a number that is left out here has the width 0 there.
    if (!hasRoomForBarNumberAt(getXForTime(time)))
        return false;
    // The largest power of two that divides the index; its neighbours at that distance are the
    // next rounder bars. Index 12 gives 4 and is measured against 8 and 16, and index 6 gives 2
    // and is measured against 4 and 8. With bars of 10 pixels, 12 has 40 on each side and is
    // shown, but 6 has only 20 and is not. Index 0 gives 0, would be measured against itself, and
    // so is let through.
    const int64_t roundness = bar & -bar;
    return bar == 0 || ((time - getTimeOfBar(timeTrack, bar - roundness)) * pixelsPerSecond >= barNumberRoom &&
                        (getTimeOfBar(timeTrack, bar + roundness) - time) * pixelsPerSecond >= barNumberRoom);
}

void SXZoroHorizRulerView::drawBarNumbersInRect(SXTimeTrack* timeTrack, ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setFont(getBarNumberFont());
    context->setColor(getBarNumberColor());
    // A number stands to the right of its bar line, so a bar that starts left of the rect may
    // still have its number inside.
    const int64_t first = timeTrack->getBarIndexForTime(getTimeForX(rect.x - barNumberRoom));
    const int64_t last = timeTrack->getBarIndexForTime(getTimeForX(rect.x + rect.width));
    int64_t step = 1;
    // Keeps the number of rounds near the number of pixels: 4000 bars over 500 pixels are walked
    // in steps of 8. Doubling keeps the step a power of two, so the bars passed over are less
    // round than those visited, and showsBarNumber would drop them first anyway.
    while (static_cast<float>((last - first) / step) > rect.width + barNumberRoom) // a map may hold bars without length
        step *= 2;
    // The mask rounds down to a multiple of the step, below zero as well: with a step of 8, 13
    // becomes 8, and with a step of 4, -5 becomes -8. The 64-bit index can't overflow when the
    // step is added near the end of the 32-bit range.
    for (int64_t bar = first & -step; bar <= last; bar += step)
        if (showsBarNumber(*timeTrack, bar))
            context->drawString(makeBarNumber(bar), getXForTime(getTimeOfBar(*timeTrack, bar)) + 5, barNumberBaseline);
}

float SXZoroHorizRulerView::getBarNumberWidthAt(float x) {
    const SXTimeTrack* timeTrack = getShownArrangement()->getTimeTrack();
    // One pixel further right, as the time of the pixel itself may fall just before a bar line
    // that was rounded to it. The comparison below is exact, so x has to be a value as getXForTime
    // gives it.
    const int32_t bar = timeTrack->getBarIndexForTime(getTimeForX(x + 1));
    return getXForTime(getTimeOfBar(*timeTrack, bar)) == x && showsBarNumber(*timeTrack, bar)
               ? getBarNumberFont()->getStringWidth(makeBarNumber(bar)).width
               : 0;
}

// Where it would run into the next bar line, or the next definition, it is left out.
bool SXZoroHorizRulerView::showsDefinition(SXBarTimeDefinition* definition) {
    constexpr float gap = 4;
    double seconds = definition->getSecondsPerBar();
    // The map may change before the bar is full, and the next definition then draws its own labels
    // there. The last one has no successor to ask.
    if (!definition->isLastBarPosition())
        seconds = std::min(seconds, definition->getNextExternalTime() - definition->getExternalTime());
    // What is left for the tempo behind the signature: a bar of 2 s at 50 pixels per second has
    // 100 pixels, and 61 of them remain. If the next definition follows after 1 s, only 11 do.
    const auto room = static_cast<float>(seconds * getZoroView()->getPixelsPerSecond()) - tempoX - gap;
    return room > 0 &&
           getDefinitionFont()->getStringWidth(makeTempoText(definition->getTempo(), getTempoPrecision())).width <=
               room;
}

void SXZoroHorizRulerView::drawDefinitionsInRect(SXTimeTrack* timeTrack, ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setFont(getDefinitionFont());
    context->setColor(getDefinitionColor());
    const int32_t precision = getTempoPrecision();
    for (SXBarTimeDefinition* definition : ZKEach<SXBarTimeDefinition>(timeTrack->getBarPositions())) {
        const float x = getXForTime(definition->getExternalTime());
        // The first bar is enough to tell whether the labels touch the rect, because
        // showsDefinition only lets them through when they end before it does.
        const float nextBarX = getXForTime(definition->getExternalTime() + definition->getSecondsPerBar());
        if (nextBarX < rect.x || x > rect.x + rect.width || !showsDefinition(definition))
            continue;
        context->drawString(ZKString::createWithFormat("%d", definition->getSignatureNum()), x + signatureX, 11);
        context->drawString(ZKString::createWithFormat("%d", definition->getSignatureDenom()), x + signatureX, 19);
        context->drawString(makeTempoText(definition->getTempo(), precision), x + tempoX, 14);
    }
}

// -- Markers and play range

// A title ends where that of the next marker begins.
void SXZoroHorizRulerView::drawMarkers(SXTimeTrack* timeTrack) {
    constexpr float gap = 4;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Collected before anything is drawn, as the markers need not come in the order of their
    // places. Titles at the same place make one entry.
    std::set<float> places;
    for (SXTimeMarker* marker : ZKEach<SXTimeMarker>(timeTrack->getTimeMarkers()))
        places.insert(getMarkerTitleOrigin(marker).x);
    for (SXTimeMarker* marker : ZKEach<SXTimeMarker>(timeTrack->getTimeMarkers())) {
        const ZKPoint origin = getMarkerTitleOrigin(marker);
        // Strictly to the right, so markers that share a place don't leave each other without
        // room; all of them end at the next place that differs.
        const auto next = places.upper_bound(origin.x);
        // Titles at 100 and 160 leave the first one 56 pixels. When they are closer than the gap
        // the room is 0 and not negative. The last title has no limit.
        const float room =
            next == places.end() ? std::numeric_limits<float>::max() : std::max(0.0F, *next - origin.x - gap);
        ZKString* title = ZKCropText(marker->getTitle(), getMarkerFont(), room, ZKControl::CropsEnd);
        // Saved for each marker, so that its clip doesn't hold for the next title.
        context->saveGraphicsState();
        context->setFont(getMarkerFont());
        // The clip is one pixel wider than the room, for the pale copy of the text that is drawn
        // one pixel to the right in the classic styles.
        if (next != places.end())
            context->clipToRect({origin.x, 0, room + 1, getBounds().height});
        ZKColor* color = SXAppearance::getSharedAppearance()->getMarkColor(SXAppearance::TitleMark);
        context->setColor(getAppearance()->getWhiteColor());
        if (color) // the cycle's band lies below
            context->fillRect({origin.x - 1, getMarkerTitleRect(marker).y,
                               getMarkerFont()->getStringWidth(title).width + 2, getMarkerTitleRect(marker).height});
        else // an edge at the right
            context->drawString(title, origin.x + 1, origin.y);
        // Drawn after the white parts, which would otherwise cover the title.
        context->setColor(color ? color : getTextColor());
        context->drawString(title, origin.x, origin.y);
        context->restoreGraphicsState();
    }
}

void SXZoroHorizRulerView::drawBandOfPlayRange() {
    constexpr float height = 8;
    const SXArrangement* arrangement = getShownArrangement();
    const float start = getXForTime(arrangement->getArrPlayRangeStartPos());
    const float end = getXForTime(arrangement->getArrPlayRangeEndPos());
    // An empty range, or one that is narrower than a pixel, has no band, but drawPlayRangeInRect
    // still draws its locators.
    if (end > start)
        SXAppearance::getSharedAppearance()->drawPlayRange({start, getBounds().height - height, end - start, height});
}

void SXZoroHorizRulerView::drawPlayRangeInRect(ZKRect rect) {
    SXArrangement* arrangement = getShownArrangement();
    drawLocatorsAt(getXForTime(arrangement->getArrPlayRangeStartPos()),
                   getXForTime(arrangement->getArrPlayRangeEndPos()), rect);
}

void SXZoroHorizRulerView::drawLocatorsAt(float startX, float endX, ZKRect rect) {
    // The pictures stand outside the range: one ends near its start, the other begins at its end.
    // hitTestHandles looks for them there, and in a band of the same 12 pixels, so a change of
    // these offsets has to be made in both places.
    const float top = getBounds().height - 12;
    if (ZKImage* image = getGripImage("CycleStart"_zk); image && isNearRect(startX, rect))
        image->drawAtPoint({startX - 9, top});
    if (ZKImage* image = getGripImage("CycleEnd"_zk); image && isNearRect(endX, rect))
        image->drawAtPoint({endX, top});
}

// -- Play position

ZKRect SXZoroHorizRulerView::getPlayPositionFlagRect(float x) {
    // The flag stands on the lower edge with its left side at the play position. A width of 0
    // means that the appearance has none, and followPlayPosition then leaves it hidden.
    const ZKSize size = SXAppearance::getSharedAppearance()->getPlayPositionFlagSize();
    return {x, getBounds().height - size.height, size.width, size.height};
}

void SXZoroHorizRulerView::followPlayPosition() {
    const float x = getXForTime(getZoroView()->getCurrentPosition());
    // Redraws only when the flag comes to another pixel. A hidden flag has no value, which is
    // unequal to any x, so it is shown at the first call.
    if (x == _playPositionFlagX || getPlayPositionFlagRect(x).width <= 0)
        return;
    // Has to come before the new place is stored: it marks the old one for redrawing, and then
    // empties the member.
    hidePlayPosition();
    _playPositionFlagX = x;
    setNeedsDisplayInRect(getPlayPositionFlagRect(x));
}

void SXZoroHorizRulerView::hidePlayPosition() {
    // The member is emptied at once, so a second call finds nothing to redraw.
    if (const std::optional<float> x = std::exchange(_playPositionFlagX, std::nullopt))
        setNeedsDisplayInRect(getPlayPositionFlagRect(*x));
}

void SXZoroHorizRulerView::drawPlayPositionFlag() {
    if (!_playPositionFlagX)
        return;
    // Stored as well as used, so that the next hidePlayPosition clears the place where the flag
    // was really drawn.
    _playPositionFlagX = getXForTime(getZoroView()->getCurrentPosition()); // the scale may be another one
    const ZKRect flag = getPlayPositionFlagRect(*_playPositionFlagX);
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(SXAppearance::getSharedAppearance()->getPlayPositionColor());
    // A triangle with its upright side at the play position and its tip to the right, at half the
    // height.
    context->moveTo(flag.x, flag.y);
    context->lineTo(flag.x, flag.y + flag.height);
    context->lineTo(flag.x + flag.width, flag.y + flag.height / 2);
    context->fillPath();
}

// -- Behind the labels: a tile for a beat that begins a bar, and one for any other

void SXZoroHorizRulerView::createTileImages() {
    SXZoroView* view = getZoroView();
    SXArrangement* arrangement = getShownArrangement();
    if (!arrangement)
        return;
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    // Medium when the ruler doesn't show snapping at all; otherwise dark while it is on and light
    // while it is off.
    const SXAppearance::Shade shade = !view->showsBeatSnapInRuler() ? SXAppearance::MediumShade
                                      : view->isBeatSnapActive()    ? SXAppearance::DarkShade
                                                                    : SXAppearance::LightShade;
    const double seconds = view->isClockTimeBackground() ? 1 : arrangement->getTimeTrack()->getLongestBeatDuration();
    // As wide as the longest beat, so that shorter ones only need its left part: 0.5 s at 120
    // pixels per second give 60, and the tile gets one pixel more. The lower limit keeps an image
    // from having no width when the view is zoomed far out.
    const double width = std::clamp(std::trunc(seconds * view->getPixelsPerSecond()), 1.0, double{widestTile});
    _tileRect = {0, 0, static_cast<float>(width) + 1, getRuleThickness() + 1};
    // The order matters: drawBeat takes the first image for a beat that starts a bar and the
    // second for others. The images are only added here, so the list has to be empty before.
    for (const bool isSubdued : {false, true}) {
        const ZKRef<ZKImage> image = ZKNew<ZKImage>();
        image->initClearedOffscreenImage(_tileRect.width, _tileRect.height, -1, !appearance->drawsOpaqueBackgrounds());
        image->lockFocus();
        appearance->drawTintedRulerBackground(_tileRect.width, _tileRect.height, isSubdued, shade,
                                              SXTransportServices::get()->isRecordingExternalTempo());
        image->unlockFocus();
        _tileImages.add(image);
    }
    _tilesValid = true;
}

// A beat that is wider than its tile goes on as that ends.
void SXZoroHorizRulerView::drawBeat(const Beat& beat, ZKRect rect) {
    ZKImage* tile = _tileImages[beat.isBarStart ? 0 : 1];
    // A beat gets at least one pixel, even if it ends where it begins, and nothing is drawn beyond
    // the right edge of the rect.
    const float end = std::min(std::max(beat.endX, beat.x + 1), rect.x + rect.width);
    // Draws the tile from its column "left" on at x, cut to the rect. What the rect cuts off at
    // the left is skipped in the image too: a piece at 100 in a rect from 130 starts 30 columns
    // further in.
    const auto draw = [&](float x, float left) {
        const ZKRect part =
            ZKIntersectionRect({x, 0, std::min(_tileRect.width - left, end - x), _tileRect.height}, rect);
        if (part.width > 0 && part.height > 0)
            tile->compositeRectToPoint({left + part.x - x, part.y, part.width, part.height}, {part.x, part.y});
    };
    draw(beat.x, 0);
    // The right half of the tile is repeated behind the first whole one. A tile of 61 pixels for a
    // beat at 100 fills up to 161, and pieces of 31 pixels follow from there.
    const float middle = std::floor(_tileRect.width / 2);
    const float step = _tileRect.width - middle;
    const float rest = beat.x + _tileRect.width;
    // Leaps over the pieces left of the rect, but in whole steps, so that the pattern is the same
    // whichever part is redrawn. With pieces of 31 from 161 on, a rect at 1000 starts with the one
    // at 998.
    for (float x = rest + std::floor(std::max(rect.x - rest, 0.0F) / step) * step; x < end; x += step)
        draw(x, middle);
}

void SXZoroHorizRulerView::drawTileImagesInRect(ZKRect rect) {
    if (_tileImages.isEmpty())
        return;
    if (getZoroView()->isClockTimeBackground())
        drawSecondTilesInRect(rect);
    else
        drawBeatTilesInRect(rect);
}

void SXZoroHorizRulerView::drawSecondTilesInRect(ZKRect rect) {
    const double start = getShownArrangement()->getTimeTrack()->getFirstBarPosition()->getExternalTime();
    // Makes each tile wider than a pixel, so that the loop moves on: 1 s above one pixel per
    // second, but 3 s at 0.4, which are 1.2 pixels. The beats made here never start a bar, and so
    // all have the second image.
    const double step = 1 + std::trunc(1 / getZoroView()->getPixelsPerSecond());
    for (double second = std::floor((getTimeForX(rect.x) - start) / step) * step;
         getXForTime(start + second) < rect.x + rect.width; second += step)
        drawBeat({.x = getXForTime(start + second), .endX = getXForTime(start + second + step)}, rect);
}

void SXZoroHorizRulerView::drawBeatTilesInRect(ZKRect rect) {
    const ZKRef<SXTimeTrack> timeTrack = getShownArrangement()->getTimeTrack();
    const ZKRef<SXTimeTrackClient> client = timeTrack->createTimeTrackClient();
    // Takes the client from the track on both ways out, the early return in the loop included.
    const ZKScopeExit end([&] { timeTrack->removeTimeTrackClient(client); });
    const bool hasGridMarks = showsGrid();
    SXClick click = client->getFirstClickAtTime(getTimeForX(rect.x));
    while (getXForTime(click.time) < rect.x + rect.width) {
        const float x = getXForTime(click.time);
        SXClick next = client->getNextClick();
        // Leaps to the next pixel instead of walking through the beats that share this one, of
        // which there may be very many when the view is zoomed far out.
        if (getXForTime(next.time) <= x) // beats that can't be told apart
            next = client->getFirstClickAtTime(getTimeForX(x + 1));
        const Beat beat{.x = x, .endX = getXForTime(next.time), .isBarStart = click.beatInBar == 0};
        drawBeat(beat, rect);
        if (hasGridMarks)
            drawGridMarks(beat, click, *client);
        // Without progress in time the loop would not end. The test is written so that a time that
        // is not a number ends it too.
        if (!(next.time > click.time)) // a map may hold beats without a length
            return;
        click = next;
    }
}

// -- The grid between the beats

// Edits may snap to it.
bool SXZoroHorizRulerView::showsGrid() {
    SXZoroView* view = getZoroView();
    // A grid of 0 must not get through, as drawGridMarks divides by it.
    return showsGridMarks() && view->showsBeatSnapInRuler() && view->getQuantizeQuanta() != 0 &&
           (view->isBeatSnapActive() || view->isNoteAdaptionToTempoActive());
}

void SXZoroHorizRulerView::drawGridMarks(const Beat& beat, const SXClick& click, SXTimeTrackClient& client) {
    constexpr float closest = 10;
    const int32_t gridQuanta = getZoroView()->getQuantizeQuanta();
    // This value stands for a kind of grid and not for a length, so it has to be dealt with before
    // the arithmetic below.
    if (gridQuanta == SXArrangement::SXSnapToBars) {
        if (beat.isBarStart)
            drawGridMark(beat.x);
        return;
    }
    if (click.quantaPerBeat <= 0)
        return;
    const float beatWidth = beat.endX - beat.x;
    // In pixels: a beat of 80 pixels and 96 quanta with a grid of 24 has marks 20 apart.
    float spacing = beatWidth * static_cast<float>(gridQuanta) / static_cast<float>(click.quantaPerBeat);
    // The grid divides the beat, so each beat can be marked by itself. Marks that are too close
    // are thinned by halves: four at 6 pixels become two at 12. A count of 3 at 9 pixels becomes
    // 1, which leaves the mark at the beat, and a count that falls to 0 leaves none.
    if (click.quantaPerBeat % gridQuanta == 0) {
        int32_t count = click.quantaPerBeat / gridQuanta;
        for (; spacing < closest && count > 0; count /= 2)
            spacing *= 2;
        for (int32_t mark = 0; mark < count; ++mark)
            drawGridMark(beat.x + static_cast<float>(mark) * spacing);
    } else if (spacing >= closest) {
        // The grid counts from the start of the map's bars, and goes on over this beat.
        const int32_t start = client.getQuantaForTime(click.time, 96);
        // The multiple of the grid may lie before the beat, and then the next one is taken. With a
        // start of 96, a beat of 96 and a grid of 36, both 72 and 108 lead to 108, and the marks
        // stand at 108, 144 and 180: at an eighth, a half and seven eighths of the beat. A grid
        // longer than the beat may leave it without a mark.
        int32_t position = client.getQuantaForTime(click.time, gridQuanta);
        if (position < start)
            position += gridQuanta;
        for (; position < start + click.quantaPerBeat; position += gridQuanta)
            drawGridMark(beat.x +
                         beatWidth * static_cast<float>(position - start) / static_cast<float>(click.quantaPerBeat));
    }
}

void SXZoroHorizRulerView::drawGridMark(float x) {
    constexpr float top = 19;
    // Rounds to the nearest pixel, as marks within a beat may fall between two: 33.6 becomes 34.
    SXAppearance::getSharedAppearance()->drawRulerMark(std::trunc(x + 0.5F), top, getRuleThickness(),
                                                       getZoroView()->isNoteAdaptionToTempoActive());
}
