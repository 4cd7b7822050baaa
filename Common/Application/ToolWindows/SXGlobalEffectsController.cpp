/*
 * Shows and changes the offsets of pitch, formant and play tempo, for the current arrangement or,
 * without the tempo, for the selected melody. A control's action name reaches performAction, which
 * finds its handler in a static table. The handler passes the value on to the application or the
 * melody, and finishEdit then names the undo step and refreshes. A refresh reads the model anew,
 * so the controls are no second store of the offsets; the controller itself remembers only the
 * display mode. The controls exist from openWindow on, and until then a refresh does nothing.
 */
#include "Common/Application/ToolWindows/SXGlobalEffectsController.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Formatters/SXCentFormatter.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(SXGlobalEffectsController);

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "GlobalOffsets"); }

SXSonopticApplication& getApplication() { return *SXSonopticApplication::getApplication(); }

double getTempo(SXArrangement* arrangement) {
    return arrangement->getTimeTrack()->getFirstBarPosition()->getTempo() * arrangement->getArrPlayTempo();
}

// Offsets of single tracks count as something to fix too, so showArrangement asks for them even
// where the arrangement's own offsets are untouched.
bool hasChangedMelody(SXArrangement* arrangement) {
    return std::ranges::any_of(*arrangement->getMelodiesWithNotes(), [](ZKObject* object) {
        const auto* melody = static_cast<SXMelody*>(object);
        return melody->hasPitchRatio() || melody->hasFormantRatio();
    });
}

} // namespace

SXGlobalEffectsController* SXGlobalEffectsController::getSharedController() {
    static SXGlobalEffectsController* const controller = ZKNew<SXGlobalEffectsController>().detach();
    return controller;
}

// The refresh has to come second, since updateFromArrangement returns at once while there is no
// window.
void SXGlobalEffectsController::showPanel() {
    showWindow();
    refreshFromCurrentArrangement();
}

// -- The window

struct SXGlobalEffectsController::Row {
    float y;
    const char* title;
    const char* actionName;
    const char* resetActionName;
    // Pointers to members, so that the table of rows can be constant and addRow can still fill the
    // fields of the controller at hand.
    ZKRef<ZKTextField> SXGlobalEffectsController::*field;
    ZKRef<ZKButton> SXGlobalEffectsController::*resetButton;
};

// A null title or actionName leaves that setting alone: a label passes no action, a text field no
// title. The window must exist already, because the control is put into it here.
template <class Control>
ZKRef<Control> SXGlobalEffectsController::addControl(ZKRect frame, const char* title, const char* actionName) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    if (title)
        control->setTitle(textOf(title));
    if (actionName)
        control->setActionName(ZKString::createStaticWithConstCString(actionName));
    control->setResponder(this);
    getWindow()->addSubview(control);
    return control;
}

// Lays out one line at row.y: the label from 12 to 82, the field from 88 to 198, the reset button
// from 210 to 270. Field and button are stored through the member pointers of the row; the label
// is not needed again.
void SXGlobalEffectsController::addRow(const Row& row) {
    constexpr int32_t atTheRight = 1;
    constexpr int32_t centred = 2;
    constexpr int32_t smallBorder = 4;
    addControl<ZKLabel>({12, row.y, 70, 18}, row.title, nullptr)->setTextAlignment(atTheRight);
    const ZKRef<ZKTextField> field = addControl<ZKTextField>({88, row.y, 110, 18}, nullptr, row.actionName);
    field->setTextAlignment(centred);
    field->setIsContinuous(true);
    field->setDragAndEditEnabled(true);
    this->*row.field = field;
    const ZKRef<ZKButton> resetButton = addControl<ZKButton>({210, row.y, 60, 18}, "Reset", row.resetActionName);
    resetButton->setBorderStyle(smallBorder);
    this->*row.resetButton = resetButton;
}

void SXGlobalEffectsController::openWindow() {
    using Controller = SXGlobalEffectsController;
    static constexpr Row rows[] = {
        {38, "Pitch:", "SXTakeArrangementPitchAction", "SXResetArrangementPitchAction", &Controller::_pitchField,
         &Controller::_pitchResetButton},
        {62, "Formant:", "SXTakeArrangementFormantAction", "SXResetArrangementFormantAction",
         &Controller::_formantField, &Controller::_formantResetButton},
        {86, "Tempo:", "SXTakeArrangementPlayTempoAction", "SXResetArrangementTempoAction", &Controller::_tempoField,
         &Controller::_tempoResetButton},
    };
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable | ZKWindow::Floating | ZKWindow::DoubleBuffered);
    getWindow()->setTitle(textOf("Realtime Play Offsets"));
    getWindow()->setWidthSizable(false);
    getWindow()->setHeightSizable(false);
    getWindow()->setContentSize({282, 144});
    _displayModePopUp = addControl<ZKPopUpButton>({82, 8, 115, 20}, nullptr, "SXTakeDisplayModeAction");
    _displayModePopUp->addItemWithTitle(textOf("Global"));
    _displayModePopUp->addItemWithTitle(textOf("Selected Track"));
    for (const Row& row : rows)
        addRow(row);

    // In cents: 6000 are five octaves, a ratio of 32 upwards and 1/32 downwards. The fields for
    // pitch and formant share the one formatter.
    constexpr float greatestInterval = 6000;
    const ZKRef<SXCentFormatter> cents = ZKNew<SXCentFormatter>();
    cents->setMinValue(-greatestInterval);
    cents->setMaxValue(greatestInterval);
    cents->setPositivePrefix("+"_zk);
    _pitchField->setFormatter(cents);
    _formantField->setFormatter(cents);
    const ZKRef<ZKNumberFormatter> tempo = ZKNew<ZKNumberFormatter>();
    tempo->setPrecision(SXSettings::tempoPrecision.get());
    tempo->setUnit("bpm");
    tempo->setMinValue(SXLowestTempo);
    tempo->setMaxValue(SXHighestTempo);
    _tempoField->setFormatter(tempo);
    _tempoField->setRelativeEditingEnabled(true);
    // Stays visible if no arrangement is open, because updateFromArrangement then returns before
    // it comes to the tempo.
    _tempoField->setFloatValue(60);

    // Made after the fields and the other buttons: updateFromArrangement takes a null _fixButton
    // as the sign that the first opening has not got this far.
    _fixButton =
        addControl<ZKButton>({88, 114, 181, 18}, "Fix to Arrangement", "SXApplyGlobalOffsetsToArrangementAction");
    // Forgets the switch of an earlier opening. If track mode is still on, setDisplayMode then
    // adds one to this window; with the old one still in the field it would add none.
    _globalsSwitch = nullptr;
    setDisplayMode(_isTrackMode);
    // Removed first, so that opening again does not register the controller twice.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKUndoManagerDidPerformNotification"_zk);
}

// Ends the registration made in openWindow before the inherited work, so that a later undo no
// longer calls back into this controller.
void SXGlobalEffectsController::breakResponderChain() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::breakResponderChain();
}

// -- What it shows

void SXGlobalEffectsController::handleNotification(ZKNotification* notification) {
    // An undo changes the model without passing through finishEdit, so the controls have to be
    // read again here.
    if (notification->getName()->isEqualToCString("ZKUndoManagerDidPerformNotification"))
        refreshFromCurrentArrangement();
    else
        Inherited::handleNotification(notification);
}

void SXGlobalEffectsController::refreshFromCurrentArrangement() {
    updateFromArrangement(getApplication().getCurrentArrangement());
}

void SXGlobalEffectsController::updateFromArrangement(SXArrangement* arrangement) {
    if (!getWindow() || !_fixButton) // as it opens, another song may come to the front
        return;
    _displayModePopUp->selectItemAtIndex(_isTrackMode ? 1 : 0);
    // With no arrangement there is nothing to fix or reset. The tempo field keeps its last number,
    // and the two interval fields get 0, which is no valid ratio.
    if (!arrangement) {
        for (ZKButton* button :
             {_fixButton.get(), _pitchResetButton.get(), _formantResetButton.get(), _tempoResetButton.get()})
            button->setIsEnabled(false);
        _pitchField->setFloatValue(0);
        _formantField->setFloatValue(0);
        return;
    }
    if (_isTrackMode)
        showTrack(getApplication().getCurrentMelody());
    else
        showArrangement(arrangement);
    // The tempo belongs to the arrangement alone: in track mode it is still shown but cannot be
    // edited.
    _tempoField->setIsEnabled(!_isTrackMode);
    updateTempoField(arrangement);
}

// Without a melody both fields get 0 and their reset buttons go off. Resetting the tempo and
// fixing concern the whole arrangement, so those buttons stay off in this mode. It needs
// _globalsSwitch, which setDisplayMode makes before it refreshes.
void SXGlobalEffectsController::showTrack(SXMelody* melody) {
    _pitchField->setFloatValue(melody ? melody->getPitchRatio() : 0);
    _formantField->setFloatValue(melody ? melody->getFormantRatio() : 0);
    _pitchResetButton->setIsEnabled(melody && melody->hasPitchRatio());
    _formantResetButton->setIsEnabled(melody && melody->hasFormantRatio());
    _tempoResetButton->setIsEnabled(false);
    _fixButton->setIsEnabled(false);
    _globalsSwitch->setIntValue(melody && melody->takesGlobalOffsets());
}

void SXGlobalEffectsController::showArrangement(SXArrangement* arrangement) {
    constexpr double lowestTempo = 15;
    _pitchField->setFloatValue(arrangement->getArrPitch());
    _formantField->setFloatValue(arrangement->getArrFormant());
    _pitchResetButton->setIsEnabled(arrangement->isPitchChanged());
    _formantResetButton->setIsEnabled(arrangement->isFormantChanged());
    _tempoResetButton->setIsEnabled(arrangement->isTempoChanged());
    // The melodies are searched only when the three tests before them have found nothing.
    const bool isChanged = arrangement->isPitchChanged() || arrangement->isFormantChanged() ||
                           arrangement->isTempoChanged() || hasChangedMelody(arrangement);
    // Besides a change to write, fixing needs a tempo of at least 15 in the first bar: 40 with a
    // play tempo of 0.25 comes to 10 and keeps the button off.
    _fixButton->setIsEnabled(isChanged && getTempo(arrangement) >= lowestTempo);
}

// The field holds beats per minute while the arrangement keeps a factor: getTempo multiplies on
// the way in, and setPlayTempoFromBPM takes the number on the way back.
void SXGlobalEffectsController::updateTempoField(SXArrangement* arrangement) {
    if (getWindow())
        _tempoField->setFloatValue(static_cast<float>(getTempo(arrangement)));
}

// Brings the Globals switch into line with the mode; setting the same mode again adds no second
// one. The mode has to be stored and the switch made before the refresh, because showTrack writes
// to the switch.
void SXGlobalEffectsController::setDisplayMode(bool isTrackMode) {
    _isTrackMode = isTrackMode;
    // The exchange empties the field and keeps the old reference alive until the switch has left
    // its superview.
    if (!isTrackMode && _globalsSwitch)
        std::exchange(_globalsSwitch, nullptr)->removeFromSuperview();
    else if (isTrackMode && !_globalsSwitch)
        _globalsSwitch = addControl<ZKSwitchButton>({207, 8, 90, 20}, "Globals", "SXSetTrackTakesGlobalOffsetsAction");
    refreshFromCurrentArrangement();
}

// -- What it changes

void SXGlobalEffectsController::finishEdit(const char* title) {
    // To be called after the change, since the refresh shows what the model holds by then. Without
    // an arrangement or an undo manager only the naming is left out.
    SXArrangement* arrangement = getApplication().getCurrentArrangement();
    if (ZKUndoManager* undoManager = arrangement ? arrangement->getUndoManager() : nullptr)
        undoManager->setActionName(textOf(title));
    refreshFromCurrentArrangement();
}

// A text that names no interval is 0.
void SXGlobalEffectsController::takePitch(float ratio, Titles titles) {
    SXMelody* melody = getApplication().getCurrentMelody();
    // A refused ratio still refreshes, which puts the model's value back in place of what was
    // typed. The melody matters in track mode only; the arrangement can be changed with none
    // selected.
    if (ratio <= 0 || (_isTrackMode && !melody))
        return refreshFromCurrentArrangement();
    // The ratio 1 transposes nothing, and 1.5 is about 702 cents up. For the arrangement 1 goes
    // through a reset of its own, while a melody takes it like any other ratio.
    if (_isTrackMode)
        melody->setPitchRatioAndUpdateNotes(ratio);
    else if (ratio == 1)
        getApplication().resetArrangementPitch();
    else
        getApplication().setArrangementPitch(ratio);
    finishEdit(_isTrackMode ? titles.forTrack : titles.forAll);
}

// Goes the way of takePitch, except that the arrangement takes the ratio 1 through
// setArrangementFormant like any other, which is also what the reset button sends.
void SXGlobalEffectsController::takeFormant(float ratio, Titles titles) {
    SXMelody* melody = getApplication().getCurrentMelody();
    if (ratio <= 0 || (_isTrackMode && !melody))
        return refreshFromCurrentArrangement();
    if (_isTrackMode)
        melody->_setFormantRatio(ratio);
    else
        getApplication().setArrangementFormant(ratio);
    finishEdit(_isTrackMode ? titles.forTrack : titles.forAll);
}

void SXGlobalEffectsController::takeGlobalsSwitch() {
    // Outside track mode the selected melody is left alone, even if an action still arrives.
    SXMelody* melody = _isTrackMode ? getApplication().getCurrentMelody() : nullptr;
    if (!melody || !_globalsSwitch)
        return;
    melody->_setTakesGlobalOffsets(_globalsSwitch->getIntValue() != 0);
    finishEdit("Track Global Mode Change");
}

void SXGlobalEffectsController::fixOffsets() {
    // The values are the places of the first two buttons in the order in which runAlertPanel gets
    // them, 0 and 1. Any other answer leaves the arrangement as it is.
    enum Answer : int32_t { WholeArrangement, BetweenLocators };
    if (!getApplication().getCurrentArrangement())
        return;
    const int32_t answer = getApplication().runAlertPanel(
        textOf("Fix Play Offsets"),
        textOf("Do you really want to change the arrangement constantly with these "
               "values?"),
        textOf("Change Whole Arrangement"), textOf("Change between Locators"), textOf("No"));
    if (answer != WholeArrangement && answer != BetweenLocators)
        return;
    // One call serves both answers; the argument is true if only the part between the locators is
    // meant.
    getApplication().resetTimeScaleKeepingPosition(answer == BetweenLocators);
    finishEdit("Applying Global Changes");
}

// Built at the first call and shared by all instances, as each entry is given the controller it
// works on. The names must match those that openWindow gives to the controls, or a control finds
// no handler here.
const ZKActionTable<SXGlobalEffectsController>& SXGlobalEffectsController::getActions() {
    using Controller = SXGlobalEffectsController;
    static const ZKActionTable<Controller> actions = {
        {"SXTakeArrangementPitchAction",
         [](Controller& controller) {
             // The titles stand in the order of Titles, first for the arrangement, then for the
             // track; finishEdit looks up their translation.
             controller.takePitch(controller._pitchField->getFloatValue(),
                                  {"Global Pitch change", "Track Pitch change"});
         }},
        {"SXResetArrangementPitchAction",
         [](Controller& controller) {
             // A reset is an edit with the neutral ratio, so the display mode and the undo title
             // are handled as for a typed value.
             controller.takePitch(1, {"Global Pitch reset", "Track Pitch reset"});
         }},
        {"SXTakeArrangementFormantAction",
         [](Controller& controller) {
             controller.takeFormant(controller._formantField->getFloatValue(),
                                    {"Global Formant change", "Track Formant change"});
         }},
        {"SXResetArrangementFormantAction",
         [](Controller& controller) {
             controller.takeFormant(1, {"Global Formant reset", "Track Formant reset"});
         }},
        {"SXTakeArrangementPlayTempoAction",
         [](Controller& controller) {
             // Does not look at the display mode: in track mode the refresh has switched the tempo
             // controls off.
             getApplication().setPlayTempoFromBPM(controller._tempoField->getFloatValue());
             controller.finishEdit("Global Tempo change");
         }},
        {"SXResetArrangementTempoAction",
         [](Controller& controller) {
             getApplication().resetPlayTempo();
             controller.finishEdit("Global Tempo reset");
         }},
        {"SXApplyGlobalOffsetsToArrangementAction", &Controller::fixOffsets},
        {"SXTakeDisplayModeAction",
         [](Controller& controller) { controller.setDisplayMode(controller._displayModePopUp->getIntValue() != 0); }},
        {"SXSetTrackTakesGlobalOffsetsAction", &Controller::takeGlobalsSwitch},
    };
    return actions;
}

// An action that is not in the table goes on to the base class, which would otherwise never get
// it.
void SXGlobalEffectsController::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}
