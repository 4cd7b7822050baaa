// The line at the play position. It is drawn outside of passes, over a copy of what lies below, so that a moving line
// costs no more than two columns of pixels.

#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXRectEdges.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <cmath>
#include <optional>

namespace {

struct FollowSettings {
    bool follows = false;
    int32_t mode = SXZoroView::FollowsContinuously;
};
FollowSettings followSettings;

bool isEmpty(ZKRect rect) { return rect.width < 1 || rect.height < 1; }

/// Lets the view draw outside of passes while it lives.
class Focus {
public:
    explicit Focus(ZKView* view) : _view(view) { _view->lockFocus(); }
    ~Focus() { _view->unlockFocus(); }
    Focus(const Focus&) = delete;
    Focus& operator=(const Focus&) = delete;

private:
    ZKView* _view;
};

// The user is told when the machine is too slow.
void reportUnderrun() {
    ZKApplication* application = ZKApplication::getApplication();
    if (!application)
        return;
    const int32_t answer = application->runAlertPanel(
        nullptr,
        ZKLocalizedString("A buffer underun occured. Please increase the buffer size to avoid underruns.", "Melody"),
        ZKLocalizedString("OK", "Melody"), ZKLocalizedString("Open Preferences", "Melody"));
    if (answer == 1)
        ZKTimer::scheduledTimerWithActionName("ZKOpenPreferencesPanel"_zk, application, 1, false);
}

/// The transport asks for its own end when it has played all, or can't go on.
void stopTransportIfNeeded() {
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    if (!transport->isStopNeeded() || !transport->isPlaying())
        return;
    const bool isUnderrun = transport->isUnderrun();
    transport->stop();
    if (isUnderrun && !SXTransportServices::get()->isExporting())
        reportUnderrun();
}

} // namespace

void SXZoroView::setFollowsPlayPosition(bool follows, int32_t followMode) { followSettings = {follows, followMode}; }

bool SXZoroView::followsPlayPosition() { return followSettings.follows; }

int32_t SXZoroView::getFollowMode() { return followSettings.mode; }

// -- Where it is

float SXZoroView::getPlayPositionX() {
    constexpr float growth = 30;
    const double time = getCurrentPosition();
    if (time > _playedExtent) {
        _playedExtent = static_cast<float>(time) + growth;
        updateFrameToContent();
    }
    return std::trunc(getXForTime(time));
}

ZKRect SXZoroView::getPlayPositionRect(float x) { return {x, 0, 1, getBounds().height}; }

/// The part of it that is seen.
ZKRect SXZoroView::getVisiblePlayPositionRect(float x) {
    return x == noPlayPosition ? ZKRect{} : ZKIntersectionRect(getPlayPositionRect(x), getVisibleRect());
}

void SXZoroView::forgetPlayPosition() {
    _playPositionX = noPlayPosition;
    _savedPlayPositionRect = {};
}

// -- Moving it

void SXZoroView::updatePlayPosition() {
    const ZKRef<SXZoroView> self = this; // an alert may outlive the view
    stopTransportIfNeeded();
    if (SXTransportServices::get()->isExporting() || !_showsPlayPosition)
        return;
    movePlayPosition(_playPositionX, getPlayPositionX());
    if (SXZoroHorizRulerView* ruler = getTimeRuler())
        ruler->followPlayPosition();
}

void SXZoroView::refreshPlayPosition() {
    if (_savedPlayPositionRect != ZKRect{})
        return updatePlayPosition();
    if (!_showsPlayPosition)
        return;
    if (SXZoroHorizRulerView* ruler = getTimeRuler())
        ruler->followPlayPosition();
    const float x = getPlayPositionX();
    const float formerX = std::exchange(_playPositionX, x);
    if (x == formerX)
        return;
    setNeedsDisplayInRect(getVisiblePlayPositionRect(formerX));
    setNeedsDisplayInRect(getVisiblePlayPositionRect(x));
}

void SXZoroView::setShowsPlayPosition(bool shows) {
    if (shows == _showsPlayPosition)
        return;
    _showsPlayPosition = shows;
    if (shows)
        refreshPlayPosition();
    else if (SXZoroHorizRulerView* ruler = getTimeRuler())
        ruler->hidePlayPosition();
    if (_playPositionX == noPlayPosition)
        return;
    setNeedsDisplayInRect(getVisiblePlayPositionRect(_playPositionX));
    ZKRootView* rootView = getRootView();
    if (shows && rootView && !SXTransportServices::get()->isPlaying())
        rootView->displayRect(rootView->getBounds());
}

void SXZoroView::movePlayPosition(float oldX, float newX) {
    if (newX == oldX || hasSavedBackground() || !getRootView())
        return;
    std::optional<Focus> focus(this);
    erasePlayPosition(oldX);
    _playPositionX = newX;
    if (newX == noPlayPosition)
        return;
    if (const std::optional<ZKPoint> position = followPlayPosition(newX)) {
        focus.reset();
        scrollWithoutPlayPosition(*position);
        focus.emplace(this);
    }
    saveBackgroundUnderPlayPosition(_playPositionX);
    drawPlayPosition(_playPositionX);
}

// -- Following: the view scrolls along, page by page, or so that the line glides to the middle and stays there

std::optional<ZKPoint> SXZoroView::followPlayPosition(float x) {
    if (!followSettings.follows)
        _followFraction = 0;
    const ZKClipView* clipView = getEnclosingClipView();
    if (!clipView || !followSettings.follows || _followSuspended)
        return {};
    const ZKRect visibleRect = getVisibleRect();
    if (followSettings.mode != FollowsContinuously) {
        constexpr float placeOnNewPage = 0.25F;
        if (x > SXGetLastX(visibleRect))
            return ZKPoint{x - std::trunc(visibleRect.width * placeOnNewPage), visibleRect.y};
        return x < visibleRect.x ? std::optional(ZKPoint{x, visibleRect.y}) : std::nullopt;
    }
    updateFollowFraction(x, visibleRect);
    const ZKPoint position = clipView->getScrollPosition();
    const float target = std::trunc(x - (visibleRect.width - 1) * _followFraction);
    if (_followFraction == 0 || target == std::trunc(position.x))
        return {};
    return ZKPoint{target, position.y};
}

void SXZoroView::updateFollowFraction(float x, ZKRect visibleRect) {
    constexpr float middle = 0.5F;
    constexpr float start = 0.95F;
    constexpr float step = 0.01F;
    if (x < visibleRect.x)
        _followFraction = middle;
    else if (x > SXGetLastX(visibleRect) ||
             (_followFraction == 0 && x > visibleRect.x + start * (visibleRect.width - 1)))
        _followFraction = start;
    else if (_followFraction > middle)
        _followFraction -= step;
}

// The user scrolls: from now on he chooses what is seen.
void SXZoroView::editorHookTwo(ZKScroller* scroller) {
    _followFraction = 0;
    const auto* clipView = ZKCast<ZKClipView>(getSuperview());
    if (clipView && clipView->getVerticalScroller() == scroller)
        return;
    _followSuspended = true;
    SXTransportServices::get()->updateAutoscrollingMenuItem();
}

// -- Drawing it

void SXZoroView::drawPlayPosition(float x) {
    const ZKRect visibleRect = getVisibleRect();
    if (x < visibleRect.x || x > SXGetLastX(visibleRect))
        return;
    ZKGraphicsContext* context = getGraphicsContext();
    context->setLineWidth(1);
    context->setColor(SXAppearance::getSharedAppearance()->getPlayPositionColor());
    context->drawLine(x, visibleRect.y, x, visibleRect.y + visibleRect.height);
}

void SXZoroView::redrawRect(ZKRect rect) {
    const Focus focus(this);
    drawRect(rect);
}

void SXZoroView::scrollWithoutPlayPosition(ZKPoint position) {
    const bool shows = std::exchange(_showsPlayPosition, false);
    const ZKScopeExit end([&] { _showsPlayPosition = shows; });
    getEnclosingClipView()->scrollToPointAndUpdateScrollers(position);
}

// Without a copy of what lies below, the column is drawn again, but the line is not.
void SXZoroView::erasePlayPosition(float x) {
    const ZKRect column = getVisiblePlayPositionRect(x);
    if (isEmpty(column))
        return;
    if (_savedPlayPositionRect != ZKRect{})
        return restoreBackgroundUnderPlayPosition();
    const bool shows = std::exchange(_showsPlayPosition, false);
    const ZKScopeExit end([&] { _showsPlayPosition = shows; });
    redrawRect(column);
}

void SXZoroView::saveBackgroundUnderPlayPosition(float x) {
    _savedPlayPositionRect = {};
    const ZKRect column = getVisiblePlayPositionRect(x);
    if (isEmpty(column))
        return;
    _savedPlayPositionImage = ZKNew<ZKImage>();
    _savedPlayPositionImage->initWithFocusedRect(column);
    _savedPlayPositionRect = column;
}

void SXZoroView::restoreBackgroundUnderPlayPosition() {
    const ZKRect saved = std::exchange(_savedPlayPositionRect, {});
    const ZKRect visible = getVisiblePlayPositionRect(saved.x);
    const bool coversAll = saved.y <= visible.y && visible.y + visible.height <= saved.y + saved.height;
    if (coversAll)
        _savedPlayPositionImage->drawAtPoint({saved.x, saved.y});
    else
        erasePlayPosition(saved.x);
}

// A pass draws all anew in its rectangle, and what was saved there is of no use.
void SXZoroView::willDrawRect(ZKRect rect) {
    if (ZKRectsIntersect(_savedPlayPositionRect, rect))
        _savedPlayPositionRect = {};
}

void SXZoroView::didDrawRect(ZKRect rect) {
    if (!_showsPlayPosition)
        return;
    if (_playPositionX == noPlayPosition)
        _playPositionX = getPlayPositionX();
    if (ZKRectsIntersect(getPlayPositionRect(_playPositionX), rect))
        drawPlayPosition(_playPositionX);
}

// Somebody is about to move the view's pixels. The line may not go along, and comes back afterwards.
void SXZoroView::restoreBackgroundInRect(ZKRect rect) {
    Inherited::restoreBackgroundInRect(rect);
    if (_savedPlayPositionRect == ZKRect{})
        return;
    const Focus focus(this);
    restoreBackgroundUnderPlayPosition();
}

void SXZoroView::editorHookOne() {
    redrawScrollers();
    if (_showsPlayPosition)
        setNeedsDisplayInRect(getVisiblePlayPositionRect(_playPositionX));
}
