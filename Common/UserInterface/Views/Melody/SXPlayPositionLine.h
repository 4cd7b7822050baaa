#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <optional>
#include <utility>

class SXZoroView;
class ZKImage;
class ZKTimer;

/// The line at the play position of a note view, and how the view scrolls along with it.
///
/// It is drawn outside of passes, over a copy of what lies below, so that a moving line costs no more than two columns
/// of pixels.
class SXPlayPositionLine {
public:
    explicit SXPlayPositionLine(SXZoroView* view) : _view(view) {}
    ~SXPlayPositionLine() { stopTimer(); }
    SXPlayPositionLine(const SXPlayPositionLine&) = delete;
    SXPlayPositionLine& operator=(const SXPlayPositionLine&) = delete;

    void show(bool shows);
    /// Takes it to the play position at once.
    void move();
    /// Has it drawn there with the next update.
    void refresh();
    /// The view has other scales: the line will be where it is drawn next.
    void forget();
    /// From time to time, the view updates the line.
    void startTimer(double interval);
    /// False when there was none.
    bool stopTimer();

    // -- Following: the view scrolls along, page by page, or so that the line glides to the middle and stays there

    /// The line glides anew.
    void restartFollowing() { _followFraction = 0; }
    void suspendFollowing(bool isSuspended) { _isFollowingSuspended = isSuspended; }
    bool isFollowingSuspended() const { return _isFollowingSuspended; }
    // A tool box opens at the pointer, below which the view may not scroll away.
    void toolBoxWillOpen() { _wasFollowingSuspended = std::exchange(_isFollowingSuspended, true); }
    void toolBoxDidClose() { _isFollowingSuspended = _wasFollowingSuspended; }
    bool isKeptInTheMiddle() const;
    /// Where the line stays, as a part of the visible width; 0 while it doesn't.
    float getFollowFraction() const { return _followFraction; }

    // -- What the view hears of when it is drawn and scrolled

    void willDrawRect(ZKRect rect);
    void didDrawRect(ZKRect rect);
    /// Somebody is about to move the view's pixels. The line may not go along, and comes back afterwards.
    void restoreBackground();
    void viewDidScroll();

private:
    ZKRect getColumn(float x) const;
    ZKRect getVisibleColumn(std::optional<float> x) const;
    void moveTo(float x);
    void followInRuler();
    std::optional<ZKPoint> getScrollPosition(float x);
    void updateFollowFraction(float x, ZKRect visibleRect);
    template <class Draw>
    void drawWithoutLine(Draw draw);
    void erase();
    void redrawColumn(float x);
    void saveBackground();
    void drawSavedBackground();

    SXZoroView* const _view;
    std::optional<float> _x; ///< as it was drawn last, or will be
    bool _isShown = false;
    ZKRef<ZKImage> _savedImage; ///< of what lies below
    ZKRect _savedRect;          ///< empty without one
    ZKRef<ZKTimer> _timer;

    float _followFraction = 0;
    bool _isFollowingSuspended = false;
    bool _wasFollowingSuspended = false; ///< before a tool box was opened
};
