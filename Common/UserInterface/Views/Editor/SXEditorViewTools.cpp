// What the tools of the editor show and select, its tool box, and the inspectors that belong to the tools.

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXNoteValue.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

namespace {

using Types = ZTRepresentationTypes;

constexpr ZTRepresentationType separators[] = {SXEditorNoteSeparatorRepType, SXEditorSegmStartSepaRepType,
                                               SXEditorSegmEndSepaRepType};

bool contains(const Types& types, ZTRepresentationType type) { return std::ranges::find(types, type) != types.end(); }

template <size_t count>
bool isOneOf(SXNoteTool tool, const SXNoteTool (&tools)[count]) {
    return std::ranges::find(tools, tool) != std::end(tools);
}

bool worksOnSeparations(SXNoteTool tool) {
    return isOneOf(tool, {SXSelectTool, SXCorrectDefinitionTool, SXNoteSeparationTool, SXSegmentSeparationTool});
}

/// What belongs to a note, as far as the tool changes it.
Types getDetailTypes(SXNoteTool tool) {
    switch (tool) {
    case SXRhythmNoteSeparationTool: return {SXEditorRhythmNoteSeparatorRepType};
    case SXEditFormantTool:
    case SXEditFormantTransitionTool: return {SXEditorNoteFormantRepType, SXEditorNoteFormTransRepType};
    case SXEditAmplitudeTool:
    case SXEditAmpTransitionTool: return {SXEditorNoteAmpTransRepType};
    case SXEditPitchTool:
    case SXEditPitchTransitionTool:
    case SXPitchAlignTool:
    case SXPitchWideAlignTool: return {SXEditorNotePitchTransRepType};
    case SXEditTimeHandleTool: return {SXEditorNoteTimeHandleRepType, SXEditorNoteBackHandleRepType};
    case SXEditTimeTool: return {SXEditorNoteQuantRepType};
    default: return {};
    }
}

Types getSelectableTypes(SXNoteTool tool, bool canEditAssignments) {
    switch (tool) {
    case SXEditAmplitudeTool:
    case SXEditAmpTransitionTool: return {SXEditorNoteAmpTransRepType, SXEditorNoteRepType};
    case SXEditPitchTool:
    case SXEditPitchTransitionTool:
    case SXPitchAlignTool:
    case SXPitchWideAlignTool: return {SXEditorNotePitchTransRepType, SXEditorNoteRepType};
    case SXEditFormantTool: return {SXEditorNoteFormTransRepType, SXEditorNoteRepType, SXEditorNoteFormantRepType};
    case SXEditFormantTransitionTool: return {SXEditorNoteFormTransRepType, SXEditorNoteRepType};
    case SXEditTimeHandleTool:
        return {SXEditorNoteRepType, SXEditorNoteTimeHandleRepType, SXEditorNoteBackHandleRepType};
    case SXEditPitchAssignmentTool: return {canEditAssignments ? SXEditorNoteAssignmentRepType : SXEditorNoteRepType};
    case SXRhythmNoteSeparationTool: return {SXEditorRhythmNoteRepType};
    default: return {SXEditorNoteRepType};
    }
}

/// What lies before and behind the notes.
void arrangeTypes(ZTDisplayRep* representation) {
    const auto bringToFront = [&](ZTRepresentationType type) {
        if (contains(representation->getRepTypes(), type))
            representation->bringRepTypeToFront(type);
    };
    const auto sendToBack = [&](ZTRepresentationType type) {
        if (contains(representation->getRepTypes(), type))
            representation->sendRepTypeToBack(type);
    };
    bringToFront(SXEditorNoteBackHandleRepType);
    bringToFront(SXEditorNoteTimeHandleRepType);
    sendToBack(SXEditorNotePitchTransRepType);
    sendToBack(SXEditorNoteAssignmentRepType);
    sendToBack(SXEditorNoteFormTransRepType);
    sendToBack(SXEditorNoteAmpTransRepType);
    bringToFront(SXEditorNoteFormantRepType);
    sendToBack(SXEditorNoteQuantRepType);
}

} // namespace

// -- What is shown

void SXEditorView::updateRepresentationTypes() {
    const ZKScopeExit end(
        [this, tracked = std::exchange(_tracksRepresentationBounds, false)] { _tracksRepresentationBounds = tracked; });
    for (ZTDisplayRep* representation : _representations)
        if (representation != _currentRepresentation)
            representation->setRepTypes({SXEditorNoteRepType});
    if (_currentRepresentation) {
        _displayedRepresentationTypes = getTypesToShow();
        _currentRepresentation->setRepTypes(_displayedRepresentationTypes);
        arrangeTypes(_currentRepresentation);
    }
    _selectableRepresentationTypes = getSelectableTypes(_tool, canEditAssignments());
    if (worksOnSeparations(_tool) && allowsSeparationEditing())
        _selectableRepresentationTypes.insert(_selectableRepresentationTypes.end(), std::begin(separators),
                                              std::end(separators));
    constexpr ZTRepresentationType details[] = {SXEditorNoteFormantRepType,    SXEditorNotePitchTransRepType,
                                                SXEditorNoteFormTransRepType,  SXEditorNoteAmpTransRepType,
                                                SXEditorNoteAssignmentRepType, SXEditorNoteTimeHandleRepType};
    _showsDetailRepresentations =
        _representations.getCount() > 1 || std::ranges::any_of(details, [this](ZTRepresentationType type) {
            return contains(_displayedRepresentationTypes, type);
        });
}

ZTRepresentationTypes SXEditorView::getTypesToShow() {
    Types types{SXEditorNoteRepType};
    if (allowsSeparationEditing() && (worksOnSeparations(_tool) || SXSettings::alwaysShowsSeparations.get()))
        types.insert(types.end(), std::begin(separators), std::end(separators));
    const SXMelody* melody = getCurrentMelody();
    if (_tool == SXEditPitchTool && canEditAssignments() && _pitchSnapMode != SXPitchModeFree && melody &&
        melody->notesHaveTonalMeaning())
        types.push_back(SXEditorNoteAssignmentRepType);
    const Types details = getDetailTypes(_tool);
    types.insert(types.end(), details.begin(), details.end());
    return types;
}

bool SXEditorView::usesContextCursors() {
    return isOneOf(_tool,
                   {SXSelectTool, SXCorrectDefinitionTool, SXEditPitchTool, SXPitchAlignTool, SXPitchWideAlignTool,
                    SXEditFormantTool, SXEditAmplitudeTool, SXEditTimeTool, SXNoteSeparationTool});
}

// -- When the tool changes

void SXEditorView::toolWillChange(ZTDisplayRep* representation, SXNoteTool oldTool, SXNoteTool newTool) {
    constexpr SXNoteTool toolsForWholeNotes[] = {
        SXEditPitchTool,        SXPitchAlignTool,          SXPitchWideAlignTool,
        SXEditQuantizeTool,     SXEditTimeHandleTool,      SXEditFormantTool,
        SXEditAmplitudeTool,    SXEditPitchTransitionTool, SXEditFormantTransitionTool,
        SXEditAmpTransitionTool};
    _toolChangePrepared = false;
    if (!representation)
        return;
    saveSelection(representation);
    if (oldTool == SXCorrectDefinitionTool && newTool != oldTool)
        showMelodiesAfterCorrection(representation);
    foldPitchCorrections(ZKCast<SXMelody>(representation->getDisplayedItem()));
    if (!isOneOf(newTool, toolsForWholeNotes))
        representation->setSelectsWholeItems(false);
    _toolChangePrepared = true;
}

void SXEditorView::toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) {
    constexpr SXNoteTool toolsForWholeNotes[] = {
        SXEditPitchTool,     SXEditQuantizeTool,        SXEditTimeHandleTool,        SXEditFormantTool,
        SXEditAmplitudeTool, SXEditPitchTransitionTool, SXEditFormantTransitionTool, SXEditAmpTransitionTool};
    if (!_currentRepresentation || !std::exchange(_toolChangePrepared, false))
        return;
    SXTransportServices::get()->stopRecordingExternalTempo();
    if (newTool == SXEditPitchTool && isScaleSnapActive() &&
        (newTool != oldTool || _savedPitchSnapMode != _pitchSnapMode))
        redrawVerticalRuler();
    if (_savedPitchSnapMode != _pitchSnapMode || newTool != oldTool)
        redrawAssignments();
    if (_savedPitchSnapMode != _pitchSnapMode ||
        std::exchange(_showedPitchCurves, showsPitchCurves()) != showsPitchCurves())
        redrawAllLater();
    if (isOneOf(newTool, toolsForWholeNotes) && !_currentRepresentation->selectsWholeItems()) {
        _currentRepresentation->setSelectsWholeItems(true);
        _currentRepresentation->synchronizeWholeItemSelection();
    }
    restoreSelection();
    updateNoteGroupsForTool(newTool, oldTool);
}

void SXEditorView::saveSelection(ZTDisplayRep* representation) {
    _savedSelection = getSelectedNotes();
    representation->deselectAllSubRepresentations();
}

void SXEditorView::restoreSelection() {
    if (const ZKRef<ZKList> notes = std::exchange(_savedSelection, nullptr))
        _currentRepresentation->selectRepresentationsOfItems(_selectableRepresentationTypes, notes);
}

void SXEditorView::updateNoteGroupsForTool(SXNoteTool newTool, SXNoteTool oldTool) {
    const auto showsGroups = [](SXNoteTool tool) { return toolShowsNoteGroups(tool) && tool != SXAssignScoreNoteTool; };
    if (_secondaryView && wantsNoteGroupSelection() && showsGroups(newTool) != showsGroups(oldTool))
        updateNoteGroupDisplay();
}

// -- The tool box

void SXEditorView::createToolBox() {
    constexpr bool isSubtool = true;
    static constexpr ToolBoxEntry tools[] = {
        {SXSelectTool, "Select", "SXSetSelectToolAction"},
        {SXEditPitchTool, "Edit Pitch", "SXSetEditPitchToolAction"},
        {SXPitchAlignTool, "Pitch Modulation", "SXSetPitchAlignToolAction", isSubtool},
        {SXPitchWideAlignTool, "Pitch Drift", "SXSetPitchWideAlignToolAction", isSubtool},
        {SXEditFormantTool, "Edit Formant", "SXSetEditFormantToolAction"},
        {SXEditAmplitudeTool, "Edit Amplitude", "SXSetEditAmplitudeToolAction"},
        {SXEditTimeTool, "Move Notes", "SXSetEditTimeToolAction"},
        {SXEditTimeHandleTool, "Edit Time Handle", "SXSetEditTimeHandleToolAction", isSubtool},
        {SXNoteSeparationTool, "Note Separation", "SXSetNoteSeparationToolAction"},
        {SXSegmentSeparationTool, "Segment Separation", "SXSetSegmentSeparationToolAction", isSubtool},
    };
    fillToolBox(tools, "EditorWindow");
}

void SXEditorView::fillToolBox(std::span<const ToolBoxEntry> tools, const char* localizationTable) {
    _toolBox = ZKNew<ZKToolBox>();
    _toolBox->setResponder(this);
    ZKToolBoxTool* lastTool = nullptr;
    for (const ToolBoxEntry& tool : tools) {
        ZKImage* image = getCursorForTool(tool.tool)->getImage();
        ZKString* title = ZKLocalizedString(tool.title, localizationTable);
        const ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
        userInfo->setObjectForKey(ZKAction::actionWithName(ZKString::createWithCString(tool.actionName)), "action"_zk);
        if (tool.isSubtool)
            lastTool->addSubtool(image, title, userInfo);
        else
            lastTool = _toolBox->addTool(image, title, userInfo);
    }
}

// -- Inspectors

int32_t SXEditorView::getInspectorKind() const {
    if (const SXNoteValue* value = SXNoteValue::findForTool(_tool); value && value->read)
        return value->inspectorKind;
    switch (_tool) {
    case SXNoteSeparationTool:
    case SXSegmentSeparationTool: return SXInspector::SeparationKind;
    case SXEditPitchTool: return SXInspector::PitchKind;
    case SXCorrectDetectedPitchTool: return SXInspector::RedetectionKind;
    case SXEditTimeTool:
    case SXEditTimeStretchTool: return SXInspector::TimeKind;
    case SXEditQuantizeTool: return SXInspector::QuantizeKind;
    case SXEditFormantTransitionTool: return SXInspector::FormantKind;
    case SXEditMuteTool:
    case SXEditAmpTransitionTool: return SXInspector::AmplitudeKind;
    case SXEditPitchTransitionTool: return SXInspector::PitchTransitionKind;
    case SXCorrectDefinitionTool: return SXInspector::DefinitionKind;
    default: return SXInspector::SelectionKind;
    }
}

ZKRef<SXInspector> SXEditorView::createInspector(int32_t kind) {
    struct Inspector {
        int32_t kind;
        const char* classname;
    };
    static constexpr Inspector inspectors[] = {
        {SXInspector::SelectionKind, "SXInspectorEditSelect"},
        {SXInspector::PitchKind, "SXInspectorEditPitch"},
        {SXInspector::PitchAlignKind, "SXInspectorEditPitchAlign"},
        {SXInspector::PitchTransitionKind, "SXInspectorEditPitchTrans"},
        {SXInspector::FormantKind, "SXInspectorEditFormant"},
        {SXInspector::AmplitudeKind, "SXInspectorEditAmp"},
        {SXInspector::TimeKind, "SXInspectorEditTime"},
        {SXInspector::TimeHandleKind, "SXInspectorEditTimeHandle"},
        {SXInspector::QuantizeKind, "SXInspectorEditQuant"},
        {SXInspector::SeparationKind, "SXInspectorEditSeparation"},
        {SXInspector::DefinitionKind, "SXInspectorDefSelect"},
        {SXInspector::RedetectionKind, "SXInspectorDefRedetect"},
        {SXInspector::DefinitionTimeKind, "SXInspectorDefTimeTrack"},
        {SXInspector::DefinitionAssignmentKind, "SXInspectorDefPitchAssign"},
        {SXInspector::DefinitionTransitionKind, "SXInspectorDefPitchTrans"},
        {SXInspector::DefinitionToneScaleKind, "SXInspectorDefToneScale"},
        {SXInspector::PlayAlgorithmKind, "SXInspectorPlayAlgo"},
        {SXInspector::MidiSendKind, "SXInspectorMidiSend"},
        {SXInspector::NoteValueKind, "SXInspectorEditValue"},
    };
    const auto* found = std::ranges::find(inspectors, kind, &Inspector::kind);
    const char* classname = found == std::end(inspectors) ? inspectors[0].classname : found->classname;
    const ZKClassTable* table = ZKClassTable::find(classname);
    if (!table || !table->isSubclassOf(*ZKTableOfClass<SXInspector>))
        return nullptr;
    const ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(table->getFactory()());
    object->init();
    return static_cast<SXInspector*>(object.get());
}

void SXEditorView::updateToolInspector() {
    SXMelodyViewHost* host = getWindowController();
    if (host)
        host->selectionDidChange(true);
    if (!hasToolInspectors())
        return;
    const ZKRef<SXInspector> present = ZKCast<SXInspector>(_inspectorPanel);
    if (present && present->getInspectorKind() == getInspectorKind())
        return present->updateFromSelection(true);
    removeInspector();
    const ZKRef<SXInspector> inspector = createInspector(getInspectorKind());
    _inspectorPanel = inspector.get();
    if (!inspector || !host)
        return;
    inspector->setOwnerView(this);
    inspector->installViewInView(getRootView(), host->getInspectorRect());
    inspector->updateFromSelection(true);
}

void SXEditorView::removeInspector() {
    const ZKRef<ZKObject> panel = std::exchange(_inspectorPanel, nullptr);
    auto* inspector = ZKCast<SXInspector>(panel);
    if (!inspector)
        return;
    if (inspector->isViewInstalled())
        inspector->removeViewFromSuperview();
    inspector->breakResponderChain();
    inspector->setOwnerView(nullptr);
}
