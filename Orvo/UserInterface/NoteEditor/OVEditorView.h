#pragma once

#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/Gestures/SXDraggedPitches.h"

class OVInstrument;
class OVKeyMapping;
class OVProcessorController;
template <class Object>
class ZKNotificationTable;

/// The note editor of the instrument's panel: it shows the phrase of one key, plays it, and lets the user drag its
/// notes.
///
/// There are no tools. The first movement of a drag tells whether the notes change their time or their pitch, and Alt
/// frees them from grid and scale. Around the view stand controls, which the panel's UI document connects.
class OVEditorView : public SXEditorView {
    ZK_OBJECT(OVEditorView, SXEditorView)
public:
    void initObject() override;
    void releaseObjects() override;
    void breakResponderChain() override;
    void viewDidMoveToRootView() override;
    void viewWillLeaveRootView() override;
    void handleNotification(ZKNotification* notification) override;

    // -- What it shows

    /// Shows the key's phrase; null shows none.
    void setKeyMapping(OVKeyMapping* keyMapping);
    OVKeyMapping* getKeyMapping() const { return _keyMapping; }
    /// The one that has loaded the view, until its panel closes. It is not retained.
    void setController(OVProcessorController* controller);
    SXArrangement* getArrangement() override;
    void setArrangement(SXArrangement* arrangement) override;
    SXMelody* getFirstShownMelody() const;
    SXMelodyViewHost* getWindowController() override { return nullptr; }
    ZKList* getSelectedNotes() override;
    bool shouldSelectNoteGroups() override;

    // -- The controls around it

    virtual void updateToneScaleControls();
    void updateUndoButton();
    void takeCycleMode(bool cycles);
    void takeKey();
    void takeScale();
    void takeGrid();
    void takeQuant();
    void takeSnapMode();
    /// What the background shows. Drags go by the quantize size.
    int32_t getQuantizeQuanta() override { return _gridQuanta; }

    // -- Playing the key, as the keyboard does

    /// Stops a phrase that plays.
    void play();
    void stop();
    /// The key that `play` holds; -1 for none.
    int32_t getHeldKey() const;
    void releaseHeldKey();
    /// A finger on the same key may have let it go, or the host: from then on it is not the editor's.
    void keysDidChange();
    virtual void showPlayPosition();
    float getPlayPositionX() override;
    double getPlayPositionMinimumInterval() override { return 0.02; }

    // -- Actions, keys and the pointer

    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;
    bool isMouseDown() const { return _drag.has_value(); }

    // -- Place and size

    /// Whole bars, with one to the left of the phrase.
    void updateFrameToContent() override;
    float getLeadInWidth() override;
    void zoomBy(float horizontalFactor, float verticalFactor, int32_t mode) override;
    float getSmallestPixelsPerCent() override { return 0.05F; }
    void updateAmplitudeScale() override;
    /// Pixels of a quarter note in the phrase's tempo.
    float getPixelsPerBeat() const { return _pixelsPerBeat; }

    // -- Drawing

    const char* getMelodyRepresentationClassname() override { return "OVEditorMelodyRep"; }
    int32_t getNumberOfDrawingPasses() override;
    void drawRect(ZKRect rect) override;
    void drawBackground(ZKRect rect) override;
    void didDrawRect(ZKRect rect) override;
    void invalidateFrameRect(ZKRect rect) override;
    void drawFrameRect(ZKRect rect) override;
    void drawPlayPosition(float x) override;
    void redrawRect(ZKRect rect) override;

    // -- What it has not of the editing application

    void updateRepresentationTypes() override;
    bool hasBeatSnapSwitch() override { return false; }
    bool hasTimeGrid() override { return false; }
    bool showsBeatSnapInRuler() override { return false; }
    bool showsTimeSignatures() override { return false; }
    bool allowsBarOriginDragInRuler() override { return false; }
    bool allowsRulerDragging() override { return false; }
    bool isNoteAdaptionToTempoOff() override { return false; }
    bool usesModifierSnapForMouse() override { return false; }
    bool snapsPastedNotesToScale() override { return false; }
    bool acceptsSoundFileDrops() override { return false; }
    bool hasToolInspectors() override { return false; }
    void updateToolInspector() override {}
    using SXEditorView::selectionDidChange;
    void selectionDidChange(bool forced) override {}
    void createToolBox() override {}
    void toolWillChange(ZTDisplayRep* representation, SXNoteTool oldTool, SXNoteTool newTool) override {}
    void toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) override {}
    void updateCursorAtPoint(ZKPoint point, int32_t keyFlags) override {}

private:
    static const ZKNotificationTable<OVEditorView>& getNotifications();
    ZKRootView* getPanelRootView();
    bool isShowingPhrase(SXArrangement* phrase);
    void hidePhrase();
    void showPhrase(SXArrangement* phrase);
    void placePhraseInFrame();
    void updateControls();
    void moveNotesToToneScale(ZTToneScale* previousScale);

    // After edits: of some notes, and of whatever.
    void notesDidChange();
    void phraseDidChange();
    void undo(void (ZKUndoManager::*undoOrRedo)());

    bool isKeyPlaying() const;
    bool isKeyPlayedByUser() const;
    static bool sendNote(OVInstrument* instrument, const OVKeyMapping* keyMapping, int32_t velocity);

    // -- Dragging

    void selectPressedNote(bool extends);
    SXMelodyNote* getGrabbedNote() const;
    void dragSelectionRect(ZKPoint point);
    bool chooseDragDirection(ZKPoint point);
    void dragNotes(ZKPoint point, ZKPoint previousPoint);
    bool isTimeQuantized() const;
    void showDragImage(ZKPoint point);
    void dragPitch(float cents);
    void dragTime(double seconds);
    double getGridStep(int32_t direction);
    int32_t getDragStepQuanta(int32_t direction);
    bool changeTime(double seconds, int32_t direction);

    // What the controls send.
    void performPlay(ZKAction* action);
    void performStop(ZKAction* action);
    void performTakeCycleMode(ZKAction* action);
    void performTakeKey(ZKAction* action);
    void performTakeScale(ZKAction* action);
    void performTakeGrid(ZKAction* action);
    void performTakeQuant(ZKAction* action);
    void performTakeSnapMode(ZKAction* action);

    // Outlets.
    ZKRef<ZKControl> _toneScalePopUp;
    ZKRef<ZKControl> _toneKeyField;
    ZKRef<ZKControl> _cycleModeButton;
    ZKRef<ZKControl> _gridPopUp;
    ZKRef<ZKControl> _quantPopUp;
    ZKRef<ZKControl> _snapModePopUp;
    ZKRef<ZKControl> _undoButton;
    ZKRef<ZKControl> _nameField;

    ZKRef<OVKeyMapping> _keyMapping;
    ZKRef<OVKeyMapping> _heldKeyMapping;   ///< whose phrase the play button has started
    ZKRef<OVInstrument> _playedInstrument; ///< where it is held: the host may have loaded another program since
    bool _heldKeyIsDown = false;           ///< it goes down only with the next buffer
    OVProcessorController* _controller = nullptr;
    float _pixelsPerBeat = 0;
    int32_t _gridQuanta = 3072;
    int32_t _pitchSnapOfDrags = SXPitchModeRelativeScale;
    bool _frameIsOutdated = false;

    /// From the press of the button on.
    struct Drag {
        bool isSelectingByRectangle = false; ///< from a place without a note
        ZKRect grabbedRect;                  ///< where the note was
        bool directionIsFixed = false;       ///< upwards and downwards, or sideways
        int32_t pitchSnapMode = SXPitchModeFree;
        std::optional<SXDraggedPitches> formerPitches; ///< once they are dragged
        int32_t quanta = 0;                            ///< of a step in time; -1 is a bar, 0 none
        double stepDuration = 0;                       ///< in seconds, where the note was
        double timeRemainder = 0;                      ///< of steps, in seconds
        bool stretchMovesStart = false;
    };
    std::optional<Drag> _drag; ///< while the button is down
};
