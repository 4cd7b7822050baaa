#pragma once

#include "Common/UserInterface/Views/SXNoteTool.h"
#include "Common/UserInterface/Views/ZTRepresentationView.h"

#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

class SXArrangement;
class SXBarTimeDefinition;
class SXMelody;
class SXMelodyMidiOutput;
class SXMelodyNote;
class SXMelodyViewHost;
class SXMidiNoteInput;
class SXPlayPositionLine;
class SXSecondaryView;
class SXSoundFileDrop;
class SXSourceWave;
class SXTimeMarker;
class SXTimeTrack;
class SXTimeTrackClient;
class SXWaveSegment;
class SXZoroHorizRulerView;
class ZKDraggingInfo;
class ZKMidiEvent;
class ZKSoundFile;
class ZKToolBox;
class ZTToneScale;
template <class Object>
class ZKNotificationTable;
template <class Object, class Sent>
class ZKSentActionTable;
struct SXTimeRange;

/// Shows the melodies of a phrase along an axis of time, and knows what all note views share: tools, grids, the
/// selection, the play position, and the actions of menus, keys and inspectors.
///
/// A second lies `getPixelsPerSecond` pixels wide. What the vertical axis means is the subclass's.
///
/// Grids are in quanta: -1 is a bar, 0 none.
class SXZoroView : public ZTRepresentationView {
    ZK_OBJECT(SXZoroView, ZTRepresentationView)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    // -- What it shows

    /// Null without one.
    virtual SXArrangement* getArrangement();
    /// Raises ZKNotImplementedException here: only editors can show another phrase.
    virtual void setArrangement(SXArrangement* arrangement);
    /// The window's controller, or null.
    virtual SXMelodyViewHost* getWindowController();
    SXMelody* getCurrentMelody() const;
    bool setCurrentRepresentation(ZTDisplayRep* representation) override;
    bool linksItemToCurrentRepresentation() override;
    virtual bool isShowingMelody(SXMelody* melody) { return false; }
    virtual void removeAllRepresentations() {}
    virtual void selectNextTrack() {}
    virtual void selectPreviousTrack() {}
    virtual void updateAudibleTracks() {}

    /// While it is on the screen it follows the transport, and a MIDI keyboard plays its notes.
    virtual void activate();
    virtual void deactivate();
    bool isActive() const { return _isActive; }
    virtual void handleMidiEvent(ZKMidiEvent* event, double systemTime);

    // -- Tone scale

    virtual ZTToneScale* getToneScale();
    /// Once its window is open, it follows the tone scale and the tempo map.
    void observePhrase();
    virtual void toneScaleDidChange();
    virtual void toneScaleTuningDidChange() {}
    virtual void toneScaleKeyStepsDidChange() {}
    /// Takes the notes along into the new key, where the phrase wants that.
    virtual void resnapNotesIfNeeded();
    virtual void applyToneScaleToMelodies();

    // -- Axis of time

    float getPixelsPerSecond() const { return _pixelsPerSecond; }
    float getXForTime(double seconds) const { return static_cast<float>(seconds * _pixelsPerSecond + _originX); }
    double getTimeAtX(float x) const { return (x - _originX) / _pixelsPerSecond; }

    enum ZoomMode : int32_t {
        ZoomsVertically = 1,
        ZoomsHorizontally = 2,
        ZoomsAroundCenter = 4,
        ZoomsFromLeft = 0x10,
        ZoomsFromRight = 0x20,
        ZoomsFromTop = 0x40,
        ZoomsFromBottom = 0x80,
    };
    virtual void zoomBy(float horizontalFactor, float verticalFactor, int32_t mode);
    virtual void zoomWithWheel(ZKPoint point, int32_t wheelDelta);
    virtual void zoomToRect(ZKRect rect, bool centers) {}
    /// Makes room for notes that lie higher or lower than what is seen.
    virtual void revealAllPitches() {}
    virtual void restoreFittedZoom() {}
    void zoomToMarker(SXTimeMarker* marker);
    void zoomInVertically() override;
    void zoomOutVertically() override;
    void zoomInHorizontally() override;
    void zoomOutHorizontally() override;

    enum TimePlace : int32_t { AtRight = 0, AtLeft = 1, AtMiddle = 2 };
    void scrollToTime(int32_t place, double seconds);
    void scrollToShowTime(double seconds);
    void scrollToMarker(SXTimeMarker* marker);
    void revealPlayPosition();
    void centerOnNote(SXMelodyNote* note);
    void saveVisibleRect();
    void restoreSavedVisibleBottom();
    /// Room to the left of second 0.
    virtual float getLeadInWidth();
    virtual void updateFrameToContent() {}
    void updateLayout() override { updateFrameToContent(); }
    void setSecondaryView(SXSecondaryView* view) { _secondaryView = view; }
    virtual void redrawSecondaryView() {}

    // -- Grids

    enum TimeDisplayMode : int32_t { BarsAndBeats = 0, Seconds = 1, SMPTE = 2 };
    virtual void setTimeDisplayMode(int32_t mode);
    int32_t getTimeDisplayMode() const { return _timeDisplayMode; }
    /// Whether seconds stand behind the notes, and not beats.
    bool isClockTimeBackground() const;
    virtual int32_t getQuantizeQuanta();
    void setQuantizeQuanta(int32_t quanta);
    /// Also while the view shows none.
    int32_t getChosenQuantizeQuanta() const { return _quantizeQuanta; }
    /// What edits go by: never a bar.
    int32_t getEffectiveQuantizeQuanta();
    int32_t getMouseSnapQuanta(int32_t keyFlags);
    virtual void updateTimeGridDisplay();

    // -- What it does and does not do. Subclasses answer otherwise.

    virtual bool hasBeatSnapSwitch() { return true; }
    virtual bool hasTimeGrid() { return true; }
    virtual bool showsBeatSnapInRuler() { return true; }
    virtual bool showsTimeSignatures() { return true; }
    virtual bool allowsBarOriginDragInRuler() { return true; }
    virtual bool allowsRulerDragging() { return true; }
    virtual bool isNoteAdaptionToTempoActive();
    virtual bool isNoteAdaptionToTempoOff() { return !isNoteAdaptionToTempoActive(); }
    virtual bool adaptsNotesToTempo() { return isNoteAdaptionToTempoActive(); }
    virtual bool isBeatSnapActive();
    virtual void setBeatSnapActive(bool isActive);
    virtual bool isBeatSnapActiveForModifiers(int32_t keyFlags);
    virtual bool snapsTimeToGrid() { return isBeatSnapActive(); }
    int32_t getPitchSnapMode() const { return _pitchSnapMode; }
    /// 0 where notes don't snap at all.
    int32_t getActivePitchSnapMode() const { return _beatSnapActive ? _pitchSnapMode : 0; }
    virtual bool isScaleSnapActive() { return false; }
    virtual bool snapsPitchToScale() { return isScaleSnapActive(); }
    virtual bool snapsPastedNotesToScale() { return false; }
    virtual bool shouldAdaptPastedNotesToScale();
    virtual bool usesModifierSnapForMouse() { return true; }
    virtual bool isEditPitchToolActive() { return _tool == SXEditPitchTool; }
    virtual bool canEditAssignments() { return false; }
    virtual bool isCorrectingDefinition() { return false; }
    virtual bool allowsSeparationEditing() { return false; }
    virtual bool allowsNoteSplitting() { return false; }
    virtual bool allowsTimeHandleRotation() { return false; }
    virtual bool allowsPitchStepActions() { return false; }
    virtual bool allowsPitchTransitionEditing() { return false; }
    virtual bool editsNoteAttacks() { return false; }
    bool isDefinitionView() const { return _isDefinitionView; }
    /// Not while it shows what was detected.
    bool canEditNotes() { return !_isDefinitionView && !isCorrectingDefinition(); }
    bool canPlayDetectedPitch() { return _isDefinitionView || isCorrectingDefinition(); }

    // -- Tools

    SXNoteTool getTool() const { return _tool; }
    /// The name is that of the action which chose it, or null.
    virtual void setTool(SXNoteTool tool, ZKString* actionName);
    virtual void selectToolWithId(SXNoteTool tool) { setTool(tool, nullptr); }
    virtual void refreshToolState();
    /// Around every change of the tool, of the current representation, and of what the tool depends on.
    virtual void toolWillChange(ZTDisplayRep* representation, SXNoteTool oldTool, SXNoteTool newTool) {}
    virtual void toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) {}
    virtual void updateRepresentationTypes() {}
    const ZTRepresentationTypes& getSelectableRepresentationTypes() const { return _selectableRepresentationTypes; }
    virtual void updateToolInspector() {}
    virtual void createToolBox() {}
    virtual ZKToolBox* getToolBox();
    void setShowsInspector(bool shows);
    /// The controller of what the tool shows beside it, or null.
    ZKObject* getInspectorPanel() const { return _inspectorPanel; }

    // -- Pointer, keys and cursors

    void handleEvent(ZKEvent* event) override;
    virtual void handleOtherEvent(ZKEvent* event) {}
    virtual bool isCommandKeyDown(int32_t keyFlags);
    virtual bool isAltKeyDown(int32_t keyFlags);
    /// Shift alone adds to the selection, and takes away from it.
    static bool extendsSelection(int32_t keyFlags);
    /// What a press would take hold of: the frontmost that the tool selects, or null.
    ZTDisplayRep* findSelectableRepAtPoint(ZKPoint point);
    virtual bool shouldHitTest(ZKPoint point, ZTDisplayRep* representation) { return representation; }
    virtual void updateCursorAtPoint(ZKPoint point, int32_t keyFlags);
    virtual bool usesContextCursors() { return false; }
    /// What the tool becomes over a note's edge, middle or transition.
    virtual SXNoteTool getContextTool(SXNoteTool tool, ZTDisplayRep* hit, ZKPoint point, int32_t keyFlags);
    static ZKCursor* getCursorForTool(SXNoteTool tool);
    /// Ends the pointer's work at once, as after an alert.
    void abortMouseTracking() { _abortsMouseTracking = true; }

    // -- Selection

    /// In the melody's order; new and autoreleased.
    virtual ZKList* getSelectedNotes();
    bool hasSelectedNotes() { return getSelectedNotes()->getCount() > 0; }
    bool hasSelectedNotesToEdit() { return canEditNotes() && hasSelectedNotes(); }
    /// In the current melody.
    bool hasNotes() const;
    bool hasNotesToEdit() { return canEditNotes() && hasNotes(); }
    static bool areNotesConsecutive(ZKList* notes);
    void selectNote(SXMelodyNote* note);
    /// Answers for how many seconds it plays.
    double selectAdjacentNote(bool backwards, bool plays, bool extends);
    /// Needs a current representation.
    void selectOnlyNotes(ZKList* notes);
    virtual void selectAllNotes() {}
    // Only editors know pitches: the same note, and that in any octave.
    virtual bool canSelectAlikeNotes() { return false; }
    virtual void selectSameNotes() {}
    virtual void selectEqualNotes() {}
    /// All that begin at the same place of their bars as the selected ones.
    void selectNotesOnSameBeat();
    void selectFollowingNotes();
    void selectNotesBetweenLocators();
    void invertSelection();
    virtual void selectionDidChange(bool forced);
    virtual bool shouldSelectNoteGroups();
    virtual bool wantsNoteGroupSelection();
    static bool toolShowsNoteGroups(SXNoteTool tool);
    /// The user's choice for all note views.
    static void setWantsNoteGroupSelection(bool wants);
    void updateSelectionRect(bool repeats);
    /// While the user draws it; the notes follow a little later.
    void dragSelectionRect(ZKRect rect);
    void endSelectionRect();
    void setSelectionFrame(ZKRect rect);

    // -- Transport and play position

    double getCurrentPosition();
    void setCurrentPosition(double seconds);
    /// Where the song was before its bars changed. It has played on since, as fast as it did.
    struct PlayedPlace {
        double time;
        double quarterNotes;
        double tempo;
    };
    PlayedPlace getPlayedPlace();
    void continueFrom(const PlayedPlace& place);
    void setLocatorsToEncloseSelection(bool snapsToGrid);
    void playSelection(ZKAction* command);
    void playOriginal(ZKAction* command);
    void playDetectedPitch(ZKAction* command);
    void startPlayPositionTimer();
    bool stopPlayPositionTimer();
    virtual double getPlayPositionMinimumInterval();

    virtual float getPlayPositionX();
    virtual void updatePlayPosition();
    virtual void redrawRect(ZKRect rect);
    virtual void drawPlayPosition(float x);
    void setShowsPlayPosition(bool shows);
    void refreshPlayPosition();
    void suspendFollowing(bool isSuspended);
    bool isFollowingSuspended() const;
    enum FollowMode : int32_t { FollowsContinuously = 0, FollowsByPages = 1 };
    /// The user's choices for all note views.
    static void setFollowsPlayPosition(bool follows, int32_t followMode);
    static bool followsPlayPosition();
    static int32_t getFollowMode();

    // -- Edits. A title is translated; closing a step keeps what follows out of it.

    void setUndoActionName(ZKString* title, bool closesStep);
    void closeUndoStep();
    /// Does both, with the text of a note view.
    void finishUndoStep(const char* title);
    /// In the score, too.
    void showChangedNotes();
    virtual void deleteSelectedNotes() {}
    virtual void cutSelectedNotes() {}
    virtual void copySelectedNotes() {}
    /// With the pitches that the selected notes have, or those that were copied.
    virtual void pasteNotes(bool takesReplacedPitches) {}
    virtual void pasteNotePitches();
    virtual ZKList* copySelectionToParallelTrack(bool cuts, int32_t direction, bool sameSourceOnly, bool varies) {
        return nullptr;
    }
    void quantizeCurrentMelody(ZKList* notes, float amount, int32_t noteValue);
    /// From the recorded times. The tool for it puts all notes on their places then.
    void reassignScorePositions(SXMelody* melody, ZKList* notes);

    // -- The tempo map. A null bar position is that of the play position.

    /// That one, or all by the same factor. Where the notes follow the map and can't, it stays as it was.
    void changeTempo(float tempo, SXBarTimeDefinition* barPosition, bool changesAll, bool tellsFailure);
    void setSignatureNumerator(SXBarTimeDefinition* barPosition, int32_t numerator);
    void setSignatureDenominator(SXBarTimeDefinition* barPosition, int32_t denominator);
    /// Whether the notes follow changes of the map, in all views of the document.
    void setNoteAdaptionToTempoActive(bool isActive);
    void toggleNoteAdaptionToTempo();
    // After a change of the map; no bar positions stand for all.
    /// The notes keep their musical positions. False when some can't, and while something is recorded to them.
    bool applyTimeChangesToNotes(ZKList* changedBarPositions);
    /// The notes keep their times, and get other places in the bars.
    void retimeNotesForTimeChanges(ZKList* changedBarPositions);
    virtual void setEditsTimeTrack(bool editsTimeTrack);
    bool editsTimeTrack() const { return _editsTimeTrack; }
    virtual void timeScaleDidChange(bool isFinal) {}
    /// Before each edit of the map. A view that shows the notes in other bars than their own goes back to these.
    virtual void timeTrackWillChange() {}
    virtual void timeTrackDidChange();
    virtual bool editTimeTrack(float startSeconds, float endSeconds, int32_t mode);
    virtual bool addChangedBarPositions(int32_t quanta);
    virtual bool applyChangedBarPositions();

    // -- Actions

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    /// Names that do nothing here.
    virtual ZKList* getIgnoredActionNames();
    /// What inspectors send: a value that changes while the user drags, and sometimes an object. A choice n comes as
    /// n + 0.5.
    virtual void performActionWithValue(ZKAction* action, float value, ZKObject* object);
    struct SentValue;
    using ValueActions = ZKSentActionTable<SXZoroView, const SentValue&>;
    /// What the application sends, without a value, to the current note view, whichever window has the keyboard. It
    /// asks here when that is possible.
    static const ValueActions& getCommands();

    // -- Sound files that are dropped. While one hovers, a frame shows where it would come.

    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;
    void concludeDrop(ZKDraggingInfo* info) override;
    virtual bool acceptsSoundFileDrops() { return false; }
    virtual bool acceptsUnanalysedSoundFiles() { return false; }
    /// Makes the image, and answers its place. The notes are null for a sound that is not analysed.
    virtual ZKRect createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo* info);
    /// An empty one where nothing can be dropped.
    virtual ZKRect getDropRectAtPoint(ZKRect rect, ZKPoint point) { return {}; }
    virtual SXMelody* getMelodyForDrop(ZKPoint point) { return nullptr; }
    virtual void adaptNotesToToneScale(ZKList* notes, SXMelody* melody) {}

    // -- Drawing

    void drawRect(ZKRect rect) override;
    void drawBackground(ZKRect rect) override;
    void willDrawRect(ZKRect rect) override;
    void didDrawRect(ZKRect rect) override;
    void restoreBackgroundInRect(ZKRect rect) override;
    /// The view did scroll.
    void editorHookOne() override;
    /// The user moves a scroller: from now on he chooses what is seen.
    void editorHookTwo(ZKScroller* scroller) override;
    virtual void setGridColor(ZKGraphicsContext* context, float level);
    /// From the pitch of 0 cents down to the border of its lane.
    float getBackgroundTileOffset() const { return _backgroundTileOffset; }
    virtual void invalidateFrameRect(ZKRect rect);
    virtual void drawFrameRect(ZKRect rect);
    void updateNoteGroupDisplay();
    /// Null where there is none.
    SXZoroHorizRulerView* getTimeRuler();

protected:
    /// Where notes snap to a key, those that don't belong to it stay beside it.
    static bool keepsChromaticNotes();
    static ZKRef<ZKList> newListOfNames(std::span<const char* const> names);
    bool isMusicalTime() const;
    // These mark what stands around the clip view to be drawn anew.
    void redrawHorizontalRuler();
    void redrawVerticalRuler();
    void redrawScrollers();
    void redrawWithRulers();
    // The texts are translated. Where nobody can be asked, the answer is no.
    static void tellUser(const char* title, const char* message, const char* table = "Melody");
    static void tellThatTimeCannotChange(const char* table = "Melody");
    static bool askUser(const char* title, const char* question, const char* yes);
    /// Whether the notes of that sound can be separated anew; else the user is told why not.
    bool checkReseparationData(SXSourceWave* sourceWave);
    void separateNotesOfSourceWave(SXSourceWave* sourceWave);

    /// How far the axis of time goes: beyond all notes.
    double getShownEndTime();
    /// Draws all of it there.
    void scrollToNewContent(ZKPoint position);

    /// Lives while the view itself changes a melody.
    class Edit {
    public:
        explicit Edit(SXZoroView* view) : _view(view) { _view->_isEditingMelody = true; }
        ~Edit() { _view->_isEditingMelody = false; }
        Edit(const Edit&) = delete;
        Edit& operator=(const Edit&) = delete;

    private:
        const ZKRef<SXZoroView> _view;
    };
    /// How high notes are drawn: so that those of average loudness are about as high in all phrases. The usual scale is
    /// that of a phrase at half the greatest loudness.
    void fitEnergyScale(float& scale, float usualScale);

    // These work on the current melody. The table has the texts for what can't be done.
    void removeSelectedNotes(bool copiesFirst);
    void pasteIntoCurrentMelody(bool takesReplacedPitches, const char* table);
    /// Before they are shown. Notes that took other pitches are not told.
    virtual void didPasteNotes(SXMelody* melody, ZKList* notes) {}
    /// Answers the new notes, or null.
    ZKList* copySelectionToNeighbour(bool cuts, int32_t direction, bool sameSourceOnly, bool varies);

    float _pixelsPerSecond = 66;
    float _storedPixelsPerSecond = 66; ///< before the last zoom
    float _storedPixelsPerCent = 0.1F;
    int32_t _quantizeQuanta = 3072;
    int32_t _timeDisplayMode = BarsAndBeats;
    int32_t _pitchSnapMode = 0; ///< of SXPitchMode
    int32_t _savedPitchSnapMode = 0;
    SXNoteTool _tool = SXSelectTool;
    SXNoteTool _previousTool = SXSelectTool;
    SXNoteTool _activeTool = SXSelectTool; ///< what the pointer does now
    ZKRef<ZKString> _toolActionName;
    ZKRef<ZKString> _previousToolActionName;
    ZTRepresentationTypes _displayedRepresentationTypes;
    ZTRepresentationTypes _selectableRepresentationTypes;
    ZKRef<SXSecondaryView> _secondaryView;
    ZKRef<ZKToolBox> _toolBox;
    ZKRef<ZKObject> _inspectorPanel;
    bool _isDefinitionView = false;
    bool _beatSnapActive = true;
    bool _editsTimeTrack = false;

    // Behind the notes: columns of a beat each, or of a second. The images are for one that begins a bar, and for any
    // other; they repeat from above to below.

    struct TimeColumn {
        float x, endX; ///< whole pixels
        double time;
        int32_t beatInBar; ///< 0 begins a bar; a second never does
        int32_t quanta;    ///< its length, for a second 0
    };
    /// From left to right, with their subdivisions and what the tempo map's editor marks.
    void drawTimeColumns(ZKRect rect);
    virtual void drawColumn(const TimeColumn& column, ZKRect rect);
    bool showsBeatLine(const TimeColumn& column) const;
    /// Where the images begin at or above that place.
    float getTileTop(float y) const;
    ZKSize _backgroundTileSize;
    float _backgroundTileOffset = 0;

    // While the pointer works.
    ZKRef<ZKList> _selectionAtMouseDown;
    ZKRect _selectionRect;
    ZKRect _dragFeedbackRect;
    int32_t _mouseQuantizeQuanta = 0;
    int32_t _mousePitchSnapMode = 0;
    bool _isEditingMelody = false;

    std::shared_ptr<SXSoundFileDrop> _soundFileDrop;
    std::shared_ptr<SXPlayPositionLine> _playPositionLine;
    float _playedExtent = 60; ///< seconds

    void forgetChangedBarPositions() { _changedBarPositions.removeAll(); }

    /// Those of the commands that edit the selected notes.
    static const ValueActions& getNoteCommands();

private:
    // -- Actions by their names, a table for each subject

    using Actions = ZKActionTable<SXZoroView>;
    static const Actions& getActions();
    static const Actions& getToolActions();
    static const Actions& getToolBoxActions();
    static const Actions& getSoundActions();
    static const Actions& getMarkerActions();
    static const Actions& getPlaceActions();
    static const Actions& getSelectionActions();
    static const Actions& getPlayActions();
    static const Actions& getClipboardActions();
    static const Actions& getGroupActions();
    bool isForNextResponder(ZKString* actionName);
    void scrollToNumberedMarker(ZKAction* action);
    void setPlayRangeStartToCurrentPosition();
    void setPlayRangeEndToCurrentPosition();
    void zoomToAllNotes();
    /// Makes one group of the selected notes, or takes their groups apart.
    void toggleNoteGroup();
    void setNoteGroupMainNote();
    void finishEditOfNotes(const char* undoTitle);
    void continueStepOfHeldKey(ZKUndoManager* undoManager);
    std::vector<const ZKObject*> _notesOfLastKey; ///< only compared
    uint64_t _stateAfterLastKey = 0;              ///< of the document

    // -- Commands, and the settings that controls send

    static const ValueActions& getValueActions();
    void resetNotesTime(bool keepsLength);

    static const ValueActions& getSeparationCommands();
    void reassignScoreNotes(SXMelody* melody, ZKList* notes);
    void separateTrill(SXMelody* melody, ZKList* notes);
    void separateSlide(SXMelody* melody, ZKList* notes);
    static bool isOneNote(ZKList* notes);
    void finishSeparation(SXMelody* melody, ZKList* pieces, int32_t noteType);
    void separateNotesToGrid(SXMelody* melody, ZKList* notes);
    void separateNotesToTimeMap(SXMelody* melody, ZKList* notes);
    void finishSeparationAtBeats();
    void changeSeparationSensitivity(float step);
    void openDefinitionEditor();
    void resetToDefinition(bool takesOriginalPosition);
    void writeArrangementPropertiesToSoundFiles();

    static const ValueActions& getTempoCommands();
    using TimeTrackChange = ZKList* (*)(SXTimeTrack& timeTrack, SXBarTimeDefinition* current);
    void changeTimeTrack(TimeTrackChange change, bool takesNotesAlong);
    using TimeTrackFit = bool (*)(SXZoroView& view, SXTimeTrack& timeTrack, SXWaveSegment* firstWaveSegment);
    void fitTimeTrackToMelody(TimeTrackFit fit);
    void takeDetectedTimeTrack(bool takesNotesAlong);

    static const ValueActions& getPlaySettings();
    static const ValueActions& getMidiSettings();
    void takeQuantizeSize(const SentValue& sent);
    void changePlaySetting(const std::function<void(SXMelody& melody, ZKList* notes)>& change);
    void changeMidiSetting(const std::function<bool(SXMelodyMidiOutput& output)>& change);

    // What it hears of: always, while it is active, and once its window is open.
    static const ZKNotificationTable<SXZoroView>& getNotifications();
    static const ZKNotificationTable<SXZoroView>& getTransportNotifications();
    static const ZKNotificationTable<SXZoroView>& getMidiNotifications();
    static const ZKNotificationTable<SXZoroView>& getPhraseNotifications();
    void observeMidiInput(bool observes);
    void takeMidiEvents();
    void releaseMidiKeys();
    void transportDidStop();
    void appearanceDidChange();
    void trackMouse(ZKEvent* event);
    bool isNearBeat(float x);
    void selectMarkerInRuler(SXTimeMarker* marker);
    SXMelodyNote* findAdjacentNote(ZKList* selectedNotes, bool backwards);
    double playRange(SXTimeRange range);
    void collectChangedBarPositions(ZKList* barPositions);
    void finishSignatureChange(ZKList* barPositions);
    void finishTimeTrackChange(const char* undoTitle);
    void scrollToQuarterNotes(double quarterNotes);
    bool changeTimeTrackWithNotes(const std::function<ZKList*()>& change);
    TimeColumn getTimeColumnAtX(SXTimeTrackClient* client, float x) const;
    void drawSubdivisions(SXTimeTrackClient* client, const TimeColumn& column, int32_t gridQuanta, ZKRect rect);
    void drawTimeTrackMarks(SXTimeTrackClient* client, ZKRect rect);

    std::shared_ptr<SXMidiNoteInput> _midiNoteInput;
    ZKRef<ZKTimer> _selectionRectTimer;
    ZKListOf<SXBarTimeDefinition> _changedBarPositions;
    ZKRect _previousSelectionRect;
    ZKRect _savedVisibleRect;
    bool _observesTransport = false;
    bool _isActive = false;
    bool _abortsMouseTracking = false;
    bool _timeGridInSeconds = false;
    bool _showsInspector = false;
};
