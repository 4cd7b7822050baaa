/*
 * Applies the user's changes to one processor and registers with the song's undo manager what
 * takes them back. Single values are kept as pairs of index and former value, whole settings as
 * one piece of data. The setters that undo calls record the present state before they write, which
 * is what makes redo work. Without a song object or an undo manager the values are still set, but
 * nothing is recorded.
 */
#include "ZKAudio/UserInterface/ZKAudioProcessorEdits.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"

#include <cstring>
#include <utility>

ZK_DESCRIBE(ZKAudioProcessorEdits)
    .method<&ZKAudioProcessorEdits::setParameterValues>("setParameterValues")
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

std::vector<float> ZKAudioProcessorEdits::getParameterValues() const {
    std::vector<float> values;
    for (int32_t index = 0; index < _processor->getParameterCount(); ++index)
        values.push_back(_processor->getParameterValue(index));
    return values;
}

void ZKAudioProcessorEdits::setParameterValue(float value, int32_t index) {
    // All values are read first, because afterwards nothing tells which other parameters this one
    // has moved. If 3 goes from 0.2 to 0.5 and takes 4 from 0.1 to 0.9, the step holds {3, 0.2}
    // and {4, 0.1}.
    const std::vector<float> formerValues = getParameterValues();
    _processor->setParameterValue(value, index);
    std::vector<Value> changed;
    for (size_t place = 0; place < formerValues.size(); ++place) {
        const auto each = static_cast<int32_t>(place);
        // The parameter that was set is compared with the value asked for, the others with what
        // the processor answers now. Only those others are notified here.
        if (formerValues[place] == (each == index ? value : _processor->getParameterValue(each)))
            continue;
        changed.push_back({each, formerValues[place]});
        if (each != index)
            _processor->notifyParameterObservers(each, true);
    }
    if (!changed.empty())
        recordFormerValues(changed);
}

void ZKAudioProcessorEdits::recordFormerValues(const std::vector<Value>& values) {
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->registerUndoOn<&ZKAudioProcessorEdits::setParameterValues>(
            this, ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(Value))));
    // Has to follow the registration: a step that holds no changes gets no name.
    nameStep();
}

// Answers the one that was current.
int32_t ZKAudioProcessorEdits::chooseProgram(int32_t program) {
    auto* plugIn = ZKCast<ZKAudioVSTPlugIn>(_processor);
    ZKAssert(plugIn);
    const int32_t former = plugIn->getProgram();
    // The current program and numbers out of range change nothing, but the answer is still the
    // current one, so the opposite step stays valid.
    if (program != former && program >= 0 && program < plugIn->getProgamCount())
        plugIn->setProgram(program);
    return former;
}

// Nobody knows which of them moves others, be they of this step or not: those that it has moved are set again.
void ZKAudioProcessorEdits::setParameterValues(ZKData* data) {
    const ZKLockedBytes bytes(data);
    std::vector<Value> values(bytes.size() / sizeof(Value));
    std::memcpy(values.data(), bytes.data(), values.size() * sizeof(Value));
    // Read before a program is chosen, since that may change every parameter. Those that the step
    // doesn't mention are thus put back to what they were before.
    std::vector<float> wantedValues = getParameterValues();
    std::erase_if(values, [&](const Value& each) { return each.index >= _processor->getParameterCount(); });
    // Puts in what the step wants and answers what was there. Parameters are only noted in
    // `wantedValues` for now, whereas a program is chosen at once, so that the parameters are
    // written on top of it.
    const auto replace = [&](const Value& each) {
        return each.index == Value::program ? static_cast<float>(chooseProgram(static_cast<int32_t>(each.value)))
                                            : std::exchange(wantedValues[static_cast<size_t>(each.index)], each.value);
    };
    std::vector<Value> formerValues;
    for (const Value& each : values)
        formerValues.push_back({each.index, replace(each)});
    recordFormerValues(formerValues);
    // Setting 5 may move 2, which the first round has already passed; the second puts 2 right. The
    // limit keeps parameters that move each other from going on for ever.
    for (int32_t round = 0; round < 2; ++round)
        for (size_t place = 0; place < wantedValues.size(); ++place)
            if (const auto index = static_cast<int32_t>(place);
                _processor->getParameterValue(index) != wantedValues[place])
                _processor->setParameterValue(wantedValues[place], index);
    // Observers know the program by the index after the last parameter: with 10 parameters, 0 to
    // 9, it is 10.
    for (const Value& each : values) // also of those that another has moved to where they belong
        _processor->notifyParameterObservers(
            each.index == Value::program ? _processor->getParameterCount() : each.index, true);
}

// -- All of them

void ZKAudioProcessorEdits::setParameterState(ZKData* state) {
    // Has to come first, while the processor still has the settings that undo is to bring back.
    recordParameterState();
    try {
        _processor->setParameterState(state);
    } catch (...) { // the other calls of this step are to be made, too
        ZKLog("%@ did not take its settings: %@", _processor->getName(), ZKGetCaughtException()->getReason());
    }
    // Done after a failure as well, so that observers show whatever the processor holds now.
    for (int32_t index = 0; index < _processor->getObservedParameterCount(); ++index)
        _processor->notifyParameterObservers(index, true);
}

void ZKAudioProcessorEdits::recordParameterState() {
    // The processor is asked for its settings only if there is an undo manager to keep them.
    recordFormerState(getUndoManager() ? _processor->getParameterState() : nullptr);
}

void ZKAudioProcessorEdits::recordFormerState(ZKData* state) {
    ZKUndoManager* undoManager = getUndoManager();
    if (undoManager && state)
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

bool ZKAudioProcessorEdits::isStepOpen() const {
    ZKUndoManager* undoManager = getUndoManager();
    return undoManager && undoManager->hasUncommittedChanges();
}

void ZKAudioProcessorEdits::endStep() {
    if (ZKUndoManager* undoManager = getUndoManager()) {
        undoManager->disableUndoRegistration();
        ZKEndCommand();
    }
}
