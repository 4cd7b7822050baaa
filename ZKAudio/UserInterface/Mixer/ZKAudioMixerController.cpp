/*
 * Keeps a window of track strips and one master strip in step with the mixer it is given.
 * openWindow loads the window and fills the shared menus, showMixer starts a timer, and each tick
 * reads the meters and equalizer parameters. Changes of the model come in as notifications and end
 * in updateStrips, which reuses the strip controllers it has and then lays out the window. Sizes
 * are measured on the first track controller, so updateTrackStrips must have run before they are
 * asked for. The controller also remembers the plug-in panels opened through it, and closes them
 * when the mixer is replaced.
 */
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/UserInterface/Mixer/Controls/ZKAudioMixerStripsView.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterController.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackController.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphCtrl.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

// The window's resource is matched to the members by these names. openWindow raises an exception
// if one of the first two is still null, while _configurePullDown is optional and tested before it
// is used.
ZK_DESCRIBE(ZKAudioMixerController)
    .toOne<&ZKAudioMixerController::_scrollView>("_scrollView", "ZKScrollView")
    .toOne<&ZKAudioMixerController::_masterView>("_masterView", "ZKView")
    .toOne<&ZKAudioMixerController::_configurePullDown>("_configurePullDown", "ZKPullDownButton");

// detach gives the reference up without releasing it, so the controller lives as long as the
// process. The local static is made once, on the first call.
ZKAudioMixerController* ZKAudioMixerController::getSharedController() {
    static ZKAudioMixerController* const controller = ZKNew<ZKAudioMixerController>().detach();
    return controller;
}

// getDescription is called for its effect alone. The result of find is used at once, so a name
// added here must belong to a class that the table can find.
void ZKAudioMixerController::registerMixerClasses() {
    for (const char* name : {"ZKAudioMixerController",
                             "ZKAudioMixerControllerComponent",
                             "ZKAudioMixerMasterController",
                             "ZKAudioMixerMasterControllerComponent",
                             "ZKAudioMixerMasterAuxController",
                             "ZKAudioMixerMasterIOController",
                             "ZKAudioMixerTrackControllerComponent",
                             "ZKAudioMixerTrackEQController",
                             "ZKAudioMixerTrackInsertController",
                             "ZKAudioMixerTrackAuxController",
                             "ZKAudioMixerTrackIOController",
                             "ZKAudioMixerTrackController",
                             "ZKAudioMeterView",
                             "ZKHiShelfEqualizer",
                             "ZKLoShelfEqualizer",
                             "ZKParametricEqualizer",
                             "ZKPeakingEqualizer",
                             "ZKAudioMixer",
                             "ZKAudioMixerTrack",
                             "ZKAudioMixerInsert"})
        ZKClassTable::find(name)->getDescription();
}

void ZKAudioMixerController::initObject() {
    Inherited::initObject();
    // This covers the names in getNotifications. Changes of the mixer are observed separately in
    // setMixer, since they depend on which mixer is shown.
    getNotifications().observe(this);
}

// The five menus dropped here are those made by updatePlugInMenu, whose items have this controller
// as responder. The input, output, format and equalizer type menus can stay, as their items are
// made without one.
void ZKAudioMixerController::breakResponderChain() {
    for (ZKRef<ZKMenu>* menu :
         {&_monoInsertMenu, &_stereoInsertMenu, &_auxEffectMenu, &_monoInstrumentMenu, &_stereoInstrumentMenu})
        *menu = nullptr; // their items hold the controller
    for (ZKAudioMixerTrackController* controller : _trackControllers)
        controller->breakResponderChain();
    for (ZKAudioMixerMasterController* controller : _masterControllers)
        controller->breakResponderChain();
    Inherited::breakResponderChain();
}

void ZKAudioMixerController::releaseObjects() {
    closeAllProcessorPanels();
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    if (_mixer)
        _mixer->removeObserverForChangeNotifications(this);
    // The timer holds a plain pointer to this controller, so it has to stop before the object goes
    // away.
    if (_meterTimer)
        _meterTimer->invalidate();
    Inherited::releaseObjects();
}

// -- Its mixer

void ZKAudioMixerController::setMixer(ZKAudioMixer* mixer) {
    // Setting the same mixer again does nothing. To show its present state, call updateStrips.
    if (mixer == _mixer)
        return;
    for (ZKAudioMixerTrackController* controller : _trackControllers)
        controller->finishNaming(); // while its song is here
    if (_mixer)
        _mixer->removeObserverForChangeNotifications(this);
    // The panels were opened with the old mixer, so they close before _mixer changes.
    closeAllProcessorPanels();
    _mixer = mixer;
    if (_mixer) {
        // The slots are brought up to date before observing begins, so what changes here does not
        // come back as a notification.
        _mixer->updateFreeSlots();
        _mixer->addObserverForChangeNotifications(this);
    }
    // These run without a mixer too, and then fall back to fixed titles. updateStrips returns
    // early while no window is loaded, so a mixer can be set before showMixer is called.
    updateInputMenu();
    updateOutputMenus();
    updateStrips();
}

// Call this after the model has been changed, not before, because the name is dropped while there
// are no uncommitted changes.
void ZKAudioMixerController::setUndoActionName(ZKString* name) {
    ZKUndoManager* undoManager = _mixer ? _mixer->getUndoManager() : nullptr;
    if (undoManager && undoManager->hasUncommittedChanges()) // else the next step would get the name
        undoManager->setActionName(name);
}

ZKString* ZKAudioMixerController::getTextOfGain(float gain) {
    // One formatter is made on the first call and shared by later ones. The precision of 2 counts
    // all digits, not just those after the point, which gives texts as short as "+3.5".
    static ZKDecibelFormatter* const formatter = [] {
        ZKRef<ZKDecibelFormatter> made = ZKNew<ZKDecibelFormatter>();
        made->setPrecision(2);
        made->setUnit(nullptr);
        made->setPositivePrefix("+"_zk);
        made->setShouldRemoveTrailingZeros(true);
        made->setPrecisionRelatesToAllDigits(true);
        return made.detach();
    }();
    return formatter->getStringForFloatValue(gain);
}

// -- Its window

void ZKAudioMixerController::openWindow() {
    ZKAudioEqualizerGraphCtrl::getSharedController(); // hears from now on which equalizers are chosen
    // Loading connects the outlets, so they can be tested only after this call.
    openWindowFromUserInterface("AudioMixer"_zk);
    if (!_scrollView)
        ZKRaiseException("ZKResourceException", "AudioMixer: clipView not connected.");
    if (!_masterView)
        ZKRaiseException("ZKResourceException", "AudioMixer: masterView not connected.");
    getWindow()->setTitle("Mixer"_zk);
    _stripsView = ZKNew<ZKAudioMixerStripsView>();
    // A provisional size. updateTrackStrips replaces it with one that fits the strips.
    _stripsView->setFrame({0, 0, 1000, 1000});
    _scrollView->setHasHorizontalScroller(true);
    _scrollView->setHasVerticalScroller(false);
    _scrollView->setDocumentView(_stripsView);
    if (_configurePullDown)
        _configurePullDown->setMenu(createConfigurationMenu());
    // The plug-in menus have to be built here, since plugInsDidChange ignores changes for as long
    // as there is no window.
    updateInputMenu();
    updateOutputMenus();
    updateEqualizerTypeMenu();
    updateFormatMenu();
    updateEffectMenus();
    updateInstrumentMenus();
}

void ZKAudioMixerController::showMixer() {
    Inherited::showWindow();
    // Needed each time the window is shown, because updateStripsWhenIdle posts nothing while the
    // timer is absent. It comes after showWindow, as it does nothing without a window.
    updateStrips();
    // Repeats every 0.05 seconds, 20 times a second. The test keeps a second showMixer on an open
    // window from starting another timer.
    if (!_meterTimer)
        _meterTimer = ZKTimer::scheduledTimerWithFunction(meterTimerFired, this, 0.05, true);
}

void ZKAudioMixerController::windowDidClose() {
    // Clearing the member lets the next showMixer make a new timer, and tells updateStripsWhenIdle
    // that the window is closed.
    if (const ZKRef<ZKTimer> timer = std::exchange(_meterTimer, nullptr))
        timer->invalidate();
    Inherited::windowDidClose();
}

// The strips are seen from top to bottom, whatever the user does.
ZKSize ZKAudioMixerController::windowWillResize(ZKSize size) {
    constexpr float narrowest = 200;
    // Without a track controller there is no strip to measure, and getTrackStripSize would assert,
    // so the proposed height is kept. Once there is one, a proposal of 150 by 900 becomes 200 wide
    // and as high as the strips need.
    return {std::max(size.width, narrowest), _trackControllers.isEmpty() ? size.height : getFittingHeight()};
}

// The master strip follows the last track, also in a window that is wider than all of them.
void ZKAudioMixerController::updateLayout() {
    constexpr float gap = 4;
    constexpr float masterWidth = 124;
    constexpr ZKSize configureInset{10, 17};
    Inherited::updateLayout();
    // A layout may be asked for while the window is still being loaded, before openWindow has made
    // the strips view.
    if (!_stripsView)
        return;
    const ZKSize size = getWindow()->getContentSize();
    // The tracks get their full width unless that would leave the master less than 124. With
    // strips 500 wide, a content width of 800 gives the tracks 500 and puts the master at 504, 296
    // wide. A content width of 400 gives 272 and 276, which leaves the master 124. Below 128 the
    // tracks get 0, never a negative width.
    const float width = std::max(std::min(_stripsView->getFrame().width, size.width - masterWidth - gap), 0.0f);
    const float master = width + gap;
    _scrollView->setFrame({0, 0, width, size.height});
    _masterView->setFrame({master, 0, size.width - master, size.height});
    // Done after _masterView has its new frame, so the strips inside can be fitted to it.
    for (ZKAudioMixerMasterController* controller : _masterControllers)
        controller->updateLayout();
    if (!_configurePullDown)
        return;
    const ZKRect configure = _configurePullDown->getFrame();
    // The button moves with the left edge of the master and keeps its own size. With the master at
    // 504 and a height of 600, its origin is 514, 583.
    _configurePullDown->setFrame(
        {master + configureInset.width, size.height - configureInset.height, configure.width, configure.height});
}

float ZKAudioMixerController::getFittingHeight() {
    // With a margin of 6, a strip height of 400 and a scroller 15 high, this is 427. It needs a
    // loaded window and at least one track controller.
    return 2 * _margin.height + getTrackStripSize().height + _scrollView->getHorizontalScroller()->getFrame().height;
}

// -- Strips

ZKAudioMixerTrackController* ZKAudioMixerController::getTrackControllerAtIndex(int32_t index) {
    return _trackControllers[index];
}

ZKAudioMixerMasterController* ZKAudioMixerController::getMasterControllerAtIndex(int32_t index) {
    return _masterControllers[index];
}

ZKAudioMixerTrackController* ZKAudioMixerController::getTrackControllerForTrack(ZKAudioMixerTrack* track) {
    // Spare controllers hold a null track, so without the test of track a null argument would find
    // one of them.
    for (ZKAudioMixerTrackController* controller : _trackControllers)
        if (track && controller->getTrack() == track)
            return controller;
    return nullptr;
}

void ZKAudioMixerController::scrollToTrack(ZKAudioMixerTrack* track) {
    if (ZKAudioMixerTrackController* controller = getTrackControllerForTrack(track))
        controller->scrollToVisible();
}

ZKSize ZKAudioMixerController::getTrackStripSize() {
    // The first strip speaks for the others, which are placed as if they were equally large. The
    // list is empty until updateTrackStrips has run.
    ZKAssertNamed(!_trackControllers.isEmpty(), "NoTrackSize");
    return _trackControllers.getFirst()->getStripSize();
}

ZKRect ZKAudioMixerController::getTrackStripFrameAtIndex(int32_t index) {
    const ZKSize size = getTrackStripSize();
    // With strips 80 wide and a margin of 6, index 2 starts at 166. The index may equal the number
    // of tracks, which updateTrackStrips uses to find the end of the row.
    return {_margin.width + static_cast<float>(index) * size.width, _margin.height, size.width, size.height};
}

float ZKAudioMixerController::getIOPosition() {
    return getTrackStripSize().height - _trackControllers.getFirst()->getIOHeight();
}

void ZKAudioMixerController::updateStrips() {
    if (!_stripsView || !getWindow())
        return; // the window has not been loaded, or is gone
    // This comes first because the height of the window is measured on a strip. The master strip
    // is added before updateLayout so that it is laid out in the same pass.
    updateTrackStrips();
    getWindow()->setContentSize(getWindow()->getContentSize()); // as high as they are now
    addMasterStrip();
    updateLayout();
}

// Controllers are added when needed but not deleted when tracks go. After a change from five
// tracks to three, the last two leave the view, get a null track and wait to be used again.
void ZKAudioMixerController::updateTrackStrips() {
    const int32_t count = _mixer ? _mixer->getNumberOfVisibleTracks() : 0;
    // One is made even for a mixer without tracks, since getTrackStripSize needs it.
    while (_trackControllers.getCount() < std::max(count, 1)) {
        const ZKRef<ZKAudioMixerTrackController> controller = ZKNew<ZKAudioMixerTrackController>();
        controller->setMixerController(this);
        _trackControllers.add(controller);
    }
    for (int32_t index = 0; index < _trackControllers.getCount(); ++index) {
        ZKAudioMixerTrackController* controller = _trackControllers[index];
        const bool isShown = index < count;
        if (isShown && !controller->isInstalled())
            controller->addToView(_stripsView);
        else if (!isShown && controller->isInstalled())
            controller->removeFromView();
        controller->updateStrip(isShown ? _mixer->getVisibleTrackAtIndex(index) : nullptr, index);
    }
    // The place just after the last strip. With three strips of 80 by 400 and margins of 6 it
    // starts at 246, so the view becomes 251 by 411. Without tracks it starts at 6, and the
    // maximum keeps the width at two margins, 12.
    const ZKRect end = getTrackStripFrameAtIndex(count);
    _stripsView->setFrameSize(
        {std::max(end.x - 1, _margin.width) + _margin.width, end.y + end.height - 1 + _margin.height});
}

void ZKAudioMixerController::addMasterStrip() {
    // The master strip is made once and stays when the mixer is replaced.
    if (!_masterControllers.isEmpty())
        return;
    const ZKRef<ZKAudioMixerMasterController> controller = ZKNew<ZKAudioMixerMasterController>();
    controller->setMixerController(this);
    controller->addToView(_masterView);
    _masterControllers.add(controller);
}

// -- What the audio thread tells

void ZKAudioMixerController::meterTimerFired(void* controller) {
    // The pointer must be of the type that showMixer passes to the timer, since the cast cannot
    // check it.
    auto* self = static_cast<ZKAudioMixerController*>(controller);
    self->updateMeters();
    self->updateEqualizerComponents();
}

void ZKAudioMixerController::updateMeters() {
    // The timer may go on while the window is not visible, and reading meters would then be
    // wasted.
    if (!_mixer || !isWindowVisible())
        return;
    for (ZKAudioMixerTrackController* controller : _trackControllers)
        if (controller->isInstalled())
            controller->updateMeter();
    for (ZKAudioMixerMasterController* controller : _masterControllers)
        controller->updateMeters();
}

void ZKAudioMixerController::updateEqualizerComponents() {
    // Controllers that are not installed are asked as well, so checkParameterChanges has to cope
    // with a null track.
    for (ZKAudioMixerTrackController* controller : _trackControllers)
        controller->checkParameterChanges();
}

// -- The windows of plug-ins

void ZKAudioMixerController::openProcessorPanel(ZKAudioProcessor* processor) {
    if (!processor)
        return;
    // Going backwards keeps the indexes still to be visited valid when an entry is removed.
    for (int32_t index = _processorPanels.getCount(); index-- > 0;)
        if (!_processorPanels[index]->getProcessor()) // the user has closed it
            _processorPanels.removeAtIndex(index);
    ZKAudioProcessorPanel::showPanelForProcessor(processor, _mixer);
    // Asked again because showing may not have produced a panel. One that was already open is not
    // entered twice.
    ZKAudioProcessorPanel* panel = ZKAudioProcessorPanel::getPanelForProcessor(processor);
    if (panel && !_processorPanels.contains(panel))
        _processorPanels.add(panel);
}

void ZKAudioMixerController::closeProcessorPanel(ZKAudioProcessor* processor) {
    // The reference keeps the panel alive after it leaves the list, until it has been closed.
    const ZKRef<ZKAudioProcessorPanel> panel = ZKAudioProcessorPanel::getPanelForProcessor(processor);
    if (!panel)
        return;
    _processorPanels.remove(panel);
    panel->closeAndDetach();
}

// Expects a mixer, which mixerDidChange has while it is being observed. The loop runs backwards
// because closeProcessorPanel shortens the list, and entries whose panel has lost its processor
// are passed over.
void ZKAudioMixerController::closePanelsOfRemovedProcessors() {
    for (int32_t index = _processorPanels.getCount(); index-- > 0;)
        if (const ZKRef<ZKAudioProcessor> processor = _processorPanels[index]->getProcessor();
            processor && !_mixer->usesProcessor(processor))
            closeProcessorPanel(processor);
}

void ZKAudioMixerController::closeAllProcessorPanels() {
    while (const ZKRef<ZKAudioProcessorPanel> panel = _processorPanels.getLast()) {
        // Removing the panel before closing it makes the loop advance whatever closing does, and
        // the reference held by the loop keeps it alive meanwhile.
        _processorPanels.remove(panel);
        panel->closeAndDetach();
    }
}
