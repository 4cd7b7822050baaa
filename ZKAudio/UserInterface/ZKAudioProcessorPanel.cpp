/*
 * Keeps a window for each processor that is being edited, and finds it again through a list of
 * open panels. Opening the window creates the editor from the class name that the processor gives,
 * installs its view and starts a timer that lets it show changes. What the user sets comes back
 * here as the editor's delegate and goes to the edits object, which sets and records it. Closing
 * the window or changing the processor takes the editor down first.
 */
#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKAudioProcessorPanel);

namespace {

// The list is never destroyed, so no panel is released by static destructors when the program
// ends.
ZKListOf<ZKAudioProcessorPanel>& openPanels() {
    static ZKListOf<ZKAudioProcessorPanel>& panels = *new ZKListOf<ZKAudioProcessorPanel>();
    return panels;
}

ZKSize getViewSize(ZKViewController* controller) {
    const ZKRect frame = controller->getView()->getFrame();
    return {frame.width, frame.height};
}

} // namespace

void ZKAudioProcessorPanel::releaseObjects() {
    removeController();
    Inherited::releaseObjects();
}

ZKAudioProcessorPanel* ZKAudioProcessorPanel::getPanelForProcessor(ZKAudioProcessor* processor) {
    // Null finds nothing, even if a panel without a processor is in the list.
    for (ZKAudioProcessorPanel* panel : openPanels())
        if (processor && panel->_processor == processor)
            return panel;
    return nullptr;
}

void ZKAudioProcessorPanel::showPanelForProcessor(ZKAudioProcessor* processor, ZKModelObject* songObject) {
    if (ZKAudioProcessorPanel* panel = getPanelForProcessor(processor))
        return panel->showWindow();
    const ZKRef<ZKAudioProcessorPanel> panel = ZKNew<ZKAudioProcessorPanel>();
    // Comes before the window is shown, because `openWindow` creates the editor from the processor
    // that is set here.
    panel->setProcessor(processor, songObject);
    openPanels().add(panel);
    panel->showWindow();
    ZKWindow* window = panel->getWindow();
    window->setCascadeWindows(true); // they all share one place in the preferences
    window->cascadeFromFrame(window->getFrame());
}

void ZKAudioProcessorPanel::setProcessor(ZKAudioProcessor* processor, ZKModelObject* songObject) {
    // Has to be read before `removeController` clears it. A panel whose window isn't open yet only
    // takes note of the processor.
    const bool showsEditor = _controller;
    removeController();
    _processor = processor;
    _edits = processor ? ZKAudioProcessorEdits::newForProcessor(processor, songObject) : nullptr;
    if (showsEditor)
        showController();
}

void ZKAudioProcessorPanel::openWindow() {
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Miniaturizable | ZKWindow::Closable);
    getWindow()->setWidthSizable(false);
    getWindow()->setHeightSizable(false);
    showController();
}

void ZKAudioProcessorPanel::windowDidBecomeKey() {
    Inherited::windowDidBecomeKey();
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioProcessorPanelDidBecomeKeyNotification"_zk,
                                                               this);
}

void ZKAudioProcessorPanel::windowDidClose() {
    // Leaving the list may drop the last other reference, and the inherited method still has to
    // run on this object.
    const ZKRef<ZKAudioProcessorPanel> self = this;
    removeController();
    setProcessor(nullptr);
    openPanels().remove(this);
    Inherited::windowDidClose();
}

// -- The editor

void ZKAudioProcessorPanel::processorControllerSetParameterValue(ZKAudioProcessorController*, float value,
                                                                 int32_t index, ZKActionPhase) {
    if (_edits)
        _edits->setParameterValue(value, index);
}

ZKRef<ZKAudioProcessorController> ZKAudioProcessorPanel::createController() {
    ZKClassDescription* description =
        ZKClassDescription::getClassDescriptionForClassname(_processor->getEditorControllerClassName());
    if (!description) {
        ZKError("%s does not return the name of a registered class.", _processor->getObjectDescription());
        return nullptr;
    }
    // Takes over the reference that comes with the new object. If it turns out to be no
    // controller, it is released on return.
    const auto object = ZKRef<ZKObject>::adopt(description->createNewObject());
    if (object)
        object->initInstance();
    auto* controller = ZKCast<ZKAudioProcessorController>(object.get());
    if (!controller)
        ZKError("%s does not return the name of class which can instantiate an object by it's name.",
                _processor->getObjectDescription());
    return controller;
}

void ZKAudioProcessorPanel::showController() {
    ZKWindow* window = getWindow();
    // Without a processor, a window or a usable class the panel stays without an editor, and no
    // timer is started.
    const ZKRef<ZKAudioProcessorController> controller = _processor && window ? createController() : nullptr;
    if (!controller)
        return;
    _controller = controller;
    controller->setDelegate(this);
    controller->setProcessor(_processor);
    ZKAssertNamed(controller->getView(), "_controller->getView()");
    const ZKSize size = getViewSize(controller);
    window->setContentSize(size);
    controller->installViewInView(window->getRootView(), {});
    // Installing may change the view's size. One that was 400 by 300 and is now 420 by 300 gets a
    // window with content of 420 by 300.
    if (const ZKSize installedSize = getViewSize(controller); installedSize != size) {
        ZKRootView* rootView = window->getRootView();
        const bool autoresizes = rootView->getAutoresizesSubviews();
        rootView->setAutoresizesSubviews(false); // the view has its size already
        window->setContentSize(installedSize);
        rootView->setAutoresizesSubviews(autoresizes);
    }
    window->setTitle(_processor->getName());
    // The timer holds a bare pointer to this panel, so `removeController` has to stop it before
    // the panel goes.
    _timer = ZKTimer::scheduledTimerWithFunction(idle, this, 0.05, true);
    // The timer brings only changes, so the values that are there already are shown once here.
    controller->updateFromProcessor();
}

bool ZKAudioProcessorPanel::growEditor(ZKSize growth) {
    ZKWindow* window = getWindow();
    if (!window || !_controller)
        return false;
    if (growth == ZKSize())
        return true;
    const ZKSize size = window->getContentSize();
    window->setContentSize({size.width + growth.width, size.height + growth.height});
    // Asked for again, as the window may not have taken the size it was given; the view has to fit
    // what it really has.
    const ZKSize newSize = window->getContentSize();
    _controller->getView()->setFrame({0, 0, newSize.width, newSize.height});
    return true;
}

void ZKAudioProcessorPanel::idle(void* panel) {
    // Held during the call, which may close the window and so clear the member.
    const ZKRef<ZKAudioProcessorController> controller = static_cast<ZKAudioProcessorPanel*>(panel)->_controller;
    if (controller)
        controller->idle();
}

void ZKAudioProcessorPanel::removeController() {
    if (const ZKRef<ZKTimer> timer = std::exchange(_timer, nullptr))
        timer->invalidate();
    // The member is cleared before the editor is taken down, so a call that comes back here
    // meanwhile finds nothing left to do.
    const ZKRef<ZKAudioProcessorController> controller = std::exchange(_controller, nullptr);
    if (!controller)
        return;
    // Cut off first, so that nothing the editor sends while it closes is recorded as an edit.
    controller->setDelegate(nullptr);
    controller->setProcessor(nullptr);
    controller->removeViewFromSuperview();
    controller->closeAndDetach();
}
