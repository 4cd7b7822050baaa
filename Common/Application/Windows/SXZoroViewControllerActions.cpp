/*
 * Turns the names of actions into calls on the note view, the panels and the inspectors.
 * performAction offers an action to the logic first, then to the table of getActions, and at last
 * to the inherited responder. validateAction asks the same table, so one entry settles both what a
 * name does and when it is enabled. Tempo and signature changes take their bar position from the
 * action's user info. Correcting a definition takes more steps: the melody must have notes, and
 * none of its source waves may be in use for a definition elsewhere.
 */
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/Documents/SXPanelServices.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Application/Windows/SXZoroViewControllerLogic.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

namespace {

/// The bar position that a control is about. Null stands for that of the play position.
SXBarTimeDefinition* getBarPosition(ZKAction* action) {
    return action->getUserInfo()->getObjectForKey<SXBarTimeDefinition>("barTimeDefinition"_zk);
}

} // namespace

// Made at the first call and shared by the windows. The handlers use _zoroView without a test,
// since performAction comes here only with a view. Two names can lead to one handler, as those of
// the transport bar and the plain ones do for tempo and signature.
const ZKActionTable<SXZoroViewController>& SXZoroViewController::getActions() {
    using Controller = SXZoroViewController;
    constexpr auto takeNumerator = [](Controller& controller, ZKAction* action) {
        controller._zoroView->setSignatureNumerator(getBarPosition(action), action->getIntValue());
    };
    constexpr auto takeDenominator = [](Controller& controller, ZKAction* action) {
        controller._zoroView->setSignatureDenominator(getBarPosition(action), action->getIntValue());
    };
    // validateAction asks this too, and does not look for a view beforehand, so the test for one
    // has to stand here.
    constexpr auto showsEditor = [](Controller& controller) {
        return controller._zoroView && controller._zoroView->isMemberOfClassWithName("SXEditorView"_zk);
    };
    static const ZKActionTable<Controller> actions = {
        {"SXApplyCorrectPitchAction",
         [](Controller& controller) {
             SXPanelServices::get()->applyEditAssistant(SXPanelServices::CorrectPitch, controller._zoroView);
         }},
        {"SXApplyQuantizeTempoAction",
         [](Controller& controller) {
             SXPanelServices::get()->applyEditAssistant(SXPanelServices::QuantizeTime, controller._zoroView);
         }},
        {"SXCorrectPitchAction",
         [](Controller& controller) {
             SXPanelServices::get()->openEditAssistant(SXPanelServices::CorrectPitch, controller._zoroView);
         }},
        {"SXQuantizeTempoAction",
         [](Controller& controller) {
             SXPanelServices::get()->openEditAssistant(SXPanelServices::QuantizeTime, controller._zoroView);
         }},
        {"SXToggleShowMidiIOAction",
         [](Controller& controller) { controller.toggleViewController("SXInspectorMidiSend"_zk); }, ZKAlways},
        {"SXToggleShowAlgorithmAction",
         [](Controller& controller) { controller.toggleViewController("SXInspectorPlayAlgo"_zk); }, ZKAlways},
        {"SXToggleShowScoreNotesAction", nullptr, ZKAlways}, // subclasses perform it
        {"GMToggleQuantizeAction", &Controller::toggleBeatSnap, ZKAlways},
        {"SXTransportBarSetTempoAction", &Controller::takeTempo},
        {"SXTakeTempoAction", &Controller::takeTempo},
        {"SXTransportBarSetNumeratorAction", takeNumerator},
        {"SXTakeSignatureNumAction", takeNumerator},
        {"SXTransportBarSetDenominatorAction", takeDenominator},
        {"SXTakeSignatureDenomAction", takeDenominator},
        {"SXToggleIsNoteAdaptionToTempoActiveAction",
         [](Controller& controller) {
             controller._zoroView->toggleNoteAdaptionToTempo();
             // The check mark in the menu is read from the document by updateControls, which this
             // call leads to.
             controller.updateInspectors(true);
         },
         ZKAlways},
        {"SXSetNoteAdaptionToTempoActiveAction",
         [](Controller& controller, ZKAction* action) {
             // Values above zero switch it on, zero and negative ones off.
             controller._zoroView->setNoteAdaptionToTempoActive(action->getIntValue() > 0);
         }},
        {"SXToggleCorrectDefinitionToolAction", &Controller::toggleDefinitionCorrection, showsEditor},
    };
    return actions;
}

void SXZoroViewController::performAction(ZKAction* action) {
    // The logic answers true for its three names even when the button concerned is missing, so
    // those never reach the table.
    if (_logic && _logic->performAction(action, _zoroView)) {
        // A new grid changes the checked menu item and the picture on the button, and both are set
        // by updateControls.
        if (action->getName()->isEqualToCString("SXTakeQuantizeSizeAction"))
            updateInspectors(true);
        return;
    }
    // What the table does not perform goes on to the inherited class. Without a view the table is
    // passed over altogether.
    if (!_zoroView || !getActions().perform(this, action))
        Inherited::performAction(action);
}

bool SXZoroViewController::validateAction(ZKString* actionName) {
    // An empty result means that the table does not know the name. That differs from false: an
    // action that is known but disabled is not offered to the inherited class.
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

void SXZoroViewController::toggleViewController(ZKString* classname) {
    setShowsViewController(classname, !isShowingViewController(classname));
}

/// Seconds have no beats.
void SXZoroViewController::toggleBeatSnap() {
    if (_zoroView->getTimeDisplayMode() != SXZoroView::Seconds)
        _zoroView->setBeatSnapActive(!_zoroView->isBeatSnapActive());
    updateInspectors(true);
}

// While the user still drags the number, a tempo that does not work is not worth a message.
void SXZoroViewController::takeTempo(ZKAction* action) {
    // A control of another kind gives null here and counts as not being dragged, so its tempo may
    // bring up a message.
    auto* field = ZKCast<ZKTextField>(action->getControl());
    const bool isDragging = field && field->isDraggingValue();
    _zoroView->changeTempo(action->getFloatValue(), getBarPosition(action), true, !isDragging);
}

// -- Correcting what was detected

void SXZoroViewController::toggleDefinitionCorrection() {
    // The static_cast below rests on this test.
    if (!_zoroView->isMemberOfClassWithName("SXEditorView"_zk))
        return;
    // Held, as is the melody, across the alert that isDefinedElsewhere may run.
    const ZKRef<SXEditorView> view = static_cast<SXEditorView*>(_zoroView.get());
    if (view->isCorrectingDefinition()) {
        view->endDefinitionCorrection();
    } else {
        const ZKRef<SXMelody> melody = view->getCurrentMelody();
        // isDefinedElsewhere stands last because it can show an alert, which would be of no use
        // where the first two tests already decide.
        if (!melody || melody->getMelodyNotes()->getCount() == 0 || isDefinedElsewhere(melody))
            return;
        view->beginDefinitionCorrection();
    }
}

// Answers true after it has told the user, so the caller has only to stop. The first wave in
// conflict ends the search: one alert is shown, however many are taken.
bool SXZoroViewController::isDefinedElsewhere(SXMelody* melody) {
    // The format is translated first and then filled with the last part of the path. A wave
    // without a path gets an empty name.
    const auto refuse = [](const char* format, SXSourceWave* sourceWave) {
        ZKFilePath* path = sourceWave->getSoundFilePath();
        ZKApplication::getApplication()->runAlertPanel(
            ZKLocalizedString("Correct Detection", "Melody"),
            ZKString::createWithFormatString(ZKLocalizedString(format, "Melody"),
                                             path ? path->getLastPathComponent() : ""_zk));
        return true;
    };
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(ZKList::createWithList(melody->getSourceWaves()))) {
        // Asked before the other editors, so a wave that is found in both places is refused with
        // this message.
        if (SXDefArrangementDocument::findForSourceWave(sourceWave))
            return refuse("The SXD File for %@ is already open in a Definition Editor!", sourceWave);
        if (SXEditorController::findDefiningSourceWave(sourceWave))
            return refuse("The SXD File for %@ is already in Definition State in another Editor!", sourceWave);
    }
    return false;
}
