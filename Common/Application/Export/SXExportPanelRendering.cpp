/*
 * Renders a request and keeps the user able to watch and stop it, then offers to lower gains that
 * were too high. exportAudio runs an SXAudioExport, which reports through showProgress and stops
 * when that returns false. showProgress moves the bar and has takeInput look for Escape or a click
 * on Cancel; without a visible window it asks the shared progress panel instead. _isCancelled
 * joins these: exportAudio clears it at the start, and it stays set afterwards so that the caller
 * can tell a stopped export from a full one.
 */
#include "Common/Application/Export/SXExportPanel.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Model/CommonModel.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Platform/Clock.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cmath>

// While sound is rendered, and what the files get beside it.

bool SXExportPanel::exportAudio(SXArrangement* arrangement, const SXAudioExportRequest& request,
                                SXAudioExportPeaks* peaks) {
    // Cleared before the first return, so that a call without an arrangement or mixer does not
    // show the outcome of the export before it.
    _isCancelled = false;
    _failure = nullptr;
    if (!arrangement || !arrangement->getAudioMixer())
        return false;
    // The phrase may be another one than the panel shows. It takes the member's place until this
    // method returns, so that the panel's own methods work on what is being rendered.
    const ZKScopedValue exported(_arrangement, arrangement);
    const bool isRealtime = findNeeds(request.mixerTracks).isRealtime;
    SXAudioExport run(arrangement, request, isRealtime, [this](float done) { return showProgress(done); });
    bool isWritten = false;
    {
        _isExporting = true;
        _lastProgress = 0;
        if (getWindow() && _progressBar)
            getWindow()->addSubview(_progressBar);
        // This also runs if the rendering throws. _isExporting is cleared before the view and the
        // observers are told, so they find the export finished.
        const ZKScopeExit leave([this] {
            if (_progressBar)
                _progressBar->removeFromSuperview();
            _isExporting = false;
            if (SXZoroView* view = SXCurrentWork::get()->getCurrentZoroView())
                view->refreshPlayPosition(); // it is where it was before
            ZKNotificationCenter::getDefaultCenter()->postNotification("SXExportDidEndNotification"_zk, this, nullptr,
                                                                       ZKPostNow);
        });
        // Failure and peaks are taken inside the block, before the scope exit posts its
        // notification; an observer that asks for getFailure gets the result of this run.
        isWritten = run.run();
        _failure = run.getFailure();
        if (peaks)
            peaks->add(run.getPeaks());
    }
    ZKAudioTimeManager::getDefaultTimeManager()->executeRequests(); // or a machine's start would come with the next one
    // A stopped export that left files is announced as well. The dictionary is null where the
    // directory does not exist, so observers have to expect that.
    if (isWritten) {
        ZKFilePath* folder = request.path->getDirectory();
        ZKDictionary* info =
            folder && folder->isDirectory() ? ZKDictionary::createWithObjectsAndKeys(folder, "directory"_zk) : nullptr;
        ZKNotificationCenter::getDefaultCenter()->postNotification("SXDidExportAudioNotification"_zk, this, info,
                                                                   ZKPostNow);
    }
    return isWritten;
}

// -- The user may look and stop, nothing else

bool SXExportPanel::showProgress(float done) {
    // The bar is redrawn about 200 times at most on its way from 0 to 1. After 0.500, a value of
    // 0.503 is passed over and 0.506 is drawn.
    constexpr float smallestStep = 0.005f;
    constexpr double longestDeafness = 0.03; // seconds: a long song moves the bar seldom, and what rings out never
    if (!getWindow() || !getWindow()->isVisible()) {
        ZKProgressPanel* panel = ZKProgressPanel::getSharedProgressPanel();
        if (panel->isVisible())
            panel->setProgress(done);
        // Once set, the flag stays set, even if the progress panel is hidden afterwards.
        _isCancelled = _isCancelled || (panel->isVisible() && panel->isCancelled());
        return !_isCancelled;
    }
    const double now = platform::monotonicSeconds();
    const bool hasMoved = std::abs(done - _lastProgress) >= smallestStep;
    if (hasMoved) {
        _lastProgress = done;
        _progressBar->setFloatValue(done);
        // Drawn at once, as the rendering does not return to the event loop in between.
        getWindow()->displayIfNeeded();
    }
    if (hasMoved || now - _lastInputTime >= longestDeafness) {
        // takeInput stands first so that it is called even when the export is already cancelled,
        // and waiting events are still taken from the queue.
        _isCancelled = takeInput() || _isCancelled;
        _lastInputTime = now;
    }
    return !_isCancelled;
}

// While an export runs, the wish to close only stops it and the window stays; closing works once
// the export has ended.
bool SXExportPanel::windowShouldClose() {
    _isCancelled = isExporting();
    return !isExporting();
}

// The pointer is not taken: an effect may ask something meanwhile, and wait for the answer.
bool SXExportPanel::takeInput() {
    bool isStopped = false;
    // Fetching events changes the current one. It is put back at the end for the code that started
    // the export and may still look at it.
    const ZKRef<ZKEvent> ownEvent = ZKEvent::getCurrentEvent();
    const ZKRef<ZKRootView> rootView = getWindow()->getRootView();
    // The queue is emptied even after a stop has been found. Keys and clicks meant for anything
    // else are swallowed, so they cannot act once the export is over.
    while (const ZKRef<ZKEvent> event = rootView->getNextEvent(0, false)) {
        const bool isEscape = event->getType() == ZKEvent::KeyDown && event->getKeySequence() &&
                              event->getKeySequence()->isEqual("\x1B"_zk);
        // The button's frame is compared in the root view's coordinates, so the button has to lie
        // directly in that view.
        const bool isClick =
            event->getType() == ZKEvent::MouseDown &&
            ZKPointInRect(rootView->convertPointFromScreen(event->getMouseLocation()), _cancelButton->getFrame());
        isStopped = isStopped || isEscape || isClick;
    }
    rootView->letPointerGo();
    ZKEvent::setCurrentEvent(ownEvent);
    return isStopped;
}

// -- Too loud

namespace {

/// Then it may be softer as well once they are.
bool hasLoudMember(const ZKAudioMixerTrack* group, const std::vector<SXAudioExportPeaks::LoudTrack>& loudTracks) {
    return std::ranges::any_of(loudTracks, [group](const SXAudioExportPeaks::LoudTrack& loud) {
        // The walk starts one level above the loud track, so a group is not its own member. A loud
        // voice in group A, which feeds group B, counts for both.
        const ZKAudioMixerTrack* outer = loud.track->getOutGroupTrack();
        while (outer && outer != group)
            outer = outer->getOutGroupTrack();
        return outer != nullptr;
    });
}

/// A file of floats holds also what is too loud.
ZKString* askForLowerGains(const SXAudioExportPeaks& peaks, const SXAudioExportRequest& request) {
    const bool isClipped = request.sampleFormat != ZKAudioFloat32;
    // Four texts, for mixdown or tracks and for clipped or float files. Only the clipped mixdown
    // names its peak: 2 would be about 6 dB.
    if (request.isMixdown && isClipped)
        return ZKString::createWithFormatString(
            ZKLocalizedString("The exported signal did clip at %@. Would you like Sonoptic to reset the master volume "
                              "in order to prevent from clipping if you export again?",
                              "Export"),
            ZKNew<ZKDecibelFormatter>()->getStringForFloatValue(peaks.mainOutput));
    if (request.isMixdown)
        return ZKLocalizedString("The exported signal exceeded 0 db. As it was exported to a float file, it was not "
                                 "clipped. Would you like Sonoptic to reset the master volume in order to keep it "
                                 "below 0 db if you export again?",
                                 "Export");
    if (isClipped)
        return ZKLocalizedString("The exported signal did clip. Would you like Sonoptic to reset the volume of the "
                                 "clipping tracks to prevent from clipping if you export again? Note that this will "
                                 "modify your current mix.",
                                 "Export");
    return ZKLocalizedString("The exported signal exceeded 0 db. As it was exported to a float file, it was not "
                             "clipped. Would you like Sonoptic to reset the volume of the respective tracks to "
                             "keep it below 0 db if you export again? Note that this will modify your current "
                             "mix.",
                             "Export");
}

} // namespace

void SXExportPanel::askToLowerGains(const SXAudioExportPeaks& peaks, const SXAudioExportRequest& request) {
    constexpr float almostFull = 0.999f;
    constexpr int32_t yes = 1;
    // A mixdown is judged by the main output alone, and a peak of exactly 1 is still accepted.
    // Being above 1, the peak can be divided by below.
    const bool isTooLoud = request.isMixdown ? peaks.mainOutput > 1 : !peaks.loudTracks.empty();
    if (!isTooLoud)
        return;
    if (ZKApplication::getApplication()->runAlertPanel(
            ZKLocalizedString("Export", "Export"), askForLowerGains(peaks, request), ZKLocalizedString("No", "Export"),
            ZKLocalizedString("Yes", "Export")) != yes)
        return;
    // The new gain brings the peak just below 1. A main output of 1.25 multiplies the master gain
    // by 0.7992; a track with gain 0.8 and peak 1.6 gets 0.4995. Groups with a loud member keep
    // their gain, or the sound would be lowered twice. The files already written do not change.
    if (request.isMixdown)
        getMixer()->multiplyMasterGain(almostFull / peaks.mainOutput);
    else
        for (const SXAudioExportPeaks::LoudTrack& loud : peaks.loudTracks)
            if (!hasLoudMember(loud.track, peaks.loudTracks))
                loud.track->setGainFloatValue(loud.track->getGainFloatValue() / loud.peak * almostFull);
    // Without an undo manager the gains are changed all the same, just without a name for the
    // step.
    if (ZKUndoManager* undoManager = _arrangement->getUndoManager())
        undoManager->setActionName(
            ZKLocalizedString(request.isMixdown ? "Edit Master Level" : "Edit Track Level", "AudioMixer"));
}
