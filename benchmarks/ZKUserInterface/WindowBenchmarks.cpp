/*
 * Times the drawing of a window with many views against the same picture made directly with Cairo
 * and Pango, once for everything and once for a single label. FullWindow and Sketch place their
 * contents by the same grid, so a change to positions, sizes or fonts in one must be made in the
 * other. FullWindow also exchanges the shared window system and appearance while it lives, and
 * puts the appearance back at its end. Both samples do their preparations in their constructors,
 * outside the timed lambdas.
 */
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "benchmarks/Support/Comparison.h"

#include <pango/pangocairo.h>

namespace {

constexpr int width = 1200;
constexpr int height = 800;
constexpr int imageSize = 32;

/// A window full of texts, images and boxes.
class FullWindow {
public:
    FullWindow() {
        platform::WindowSystem::install(&_desktop);
        ZKAppearance::setCurrentAppearance(_appearance);
        _window->initWithStyleMask(ZKWindow::DocumentStyle);
        _window->makeKeyAndOrderFront();
        _window->setContentSize({width, height});
        const ZKRef<ZKImage> image = ZKImage::createWithSize(imageSize, imageSize);
        image->lockFocus();
        ZKGraphicsContext::getCurrentContext()->setColor(ZKColor::colorWithRGB(1, 0, 0));
        ZKGraphicsContext::getCurrentContext()->fillCircle({imageSize / 2, imageSize / 2}, imageSize / 2);
        image->unlockFocus();
        for (int i = 0; i < 100; ++i) {
            // Ten columns and ten rows: i = 37 gives x = 5 + 7 * 119 = 838 and y = 5 + 3 * 79 =
            // 242. The last label ends at 716 + 45 + 16 = 777, still within the height of 800.
            const float x = 5.0f + static_cast<float>(i % 10 * 119);
            const float y = 5.0f + static_cast<float>(i / 10 * 79);
            const ZKRef<ZKBoxView> box = ZKNew<ZKBoxView>();
            box->setBorderStyle(ZKAppearance::BlackBorder);
            add(box, {x, y, 110, 42});
            const ZKRef<ZKButton> picture = ZKNew<ZKButton>();
            picture->setIsBordered(false);
            picture->setImage(image);
            add(picture, {x + 10, y + 5, imageSize, imageSize});
            // The member is overwritten in each pass and ends as label 99, the one that
            // Sketch::drawLastText draws.
            label = ZKNew<ZKLabel>();
            label->setTitle(ZKString::createWithFormat("Phrase number %i", i));
            label->setFont(ZKFont::fontWithNameStyleHeight("DejaVu Sans"_zk, 0, 11));
            label->setTextAlignment(ZKGraphicsContext::AlignLeft);
            add(label, {x + 5, y + 45, 100, 16});
        }
        // Draws everything once, so that later only a view marked anew is left to draw.
        getRootView()->displayIfNeeded();
    }
    // The order matters: the window closes and is released, then queued notifications and pooled
    // objects go, all while the appearance and desktop are still in place. The former appearance
    // returns before the member that owns the sample's own one is destroyed.
    ~FullWindow() {
        _window->close();
        label = nullptr;
        _window = nullptr;
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        _pool->drain();
        ZKAppearance::setCurrentAppearance(_formerAppearance);
        platform::WindowSystem::install(nullptr);
    }

    ZKRootView* getRootView() const { return _window->getRootView(); }

    ZKRef<ZKLabel> label;

private:
    void add(ZKView* view, ZKRect frame) {
        view->setFrame(frame);
        _window->addSubview(view);
    }

    platform::MemoryWindowSystem _desktop;
    ZKPoolScope _pool;
    // Read by the member initializer, thus before the constructor's body sets another appearance.
    // It is a bare pointer and keeps nothing alive.
    ZKAppearance* _formerAppearance = ZKAppearance::getCurrentAppearance();
    ZKRef<ZKAppearance> _appearance = ZKNew<ZKAppearance>(); ///< the simple one: a box is a line around it
    ZKRef<ZKWindow> _window = ZKNew<ZKWindow>();
};

/// The same, drawn by hand.
class Sketch {
public:
    Sketch() {
        cairo_t* disc = cairo_create(_image);
        cairo_set_source_rgb(disc, 1, 0, 0);
        // An angle of 7 is more than a full turn of about 6.28, so the circle closes. The overlap
        // does no harm to a fill.
        cairo_arc(disc, imageSize / 2, imageSize / 2, imageSize / 2, 0, 7);
        cairo_fill(disc);
        cairo_destroy(disc);
        PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans");
        pango_font_description_set_absolute_size(font, 11 * PANGO_SCALE);
        for (int i = 0; i < 100; ++i) {
            _texts.push_back(pango_cairo_create_layout(_context));
            pango_layout_set_font_description(_texts.back(), font);
            // Pango copies the text, so the temporary string may end with this line. The -1 tells
            // it to read up to the closing zero.
            pango_layout_set_text(_texts.back(), ("Phrase number " + std::to_string(i)).c_str(), -1);
        }
        pango_font_description_free(font);
    }
    ~Sketch() {
        for (PangoLayout* text : _texts)
            g_object_unref(text);
        cairo_destroy(_context);
        cairo_surface_destroy(_surface);
        cairo_surface_destroy(_image);
    }

    // Repaints the background first, which wipes out the picture of the round before.
    void draw() {
        cairo_set_source_rgb(_context, 0.83, 0.82, 0.78);
        cairo_paint(_context);
        for (int i = 0; i < 100; ++i) {
            const int x = 5 + i % 10 * 119;
            const int y = 5 + i / 10 * 79;
            cairo_set_source_rgb(_context, 0, 0, 0);
            // A line of width 1 lies half on each side of its path. The shift by 0.5 makes it fill
            // whole pixels, and 109 by 41 gives an outer size of 110 by 42, like the box view's
            // frame.
            cairo_rectangle(_context, x + 0.5, y + 0.5, 109, 41);
            cairo_set_line_width(_context, 1);
            cairo_stroke(_context);
            // Painting is not limited to a rectangle here: outside the image the source is
            // transparent, so only its 32 by 32 pixels can change anything.
            cairo_set_source_surface(_context, _image, x + 10, y + 5);
            cairo_paint(_context);
            drawText(i);
        }
    }
    void drawLastText() {
        cairo_set_source_rgb(_context, 0.83, 0.82, 0.78);
        // The frame of label 99 in FullWindow: x = 1076 + 5 = 1081 and y = 716 + 45 = 761. It is
        // filled with the background colour so the text is not drawn over itself.
        cairo_rectangle(_context, 5 + 9 * 119 + 5, 5 + 9 * 79 + 45, 100, 16);
        cairo_fill(_context);
        drawText(99);
    }
    void drawText(int i) {
        cairo_set_source_rgb(_context, 0, 0, 0);
        // The upper left corner of the label, x + 5 and y + 45 in the grid. Pango's layouts are
        // placed by that corner, not by the baseline.
        cairo_move_to(_context, 10 + i % 10 * 119, 50 + i / 10 * 79);
        pango_cairo_show_layout(_context, _texts[static_cast<size_t>(i)]);
    }

private:
    cairo_surface_t* _surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
    cairo_surface_t* _image = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, imageSize, imageSize);
    // Must stay below _surface, as members are initialized in the order of their declaration.
    cairo_t* _context = cairo_create(_surface);
    std::vector<PangoLayout*> _texts;
};

} // namespace

ZK_COMPARE("draw a window with 300 views", 1.5) {
    const FullWindow window;
    Sketch sketch;
    compare([&] { window.getRootView()->displayRect({0, 0, width, height}); }, [&] { sketch.draw(); });
}

ZK_COMPARE("draw one view of 300 that has changed", 2) {
    const FullWindow window;
    Sketch sketch;
    compare(
        [&] {
            // Needed in each round, since displayIfNeeded draws only what is marked.
            window.label->setNeedsDisplay();
            window.getRootView()->displayIfNeeded();
        },
        [&] { sketch.drawLastText(); });
}
