/*
 * Passes parameter values both ways between an editor and its processor. Edits go to the delegate,
 * and without one they end there. In the other direction the processor marks changes in a storage
 * that is registered with it as an observer, and each dispatch takes those marks and hands their
 * indexes to `parameterDidChange`. The storage is made in `initObject`, which therefore has to run
 * before a processor is set.
 */
#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioProcessorController)
    .method<&ZKAudioProcessorController::setParameter>("setProcessorParameterAtIndex")
    .method<&ZKAudioProcessorController::editParameter>("editProcessorParameterAtIndex");

void ZKAudioProcessorController::initObject() {
    Inherited::initObject();
    _changedParameters = ZKNew<ZKStorage>();
}

void ZKAudioProcessorController::releaseObjects() {
    if (_processor)
        _processor->removeParameterObserver(_changedParameters);
    Inherited::releaseObjects();
}

// Also for the same processor once more: what has changed until now is forgotten.
void ZKAudioProcessorController::setProcessor(ZKAudioProcessor* processor) {
    if (_processor)
        _processor->removeParameterObserver(_changedParameters);
    _processor = processor;
    if (_processor)
        _processor->addParameterObserver(_changedParameters);
}

// -- From the user to the processor

void ZKAudioProcessorController::setProcessorParameterAtIndex(float value, int32_t index, ZKActionPhase phase) {
    if (_delegate)
        _delegate->processorControllerSetParameterValue(this, value, index, phase);
}

void ZKAudioProcessorController::editProcessorParameterAtIndex(float value, int32_t index, ZKUndoManager* undoManager,
                                                               ZKActionPhase phase) {
    // Read before the new value goes out, so that undo has the former one. Undo comes back here
    // through `editParameter` and registers the opposite: after 0.2 became 0.7, undo sets 0.2 and
    // registers 0.7 for redo.
    if (undoManager && _processor)
        undoManager->registerUndoOn<&ZKAudioProcessorController::editParameter>(
            this, _processor->getParameterValue(index), index, static_cast<ZKObject*>(undoManager));
    setProcessorParameterAtIndex(value, index, phase);
}

void ZKAudioProcessorController::setParameter(float value, int32_t index) {
    setProcessorParameterAtIndex(value, index, ZKActionPhase::None);
}

void ZKAudioProcessorController::editParameter(float value, int32_t index, ZKObject* undoManager) {
    editProcessorParameterAtIndex(value, index, ZKCast<ZKUndoManager>(undoManager), ZKActionPhase::None);
}

// -- From the processor to the user

// The processor may go, or be another one, while a change is shown.
void ZKAudioProcessorController::dispatchParameterChanges() {
    // Keeps this controller alive until the loop ends, even if showing a change drops the last
    // other reference.
    const ZKRef<ZKAudioProcessorController> self = this;
    for (int32_t index = 0; index < _changedParameters->getCount(); ++index)
        if (ZKAudioProcessor::takeParameterChange(_changedParameters, index))
            parameterDidChange(index);
}
