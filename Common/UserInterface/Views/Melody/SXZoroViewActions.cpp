// How actions find what they do, and those that choose the tool.

#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewNamedAction.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <unordered_map>

namespace {

template <SXNoteTool tool>
void chooseTool(SXZoroView& view, ZKAction& action) {
    view.setTool(tool, action.getName());
}

} // namespace

const SXZoroView::NamedAction* SXZoroView::findAction(ZKString* name) {
    static const auto* const actions = [] {
        auto* all = new std::unordered_map<std::string_view, const NamedAction*>;
        for (const std::span<const NamedAction> subject :
             {getToolActions(), getSoundActions(), getMarkerActions(), getPlaceActions(), getSelectionActions(),
              getPlayActions(), getClipboardActions(), getGroupActions(), getPitchRangeActions()})
            for (const NamedAction& action : subject)
                all->emplace(action.name, &action);
        return all;
    }();
    const std::string text = name ? name->getUTF8String() : std::string();
    auto found = actions->find(text);
    if (found == actions->end() && text.starts_with(numberedMarkerPrefix))
        found = actions->find(numberedMarkerPrefix); // whatever the number
    return found == actions->end() ? nullptr : found->second;
}

void SXZoroView::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    if (name && getIgnoredActionNames()->containsObject(name))
        return;
    const NamedAction* own = findAction(name);
    if (own && (!own->isPassedOn || validateAction(name)))
        own->perform(*this, *action);
    else
        Inherited::performAction(action);
}

bool SXZoroView::validateAction(ZKString* actionName) {
    const NamedAction* own = findAction(actionName);
    return own && own->isEnabled ? own->isEnabled(*this) : Inherited::validateAction(actionName);
}

std::span<const SXZoroView::NamedAction> SXZoroView::getToolActions() {
    static constexpr NamedAction actions[] = {
        {"SXSetSelectToolAction", chooseTool<SXSelectTool>},
        {"SXSetPlayAlgoToolAction", chooseTool<SXPlayAlgoTool>},
        {"SXSetMidiSendToolAction", chooseTool<SXMidiSendTool>},
        {"SXSetEditPitchToolAction", chooseTool<SXEditPitchTool>},
        {"SXSetCorrectDetectedPitchToolAction", chooseTool<SXCorrectDetectedPitchTool>},
        {"SXSetCorrectDefinitionToolAction", chooseTool<SXCorrectDefinitionTool>},
        {"SXSetPitchAlignToolAction", chooseTool<SXPitchAlignTool>},
        {"SXSetPitchWideAlignToolAction", chooseTool<SXPitchWideAlignTool>},
        {"SXSetEditFormantToolAction", chooseTool<SXEditFormantTool>},
        {"SXSetEditAmplitudeToolAction", chooseTool<SXEditAmplitudeTool>},
        {"SXSetEditMuteToolAction", chooseTool<SXEditMuteTool>},
        {"SXSetEditTimeToolAction", chooseTool<SXEditTimeTool>},
        {"SXSetEditQuantizeToolAction", chooseTool<SXEditQuantizeTool>},
        {"SXSetEditTimeStretchToolAction", chooseTool<SXEditTimeStretchTool>},
        {"SXSetEditTimeHandleToolAction", chooseTool<SXEditTimeHandleTool>},
        {"SXSetNoteSeparationToolAction", chooseTool<SXNoteSeparationTool>},
        {"SXSetSegmentSeparationToolAction", chooseTool<SXSegmentSeparationTool>},
        {"SXSetRhythmNoteSeparationToolAction", chooseTool<SXRhythmNoteSeparationTool>},
        {"SXSetEditPitchAssignmentToolAction", chooseTool<SXEditPitchAssignmentTool>},
        {"SXSetCorrectPitchCenterToolAction", chooseTool<SXCorrectPitchCenterTool>},
        {"SXSetEditPitchTransitionToolAction", chooseTool<SXEditPitchTransitionTool>},
        {"SXSetEditFormantTransitionToolAction", chooseTool<SXEditFormantTransitionTool>},
        {"SXSetEditAmpTransitionToolAction", chooseTool<SXEditAmpTransitionTool>},
        {"SXSetEditScoreTimeToolAction", chooseTool<SXEditScoreTimeTool>},
        {"SXSetDefineScoreTimeToolAction", chooseTool<SXDefineScoreTimeTool>},
        {"SXSetAssignScoreNoteToolAction", chooseTool<SXAssignScoreNoteTool>},
        {"SXSetMoveNoteAnchorToolAction", chooseTool<SXMoveNoteAnchorTool>},
        {"SXTogglePreviousToolAction",
         [](SXZoroView& view, ZKAction&) {
             const ZKRef<ZKString> actionName = view._previousToolActionName;
             view.setTool(view._previousTool, actionName);
         }},
        {"ZKToolBoxWillOpen", [](SXZoroView& view, ZKAction&) { view._playPositionLine->toolBoxWillOpen(); }},
        {"ZKToolBoxDidClose", [](SXZoroView& view, ZKAction&) { view._playPositionLine->toolBoxDidClose(); }},
        {"SXShowPlayPositionAction", [](SXZoroView& view, ZKAction&) { view.updatePlayPosition(); }},
    };
    return actions;
}
