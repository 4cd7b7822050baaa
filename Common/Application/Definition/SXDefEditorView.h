#pragma once

#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXSavedTimeTrack.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

#include <functional>

/// Checks and corrects what the analysis of a recording has found: its notes, their pitches and places in the bars, and
/// the tone scale. Saving writes that beside the recording.
///
/// While beats are assigned, the notes are shown on their beats, at one tempo. What is recorded for undo, and what is
/// saved, are always the notes and the bars as they are in the recording.
class SXDefEditorView : public SXEditorView, public SXSavedTimeTrack {
    ZK_OBJECT(SXDefEditorView, SXEditorView)
public:
    SXDefEditorView();
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    // -- The definition

    /// The melody must have notes. The phrase takes over the recording's bars and tone scale.
    void setDefinitionMelody(SXMelody* melody);
    /// Does nothing when there is nothing new to be saved.
    void saveMelodyDefinition();
    bool hasUnsavedDefinitionChanges();
    /// To a file of its own, without a question: the recording's analysis stays as it is.
    bool writeCopyOfDefinition(ZKFilePath* path);
    /// Asks whether to save, and ends the work on the definition.
    void removeAllRepresentations() override;

    // -- Tools

    void createToolBox() override;
    int32_t getInspectorKind() const override;
    void updateRepresentationTypes() override;
    void toolWillChange(ZTDisplayRep* representation, SXNoteTool oldTool, SXNoteTool newTool) override;
    void toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) override;
    /// Chooses the tool for it, or the one for selecting.
    void setEditsTimeTrack(bool editsTimeTrack) override;
    /// Notes on their beats stand in copies of the bars. Who edits bars gets the tool for it.
    void timeTrackWillChange() override;
    bool allowsBarOriginDragInRuler() override { return !assignsBeats(_tool); }
    bool usesContextCursors() override { return _tool == SXSelectTool; }
    SXNoteTool getContextTool(SXNoteTool tool, ZTDisplayRep* hit, ZKPoint point, int32_t keyFlags) override;

    // -- Actions

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    ZKList* getIgnoredActionNames() override;
    void performActionWithValue(ZKAction* action, float value, ZKObject* object) override;
    void moveNoteBeat(SXMelodyNote* note, int32_t quanta) override;
    void didSplitNotes(ZKList* notes) override;

    // -- What it shows

    int32_t getRepresentationMode() override { return DefinitionMode; }
    ZTToneScale* getToneScale() override;
    bool snapsPastedNotesToScale() override { return _tool == SXEditPitchAssignmentTool; }
    /// How far from a note of the scale a pitch still belongs to it, in quarter tones.
    float getDiatonicSnapRange() const { return _diatonicSnapRange; }
    bool isBlackKeyLane(int32_t lane) override;
    bool showsPitchCurves() override { return true; }
    void setGridColor(ZKGraphicsContext* context, float level) override;
    SXTimeTrack* getSavedTimeTrack() override { return _savedTimeTrack; }

private:
    class WithoutUndo;
    class PlainPlayback;

    // -- Notes on their beats

    static bool assignsBeats(SXNoteTool tool) { return tool == SXAssignScoreNoteTool || tool == SXMoveNoteAnchorTool; }
    void showNotesOnBeats();
    void showNotesAsRecorded();
    /// Until the answer goes, notes and bars are as recorded.
    auto useRecordedTiming() {
        const bool isOnBeats = _recordedBarPositions.get() != nullptr;
        if (isOnBeats)
            showNotesAsRecorded();
        return ZKScopeExit([this, isOnBeats] {
            if (isOnBeats)
                showNotesOnBeats();
        });
    }
    void changeTimingAroundCenter(const std::function<void()>& change);
    void undoWillPerform();
    void undoDidPerform();

    // -- What some tools do to the notes, as long as they are chosen

    void resetPitches();
    void showPitchCenters(bool shows);
    void redrawLanes();

    // -- The analysis

    bool mustBeWritten() const;
    void takeDefinition();
    bool writeRecordedNotes(const std::function<bool()>& write);
    bool saveOrTell() const;
    bool writeCheckedDefinition() const;
    bool writeDefinition(const std::function<bool()>& write);
    void endDefinition();

    // -- Actions, and values that inspectors send

    static const ZKActionTable<SXDefEditorView>& getActions();
    static const ZKSentActionTable<SXDefEditorView, float>& getValueActions();
    void setNoteType(int32_t noteType);
    void moveBarStart(int32_t direction);
    void changeToneScale(const std::function<void()>& change);
    float getSnapRange() const { return 50 * _diatonicSnapRange; }
    void assignNotes(ZTToneScale* toneScale, ZTToneScale* previousToneScale, bool keepsAssignments, float range);
    void takeFoundToneScale(ZTToneScale* toneScale);
    void takeTuningOffset(float cents);
    void findToneScaleInStandardTuning();
    void findToneScaleInOwnTuning(bool appliesOffset);
    void offerTuningOffset();
    void findNoteAssignments();
    void redistributeNotes();

    ZKRef<SXMelody> _melody;
    ZKRef<SXSourceWave> _sourceWave; ///< null once the work is done
    ZKRef<SXTimeTrack> _savedTimeTrack;
    ZKRef<ZKList> _recordedBarPositions; ///< those of the phrase, while the notes are shown on their beats
    int32_t _redistributionDirection = 1;
    float _diatonicSnapRange = 0.4F; ///< in quarter tones
};
