#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct _cairo;

namespace platform {

/// For each unit whether it begins what a reader takes for one character. An accent that follows its letter, the second
/// half of an emoji and what is joined to it do not.
std::vector<bool> findCharacterStarts(std::u16string_view text);

/// A typeface at one size. Text is UTF-16, and positions in it count its units.
///
/// It looks the same on every machine that has the fonts: grey edges, letters on whole pixels.
class Font {
public:
    /// Brings fonts along, in the bytes of a font file. False when they are none.
    static bool add(std::span<const std::byte> file);
    static bool isInstalled(const std::string& family);

    /// The family may name a weight, such as "Inter Medium". One that is not installed is replaced by the system's
    /// plain typeface.
    static std::shared_ptr<const Font> make(const std::string& family, double pixelSize, bool isBold, bool isItalic);
    ~Font();
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    /// From the baseline up to the top of a line, and down to its bottom.
    double ascent() const { return _ascent; }
    double descent() const { return _descent; }

    double widthOf(std::u16string_view text) const;
    /// The left edge of each unit, and at last the width. The second half of a character stands where the first does.
    std::vector<double> edgesOf(std::u16string_view text) const;

private:
    friend class Painter;
    struct Layouts;

    Font(const std::string& family, double pixelSize, bool isBold, bool isItalic);
    /// The baseline's left end stands at the point.
    void draw(_cairo* context, std::u16string_view text, double x, double baseline) const;

    std::unique_ptr<Layouts> _layouts;
    double _ascent = 0;
    double _descent = 0;
};

} // namespace platform
