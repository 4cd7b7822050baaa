// The play position: what the view does while something plays, and how it draws the line there.

#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Rulers/SXZoroHorizRulerView.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKClipView.h"

#include <algorithm>
#include <cmath>

namespace {

// Shared by all note views, so a change made for one holds for the others.
struct FollowSettings {
    bool follows = false;
    int32_t mode = SXZoroView::FollowsContinuously;
};
FollowSettings followSettings;

// The user is told when the machine is too slow.
void reportUnderrun() {
    ZKApplication* application = ZKApplication::getApplication();
    if (!application)
        return;
    const int32_t answer = application->runUnexpectedAlertPanel(
        nullptr,
        ZKLocalizedString("A buffer underun occured. Please increase the buffer size to avoid underruns.", "Melody"),
        ZKLocalizedString("OK", "Melody"), ZKLocalizedString("Open Preferences", "Melody"));
    // Index 1 is the second button, the one that opens the preferences. The action is sent by a
    // timer, not from within this call.
    if (answer == 1)
        ZKTimer::scheduledTimerWithActionName("ZKOpenPreferencesPanel"_zk, application, 1, false);
}

/// The transport asks for its own end when it has played all, or can't go on.
void stopTransportIfNeeded() {
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    if (!transport->isStopNeeded() || !transport->isPlaying())
        return;
    // Read before stop(), which may change what the transport reports. An underrun during an
    // export stops the transport without an alert.
    const bool isUnderrun = transport->isUnderrun();
    transport->stop();
    if (isUnderrun && !SXTransportServices::get()->isExporting())
        reportUnderrun();
}

} // namespace

void SXZoroView::setFollowsPlayPosition(bool follows, int32_t followMode) { followSettings = {follows, followMode}; }

bool SXZoroView::followsPlayPosition() { return followSettings.follows; }

int32_t SXZoroView::getFollowMode() { return followSettings.mode; }

void SXZoroView::suspendFollowing(bool isSuspended) { _playPositionLine->suspendFollowing(isSuspended); }

bool SXZoroView::isFollowingSuspended() const { return _playPositionLine->isFollowingSuspended(); }

// -- Where it is

float SXZoroView::getPlayPositionX() {
    constexpr float growth = 30;
    const double time = getCurrentPosition();
    if (time > _playedExtent) {
        // The extent runs ahead of the play position, so the frame is not updated at every tick:
        // at 60.5 seconds it becomes 90.5, and the next update waits until play has passed that.
        _playedExtent = static_cast<float>(time) + growth;
        updateFrameToContent();
    }
    // Computed after the frame update, and cut to a whole pixel.
    return std::trunc(getXForTime(time));
}

void SXZoroView::updatePlayPosition() {
    const ZKRef<SXZoroView> self = this; // an alert may outlive the view
    // Comes first, so that the line moves with the transport already stopped if it had to stop. It
    // runs during an export as well, when the line stays where it is.
    stopTransportIfNeeded();
    if (!SXTransportServices::get()->isExporting())
        _playPositionLine->move();
}

void SXZoroView::refreshPlayPosition() { _playPositionLine->refresh(); }

void SXZoroView::setShowsPlayPosition(bool shows) { _playPositionLine->show(shows); }

// -- While something plays

double SXZoroView::getPlayPositionMinimumInterval() {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    const double sampleRate = device ? device->getSampleRate() : 0;
    // The time one device buffer lasts: 1024 frames at 48000 per second give about 0.021 seconds.
    // With no device or no sample rate the answer is 0, which sets no limit in
    // startPlayPositionTimer() and avoids a division by zero.
    return sampleRate > 0 ? device->getBufferSize() / sampleRate : 0;
}

// Once a pixel, but no more often than the eye or the device can follow.
void SXZoroView::startPlayPositionTimer() {
    constexpr double shortestInterval = 0.05;
    _playPositionLine->restartFollowing();
    _playPositionLine->suspendFollowing(false);
    if (_isActive)
        _playPositionLine->startTimer(
            std::max({1.0 / _pixelsPerSecond, shortestInterval, getPlayPositionMinimumInterval()}));
}

bool SXZoroView::stopPlayPositionTimer() { return _playPositionLine->stopTimer(); }

// -- Drawing and scrolling

void SXZoroView::drawPlayPosition(float x) {
    const ZKRect visibleRect = getVisibleRect();
    if (x < visibleRect.x || x > ZKGetLastX(visibleRect))
        return;
    ZKGraphicsContext* context = getGraphicsContext();
    context->setLineWidth(1);
    context->setColor(SXAppearance::getSharedAppearance()->getPlayPositionColor());
    context->drawLine(x, visibleRect.y, x, visibleRect.y + visibleRect.height);
}

void SXZoroView::redrawRect(ZKRect rect) {
    lockFocus();
    // Releases the focus however drawRect() is left, so each lock is matched by one unlock.
    const ZKScopeExit end([this] { unlockFocus(); });
    drawRect(rect);
}

void SXZoroView::willDrawRect(ZKRect rect) { _playPositionLine->willDrawRect(rect); }

void SXZoroView::didDrawRect(ZKRect rect) { _playPositionLine->didDrawRect(rect); }

void SXZoroView::restoreBackgroundInRect(ZKRect rect) {
    // The background has to be back before the play line is told of it.
    Inherited::restoreBackgroundInRect(rect);
    _playPositionLine->restoreBackground();
}

void SXZoroView::editorHookOne() {
    redrawScrollers();
    if (SXZoroHorizRulerView* ruler = getTimeRuler())
        ruler->followEditedMarker();
    _playPositionLine->viewDidScroll();
}

void SXZoroView::editorHookTwo(ZKScroller* scroller) {
    // Done for either scroller, whereas only the lines after the test below suspend following.
    _playPositionLine->restartFollowing();
    const auto* clipView = ZKCast<ZKClipView>(getSuperview());
    // Vertical scrolling does not take the play position out of view sideways, so following goes
    // on. Where the superview is no clip view, the scroller counts as horizontal.
    if (clipView && clipView->getVerticalScroller() == scroller)
        return;
    suspendFollowing(true);
    // Comes after the suspension, so that the menu item can take up the new state.
    SXTransportServices::get()->updateAutoscrollingMenuItem();
}
