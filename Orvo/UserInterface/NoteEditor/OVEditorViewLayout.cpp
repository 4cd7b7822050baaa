// Place, size and looks of the note editor.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float centsPerOctave = 1200;
constexpr float widestFrame = 1 << 24; // beyond, floats don't hold every pixel

/// Of the bar in which the phrase begins.
double getSecondsPerBar(SXArrangement* phrase) {
    const double seconds = phrase->getTimeTrack()->getSecondsPerBarAtTime(0);
    // A length that is zero, negative, infinite or not a number gives way to 2 seconds, since
    // placePhraseInFrame divides by the result.
    return std::isfinite(seconds) && seconds > 0 ? seconds : 2;
}

} // namespace

// -- The frame

float OVEditorView::getLeadInWidth() {
    constexpr float widthWithoutPhrase = 100;
    SXArrangement* phrase = getArrangement();
    return phrase ? static_cast<float>(getSecondsPerBar(phrase) * _pixelsPerSecond) : widthWithoutPhrase;
}

// What the user sees stays where it is, and notes stay below the pointer that drags them.
void OVEditorView::updateFrameToContent() {
    if (!getArrangement())
        return;
    // While the button is down nothing moves; the flag only notes that the frame still has to be
    // computed.
    if (isMouseDown()) {
        _frameIsOutdated = true;
        return;
    }
    // Both are read before placePhraseInFrame, which overwrites the origin and resizes the frame.
    // The difference then becomes the scroll distance: an origin that goes from 200 to 260 takes a
    // visible edge from 500 to 560.
    const ZKRect visibleRect = getVisibleRect();
    const ZKPoint oldOrigin{_originX, _originY};
    placePhraseInFrame();
    if (_originX != oldOrigin.x || _originY != oldOrigin.y)
        scrollToNewContent({visibleRect.x + _originX - oldOrigin.x, visibleRect.y + _originY - oldOrigin.y});
}

void OVEditorView::placePhraseInFrame() {
    const ZKSize place =
        getSuperview() ? ZKSize{getSuperview()->getBounds().width, getSuperview()->getBounds().height} : ZKSize{};
    const float octave = centsPerOctave * _pixelsPerCent;
    const float leadIn = getLeadInWidth();
    // The notes are first measured from an origin of zero. Otherwise the former origin would be
    // part of _representationBounds.y, which is subtracted below to find the new one.
    _originX = _originY = 0;
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    updateRepresentationBounds();

    const double barLength = getSecondsPerBar(getArrangement());
    // Whole bars, with room left after the last note: with bars of 2 seconds an end at 5 seconds
    // gives 3 bars, and so does an end at exactly 4.
    const double barCount = std::floor(getArrangement()->getLastNoteEndTime() / barLength) + 1;
    const float width = static_cast<float>(barCount * barLength * _pixelsPerSecond) + leadIn;
    const float height = _representationBounds.height + 2 * octave;
    // An octave, and half of what the smallest frame has to spare, so that a phrase of little
    // height stands in the middle. With a place 600 high, an octave of 120 and notes 200 high,
    // height is 440 and the smallest frame 840; the notes begin at 120 + 400 / 2 = 320, with 320
    // left below them.
    const float roomAbove = octave + std::max(place.height + 2 * octave - height, 0.0F) / 2;
    _originX = ZKWholePixels(leadIn);
    _originY = ZKWholePixels(roomAbove - _representationBounds.y);
    invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    _playPositionLine->forget();
    redrawAllLater();
    redrawVerticalRuler();
    // Even a short phrase gets a frame that exceeds the superview by a lead-in on both sides and
    // an octave above and below: 1200 by 840 for a place of 800 by 600, a lead-in of 200 and an
    // octave of 120.
    setFrameSize(
        {std::clamp(width, place.width + 2 * leadIn, widestFrame), std::max(height, place.height + 2 * octave)});
    updateRepresentationBounds();
}

// -- Zooming

bool OVEditorView::shouldSelectNoteGroups() {
    // One small scale is enough: 40 pixels per second give true whatever the other scale is, while
    // exactly 50 and 0.12 give false.
    constexpr float smallestPixelsPerSecond = 50;
    constexpr float smallestPixelsPerCent = 0.12F;
    return _pixelsPerSecond < smallestPixelsPerSecond || _pixelsPerCent < smallestPixelsPerCent;
}

// The scale and the answer about groups are read before the inherited method changes them. The
// beat is scaled by the ratio that was really reached, not by horizontalFactor, so it stays in
// step with the seconds even if the factor is not applied in full. The representations are updated
// as a whole only when the zoom crosses a limit of shouldSelectNoteGroups.
void OVEditorView::zoomBy(float horizontalFactor, float verticalFactor, int32_t mode) {
    const bool showedGroups = shouldSelectNoteGroups();
    const float formerPixelsPerSecond = _pixelsPerSecond;
    Inherited::zoomBy(horizontalFactor, verticalFactor, mode);
    _pixelsPerBeat *= _pixelsPerSecond / formerPixelsPerSecond;
    if (shouldSelectNoteGroups() != showedGroups)
        for (ZTDisplayRep* representation : _representations)
            representation->updateAllRepresentations();
}

void OVEditorView::updateAmplitudeScale() {
    _amplitudeScale = OVAppearance::getSharedAppearance()->getNoteHeightInCents();
}

// -- Drawing

int32_t OVEditorView::getNumberOfDrawingPasses() {
    return OVAppearance::getSharedAppearance()->getNumberOfDrawingPasses();
}

void OVEditorView::drawRect(ZKRect rect) {
    OVAppearance::getSharedAppearance()->selectTubeStyleForScale(_pixelsPerCent);
    Inherited::drawRect(rect);
}

namespace {

/// In the middle of an empty view.
void drawHint(ZKString* hint, ZKGraphicsContext* context, ZKAppearance* appearance, ZKRect rect) {
    context->setColor(appearance->getTextColor(ZKAppearance::Label, false, false));
    context->setFont(appearance->getUserFont());
    context->drawStringInRect(hint, rect, ZKGraphicsContext::AlignCenter);
}

} // namespace

// The lanes of black keys only darken what lies below.
void OVEditorView::drawBackground(ZKRect rect) {
    ZKGraphicsContext* context = getGraphicsContext();
    context->setColor(getAppearance()->getLightGrayColor());
    context->fillRect(rect);
    if (getArrangement())
        return Inherited::drawBackground(rect);
    ZKString* hint = _keyMapping && _keyMapping->hasMissingSounds() ? "The sounds of this phrase are missing."_zk
                                                                    : "Under Sounds, click a phrase beside its key."_zk;
    // Centred in the visible part and not in rect, so that a partial redraw puts the text in the
    // same place.
    drawHint(hint, context, getAppearance(), getVisibleRect());
}

void OVEditorView::didDrawRect(ZKRect rect) {
    if (_dragFeedbackRect != ZKRect{})
        drawFrameRect(_dragFeedbackRect);
    Inherited::didDrawRect(rect);
}

// The strips are as wide as the notes that the frame may select, with all that lies around them.
void OVEditorView::invalidateFrameRect(ZKRect rect) {
    const float margin = OVAppearance::getSharedAppearance()->getTubeMargin();
    const ZKRect outside = ZKGrowRect(rect, margin);
    // Only the four edges are redrawn, not the inside of a large frame. Each strip begins one
    // margin outside the frame and ends two inside: with a margin of 4 and a left edge at 100 it
    // covers 96 to 108.
    const float thickness = 3 * margin;
    setNeedsDisplayInRect({outside.x, outside.y, thickness, outside.height});
    setNeedsDisplayInRect({ZKGetEndX(outside) - thickness, outside.y, thickness, outside.height});
    setNeedsDisplayInRect({outside.x, outside.y, outside.width, thickness});
    setNeedsDisplayInRect({outside.x, ZKGetEndY(outside) - thickness, outside.width, thickness});
}

void OVEditorView::drawFrameRect(ZKRect rect) {
    ZKGraphicsContext* gc = getGraphicsContext();
    ZKAssert(gc);
    gc->setLineWidth(1);
    gc->setColor(ZKColor::colorWithRGB(0.5F, 1, 0.5F));
    gc->strokeRect(rect);
}

void OVEditorView::drawPlayPosition(float x) {
    const ZKRect visibleRect = getVisibleRect();
    if (!getArrangement() || x < visibleRect.x || x > ZKGetLastX(visibleRect))
        return;
    ZKGraphicsContext* context = getGraphicsContext();
    context->setLineWidth(1);
    context->setColor(ZKColor::colorWithRGB(1, 1, 1));
    context->drawLine(x, visibleRect.y, x, ZKGetEndY(visibleRect) - 1);
}

// What lies behind the view shows through it.
void OVEditorView::redrawRect(ZKRect rect) {
    ZKRootView* rootView = getRootView();
    if (!rootView)
        return drawRect(rect);
    const ZKPoint origin = convertPointToRootView({rect.x, rect.y});
    rootView->displayRect({origin.x, origin.y, rect.width, rect.height});
}
