#pragma once

#include "Platform/UserInterface/Painter.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Graphics/ZKAffineTransform.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace platform {
class Window;
}

/// Where everything is drawn. A context belongs to an image or to a window; the one whose focus was locked last is the
/// current one, and whoever draws asks for that.
///
///     ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
///     context->saveGraphicsState();
///     context->setColor(color);
///     context->fillRect({0, 0, 10, 10});
///     context->restoreGraphicsState();
///
/// A line from x1 to x2 covers the pixels x1 to x2, a rectangle exactly its own.
class ZKGraphicsContext : public ZKObject {
    ZK_OBJECT(ZKGraphicsContext, ZKObject)
public:
    /// The place of text in a rectangle: one of the first three, and one of the others or none for the middle.
    enum Alignment : int32_t { AlignLeft = 0, AlignRight = 1, AlignCenter = 2, AlignTop = 0x10, AlignBottom = 0x20 };

    static constexpr ZKRect noClip{-1e10f, -1e10f, 1e20f, 1e20f};

    static ZKGraphicsContext* createWithImage(platform::Surface* surface);
    /// What was drawn there comes to the screen when the focus is unlocked. Neither target is owned.
    static ZKGraphicsContext* createWithWindow(platform::Window* window);
    /// The window goes: what is still drawn there is drawn nowhere.
    void forgetWindow();

    // -- Focus

    void lockFocus();
    void unlockFocus();
    /// Null when nothing is being drawn.
    static ZKGraphicsContext* getCurrentContext();
    static int32_t getFocusStackDepth();
    /// For whoever has caught an exception: unlocks what was left locked.
    static void unwindFocusStack(int32_t depth);
    bool isLocked() const { return _painter.has_value(); }
    void flush();

    // -- State

    void saveGraphicsState();
    void restoreGraphicsState();
    int32_t getGraphicsStateCount() const { return static_cast<int32_t>(_states.size()); }
    void restoreGraphicsStateToCount(int32_t count);

    void translate(float dx, float dy);
    void resetTransform();
    ZKPoint getTranslation() const;
    /// Clips only grow smaller, until the state is restored.
    void clipToRect(ZKRect rect);
    ZKRect getClipRect() const;
    void clipToPath(ZKDrawPath* path);

    /// Null is black.
    void setColor(ZKColor* color);
    ZKColor* getColor() const { return state().color; }
    void setFont(ZKFont* font);
    ZKFont* getFont() const { return state().font; }
    void setLineWidth(float width) { state().lineWidth = width; }
    float getLineWidth() const { return state().lineWidth; }
    void setAntialiasing(bool isOn);
    bool isAntialiasing() const { return state().isAntialiasing; }

    // -- A path that is drawn at once

    void beginPath() {}
    void moveTo(float x, float y);
    void moveToPoint(ZKPoint point) { moveTo(point.x, point.y); }
    void lineTo(float x, float y) { _path.lineTo(x, y); }
    void lineToPoint(ZKPoint point) { lineTo(point.x, point.y); }
    void curveTo(float x1, float y1, float x2, float y2, float x, float y) { _path.curveTo(x1, y1, x2, y2, x, y); }
    void appendArc(float centerX, float centerY, float radius, float startAngle, float endAngle,
                   bool isCounterclockwise);
    void closePath() {}
    void endPath() {}
    void setPath(ZKDrawPath* path);
    void fillPath();
    void strokePath();

    // -- Shapes

    void fillDrawPath(ZKDrawPath* path);
    void strokeDrawPath(ZKDrawPath* path);
    void fillRect(ZKRect rect);
    void strokeRect(ZKRect rect);
    void fillCircle(ZKPoint center, float radius);
    void strokeCircle(ZKPoint center, float radius);
    void drawLine(float x1, float y1, float x2, float y2);
    void fillRectWithSystemColor(ZKRect rect);

    // -- Text and pictures

    /// y is that of the baseline.
    void drawString(ZKString* string, float x, float y);
    void drawText(std::u16string_view text, float x, float y);
    void drawStringInRect(ZKString* string, ZKRect rect, int32_t alignment);
    void drawSurface(const platform::Surface& surface, const platform::PixelRect& part, ZKRect destination,
                     platform::ImageMode mode, double alpha);
    /// Draws the picture in the present colour alone.
    void drawMask(const platform::Surface& mask, ZKPoint corner);
    /// Where it draws, as pixels.
    platform::Surface* getSurface() const;
    bool drawsOnWindow() const { return _window != nullptr; }

    void initObject() override;

private:
    struct State {
        ZKRef<ZKAffineTransform> transform; ///< see `getOwnTransform`
        ZKRef<ZKFont> font;
        ZKRef<ZKColor> color;
        ZKRect clipRect = noClip;
        float lineWidth = 0;
        bool isAntialiasing = true;
    };

    const State& state() const { return _states.back(); }
    State& state() { return _states.back(); }
    ZKAffineTransform* getOwnTransform();
    void applyTransform();
    /// Null when the context is not locked or has nothing to draw on.
    platform::Painter* getPainter();
    platform::Color getPixelColor() const;
    /// Remembers what has to come to the screen.
    void touch(const platform::Area& area, double margin = 0);

    platform::Surface* _surface = nullptr;
    platform::Window* _window = nullptr;
    std::optional<platform::Painter> _painter;
    std::optional<ZKRect> _appliedClip; ///< that of the painter
    bool _isTransformApplied = false;
    size_t _pathClipLevel = 0; ///< how many states there were when a path was clipped to, or 0
    int32_t _lockCount = 0;
    std::vector<State> _states;
    platform::DrawingPath _path;
    platform::PixelRect _touched;
};
