#include "ZKAudio/UserInterface/ZKAudioProcessorEdits.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"

ZK_DESCRIBE(ZKAudioProcessorEdits)
    .method<&ZKAudioProcessorEdits::setParameterValue>("setParameterValue")
    .method<&ZKAudioProcessorEdits::setParameterState>("setParameterState");

ZKRef<ZKAudioProcessorEdits> ZKAudioProcessorEdits::newForProcessor(ZKAudioProcessor* processor,
                                                                    ZKModelObject* songObject) {
    ZKRef<ZKAudioProcessorEdits> edits = ZKNew<ZKAudioProcessorEdits>();
    edits->_processor = processor;
    edits->_songObject = songObject;
    return edits;
}

ZKUndoManager* ZKAudioProcessorEdits::getUndoManager() const {
    return _songObject ? _songObject->getUndoManager() : nullptr;
}

// -- Values

void ZKAudioProcessorEdits::setParameterValue(float value, int32_t index) {
    if (const float present = _processor->getParameterValue(index); present != value)
        recordFormerValue(present, index);
    _processor->setParameterValue(value, index);
}

void ZKAudioProcessorEdits::recordFormerValue(float formerValue, int32_t index) {
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->registerUndoOn<&ZKAudioProcessorEdits::setParameterValue>(this, formerValue, index);
    nameStep();
}

// -- All of them

void ZKAudioProcessorEdits::setParameterState(ZKData* state) {
    recordParameterState();
    try {
        _processor->setParameterState(state);
    } catch (...) { // the other calls of this step are to be made, too
        ZKLog("%@ did not take its settings: %@", _processor->getName(), ZKGetCaughtException()->getReason());
    }
    for (int32_t index = 0; index < _processor->getObservedParameterCount(); ++index)
        _processor->notifyParameterObservers(index, true);
}

void ZKAudioProcessorEdits::recordParameterState() {
    ZKUndoManager* undoManager = getUndoManager();
    ZKData* state = undoManager ? _processor->getParameterState() : nullptr;
    if (state)
        undoManager->registerUndoOn<&ZKAudioProcessorEdits::setParameterState>(this, state);
    nameStep();
}

// -- The step

void ZKAudioProcessorEdits::nameStep() {
    ZKUndoManager* undoManager = getUndoManager();
    if (!undoManager || !undoManager->hasUncommittedChanges())
        return;
    const ZKAudioPlugInDescription* description = _processor->getPlugInDescription();
    ZKString* title = description && description->getTitle() ? description->getTitle() : _processor->getName();
    undoManager->setActionName(ZKString::createWithFormatString(ZKLocalizedString("Edit %@", "AudioMixer"), title));
}

void ZKAudioProcessorEdits::endStep() {
    if (ZKUndoManager* undoManager = getUndoManager()) {
        undoManager->disableUndoRegistration();
        ZKEndCommand();
    }
}
