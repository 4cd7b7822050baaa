#pragma once

#include "Common/UserInterface/Views/Melody/SXZoroView.h"

class SXArrangementMelodyRep;
template <class Object>
class ZKNotificationTable;

/// Shows all tracks of a phrase, one below another, each with the notes of its melody.
///
/// One track is the current one: edits are about its notes. A track without a melody is not shown. Heights are in
/// pixels, and tracks may differ in theirs.
class SXArrangementView : public SXZoroView {
    ZK_OBJECT(SXArrangementView, SXZoroView)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    // -- What it shows

    SXArrangement* getArrangement() override { return _arrangement; }
    void setArrangement(SXArrangement* arrangement) override;
    bool isShowingMelody(SXMelody* melody) override;
    void removeAllRepresentations() override;
    int32_t getRepresentationMode() override { return ArrangementMode; }
    /// Whether the notes are also written on staves.
    bool showsScoreNotes() const { return _showsScoreNotes; }
    void toggleScoreDisplay();
    /// By how much the loudness of notes is enlarged; at 1, a note of full loudness has the height that its lane gives
    /// to notes.
    float getEnergyScale() const { return _energyScale; }
    void updateEnergyScale();
    /// In an editor's window, which is opened if need be. Without a note, none is selected there.
    void openMelodyInEditor(SXMelody* melody, SXMelodyNote* note);

    // -- Tracks, from above to below

    const ZKListOf<SXArrangementMelodyRep>& getTrackReps() const { return _trackReps; }
    /// That of most; each has a factor of its own.
    int32_t getTrackHeight() const { return _trackHeight; }
    static constexpr int32_t smallestTrackHeight = 41;
    static constexpr int32_t greatestTrackHeight = 200;
    /// While a track is dragged, it may also be asked for where it is seen.
    int32_t getTrackTop(const SXArrangementMelodyRep* track, bool withDragOffset) const;
    int32_t getTrackBottom(const SXArrangementMelodyRep* track) const;
    bool isPointInTrack(ZKPoint point, const SXArrangementMelodyRep* track) const;
    /// Null below the last one.
    SXArrangementMelodyRep* getTrackRepresentationAt(float y) const;
    /// Takes over which tracks there are, and selects a new one with notes that no other window shows.
    void syncTrackRepresentations();
    void selectTrackAtIndex(int32_t index);
    void selectNextTrack() override;
    void selectPreviousTrack() override;
    void updateAudibleTracks() override;

    // For the track headers. What the first two find is what the others are about.

    /// Whether a track ends there, and can be made higher or lower.
    bool findTrackBorderAt(float y);
    /// Null on a border, and below the last track.
    SXArrangementMelodyRep* selectTrackAt(float y);
    void resizeTrackAtBorder(float distance);
    /// Of the track above for a negative direction, else of that below; 0 where there is none.
    float getNeighbourTrackHeight(float direction) const;
    void setDragOffset(float offset);
    void clearDragOffset() { setDragOffset(0); }
    void moveDraggedTrackBy(int32_t steps);

    // -- Place and size

    /// Does nothing when a track would get too low.
    void zoomBy(float horizontalFactor, float verticalFactor, int32_t mode) override;
    void zoomToRect(ZKRect rect, bool centers) override;
    void restoreFittedZoom() override;
    void updateFrameToContent() override;
    void growFrameToFitRepresentations() override;
    void timeScaleDidChange(bool isFinal) override;
    void toneScaleKeyStepsDidChange() override;

    // -- Pointer

    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;
    bool usesContextCursors() override { return true; }
    SXNoteTool getContextTool(SXNoteTool tool, ZTDisplayRep* hit, ZKPoint point, int32_t keyFlags) override;

    // -- Edits of the current track's notes

    void selectAllNotes() override;
    void deselectAllNotes();
    void deleteSelectedNotes() override;
    void cutSelectedNotes() override;
    void copySelectedNotes() override;
    void pasteNotes(bool takesReplacedPitches) override;
    ZKList* copySelectionToParallelTrack(bool cuts, int32_t direction, bool sameSourceOnly, bool varies) override;
    ZKList* getIgnoredActionNames() override;
    void updateRepresentationTypes() override;
    void toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) override;

    // -- Sounds that are dropped

    bool acceptsSoundFileDrops() override { return true; }
    bool acceptsUnanalysedSoundFiles() override { return true; }
    ZKRect createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo* info) override;
    /// Over the track at that point.
    ZKRect getDropRectAtPoint(ZKRect rect, ZKPoint point) override;
    SXMelody* getMelodyForDrop(ZKPoint point) override;

    // -- Drawing

    void prepareForDrawing() override;
    void invalidateChangedRepresentations() override;
    void drawBackground(ZKRect rect) override;
    void drawRect(ZKRect rect) override;

private:
    static const ZKNotificationTable<SXArrangementView>& getNotifications();
    void arrangementDidChange();
    bool isToneScale(ZKObject* sender) const;
    void addTrackForMelody(SXMelody* melody);
    /// What the pointer was at may be gone.
    void forgetRemovedTracks();
    void forgetTracks();

    float getUsualHeight() const { return static_cast<float>(_trackHeight); }
    float getExactHeight(const SXArrangementMelodyRep* track) const;
    void selectTrackBeside(int32_t distance);
    void resizeTrack(SXArrangementMelodyRep* resizedTrack, float distance);

    void normalizeTrackHeight();
    bool canScaleTracksBy(float factor);
    void changeScales(float pixelsPerSecond, float trackHeight, int32_t mode);
    bool updateFrame();

    bool canCopyNotes(const char* title, const char* reason);

    // -- What the pointer does from the press of its button to the release

    enum class Gesture {
        None,
        SelectNotes, ///< in a rectangle
        ChangeTempo, ///< by dragging a beat
        MoveNotes,   ///< to the next track
        MoveMelody,  ///< in time
    };
    void pressNote(int32_t flags);
    void pressEmptySpace(int32_t flags);
    bool canDragBeatAt(float x);
    void toggleTempoChange(double time, bool shiftsFollowing);
    void tellThatTimeCannotChange();

    void scrollByDrag(ZKPoint distance);
    void zoomByDrag(ZKPoint point, ZKPoint previousPoint);
    void dragBeat(ZKPoint point, ZKPoint previousPoint, int32_t flags);
    void dragNotes(float distance, int32_t flags);
    void dragMelody(float distance);
    int32_t takeDraggedQuanta();
    /// An outline of the pressed note, where the pointer has it.
    void showDragOutline(float dx, float dy);
    void setDragOutlineRect(ZKRect rect);

    ZKRef<SXArrangement> _arrangement;
    ZKListOf<SXArrangementMelodyRep> _trackReps;
    ZKRef<SXArrangementMelodyRep> _borderTrackRep; ///< whose lower border the pointer is at
    ZKRef<SXArrangementMelodyRep> _dragTargetRep;  ///< whose header the pointer is at
    int32_t _trackHeight = 80;
    float _storedTrackHeight = 80; ///< before the last zoom
    float _energyScale = 1;
    float _dragOffset = 0;
    Gesture _gesture = Gesture::None;
    int32_t _dragQuanta = 0;       ///< the grid of the melody that is dragged; -1 for bars, 0 without one
    double _timeDragRemainder = 0; ///< seconds that are not yet a step of the grid
    bool _showsScoreNotes = false;
};
