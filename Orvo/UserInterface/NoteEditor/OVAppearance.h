#pragma once

#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <array>

/// How notes look in the instrument: a band shows the pitch that a note belongs to, and its loudness lies over it.
///
/// Images and colours are those of the current skin.
class OVAppearance : public SXAppearance {
    ZK_OBJECT(OVAppearance, SXAppearance)
public:
    /// Makes it the style of all note views.
    static void select();
    /// The shared appearance. When that has another style, this one is selected first.
    static OVAppearance* getSharedAppearance();
    /// Takes images and colours from the current skin. The shared appearance does so after every change of it.
    void loadAppearanceColors();

    // -- Colours of the skin; null, which draws black, where it has none

    ZKColor* getEditorGridColor() const { return _editorGridColor; }
    /// Lines and texts of rulers.
    ZKColor* getLineColor() const { return _lineColor; }
    ZKColor* getCycleRangeColor() const { return _cycleRangeColor; }
    /// The inside and the outline of waveforms and notes.
    ZKColor* getWaveFillColor() const { return _waveFillColor; }

    // -- Notes are drawn in passes over all of them, so that no band covers another note's loudness

    /// The editor tells its pixels per cent before it draws.
    void selectTubeStyleForScale(float pixelsPerCent);
    /// The band and the place of the loudness are in the view's coordinates. The envelope may be empty; that of a muted
    /// note has no inside.
    void drawTubeLayer(Envelope envelope, NoteState state, bool isMuted, int32_t pass, ZKRect tubeRect,
                       ZKRect envelopeRect);
    /// All that the passes may cover.
    ZKRect getTubeDrawingBounds(ZKRect tubeRect, ZKRect envelopeRect);

    virtual float getNoteHeightInCents() { return 150; }
    /// Loudness is shown by this power of it.
    virtual float getEnvelopeScale() { return 0.5F; }
    virtual int32_t getNumberOfDrawingPasses() { return 4; }
    /// How far a note may reach beyond its band.
    virtual float getTubeMargin() { return 15; }

    void initObject() override;
    void handleNotification(ZKNotification* notification) override;
    void drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode mode) override;
    void drawTintedRulerBackground(float width, float height, bool isSubdued, Shade shade, bool isTinted) override;
    void drawGridLine(float x1, float y1, float x2, float y2, LaneMode mode) override;
    void drawEtchedLine(float x1, float y1, float x2, float y2) override;
    bool drawsOpaqueBackgrounds() override { return false; }
    /// The instrument shows none.
    void strokeCurvePath(ZKDrawPath* path, bool isHighlighted, ZKDrawPath* note, bool isNoteSelected) override {}

protected:
    void startObservingPreferences() override;

private:
    /// An image, and where in it the band is. That part is stretched; what lies around it keeps its size.
    struct Layer {
        ZKRef<ZKImage> image; ///< may be null
        ZKRect band;
    };
    struct TubeStyle {
        float smallestScale = 0; ///< in pixels per cent; it is for larger ones
        Layer bottom;
        Layer top;
    };

    static void drawLayer(const Layer& layer, ZKRect tubeRect);
    void drawEnvelope(Envelope envelope, bool isFilled, ZKRect rect);

    std::array<TubeStyle, 3> _tubeStyles; ///< from large to small
    size_t _currentTubeStyle = 2;
    Layer _glow; ///< of selected notes, as the next
    Layer _outline;

    ZKRef<ZKColor> _editorGridColor;
    ZKRef<ZKColor> _lineColor;
    ZKRef<ZKColor> _cycleRangeColor;
    ZKRef<ZKColor> _waveFillColor;
    ZKRef<ZKColor> _waveBorderColor;
};
