/*
 * Looks up what the application does for an action by its name, and falls back on the inherited
 * behaviour where a table has no answer. The tables of all subjects are merged into one map at the
 * first lookup. Performing and validating both go through find, but each falls back on its own, so
 * an entry may enable an action without performing it.
 */
#include "Common/Application/Actions/SXApplicationAction.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <unordered_map>

// The map is built once, at the first call, and is kept until the process ends. It holds views of
// the names and pointers to the entries, so every table has to have static storage.
const SXApplicationAction* SXApplicationAction::find(ZKString* name) {
    static const auto* const actions = [] {
        auto* all = new std::unordered_map<std::string_view, const SXApplicationAction*>;
        // emplace keeps what is there already: a name in two tables belongs to the subject that
        // comes first in this list.
        for (const SXApplicationActions subject :
             {SXGetSettingActions(), SXGetMidiInputActions(), SXGetPlayActions(), SXGetSynchronisationActions(),
              SXGetTempoRecordingActions(), SXGetNoteActions(), SXGetTimeTrackActions(), SXGetTrackActions(),
              SXGetDetectionActions(), SXGetPanelActions(), SXGetHelpActions(), SXGetDocumentActions(),
              SXGetViewActions()})
            for (const SXApplicationAction& action : subject)
                all->emplace(action.name, &action);
        return all;
    }();
    // A null name counts as unknown and never reaches the map.
    const auto found = name ? actions->find(name->getUTF8String()) : actions->end();
    return found == actions->end() ? nullptr : found->second;
}

// An entry without a function is treated like an unknown name and goes on to the inherited method.
// One with doNothing ends here instead.
void SXSonopticApplication::performAction(ZKAction* action) {
    const SXApplicationAction* own = SXApplicationAction::find(action->getName());
    if (own && own->perform)
        own->perform(*this, *action);
    else
        Inherited::performAction(action);
}

// ZKMoveUp shows the difference from performAction: its entry answers true here, while performing
// it is left to the inherited method.
bool SXSonopticApplication::validateAction(ZKString* actionName) {
    const SXApplicationAction* own = SXApplicationAction::find(actionName);
    return own && own->isEnabled ? own->isEnabled(*this) : Inherited::validateAction(actionName);
}

// -- What views do. They find it themselves; here it only is always enabled.

SXApplicationActions SXGetViewActions() {
    constexpr auto always = SXApplicationAction::always;
    // Static, because the span that is returned and the pointers in the map of find outlive this
    // call.
    static constexpr SXApplicationAction actions[] = {
        {"SXTakeQuantizeSizeAction", nullptr, always},
        {"SXTakeSnapModeAction", nullptr, always},
        {"SXToggleHumanizeNotesOnVoiceCopyAction", nullptr, always},
        {"SXInvertNotesPitchRangeAction", nullptr, always},
        {"SXZeroNotesPitchRangeAction", nullptr, always},
        {"SXCompressNotesPitchRangeAction", nullptr, always},
        {"SXExpandNotesPitchRangeAction", nullptr, always},
        {"SXSelectNextNoteAction", nullptr, always},
        {"SXSelectNextNoteExtendingAction", nullptr, always},
        {"SXSelectPreviousNoteAction", nullptr, always},
        {"SXSelectPreviousNoteExtendingAction", nullptr, always},
        {"SXSelectAndPlayNextNoteAction", nullptr, always},
        {"SXSelectAndPlayPreviousNoteAction", nullptr, always},
        {"SXScrollToCurrentPositionAction", nullptr, always},
        {"SXPlayDetectedPitchAction", nullptr, always},
        {"SXPlayOriginalAction", nullptr, always},
        {"SXPlaySelectionAction", nullptr, always},
        {"SXHarmonizeHarmonyTargetTracksAction", nullptr, always},
        {"SXGenerateHarmonyTrackFromHarmonySourceTracksAction", nullptr, always},
        {"ZKZoomToViewSize", nullptr, always},
        {"ZKMoveDown", nullptr, always},
        {"ZKMoveUp", nullptr, always},
        {"ZKMoveLeft", nullptr, always},
        {"ZKMoveRight", nullptr, always},
    };
    return actions;
}
