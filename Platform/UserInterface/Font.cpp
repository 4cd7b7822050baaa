/*
 * Measures and draws single lines of text with Pango, in fonts from one collection that the whole
 * process shares. Callers count in UTF-16 units, while Pango works on UTF-8 and reports by
 * character, so text is converted on the way in and results are mapped back to units on the way
 * out. Each font keeps the layouts of texts it has seen, and widths, edges and drawing all go
 * through that store, so they agree with each other. Lengths from Pango are divided by its scale
 * to give pixels.
 */
#include "Platform/UserInterface/Font.h"

#include <fontconfig/fontconfig.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

#include <algorithm>
#include <cmath>
#include <sys/mman.h>
#include <unistd.h>
#include <unordered_map>

namespace platform {

namespace {

// -- One collection of fonts for the process: the machine's and those that the program brings along

struct Collection {
    FcConfig* config = FcInitLoadConfigAndFonts();
    // The FreeType kind is asked for by name because only a map based on Fontconfig can take the
    // configuration set below.
    PangoFontMap* map = pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT);
    PangoContext* context;

    Collection() {
        pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
        pango_cairo_font_map_set_resolution(PANGO_CAIRO_FONT_MAP(map), 96);
        context = pango_font_map_create_context(map);
        cairo_font_options_t* options = cairo_font_options_create();
        // These options belong to the shared context, so measuring and drawing use the same hinted
        // widths.
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
        pango_cairo_context_set_font_options(context, options);
        cairo_font_options_destroy(options);
        pango_context_set_round_glyph_positions(context, true);
        pango_context_set_language(context, pango_language_from_string("en"));
        pango_context_set_base_dir(context, PANGO_DIRECTION_LTR);
    }
};

// Never taken apart: fonts may outlive every other object of the process.
Collection& collection() {
    static Collection& fonts = *new Collection;
    return fonts;
}

// -- Pango counts bytes of UTF-8, and our callers units of UTF-16

void appendUtf8(std::string& utf8, char32_t character) {
    if (character < 0x20 || character == 0x7F)
        character = ' '; // a line of text has no breaks, and shows nothing for what does not print
    if (character < 0x80) {
        utf8 += static_cast<char>(character);
    } else if (character < 0x800) {
        // The first byte tells the length and each further one carries six bits: U+00E9 becomes C3
        // A9, and U+20AC becomes E2 82 AC.
        utf8 += static_cast<char>(0xC0 | character >> 6);
        utf8 += static_cast<char>(0x80 | (character & 0x3F));
    } else if (character < 0x10000) {
        utf8 += static_cast<char>(0xE0 | character >> 12);
        utf8 += static_cast<char>(0x80 | (character >> 6 & 0x3F));
        utf8 += static_cast<char>(0x80 | (character & 0x3F));
    } else {
        utf8 += static_cast<char>(0xF0 | character >> 18);
        utf8 += static_cast<char>(0x80 | (character >> 12 & 0x3F));
        utf8 += static_cast<char>(0x80 | (character >> 6 & 0x3F));
        utf8 += static_cast<char>(0x80 | (character & 0x3F));
    }
}

bool isHighHalf(char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool isLowHalf(char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

// The offsets tell where each unit's character begins. Halves without their partner become replacement characters.
std::string toUtf8(std::u16string_view text, std::vector<int>* offsets = nullptr) {
    std::string utf8;
    utf8.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const int offset = static_cast<int>(utf8.size());
        if (offsets)
            offsets->push_back(offset);
        if (isHighHalf(text[i]) && i + 1 < text.size() && isLowHalf(text[i + 1])) {
            // The halves D83D and DE00 give 0x10000 + 0xF400 + 0x200, which is U+1F600.
            appendUtf8(utf8, 0x10000 + ((text[i] - 0xD800) << 10) + (text[i + 1] - 0xDC00));
            ++i;
            if (offsets)
                offsets->push_back(offset);
        } else {
            // A lone half still yields exactly one character, which the functions that walk units
            // and characters side by side depend on.
            appendUtf8(utf8, isHighHalf(text[i]) || isLowHalf(text[i]) ? 0xFFFD : text[i]);
        }
    }
    return utf8;
}

// Pango's units in a pixel, 1024.
constexpr double unit = PANGO_SCALE;

// The left edge of each, whichever way its script runs.
std::vector<double> edgesOfCharacters(PangoLayout* layout, double& width) {
    const char* text = pango_layout_get_text(layout);
    // One entry for each character, not for each UTF-16 unit.
    std::vector<double> edges(static_cast<size_t>(pango_layout_get_character_count(layout)));
    std::vector<int> widths;
    int x = 0;
    // Runs come in the order in which they stand on the line, from left to right, so x only has to
    // add up widths. Each run's place in the text comes from its byte offset, counted in
    // characters.
    for (GSList* run = pango_layout_get_line_readonly(layout, 0)->runs; run; run = run->next) {
        auto* glyphs = static_cast<PangoGlyphItem*>(run->data);
        const size_t first = static_cast<size_t>(g_utf8_strlen(text, glyphs->item->offset));
        const auto count = static_cast<size_t>(glyphs->item->num_chars);
        // Odd levels of the bidirectional algorithm run from right to left.
        const bool runsToTheLeft = glyphs->item->analysis.level % 2 == 1;
        widths.resize(count);
        pango_glyph_item_get_logical_widths(glyphs, text, widths.data());
        for (size_t i = 0; i < count; ++i) {
            // Widths come in the order of the text, so a run to the left is walked from its last
            // character. With widths 10, 20 and 30, the third character stands at 0, the second at
            // 30 and the first at 50.
            const size_t place = runsToTheLeft ? count - 1 - i : i;
            edges[first + place] = x / unit;
            x += widths[place];
        }
    }
    width = x / unit;
    return edges;
}

/// Before it nothing is joined to what stands before it.
constexpr char16_t firstCombiningMark = 0x300;

} // namespace

// Tells for each UTF-16 unit whether the cursor may stand before it. An "e" followed by the
// combining accent U+0301 gives true and false, and so do the two halves of one character.
std::vector<bool> findCharacterStarts(std::u16string_view text) {
    std::vector<bool> starts(text.size(), true);
    // Below the combining marks each unit is a character by itself, which spares most Western text
    // the conversion and analysis.
    if (std::ranges::all_of(text, [](char16_t unit) { return unit < firstCombiningMark; }))
        return starts;
    const std::string utf8 = toUtf8(text);
    const glong count = g_utf8_strlen(utf8.data(), static_cast<gssize>(utf8.size()));
    // Pango also describes the position after the last character, hence one more.
    std::vector<PangoLogAttr> attributes(static_cast<size_t>(count) + 1);
    pango_get_log_attrs(utf8.data(), static_cast<int>(utf8.size()), -1, pango_language_from_string("en"),
                        attributes.data(), static_cast<int>(attributes.size()));
    size_t character = 0;
    // The index of characters moves once for each round, while a pair of halves takes two units in
    // that round.
    for (size_t i = 0; i < text.size(); ++i, ++character) {
        starts[i] = attributes[character].is_cursor_position;
        if (isHighHalf(text[i]) && i + 1 < text.size() && isLowHalf(text[i + 1]))
            starts[++i] = false;
    }
    return starts;
}

// -- Texts that were laid out before, since most are drawn again and again

struct Font::Layouts {
    // Limits the memory that one font's layouts can take.
    static constexpr size_t mostTexts = 2000;

    /// Lets a text be looked up without a copy of it.
    struct Hash : std::hash<std::u16string_view> {
        using is_transparent = void;
    };

    PangoFontDescription* description = nullptr;
    PangoAttrList* attributes = nullptr; ///< null where the typeface is as it comes
    // Owns one reference to each layout, which forget() gives back.
    std::unordered_map<std::u16string, PangoLayout*, Hash, std::equal_to<>> layouts;

    ~Layouts() {
        forget();
        pango_font_description_free(description);
        pango_attr_list_unref(attributes);
    }

    void forget() {
        for (auto& [text, layout] : layouts)
            g_object_unref(layout);
        layouts.clear();
    }

    // Returns the layout of a text, made at the first request. The pointer belongs to the store
    // and may be gone after the next call, so callers use it at once.
    PangoLayout* get(std::u16string_view text) {
        const auto known = layouts.find(text);
        if (known != layouts.end())
            return known->second;
        // No record is kept of which texts are in use: when 2000 are stored, the next new one
        // empties the store, and those still needed are laid out again.
        if (layouts.size() >= mostTexts)
            forget();
        PangoLayout* layout = pango_layout_new(collection().context);
        pango_layout_set_font_description(layout, description);
        pango_layout_set_attributes(layout, attributes);
        // Keeps separators that are left in the text from beginning another line, as the callers
        // read only the first.
        pango_layout_set_single_paragraph_mode(layout, true);
        const std::string utf8 = toUtf8(text);
        pango_layout_set_text(layout, utf8.data(), static_cast<int>(utf8.size()));
        return layouts[std::u16string(text)] = layout;
    }
};

// The library opens fonts by their paths, again and again: a file in memory has one as long as the process lives.
bool Font::add(std::span<const std::byte> file) {
    const int handle = memfd_create("font", MFD_CLOEXEC);
    if (handle < 0)
        return false;
    const std::string path = "/proc/self/fd/" + std::to_string(handle);
    // A partial write counts as a failure, and Fontconfig then never sees the file.
    const bool isAdded = write(handle, file.data(), file.size()) == static_cast<ssize_t>(file.size()) &&
                         FcConfigAppFontAddFile(collection().config, reinterpret_cast<const FcChar8*>(path.c_str()));
    // On success the handle stays open, since the path leads to the memory only through it. The
    // map has to be told, or it would go on with what it found before.
    if (isAdded)
        pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(collection().map));
    else
        close(handle);
    return isAdded;
}

bool Font::isInstalled(const std::string& family) {
    FcPattern* pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
    FcObjectSet* properties = FcObjectSetBuild(FC_FAMILY, nullptr);
    // Lists only fonts that really have this family name, whereas a match would offer a
    // substitute. Fonts added from memory are found as well.
    FcFontSet* fonts = FcFontList(collection().config, pattern, properties);
    const bool isFound = fonts && fonts->nfont > 0;
    if (fonts)
        FcFontSetDestroy(fonts);
    FcObjectSetDestroy(properties);
    FcPatternDestroy(pattern);
    return isFound;
}

std::shared_ptr<const Font> Font::make(const std::string& family, double pixelSize, bool isBold, bool isItalic) {
    return std::shared_ptr<const Font>(new Font(family, pixelSize, isBold, isItalic));
}

// "Inter Tabular" is Inter with digits of one width, for numbers that run.
Font::Font(const std::string& name, double pixelSize, bool isBold, bool isItalic) : _layouts(new Layouts) {
    constexpr std::string_view tabular = " Tabular";
    std::string family = name;
    if (family.ends_with(tabular)) {
        family.resize(family.size() - tabular.size());
        _layouts->attributes = pango_attr_list_new();
        // The list takes over the attribute, so releasing the list is enough.
        pango_attr_list_insert(_layouts->attributes, pango_attr_font_features_new("tnum"));
    }
    // Names with a weight, such as "Inter Medium", are taken apart by the parser; others it leaves alone.
    PangoFontDescription* description = pango_font_description_from_string(family.c_str());
    // A family that exists under the full name gets it back, even if the parser took its last word
    // for a style. Otherwise "Inter Medium" stays family Inter with medium weight.
    if (isInstalled(family))
        pango_font_description_set_family(description, family.c_str());
    // Comes after the parsing, so it replaces a weight from the name.
    if (isBold)
        pango_font_description_set_weight(description, PANGO_WEIGHT_BOLD);
    if (isItalic)
        pango_font_description_set_style(description, PANGO_STYLE_ITALIC);
    // An absolute size is in pixels and does not depend on the resolution: 12.5 pixels become
    // 12800 units. Less than one pixel is raised to one.
    pango_font_description_set_absolute_size(description, std::max(1.0, pixelSize) * unit);
    _layouts->description = description;

    PangoFontMetrics* metrics = pango_context_get_metrics(collection().context, description, nullptr);
    _ascent = pango_font_metrics_get_ascent(metrics) / unit;
    _descent = pango_font_metrics_get_descent(metrics) / unit;
    pango_font_metrics_unref(metrics);
}

Font::~Font() = default;

double Font::widthOf(std::u16string_view text) const {
    if (text.empty())
        return 0;
    PangoRectangle extent;
    // The logical extent counts how far the text advances, not what is inked, so blanks have a
    // width too.
    pango_layout_get_extents(_layouts->get(text), nullptr, &extent);
    return extent.width / unit;
}

// Gives the left edge of each unit and, as one more entry, the width of the whole text. For text
// that runs to the left the edges fall, yet the last entry is still the width.
std::vector<double> Font::edgesOf(std::u16string_view text) const {
    std::vector<double> edges(text.size() + 1, 0);
    if (text.empty())
        return edges;
    double width = 0;
    const std::vector<double> characterEdges = edgesOfCharacters(_layouts->get(text), width);
    const std::vector<bool> starts = findCharacterStarts(text);
    size_t character = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isSecondHalf = i > 0 && isLowHalf(text[i]) && isHighHalf(text[i - 1]);
        // A unit at which no character starts, such as a combining mark or a second half, repeats
        // the edge before it.
        edges[i] = starts[i] || i == 0 ? characterEdges[character] : edges[i - 1];
        // Moves on after the last unit of a character. For "a", a pair of halves and "b", the
        // units look at characters 0, 1, 1 and 2.
        character += isSecondHalf || !(isHighHalf(text[i]) && i + 1 < text.size() && isLowHalf(text[i + 1]));
    }
    edges.back() = width;
    return edges;
}

void Font::draw(_cairo* context, std::u16string_view text, double x, double baseline) const {
    cairo_new_path(context);
    // Rounds the starting point to whole pixels of the device, whatever the context's scale: at
    // 1.5 times, x = 11 lies at 16.5, goes to 17 and comes back as about 11.33.
    double deviceX = x;
    double deviceY = baseline;
    cairo_user_to_device(context, &deviceX, &deviceY);
    deviceX = std::round(deviceX);
    deviceY = std::round(deviceY);
    cairo_device_to_user(context, &deviceX, &deviceY);
    cairo_move_to(context, deviceX, deviceY);
    // Showing a line, unlike a whole layout, puts its baseline on the current point.
    pango_cairo_show_layout_line(context, pango_layout_get_line_readonly(_layouts->get(text), 0));
}

} // namespace platform
