#include "Orvo/UserInterface/NoteEditor/OVEditorHorizRulerView.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(OVEditorHorizRulerView);

namespace {

constexpr float cycleBandHeight = 8;
constexpr float handleHeight = 10;
constexpr float labelMargin = 5;

/// By whole quarter notes, until it lies before the end.
double moveBefore(double end, double quarterNotes) {
    return quarterNotes < end ? quarterNotes : quarterNotes - std::floor(quarterNotes - end) - 1;
}

double getPlayPosition(const OVKeyMapping* keyMapping) {
    const ZKAudioTimeStamp* timeStamp = keyMapping->getTimeStamp();
    return timeStamp->isSongTimeValid() ? timeStamp->getSongTime() : 0;
}

double moveAfter(double start, double quarterNotes) { return -moveBefore(-start, -quarterNotes); }

} // namespace

void OVEditorHorizRulerView::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void OVEditorHorizRulerView::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk))
        discardTiles();
    Inherited::handleNotification(notification);
}

OVKeyMapping* OVEditorHorizRulerView::getKeyMapping() {
    auto* view = ZKCast<OVEditorView>(getClientView());
    OVKeyMapping* keyMapping = view ? view->getKeyMapping() : nullptr;
    return keyMapping && keyMapping->getPhrase() ? keyMapping : nullptr;
}

// -- Places

ZKRect OVEditorHorizRulerView::getPlayPositionMarkerRect() {
    OVKeyMapping* keyMapping = getKeyMapping();
    if (!keyMapping)
        return {};
    return {getXForTime(getPlayPosition(keyMapping)), getBounds().height - handleHeight, handleHeight, handleHeight};
}

ZKRect OVEditorHorizRulerView::getCycleRangeRect() {
    OVKeyMapping* keyMapping = getKeyMapping();
    if (!keyMapping)
        return {};
    const float start = getXForTime(keyMapping->getPhrase()->getArrPlayRangeStartPos());
    const float end = getXForTime(keyMapping->getPhrase()->getArrPlayRangeEndPos());
    return {start, getBounds().height - handleHeight, end - start, handleHeight};
}

ZKPoint OVEditorHorizRulerView::getMarkerTitleOrigin(SXTimeMarker* marker) {
    const float x = getXForTime(marker->getStartTime());
    const float numberWidth = getBarNumberWidthAt(x);
    return {x + labelMargin + (numberWidth > 0 ? std::ceil(numberWidth) + labelMargin : 0), barNumberBaseline};
}

// -- Changing them. All snaps to the editor's grid in musical time.

double OVEditorHorizRulerView::snapToGrid(double quarterNotes) {
    constexpr double almostHalf = 0.49; // a half goes down
    const double grid = SXGetQuarterNotesOfQuanta(getZoroView()->getQuantizeQuanta());
    return grid > 0 ? std::floor(quarterNotes / grid + almostHalf) * grid : quarterNotes;
}

void OVEditorHorizRulerView::setPlayRangeStart(double seconds) {
    if (OVKeyMapping* keyMapping = getKeyMapping()) {
        const SXTimeTrack* timeTrack = keyMapping->getPhrase()->getTimeTrack();
        const double end = timeTrack->getQuarterNotesForTime(keyMapping->getPhrase()->getArrPlayRangeEndPos());
        const double start = moveBefore(end, snapToGrid(timeTrack->getQuarterNotesForTime(seconds)));
        keyMapping->setLoopStartTime(timeTrack->getTimeForQuarterNotes(start));
    }
    setNeedsDisplay();
}

void OVEditorHorizRulerView::setPlayRangeEnd(double seconds) {
    if (OVKeyMapping* keyMapping = getKeyMapping()) {
        const SXTimeTrack* timeTrack = keyMapping->getPhrase()->getTimeTrack();
        const double start = timeTrack->getQuarterNotesForTime(keyMapping->getPhrase()->getArrPlayRangeStartPos());
        const double end = moveAfter(start, snapToGrid(timeTrack->getQuarterNotesForTime(seconds)));
        keyMapping->setLoopEndTime(timeTrack->getTimeForQuarterNotes(end));
    }
    setNeedsDisplay();
}

// Of no length while the pointer has not gone a step of the grid.
void OVEditorHorizRulerView::setPlayRange(double start, double end) {
    if (OVKeyMapping* keyMapping = getKeyMapping()) {
        const SXTimeTrack* timeTrack = keyMapping->getPhrase()->getTimeTrack();
        const double startQuarterNotes = snapToGrid(timeTrack->getQuarterNotesForTime(start));
        const double endQuarterNotes = snapToGrid(timeTrack->getQuarterNotesForTime(end));
        if (endQuarterNotes > startQuarterNotes)
            setCycle(startQuarterNotes, endQuarterNotes);
    }
    setNeedsDisplay();
}

void OVEditorHorizRulerView::setCycle(double startQuarterNotes, double endQuarterNotes) {
    OVKeyMapping* keyMapping = getKeyMapping();
    const SXTimeTrack* timeTrack = keyMapping->getPhrase()->getTimeTrack();
    keyMapping->setLoopStartTime(timeTrack->getTimeForQuarterNotes(startQuarterNotes)); // takes an earlier end along
    keyMapping->setLoopEndTime(timeTrack->getTimeForQuarterNotes(endQuarterNotes));
}

// The range keeps its length in the music, whatever the tempo is where it goes.
void OVEditorHorizRulerView::moveCycleTo(double seconds) {
    const SXArrangement* phrase = getKeyMapping()->getPhrase();
    const SXTimeTrack* timeTrack = phrase->getTimeTrack();
    const double length = timeTrack->getQuarterNotesForTime(phrase->getArrPlayRangeEndPos()) -
                          timeTrack->getQuarterNotesForTime(phrase->getArrPlayRangeStartPos());
    const double start = snapToGrid(timeTrack->getQuarterNotesForTime(seconds));
    setCycle(start, start + length);
    setNeedsDisplay();
}

void OVEditorHorizRulerView::setPlayPosition(double seconds) {
    OVKeyMapping* keyMapping = getKeyMapping();
    if (!keyMapping)
        return;
    const SXTimeTrack* timeTrack = keyMapping->getPhrase()->getTimeTrack();
    const double end = timeTrack->getQuarterNotesForTime(keyMapping->getPhrase()->getArrPlayRangeEndPos());
    const double position = moveBefore(end, snapToGrid(timeTrack->getQuarterNotesForTime(seconds)));
    keyMapping->getTimeStamp()->invalidate();
    keyMapping->getTimeStamp()->setSongTime(timeTrack->getTimeForQuarterNotes(position));
    keyMapping->resetPlayback();
    getZoroView()->setCurrentPosition(getPlayPosition(keyMapping));
    setNeedsDisplay();
}

// -- Pointer

void OVEditorHorizRulerView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    OVKeyMapping* keyMapping = getKeyMapping();
    const double time = getTimeForX(point.x);
    if (keyMapping && ZKPointInRect(point, getPlayPositionMarkerRect())) {
        _grabbed = Grabbed::PlayPosition;
        _grabOffset = getPlayPosition(keyMapping) - time;
    } else if (keyMapping && ZKPointInRect(point, getCycleRangeRect())) {
        _grabbed = Grabbed::Cycle;
        _grabOffset = keyMapping->getPhrase()->getArrPlayRangeStartPos() - time;
    } else {
        _grabbed = Grabbed::Nothing;
        Inherited::mouseDown(point, flags, clickCount);
    }
}

void OVEditorHorizRulerView::mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {
    if (_grabbed == Grabbed::Nothing)
        Inherited::mouseDragged(point, previousPoint, flags);
    else if (_grabbed == Grabbed::PlayPosition)
        setPlayPosition(getTimeForX(point.x) + _grabOffset);
    else if (getKeyMapping())
        moveCycleTo(getTimeForX(point.x) + _grabOffset);
}

void OVEditorHorizRulerView::mouseUp(ZKPoint point, int32_t flags) {
    if (std::exchange(_grabbed, Grabbed::Nothing) == Grabbed::Nothing)
        Inherited::mouseUp(point, flags);
}

// -- Drawing

void OVEditorHorizRulerView::drawRect(ZKRect rect) {
    SXArrangement* arrangement = getShownArrangement();
    if (!arrangement)
        return;
    const float start = getXForTime(arrangement->getArrPlayRangeStartPos());
    const float end = getXForTime(arrangement->getArrPlayRangeEndPos());
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(OVAppearance::getSharedAppearance()->getCycleRangeColor());
    context->fillRect({start, getBounds().height - cycleBandHeight, end - start, cycleBandHeight});
    Inherited::drawRect(rect);
}

// Numbers give way to the titles of markers before them.
bool OVEditorHorizRulerView::hasRoomForBarNumberAt(float x) {
    constexpr float widestNumber = 20;
    for (SXTimeMarker* marker : ZKEach<SXTimeMarker>(getShownArrangement()->getTimeTrack()->getTimeMarkers())) {
        const float start = getXForTime(marker->getStartTime());
        const float width = widestNumber + getMarkerFont()->getStringWidth(marker->getTitle()).width + labelMargin;
        if (start < x && x < start + width)
            return false;
    }
    return true;
}

void OVEditorHorizRulerView::drawRulerBorderInRect(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setLineWidth(1);
    context->setColor(OVAppearance::getSharedAppearance()->getLineColor());
    context->drawLine(rect.x, getRuleThickness() - 1, rect.x + rect.width, getRuleThickness() - 1);
}

// Arrows stand on the line at the bottom.
void OVEditorHorizRulerView::drawArrow(ZKString* imageName, float x, bool isLeftOfPoint, ZKRect rect) {
    constexpr float widest = 10;
    ZKImage* image = ZKImage::imageNamed(imageName);
    if (!image || x <= rect.x - widest || x >= rect.x + rect.width + widest - 1)
        return;
    const ZKSize size = image->getSize();
    image->drawAtPoint({isLeftOfPoint ? x - size.width : x, getBounds().height - size.height - 1});
}

void OVEditorHorizRulerView::drawLocatorsAt(float startX, float endX, ZKRect rect) {
    drawArrow("arrow_left_green"_zk, startX, true, rect);
    drawArrow("arrow_right_green"_zk, endX, false, rect);
}

void OVEditorHorizRulerView::drawPlayRangeInRect(ZKRect rect) {
    Inherited::drawPlayRangeInRect(rect);
    if (OVKeyMapping* keyMapping = getKeyMapping())
        drawArrow("arrow_right_white"_zk, getXForTime(getPlayPosition(keyMapping)), false, rect);
}

ZKFont* OVEditorHorizRulerView::getMarkerFont() { return getAppearance()->getSystemFont(); }
ZKFont* OVEditorHorizRulerView::getBarNumberFont() { return getAppearance()->getSystemFont(); }
ZKColor* OVEditorHorizRulerView::getTextColor() { return OVAppearance::getSharedAppearance()->getLineColor(); }
ZKColor* OVEditorHorizRulerView::getBarNumberColor() { return getTextColor(); }
ZKColor* OVEditorHorizRulerView::getSecondsColor() { return getTextColor(); }
ZKColor* OVEditorHorizRulerView::getDefinitionColor() {
    return OVAppearance::getSharedAppearance()->getEditorGridColor();
}
