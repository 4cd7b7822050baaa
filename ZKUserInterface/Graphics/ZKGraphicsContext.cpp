/*
 * Draws shapes, text and pictures on an image or a window through a platform painter that exists
 * only while the focus is locked. Locked contexts form one stack, whose top is the current one.
 * Colour, font, clip and transform live in a second stack, of states, and reach the painter only
 * when getPainter is called for a drawing. Each drawing on a window widens one touched rectangle,
 * which is presented when the outermost lock is released. Locks must be undone in reverse order,
 * and saved states restored by whoever saved them.
 */
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Views/ZKScreenUpdate.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKGraphicsContext);

namespace {

// One stack serves all contexts. Its references keep a context alive for as long as it is locked.
std::vector<ZKRef<ZKGraphicsContext>>& getFocusStack() {
    static auto& stack = *new std::vector<ZKRef<ZKGraphicsContext>>;
    return stack;
}

// Whole numbers, also for the rectangle that stands for no clip.
platform::PixelRect toPixels(ZKRect rect) {
    // Converting a float outside the range of an int is undefined, and noClip reaches 1e20. With
    // 1048576 as the limit, x + width still fits as well.
    static constexpr float farthest = 1 << 20;
    const auto limit = [](float value) { return ZKTruncate(std::clamp(value, -farthest, farthest)); };
    return {limit(rect.x), limit(rect.y), limit(rect.width), limit(rect.height)};
}

} // namespace

ZKGraphicsContext* ZKGraphicsContext::createWithImage(platform::Surface* surface) {
    ZKRef<ZKGraphicsContext> context = ZKNew<ZKGraphicsContext>();
    context->_surface = surface;
    return context.autorelease();
}

ZKGraphicsContext* ZKGraphicsContext::createWithWindow(platform::Window* window) {
    ZKRef<ZKGraphicsContext> context = ZKNew<ZKGraphicsContext>();
    context->_window = window;
    return context.autorelease();
}

// The painter works on the window's picture, so it goes first. The lock count and the focus stack
// stay as they are, so the unlockFocus still to come finds its balance.
void ZKGraphicsContext::forgetWindow() {
    _painter.reset();
    _window = nullptr;
}

void ZKGraphicsContext::initObject() {
    Inherited::initObject();
    // The first state is there from the beginning and is never popped, because state() reads the
    // last element without a check.
    _states.emplace_back().transform = ZKNew<ZKAffineTransform>();
}

platform::Surface* ZKGraphicsContext::getSurface() const { return _window ? &_window->picture() : _surface; }

// -- Focus

void ZKGraphicsContext::lockFocus() {
    getFocusStack().push_back(this);
    platform::Surface* surface = getSurface();
    // Only the outermost lock makes a painter; inner ones share it. It knows nothing of the
    // present state, so clip and transform are marked as not applied. Without a surface the count
    // still rises and drawing does nothing.
    if (_lockCount++ == 0 && surface) {
        _painter.emplace(*surface);
        _appliedClip.reset();
        _isTransformApplied = false;
    }
}

void ZKGraphicsContext::unlockFocus() {
    std::vector<ZKRef<ZKGraphicsContext>>& stack = getFocusStack();
    if (stack.empty() || stack.back() != this) {
        ZKError("ZKGraphicsContext: Lock/unlock focus not balanced");
        return;
    }
    // The stack may hold the last reference, so the context is kept alive here until flush has
    // returned.
    const ZKRef<ZKGraphicsContext> self = std::move(stack.back());
    stack.pop_back();
    if (--_lockCount > 0)
        return;
    _painter.reset();
    flush();
}

void ZKGraphicsContext::flush() {
    // Emptied before presenting, so the same area is not presented a second time by a later flush.
    const platform::PixelRect touched = std::exchange(_touched, {});
    if (_window && !touched.isEmpty())
        ZKScreenUpdate::present(_window, {&touched, 1});
}

ZKGraphicsContext* ZKGraphicsContext::getCurrentContext() {
    return getFocusStack().empty() ? nullptr : getFocusStack().back().get();
}

int32_t ZKGraphicsContext::getFocusStackDepth() { return static_cast<int32_t>(getFocusStack().size()); }

void ZKGraphicsContext::unwindFocusStack(int32_t depth) {
    while (getFocusStackDepth() > depth) {
        // unlockFocus does not touch the states, so those left by the interrupted drawing are
        // dropped first.
        getCurrentContext()->restoreGraphicsStateToCount(1);
        getCurrentContext()->unlockFocus();
    }
}

// -- State

void ZKGraphicsContext::saveGraphicsState() { _states.push_back(state()); }

/// States share a transform until one of them changes it.
ZKAffineTransform* ZKGraphicsContext::getOwnTransform() {
    // After saveGraphicsState two states hold the same transform, so its count is above 1 and the
    // first change makes a copy. Without it, a translation would also move the saved state.
    ZKRef<ZKAffineTransform>& transform = state().transform;
    if (transform->getRetainCount() > 1) {
        const ZKRef<ZKAffineTransform> shared = transform;
        transform = ZKNew<ZKAffineTransform>();
        transform->setFromTransform(shared);
    }
    return transform;
}

void ZKGraphicsContext::restoreGraphicsState() {
    if (_states.size() <= 1)
        return; // the first state stays
    _states.pop_back();
    // A path clip made with three states present ends when only two are left. Forgetting the
    // applied clip makes getPainter set the rectangle again, even if it is the same as before.
    // Level 0 never gets here, as no size is below it.
    if (_states.size() < _pathClipLevel) {
        _pathClipLevel = 0;
        _appliedClip.reset();
    }
    // Covers antialiasing as well, which applyTransform sets together with the matrix.
    _isTransformApplied = false;
}

void ZKGraphicsContext::restoreGraphicsStateToCount(int32_t count) {
    while (getGraphicsStateCount() > std::max(1, count))
        restoreGraphicsState();
}

void ZKGraphicsContext::applyTransform() {
    float m11, m12, m21, m22, dx, dy;
    state().transform->getMatrix(&m11, &m12, &m21, &m22, &dx, &dy);
    _painter->setTransform({.xx = m11, .yx = m12, .xy = m21, .yy = m22, .dx = dx, .dy = dy});
    _painter->setAntialiasing(state().isAntialiasing);
    _isTransformApplied = true;
}

// Many states are set and left before anything is drawn: only then does the painter hear of them.
platform::Painter* ZKGraphicsContext::getPainter() {
    if (!_painter)
        return nullptr;
    if (!_isTransformApplied)
        applyTransform();
    // An empty _appliedClip differs from every rectangle, so a new painter is always told, even if
    // there is no clip.
    if (_appliedClip != state().clipRect) {
        _appliedClip = state().clipRect;
        if (state().clipRect == noClip)
            _painter->removeClip();
        else
            _painter->setClip(toPixels(state().clipRect));
    }
    return &*_painter;
}

void ZKGraphicsContext::translate(float dx, float dy) {
    // Leaves early so that a shared transform is not copied for nothing.
    if (dx == 0 && dy == 0)
        return;
    getOwnTransform()->translate(dx, dy);
    _isTransformApplied = false;
}

void ZKGraphicsContext::resetTransform() {
    getOwnTransform()->setMatrix(1, 0, 0, 1, 0, 0);
    _isTransformApplied = false;
}

// Clips and touched areas are shifted by this alone. That is enough because translate and
// resetTransform are the only changes made to the transform here.
ZKPoint ZKGraphicsContext::getTranslation() const {
    float m11, m12, m21, m22;
    ZKPoint translation;
    state().transform->getMatrix(&m11, &m12, &m21, &m22, &translation.x, &translation.y);
    return translation;
}

// Clips are stored in the target's coordinates, so later translations do not move them. With a
// translation of (10, 20), a clip of {0, 0, 50, 50} is kept as {10, 20, 50, 50}.
void ZKGraphicsContext::clipToRect(ZKRect rect) {
    const ZKPoint translation = getTranslation();
    rect.x += translation.x;
    rect.y += translation.y;
    state().clipRect = state().clipRect == noClip ? rect : ZKIntersectionRect(rect, state().clipRect);
}

ZKRect ZKGraphicsContext::getClipRect() const {
    ZKRect rect = state().clipRect;
    // Returned unshifted, so that callers can still compare it with noClip.
    if (rect == noClip)
        return rect;
    const ZKPoint translation = getTranslation();
    rect.x -= translation.x;
    rect.y -= translation.y;
    return rect;
}

void ZKGraphicsContext::clipToPath(ZKDrawPath* path) {
    // Goes to the painter at once and is not part of the state, so it needs a locked context.
    // getPainter has applied the clip rectangle by then, and the level tells restoreGraphicsState
    // when the path clip ends.
    if (platform::Painter* painter = getPainter()) {
        painter->clipTo(path->getPath());
        _pathClipLevel = _states.size();
    }
}

void ZKGraphicsContext::setColor(ZKColor* color) { state().color = color; }
void ZKGraphicsContext::setFont(ZKFont* font) { state().font = font; }

void ZKGraphicsContext::setAntialiasing(bool isOn) {
    state().isAntialiasing = isOn;
    _isTransformApplied = false;
}

platform::Color ZKGraphicsContext::getPixelColor() const {
    const ZKColor* color = state().color;
    return color ? color->getPixelColor() : 0xFF000000;
}

// Cuts the area to the surface and the clip, then rounds outwards so that partly covered pixels
// count. With x 2.5, width 3, a translation of 10 and margin 1, the edges 11.5 and 16.5 become 11
// and 17.
void ZKGraphicsContext::touch(const platform::Area& area, double margin) {
    if (!_window)
        return;
    platform::PixelRect rect = getSurface()->bounds();
    if (state().clipRect != noClip)
        rect = rect.intersectedWith(toPixels(state().clipRect));
    const ZKPoint translation = getTranslation();
    const auto pixel = [](double value) { return ZKTruncate(std::clamp(value, -1e6, 1e6)); };
    const int left = pixel(std::floor(area.x + translation.x - margin));
    const int top = pixel(std::floor(area.y + translation.y - margin));
    const int right = pixel(std::ceil(area.x + area.width + translation.x + margin));
    const int bottom = pixel(std::ceil(area.y + area.height + translation.y + margin));
    rect = rect.intersectedWith({left, top, right - left, bottom - top});
    // An empty rectangle must not be joined below, or its corner would stretch the touched area.
    if (rect.isEmpty())
        return;
    if (_touched.isEmpty()) {
        _touched = rect;
        return;
    }
    // Kept because x and y are overwritten before the far edges are worked out. The result is one
    // box around both: {0, 0, 10, 10} and {90, 90, 10, 10} give {0, 0, 100, 100}.
    const platform::PixelRect before = _touched;
    _touched.x = std::min(before.x, rect.x);
    _touched.y = std::min(before.y, rect.y);
    _touched.width = std::max(before.x + before.width, rect.x + rect.width) - _touched.x;
    _touched.height = std::max(before.y + before.height, rect.y + rect.height) - _touched.y;
}

// -- A path that is drawn at once

void ZKGraphicsContext::moveTo(float x, float y) {
    // Starting afresh happens here, since beginPath does nothing. fillPath and strokePath leave
    // the path in place, so it can be filled and then stroked.
    _path = {};
    _path.moveTo(x, y);
}

void ZKGraphicsContext::appendArc(float centerX, float centerY, float radius, float startAngle, float endAngle,
                                  bool isCounterclockwise) {
    const platform::Area bounds = _path.bounds();
    // Both must be 0: a level line has no height either, but it has to stay.
    if (bounds.width == 0 && bounds.height == 0)
        _path = {}; // a point alone is no start: the arc has its own
    _path.appendArc(centerX, centerY, radius, startAngle,
                    ZKDrawPath::getSweep(startAngle, endAngle, isCounterclockwise));
}

void ZKGraphicsContext::setPath(ZKDrawPath* path) { _path = path->getPath(); }

void ZKGraphicsContext::fillPath() {
    if (platform::Painter* painter = getPainter()) {
        painter->fill(_path, getPixelColor());
        touch(_path.bounds(), 1);
    }
}

void ZKGraphicsContext::strokePath() {
    if (platform::Painter* painter = getPainter()) {
        painter->stroke(_path, getPixelColor(), getLineWidth());
        // A stroke reaches beyond the points that bounds() reports, so the margin grows with the
        // line width.
        touch(_path.bounds(), getLineWidth() + 2);
    }
}

// -- Shapes

void ZKGraphicsContext::fillDrawPath(ZKDrawPath* path) {
    if (platform::Painter* painter = getPainter()) {
        painter->fill(path->getPath(), getPixelColor());
        touch(path->getPath().bounds(), 1);
    }
}

void ZKGraphicsContext::strokeDrawPath(ZKDrawPath* path) {
    if (platform::Painter* painter = getPainter()) {
        painter->stroke(path->getPath(), getPixelColor(), getLineWidth());
        touch(path->getPath().bounds(), getLineWidth() + 2);
    }
}

void ZKGraphicsContext::fillRect(ZKRect rect) {
    // A colour that is not solid does the filling itself and may set others on this context
    // meanwhile. The reference keeps it alive, and it is put back afterwards.
    if (const ZKRef<ZKColor> color = getColor(); color && !color->isSolid()) {
        color->fillRectWithColor(rect);
        setColor(color);
        return;
    }
    if (platform::Painter* painter = getPainter()) {
        const platform::Area area{rect.x, rect.y, rect.width, rect.height};
        painter->fill(area, getPixelColor());
        touch(area);
    }
}

void ZKGraphicsContext::strokeRect(ZKRect rect) {
    if (platform::Painter* painter = getPainter()) {
        // Lines cover their last pixel too: a rectangle 10 wide at 0 is outlined from 0 to 9 and
        // so stays within its own pixels.
        const platform::Area area{rect.x, rect.y, rect.width - 1.0, rect.height - 1.0};
        platform::DrawingPath path;
        path.appendRect(area);
        painter->stroke(path, getPixelColor(), getLineWidth());
        touch(area, getLineWidth() + 1);
    }
}

void ZKGraphicsContext::fillCircle(ZKPoint center, float radius) {
    if (platform::Painter* painter = getPainter()) {
        const platform::Area area{center.x - radius, center.y - radius, 2.0 * radius, 2.0 * radius};
        painter->fillEllipse(area, getPixelColor());
        touch(area, 1);
    }
}

void ZKGraphicsContext::strokeCircle(ZKPoint center, float radius) {
    if (platform::Painter* painter = getPainter()) {
        const platform::Area area{center.x - radius, center.y - radius, 2.0 * radius, 2.0 * radius};
        painter->strokeEllipse(area, getPixelColor(), getLineWidth());
        touch(area, getLineWidth() + 1);
    }
}

void ZKGraphicsContext::drawLine(float x1, float y1, float x2, float y2) {
    if (platform::Painter* painter = getPainter()) {
        painter->drawLine(x1, y1, x2, y2, getPixelColor(), getLineWidth());
        // A line may run in either direction, while an area needs its upper left corner and sizes
        // that are not negative.
        touch({std::min(x1, x2), std::min(y1, y2), std::abs(x2 - x1), std::abs(y2 - y1)}, getLineWidth() + 1);
    }
}

// Paints in one fixed colour and neither reads nor changes that of the state.
void ZKGraphicsContext::fillRectWithSystemColor(ZKRect rect) {
    constexpr platform::Color face = 0xFFD4D0C8;
    if (platform::Painter* painter = getPainter()) {
        const platform::Area area{rect.x, rect.y, rect.width, rect.height};
        painter->fill(area, face);
        touch(area);
    }
}

// -- Text and pictures

void ZKGraphicsContext::drawText(std::u16string_view text, float x, float y) {
    platform::Painter* painter = getPainter();
    const ZKFont* font = getFont();
    if (!painter || !font || text.empty())
        return;
    const platform::Font& platformFont = font->getPlatformFont();
    painter->draw(text, platformFont, x, y, getPixelColor());
    // touch would ignore an image anyway; the test saves measuring the text. The area starts an
    // ascender above the baseline, and half the font size around it leaves room for glyphs that
    // overhang.
    if (_window)
        touch({x, y - font->getAscender(), platformFont.widthOf(text), font->getLineHeight()}, font->getSize() / 2);
}

void ZKGraphicsContext::drawString(ZKString* string, float x, float y) {
    if (string)
        drawText(string->getUniCharsView(), x, y);
}

void ZKGraphicsContext::drawStringInRect(ZKString* string, ZKRect rect, int32_t alignment) {
    const ZKFont* font = getFont();
    if (!font || !string || string->getLength() == 0)
        return;
    const ZKSize size = font->getStringWidth(string);
    float x = rect.x;
    // The low four bits hold the horizontal place and the higher ones the vertical: 0x21 is right
    // and bottom.
    if ((alignment & 0xF) == AlignRight)
        x += rect.width - size.width;
    else if ((alignment & 0xF) == AlignCenter)
        x += (rect.width - size.width) * 0.5f;
    float y = rect.y;
    if (alignment & AlignTop)
        ;
    else if (alignment & AlignBottom)
        y += rect.height - size.height;
    else
        y += (rect.height - size.height) * 0.5f;
    const float baseline = y + font->getAscender();
    // Text that fits needs no clip, which spares saving a state. Centred or right-aligned text
    // that is too wide starts left of the rectangle, and the clip cuts off what sticks out.
    if (size.width <= rect.width && size.height <= rect.height)
        return drawString(string, x, baseline);
    saveGraphicsState();
    clipToRect(rect);
    drawString(string, x, baseline);
    restoreGraphicsState();
}

void ZKGraphicsContext::drawSurface(const platform::Surface& surface, const platform::PixelRect& part,
                                    ZKRect destination, platform::ImageMode mode, double alpha) {
    if (platform::Painter* painter = getPainter()) {
        const platform::Area area{destination.x, destination.y, destination.width, destination.height};
        painter->draw(surface, part, area, mode, alpha);
        touch(area);
    }
}

void ZKGraphicsContext::drawMask(const platform::Surface& mask, ZKPoint corner) {
    if (platform::Painter* painter = getPainter()) {
        painter->drawMask(mask, corner.x, corner.y, getPixelColor());
        touch({corner.x, corner.y, static_cast<double>(mask.width()), static_cast<double>(mask.height())});
    }
}
