/*
 * Keeps the graph window in step with the equalizers that were announced last. A notification
 * brings a dictionary with the equalizers, a title and the current one, and it is kept even while
 * there is no window. Opening the window, each notification and a timer all lead to
 * showEqualizers, which drops equalizers that have left the mixer and changes the view where it
 * differs. The timer runs from opening to closing.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphCtrl.h"

#include "ZKAudio/Effects/ZKParametricEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <utility>

ZK_DESCRIBE(ZKAudioEqualizerGraphCtrl);

ZKAudioEqualizerGraphCtrl* ZKAudioEqualizerGraphCtrl::getSharedController() {
    // Made at the first call and kept for good, as detach gives up the reference that would
    // release it. Selections announced before that call are not seen, because the observer is
    // added in initObject.
    static ZKAudioEqualizerGraphCtrl* const controller = ZKNew<ZKAudioEqualizerGraphCtrl>().detach();
    return controller;
}

void ZKAudioEqualizerGraphCtrl::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAudioMixerSelectedEqualizerNotification"_zk);
}

void ZKAudioEqualizerGraphCtrl::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

namespace {

// Tracks, effects and whole songs go.
bool isInMixer(ZKParametricEqualizer* equalizer) {
    // An equalizer counts as long as its superobject is a mixer slot and that slot still has a
    // mixer.
    const auto* slot = ZKCast<ZKAudioMixerEqualizer>(equalizer->getSuperobject());
    return slot && slot->getMixer();
}

} // namespace

void ZKAudioEqualizerGraphCtrl::openWindow() {
    constexpr double checkInterval = 0.2;
    constexpr ZKSize size{300, 200};
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable);
    getWindow()->setContentSize(size);
    getWindow()->setWidthSizable(true);
    getWindow()->setHeightSizable(true);
    _graphView = ZKNew<ZKAudioEqualizerGraphView>();
    _graphView->setFrame({0, 0, size.width, size.height});
    _graphView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    getWindow()->addSubview(_graphView);
    // The timer gets a bare pointer to this controller, so it has to be invalidated when the
    // window closes.
    _checkTimer = ZKTimer::scheduledTimerWithFunction(checkEqualizers, this, checkInterval, true);
    showEqualizers();
}

void ZKAudioEqualizerGraphCtrl::windowDidClose() {
    // The member is emptied before the timer is stopped, so a second call finds nothing left to
    // do.
    if (const ZKRef<ZKTimer> timer = std::exchange(_checkTimer, nullptr))
        timer->invalidate();
    Inherited::windowDidClose();
}

void ZKAudioEqualizerGraphCtrl::checkEqualizers(void* controller) {
    static_cast<ZKAudioEqualizerGraphCtrl*>(controller)->showEqualizers();
}

void ZKAudioEqualizerGraphCtrl::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual("ZKAudioMixerSelectedEqualizerNotification"_zk))
        return Inherited::handleNotification(notification);
    _selection = ZKCast<ZKDictionary>(notification->getUserInfo());
    showEqualizers();
}

void ZKAudioEqualizerGraphCtrl::showEqualizers() {
    if (!getWindow() || !_graphView)
        return;
    const ZKRef<ZKList> processors = ZKNew<ZKList>();
    for (ZKParametricEqualizer* processor :
         ZKEach<ZKParametricEqualizer>(_selection ? _selection->getObjectForKey<ZKList>("processors"_zk) : nullptr))
        if (isInMixer(processor))
            processors->addObject(processor);
    // With no equalizer left the whole selection is forgotten, and title and highlight go with it.
    // Equalizers that return to the mixer later are shown after the next notification, not by the
    // timer.
    if (processors->getCount() == 0)
        _selection = nullptr;
    // This runs five times a second while the window is open, so the view is filled anew just when
    // the list differs; otherwise each check would replace all observers and redraw.
    if (!processors->isEqual(_graphView->getProcessors())) {
        _graphView->removeAllProcessors();
        for (ZKParametricEqualizer* processor : ZKEach<ZKParametricEqualizer>(processors))
            _graphView->addProcessor(processor);
    }
    auto* title = _selection ? _selection->getObjectForKey<ZKString>("title"_zk) : nullptr;
    getWindow()->setTitle(title ? ZKString::createWithFormatString(ZKLocalizedString("EQ: %@", "AudioMixer"), title)
                                : ZKLocalizedString("EQ Graph", "AudioMixer"));
    // The current equalizer is not filtered like the list. That does no harm to the drawing, since
    // the view highlights it just when it is also among those shown.
    auto* current = _selection ? _selection->getObjectForKey<ZKParametricEqualizer>("currentProcessor"_zk) : nullptr;
    if (current != _graphView->getCurrentProcessor())
        _graphView->setCurrentProcessor(current);
}
