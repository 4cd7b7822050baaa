/*
 * Holds the geometry and the drawing that handles share. placeAnchor has to run first, because
 * getArmEnd, drawArm and drawAnchor all start from the stored anchor. The points that getArmEnd
 * returns are of the kind that placeArms, drawArm and isNear take.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorHandleRep.h"

#include "Common/Model/Melody/Notes/SXNote.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>
#include <numbers>

ZK_DESCRIBE(SXEditorHandleRep);

namespace {

constexpr float hitDistance = 4;
constexpr float edge = 1; // around what lies on a selected note, which has nearly the same colour

} // namespace

// Needs the view and the note, which SXEditorItemRep checks before it places an item.
void SXEditorHandleRep::placeAnchor(double playTime) {
    _anchor = {getXAtPlayTime(playTime), getYAtPitch(getAnyNote()->getDisplayPitch())};
}

// Seconds are as long upwards as they are sideways, so that the angle is right however high the notes are.
ZKPoint SXEditorHandleRep::getArmEnd(double speedAngle, double length, Direction direction) const {
    // A quarter of pi is normal speed, so taking it off makes that arm level. Back adds half a
    // turn, which points the arm the opposite way.
    const double angle = speedAngle - std::numbers::pi / 4 + (direction == Direction::Back ? std::numbers::pi : 0);
    // One second at 100 pixels per second gives an arm of about 71 pixels.
    const double pixels = length * std::numbers::sqrt2 / 2 * getEditorView()->getPixelsPerSecond();
    return {ZKWholePixels(_anchor.x + std::cos(angle) * pixels + 0.5),
            ZKWholePixels(_anchor.y - std::sin(angle) * pixels + 0.5)};
}

void SXEditorHandleRep::placeArms(ZKPoint left, ZKPoint right) {
    // The margin is the distance that isNear allows, so the zones around both ends lie inside.
    // Only the height is made absolute: swapped points would spoil the width.
    setPlace({left.x - hitDistance, std::min(left.y, right.y) - hitDistance, right.x - left.x + 2 * hitDistance,
              std::abs(right.y - left.y) + 2 * hitDistance});
}

void SXEditorHandleRep::drawArm(ZKGraphicsContext* context, ZKPoint end) const {
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    constexpr float radius = 2;
    // The flat look first draws a line of 3 pixels and a larger dot in the canvas colour. The thin
    // line and the smaller dot must come after it, which leaves a rim of one pixel.
    if (appearance->isFlat()) {
        context->setColor(appearance->getCanvasColor());
        context->setLineWidth(1 + 2 * edge);
        context->drawLine(end.x, end.y, _anchor.x, _anchor.y);
        context->fillCircle(end, radius + edge);
    }
    context->setColor(appearance->getPencilColor(0.2F));
    context->setLineWidth(1);
    context->drawLine(end.x, end.y, _anchor.x, _anchor.y);
    context->fillCircle(end, radius);
}

void SXEditorHandleRep::drawAnchor(ZKGraphicsContext* context) const {
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    constexpr float radius = 3;
    if (appearance->isFlat()) {
        context->setColor(appearance->getCanvasColor());
        context->fillCircle(_anchor, radius + edge);
    }
    context->setColor(appearance->getHighlightColor());
    if (isSelected())
        context->fillCircle(_anchor, radius);
    else
        context->strokeCircle(_anchor, radius);
}

bool SXEditorHandleRep::isNear(ZKPoint end, ZKPoint point) {
    // The zone is a square: a point 4 pixels off in both directions still counts, though it is
    // almost 6 away.
    return std::abs(point.x - end.x) <= hitDistance && std::abs(point.y - end.y) <= hitDistance;
}
