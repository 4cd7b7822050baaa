/*
 * Decides who carries out an action that has come to the application, and whether it is enabled.
 * The joined table of all subjects is asked first, then the current song, then the commands of the
 * note view, and the inherited method takes what none of them knows. Performing and validating
 * keep to the same order, so that both answers come from the same place. Apart from that, actions
 * from devices are let through or held back while the user is asked something, and each action is
 * sorted by what it does to documents.
 */
#include "Common/Application/Actions/SXApplicationActions.h"

#include "Common/Application/Actions/SXCommand.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Scripting/SXScriptParameters.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"

#include <string_view>
#include <unordered_map>

// Built at the first call from the addresses of the subjects' tables. Each of these functions
// therefore has to return a table that lasts, not one made for the call.
const SXApplicationActions& SXGetApplicationActions() {
    static const SXApplicationActions actions = {&SXGetSettingActions(),
                                                 &SXGetMidiInputActions(),
                                                 &SXGetPlayActions(),
                                                 &SXGetSynchronisationActions(),
                                                 &SXGetTempoRecordingActions(),
                                                 &SXGetTrackActions(),
                                                 &SXGetDetectionActions(),
                                                 &SXGetPanelActions(),
                                                 &SXGetHelpActions(),
                                                 &SXGetDocumentActions(),
                                                 &SXGetViewActions()};
    return actions;
}

namespace {

/// The current song, if the command is for songs. It comes this far from windows without one, as the Tune Depot.
SXArrangementDocument* findDocumentForAction(const SXCurrentWork* work, ZKString* actionName) {
    // Null has two meanings here: the name is not for songs, or no song is open. The callers don't
    // tell them apart and go on to the note view's commands in both cases.
    return SXArrangementDocument::hasAction(actionName) ? work->getCurrentDocument() : nullptr;
}

} // namespace

// From a device. A song may play on while the user is asked something, and only the rest has to wait for his answer.
void SXSonopticApplication::sendAction(ZKAction* action) {
    // The first test is needed because two null windows would compare equal, and the application
    // would seem to be asking whenever no window is open.
    const bool isAsking = getModalWindow() && getModalWindow() == getActivityWindow();
    // Goes straight to performAction and so past the inherited sendAction, which gets everything
    // else. SXIsPlayCommand keeps the list of names that may do this.
    if (isAsking && SXIsPlayCommand(action->getName()->getCStringView()))
        performAction(action);
    else
        Inherited::sendAction(action);
}

// Whatever isn't named here is for the song, also where a window or a setting would do without.
ZKUseOfDocuments SXSonopticApplication::getUseOfDocuments(ZKAction* action) {
    using Use = ZKUseOfDocuments;
    // Names are matched to the letter. A command that is renamed elsewhere but not here quietly
    // becomes WorksOn, the answer for any name that is missing.
    static const std::unordered_map<std::string_view, Use> uses = {
        {"SetConfigurationParameters", Use::None},
        {"CheckIfAllSoundfilePathsAreValid", Use::None},
        {"CheckIfAllSoundfilesAreReadyToProcess", Use::None},
        {"DetectSoundfile", Use::None},
        {"ProcessSoundfile", Use::None},
        {"ZKOpenScript", Use::None},
        {"ZKTerminateApplication", Use::None},
        {"_ create directoy", Use::None},
        {"RunDefinitionEditorForAllSoundfiles", Use::LetsEdit},
        {"ZKNewDocument", Use::Opens},
        {"ZKOpenDocument", Use::Opens},
        {"SXOpenMelodyDefinitionAction", Use::Opens},
        {"NewArrangementForProcessing", Use::Begins},
        {"AddSoundfileForProcessing", Use::Adds},
        {"RunArrangementForUserEditing", Use::HandsOver},
        {"ZKSaveDocument", Use::Saves},
        {"ZKSaveDocumentAs", Use::Saves},
        {"performRevert", Use::Saves},
        {"ZKCloseDocument", Use::Closes},
        {"ZKCloseDocumentWindow", Use::ClosesWindow},
    };
    const std::string_view name = action->getName()->getCStringView();
    bool isForUser = false;
    // The one action whose use depends on its parameters: the table says None for it, but with
    // shouldAllowUserEditing set it becomes LetsEdit. For other names the flag stays false.
    if (name == "ProcessSoundfile")
        SXScriptParameters(action).take("shouldAllowUserEditing", isForUser);
    const auto use = uses.find(name);
    // The flag goes before the table, or the None entry of ProcessSoundfile would win.
    // SXAddTrackAction, which has no entry, ends as WorksOn.
    return isForUser ? Use::LetsEdit : use == uses.end() ? Use::WorksOn : use->second;
}

// Commands are for the current song and its note view, whichever window has the keyboard.

void SXSonopticApplication::performAction(ZKAction* action) {
    // When the table has dealt with the action, neither the song nor the note view hears of it.
    if (SXGetApplicationActions().perform(this, action))
        return;
    // The reference holds the song while its command runs, even if the command closes it. Without
    // a song for the name, the note view's commands are looked through: an unknown name goes to
    // the inherited method, and a known one does nothing while there is no note view.
    if (const ZKRef<SXArrangementDocument> document = findDocumentForAction(this, action->getName()))
        document->performAction(action);
    else if (!SXZoroView::getCommands().find(action->getName()))
        Inherited::performAction(action);
    else if (SXZoroView* view = getCurrentZoroView())
        view->performActionWithValue(action, 0, nullptr);
}

// Has to ask in the same order as performAction. Otherwise a menu item could be enabled by one and
// carried out by another.
bool SXSonopticApplication::validateAction(ZKString* actionName) {
    // An empty optional means that the table has no say and the search goes on. A false is an
    // answer, and ends it.
    if (const std::optional<bool> isEnabled = SXGetApplicationActions().isEnabled(this, actionName))
        return *isEnabled;
    if (SXArrangementDocument* document = findDocumentForAction(this, actionName))
        return document->validateAction(actionName);
    if (!SXZoroView::getCommands().find(actionName))
        return Inherited::validateAction(actionName);
    SXZoroView* view = getCurrentZoroView();
    // Without a note view its commands are disabled, which fits performAction, where they would do
    // nothing. A command on whose state the view's table has no say counts as disabled too.
    return view && SXZoroView::getCommands().isEnabled(view, actionName).value_or(false);
}

// -- What views do. They find it themselves; here it only is enabled.

const SXApplicationActions& SXGetViewActions() {
    using App = SXSonopticApplication;
    // These conditions are asked again at each validation, as the current note view may change or
    // be missing. Without one the answer is false.
    constexpr auto hasNotesToEdit = [](App& app) {
        SXZoroView* view = app.getCurrentZoroView();
        return view && view->hasNotesToEdit();
    };
    constexpr auto isDefining = [](App& app) {
        const SXZoroView* view = app.getCurrentZoroView();
        return view && view->isDefinitionView();
    };
    // The half puts the value midway between two whole numbers, so that rounding down gives the
    // tag again even if the float is slightly off: tag 2 is sent as 2.5 and comes back as 2. The
    // action is always enabled, so the missing view has to be caught here.
    constexpr auto choosePlayAlgorithm = [](App& app, ZKAction* action) {
        if (SXZoroView* view = app.getCurrentZoroView())
            view->performActionWithValue(action, static_cast<float>(action->getTag()) + 0.5F, nullptr);
    };
    // Static, since the caller gets a reference and SXGetApplicationActions keeps the address.
    static const SXApplicationActions actions = {
        {"SXSelectPlayAlgorithmAction", choosePlayAlgorithm, ZKAlways},
        {"SXSetMidiSendToolAction", nullptr, isDefining},
        {"SXCorrectPitchAction", nullptr, hasNotesToEdit},
        {"SXApplyCorrectPitchAction", nullptr, hasNotesToEdit},
        {"SXQuantizeTempoAction", nullptr, hasNotesToEdit},
        {"SXApplyQuantizeTempoAction", nullptr, hasNotesToEdit},
        {"SXTakeQuantizeSizeAction", nullptr, ZKAlways},
        {"SXTakeSnapModeAction", nullptr, ZKAlways},
        {"SXToggleHumanizeNotesOnVoiceCopyAction", nullptr, ZKAlways},
        {"SXSelectNextNoteAction", nullptr, ZKAlways},
        {"SXSelectNextNoteExtendingAction", nullptr, ZKAlways},
        {"SXSelectPreviousNoteAction", nullptr, ZKAlways},
        {"SXSelectPreviousNoteExtendingAction", nullptr, ZKAlways},
        {"SXSelectAndPlayNextNoteAction", nullptr, ZKAlways},
        {"SXSelectAndPlayPreviousNoteAction", nullptr, ZKAlways},
        {"SXScrollToCurrentPositionAction", nullptr, ZKAlways},
        {"SXPlayDetectedPitchAction", nullptr, ZKAlways},
        {"SXPlayOriginalAction", nullptr, ZKAlways},
        {"SXPlaySelectionAction", nullptr, ZKAlways},
        {"SXHarmonizeHarmonyTargetTracksAction", nullptr, ZKAlways},
        {"SXGenerateHarmonyTrackFromHarmonySourceTracksAction", nullptr, ZKAlways},
        {"ZKZoomToViewSize", nullptr, ZKAlways},
        {"ZKMoveDown", nullptr, ZKAlways},
        {"ZKMoveUp", nullptr, ZKAlways},
        {"ZKMoveLeft", nullptr, ZKAlways},
        {"ZKMoveRight", nullptr, ZKAlways},
    };
    return actions;
}
