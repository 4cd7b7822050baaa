/*
 * Shows how a note joins the next one in its segment, with the span, the levels and the curve left
 * to virtual methods. placeItem finds the box of the curve and a hit strip around the border of
 * the notes, and remembers whether the level rises. paintItem fits the curve into that box and
 * strokes it twice. A note with no next one in its segment is neither placed nor drawn.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorTransitionRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXEditorTransitionRep);

namespace {

constexpr float sideMargin = 3;
constexpr float topMargin = 2;
constexpr float handleSize = 10;

void strokeCurve(ZKGraphicsContext* context, const std::vector<ZKPoint>& points, float lineWidth) {
    context->setLineWidth(lineWidth);
    // Needs at least one point; paintItem makes sure of two.
    context->moveToPoint(points.front());
    for (size_t index = 1; index < points.size(); ++index)
        context->lineToPoint(points[index]);
    context->strokePath();
}

} // namespace

float SXEditorTransitionRep::getLevel(SXMelodyNote* note) { return note->getDisplayPitch(); }

void SXEditorTransitionRep::placeItem() {
    SXMelodyNote* note = getNote();
    SXMelodyNote* next = note ? note->getNextNoteInSegment() : nullptr;
    if (!next)
        return;
    const SXEditorView* view = getEditorView();
    const auto getX = [&](double sourceTime) {
        // Times in the sound become playing times of the segment first, since the view's x follows
        // the playing time.
        return ZKWholePixels(view->getXForTime(note->getWaveSegment()->getPlayTimeForSourceFrame(sourceTime)));
    };
    const Span span = getSpan(note, next);
    const float x = getX(span.start) - sideMargin;
    // x already lies one margin to the left. A span from 100 to 150 gives x 97 and a width of 150
    // - 97 + 3 + 1 = 57.
    const float width = getX(span.end) - x + sideMargin + 1;
    // A box 20 wide gets a handle of 6; one 57 wide would get 17 and is held at 10.
    const float handleWidth = std::min(ZKWholePixels(0.3F * width), handleSize);
    const float handleX = ZKWholePixels(getX(note->getEndInSourceWave()) - handleWidth / 2);

    constexpr float leastCents = 200;
    const float y = getYAtPitch(getLevel(note));
    const float nextY = getYAtPitch(getLevel(next));
    // Keeps a box of some height even where both notes are at the same level.
    const float height = std::max(std::abs(y - nextY), ZKWholePixels(leastCents * view->getPixelsPerCent()));
    _rises = getLevel(note) < getLevel(next);
    // The box is centred between the two levels, so a height raised to the least one grows equally
    // up and down. Without a transition it shrinks to the handle, at the level of the note itself.
    _bounds = hasTransition(note) ? ZKRect{x, ZKWholePixels(ZKWholePixels((y + nextY) / 2) - height / 2), width, height}
                                  : ZKRect{handleX, y - handleSize / 2, handleWidth, handleSize};
    _extendedBounds = _bounds;
    _hitRect = {handleX, _bounds.y, handleWidth, _bounds.height};
}

void SXEditorTransitionRep::paintItem(ZKGraphicsContext* context) {
    SXMelodyNote* note = getNote();
    SXMelodyNote* next = note ? note->getNextNoteInSegment() : nullptr;
    if (!next || note->isNonTonal() || next->isNonTonal() || !showsCurve(note, next))
        return;
    const float width = std::max(_bounds.width - 2 * sideMargin, 1.0F);
    const float height = std::max(_bounds.height - 2 * topMargin, 1.0F);
    const std::vector<ZKPoint> curve = getCurve(width, _rises ? -height : height);
    if (curve.size() < 2)
        return;
    // The curve starts at the left, at the bottom of the box when the level rises and at the top
    // when it falls, inside the margins that were taken off its width and height.
    const ZKPoint start{_bounds.x + sideMargin,
                        _rises ? _bounds.y + _bounds.height - topMargin : _bounds.y + topMargin};
    context->translate(start.x, start.y);
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    appearance->setTransitionColor(false, isSelected());
    // The wide line goes first, so that the thin one lies on top of it.
    strokeCurve(context, curve, 5);
    appearance->setTransitionColor(true, isSelected());
    strokeCurve(context, curve, 1);
    // Moves the origin back, as the context goes on being used for what is drawn next.
    context->translate(-start.x, -start.y);
}
