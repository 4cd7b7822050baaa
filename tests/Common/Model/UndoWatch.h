#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/ZKAudio.h"
#include "tests/ZKFoundation/Archives/ArchivedText.h"

#include <functional>

/// Watches phrases while somebody works on them: whatever he changes can be taken back and made again. Each check
/// answers what is not as it was.
class UndoWatch {
public:
    /// Undo and redo may ask something, which that function lets somebody answer.
    using Perform = std::function<void(const std::function<void()>& undoOrRedo)>;
    explicit UndoWatch(Perform perform) : _perform(std::move(perform)) {}

    /// Since the last call. The last step is undone and redone.
    std::string findLostStep(SXArrangement* phrase) {
        ZKUndoManager* undoManager = phrase->getUndoManager();
        undoManager->closeCurrentFrame();
        if (!undoManager->canUndo())
            return {};
        const std::string title = undoManager->getUndoMenuItemTitle()->getUTF8String();
        const State last = std::exchange(_lastStates[phrase], {getLastStep(undoManager), describe(phrase)});
        const State& now = _lastStates[phrase];
        if (last.step == now.step)
            return compare(title + ", and a change without a step", last.text, now.text);
        std::string fault;
        _perform([&] { undoManager->undo(); });
        if (last.step != 0 && last.step == getLastStep(undoManager))
            fault = compare(title, last.text, describe(phrase));
        _perform([&] { undoManager->redo(); });
        return fault + compare(title + " and redo", now.text, describe(phrase));
    }

    /// After a change that nobody can take back.
    void forget(SXArrangement* phrase) { _lastStates.erase(phrase); }

    /// All that can be undone is undone, redone and undone again.
    std::string findLostWork(SXArrangement* phrase) {
        ZKUndoManager* undoManager = phrase->getUndoManager();
        undoManager->closeCurrentFrame();
        const std::string end = describe(phrase);
        const int32_t stepCount = undoEverything(undoManager);
        const std::string start = describe(phrase);
        for (int32_t step = 0; step < stepCount; ++step) // he may have undone more by himself
            _perform([&] { undoManager->redo(); });
        std::string fault = compare("The end", end, describe(phrase));
        undoEverything(undoManager);
        return fault + compare("The start", start, describe(phrase));
    }

    /// All that can be taken back: neither the position nor the play range, nor how loud the click is.
    static std::string describe(SXArrangement* phrase) {
        constexpr ArchivedText::Omission omissions[] = {
            {"SXTimeMarker", 1},   // the title
            {"SXWaveSegment", -1}, // how often the analysis was saved
        };
        SXTimeTrack* timeTrack = phrase->getTimeTrack();
        if (timeTrack->hasMixerTrack()) {
            phrase->getUndoManager()->disableUndoRegistration();
            timeTrack->getMixerTrack()->setGainFloatValue(1);
            phrase->getUndoManager()->enableUndoRegistration();
        }
        return ArchivedText::of(ZKList::createWithObjects(phrase->getTracks(), phrase->getToneScale(), timeTrack,
                                                          ZKNumber::createWithDouble(phrase->getArrPlayTempo()),
                                                          ZKNumber::createWithFloat(phrase->getArrPitch()),
                                                          ZKNumber::createWithFloat(phrase->getArrFormant()),
                                                          ZKNumber::createWithFloat(phrase->getArrPortamentoTime()),
                                                          phrase->hasAudioMixer() ? phrase->getAudioMixer() : nullptr),
                                omissions);
    }
    static std::string compare(const std::string& moment, const std::string& expected, const std::string& text) {
        const std::string difference = ArchivedText::findDifference(expected, text);
        return difference.empty() ? difference : moment + ": " + difference + '\n';
    }

private:
    /// Keeps nothing alive.
    struct State {
        uint64_t step = 0;
        std::string text;
    };

    static uint64_t getLastStep(ZKUndoManager* undoManager) {
        ZKUndoStackFrame* step = undoManager->getLastUndoFrame();
        return step ? step->getDocumentState() : 0;
    }

    int32_t undoEverything(ZKUndoManager* undoManager) {
        int32_t stepCount = 0;
        for (; undoManager->canUndo(); ++stepCount)
            _perform([&] { undoManager->undo(); });
        return stepCount;
    }

    const Perform _perform;
    std::map<SXArrangement*, State> _lastStates;
};
