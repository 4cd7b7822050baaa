// All tracks at once, and what a developer tries out.

#include "Common/Application/Actions/SXApplicationActions.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

using App = SXSonopticApplication;

// The start value goes unchanged to duplicateAllMelodies. Three entries share this code and differ
// only in that number: -1, 0 and 2. A further way of duplicating needs one more entry and no new
// function.
template <int32_t octaveStart>
void duplicateTracks(App& app) {
    app.duplicateAllMelodies(octaveStart);
}

} // namespace

// Every entry carries ZKAlways, so the table itself holds nothing back when no melody or
// arrangement is open. A handler added here has to check for what it needs on its own.
const SXApplicationActions& SXGetTrackActions() {
    static const SXApplicationActions actions = {
        {"SXSetAllNotesToAveragePositionAction",
         [](App& app) {
             // The action can arrive without a current melody, because its entry sets no
             // condition. It then does nothing.
             if (SXMelody* melody = app.getCurrentMelody())
                 melody->setAllNotesToAveragePosition();
         },
         ZKAlways},
        {"SXEmptyAllTracksAction", &App::emptyAllTracks, ZKAlways},
        {"SXDuplicateAllMelodiesAction", duplicateTracks<-1>, ZKAlways},
        {"SXDuplicateAllMelodiesActionWithOctaving", duplicateTracks<0>, ZKAlways},
        {"SXDuplicateAllMelodiesActionWith12StringType", duplicateTracks<2>, ZKAlways},
        {"SXTakeMelodyDetectSoundfileParametersFromSourceWavesAction", &App::takeDetectionParametersFromSourceWaves,
         ZKAlways},
        {"SXGenerateTransformationFilterAction", &App::generateTransformationFilter, ZKAlways},
        {"SXGenerateTransformationFilterFromNoteAction", &App::generateTransformationFilterFromNote, ZKAlways},
        {"SXGenerateTransformationFilterUsingPhasesAction", &App::generateTransformationFilterUsingPhases, ZKAlways},
        {"SXOpenTransformationFilterAction", &App::openTransformationFilter, ZKAlways},
        {"SXOpenTransformationFilterForAllAction", &App::openTransformationFilterForAll, ZKAlways},
        {"SXSaveTransformationFilterAction", &App::saveTransformationFilter, ZKAlways},
        {"SXRepeatTestDetectionAction", [](App&) {}, ZKAlways},
        {"SXSourceWaveTestAction", [](App&) {}, ZKAlways},
        {"SXTestTestParameterValueAndIndexAction", [](App&) {}, ZKAlways},
    };
    return actions;
}
