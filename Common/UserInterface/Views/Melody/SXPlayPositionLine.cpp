/*
 * Draws the play position of a note view as a column one pixel wide over a saved copy of what lies
 * below, and scrolls the view after it. move erases the line, scrolls where following asks for it,
 * copies the new background and draws the line again; refresh marks columns for the next pass
 * instead, unless a copy exists. Both work with _x, where the line was drawn or will be, and with
 * _savedRect, which is empty without a usable copy. A pass has to call willDrawRect before it
 * draws and didDrawRect afterwards, so that stale copies are dropped and the line ends up on top.
 */
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"

#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScreenUpdate.h"

#include <cmath>

namespace {

constexpr float middle = 0.5F; // of the visible width

bool isEmpty(ZKRect rect) { return rect.width < 1 || rect.height < 1; }

/// Lets the view draw outside of passes while it lives.
class Focus {
public:
    explicit Focus(ZKView* view) : _view(view) { _view->lockFocus(); }
    ~Focus() { _view->unlockFocus(); }
    // A copy would unlock the same focus twice.
    Focus(const Focus&) = delete;
    Focus& operator=(const Focus&) = delete;

private:
    ZKView* _view;
};

} // namespace

// -- Where it is

ZKRect SXPlayPositionLine::getColumn(float x) const { return {x, 0, 1, _view->getBounds().height}; }

ZKRect SXPlayPositionLine::getVisibleColumn(std::optional<float> x) const {
    return x ? ZKIntersectionRect(getColumn(*x), _view->getVisibleRect()) : ZKRect{};
}

// Marks nothing for display. Without _x, erase finds no column, and refresh or didDrawRect asks
// the view for the position again.
void SXPlayPositionLine::forget() {
    _x = std::nullopt;
    _savedRect = {};
}

void SXPlayPositionLine::startTimer(double interval) {
    stopTimer();
    _timer = ZKTimer::scheduledTimerWithActionName("SXShowPlayPositionAction"_zk, _view, interval, true);
}

bool SXPlayPositionLine::stopTimer() {
    // _timer is emptied first, while the local reference keeps the timer alive until it is
    // invalidated.
    const ZKRef<ZKTimer> timer = std::exchange(_timer, nullptr);
    if (timer)
        timer->invalidate();
    return timer;
}

void SXPlayPositionLine::followInRuler() {
    if (SXZoroHorizRulerView* ruler = _view->getTimeRuler())
        ruler->followPlayPosition();
}

// -- Moving it

void SXPlayPositionLine::show(bool shows) {
    if (shows == _isShown)
        return;
    // Set before refresh, which returns at once for a hidden line.
    _isShown = shows;
    if (shows)
        refresh();
    else if (SXZoroHorizRulerView* ruler = _view->getTimeRuler())
        ruler->hidePlayPosition();
    if (!_x)
        return;
    // refresh marks nothing when the position is the same as before the line was hidden, so the
    // column is marked here for showing as well as for hiding.
    _view->setNeedsDisplayInRect(getVisibleColumn(_x));
    ZKRootView* rootView = _view->getRootView();
    if (shows && rootView && !SXTransportServices::get()->isPlaying())
        rootView->setNeedsDisplay();
}

void SXPlayPositionLine::refresh() {
    if (_savedRect != ZKRect{})
        return _view->updatePlayPosition();
    if (!_isShown)
        return;
    followInRuler();
    const float x = _view->getPlayPositionX();
    const std::optional<float> formerX = std::exchange(_x, x);
    if (x == formerX)
        return;
    _view->setNeedsDisplayInRect(getVisibleColumn(formerX));
    _view->setNeedsDisplayInRect(getVisibleColumn(x));
}

void SXPlayPositionLine::move() {
    if (!_isShown)
        return;
    moveTo(_view->getPlayPositionX());
    followInRuler();
}

void SXPlayPositionLine::moveTo(float x) {
    if (x == _x || ZKView::hasSavedBackground() || !_view->getRootView())
        return;
    const ZKScreenUpdate update(_view->getRootView()); // or it would flicker while the view scrolls
    // An optional, so that the focus can be given up while the clip view scrolls and taken again
    // afterwards.
    std::optional<Focus> focus(_view);
    erase();
    _x = x;
    if (const std::optional<ZKPoint> position = getScrollPosition(x)) {
        focus.reset();
        // A pass caused by the scrolling must leave the line out, or saveBackground would copy it
        // along with the notes.
        drawWithoutLine([&] { _view->getEnclosingClipView()->scrollToPointAndUpdateScrollers(*position); });
        _x = x; // forgotten where the whole page was drawn anew
        focus.emplace(_view);
    }
    // Has to come before the line is drawn: erase puts back whatever is copied here.
    saveBackground();
    _view->drawPlayPosition(x);
}

// -- Following

bool SXPlayPositionLine::isKeptInTheMiddle() const {
    return _isShown && _followFraction == middle && !_isFollowingSuspended && SXZoroView::followsPlayPosition() &&
           SXZoroView::getFollowMode() == SXZoroView::FollowsContinuously;
}

/// Nothing where the view stays.
std::optional<ZKPoint> SXPlayPositionLine::getScrollPosition(float x) {
    // Once following is switched on again, the line glides anew.
    if (!SXZoroView::followsPlayPosition())
        _followFraction = 0;
    const ZKClipView* clipView = _view->getEnclosingClipView();
    if (!clipView || !SXZoroView::followsPlayPosition() || _isFollowingSuspended)
        return {};
    const ZKRect visibleRect = _view->getVisibleRect();
    if (SXZoroView::getFollowMode() != SXZoroView::FollowsContinuously) {
        constexpr float placeOnNewPage = 0.25F;
        // The line starts a quarter into the new page: at x = 1000 and a width of 800, the view
        // scrolls to 1000 - 200 = 800.
        if (x > ZKGetLastX(visibleRect))
            return ZKPoint{x - std::trunc(visibleRect.width * placeOnNewPage), visibleRect.y};
        return x < visibleRect.x ? std::optional(ZKPoint{x, visibleRect.y}) : std::nullopt;
    }
    updateFollowFraction(x, visibleRect);
    const ZKPoint position = clipView->getScrollPosition();
    // Puts the line at its fraction of the width: with x = 1000, a width of 801 and a fraction of
    // 0.5, the left edge comes to 1000 - 400 = 600.
    const float target = std::trunc(x - (visibleRect.width - 1) * _followFraction);
    if (_followFraction == 0 || target == std::trunc(position.x))
        return {};
    return ZKPoint{target, position.y};
}

// At 0 the view rests until the line has passed 95 percent of the width. From then on each call
// takes 0.01 off, 0.95, 0.94 and so on, so the view scrolls a little faster than the line moves
// and the line drifts towards the middle. A line left of the view goes to the middle at once.
void SXPlayPositionLine::updateFollowFraction(float x, ZKRect visibleRect) {
    constexpr float start = 0.95F;
    constexpr float step = 0.01F;
    if (x < visibleRect.x)
        _followFraction = middle;
    else if (x > ZKGetLastX(visibleRect) ||
             (_followFraction == 0 && x > visibleRect.x + start * (visibleRect.width - 1)))
        _followFraction = start;
    else if (_followFraction > middle)
        _followFraction -= step;
}

// -- Drawing it

template <class Draw>
void SXPlayPositionLine::drawWithoutLine(Draw draw) {
    const bool isShown = std::exchange(_isShown, false);
    const ZKScopeExit end([&] { _isShown = isShown; });
    draw();
}

void SXPlayPositionLine::erase() {
    // This also returns when _x is empty, so it has a value below.
    if (isEmpty(getVisibleColumn(_x)))
        return;
    if (_savedRect != ZKRect{})
        drawSavedBackground();
    else
        redrawColumn(*_x);
}

void SXPlayPositionLine::redrawColumn(float x) {
    const ZKRect column = getVisibleColumn(x);
    if (!isEmpty(column))
        drawWithoutLine([&] { _view->redrawRect(column); });
}

void SXPlayPositionLine::saveBackground() {
    _savedRect = {};
    const ZKRect column = getVisibleColumn(_x);
    if (isEmpty(column))
        return;
    _savedImage = ZKNew<ZKImage>();
    _savedImage->initWithFocusedRect(column);
    _savedRect = column;
}

void SXPlayPositionLine::drawSavedBackground() {
    const ZKRect saved = std::exchange(_savedRect, {});
    const ZKRect column = getVisibleColumn(saved.x);
    // The copy holds just the rows that were visible when it was taken. If others have come into
    // view since, it would leave a piece of the line standing, and the column is drawn anew.
    const bool coversAll = saved.y <= column.y && column.y + column.height <= saved.y + saved.height;
    if (coversAll)
        _savedImage->drawAtPoint({saved.x, saved.y});
    else
        redrawColumn(saved.x);
}

// A pass draws all anew in its rectangle, and what was saved there is of no use. One over all that is seen may have
// another scale, or begin elsewhere: the line is found again.
void SXPlayPositionLine::willDrawRect(ZKRect rect) {
    if (ZKRectContainsRect(rect, _view->getVisibleRect()))
        forget();
    else if (ZKRectsIntersect(_savedRect, rect))
        _savedRect = {};
}

void SXPlayPositionLine::didDrawRect(ZKRect rect) {
    // drawWithoutLine clears _isShown for a while and counts on this return.
    if (!_isShown)
        return;
    if (!_x)
        _x = _view->getPlayPositionX();
    if (ZKRectsIntersect(getColumn(*_x), rect))
        _view->drawPlayPosition(*_x);
}

// _x is kept, so that viewDidScroll can still mark the column where the line belongs.
void SXPlayPositionLine::restoreBackground() {
    if (_savedRect == ZKRect{})
        return;
    const Focus focus(_view);
    drawSavedBackground();
}

void SXPlayPositionLine::viewDidScroll() {
    if (_isShown)
        _view->setNeedsDisplayInRect(getVisibleColumn(_x));
}
