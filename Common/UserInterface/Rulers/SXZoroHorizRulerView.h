#pragma once

#include "Common/UserInterface/Rulers/SXZoroRulerView.h"

#include <optional>

class SXArrangement;
class SXBarTimeDefinition;
class SXTimeMarker;
class SXTimeTrack;
class SXTimeTrackClient;
struct SXClick;

/// The ruler above a note view shows its time: bars with their signatures and tempos, or minutes and seconds; below
/// them the markers, and the play range between its locators.
///
/// In the lower band the play range is set and dragged. Above it a click moves the play position, and the phrase plays
/// for as long as the button is held. What the user may change of the tempo map is dragged or typed in place.
class SXZoroHorizRulerView : public SXZoroRulerView {
    ZK_OBJECT(SXZoroHorizRulerView, SXZoroRulerView)
public:
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;
    void viewWillLeaveRootView() override;

    float getRuleThickness() override { return 32; }
    ZKPoint convertPointFromClientView(ZKPoint point) override { return {point.x, 0}; }
    /// On a whole pixel.
    virtual float getXForTime(double seconds);
    virtual double getTimeForX(float x);

    // The flag above the line at the play position goes with that line.
    void followPlayPosition();
    void hidePlayPosition();

    // -- Play range and sound range

    virtual void setPlayRangeStart(double seconds);
    virtual void setPlayRangeEnd(double seconds);
    virtual void setPlayRange(double start, double end);
    /// Whether the play range follows the pointer, and comes to the grid when that lets go.
    virtual bool snapsPlayRangeAtRelease() { return true; }
    virtual void setSoundStart(double seconds);
    virtual void setSoundEnd(double seconds);

    // -- Markers

    /// Makes the marker's range the play range, and goes there.
    void selectMarker(SXTimeMarker* marker);
    /// After and before the selected one; without one, the first and the last. Null when there is none.
    SXTimeMarker* getNextMarker();
    SXTimeMarker* getPreviousMarker();
    SXTimeMarker* getMarkerAtPoint(ZKPoint point);
    ZKRect getMarkerTitleRect(SXTimeMarker* marker);
    /// On the baseline.
    virtual ZKPoint getMarkerTitleOrigin(SXTimeMarker* marker);
    void beginEditingMarkerTitle(SXTimeMarker* marker);
    /// When the notes' view scrolls or zooms.
    void followEditedMarker();

    // -- Tempo map

    /// Whether the user is dragging them.
    bool isMovingBars() const { return _drag == Drag::Anchor || _drag == Drag::BarLine; }

    enum DefinitionLabel : int32_t { TempoLabel = 1, NumeratorLabel = 2, DenominatorLabel = 3 };
    struct DefinitionHit {
        SXBarTimeDefinition* definition = nullptr; ///< null when there is no label
        DefinitionLabel label = TempoLabel;
        ZKRect rect;
    };
    DefinitionHit hitTestDefinitionLabels(ZKPoint point);
    void beginEditingDefinition(const DefinitionHit& hit);
    /// Lets the user type by how many bars the map moves.
    void beginEditingAnchor();

    // -- As a view

    void handleEvent(ZKEvent* event) override;
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;
    void pointerWasTaken() override { stopScrubbing(); }
    void mouseMovedAt(ZKPoint point, int32_t keyFlags) override;
    void drawRect(ZKRect rect) override;

protected:
    void createTileImages() override;
    void drawTileImagesInRect(ZKRect rect) override;
    virtual void drawRulerBorderInRect(ZKRect rect);
    /// Between the labels and the markers.
    virtual void drawOverlayInRect(ZKRect rect) {}
    virtual void drawPlayRangeInRect(ZKRect rect);
    virtual void drawLocatorsAt(float startX, float endX, ZKRect rect);
    /// Whether the grid's lines stand between the beats.
    virtual bool showsGridMarks() { return true; }

    virtual ZKFont* getMarkerFont();
    virtual ZKFont* getBarNumberFont();
    virtual ZKFont* getSecondsFont();
    virtual ZKFont* getDefinitionFont();
    virtual ZKColor* getTextColor();
    virtual ZKColor* getBarNumberColor();
    virtual ZKColor* getSecondsColor();
    virtual ZKColor* getDefinitionColor();

    static constexpr float barNumberBaseline = 15;
    /// Whether anything but bar numbers needs the place.
    virtual bool hasRoomForBarNumberAt(float x) { return true; }
    /// Of a bar that starts at this pixel; 0 where none does, or it has no number.
    float getBarNumberWidthAt(float x);

    /// What the pointer has grabbed at that point.
    virtual bool hitTestHandles(ZKPoint point);
    /// The phrase of the note view, or null.
    SXArrangement* getShownArrangement();

private:
    void stopPointerAndTyping();

    // -- Drawing

    /// A beat or a second between its edges.
    struct Beat {
        float x = 0;
        float endX = 0;
        bool isBarStart = false;
    };
    void drawSecondTilesInRect(ZKRect rect);
    void drawBeatTilesInRect(ZKRect rect);
    void drawBeat(const Beat& beat, ZKRect rect);
    bool showsGrid();
    void drawGridMarks(const Beat& beat, const SXClick& click, SXTimeTrackClient& client);
    void drawGridMark(float x);
    void drawAnchor(SXTimeTrack* timeTrack);
    void drawSecondsInRect(ZKRect rect);
    void drawBarNumbersInRect(SXTimeTrack* timeTrack, ZKRect rect);
    bool showsBarNumber(const SXTimeTrack& timeTrack, int64_t bar);
    void drawDefinitionsInRect(SXTimeTrack* timeTrack, ZKRect rect);
    /// Whether there is room for signature and tempo.
    bool showsDefinition(SXBarTimeDefinition* definition);
    void drawMarkers(SXTimeTrack* timeTrack);
    void drawBandOfPlayRange();
    ZKRect getPlayPositionFlagRect(float x);
    void drawPlayPositionFlag();

    // -- Pointer

    enum class Drag {
        None,
        PlayRangeStart,
        PlayRangeEnd,
        PlayRange, ///< from the press to the pointer
        Anchor,    ///< the first bar line, and all others with it
        BarLine,   ///< changes the tempo
        Scrub,     ///< plays where the pointer is
    };
    void grab(Drag drag, double seconds);
    void setAutoscrollingEnabled(bool isEnabled);
    void pressPlayRange(int32_t flags, int32_t clickCount);
    void pressBars(ZKPoint point, int32_t flags, int32_t clickCount);
    void startScrubbing();
    void stopScrubTimer();
    void stopScrubbing();
    void dragAnchor(ZKPoint point, int32_t flags);
    void dragAnchorByGrid(ZKPoint point);
    void shiftMap(int32_t quanta);
    void snapPlayRange(Drag drag);

    // -- Typing

    struct Typed {
        ZKRef<ZKTextField> field; ///< null when nothing is to be done
        ZKRef<SXTimeMarker> marker;
        ZKRef<SXBarTimeDefinition> definition;
    };
    /// Selects the field's text. Its action comes back here when the user is done.
    void beginTyping(ZKTextField* field, ZKView* superview, ZKString* actionName);
    Typed takeTyped();
    void removeTextField();
    void takeTempo(ZKAction* action);
    void takeNumerator(ZKAction* action);
    void takeDenominator(ZKAction* action);
    void takeAnchorShift(ZKAction* action);
    void takeMarkerTitle(ZKAction* action);
    ZKRect getMarkerFieldFrame(SXTimeMarker* marker);
    SXTimeMarker* getMarkerBeside(int32_t direction);
    static int32_t getTempoPrecision();

    Drag _drag = Drag::None;
    ZKPoint _mouseDownPoint;
    double _mouseDownTime = 0;
    double _dragOffset = 0;     ///< from the pointer to what it has grabbed, in seconds
    float _anchorLastX = 0;     ///< where the pointer was when the anchor last moved by the grid
    float _anchorDragDelta = 0; ///< how far the anchor's picture has gone since then
    bool _rangeDragStarted = false;
    bool _scrubStarted = false;
    ZKRef<ZKTimer> _scrubTimer;

    std::optional<float> _playPositionFlagX; ///< nothing while it is hidden

    ZKRef<SXTimeMarker> _selectedMarker;

    ZKRef<ZKTextField> _textField; ///< while the user types, and what it is about
    ZKRef<ZKString> _textBefore;
    ZKRef<SXTimeMarker> _editedMarker;
    ZKRef<SXBarTimeDefinition> _editedDefinition;
};
