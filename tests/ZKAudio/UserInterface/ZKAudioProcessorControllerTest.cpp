#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"

#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

constexpr ZKAudioParameter parameters[] = {{.name = "Gain", .defaultValue = 0.5f}, {.name = "Pan"}};

class SampleProcessor : public ZKAudioProcessor {
public:
    SampleProcessor() : ZKAudioProcessor(parameters) {}
    float* getParameterField(int32_t index) override { return index >= 0 && index < 2 ? &values[index] : nullptr; }

    float values[2] = {0.5f, 0};
};

/// Writes down the parameters that it is told of.
class SampleEditor : public ZKAudioProcessorController {
public:
    void parameterDidChange(int32_t index) override {
        log += std::to_string(index) + " ";
        if (std::exchange(changesAgain, false))
            getProcessor()->setParameterValue(1, index);
    }
    std::string takeChanges() {
        idle();
        return std::exchange(log, {});
    }

    std::string log;
    bool changesAgain = false;
};

class ZKAudioProcessorControllerTest : public testing::Test {
protected:
    ZKAudioProcessorControllerTest() { editor->setProcessor(processor); }

    ZKPoolScope pool;
    ZKAudioProcessorControllerDelegate delegate;
    ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
    ZKRef<SampleEditor> editor = ZKNew<SampleEditor>();
};

TEST_F(ZKAudioProcessorControllerTest, TellsOnceOfEachChange) {
    processor->setParameterValue(0.1f, 1);
    processor->setParameterValue(0.2f, 1);
    EXPECT_EQ(editor->takeChanges(), "1 ");
    EXPECT_EQ(editor->takeChanges(), "");
    editor->changesAgain = true;
    processor->setParameterValue(0.3f, 0);
    EXPECT_EQ(editor->takeChanges(), "0 ");
    EXPECT_EQ(editor->takeChanges(), "0 ");
    processor->setParameterValue(0.4f, 0);
    editor->setProcessor(processor);
    EXPECT_EQ(editor->takeChanges(), "");
    editor->setProcessor(nullptr);
    processor->setParameterValue(0.5f, 0);
    EXPECT_EQ(editor->takeChanges(), "");
}

TEST_F(ZKAudioProcessorControllerTest, TakesChangesBack) {
    const ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
    editor->editProcessorParameterAtIndex(0.8f, 0, nullptr, ZKActionPhase::None);
    EXPECT_EQ(processor->values[0], 0.5f); // nobody carries it out
    editor->setDelegate(&delegate);
    editor->editProcessorParameterAtIndex(0.8f, 0, undoManager, ZKActionPhase::None);
    undoManager->closeCurrentFrame();
    EXPECT_EQ(processor->values[0], 0.8f);
    undoManager->undo();
    EXPECT_EQ(processor->values[0], 0.5f);
    undoManager->redo();
    EXPECT_EQ(processor->values[0], 0.8f);
    undoManager->removeAllActions();
}

} // namespace
