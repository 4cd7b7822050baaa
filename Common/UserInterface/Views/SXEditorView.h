#pragma once

#include "Common/UserInterface/Views/SXZoroView.h"

/// Edits the notes of one or more melodies: time from left to right, pitch from below, in cents.
class SXEditorView : public SXZoroView {
    ZK_OBJECT(SXEditorView, SXZoroView)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    // -- Melodies

    void setArrangement(SXArrangement* arrangement) override;
    virtual void createRepresentationsForMelodies(ZKList* melodies);
    void addRepresentationForMelody(SXMelody* melody);
    void removeRepresentationsOfMelodies(ZKList* melodies);
    void removeAllRepresentations() override;
    /// New and autoreleased.
    ZKList* getShownMelodies() const;
    void showMelodyOfTrack(int32_t index);
    bool isShowingMelody(SXMelody* melody) override;
    void selectNextTrack() override;
    void selectPreviousTrack() override;
    void updateAudibleTracks() override;
    bool setCurrentRepresentation(ZTDisplayRep* representation) override;
    int32_t getRepresentationMode() override { return EditorMode; }
    bool showsDetailRepresentations() override { return _showsDetailRepresentations; }

    // -- Axis of pitch

    float getPixelsPerCent() const { return _pixelsPerCent; }
    float getAmplitudeScale() const { return _amplitudeScale; }
    int32_t getOctaveHeight() const { return _octaveHeight; }
    /// Relative to the first step of the scale.
    float getCentsAtY(float y) const;
    /// Makes an octave a whole number of pixels.
    virtual void alignPitchScale();
    virtual void updateAmplitudeScale();

    void zoomBy(float horizontalFactor, float verticalFactor, int32_t mode) override;
    void zoomToRect(ZKRect rect, bool centers) override;
    void restoreFittedZoom() override;
    void updateFrameToContent() override;
    /// With room for that rectangle too. True when the frame has changed.
    bool updateFrameForContent(ZKRect extra);
    void growFrameToFitRepresentations() override;
    void redrawSecondaryView() override;

    // -- Tone scale: the view has its own, and snaps to it

    ZTToneScale* getToneScale() override;
    virtual ZTToneScale* getEditorToneScale() { return _toneScale; }
    void toneScaleDidChange() override;
    void toneScaleTuningDidChange() override;
    void toneScaleKeyStepsDidChange() override;
    void timeScaleDidChange(bool isFinal) override;
    void takeKeyFromRuler(int32_t keyBaseNote, bool relativeKey);
    enum PitchSnapMode : int32_t { NoPitchSnap = 0, SnapsToScale = 2, SnapsToSemitones = 3, SnapsToScaleSteps = 4 };
    virtual void setPitchSnapMode(int32_t mode);
    int32_t getPitchSnapMode() const { return _pitchSnapMode; }
    virtual bool isBlackKeyLane(int32_t lane);

    // -- What it shows and allows

    virtual bool showsPitchCurves();
    virtual bool showsPitchCenters();
    virtual bool showsDefinitionMarks() { return isCorrectingDefinition(); }
    virtual bool hasToolInspectors() { return true; }
    virtual bool allowsTrackMoves() { return canEditNotes(); }
    bool canEditNotes() { return !_isDefinitionView && !isCorrectingDefinition(); }
    bool canEditAssignments() override { return true; }
    bool isCorrectingDefinition() override { return _tool == SXCorrectDefinitionTool; }
    bool allowsSeparationEditing() override { return _allowsSeparationEditing; }
    bool allowsNoteSplitting() override { return canEditNotes(); }
    bool allowsTimeHandleRotation() override { return canEditNotes(); }
    bool allowsPitchStepActions() override { return canEditNotes(); }
    bool allowsPitchTransitionEditing() override { return canEditNotes(); }
    bool acceptsSoundFileDrops() override { return canEditNotes(); }
    bool acceptsUnanalysedSoundFiles() override { return canEditNotes(); }
    bool isScaleSnapActive() override { return _pitchSnapMode == SnapsToScale || _pitchSnapMode == SnapsToScaleSteps; }
    bool snapsPastedNotesToScale() override { return true; }

    // -- Actions

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void selectSameNotes();
    void selectEqualNotes();
    void selectAllNotes() override;
    void changeSelectedNotesPitch(bool up);
    void stepSelectedNotesPitch(int32_t steps);
    void assignSelectedNotesToScale(int32_t steps);
    void separateOrCombineNotes(bool combines);
    virtual void didSplitNotes(ZKList* notes) {}
    ZKList* copySelectionToParallelTrack(bool cuts, int32_t direction, bool sameSourceOnly, bool varies) override;
    void deleteSelectedNotes() override;
    void cutSelectedNotes() override;
    void copySelectedNotes() override;
    void pasteNotes() override;

    // -- Drawing

    void prepareForDrawing() override;
    void drawBackground(ZKRect rect) override;

protected:
    /// Around a change that the view itself makes to its current melody.
    class Edit;
    void fitPitchRangeToView();
    void resnapNotesToToneScale(ZTToneScale* previousScale);

    ZKRef<ZTToneScale> _toneScale;
    float _pixelsPerCent = 0.1F;
    float _gridCentOffset = 50; ///< from a note's pitch to the border of its lane
    float _amplitudeScale = 200;
    int32_t _octaveHeight = 120;
    enum AudibleTracks : int32_t { CurrentTrack = 0, ShownTracks = 1, AllTracks = 2 };
    int32_t _audibleTracksMode = ShownTracks;
    bool _showsDetailRepresentations = false;
    bool _needsInitialFit = true;
    bool _allowsSeparationEditing = true;

    // While the pointer works.
    float _pendingVerticalOffset = 0;
    double _timeDragRemainder = 0;
    double _quantizeStepDuration = 0;
    bool _stretchMovesStart = false;
    bool _isSelectingByRectangle = false;
    bool _notesWereEdited = false; ///< their pitch corrections are still to be folded in
};
