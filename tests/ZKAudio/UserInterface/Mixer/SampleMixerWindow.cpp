/*
 * Sets up a whole mixer without real hardware, for tests to use like a person at the screen. The
 * constructor installs a simulated desktop, clears the preferences, loads the resources and
 * connects a sample sound card to a new mixer; the destructor takes these down again, since much
 * of it is global. Sound moves only when play renders buffers, and time only when passTime says
 * so. The methods for hands find a view's place on the screen, send pointer events there and then
 * call finishEvent, which closes the undo step and does what follows an event.
 */
#include "SampleMixerWindow.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Views/ZKMenuView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKUserInterface/Pictures.h"

#include <algorithm>
#include <gtest/gtest.h>

ZK_DESCRIBE(SampleSoundCard);
ZK_DESCRIBE(SamplePlugIn);

void SampleSoundCard::processDeviceBuffer() {
    // Fills the device's inputs with a constant level before the inherited method runs, which then
    // finds it there.
    for (int32_t channel = 0; channel < getDeviceInputChannelCount(); ++channel)
        std::fill_n(_deviceInputBuffers[channel], getBufferSize(), input);
    Inherited::processDeviceBuffer();
}

namespace {

// They outlive the test before.
void forgetPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Walks a copy of the keys, because the loop changes the settings they come from.
    const ZKRef<ZKList> keys = ZKList::createWithList(preferences->getSettings()->getKeys());
    for (ZKString* key : ZKEach<ZKString>(keys))
        preferences->setObjectForKey(nullptr, key);
}

} // namespace

SampleMixerWindow::SampleMixerWindow() {
    // Comes first, as everything that opens windows or waits for time needs a window system.
    platform::WindowSystem::install(&desktop);
    ZKInstallRunLoopObservers();
    // Set before the preferences are cleared, so that clearing concerns the test's own file.
    ZKPreferences::setPreferencesFilePath(product.pathOf("Preferences.plist"));
    forgetPreferences();
    ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    look = std::make_unique<ProductLook>();
    ZKAudioPlugInDescription::setKnownPlugIns(plugIns);
    mixer = ZKNew<ZKAudioMixer>(); // follows the preferences
    mixer->setSuperobject(document);
    mixer->setRecordsOnlyWhilePlaying(false);
    // The buffer size is set before the card opens and the channel counts after. The card runs
    // only once the mixer has it.
    soundCard->setBufferSize(64);
    soundCard->open();
    soundCard->setDeviceInputChannelCount(4);
    soundCard->setDeviceOutputChannelCount(4);
    mixer->setDevice(soundCard);
    soundCard->run();
}

SampleMixerWindow::~SampleMixerWindow() {
    // Goes backwards: the controller lets go of the mixer before its window closes, and the card
    // stops before the mixer loses it.
    controller->setMixer(nullptr);
    controller->closeAndDetach();
    controller = nullptr;
    soundCard->stop();
    mixer->setDevice(nullptr);
    mixer->setSuperobject(nullptr);
    // Undo steps can hold on to tracks and other parts of the mixer, so they go before the pool is
    // drained.
    document->_undoManager->removeAllActions();
    ZKAudioPlugInDescription::setKnownPlugIns(nullptr);
    // Delivered now, while the receivers exist, instead of in the next test.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    pool->drain();
    look = nullptr;
    ZKApplication::setResourcePacket(nullptr);
    // Last, because the steps above still close windows and release views.
    platform::WindowSystem::install(nullptr);
}

ZKAudioMixerTrack* SampleMixerWindow::addTrack(const char* title, float level, int32_t type, int32_t channelFormat) {
    const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
    track->setType(type);
    track->setChannelFormat(channelFormat);
    track->setTitle(ZKString::createWithUTF8String(title));
    // Only audio tracks play a source of their own; the level has no effect on other types.
    if (type == ZKAudioMixerAudioTrack)
        track->setOutProcessor(newSource(level));
    mixer->_addTrack(track);
    // The local reference ends here, so the pointer is good only as long as the mixer keeps the
    // track.
    return track;
}

ZKAudioPlugInDescription* SampleMixerWindow::addPlugIn(const char* title, int32_t type, int32_t input, int32_t output) {
    const ZKRef<ZKAudioPlugInDescription> plugIn = ZKNew<ZKAudioPlugInDescription>();
    // The identifier is the name of the sample class described above.
    plugIn->setBinary(ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
        ZKAudioPlugInBinary::Internal, "SamplePlugIn"_zk, nullptr, nullptr));
    plugIn->setKind(ZKAudioPlugInBinary::Internal);
    plugIn->setType(type);
    plugIn->setTitle(ZKString::createWithUTF8String(title));
    // The title is the identifier too, so plug-ins with the same title can't be told apart by it.
    plugIn->setIdentifier(plugIn->getTitle());
    plugIn->addSupportedChannelFormat(input, output);
    plugIns->addObject(plugIn);
    plugIn->setIsEnabled(true);
    return plugIn;
}

void SampleMixerWindow::show() {
    // Keeps the edits made while setting up in a step of their own, apart from what the test does
    // next.
    document->_undoManager->closeCurrentFrame();
    controller->setMixer(mixer);
    controller->showMixer();
    finishEvent();
}

void SampleMixerWindow::finishEvent() {
    // Without this, the edits of several simulated events would fall into one undo step.
    document->_undoManager->closeCurrentFrame();
    ZKRunPostEventProcessing(ZKEvent::getTimerEvent());
}

void SampleMixerWindow::play() {
    // Four buffers of 64 frames, 256 in all, are rendered directly. The time that passes
    // afterwards lets timers react to them.
    for (int32_t count = 0; count < 4; ++count)
        soundCard->renderNextBuffer();
    passTime(0.06);
}

void SampleMixerWindow::passTime(double seconds) {
    desktop.passTime(seconds);
    // Handles what has become due without waiting for more, as the time is simulated.
    ZKEventLoop::getMainLoop().runOnce(0);
    finishEvent();
}

// -- Hands and eyes

ZKView* SampleMixerWindow::getStripsView() const {
    return findAll<ZKScrollView>(controller->getWindow()->getRootView()).front()->getDocumentView();
}

ZKView* SampleMixerWindow::getStrip(int32_t index) const {
    return getStripsView()->getSubviews()->getObjectAtIndex<ZKView>(index);
}

ZKView* SampleMixerWindow::getMasterStrip() const {
    // The control sits two levels below its strip, so a change in that nesting has to be followed
    // here.
    return find(controller->getWindow()->getRootView(), "Main Output")->getSuperview()->getSuperview();
}

// Controls without a tool tip are skipped. Unlike findMenuItem it returns null when nothing fits,
// without failing the test, so callers can check that a control is absent.
ZKControl* SampleMixerWindow::find(ZKView* view, std::string_view toolTip) const {
    for (ZKControl* control : findAll<ZKControl>(view))
        if (ZKString* text = control->getToolTip(); text && text->getUTF8String() == toolTip)
            return control;
    return nullptr;
}

platform::PixelPoint SampleMixerWindow::placeOf(ZKView* view, float x, float y) {
    // Pointer events use whole pixels, so fractions are cut off.
    const ZKPoint point = view->convertPointToScreen({x, y});
    return {ZKTruncate(point.x), ZKTruncate(point.y)};
}

// Another window may lie over it.
platform::PixelPoint SampleMixerWindow::reach(ZKView* view) {
    // Brings the window to the front, so that the event meets this view and not one above it.
    view->getWindow()->makeKeyAndOrderFront();
    const ZKRect bounds = view->getBounds();
    return placeOf(view, bounds.width / 2, bounds.height / 2);
}

void SampleMixerWindow::click(ZKView* view) {
    desktop.click(reach(view));
    finishEvent();
}

void SampleMixerWindow::drag(ZKView* view, int dx, int dy) {
    const platform::PixelPoint start = reach(view);
    desktop.dragPointer(start, {start.x + dx, start.y + dy});
    finishEvent();
}

platform::PixelPoint SampleMixerWindow::findMenuItem(std::string_view title) {
    // Submenus have windows of their own, so every open one is searched. An item without a title
    // counts as empty text.
    for (ZKWindow* open : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
        for (ZKMenuView* view : findAll<ZKMenuView>(open->getRootView()))
            for (int32_t index = 0; index < view->getMenu()->getNumberOfItems(); ++index) {
                ZKString* itemTitle = view->getMenu()->getItemAtIndex(index)->getTitle();
                const ZKRect rect = view->getItemRect(index);
                if ((itemTitle ? itemTitle->getUTF8String() : "") == title)
                    return placeOf(view, rect.x + rect.width / 2, rect.y + rect.height / 2);
            }
    ADD_FAILURE() << "There is no " << title;
    return {-1, -1}; // outside of all menus, which closes them
}

// The button is held longer than a click is long.
void SampleMixerWindow::chooseAt(platform::PixelPoint place, std::string_view path) {
    // The steps are queued before the press, since they are meant for the time while the menu is
    // open.
    desktop.later([this] { desktop.passTime(0.6); });
    // For "Mixer/Track Panorama" one round moves the pointer onto Mixer, which opens its submenu,
    // and leaves "Track Panorama" for the click. Titles are looked up when a step runs, as the
    // submenu isn't there yet when it is queued.
    for (size_t slash = path.find('/'); slash != path.npos; slash = path.find('/')) {
        desktop.later([this, title = path.substr(0, slash)] { desktop.movePointer(findMenuItem(title)); });
        path.remove_prefix(slash + 1);
    }
    desktop.later([this, path] { desktop.click(findMenuItem(path)); });
    desktop.press(place);
    finishEvent();
}

void SampleMixerWindow::undo() {
    document->undo();
    finishEvent();
}

std::string SampleMixerWindow::getEditName() {
    ZKUndoStackFrame* frame = document->_undoManager->getLastUndoFrame();
    // Gives empty text both when there is nothing to undo and when the last step has no name.
    return frame && frame->getActionName() ? frame->getActionName()->getUTF8String() : "";
}

void SampleMixerWindow::keep(const std::string& name) const {
    ZKRootView* rootView = controller->getWindow()->getRootView();
    // Draws pending changes first, or the picture would show the state before them.
    rootView->displayIfNeeded();
    keepPicture(rootView->getPlatformWindow()->picture(), name);
}
