/*
 * Plays a user with a mouse against an editor view that shows a phrase detected from a short
 * generated recording. Whatever has to happen while the button is down is queued with
 * desktop.later before desktop.press is called, so a gesture queues its moves, then its release,
 * then the answer to an alert, and presses last. Gestures finish with draw(), so that
 * representations are up to date before a test looks for them or asks for their place. A test can
 * compare describePhrase() from before and after a gesture or an undo.
 */
#pragma once

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"
#include "tests/Orvo/Engine/SampleRecording.h"
#include "tests/ZKUserInterface/Alerts.h"

/// Somebody with a mouse in front of an editor, which shows what was detected in a recording. The application ends each
/// of his actions, as it does for a musician.
class GestureFixture : public WindowFixture {
public:
    // The steps build on each other: the track needs the undo manager's phrase, the score
    // positions need the detected notes, and the view needs a window and a frame before it shows
    // the arrangement.
    GestureFixture() {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
        phrase->createUndoManager();
        phrase->addNewTrack();
        melody = phrase->getTrackAtIndex(0)->getMelody();
        melody->takeNotesFromSoundFile(nullptr, recordings.write("Voice.wav", {60, 64, 62, 67, 65, 60}), nullptr);
        melody->_setNotesHaveTonalMeaning(true);
        melody->findScorePositions(nullptr, 0);
        // Detection and setup are dropped from the history, so that the first undo in a test takes
        // back the gesture and not the preparation.
        phrase->getUndoManager()->removeAllActions();
        ZKUndoManager::setCurrentUndoManager(phrase->getUndoManager());

        window->setContentSize({900, 500});
        clipView->setEnclosingFrame({0, 0, 900, 500});
        window->getRootView()->addSubview(clipView);
        view->arrangement = phrase;
        view->host = &host;
        view->followsTool = true;
        view->setFrame({0, 0, 900, 500});
        clipView->setDocumentView(view);
        view->setArrangement(phrase);
        draw();
    }
    // Runs while all members still exist. The representations go first, while the notes they show
    // are still there. The current undo manager and the resource packet are shared by the whole
    // process, so both are reset, or the next fixture would find those of this one.
    ~GestureFixture() {
        view->removeAllRepresentations();
        clipView->removeFromSuperview();
        ZKUndoManager::setCurrentUndoManager(nullptr);
        phrase->getUndoManager()->removeAllActions();
        phrase->releaseResources();
        ZKApplication::setResourcePacket(nullptr);
    }

    // -- What he sees

    void draw() {
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    // Draws first, so that the picture shows the state after the last change. The leading :: is
    // needed because the member hides the free function of the same name.
    void keepPicture(const std::string& name) {
        draw();
        ::keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }
    SXMelodyNote* getNote(int32_t index) const {
        return melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }
    // Searches only what the view shows now. A representation found before a draw() may have been
    // replaced by it, so look it up again after each gesture.
    ZTDisplayRep* find(int32_t noteIndex, ZTRepresentationType type = SXEditorNoteRepType) const {
        return view->getCurrentRepresentation()->findSubRepresentation(getNote(noteIndex), type);
    }
    /// On the screen; the fractions are those of its width and its height.
    platform::PixelPoint placeOf(ZTDisplayRep* representation, float x = 0.5F, float y = 0.5F) const {
        // With bounds that begin at 100 and are 40 wide, an x of 0.25 gives 110. Fractions below 0
        // or above 1 reach places outside the representation.
        const ZKRect bounds = representation->getBounds();
        return placeAt({bounds.x + bounds.width * x, bounds.y + bounds.height * y});
    }
    platform::PixelPoint placeAt(ZKPoint point) const {
        const ZKPoint place = view->convertPointToScreen(point);
        // The cast cuts off the fraction, so the pixel can lie up to one short of the exact place.
        // This matters when aiming at narrow handles.
        return {static_cast<int>(place.x), static_cast<int>(place.y)};
    }

    // -- What he does

    void click(platform::PixelPoint place, int clickCount = 1) {
        // Has to come before the press, so that the release is already waiting when the press is
        // handled.
        releaseLater(place);
        desktop.press(place, platform::PointerButton::Left, clickCount);
        draw();
    }
    // The expected alert is held back during the first click, because that click's releaseLater
    // would use up the flag and queue the answer too early. It is set again for the second click,
    // which is the one sent with a click count of 2.
    void doubleClick(platform::PixelPoint place) {
        const bool isAlertExpected = std::exchange(_isAlertExpected, false);
        click(place);
        _isAlertExpected = isAlertExpected;
        click(place, 2);
    }
    /// In steps, from the press to the release. Somebody may look before he lets go.
    void drag(platform::PixelPoint from, int dx, int dy, const std::function<void()>& look = {}) {
        constexpr int steps = 4;
        // Multiplying before dividing makes the last step land exactly on the end: a dx of 10
        // gives 2, 5, 7 and 10.
        for (int step = 1; step <= steps; ++step)
            desktop.later([=, this] { desktop.movePointer({from.x + dx * step / steps, from.y + dy * step / steps}); });
        // Runs after the last move with the button still down. The pointer is then set to the end
        // point once more, so that the release follows a move to that point even if look() moved
        // the pointer.
        if (look)
            desktop.later([=, this] {
                look();
                desktop.movePointer({from.x + dx, from.y + dy});
            });
        releaseLater({from.x + dx, from.y + dy});
        desktop.press(from);
        draw();
    }
    /// All that gestures can change.
    std::string describePhrase() const {
        std::string description;
        const auto add = [&](std::initializer_list<double> values) {
            for (const double value : values) {
                char text[32];
                // The small addition keeps a value just below zero from being printed as
                // "-0.0000": -0.000004 becomes 0.000006 and prints as "0.0000", the same as a true
                // zero.
                std::snprintf(text, sizeof text, "%.4f ", value + 0.00001);
                description += text;
            }
            description += "\n";
        };
        for (SXBarTimeDefinition* bars : ZKEach<SXBarTimeDefinition>(phrase->getTimeTrack()->getBarPositions()))
            add({bars->getExternalTime(), bars->getTempo()});
        for (SXMelody* shownMelody : ZKEach<SXMelody>(phrase->getMelodiesWithNotes()))
            for (SXMelodyNote* note : ZKEach<SXMelodyNote>(shownMelody->getMelodyNotes()))
                add({note->getStartTime(), note->getTimeAnchorPlayTime(), note->getEndTime(), note->getPitch(),
                     note->getAmplitude(), note->getFormant(), note->getPitchTransition(), note->getFormantTransition(),
                     note->getAmpTransition(), note->getNoteCurveAlignRate(), note->getNoteCurveWideAlignRate(),
                     note->getQuantizeRatio(), note->getPitchDetectCorrection(), note->getAssignCorrection(),
                     note->getTimeHandle()->getManualEditedSpeedAngle(), double(note->isMuted()),
                     double(note->wantsPitchTransition()), double(note->getCurrentScorePositionQuanta())});
        return description;
    }
    /// Answers what the alert said that came with it.
    template <class Act>
    std::string answerAlertOf(Act act) {
        // The flag is used up by the first release or typed value within act(). If act() does
        // neither, it stays set and the next gesture queues the answer instead.
        _isAlertExpected = true;
        act();
        // Empties the stored text as well, so that a later call without an alert returns an empty
        // string and not the old message.
        return std::exchange(_alertText, {});
    }
    /// As a field does whose number was typed.
    void type(const char* actionName, float value) {
        // Queued before the action, since the alert comes up while the action is being performed.
        answerAlertLater();
        view->performActionWithValue(ZKAction::actionWithName(ZKString::createWithCString(actionName)), value, nullptr);
    }
    void undo() {
        phrase->getUndoManager()->undo();
        draw();
    }
    // The whole menu item, with the word "Undo" in front of the name of the step.
    std::string getUndoTitle() const { return phrase->getUndoManager()->getUndoMenuItemTitle()->getUTF8String(); }

    SampleRecordings recordings;
    // Declared before the phrase and the views, so that it is made before them and its reference
    // is released after theirs.
    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SXArrangement> phrase = ZKNew<SXArrangement>();
    // Held without a ZKRef. It comes from the first track of the phrase and is set in the
    // constructor.
    SXMelody* melody = nullptr;
    SampleHost host;
    ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    ZKRef<SampleEditorView> view = ZKNew<SampleEditorView>();

private:
    // The answer is queued behind the release, because letting go is what can bring up the alert.
    void releaseLater(platform::PixelPoint place) {
        desktop.later([=, this] { desktop.release(place); });
        answerAlertLater();
    }
    void answerAlertLater() {
        // Taking the flag back at once gives one answer for each expected alert. Without the flag
        // nothing is queued, so an unexpected alert isn't answered here.
        if (std::exchange(_isAlertExpected, false))
            desktop.later([this] {
                // Expects the alert to be the first of the open windows. The text has to be read
                // before OK is pressed, as the alert is gone afterwards.
                _alertText = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
                pressButton(desktop, "OK");
            });
    }

    std::string _alertText;
    bool _isAlertExpected = false;
};
