/*
 * Makes the controller that the processor names, shows its view in a window of the host, and
 * passes the user's parameter moves on to the wrapper. The controller may exist without a window,
 * because `getSize` needs it too; `close` ends both. The host can call back and close the editor
 * in the middle of a method, so methods hold references of their own and compare `_controller`
 * afterwards.
 */
#include "AudioPlugins/RTAS/ZKRTASEditor.h"

#include "AudioPlugins/RTAS/PlugInInterface.h"
#include "AudioPlugins/RTAS/ZKEditingLock.h"
#include "AudioPlugins/RTAS/ZKRTASWrapper.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKAtomicRootView.h"

ZKAudioProcessorController* ZKRTASEditor::getController() {
    ZKAudioProcessor* processor = _wrapper.getProcessor();
    if (_controller || !processor)
        return _controller;
    ZKClassDescription* description =
        ZKClassDescription::getClassDescriptionForClassname(processor->getEditorControllerClassName());
    const auto object = ZKRef<ZKObject>::adopt(description ? description->createNewObject() : nullptr);
    // Where the class name leads to no controller, `_controller` stays null and the next call
    // tries again.
    _controller = ZKCast<ZKAudioProcessorController>(object.get());
    if (_controller) {
        _controller->initInstance();
        _controller->setDelegate(this);
        _controller->setProcessor(processor);
    }
    return _controller;
}

ZKSize ZKRTASEditor::getSize() {
    ZKAudioProcessorController* controller = getController();
    ZKView* view = controller ? controller->getView() : nullptr;
    return view ? ZKSize{view->getFrame().width, view->getFrame().height} : ZKSize();
}

bool ZKRTASEditor::open(uintptr_t window) {
    const ZKRef<ZKAudioProcessorController> controller = getController();
    // Takes the host by value and not `this`, since the editor may be closed while the host's loop
    // runs.
    const auto runHostLoopOnce = [host = _host] {
        const ZKEditingPause pause;
        host->runLoopOnce();
    };
    if (!controller || !controller->getView() || !_window.open(controller, window, runHostLoopOnce))
        return false;
    controller->updateFromProcessor();
    return true;
}

void ZKRTASEditor::close() {
    // Emptied first, so that a nested `close` returns at once and methods still at work notice the
    // change.
    const ZKRef<ZKAudioProcessorController> controller = std::exchange(_controller, nullptr);
    if (!controller)
        return;
    _window.close();
    controller->closeAndDetach(); // also where the host has asked for its size alone
    controller->setProcessor(nullptr);
    controller->setDelegate(nullptr);
    // Without this the host would keep a control as touched after its editor has gone. It comes
    // last, since the host may call back from it.
    _wrapper.releaseHeldParameter();
}

// What waits for the user lets the host run, which may close the editor.
void ZKRTASEditor::idle() {
    if (!isOpen())
        return;
    const ZKRef<ZKAudioProcessorController> controller = _controller;
    controller->idle();
    // The editor was closed meanwhile, and perhaps opened again with another controller.
    if (controller != _controller)
        return;
    // Reads and clears the flag in one step, so a change that comes in right afterwards waits for
    // the next idle time.
    if (_needsDisplay.exchange(false))
        _window.getRootView()->setNeedsDisplay();
    _window.idle();
}

void ZKRTASEditor::processorControllerSetParameterValue(ZKAudioProcessorController*, float value, int32_t index,
                                                        ZKActionPhase phase) {
    if (!_wrapper.getProcessor())
        return;
    // Keeps the editor alive through the calls to the host, but not the wrapper, which goes with
    // the instance. Hence the check before each further use of `_wrapper`.
    const std::shared_ptr<ZKRTASEditor> self = weak_from_this().lock();
    const auto isStillOpen = [this, controller = _controller] { return controller == _controller; };
    if (phase == ZKActionPhase::Began)
        _wrapper.touchParameter(index);
    if (isStillOpen())
        _wrapper.moveParameter(index, value);
    if (phase == ZKActionPhase::Ended && isStillOpen())
        _wrapper.releaseParameter(index);
}
