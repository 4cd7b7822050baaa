#pragma once

#include "Common/UserInterface/Appearances/ZTColorTable.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <functional>
#include <span>

/// How notes look, and what lies behind them: lanes, rulers and grids. All note views draw with the shared appearance,
/// into the current graphics context, and ask for it each time. Controls have an appearance of their own, ZKAppearance.
///
/// Its class is a style which the user may choose. A change is told with "ZKAppearanceDidChangeNotification".
class SXAppearance : public ZKObject {
    ZK_OBJECT(SXAppearance, ZKObject)
public:
    /// Where the user has chosen no style, it goes with the look of the windows.
    static SXAppearance* getSharedAppearance();

    // -- Styles. "Gray", "Blue", "Custom" and "Flat" are there from the beginning.

    static void registerAppearanceStyle(ZKString* className, ZKString* styleName);
    /// In the order in which they were registered.
    static ZKList* getAppearanceStyleNames();
    /// Of the style that suits the look of the windows.
    static ZKString* getDefaultStyleName();
    /// Does nothing for an unknown name.
    static void selectAppearanceStyle(ZKString* styleName);

    // -- Behind the notes

    enum Shade : int32_t { MediumShade = 0, LightShade = 1, DarkShade = 2 };
    /// What the lanes are there for: notes, the correction of a recording's notes, or their assignment to a scale.
    enum LaneMode : int32_t { PlainLanes = 0, DefinitionLanes = 1, AssignmentLanes = 3 };

    // These three fill a tile from 0, 0 on. A subdued one belongs to a column that doesn't begin a bar.
    virtual void drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode mode);
    virtual void drawTintedRulerBackground(float width, float height, bool isSubdued, Shade shade, bool isTinted);
    virtual void drawRulerBackground(float width, float height, bool isSubdued, Shade shade);
    /// Between lanes.
    virtual void drawGridLine(float x1, float y1, float x2, float y2, LaneMode mode);
    /// Between octaves, over the line that is there already.
    virtual void drawOctaveLine(float x1, float y1, float x2, float y2) {}
    /// The lane of a track that the user does not work on, over its background.
    virtual void dimLane(ZKRect rect) {}
    /// Between beats.
    virtual void drawEtchedLine(float x1, float y1, float x2, float y2);
    /// In the time ruler, where the grid is. It is marked while notes follow the tempo.
    virtual void drawRulerMark(float x, float top, float bottom, bool isMarked);
    /// At the lower edge of the time ruler, between the locators.
    virtual void drawPlayRange(ZKRect rect) {}
    /// In the time ruler, above the line at the play position. There may be none.
    virtual ZKSize getPlayPositionFlagSize() { return {}; }
    /// Between a ruler and the notes; above it, or to its left, there may be another line.
    virtual void drawRulerEdge(float x1, float y1, float x2, float y2);
    /// A row of the keyboard in the pitch ruler, with its upper edge. It is subdued while pitches don't snap.
    virtual void drawRulerKey(ZKRect row, bool isBlack, bool isSubdued);
    enum RulerKey : int32_t { BlackKey = 0, WhiteKey = 1, LowestKey = 2 }; ///< of an octave: its name has a number
    /// In the middle, with the current font.
    virtual void drawRulerKeyName(ZKString* name, ZKRect rect, RulerKey key, bool isSubdued);
    /// The height is that of a row.
    virtual ZKFont* getRulerKeyFont(float height);
    virtual ZKColor* getGreenColor();
    /// Images for tiles need no alpha then.
    virtual bool drawsOpaqueBackgrounds() { return true; }

    // -- Notes. An envelope has half the note's height for each column of pixels, from 0, 0 on.

    enum NoteState : int32_t {
        NoteOfOtherMelody = 0,
        PlainNote = 1,
        SelectedNote = 2,
        QuantizedNote = 3,  ///< while notes are quantized
        NoteUnderCurve = 4, ///< a plain one, over which its pitch is drawn
    };
    using Envelope = std::span<const float>;

    /// Of a muted note only the middle is drawn, unless it is selected. One that isn't active has no inside. The larger
    /// the two scales are, the finer it is drawn.
    virtual void drawNoteBlob(ZKSize size, Envelope envelope, NoteState state, bool isMuted, bool isActive,
                              float amplitudeScale, float pitchScale);
    /// Only what the rectangle needs.
    virtual void drawNoteBlobInRect(ZKSize size, Envelope envelope, NoteState state, bool isMuted, bool isActive,
                                    float amplitudeScale, float pitchScale, ZKRect clipRect);
    /// For a note that is dragged and stretched: a value of the envelope stands for that many columns.
    virtual void strokeNoteOutline(ZKSize size, Envelope envelope, float columnsPerValue);
    virtual void strokeNoteOutlineInRect(ZKSize size, Envelope envelope, float columnsPerValue, ZKRect clipRect);
    /// The pitch over a note, and the way from it to the next one. The note has the same coordinates.
    virtual void strokeCurvePath(ZKDrawPath* path, bool isHighlighted, ZKDrawPath* note, bool isNoteSelected);
    /// Where the formants of a note are, over notes. It is marked when it is selected.
    virtual void drawFormantBar(ZKRect rect, bool isMarked);
    /// Transitions are drawn twice: a wide line, and a thin one inside.
    virtual void setTransitionColor(bool isInner, bool isMarked);

    // -- Colours for all else

    virtual ZKColor* getCanvasColor();
    virtual ZKColor* getRulerTextColor();
    /// For lines over the notes: from 0, which stands out most, to 1, which is hardly seen.
    virtual ZKColor* getPencilColor(float lightness);
    /// The same for what parts the notes, while no tool works on that.
    virtual ZKColor* getSeparationColor(float lightness) { return getPencilColor(lightness); }
    /// Of lines and handles that are selected.
    virtual ZKColor* getHighlightColor();
    virtual ZKColor* getPlayPositionColor();

    /// Marks over the notes and in rulers.
    enum Mark : int32_t {
        SeparationMark, ///< between notes whose detection is corrected; the next two are around such notes
        SilenceMark,
        NoiseMark,
        BarMark,  ///< where a tempo begins, while the user works on tempos
        BeatMark, ///< the same for one that he has placed
        BoxMark,  ///< around notes, to be dragged
        TitleMark
    };
    /// Null in the classic looks, which draw each in its own way.
    virtual ZKColor* getMarkColor(Mark mark) { return nullptr; }
    /// All others are classic.
    virtual bool isFlat() { return false; }

    // -- A melody in small, in a scroller

    virtual ZKColor* getOverviewColor(bool isSeen);
    // Around what is seen of it: below the notes, and over them.
    virtual void fillOverviewFrame(ZKRect frame);
    virtual void strokeOverviewFrame(ZKRect frame);

    /// Or blue.
    virtual bool isGray() { return true; }

    void initObject() override;
    void handleNotification(ZKNotification* notification) override;

protected:
    virtual void startObservingPreferences();
    virtual void stopObservingPreferences();
    /// Whether it changes what is seen.
    virtual bool isAppearancePreference(ZKString* key);
    void tellOfChange();
    static float getPreferredNumber(ZKString* key, float otherwise);

    ZTColorTable* getColorTable() const { return _colorTable; }
    virtual void updateColorTable();
    /// Updates the table when it must.
    ZKColor* getTableColor(float fraction);

    static void drawThinLine(float x1, float y1, float x2, float y2, ZKColor* color);
    /// Side by side, each a pixel wide.
    static void fillColumns(ZKRect rect, const std::function<ZKColor*(float x)>& getColor);
    /// Lines from both edges of a lane to its middle. The gray is asked for by the way there, from 0 to 1.
    static void drawStripes(float width, float top, float height, const std::function<float(float way)>& getGray);

private:
    ZKRef<ZTColorTable> _colorTable;
};
