#include "Common/Application/Actions/SXApplicationActions.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "ZKFoundation/ZKFoundation.h"

const SXApplicationActions& SXGetApplicationActions() {
    static const SXApplicationActions actions = {&SXGetSettingActions(),
                                                 &SXGetMidiInputActions(),
                                                 &SXGetPlayActions(),
                                                 &SXGetSynchronisationActions(),
                                                 &SXGetTempoRecordingActions(),
                                                 &SXGetNoteActions(),
                                                 &SXGetTimeTrackActions(),
                                                 &SXGetTrackActions(),
                                                 &SXGetDetectionActions(),
                                                 &SXGetPanelActions(),
                                                 &SXGetHelpActions(),
                                                 &SXGetDocumentActions(),
                                                 &SXGetViewActions()};
    return actions;
}

void SXSonopticApplication::performAction(ZKAction* action) {
    if (!SXGetApplicationActions().perform(this, action))
        Inherited::performAction(action);
}

bool SXSonopticApplication::validateAction(ZKString* actionName) {
    const std::optional<bool> isEnabled = SXGetApplicationActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

// -- What views do. They find it themselves; here it only is always enabled.

const SXApplicationActions& SXGetViewActions() {
    static const SXApplicationActions actions = {
        {"SXTakeQuantizeSizeAction", nullptr, ZKAlways},
        {"SXTakeSnapModeAction", nullptr, ZKAlways},
        {"SXToggleHumanizeNotesOnVoiceCopyAction", nullptr, ZKAlways},
        {"SXInvertNotesPitchRangeAction", nullptr, ZKAlways},
        {"SXZeroNotesPitchRangeAction", nullptr, ZKAlways},
        {"SXCompressNotesPitchRangeAction", nullptr, ZKAlways},
        {"SXExpandNotesPitchRangeAction", nullptr, ZKAlways},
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
