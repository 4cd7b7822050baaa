/*
 * Tests that a held key makes one undo step for as long as the same notes stay selected. Each test
 * gives F9 an action, sends key events straight to the in-memory window and counts the undo steps.
 * A press is an event without the repeat mark, and holding is a row of events with it.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Platform/UserInterface/memory/MemoryWindow.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "tests/Common/Application/Application/SampleStudio.h"

#include <gtest/gtest.h>

namespace {

/// The second of four notes is selected in an editor, and F9 does what the test wants.
class HeldKeysTest : public testing::Test, protected SampleStudio {
protected:
    HeldKeysTest() {
        editFirstTrack();
        view = application->getCurrentZoroView();
        select(1);
    }
    // The short cut handler is shared, so F9 must be freed for whatever runs next.
    ~HeldKeysTest() override { giveKeyTo(nullptr); }

    void select(int32_t index) {
        view->selectOnlyNotes(ZKList::createWithObjects(getNote(index)));
        view->selectionDidChange(true);
    }
    SXMelodyNote* getNote(int32_t index) const {
        return view->getCurrentMelody()->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }
    // Takes F9 from its former action before giving it to the new one; null only frees it. The
    // reference keeps the former name alive while the handler lets go of it.
    void giveKeyTo(const char* action) {
        ZKShortCutHandler* shortCuts = ZKShortCutHandler::getSharedShortCutHandler();
        ZKEvent* key = ZKEvent::createKeyEventWithKeyDescription("F9"_zk);
        if (ZKString* former = shortCuts->getActionForKey(key))
            shortCuts->setKeyForAction(nullptr, ZKRef<ZKString>(former));
        if (action)
            shortCuts->setKeyForAction(key, ZKString::createWithCString(action));
    }
    // Sends no key-up, so only isRepeat tells a new press from a held key. F9 is reached as F1 +
    // 8, which needs the function keys to be numbered in a row.
    void press(bool isRepeat = false) {
        auto* window = static_cast<platform::MemoryWindow*>(view->getWindow()->getRootView()->getPlatformWindow());
        window->handler().handleInput({.kind = platform::InputEvent::Kind::KeyDown,
                                       .key = static_cast<platform::Key>(static_cast<int>(platform::Key::F1) + 8),
                                       .isRepeat = isRepeat});
    }
    void holdForASecond() {
        for (int count = 0; count < 30; ++count)
            press(true);
    }
    int32_t countSteps() const { return phrase->getUndoManager()->getUndoMenuItemTitles()->getCount(); }

    SXZoroView* view = nullptr;
};

TEST_F(HeldKeysTest, MakeOneStepForTheNotesThatAreSelected) {
    for (const char* action : {"SXIncreasePitchAction", "SXRandomizeNotesPitchPositionsAction"}) {
        giveKeyTo(action);
        const double pitches[] = {getNote(1)->getPitch(), getNote(2)->getPitch()};
        const int32_t stepCount = countSteps();
        press();
        holdForASecond();
        EXPECT_EQ(countSteps(), stepCount + 1) << action;
        press();
        holdForASecond();
        EXPECT_EQ(countSteps(), stepCount + 2) << "pressed anew";
        // The key stays down while the selection moves, so a repeat alone must open a step for the
        // new note.
        select(2);
        holdForASecond();
        EXPECT_EQ(countSteps(), stepCount + 3) << "other notes";
        // The third step belongs to note 2 alone. The first undo therefore restores that note and
        // leaves note 1 changed, and the next two take back the steps of note 1.
        document->undo();
        EXPECT_EQ(getNote(2)->getPitch(), pitches[1]);
        EXPECT_NE(getNote(1)->getPitch(), pitches[0]);
        document->undo();
        document->undo();
        EXPECT_EQ(getNote(1)->getPitch(), pitches[0]);
        // Brings back the starting selection for the next action.
        select(1);
    }
}

} // namespace
