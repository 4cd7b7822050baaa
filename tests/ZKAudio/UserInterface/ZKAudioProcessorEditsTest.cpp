#include "ZKAudio/UserInterface/ZKAudioProcessorEdits.h"

#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/Mixer/SampleDocument.h"

#include <array>
#include <gtest/gtest.h>

namespace {

/// Its second knob chooses a kind, which has a loudness of its own, as effects of other makers do.
class LinkedKnobs : public ZKAudioProcessor {
    ZK_OBJECT(LinkedKnobs, ZKAudioProcessor)
public:
    int32_t getParameterCount() override { return 3; }
    float getParameterValue(int32_t index) override { return values[static_cast<size_t>(index)]; }
    void setParameterValue(float value, int32_t index) override {
        if (index == 1 && value != values[1])
            values[0] = values[2] = value / 2;
        values[static_cast<size_t>(index)] = value;
        notifyParameterObservers(index, true);
    }

    std::array<float, 3> values{0.9F, 0, 0.7F};
};
ZK_DESCRIBE(LinkedKnobs);

TEST(ZKAudioProcessorEditsTest, TakeBackWhatAKnobHasMoved) {
    const ZKPoolScope pool;
    const ZKRef<SampleDocument> song = ZKNew<SampleDocument>();
    ZKUndoManager* undoManager = song->_undoManager;
    const ZKRef<LinkedKnobs> effect = ZKNew<LinkedKnobs>();
    const ZKRef<ZKAudioProcessorEdits> edits = ZKAudioProcessorEdits::newForProcessor(effect, song);
    const auto original = effect->values;
    for (const float kind : {0.2F, 0.4F}) // as it is turned
        edits->setParameterValue(kind, 1);
    undoManager->closeCurrentFrame();
    edits->setParameterValue(0.5F, 0);
    undoManager->closeCurrentFrame();
    const auto changed = effect->values;
    for (int32_t round = 0; round < 2; ++round) {
        undoManager->undo();
        undoManager->undo();
        EXPECT_EQ(effect->values, original);
        undoManager->redo();
        undoManager->redo();
        EXPECT_EQ(effect->values, changed);
    }
    undoManager->removeAllActions();
}

/// While its last parameter is on, the other two are one.
class TiedKnobs : public LinkedKnobs {
    ZK_OBJECT(TiedKnobs, LinkedKnobs)
public:
    void setParameterValue(float value, int32_t index) override {
        values[static_cast<size_t>(index)] = value;
        if (values[2] > 0)
            values[0] = values[1] = values[index == 1 ? 1 : 0];
    }
};
ZK_DESCRIBE(TiedKnobs);

TEST(ZKAudioProcessorEditsTest, LeaveAloneWhatTheStepHasNotChanged) {
    const ZKPoolScope pool;
    const ZKRef<SampleDocument> song = ZKNew<SampleDocument>();
    const ZKRef<TiedKnobs> effect = ZKNew<TiedKnobs>();
    const ZKRef<ZKAudioProcessorEdits> edits = ZKAudioProcessorEdits::newForProcessor(effect, song);
    const std::array<float, 3> apart{0.2F, 1, 0};
    const std::array<float, 3> tied{0.2F, 0.2F, 1};
    effect->values = apart;
    edits->setParameterValue(1, 2);
    song->_undoManager->closeCurrentFrame();
    for (int32_t round = 0; round < 2; ++round) {
        EXPECT_EQ(effect->values, tied);
        song->_undoManager->undo();
        EXPECT_EQ(effect->values, apart);
        song->_undoManager->redo();
    }
    song->_undoManager->removeAllActions();
}

// Otherwise the effect's window goes on showing where they were.
TEST(ZKAudioProcessorEditsTest, TellOfAllThatAKnobTakesBack) {
    const ZKPoolScope pool;
    const ZKRef<SampleDocument> song = ZKNew<SampleDocument>();
    const ZKRef<LinkedKnobs> effect = ZKNew<LinkedKnobs>();
    effect->setParameterValue(0.2F, 1);
    const ZKRef<ZKAudioProcessorEdits> edits = ZKAudioProcessorEdits::newForProcessor(effect, song);
    edits->setParameterValue(0.4F, 1);
    song->_undoManager->closeCurrentFrame();
    const ZKRef<ZKStorage> changes = ZKNew<ZKStorage>();
    effect->addParameterObserver(changes);
    song->_undoManager->undo();
    for (const int32_t index : {0, 1, 2})
        EXPECT_TRUE(ZKAudioProcessor::takeParameterChange(changes, index)) << index;
    effect->removeParameterObserver(changes);
    song->_undoManager->removeAllActions();
}

} // namespace
