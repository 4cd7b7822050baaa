/*
 * Edits a phrase on the main thread while a second thread keeps rendering its sound, so that a
 * clash over shared notes can show up. Each round ends in three undos, and after the last one the
 * phrase must have its eight notes again.
 */
#include "SampleNoteEditor.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

namespace {

class OVEditorViewThreadsTest : public SampleNoteEditor, public testing::Test {};

} // namespace

// The host asks for sound without a pause while the user drags notes, deletes them and takes it all back.
TEST_F(OVEditorViewThreadsTest, EditsNotesThatSound) {
    addPhrase(60, {57, 60, 59, 64, 62, 60, 57, 55});
    addPhrase(62, {50, 52});
    showKey(60);
    instrument.noteOn(60);
    std::atomic<bool> isDone = false;
    std::thread audioThread([&] {
        while (!isDone)
            instrument.play(512);
    });
    // step % 7 stays between 0 and 6, so the last of the eight notes is not grabbed. The first
    // drag ends 20 pixels up at step 0 and 2 pixels down at step 11.
    for (int step = 0; step < 12; ++step) {
        const platform::PixelPoint note = onNote(step % 7, 0.9F);
        drag(note, {{0, -4}, {0, -12 + step}, {0, -20 + 2 * step}});
        drag(onNote(step % 7, 0.9F), {{4, 0}, {13, 0}, {-13, 0}});
        choose("_toneScalePopUp", step);
        send("play");
        desktop.pressKey(platform::Key::Delete);
        instrument->updateWhileIdle();
        for (int undo = 0; undo < 3; ++undo)
            view->performAction(ZKAction::actionWithName("ZKUndo"_zk));
        if (step % 4 == 3) {
            showKey(62);
            showKey(60);
        }
    }
    isDone = true;
    audioThread.join();
    EXPECT_EQ(getPitches().size(), 8U);
}
