/*
 * Draws everything in plain areas and thin lines, with colours taken from the current skin of the
 * controls. loadColors copies them into members, which the drawing methods use without a test, so
 * it runs at the start and again whenever the skin changes, before others are told to redraw.
 * Lanes and keys share fillLane, so that the keyboard continues the rows. Notes come in through
 * the inherited drawNoteBlob, which calls the override of drawNoteBlobInRect, and get one fill and
 * one outline instead of layers.
 */
#include "Common/UserInterface/Appearances/SXFlatAppearance.h"

#include "Common/UserInterface/Appearances/SXNoteShape.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <cmath>

ZK_DESCRIBE(SXFlatAppearance);

namespace {

ZKColor* makeTransparent(ZKColor* color, float opacity) {
    return ZKColor::colorWithRGBA(color->getRed(), color->getGreen(), color->getBlue(), opacity);
}

/// Gives the ground that colour, while what was drawn on it still shines through.
ZKColor* makeGlaze(ZKColor* color, ZKColor* ground, float opacity) {
    // Solves the blend for the colour on top. To get 0.5 over 0.9 at an opacity of 0.6, it takes
    // (0.5 - 0.36) / 0.6, about 0.23. The opacity must not be 0.
    const auto getPart = [=](float wanted, float below) { return (wanted - (1 - opacity) * below) / opacity; };
    return ZKColor::colorWithRGBA(getPart(color->getRed(), ground->getRed()),
                                  getPart(color->getGreen(), ground->getGreen()),
                                  getPart(color->getBlue(), ground->getBlue()), opacity);
}

} // namespace

// -- Colours

void SXFlatAppearance::initObject() {
    Inherited::initObject();
    loadColors();
}

void SXFlatAppearance::loadColors() {
    ZKAppearance* skin = ZKAppearance::getCurrentAppearance();
    // Only a skin of this class has named colours. With any other, or where a name is not found,
    // the nearest of the general colours steps in, so no name is required.
    auto* described = ZKCast<ZKBitmapAppearance>(skin);
    const auto find = [&](ZKString* name, ZKColor* otherwise) {
        ZKColor* color = described ? described->getNamedColor(name) : nullptr;
        return color ? color : otherwise;
    };
    // Set before the search, because the panel falls back on its own value; the ink likewise comes
    // before the second ink.
    _ground = _panel = skin->getWhiteColor();
    _panel = find("panel"_zk, _panel);
    _raised = find("raised"_zk, skin->getLightGrayColor());
    _line = find("line"_zk, skin->getLightGrayColor());
    _track = find("track"_zk, skin->getLightGrayColor());
    _edge = find("edge"_zk, skin->getDarkGrayColor());
    _ink = skin->getBlackColor();
    _ink2 = find("ink2"_zk, _ink);
    _ink3 = skin->getDarkGrayColor();
    _accent = skin->getFocusRingColor();
    _deep = find("deep"_zk, skin->getLightGrayColor());
    _wave = find("wave"_zk, skin->getDarkGrayColor());
    _crest = find("crest"_zk, skin->getBlackColor());
}

void SXFlatAppearance::startObservingPreferences() {
    Inherited::startObservingPreferences();
    // This is the notification of the controls' skin, with a name much like the one that tells of
    // a change of this appearance.
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void SXFlatAppearance::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk))
        return Inherited::handleNotification(notification);
    // The colours must be new before the change is told, or views that redraw at once would use
    // the old ones.
    loadColors();
    tellOfChange();
}

ZKColor* SXFlatAppearance::getPencilColor(float lightness) {
    return ZKColor::colorByInterpolating(_ink, _panel, lightness);
}

// What is hardly seen on paper is less than a line here.
ZKColor* SXFlatAppearance::getSeparationColor(float lightness) {
    constexpr float faint = 0.7F;
    // Only two strengths are left: 0.2 gives the track colour, 0.7 and above the weaker line.
    return lightness < faint ? _track : _line;
}

// The classic skins have a light canvas.
ZKColor* SXFlatAppearance::getPlayPositionColor() {
    constexpr float middle = 0.5F;
    // Green alone stands for the brightness of the panel, as it counts most for the eye. A panel
    // of 0.9 gets ink, one of 0.2 gets white.
    return _panel->getGreen() > middle ? _ink.get() : ZKColor::colorWithRGB(1, 1, 1);
}

ZKColor* SXFlatAppearance::getMarkColor(Mark mark) {
    switch (mark) {
    case BarMark: return _accent;
    case SeparationMark: return _ink3;
    case NoiseMark:
    case TitleMark: return _ink2;
    // Silence, beats and boxes. No mark gives null here, unlike in the classic looks.
    default: return _edge;
    }
}

// -- Behind the notes

void SXFlatAppearance::dimLane(ZKRect rect) {
    constexpr float darkness = 0.2F;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Black at 0.2 leaves 80 percent of what is below. A dark lane has had this once already, so
    // dimming it again leaves 64 percent.
    context->setColor(ZKColor::colorWithRGBA(0, 0, 0, darkness));
    context->fillRect(rect);
}

void SXFlatAppearance::fillLane(ZKRect rect, bool isDark) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_panel);
    context->fillRect(rect);
    if (isDark)
        dimLane(rect);
}

void SXFlatAppearance::drawLaneBackground(float width, float height, Shade shade, bool isSubdued, LaneMode) {
    // Medium and light shades look the same here, and the mode makes no difference.
    fillLane({0, 0, width, height}, shade == DarkShade);
    drawThinLine(0, 0, 0, height, isSubdued ? _line : _track);
}

void SXFlatAppearance::drawTintedRulerBackground(float width, float height, bool isSubdued, Shade, bool isTinted) {
    constexpr float heightOfBeat = 5;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(isTinted ? _deep : _ground);
    context->fillRect({0, 0, width, height});
    // A bar gets a line over the full height, a beat only the lowest 5 pixels: from 25 to 30 in a
    // ruler 30 high.
    drawThinLine(0, isSubdued ? height - heightOfBeat : 0, 0, height, isSubdued ? _track : _ink3);
}

void SXFlatAppearance::drawGridLine(float x1, float y1, float x2, float y2, LaneMode) {
    drawThinLine(x1, y1, x2, y2, _line);
}

void SXFlatAppearance::drawOctaveLine(float x1, float y1, float x2, float y2) { drawThinLine(x1, y1, x2, y2, _track); }

void SXFlatAppearance::drawPlayRange(ZKRect rect) {
    constexpr float opacity = 0.6F;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Over the plain ruler this gives the deep colour exactly, and ruler marks below it remain
    // visible.
    context->setColor(makeGlaze(_deep, _ground, opacity));
    context->fillRect(rect);
}

void SXFlatAppearance::drawEtchedLine(float x1, float y1, float x2, float y2) { drawThinLine(x1, y1, x2, y2, _line); }

void SXFlatAppearance::drawRulerMark(float x, float top, float bottom, bool isMarked) {
    constexpr float height = 5;
    // Unmarked, it is a tick of 5 pixels at the bottom; marked, it runs from the top in the accent
    // colour.
    drawThinLine(x, isMarked ? top : bottom - height, x, bottom, isMarked ? _accent : _track);
}

void SXFlatAppearance::drawRulerEdge(float x1, float y1, float x2, float y2) { drawThinLine(x1, y1, x2, y2, _line); }

// The lanes go on in it.
void SXFlatAppearance::drawRulerKey(ZKRect row, bool isBlack, bool isSubdued) {
    // While pitches don't snap, black keys lose their shade, and only the lines between rows
    // remain.
    fillLane(row, isBlack && !isSubdued);
    drawThinLine(row.x, row.y, row.x + row.width, row.y, _line);
}

// The same font for all rows, however high they are.
ZKFont* SXFlatAppearance::getRulerKeyFont(float) { return ZKAppearance::getCurrentAppearance()->getSystemFont(); }

void SXFlatAppearance::drawRulerKeyName(ZKString* name, ZKRect rect, RulerKey key, bool) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(key == LowestKey ? _ink : key == WhiteKey ? _ink2 : _ink3);
    context->drawStringInRect(name, rect, ZKGraphicsContext::AlignCenter);
}

// -- Notes

SXFlatAppearance::NoteColors SXFlatAppearance::getNoteColors(NoteState state) const {
    constexpr float opacityOfOthers = 0.45F;
    constexpr float opacityUnderCurve = 0.7F;
    // Other melodies and notes under a curve are filled translucently, so that the lanes show
    // through, while their outlines keep the full colour.
    switch (state) {
    case NoteOfOtherMelody: return {makeTransparent(_wave, opacityOfOthers), _wave};
    case NoteUnderCurve: return {makeTransparent(_wave, opacityUnderCurve), _crest};
    case SelectedNote: return {_accent, _accent};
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
    // An inactive note has no inside colour; the null is never used, since filling asks for an
    // active note below.
    const NoteColors colors = isActive ? getNoteColors(state) : NoteColors{nullptr, _accent};
    // A muted note ends here as a line. A selected one goes on, but gets only its outline, so that
    // it can still be told from one that sounds.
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

// Where it leaves the note it is thin and half as strong.
void SXFlatAppearance::strokeCurvePath(ZKDrawPath* path, bool, ZKDrawPath* note, bool isNoteSelected) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Saved because of the clipping below, which would otherwise also cut off whatever is drawn
    // next.
    context->saveGraphicsState();
    context->setLineWidth(1);
    context->setColor(makeTransparent(_ink, 0.5F));
    path->stroke();
    // The whole path is there faintly by now; the second stroke strengthens only what lies within
    // the note.
    context->clipToPath(note);
    context->setLineWidth(1.5F);
    // A selected note is filled with the accent colour, on which the ground colour is used in
    // place of ink.
    context->setColor(isNoteSelected ? _ground : _ink);
    path->stroke();
    context->restoreGraphicsState();
}

// A selected note has the colour of the mark: an edge parts them.
void SXFlatAppearance::drawFormantBar(ZKRect rect, bool isMarked) {
    // Whole pixels keep the edges sharp. Position and size are rounded down separately, so a bar
    // doesn't change its size while it moves: 10.6 with a width of 5.7 becomes 10 and 5.
    const ZKRect bar{std::floor(rect.x), std::floor(rect.y), std::floor(rect.width), std::floor(rect.height)};
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(isMarked ? _accent : _raised);
    context->fillRect(bar);
    context->setColor(isMarked ? _ground : _ink2);
    context->setLineWidth(1);
    context->strokeRect(bar);
}

// -- A melody in small

void SXFlatAppearance::fillOverviewFrame(ZKRect frame) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // Needs no low opacity as in the classic looks, because the notes are drawn over it.
    context->setColor(_raised);
    context->fillRect(frame);
}

void SXFlatAppearance::strokeOverviewFrame(ZKRect frame) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_ink);
    context->setLineWidth(1);
    context->strokeRect({frame.x, frame.y, frame.width - 1, frame.height - 1});
}

void SXFlatAppearance::setTransitionColor(bool isInner, bool isMarked) {
    ZKColor* color = isMarked ? _accent.get() : _ink.get();
    // The wide outer line keeps the track colour even when marked; only the thin inner one shows
    // the mark.
    ZKGraphicsContext::getCurrentContext()->setColor(isInner ? color : _track.get());
}
