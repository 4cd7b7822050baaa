/*
 * Supplies pointers for windows: named shapes from the theme, an invisible one, and others made
 * from pictures. Named shapes are loaded when first asked for and kept in a map, while a picture's
 * pointer replaces the one made before it. Where the server cannot show pictures as pointers, the
 * arrow stands in. The pointer now on the screen can also be asked for its name, to see whether it
 * is one for texts.
 */
#include "Platform/UserInterface/linux/XPointers.h"

#include <xcb/render.h>
#include <xcb/xcb_cursor.h>
#include <xcb/xfixes.h>

#include <algorithm>

namespace platform {

namespace {

// Themes know some of them by the names of the old font of pointers alone.
struct ShapeNames {
    PointerShape shape;
    const char* name;
    const char* oldName;
};

// A shape that is missing here gets no pointer from load(), except Hidden, which is drawn there.
constexpr ShapeNames shapeNames[] = {
    {PointerShape::Arrow, "default", "left_ptr"},
    {PointerShape::Text, "text", "xterm"},
    {PointerShape::Hand, "pointer", "hand2"},
    {PointerShape::ClosedHand, "grabbing", "fleur"},
    {PointerShape::Cross, "crosshair", "cross"},
    {PointerShape::ResizeHorizontally, "ew-resize", "sb_h_double_arrow"},
    {PointerShape::ResizeVertically, "ns-resize", "sb_v_double_arrow"},
    {PointerShape::Move, "move", "fleur"},
    {PointerShape::Wait, "wait", "watch"},
    {PointerShape::Forbidden, "not-allowed", "X_cursor"},
};

} // namespace

XPointers::XPointers(XConnection& connection) : _connection(connection) {
    // Without a connection there is no screen to ask about. The theme then stays null, which
    // load() and the destructor allow for.
    if (connection.isOpen())
        xcb_cursor_context_new(connection, const_cast<xcb_screen_t*>(&connection.screen()), &_theme);
}

XPointers::~XPointers() {
    if (_theme)
        xcb_cursor_context_free(_theme);
}

xcb_cursor_t XPointers::find(PointerShape shape) {
    // A shape that could not be loaded is remembered as well, so the theme is searched only once
    // for it.
    const auto [place, isNew] = _shapes.try_emplace(shape, noCursor);
    if (isNew)
        place->second = load(shape);
    return place->second;
}

xcb_cursor_t XPointers::load(PointerShape shape) {
    // One bitmap of a single dot serves as both picture and mask. As its bit is 0, the mask lets
    // nothing be seen.
    if (shape == PointerShape::Hidden) {
        const xcb_pixmap_t nothing = xcb_generate_id(_connection);
        const xcb_cursor_t cursor = xcb_generate_id(_connection);
        xcb_create_pixmap(_connection, 1, nothing, _connection.root(), 1, 1);
        const xcb_gcontext_t pen = xcb_generate_id(_connection);
        const uint32_t black[] = {0};
        xcb_create_gc(_connection, pen, nothing, XCB_GC_FOREGROUND, black);
        const xcb_rectangle_t all{0, 0, 1, 1};
        // A new pixmap holds undefined content, so the dot has to be cleared or it might show.
        xcb_poly_fill_rectangle(_connection, nothing, pen, 1, &all);
        xcb_create_cursor(_connection, cursor, nothing, nothing, 0, 0, 0, 0, 0, 0, 0, 0);
        // The server keeps what the pointer needs, so pen and bitmap can go at once.
        xcb_free_gc(_connection, pen);
        xcb_free_pixmap(_connection, nothing);
        return cursor;
    }
    for (const ShapeNames& names : shapeNames)
        if (names.shape == shape && _theme) {
            const xcb_cursor_t cursor = xcb_cursor_load_cursor(_theme, names.name);
            // The hand is looked for as "pointer" and then as "hand2".
            return cursor ? cursor : xcb_cursor_load_cursor(_theme, names.oldName);
        }
    return noCursor;
}

xcb_cursor_t XPointers::make(const Surface& image, PixelPoint hotSpot) {
    // Pointers of the core protocol have two colours and no partial transparency.
    if (!_connection.hasExtension(xcb_render_id))
        return find(PointerShape::Arrow);
    const XReply<xcb_render_query_pict_formats_reply_t> formats(
        xcb_render_query_pict_formats_reply(_connection, xcb_render_query_pict_formats(_connection), nullptr));
    xcb_render_pictformat_t format = 0;
    // Looks for 32 bits with alpha in the highest byte and red in the third, the order in which
    // the pixels are sent below.
    if (formats)
        for (auto i = xcb_render_query_pict_formats_formats_iterator(formats.get()); i.rem;
             xcb_render_pictforminfo_next(&i))
            if (i.data->depth == 32 && i.data->direct.alpha_mask == 0xFF && i.data->direct.alpha_shift == 24 &&
                i.data->direct.red_shift == 16)
                format = i.data->id;
    if (format == 0)
        return find(PointerShape::Arrow);

    const ScreenScale& scale = _connection.scale();
    const auto dots = Surface::create(image.width(), image.height(), true, scale.dotsPerPixel);
    dots->copy(image, image.bounds(), {});
    std::vector<uint32_t> pixels;
    // Without alpha the highest byte must be filled in, or the picture would be transparent:
    // 0x00336699 becomes 0xFF336699.
    const uint32_t opaque = image.hasAlpha() ? 0 : 0xFF000000;
    const PixelRect size = scale.toDots(image.bounds());
    // The rows are joined without gaps, as the request expects exactly width times height pixels
    // of 4 bytes.
    for (int y = 0; y < size.height; ++y)
        for (const uint32_t pixel : std::as_const(*dots).row(y))
            pixels.push_back(pixel | opaque);
    const auto width = static_cast<uint16_t>(size.width);
    const auto height = static_cast<uint16_t>(size.height);
    const xcb_pixmap_t pixmap = xcb_generate_id(_connection);
    const xcb_gcontext_t pen = xcb_generate_id(_connection);
    const xcb_render_picture_t picture = xcb_generate_id(_connection);
    xcb_create_pixmap(_connection, 32, pixmap, _connection.root(), width, height);
    // A pen fits only drawables of its own depth, so it is made for the pixmap and not for the
    // root window.
    xcb_create_gc(_connection, pen, pixmap, 0, nullptr);
    xcb_put_image(_connection, XCB_IMAGE_FORMAT_Z_PIXMAP, pixmap, pen, width, height, 0, 0, 0, 32,
                  static_cast<uint32_t>(pixels.size() * 4), reinterpret_cast<const uint8_t*>(pixels.data()));
    xcb_render_create_picture(_connection, picture, pixmap, format, 0, nullptr);
    if (_ownShape)
        xcb_free_cursor(_connection, _ownShape); // the server keeps it as long as a window shows it
    _ownShape = xcb_generate_id(_connection);
    // The picture was enlarged to dots, so the spot must be too: at 2 dots per pixel, 8, 8 becomes
    // 16, 16.
    const PixelPoint spot = scale.toDots(hotSpot);
    xcb_render_create_cursor(_connection, _ownShape, picture, static_cast<uint16_t>(spot.x),
                             static_cast<uint16_t>(spot.y));
    xcb_render_free_picture(_connection, picture);
    xcb_free_gc(_connection, pen);
    xcb_free_pixmap(_connection, pixmap);
    return _ownShape;
}

bool XPointers::isTextShown() const {
    if (!_connection.hasExtension(xcb_xfixes_id))
        return false;
    const XReply<xcb_xfixes_get_cursor_image_and_name_reply_t> reply(xcb_xfixes_get_cursor_image_and_name_reply(
        _connection, xcb_xfixes_get_cursor_image_and_name(_connection), nullptr));
    if (!reply)
        return false;
    // The name in the reply does not end with a zero, so its length is taken from there. A pointer
    // without a name is not recognized.
    const std::string_view name(xcb_xfixes_get_cursor_image_and_name_name(reply.get()), reply->nbytes);
    constexpr std::string_view names[] = {"text", "xterm", "ibeam"};
    return std::ranges::find(names, name) != std::end(names);
}

} // namespace platform
