// What the tools of the editor show and select, its tool box, and the inspectors that belong to the tools.

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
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

/// What lies before and behind the notes.
void arrangeTypes(ZTDisplayRep* representation) {
    // Types that the representation does not have are passed over, so the list below can name them
    // all for every tool.
    const auto bringToFront = [&](ZTRepresentationType type) {
        if (contains(representation->getRepTypes(), type))
            representation->bringRepTypeToFront(type);
    };
    const auto sendToBack = [&](ZTRepresentationType type) {
        if (contains(representation->getRepTypes(), type))
            representation->sendRepTypeToBack(type);
    };
    // The order of the calls counts, since a later one passes those before it. Of the types that
    // are present, formants end up in front of the time handles, and the quantize type ends up
    // behind all the others sent back.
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
    // Bounds are not tracked while the types change. The former value returns when the method
    // ends.
    const ZKScopedValue tracking(_tracksRepresentationBounds, false);
    // Melodies other than the current one show their plain notes, whatever the tool is.
    for (ZTDisplayRep* representation : _representations)
        if (representation != _currentRepresentation)
            representation->setRepTypes({SXEditorNoteRepType});
    if (_currentRepresentation) {
        _displayedRepresentationTypes = getTypesToShow();
        _currentRepresentation->setRepTypes(_displayedRepresentationTypes);
        arrangeTypes(_currentRepresentation);
    }
    _selectableRepresentationTypes = SXNoteTools::get(_tool).inEditor.selectable;
    // Where assignments cannot be edited, a press must reach the note instead: the assignment type
    // in the tool's list becomes the note type.
    if (!canEditAssignments())
        std::ranges::replace(_selectableRepresentationTypes, SXEditorNoteAssignmentRepType, SXEditorNoteRepType);
    // Stricter than getTypesToShow: if the lines are shown only because of the setting, they can
    // be seen but not selected.
    if (SXNoteTools::has(_tool, SXNoteTools::ShowsSeparations) && allowsSeparationEditing())
        _selectableRepresentationTypes.insert(_selectableRepresentationTypes.end(), std::begin(separators),
                                              std::end(separators));
    constexpr ZTRepresentationType details[] = {SXEditorNoteFormantRepType,    SXEditorNotePitchTransRepType,
                                                SXEditorNoteFormTransRepType,  SXEditorNoteAmpTransRepType,
                                                SXEditorNoteAssignmentRepType, SXEditorNoteTimeHandleRepType};
    // Several representations count as details even if the current one shows nothing but notes.
    _showsDetailRepresentations =
        _representations.getCount() > 1 || std::ranges::any_of(details, [this](ZTRepresentationType type) {
            return contains(_displayedRepresentationTypes, type);
        });
}

ZTRepresentationTypes SXEditorView::getTypesToShow() {
    Types types{SXEditorNoteRepType};
    const SXNoteTools::Tool& tool = SXNoteTools::get(_tool);
    if (allowsSeparationEditing() &&
        (tool.has(SXNoteTools::ShowsSeparations) || SXSettings::alwaysShowsSeparations.get()))
        types.insert(types.end(), std::begin(separators), std::end(separators));
    const SXMelody* melody = getCurrentMelody();
    // Assignments need all of this: the pitch tool, the right to edit them, a pitch snap mode that
    // is not free, and a melody whose notes have tonal meaning.
    if (_tool == SXEditPitchTool && canEditAssignments() && _pitchSnapMode != SXPitchModeFree && melody &&
        melody->notesHaveTonalMeaning())
        types.push_back(SXEditorNoteAssignmentRepType);
    types.insert(types.end(), tool.inEditor.details.begin(), tool.inEditor.details.end());
    return types;
}

bool SXEditorView::usesContextCursors() { return SXNoteTools::has(_tool, SXNoteTools::ChangesOverNotes); }

// -- When the tool changes

void SXEditorView::toolWillChange(ZTDisplayRep* representation, SXNoteTool oldTool, SXNoteTool newTool) {
    // Stays false if there is nothing to prepare, and becomes true only at the end. toolDidChange
    // takes the flag back, and does its work only after a preparation that was completed.
    _toolChangePrepared = false;
    if (!representation)
        return;
    // The notes are remembered and then deselected, because the new tool may select other types of
    // representations for them. restoreSelection finds the same notes again by its types.
    saveSelection(representation);
    if (oldTool == SXCorrectDefinitionTool && newTool != oldTool)
        showMelodiesAfterCorrection(representation);
    foldPitchCorrections(ZKCast<SXMelody>(representation->getDisplayedItem()));
    const SXNoteTools::Tool& tool = SXNoteTools::get(newTool);
    // Selecting whole notes is only switched off here, for tools that neither select nor keep
    // them. toolDidChange switches it on.
    if (!tool.has(SXNoteTools::SelectsWholeNotes) && !tool.has(SXNoteTools::KeepsWholeNotes))
        representation->setSelectsWholeItems(false);
    _toolChangePrepared = true;
}

void SXEditorView::toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) {
    if (!_currentRepresentation || !std::exchange(_toolChangePrepared, false))
        return;
    SXTransportServices::get()->stopRecordingExternalTempo();
    if (newTool == SXEditPitchTool && isScaleSnapActive() &&
        (newTool != oldTool || _savedPitchSnapMode != _pitchSnapMode))
        redrawVerticalRuler();
    if (_savedPitchSnapMode != _pitchSnapMode || newTool != oldTool)
        redrawAssignments();
    // The exchange stores the present answer and returns the last one, so everything is redrawn
    // when the pitch curves appear or vanish.
    if (_savedPitchSnapMode != _pitchSnapMode ||
        std::exchange(_showedPitchCurves, showsPitchCurves()) != showsPitchCurves())
        redrawAllLater();
    // Comes before restoreSelection, so that the remembered notes are selected under the new rule.
    if (SXNoteTools::has(newTool, SXNoteTools::SelectsWholeNotes) && !_currentRepresentation->selectsWholeItems()) {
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
    // The saved list is used up by this, so a second call without a new save selects nothing.
    if (const ZKRef<ZKList> notes = std::exchange(_savedSelection, nullptr))
        _currentRepresentation->selectRepresentationsOfItems(_selectableRepresentationTypes, notes);
}

void SXEditorView::updateNoteGroupsForTool(SXNoteTool newTool, SXNoteTool oldTool) {
    const auto showsGroups = [](SXNoteTool tool) { return toolShowsNoteGroups(tool) && tool != SXAssignScoreNoteTool; };
    // Moving between two tools that both show groups, or both do not, needs no update. The score
    // note tool counts as one that does not, though toolShowsNoteGroups may say otherwise.
    if (_secondaryView && wantsNoteGroupSelection() && showsGroups(newTool) != showsGroups(oldTool))
        updateNoteGroupDisplay();
}

// -- The tool box

std::span<const SXEditorView::ToolBoxEntry> SXEditorView::getToolBoxEntries() {
    constexpr bool isSubtool = true;
    // Static, because the returned span only points to the table. A subtool belongs to the nearest
    // main tool above it, as Pitch Drift does to Edit Pitch, so the first entry must be a main
    // tool.
    static constexpr ToolBoxEntry tools[] = {
        {SXSelectTool, "Select"},
        {SXEditPitchTool, "Edit Pitch"},
        {SXPitchAlignTool, "Pitch Modulation", isSubtool},
        {SXPitchWideAlignTool, "Pitch Drift", isSubtool},
        {SXEditFormantTool, "Edit Formant"},
        {SXEditAmplitudeTool, "Edit Amplitude"},
        {SXEditTimeTool, "Move Notes"},
        {SXEditTimeHandleTool, "Edit Time Handle", isSubtool},
        {SXNoteSeparationTool, "Note Separation"},
        {SXSegmentSeparationTool, "Segment Separation", isSubtool},
    };
    return tools;
}

void SXEditorView::createToolBox() { fillToolBox(getToolBoxEntries(), "EditorWindow"); }

// Makes a new box on each call, with this view as its responder. The image of an entry is that of
// its tool's cursor, and the title is looked up in the given localization table.
void SXEditorView::fillToolBox(std::span<const ToolBoxEntry> tools, const char* localizationTable) {
    _toolBox = ZKNew<ZKToolBox>();
    _toolBox->setResponder(this);
    ZKToolBoxTool* lastTool = nullptr;
    for (const ToolBoxEntry& tool : tools) {
        ZKImage* image = getCursorForTool(tool.tool)->getImage();
        ZKString* title = ZKLocalizedString(tool.title, localizationTable);
        const ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
        ZKString* actionName = ZKString::createStaticWithConstCString(SXNoteTools::get(tool.tool).actionName);
        // The action is looked up by the name that the tool's own table gives, and goes with the
        // entry under this key.
        userInfo->setObjectForKey(ZKAction::actionWithName(actionName), "action"_zk);
        // Hangs on the last main tool, which an earlier turn of the loop must have set.
        if (tool.isSubtool)
            lastTool->addSubtool(image, title, userInfo);
        else
            lastTool = _toolBox->addTool(image, title, userInfo);
    }
}

// -- Inspectors

int32_t SXEditorView::getInspectorKind() const {
    // A note value that can be read for this tool goes before the tool's own table. A tool without
    // a kind in that table gets the selection inspector.
    if (const SXNoteValue* value = SXNoteValue::findForTool(_tool); value && value->read)
        return value->inspectorKind;
    const int32_t kind = SXNoteTools::get(_tool).inEditor.inspectorKind;
    return kind == SXInspector::NoKind ? int32_t(SXInspector::SelectionKind) : kind;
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
    // An unknown kind falls back to the first row, so the selection inspector must stay there.
    const auto* found = std::ranges::find(inspectors, kind, &Inspector::kind);
    const char* classname = found == std::end(inspectors) ? inspectors[0].classname : found->classname;
    const ZKClassTable* table = ZKClassTable::find(classname);
    // The class is looked up by name at run time. One that is not found, or is no inspector, gives
    // null, and this test is also what allows the static cast below.
    if (!table || !table->isSubclassOf(*ZKTableOfClass<SXInspector>))
        return nullptr;
    // Adopting takes over the reference that the factory hands out, without adding another one.
    const ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(table->getFactory()());
    object->init();
    return static_cast<SXInspector*>(object.get());
}

void SXEditorView::updateToolInspector() {
    SXMelodyViewHost* host = getWindowController();
    // The host hears of the change even if this view has no inspectors of its own.
    if (host)
        host->selectionDidChange(true);
    if (!hasToolInspectors())
        return;
    const ZKRef<SXInspector> present = ZKCast<SXInspector>(_inspectorPanel);
    // An inspector of the right kind is kept and only filled anew. Otherwise the old one goes
    // before the next is made.
    if (present && present->getInspectorKind() == getInspectorKind())
        return present->updateFromSelection(true);
    removeInspector();
    const ZKRef<SXInspector> inspector = createInspector(getInspectorKind());
    // Stored before the host is tested. Without a host there is no rectangle to install it in, and
    // the inspector remains uninstalled, which removeInspector allows for.
    _inspectorPanel = inspector.get();
    if (!inspector || !host)
        return;
    inspector->setOwnerView(this);
    inspector->installViewInView(getRootView(), host->getInspectorRect());
    inspector->updateFromSelection(true);
}

void SXEditorView::removeInspector() {
    // The member is null before the panel is taken apart, and the local reference keeps the panel
    // alive until the end.
    const ZKRef<ZKObject> panel = std::exchange(_inspectorPanel, nullptr);
    auto* inspector = ZKCast<SXInspector>(panel);
    if (!inspector)
        return;
    if (inspector->isViewInstalled())
        inspector->removeViewFromSuperview();
    // Both links are cut, so that an inspector still held elsewhere no longer refers to this view
    // as its owner.
    inspector->breakResponderChain();
    inspector->setOwnerView(nullptr);
}
