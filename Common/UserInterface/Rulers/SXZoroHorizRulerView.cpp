#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

#include <cmath>

// What the fields send that are typed in.
ZK_DESCRIBE(SXZoroHorizRulerView)
    .method<&SXZoroHorizRulerView::takeTempo>("EditTimeDefinitionTempo")
    .method<&SXZoroHorizRulerView::takeNumerator>("EditTimeDefinitionNumerator")
    .method<&SXZoroHorizRulerView::takeDenominator>("EditTimeDefinitionDenominator")
    .method<&SXZoroHorizRulerView::takeAnchorShift>("EditTimeTrackAnchor")
    .method<&SXZoroHorizRulerView::takeMarkerTitle>("EditMarkerTitle");

void SXZoroHorizRulerView::initObject() {
    Inherited::initObject();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    center->addObserver(this, "ZKAudioTimePlayRangeChangedNotification"_zk);
    center->addObserver(this, "ZKAudioTimeCycleChangedNotification"_zk);
    center->addObserver(this, "ArrangementTimeRangeDidChangeNotification"_zk);
}

void SXZoroHorizRulerView::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    stopPointerAndTyping();
    _selectedMarker = nullptr;
    Inherited::releaseObjects();
}

void SXZoroHorizRulerView::viewWillLeaveRootView() {
    stopPointerAndTyping();
    Inherited::viewWillLeaveRootView();
}

void SXZoroHorizRulerView::stopPointerAndTyping() {
    stopScrubTimer();
    _drag = Drag::None;
    removeTextField();
}

void SXZoroHorizRulerView::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(ZKModelObject::getDidChangeNotificationName())) {
        auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
        ZKAssert(userInfo);
        if (userInfo->getObjectForKey(ZKModelObject::getChangeKindKey()) == ZKAudioMixerTrack::getRecordingChangeKind())
            setNeedsDisplay();
    } else {
        setNeedsDisplay();
    }
    Inherited::handleNotification(notification);
}

SXArrangement* SXZoroHorizRulerView::getShownArrangement() {
    SXZoroView* view = getZoroView();
    return view ? view->getArrangement() : nullptr;
}

// -- Axis of time

float SXZoroHorizRulerView::getXForTime(double seconds) {
    SXZoroView* view = getZoroView();
    return view ? std::trunc(static_cast<float>(seconds * view->getPixelsPerSecond() + view->getOriginX() + 0.5)) : 0;
}

double SXZoroHorizRulerView::getTimeForX(float x) {
    SXZoroView* view = getZoroView();
    return view ? view->getTimeAtX(x) : 0;
}

// -- Play range and sound range

void SXZoroHorizRulerView::setPlayRangeStart(double seconds) {
    if (SXArrangement* arrangement = getShownArrangement())
        arrangement->setPlayRangeStartTime(seconds);
}

void SXZoroHorizRulerView::setPlayRangeEnd(double seconds) {
    if (SXArrangement* arrangement = getShownArrangement())
        arrangement->setPlayRangeEndTime(seconds);
}

void SXZoroHorizRulerView::setPlayRange(double start, double end) {
    if (SXArrangement* arrangement = getShownArrangement())
        arrangement->setPlayRangeUnsnapped(start, end, true);
}

void SXZoroHorizRulerView::setSoundStart(double seconds) {
    SXArrangement* arrangement = getShownArrangement();
    if (!arrangement)
        return;
    if (seconds > arrangement->getSoundEndTime())
        arrangement->_setSoundEndTime(seconds);
    arrangement->_setSoundStartTime(seconds);
}

void SXZoroHorizRulerView::setSoundEnd(double seconds) {
    SXArrangement* arrangement = getShownArrangement();
    if (!arrangement)
        return;
    if (seconds < arrangement->getSoundStartTime())
        arrangement->_setSoundStartTime(seconds);
    arrangement->_setSoundEndTime(seconds);
}

// -- Fonts and colours

ZKFont* SXZoroHorizRulerView::getMarkerFont() { return getAppearance()->getSystemFont(); }
ZKFont* SXZoroHorizRulerView::getBarNumberFont() { return getAppearance()->getSystemFont(); }
ZKFont* SXZoroHorizRulerView::getSecondsFont() { return getAppearance()->getSystemFont(); }
ZKFont* SXZoroHorizRulerView::getDefinitionFont() { return getAppearance()->getSmallSystemFont(); }

ZKColor* SXZoroHorizRulerView::getTextColor() { return SXAppearance::getSharedAppearance()->getRulerTextColor(); }
ZKColor* SXZoroHorizRulerView::getSecondsColor() { return getTextColor(); }
ZKColor* SXZoroHorizRulerView::getDefinitionColor() { return getTextColor(); }

// Pale while a grid is shown that edits don't snap to.
ZKColor* SXZoroHorizRulerView::getBarNumberColor() {
    SXZoroView* view = getZoroView();
    return view && view->showsBeatSnapInRuler() && !view->isBeatSnapActive()
               ? SXAppearance::getSharedAppearance()->getPencilColor(0.5F)
               : getTextColor();
}
