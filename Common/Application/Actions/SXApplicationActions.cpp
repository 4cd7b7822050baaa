#include "Common/Application/Actions/SXApplicationActions.h"

#include "Common/Application/Actions/SXCommand.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"

#include <algorithm>
#include <string_view>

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
    return SXArrangementDocument::hasAction(actionName) ? work->getCurrentDocument() : nullptr;
}

} // namespace

// From a device. A song may play on while the user is asked something, and only the rest has to wait for his answer.
void SXSonopticApplication::sendAction(ZKAction* action) {
    const bool isAsking = getModalWindow() && getModalWindow() == getActivityWindow();
    if (isAsking && SXIsPlayCommand(action->getName()->getCStringView()))
        performAction(action);
    else
        Inherited::sendAction(action);
}

namespace {

/// Scripts do the rest with files, or to get another document.
bool needsDocument(std::string_view name, bool skipsArrangement) {
    if (name == "AddSoundfileForProcessing" || name == "RunArrangementForUserEditing")
        return !skipsArrangement;
    static constexpr std::string_view others[] = {"SetConfigurationParameters",
                                                  "CheckIfAllSoundfilePathsAreValid",
                                                  "CheckIfAllSoundfilesAreReadyToProcess",
                                                  "RunDefinitionEditorForAllSoundfiles",
                                                  "DetectSoundfile",
                                                  "ProcessSoundfile",
                                                  "NewArrangementForProcessing",
                                                  "SXOpenMelodyDefinitionAction",
                                                  "ZKNewDocument",
                                                  "ZKOpenDocument",
                                                  "ZKOpenScript",
                                                  "ZKTerminateApplication",
                                                  "_ create directoy"};
    return std::ranges::find(others, name) == std::end(others);
}

/// Nothing is left to do where it has been closed already.
bool closesDocument(ZKAction* action) {
    const std::string_view name = action->getName()->getCStringView();
    return name == "ZKCloseDocument" || name == "ZKCloseDocumentWindow";
}

/// Null where the action is not of a script, or has a document.
ZKActionQueue* findScriptWithoutDocument(const ZKAction* action) {
    ZKActionQueue* queue = ZKActionQueue::getActingQueue();
    return queue && queue->getCurrentAction() == action && queue->hasLostDocument() ? queue : nullptr;
}

} // namespace

// Commands are for the current song and its note view, whichever window has the keyboard. Where the user has closed the
// song of a script, or the script has left it out, the current one is another.

void SXSonopticApplication::performAction(ZKAction* action) {
    const ZKActionQueue* script = findScriptWithoutDocument(action);
    if (script && needsDocument(action->getName()->getCStringView(), _scripting.skipsArrangement)) {
        if (!script->hasLeftOutDocument() && !closesDocument(action))
            ZKActionQueue::endScriptOfAction(ZKLocalizedString("The document has been closed.", "Application"));
        return;
    }
    if (SXGetApplicationActions().perform(this, action))
        return;
    if (const ZKRef<SXArrangementDocument> document = findDocumentForAction(this, action->getName()))
        document->performAction(action);
    else if (!SXZoroView::getCommands().find(action->getName()))
        Inherited::performAction(action);
    else if (SXZoroView* view = getCurrentZoroView())
        view->performActionWithValue(action, 0, nullptr);
}

bool SXSonopticApplication::validateAction(ZKString* actionName) {
    if (const std::optional<bool> isEnabled = SXGetApplicationActions().isEnabled(this, actionName))
        return *isEnabled;
    if (SXArrangementDocument* document = findDocumentForAction(this, actionName))
        return document->validateAction(actionName);
    if (!SXZoroView::getCommands().find(actionName))
        return Inherited::validateAction(actionName);
    SXZoroView* view = getCurrentZoroView();
    return view && SXZoroView::getCommands().isEnabled(view, actionName).value_or(false);
}

// -- What views do. They find it themselves; here it only is enabled.

const SXApplicationActions& SXGetViewActions() {
    using App = SXSonopticApplication;
    constexpr auto hasNotesToEdit = [](App& app) {
        SXZoroView* view = app.getCurrentZoroView();
        return view && view->hasNotesToEdit();
    };
    constexpr auto isDefining = [](App& app) {
        const SXZoroView* view = app.getCurrentZoroView();
        return view && view->isDefinitionView();
    };
    constexpr auto choosePlayAlgorithm = [](App& app, ZKAction* action) {
        if (SXZoroView* view = app.getCurrentZoroView())
            view->performActionWithValue(action, static_cast<float>(action->getTag()) + 0.5F, nullptr);
    };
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
