#pragma once

#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"

#include <array>
#include <memory>
#include <optional>

class SXDetectSoundfileParameters;
class SXInspector;
class SXNoteGesture;
class ZKAudioTimeManager;
struct SXDroppedSound;
struct SXNoteValue;
template <class Object>
class ZKNotificationTable;

/// Edits the notes of one or more melodies: time from left to right, pitch from below, in cents.
class SXEditorView : public SXZoroView {
    ZK_OBJECT(SXEditorView, SXZoroView)
public:
    void initObject() override;
    void releaseObjects() override;
    /// Its window lets it hear of changes of the tone scale, and of notes that were added.
    void observeToneScale();
    void observeAddedNotes();
    void handleNotification(ZKNotification* notification) override;

    // -- Melodies

    void setArrangement(SXArrangement* arrangement) override;
    virtual void createRepresentationsForMelodies(ZKList* melodies);
    /// The class of what shows a whole melody: each editor has its own.
    virtual const char* getMelodyRepresentationClassname() { return "SXEditorMelodyRep"; }
    void addRepresentationForMelody(SXMelody* melody);
    void removeRepresentationsOfMelodies(ZKList* melodies);
    void removeAllRepresentations() override;
    /// New and autoreleased.
    ZKList* getShownMelodies() const;
    void showMelodyOfTrack(int32_t index);
    /// That of the track whose timing others follow, or null.
    SXMelody* getCurrentTrackMelody();
    bool isShowingMelody(SXMelody* melody) override;
    void selectNextTrack() override;
    void selectPreviousTrack() override;
    void updateAudibleTracks() override;
    enum AudibleTracks : int32_t { CurrentTrack = 0, ShownTracks = 1, AllTracks = 2 };
    void setAudibleTracksMode(int32_t mode);
    int32_t getAudibleTracksMode() const { return _audibleTracksMode; }
    bool setCurrentRepresentation(ZTDisplayRep* representation) override;
    int32_t getRepresentationMode() override { return EditorMode; }
    bool showsDetailRepresentations() override { return _showsDetailRepresentations; }

    // -- Axis of pitch

    float getPixelsPerCent() const { return _pixelsPerCent; }
    float getAmplitudeScale() const { return _amplitudeScale; }
    int32_t getOctaveHeight() const { return _octaveHeight; }
    /// Relative to the first step of the scale.
    float getCentsAtY(float y) const;
    using LaneBorders = std::array<float, 13>;
    /// Of an octave: from that below its lowest lane up to its top, at 0.
    const LaneBorders& getLaneBorders();
    /// Makes an octave a whole number of pixels.
    virtual void alignPitchScale();
    virtual void updateAmplitudeScale();

    /// The scales stay within their limits.
    void zoomBy(float horizontalFactor, float verticalFactor, int32_t mode) override;
    virtual float getSmallestPixelsPerCent() { return 0.07F; }
    void zoomToRect(ZKRect rect, bool centers) override;
    void revealAllPitches() override;
    void restoreFittedZoom() override;
    void updateFrameToContent() override;
    /// Keeps in the middle what is seen there, also by way of a height that shows nearly all pitches.
    void updateLayout() override;
    /// With room for that rectangle too. True when the frame has changed.
    bool updateFrameForContent(ZKRect extra);
    void growFrameToFitRepresentations() override;
    void redrawSecondaryView() override;

    // -- Tone scale: the view has its own, and snaps to it

    ZTToneScale* getToneScale() override;
    virtual ZTToneScale* getEditorToneScale() { return _toneScale; }
    /// What notes move along: the phrase's where that has not the 12 notes of the view's own.
    ZTToneScale* getSnapToneScale();
    void toneScaleDidChange() override;
    void toneScaleTuningDidChange() override;
    void toneScaleKeyStepsDidChange() override;
    void timeScaleDidChange(bool isFinal) override;
    void takeKeyFromRuler(int32_t keyBaseNote, bool relativeKey);
    /// Modes are those of SXPitchMode.
    virtual void setPitchSnapMode(int32_t mode);
    virtual bool isBlackKeyLane(int32_t lane);

    // -- What it shows and allows

    virtual bool showsPitchCurves();
    virtual bool showsPitchCenters();
    virtual bool showsDefinitionMarks() { return isCorrectingDefinition(); }
    virtual bool hasToolInspectors() { return true; }
    virtual bool allowsTrackMoves() { return canEditNotes(); }
    bool canEditAssignments() override { return true; }
    bool isCorrectingDefinition() override { return _tool == SXCorrectDefinitionTool; }
    bool allowsSeparationEditing() override { return _allowsSeparationEditing; }
    bool allowsNoteSplitting() override { return canEditNotes(); }
    bool allowsTimeHandleRotation() override { return canEditNotes(); }
    bool allowsPitchStepActions() override { return canEditNotes(); }
    bool allowsPitchTransitionEditing() override { return canEditNotes(); }
    bool editsNoteAttacks() override { return true; }
    bool usesContextCursors() override;
    bool acceptsSoundFileDrops() override { return canEditNotes(); }
    bool acceptsUnanalysedSoundFiles() override { return canEditNotes(); }
    bool isScaleSnapActive() override {
        return _pitchSnapMode == SXPitchModeScale || _pitchSnapMode == SXPitchModeRelativeScale;
    }
    bool snapsPastedNotesToScale() override { return true; }

    // -- Tools

    void updateRepresentationTypes() override;
    void toolWillChange(ZTDisplayRep* representation, SXNoteTool oldTool, SXNoteTool newTool) override;
    void toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) override;
    void createToolBox() override;
    void updateToolInspector() override;
    /// As SXInspector counts them.
    virtual int32_t getInspectorKind() const;

    // -- Actions

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    ZKList* getIgnoredActionNames() override;
    void performActionWithValue(ZKAction* action, float value, ZKObject* object) override;
    bool canSelectAlikeNotes() override;
    void selectSameNotes() override;
    void selectEqualNotes() override;
    void selectAllNotes() override;
    void changeSelectedNotesPitch(bool up);
    void stepSelectedNotesPitch(int32_t steps);
    void assignSelectedNotesToScale(int32_t steps);
    void separateOrCombineNotes(bool combines);
    virtual void didSplitNotes(ZKList* notes) {}
    ZKList* copySelectionToParallelTrack(bool cuts, int32_t direction, bool sameSourceOnly, bool varies) override;
    /// A recording's definition may lose notes at one of its ends, and not all. Null for another selection.
    ZKList* getNotesToDeleteAtOuterNote();
    void deleteSelectedNotes() override;
    void cutSelectedNotes() override;
    void copySelectedNotes() override;
    void pasteNotes(bool takesReplacedPitches) override;
    void didPasteNotes(SXMelody* melody, ZKList* notes) override;

    // -- Correcting what was detected

    /// Shows the current melody alone, as it was detected. Any other tool ends that.
    virtual void beginDefinitionCorrection();
    virtual void endDefinitionCorrection();
    /// While that lasts: the melody will be shown with the others.
    void showAfterDefinitionCorrection(SXMelody* melody);
    virtual void moveNoteBeat(SXMelodyNote* note, int32_t quanta);
    /// Finds the pitch of the notes again, around what the user has corrected it to. False when there is none to find.
    bool redetectNotePitches(ZKList* notes);
    bool redetectSelectedNotePitches();
    bool usesSuboctaveOnRedetection() const { return _usesSuboctaveOnRedetection; }
    bool usesCombFilterOnRedetection() const { return _usesCombFilterOnRedetection; }
    // As the sound of the current melody was separated; 0 without one.
    float getSeparationPeakLimit();
    float getSilenceNoteLimit();
    int32_t getNoteSeparationMode();

    // -- The pointer. A press makes the gesture that its tool and its place say; with the command key, drags scroll
    // -- and zoom.

    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;
    void pointerWasTaken() override;
    /// How far a gesture in progress has dragged the notes' values upwards. Nothing while there is none.
    std::optional<float> getDraggedCents() const;

    // -- Sounds that are dropped

    void concludeDrop(ZKDraggingInfo* info) override;
    ZKRect createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo* info) override;
    ZKRect getDropRectAtPoint(ZKRect rect, ZKPoint point) override;
    SXMelody* getMelodyForDrop(ZKPoint point) override;
    void adaptNotesToToneScale(ZKList* notes, SXMelody* melody) override;

    // -- What is heard while notes are dragged

    virtual ZKAudioTimeManager* getTimeManager();
    virtual void previewNotesAtTime(double seconds);
    virtual void stopNotePreview();

    // -- Drawing

    void prepareForDrawing() override;
    void drawRect(ZKRect rect) override;
    void drawBackground(ZKRect rect) override;

protected:
    friend class SXNoteGesture;

    void drawColumn(const TimeColumn& column, ZKRect rect) override;

    /// Of what follows the pointer. An empty rectangle takes it away.
    void setDragImageRect(ZKRect rect);

    /// Null for a kind that the program doesn't have.
    virtual ZKRef<SXInspector> createInspector(int32_t kind);
    struct ToolBoxEntry {
        SXNoteTool tool;
        const char* title;
        bool isSubtool = false; ///< of the one before
    };
    static std::span<const ToolBoxEntry> getToolBoxEntries();
    void fillToolBox(std::span<const ToolBoxEntry> tools, const char* localizationTable);
    // While the tool changes: the selection stays, among the representations of the new one.
    void saveSelection(ZTDisplayRep* representation);
    void restoreSelection();
    void updateNoteGroupsForTool(SXNoteTool newTool, SXNoteTool oldTool);
    /// While the pointer drags the control that sends values, or a timer repeats its arrow, more of them follow.
    static bool isControlHeld();
    /// In front of the others, and the current one.
    void showMelody(SXMelody* melody);
    /// Whatever their order.
    bool isShowingExactly(ZKList* melodies);
    void fitPitchRangeToView();
    /// A copy, to move notes from when the scale changes.
    ZTToneScale* copyEditorToneScale();
    void resnapNotesToToneScale(ZTToneScale* previousScale);
    /// False where there are none that follow it.
    bool moveSelectedNotesToToneScale(ZTToneScale* previousScale);
    void finishMoveToToneScale();

    ZKRef<ZTToneScale> _toneScale;
    float _pixelsPerCent = 0.1F;
    static constexpr float centsToLaneBorder = 50;
    float _gridCentOffset = centsToLaneBorder; ///< the same with the scale's tuning
    float _amplitudeScale = 200;
    int32_t _octaveHeight = 120;
    LaneBorders _laneBorders{};
    int32_t _audibleTracksMode = ShownTracks;
    bool _showsDetailRepresentations = false;
    bool _needsInitialFit = true;
    bool _allowsSeparationEditing = true;
    bool _toolChangePrepared = false; ///< between `toolWillChange` and `toolDidChange`

    // While the pointer works.
    bool _notesWereEdited = false; ///< their pitch corrections are still to be folded in
    bool _playsNotesWhileEditing = false;
    bool _isPreviewPlaying = false;

private:
    static const ZKActionTable<SXEditorView>& getActions();

    // -- Presses and drags

    void chooseSnapping(int32_t flags);
    void chooseActiveTool(ZTDisplayRep* hit, ZKPoint point, int32_t flags);
    bool pressRep(ZTDisplayRep* hit, ZKPoint point, int32_t flags);
    void selectPressedRep(bool extends);
    void useContextTool(ZKPoint point, int32_t flags);
    void selectWholeGroups();
    void pressEmptySpace(int32_t flags);
    std::shared_ptr<SXNoteGesture> createGesture(ZKPoint point);
    void doubleClick(ZKPoint point, int32_t flags);
    void showScrollCursor(bool zooms);
    void zoomByDrag(ZKPoint point, ZKPoint previousPoint);
    void scrollByDrag(ZKPoint point, ZKPoint previousPoint);
    void movePlayPositionToSelection(ZKPoint point);
    void pauseOtherViews();
    void resumeOtherViews();

    void placeDroppedNotes(SXDroppedSound& sound);

    static const ZKNotificationTable<SXEditorView>& getToneScaleNotifications();
    static const ZKNotificationTable<SXEditorView>& getMelodyNotifications();
    void revealAddedNotes(ZKNotification* notification);
    void fitTimeToView(ZKList* melodies);
    void scrollToNotes();
    void selectShownMelody(int32_t distance);

    struct ZoomAnchor;
    void changeScales(float pixelsPerSecond, float pixelsPerCent, int32_t mode);
    void storeScales();
    ZKPoint getScrollPositionForAnchor(const ZoomAnchor& anchor) const;

    /// Where the scale puts their borders.
    void updateLanes();
    float getHighestLane() const;
    ZKRef<ZKImage> drawOctaveTile(bool isSubdued);
    void redrawAssignments();

    void selectAlikeNotes(ZKList* notes);
    void finishPitchChange(SXMelody* melody);
    void combineNotes(ZKList* selectedNotes);
    void separateNote(SXMelodyNote* note);

    ZTRepresentationTypes getTypesToShow();
    void foldPitchCorrections(SXMelody* melody);
    void showMelodiesAfterCorrection(ZTDisplayRep* correctedMelody);
    void removeInspector();

    SXDetectSoundfileParameters* getDetectionParameters();
    /// Null unless its detection is being corrected.
    SXSourceWave* getDefinitionSourceWave();

    // -- Values that controls send. All that belong to one gesture are one edit.

    struct SentValue;
    static const ZKSentActionTable<SXEditorView, const SentValue&>& getValueActions();
    void endValueEdit(SXMelody* melody);
    float exchangeEditValue(const SentValue& sent, float value, float noteValue, float neutralValue);
    void nameEdit(const char* undoTitle);
    void finishValueStep(const SentValue& sent, bool isChanged, const char* undoTitle);
    void takeNoteValue(const SXNoteValue& value, const SentValue& sent);
    void takeNoteNumber(const SentValue& sent);
    void takeCentOffset(const SentValue& sent);
    void takeWantsTransition(const SentValue& sent);
    void moveNotesBackward(const SentValue& sent);
    void moveNotesForward(const SentValue& sent);
    void moveNotesByGrid(const SentValue& sent, int32_t direction);
    void takeQuantizeAmount(const SentValue& sent);
    void chooseQuantizeSource(const SentValue& sent);
    void chooseShownMelody(const SentValue& sent);
    void chooseAudibleTracks(const SentValue& sent);
    void takeDetectionSensitivity(const SentValue& sent);
    template <class Change>
    void changeSeparation(Change change);
    void takeSeparationSensitivity(const SentValue& sent);
    void takeSilenceLimit(const SentValue& sent);
    void takeSeparatesByPitch(const SentValue& sent);
    void takeSeparationMode(const SentValue& sent);
    void toggleSuboctaveOnRedetection(const SentValue& sent);
    void toggleCombFilterOnRedetection(const SentValue& sent);

    float _seenHeight = 0;      ///< as it was laid out last
    float _layoutPosition = -1; ///< where that has scrolled it to, from the upper edge
    float _layoutPitch = 0;     ///< what belongs into the middle there, though it may lie too near to an edge

    std::shared_ptr<SXNoteGesture> _gesture; ///< null unless the button is held
    ZKRef<SXMelody> _melodyPausedInOtherViews;
    bool _isScrollingOrZooming = false;

    // While the tool changes.
    ZKRef<ZKList> _savedSelection;
    bool _showedPitchCurves = false;
    ZKRef<ZKList> _pendingMelodies; ///< to be shown again once the detection is corrected

    float _lastEditValue = 0; ///< what the control has sent before, in the unit of the edit
    bool _valueEditIsDrag = false;
    bool _usesSuboctaveOnRedetection = false;
    bool _usesCombFilterOnRedetection = false;
};
