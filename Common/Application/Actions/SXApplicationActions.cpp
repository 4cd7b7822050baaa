#include "Common/Application/Actions/SXApplicationActions.h"

#include "Common/Application/Actions/SXCommand.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Scripting/SXScriptParameters.h"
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

using Use = ZKDocumentsOfScript::Use;

Use getUseOfDocument(std::string_view name) {
    const auto isAmong = [=](std::initializer_list<std::string_view> names) {
        return std::ranges::find(names, name) != names.end();
    };
    if (isAmong({"ZKNewDocument", "ZKOpenDocument", "NewArrangementForProcessing", "SXOpenMelodyDefinitionAction"}))
        return Use::Opens;
    if (isAmong({"ZKSaveDocument", "ZKSaveDocumentAs", "performRevert", "ZKCloseDocument", "ZKCloseDocumentWindow"}))
        return Use::Finishes;
    const bool isForFiles =
        isAmong({"SetConfigurationParameters", "CheckIfAllSoundfilePathsAreValid",
                 "CheckIfAllSoundfilesAreReadyToProcess", "RunDefinitionEditorForAllSoundfiles", "DetectSoundfile",
                 "ProcessSoundfile", "ZKOpenScript", "ZKTerminateApplication", "_ create directoy"});
    return isForFiles ? Use::None : Use::WorksOn;
}

bool letsUserEdit(ZKAction* action) {
    const std::string_view name = action->getName()->getCStringView();
    bool isWanted = name == "RunArrangementForUserEditing" || name == "RunDefinitionEditorForAllSoundfiles";
    if (name == "ProcessSoundfile")
        SXScriptParameters(action).take("shouldAllowUserEditing", isWanted);
    return isWanted;
}

} // namespace

// Where the user has closed the song of a script, or the script has left it out, the current one is another.
bool SXSonopticApplication::prepareScriptAction(ZKAction* action, ZKDocumentsOfScript& documents) {
    const std::string_view name = action->getName()->getCStringView();
    const bool closes = name.starts_with("ZKCloseDocument");
    const bool runsArrangement = name == "RunArrangementForUserEditing";
    const bool isForArrangement = runsArrangement || name == "AddSoundfileForProcessing";
    const Use use = isForArrangement && _scripting.arrangement ? Use::None : getUseOfDocument(name);
    const bool needsDocument = isForArrangement || use == Use::WorksOn || use == Use::Finishes;
    if (letsUserEdit(action))
        documents.userEdits(); // also where it has been done before
    if ((needsDocument && documents.isLeftOut()) || (isForArrangement && _scripting.skipsArrangement)) {
        if (closes || runsArrangement) {
            documents.closeLeftOut();
            _scripting.skipsArrangement = false;
        }
        return false;
    }
    if (use == Use::Finishes && documents.isFinished())
        return false;
    if (closes)
        documents.willClose();
    if ((needsDocument && documents.isLost()) || (use == Use::WorksOn && documents.hasClosedTooMuch())) {
        if (!closes)
            ZKActionQueue::endScriptOfAction(ZKLocalizedString("The document has been closed.", "Application"));
        return false;
    }
    if (use == Use::Opens && !getArrangementOfScript())
        _scripting.arrangement = nullptr; // what is added next is for the new document
    documents.prepareFor(use);
    return true;
}

// Commands are for the current song and its note view, whichever window has the keyboard.

void SXSonopticApplication::performAction(ZKAction* action) {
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
