#include "Common/UserInterface/Appearances/SXFlatAppearance.h"

#include "Common/UserInterface/Appearances/SXNoteShape.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(SXFlatAppearance);

// -- Colours

void SXFlatAppearance::initObject() {
    Inherited::initObject();
    loadColors();
}

void SXFlatAppearance::loadColors() {
    ZKAppearance* skin = ZKAppearance::getCurrentAppearance();
    auto* described = ZKCast<ZKBitmapAppearance>(skin);
    const auto find = [&](ZKString* name, ZKColor* otherwise) {
        ZKColor* color = described ? described->getNamedColor(name) : nullptr;
        return color ? color : otherwise;
    };
    _ground = _panel = skin->getWhiteColor();
    _panel = find("panel"_zk, _panel);
    _line = find("line"_zk, skin->getLightGrayColor());
    _track = find("track"_zk, skin->getLightGrayColor());
    _ink = skin->getBlackColor();
    _ink3 = skin->getDarkGrayColor();
    _accent = skin->getFocusRingColor();
    _deep = find("deep"_zk, skin->getLightGrayColor());
    _wave = find("wave"_zk, skin->getDarkGrayColor());
    _crest = find("crest"_zk, skin->getBlackColor());
}

void SXFlatAppearance::startObservingPreferences() {
    Inherited::startObservingPreferences();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void SXFlatAppearance::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk))
        return Inherited::handleNotification(notification);
    loadColors();
    tellOfChange();
}

ZKColor* SXFlatAppearance::getPencilColor(float lightness) {
    return ZKColor::colorByInterpolating(_ink, _panel, lightness);
}

ZKColor* SXFlatAppearance::getPlayPositionColor() { return ZKColor::colorWithRGB(1, 1, 1); }

// -- Behind the notes

void SXFlatAppearance::fillLane(ZKRect rect, bool isDark) {
    constexpr float darkness = 0.2F;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_panel);
    context->fillRect(rect);
    if (!isDark)
        return;
    context->setColor(ZKColor::colorWithRGBA(0, 0, 0, darkness));
    context->fillRect(rect);
}

void SXFlatAppearance::drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode) {
    fillLane({0, 0, width, height}, shade == DarkShade);
    drawThinLine(0, 0, 0, height, isSubdued ? _line : _track);
}

void SXFlatAppearance::drawTintedRulerBackground(float width, float height, bool isSubdued, Shade, bool isTinted) {
    constexpr float heightOfBeat = 5;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(isTinted ? _deep : _ground);
    context->fillRect({0, 0, width, height});
    drawThinLine(0, isSubdued ? height - heightOfBeat : 0, 0, height, isSubdued ? _track : _ink3);
}

void SXFlatAppearance::drawGridLine(float x1, float y1, float x2, float y2, LaneMode) {
    drawThinLine(x1, y1, x2, y2, _line);
}

void SXFlatAppearance::drawEtchedLine(float x1, float y1, float x2, float y2) { drawThinLine(x1, y1, x2, y2, _line); }

void SXFlatAppearance::drawRulerMark(float x, float top, float bottom, bool isMarked) {
    constexpr float height = 5;
    drawThinLine(x, isMarked ? top : bottom - height, x, bottom, isMarked ? _accent : _track);
}

void SXFlatAppearance::drawRulerEdge(float x1, float y1, float x2, float y2) { drawThinLine(x1, y1, x2, y2, _line); }

// The lanes go on in it.
void SXFlatAppearance::drawRulerKey(ZKRect row, bool isBlack, bool isSubdued) {
    fillLane(row, isBlack && !isSubdued);
    drawThinLine(row.x, row.y, row.x + row.width, row.y, _line);
}

void SXFlatAppearance::drawRulerKeyName(ZKString* name, ZKRect rect, bool) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_ink3);
    context->drawStringInRect(name, rect, ZKGraphicsContext::AlignCenter);
}

// -- Notes

SXFlatAppearance::NoteColors SXFlatAppearance::getNoteColors(NoteState state) const {
    switch (state) {
    case NoteOfOtherMelody: return {_track, _wave};
    case SelectedNote: return {_accent, _ink};
    case QuantizedNote: return {_deep, _accent};
    default: return {_wave, _crest};
    }
}

void SXFlatAppearance::drawNoteBlobInRect(ZKSize size, Envelope envelope, NoteState state, bool isMuted, bool isActive,
                                          float, float, ZKRect clipRect) {
    SXNoteShape shape(size, envelope);
    if (!shape.limitToRect(clipRect))
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const NoteColors colors = isActive ? getNoteColors(state) : NoteColors{nullptr, _accent};
    if (isMuted && state != SelectedNote) {
        const float middle = size.height / 2;
        return drawThinLine(0, middle, size.width - 2, middle, colors.outline);
    }
    if (isActive && !isMuted) {
        context->setColor(colors.inside);
        shape.fill(context);
    }
    context->setColor(colors.outline);
    shape.stroke(context);
}

void SXFlatAppearance::strokeNoteOutlineInRect(ZKSize size, Envelope envelope, float columnsPerValue, ZKRect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_accent);
    SXNoteShape(size, envelope, columnsPerValue).stroke(context);
}

void SXFlatAppearance::strokeCurvePath(ZKDrawPath* path, bool isHighlighted) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setLineWidth(1.5F);
    context->setColor(isHighlighted ? _accent : _ink);
    path->stroke();
}

void SXFlatAppearance::setTransitionColor(bool isInner, bool isMarked) {
    ZKColor* color = isMarked ? _accent.get() : _ink.get();
    ZKGraphicsContext::getCurrentContext()->setColor(isInner ? color : _track.get());
}
