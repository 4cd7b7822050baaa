/*
 * Checks an undo manager that collects calls in a current frame and turns the frame into one step
 * when it is closed. A note registers the call that would restore its old state before it changes,
 * so running that call during undo records the redo in turn. The fixture's write makes one change
 * and closes the frame, while tests that call setText or dragTo directly leave the frame open.
 * Around this, tests cover failing and reentrant steps, work that is not to be recorded, the saved
 * state, the limit on steps, action names and archiving.
 */
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"

#include <functional>
#include <gtest/gtest.h>

namespace {

// A text that is edited with undo.
class Note : public ZKObject {
    ZK_OBJECT(Note, ZKObject)
public:
    ZKString* getText() const { return _text; }
    void setText(ZKString* text) {
        // The old text has to be registered before it is overwritten. A note that came out of an
        // archive has no undo manager, and its text then changes without a record.
        if (_undoManager)
            _undoManager->registerUndoOn<&Note::setText>(this, _text);
        _text = text;
        if (whenChanged)
            whenChanged();
        // Raises only after the undo is registered and the text has changed, so a refusal comes
        // from a call that has already taken effect.
        if (_refusesChanges)
            ZKRaiseException("NoteException", "The note refuses changes.");
    }
    void dragTo(int32_t position) {
        // Only the first call in an action is recorded, and with it the position where the drag
        // began.
        _undoManager->registerUndoOnceOn<&Note::dragTo>(this, _position);
        _position = position;
    }

    void initWithCoder(ZKCoder* coder) override {
        Inherited::initWithCoder(coder);
        // Reads back the text, the only field that is written; a decoded note starts with the
        // defaults for the others.
        _text = coder->decodeObjectOfKind<ZKString>();
    }
    void encodeWithCoder(ZKCoder* coder) override {
        Inherited::encodeWithCoder(coder);
        coder->encodeObject(_text);
    }

    std::function<void()> whenChanged;
    ZKUndoManager* _undoManager = nullptr;
    ZKRef<ZKString> _text;
    int32_t _position = 0;
    bool _refusesChanges = false;
};

ZK_DESCRIBE(Note);

class ZKUndoManagerTest : public testing::Test {
protected:
    ZKUndoManagerTest() {
        note->_undoManager = undoManager;
        // Sets the field directly, so the starting text is not an undoable change.
        note->_text = "a"_zk;
    }
    // One user action.
    void write(const char* text) {
        note->setText(ZKString::createWithCString(text));
        undoManager->closeCurrentFrame();
    }
    std::string text() { return note->_text->getCString(); }

    ZKPoolScope pool;
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
    ZKRef<Note> note = ZKNew<Note>();
};

TEST_F(ZKUndoManagerTest, TakesStepsBackAndMakesThemAgain) {
    write("b");
    // Two changes in one frame are one step. Its calls run last to first, restoring "c" and then
    // "b".
    note->setText("c"_zk);
    note->setText("d"_zk);
    undoManager->closeCurrentFrame();
    undoManager->undo();
    EXPECT_EQ(text(), "b");
    undoManager->undo();
    EXPECT_EQ(text(), "a");
    // Nothing is left to undo, and the extra call does no harm.
    undoManager->undo();
    EXPECT_FALSE(undoManager->canUndo());
    undoManager->redo();
    undoManager->redo();
    EXPECT_EQ(text(), "d");
    undoManager->undo();
    EXPECT_EQ(text(), "b");
    // A new action after an undo discards the steps that could have been redone.
    write("e");
    EXPECT_FALSE(undoManager->canRedo());
}

TEST_F(ZKUndoManagerTest, ClosesWhatWasCollectedFirst) {
    write("b");
    note->setText("c"_zk);
    // The open change to "c" is closed as a step first and then taken back, so "b" stays.
    undoManager->undo();
    EXPECT_EQ(text(), "b");
    note->setText("x"_zk);
    // Closing the open change to "x" makes it a new step, which discards the redo of "c". There is
    // nothing left to redo, and the text stays.
    undoManager->redo();
    EXPECT_EQ(text(), "x");
    EXPECT_FALSE(undoManager->canRedo());
    undoManager->undo();
    EXPECT_EQ(text(), "b");
}

TEST_F(ZKUndoManagerTest, FinishesAStepThatFailsOnTheWay) {
    ZKRef<Note> second = ZKNew<Note>();
    second->_undoManager = undoManager;
    note->setText("b"_zk);
    second->setText("b"_zk);
    undoManager->closeCurrentFrame();
    // Calls are undone last to first, so the second note fails before the first has had its turn.
    // The rest of the step must still run, and the step must end up on the redo side.
    second->_refusesChanges = true;
    undoManager->undo();
    EXPECT_EQ(text(), "a");
    EXPECT_FALSE(undoManager->canUndo());
    EXPECT_FALSE(undoManager->hasUncommittedChanges());
    undoManager->redo();
    EXPECT_EQ(text(), "b");
    EXPECT_TRUE(undoManager->canUndo());
    EXPECT_FALSE(undoManager->canRedo());
}

TEST_F(ZKUndoManagerTest, KeepsAStepWholeThatAsksTheUserSomething) {
    note->setText("b"_zk);
    note->setText("c"_zk);
    undoManager->closeCurrentFrame();
    // The application closes the frame after each event, and the user may press any key.
    note->whenChanged = [&] {
        undoManager->closeCurrentFrame();
        undoManager->undo();
        undoManager->redo();
    };
    // The second turn shows that the first has left both the undo and the redo side whole.
    for (int32_t turn = 0; turn < 2; ++turn) {
        undoManager->undo();
        EXPECT_EQ(text(), "a");
        EXPECT_FALSE(undoManager->canUndo());
        undoManager->redo();
        EXPECT_EQ(text(), "c");
        EXPECT_FALSE(undoManager->canRedo());
    }
}

TEST_F(ZKUndoManagerTest, RecordsACallOnceInAnAction) {
    for (int32_t position : {1, 2, 3})
        note->dragTo(position);
    // Three drags leave one recorded call, the one that leads back to 0.
    EXPECT_EQ(undoManager->getCurrentFrameInvocationCount(), 1);
    undoManager->closeCurrentFrame();
    note->dragTo(4);
    undoManager->closeCurrentFrame();
    undoManager->undo();
    // The drag to 4 belongs to a new action and recorded 3 as its start. One undo gives 3, the
    // next goes straight to 0 without stopping at 2 or 1.
    EXPECT_EQ(note->_position, 3);
    undoManager->undo();
    EXPECT_EQ(note->_position, 0);
    undoManager->redo();
    undoManager->redo();
    EXPECT_EQ(note->_position, 4);
    note->dragTo(5);
    undoManager->closeCurrentFrame();
    undoManager->undo();
    // The once-only rule starts afresh after a redo as well, so this drag recorded 4.
    EXPECT_EQ(note->_position, 4);
}

TEST_F(ZKUndoManagerTest, KeepsWhatCanBeRedoneWhenAnActionIsGivenUp) {
    write("b");
    write("c");
    undoManager->undo();
    undoManager->markAsSaved();
    note->setText("d"_zk);
    note->setText("e"_zk);
    // Takes back the open changes, "e" and then "d", without making a step of them. The redo of
    // "c" survives, and the document is again as it was saved.
    undoManager->undoCurrentFrame();
    EXPECT_EQ(text(), "b");
    EXPECT_FALSE(undoManager->isEdited());
    undoManager->redo();
    EXPECT_EQ(text(), "c");
    EXPECT_FALSE(undoManager->canRedo());
}

TEST_F(ZKUndoManagerTest, GivesAnActionUpWithoutWhatOthersHaveDoneMeanwhile) {
    note->setText("b"_zk);
    // The frame holds one call, so there is nothing after the first to split off and no step is
    // made.
    undoManager->closeCallsAfter(1);
    EXPECT_FALSE(undoManager->canUndo()) << "nobody has done anything";
    note->dragTo(3);
    undoManager->setActionName("Dragging"_zk);
    // The drag is the second call in the frame. It moves into a step of its own and takes the
    // action name along, while the change of text stays open. Giving up the open frame then
    // reverts the text alone.
    undoManager->closeCallsAfter(1);
    undoManager->undoCurrentFrame();
    EXPECT_EQ(text(), "a");
    EXPECT_EQ(note->_position, 3);
    EXPECT_STREQ(undoManager->getUndoMenuItemTitle()->getCString(), "Undo Dragging");
    undoManager->undo();
    EXPECT_EQ(note->_position, 0);
}

TEST_F(ZKUndoManagerTest, RecordsNothingWhileRegistrationIsOff) {
    undoManager->disableUndoRegistration();
    // Registration stays off until the frame is closed, which write does at its end. That is why
    // the next write is recorded again.
    write("b");
    EXPECT_FALSE(undoManager->canUndo());
    write("c");
    EXPECT_TRUE(undoManager->canUndo());
    undoManager->disableUndoRegistration();
    undoManager->undo();
    // Even with registration off, an undo has to record its counterpart, or the step could not be
    // redone.
    EXPECT_TRUE(undoManager->canRedo());
}

TEST_F(ZKUndoManagerTest, RecordsNoneOfTheWorkThatIsNoStepThoughStepsEndMeanwhile) {
    // Closing a frame or enabling registration normally ends the silence, but inside this work
    // neither may. Work nested in it must not end it either, whether it names the same manager or
    // passes null. Only "f", written afterwards, becomes a step, and its undo leads to "e".
    ZKWorkWithoutUndo(undoManager, [this] {
        write("b"); // as who asks the user something
        undoManager->enableUndoRegistration();
        ZKWorkWithoutUndo(nullptr, [this] { write("c"); });
        ZKWorkWithoutUndo(undoManager, [this] { write("d"); });
        write("e");
        EXPECT_FALSE(undoManager->isUndoRegistrationDisabled()) << "nobody's step is complete";
    });
    EXPECT_FALSE(undoManager->canUndo());
    write("f");
    undoManager->undo();
    EXPECT_EQ(text(), "e");
}

TEST_F(ZKUndoManagerTest, KnowsWhetherTheDocumentIsAsItWasSaved) {
    EXPECT_FALSE(undoManager->isEdited());
    write("b");
    EXPECT_TRUE(undoManager->isEdited());
    undoManager->markAsSaved();
    write("c");
    undoManager->undo();
    EXPECT_FALSE(undoManager->isEdited());
    // Behind the saved state lies another document, even where nothing is left to undo.
    undoManager->undo();
    EXPECT_TRUE(undoManager->isEdited());
    undoManager->redo();
    EXPECT_FALSE(undoManager->isEdited());
    // A change in the frame that is still open already counts as an edit.
    note->setText("d"_zk);
    EXPECT_TRUE(undoManager->isEdited());
    undoManager->removeAllActions();
    // Removing the actions also resets the edited state, although the text is still "d".
    EXPECT_FALSE(undoManager->isEdited());
}

TEST_F(ZKUndoManagerTest, KnowsThatAStepHasGoneOnSinceTheDocumentWasSaved) {
    note->setText("b"_zk);
    undoManager->markAsSaved();
    EXPECT_FALSE(undoManager->isEdited());
    // Continues the frame that was open at the time of saving, so the saved state lies in the
    // middle of a step. Comparing whole steps would miss this change.
    note->setText("c"_zk);
    EXPECT_TRUE(undoManager->isEdited());
    undoManager->closeCurrentFrame();
    EXPECT_TRUE(undoManager->isEdited());
}

TEST_F(ZKUndoManagerTest, KeepsSoManyLevels) {
    write("saved");
    undoManager->markAsSaved();
    // Together with "saved" these are 26 steps, one more than is kept, so the oldest one falls
    // out. The remaining 25 lead back exactly to the saved state.
    for (int step = 0; step < 25; ++step)
        write("later");
    EXPECT_TRUE(undoManager->isEdited());
    int steps = 0;
    for (; undoManager->canUndo(); ++steps)
        undoManager->undo();
    EXPECT_EQ(steps, 25);
    EXPECT_EQ(text(), "saved");
    EXPECT_FALSE(undoManager->isEdited());

    // A step that is gone cannot be taken back: the document stays edited.
    undoManager->removeAllActions();
    // Now the first step after the saved state falls out. 25 undos end at the first "later", one
    // short of "saved".
    for (int step = 0; step < 26; ++step)
        write("later");
    while (undoManager->canUndo())
        undoManager->undo();
    EXPECT_TRUE(undoManager->isEdited());
}

TEST_F(ZKUndoManagerTest, TellsReportsOfTheLastSteps) {
    for (const char* text : {"b", "c", "d", "e", "f"})
        write(text);
    const std::string report = undoManager->getDebugDescription()->getUTF8String();
    // Five steps make the frames 0 to 4. The report leaves out 0 and 1 and still has 2 and 4.
    for (const auto& [frame, isTold] :
         {std::pair("Frame 0", false), {"Frame 1", false}, {"Frame 2", true}, {"Frame 4", true}})
        EXPECT_EQ(report.find(frame) != report.npos, isTold) << frame;
}

TEST_F(ZKUndoManagerTest, NamesSteps) {
    undoManager->setActionName("Typing"_zk);
    // The frame already has a name, so this one is ignored.
    undoManager->setActionNameIfNone("Something else"_zk);
    write("b");
    write("c");
    // The newest step, "c", has no name, so the title is the bare "Undo". In the list the newest
    // comes first, which puts "Typing" at index 1.
    EXPECT_STREQ(undoManager->getUndoMenuItemTitle()->getCString(), "Undo");
    ZKList* titles = undoManager->getUndoMenuItemTitles();
    ASSERT_EQ(titles->getCount(), 2);
    EXPECT_STREQ(titles->getObjectAtIndex<ZKString>(1)->getCString(), "Undo Typing");
    undoManager->undo();
    undoManager->undo();
    EXPECT_STREQ(undoManager->getRedoMenuItemTitle()->getCString(), "Redo Typing");
    undoManager->redo();
    EXPECT_STREQ(undoManager->getUndoMenuItemTitle()->getCString(), "Undo Typing");

    undoManager->setActionName("Renaming"_zk);
    // The frame has a name but no calls, so closing it makes no step and the name is dropped. The
    // write of "d" must not inherit it.
    undoManager->closeCurrentFrame(); // the name was the same
    write("d");
    EXPECT_STREQ(undoManager->getUndoMenuItemTitle()->getCString(), "Undo");
}

TEST_F(ZKUndoManagerTest, ComesBackFromAnArchive) {
    undoManager->setActionName("Typing"_zk);
    write("b");
    ZKData* data = ZKNew<ZKArchiver>()->getDataForRootObject(undoManager);
    auto* copy = ZKCast<ZKUndoManager>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
    ASSERT_TRUE(copy && copy->canUndo());
    EXPECT_STREQ(copy->getUndoMenuItemTitle()->getCString(), "Undo Typing");
    ZKList* invocations = copy->getLastUndoFrame()->getMethodInvocations();
    // The archive takes the note along as the target of the recorded call, so the copy has a note
    // of its own. Undoing in the copy changes that note and leaves the fixture's at "b".
    ZKRef<Note> noteCopy = ZKCast<Note>(invocations->getFirstObject<ZKMethodInvocation>()->getTarget());
    ASSERT_TRUE(noteCopy);
    EXPECT_STREQ(noteCopy->getText()->getCString(), "b");
    copy->undo();
    EXPECT_STREQ(noteCopy->getText()->getCString(), "a");
    EXPECT_EQ(text(), "b");
}

} // namespace
