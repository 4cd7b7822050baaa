/*
 * Operates the inspectors of the definition view as a user would, finding controls by their tool
 * tips and sending their actions. The fixture puts a song's melody into an editor view and ties
 * the shared tone scale controller to the song's scale. A test opens one inspector, changes a
 * control or the selection, and checks the model or what the controls show. Changes made outside
 * the inspector show up after updateFromSelection(), so the order of these calls matters.
 */
#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Application/Inspectors/SXInspectorDefPitch.h"
#include "Common/Application/Inspectors/SXInspectorDefTimeTrack.h"
#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/Common/Application/SampleSong.h"
#include "tests/Common/UserInterface/SampleImages.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>

namespace {

// Takes its arrangement from a field that the fixture sets, so the view works without a document.
// The field must be set before the view is used.
class SongDefinition : public SXDefEditorView {
public:
    SXArrangement* getArrangement() override { return phrase; }
    ZKRef<SXArrangement> phrase;
};

/// The definition of a song in G major, below the strip of a tool.
struct SXDefinitionInspectorsTest : WindowFixture, SampleImages, testing::Test {
    // The editor begins at y 50 and the inspector ends at 10 + 36 = 46, so the two don't overlap
    // in the window.
    SXDefinitionInspectorsTest() {
        window->setContentSize({800, 300});
        clipView->setEnclosingFrame({0, 50, 800, 250});
        window->getRootView()->addSubview(clipView);
        view->phrase = song.phrase;
        view->setFrame({0, 0, 800, 250});
        clipView->setDocumentView(view);
        song.recording.sourceWave->getDetectSoundfileParameters()->setNeedsChecking(false);
        view->setDefinitionMelody(song.melody);
        toneScaleEditor->setToneScale(toneScale());
    }
    // Takes apart what open() and the constructor have joined, from the inspector down to the clip
    // view. The inspector isn't checked for null, so a test has to open one. The tone scale
    // controller is shared and outlives the fixture, so it must let go of this song's scale.
    ~SXDefinitionInspectorsTest() override {
        inspector->removeViewFromSuperview();
        inspector->breakResponderChain();
        toneScaleEditor->setToneScale(nullptr);
        song.phrase->getUndoManager()->removeAllActions();
        view->removeAllRepresentations();
        clipView->removeFromSuperview();
    }

    // The owner is set before the first update, since the inspector gets its values through it.
    // Call this once per test: it doesn't remove an earlier inspector.
    template <class Inspector>
    void open() {
        inspector = ZKNew<Inspector>();
        inspector->setOwnerView(view);
        inspector->installViewInView(window->getRootView(), {10, 10, 620, 36});
        inspector->updateFromSelection(true);
        window->display();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(),
                    "Inspector" + std::to_string(inspector->getInspectorKind()));
    }
    // Searches the direct subviews only, and the tool tip must match in full. Without a match the
    // result is nullptr, which the helpers below don't expect.
    template <class Control>
    Control* find(std::string_view toolTip) {
        for (ZKView* subview : ZKEach<ZKView>(inspector->getView()->getSubviews()))
            if (subview->getToolTip() && subview->getToolTip()->getUTF8String() == toolTip)
                return ZKCast<Control>(subview);
        return nullptr;
    }
    // The integer value of a pop-up button is the index of its chosen item.
    std::string chosen(const char* toolTip) {
        auto* popUp = find<ZKPopUpButton>(toolTip);
        return popUp->getItemTitleAtIndex(popUp->getIntValue())->getUTF8String();
    }
    // Selecting an item doesn't send the action by itself, so both steps are needed to act like a
    // user. The update then lets the other controls follow.
    void choose(const char* toolTip, int32_t index) {
        find<ZKPopUpButton>(toolTip)->selectItemAtIndex(index);
        find<ZKPopUpButton>(toolTip)->sendAction();
        inspector->updateFromSelection(false);
    }
    // Unlike choose(), this doesn't update the inspector, so it suits checks of the model.
    void type(const char* toolTip, const char* text) {
        find<ZKTextField>(toolTip)->setTitle(ZKString::createStaticWithConstCString(text));
        find<ZKTextField>(toolTip)->sendAction();
    }
    ZTToneScale* toneScale() { return song.phrase->getToneScale(); }

    SampleSong song;
    const ProductLook look;
    ZTToneScaleController* const toneScaleEditor = ZTToneScaleController::getSharedController();
    const ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    const ZKRef<SongDefinition> view = ZKNew<SongDefinition>();
    ZKRef<SXInspector> inspector;
};

TEST_F(SXDefinitionInspectorsTest, AssignPitchesToAScale) {
    open<SXInspectorDefPitchAssign>();
    EXPECT_EQ(chosen("Scale Base Note"), "G");
    EXPECT_EQ(chosen("Scale Type"), "Major");
    choose("Scale Base Note", 6);
    // Item 6 is note 0, which is C: the index in the menu isn't the number of the note.
    EXPECT_EQ(toneScale()->getKeyBaseNote(), 0);
    EXPECT_EQ(chosen("Scale Base Note"), "C");
    choose("Scale Type", 6);
    EXPECT_EQ(chosen("Scale Type"), "Dorian");
    // C Dorian has an E flat, 3 semitones above C. C major has 0, 2, 4, 5, 7, 9 and 11, so index 3
    // tells the two scales apart.
    EXPECT_TRUE(toneScale()->isKeyNoteUsedAtIndex(3));

    type("Diatonic Snap Range for Note Assignment", "70%");
    EXPECT_NEAR(view->getDiatonicSnapRange(), 0.7, 0.001);
    type("Scale Tuning Offset", "-12");
    EXPECT_FLOAT_EQ(toneScale()->getTuningOffset(), -12);

    ZKMenu* menu = find<ZKPullDownButton>("Tone Scale Definition Actions")->getMenu();
    // The action is taken from the menu item by name and given to the inspector directly, without
    // opening the menu.
    inspector->performAction(ZKAction::actionWithName(menu->getItemAtIndex(1)->getActionName()));
    inspector->updateFromSelection(false);
    EXPECT_EQ(chosen("Scale Base Note"), "G"); // found again
}

TEST_F(SXDefinitionInspectorsTest, LetNotesGlide) {
    open<SXInspectorDefPitchTrans>();
    auto* button = find<ZKButton>("Portamento Adaptation on/off");
    EXPECT_FALSE(button->getIsEnabled());
    // The view's selection changes without the inspector being told, hence the update before the
    // button is checked.
    view->selectOnlyNotes(ZKList::createWithObjects(song.getNote(0), song.getNote(1)));
    inspector->updateFromSelection(false);
    EXPECT_TRUE(button->getIsEnabled());
    button->setIntValue(0);
    button->sendAction();
    // Both values are set in turn, so the test doesn't depend on the state the melody starts with.
    EXPECT_EQ(song.melody->getWantsPitchTransitionState(), 0);
    button->setIntValue(1);
    button->sendAction();
    EXPECT_EQ(song.melody->getWantsPitchTransitionState(), 1);
}

TEST_F(SXDefinitionInspectorsTest, TellTheTimeWhereItPlays) {
    open<SXInspectorDefTimeTrack>();
    SXBarTimeDefinition* bar = song.phrase->getTimeTrack()->getFirstBarPosition();
    EXPECT_EQ(find<ZKTextField>("Signature")->getIntValue(), bar->getSignatureNum());
    EXPECT_NEAR(find<ZKTextField>("Tempo")->getFloatValue(), bar->getTempo(), 0.1);
}

} // namespace
