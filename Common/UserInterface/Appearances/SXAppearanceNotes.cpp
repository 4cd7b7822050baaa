/*
 * Draws notes, and the curves, bars and transitions over them, in the classic looks. Note colours
 * are fractions of the shared colour table, from 0 at the edge towards 1 in the middle.
 * drawNoteBlob only adds the clip rectangle of the current context and passes on to
 * drawNoteBlobInRect, so a style that overrides the latter serves both; the outline methods are
 * paired in the same way. A note is then either a line through its middle, or layers of fill with
 * an outline on top.
 */
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Appearances/SXFrame.h"
#include "Common/UserInterface/Appearances/SXNoteShape.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <cmath>

namespace {

/// Which colours of the table a note has.
struct Coloring {
    float edge;
    float range; ///< from there to the middle
    bool isFilled;
    bool isLine; ///< the middle alone
};

// Being inactive is tested first and outweighs the state. Otherwise edge and range add up to 1,
// except for a selected note, which stops at 0.5 and so stays darker. With a lightness of 0.9, a
// note of another melody runs from 0.72 to 1.
Coloring getColoring(SXAppearance::NoteState state, bool isMuted, bool isActive, float lightness) {
    if (!isActive)
        return {0, 0.5F, false, isMuted};
    switch (state) {
    case SXAppearance::NoteOfOtherMelody: return {0.8F * lightness, 1 - 0.8F * lightness, true, isMuted};
    case SXAppearance::SelectedNote: return {0, 0.5F, !isMuted, false};
    case SXAppearance::QuantizedNote: return {0.4F, 0.6F, true, isMuted};
    default: return {0, 1, true, isMuted};
    }
}

} // namespace

void SXAppearance::drawNoteBlob(ZKSize size, Envelope envelope, NoteState state, bool isMuted, bool isActive,
                                float amplitudeScale, float pitchScale) {
    ZKGraphicsContext* gc = ZKGraphicsContext::getCurrentContext();
    ZKAssert(gc);
    drawNoteBlobInRect(size, envelope, state, isMuted, isActive, amplitudeScale, pitchScale, gc->getClipRect());
}

void SXAppearance::drawNoteBlobInRect(ZKSize size, Envelope envelope, NoteState state, bool isMuted, bool isActive,
                                      float amplitudeScale, float pitchScale, ZKRect clipRect) {
    SXNoteShape shape(size, envelope);
    // Nothing of the note is in the rectangle, so the work ends before any colour is looked up.
    if (!shape.limitToRect(clipRect))
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const Coloring coloring =
        getColoring(state, isMuted, isActive, getPreferredNumber("SXUnselectedNoteLightness"_zk, 0.9F));
    if (coloring.isLine) {
        const float middle = size.height * 0.5F;
        // The end is kept from going below 0 for a note narrower than a pixel.
        drawThinLine(0, middle, std::max(size.width - 1, 0.0F), middle, getTableColor(coloring.edge));
        return;
    }

    // At least two layers. Scales of 1 and 1 give a root of 1.22 and so 3 layers; 4 and 4 give 4.9
    // and so 6.
    const int32_t layerCount = ZKTruncate(std::sqrt(amplitudeScale * pitchScale * 1.5F)) + 2;
    for (int32_t layer = 0; coloring.isFilled && layer < layerCount; ++layer) {
        // With 3 layers the way is 0, 0.33 and 0.67, so the colour for the middle is approached
        // but never reached. The edge colour is filled first, at full size.
        const float way = static_cast<float>(layer) / static_cast<float>(layerCount);
        context->setColor(getTableColor(way * coloring.range + coloring.edge));
        shape.fill(context, 1 - way, ZKTruncate(std::pow(static_cast<float>(layer) + 1, 0.7F)));
    }
    // The outline comes last, so that no layer covers it. For notes without a fill it is all that
    // is drawn.
    context->setColor(getTableColor(coloring.edge));
    shape.stroke(context);
}

void SXAppearance::strokeNoteOutline(ZKSize size, Envelope envelope, float columnsPerValue) {
    ZKGraphicsContext* gc = ZKGraphicsContext::getCurrentContext();
    ZKAssert(gc);
    strokeNoteOutlineInRect(size, envelope, columnsPerValue, gc->getClipRect());
}

void SXAppearance::strokeNoteOutlineInRect(ZKSize size, Envelope envelope, float columnsPerValue, ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getTableColor(0));
    SXNoteShape(size, envelope, columnsPerValue).stroke(context);
}

void SXAppearance::strokeCurvePath(ZKDrawPath* path, bool isHighlighted, ZKDrawPath*, bool) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const auto stroke = [&](float width, ZKColor* color) {
        context->setLineWidth(width);
        context->setColor(color);
        path->stroke();
    };
    // The wide, pale line must come first: the thin one on top leaves a pixel of it at either
    // side, which parts the curve from the note.
    stroke(3, isHighlighted ? ZKColor::colorWithRGB(1, 0.5F, 0.5F) : getTableColor(0.9F));
    stroke(1, isHighlighted ? ZKColor::colorWithRGB(1, 0, 0) : getTableColor(0));
}

void SXAppearance::drawFormantBar(ZKRect rect, bool isMarked) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const auto drawMark = [&](float lineWidth, ZKColor* color) {
        constexpr float margin = 2;
        const float y = rect.y + rect.height / 2;
        context->setColor(color);
        context->setLineWidth(lineWidth);
        context->drawLine(rect.x + margin, y, rect.x + rect.width - 1 - margin, y);
    };
    if (isMarked) {
        // In gray both lines have the same colour and look like one thick line; in blue the wider
        // one is a paler rim.
        drawMark(3, isGray() ? getHighlightColor() : ZKColor::colorWithRGB(1, 0.4F, 0.4F));
        drawMark(1, getHighlightColor());
    }
    drawFrameInRect(rect.x, rect.y, rect.width - 1, rect.height - 1, SXRaisedFrame);
}

void SXAppearance::setTransitionColor(bool isInner, bool isMarked) {
    // The gray look takes orange tones here. Only the colour is set; width and stroke are up to
    // the caller.
    const auto choose = [&](ZKColor* gray, ZKColor* blue) {
        ZKGraphicsContext::getCurrentContext()->setColor(isGray() ? gray : blue);
    };
    if (isInner && isMarked)
        choose(ZKColor::colorWithRGB(1, 0.75F, 0.5F), ZKColor::colorWithRGB(0.5F, 0.5F, 1));
    else if (isInner)
        choose(ZKColor::colorWithRGB(1, 0.9F, 0.8F), ZKColor::colorWithRGB(0.8F, 0.8F, 1));
    else if (isMarked)
        choose(ZKColor::colorWithRGB(1, 0.3F, 0), ZKColor::colorWithRGB(0, 0, 1));
    else
        choose(ZKColor::colorWithRGB(1, 0.5F, 0), ZKColor::colorWithRGB(0.3F, 0.3F, 1));
}
