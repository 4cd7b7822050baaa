/*
 * Reads the pitch that a text field in the window shows for the one selected note, after its pitch
 * has changed in different ways. The fixture shifts all notes but selects one, so the field must
 * follow changes made to many notes at once. The tests then go through the correction panel,
 * through undo and through a MIDI key.
 */
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Melody/SXMidiNoteInput.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "tests/Common/Application/Application/SampleStudio.h"

#include <gtest/gtest.h>

namespace {

/// Somebody tunes a note by what stands beside the tools.
class SXShownPitchTest : public testing::Test, protected SampleStudio {
protected:
    SXShownPitchTest() {
        editFirstTrack();
        view = application->getCurrentZoroView();
        SXMelody* melody = view->getCurrentMelody();
        note = melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(1);
        // The shift of 30 gives the correction something to take back: 336 Hz before it, 330 Hz
        // after.
        melody->moveNotesPitch(melody->getMelodyNotes(), 30, 0, false, nullptr, 0);
        // Closes the shift's undo step, so that the later undo() takes back the correction and
        // leaves the shift.
        phrase->getUndoManager()->closeCurrentFrame();
        view->selectOnlyNotes(ZKList::createWithObjects(note));
        view->selectionDidChange(true);
    }
    static std::string findPitch(ZKView* parent) {
        auto* field = ZKCast<ZKTextField>(parent);
        if (field && field->getToolTip() && field->getToolTip()->isEqual("Selected Note Pitch (Hz)"_zk))
            return field->getTitle()->getUTF8String();
        // Searches depth first; an empty string means that nothing was found in that branch.
        for (ZKView* child : ZKEach<ZKView>(parent->getSubviews()))
            if (std::string pitch = findPitch(child); !pitch.empty())
                return pitch;
        return {};
    }
    /// As long as the panel is open, and then.
    std::vector<std::string> correct(const char* button) {
        std::vector<std::string> pitches;
        // Must be queued before showForView(), which returns once the panel is closed. The first
        // entry is thus the pitch during the preview, the second the one that remains.
        desktop.later([&] {
            pitches.push_back(getShownPitch());
            pressButton(desktop, button);
        });
        SXCorrectPitchPanel::getSharedPanel()->showForView(view);
        pitches.push_back(getShownPitch());
        return pitches;
    }
    std::string getShownPitch() const { return findPitch(view->getWindow()->getRootView()); }

    SXZoroView* view = nullptr;
    SXMelodyNote* note = nullptr;
};

TEST_F(SXShownPitchTest, FollowsWhatManyNotesAreGivenAtOnce) {
    using Pitches = std::vector<std::string>;
    ASSERT_EQ(getShownPitch(), "336 Hz");
    EXPECT_EQ(correct("Cancel"), (Pitches{"330 Hz", "336 Hz"}));
    EXPECT_EQ(correct("OK"), (Pitches{"330 Hz", "330 Hz"}));
    phrase->getUndoManager()->undo();
    SXCorrectPitchPanel::getSharedPanel()->applyToView(view);
    EXPECT_EQ(getShownPitch(), "330 Hz");
}

TEST_F(SXShownPitchTest, FollowsTheKeysOfAKeyboard) {
    application->setMidiInMode(SXMidiNoteInput::EditMode);
    phrase->_setArrCurrentPos(0.5);
    view->handleMidiEvent(ZKMidiEvent::createNoteOn(0, 69, 100), ZKAudioTimeManager::getCurrentSystemTime());
    // Key 69 stands for a pitch of 6900, a hundred units to the semitone, which is 440 Hz.
    ASSERT_NEAR(note->getPitch(), 6900, 1);
    EXPECT_EQ(getShownPitch(), "440 Hz");
}

} // namespace
