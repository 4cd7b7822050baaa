#pragma once

#include "ZKUserInterface/Text/ZKLayoutLine.h"
#include "ZKUserInterface/Text/ZKTypographicLayout.h"

#include <string_view>

/// Breaks a text into lines, draws them, and knows where each character stands.
///
/// After a change only the lines that it can have touched are laid out again. What a reader takes for one character is
/// never parted; its first unit has the whole width.
class ZKParagraphLayout : public ZKTypographicLayout {
    ZK_OBJECT(ZKParagraphLayout, ZKTypographicLayout)
public:
    void initObject() override;
    void awakeFromCoder(ZKCoder* coder) override;

    // -- Text

    void setString(ZKString* string) override;
    void replaceCharactersInRange(int32_t location, int32_t length, ZKString* string) override;
    ZKRange getCharacterRange() override { return {0, _substringRange.length}; }
    ZKRange getSubstringRange() const { return _substringRange; }
    /// For labels: a text that looks the same everywhere.
    void setStringWithFont(ZKString* string, ZKFont* font);
    void setStringWithFontAndColor(ZKString* string, ZKFont* font, ZKColor* color);

    // -- Formats

    /// Begins with no text in the default font.
    void setUpDefaultFormats();
    ZKParagraphFormat* getParagraphFormat() const { return _paragraphFormat; }
    void setCharacterFormatInRange(ZKCharacterFormat* format, int32_t location, int32_t length) override;
    ZKCharacterFormat* getCharacterFormatAtIndex(int32_t index, ZKRange* range) override;
    /// Text without a format takes the paragraph's.
    void ensureDefaultFormatRun();

    // -- Layout

    void layoutCharactersInRange(int32_t location, int32_t length) override;
    void invalidateLayoutInRange(int32_t location, int32_t length) override;
    void ensureLayoutForRange(int32_t location, int32_t length) override;

    // -- Lines

    int32_t getLineCount() override;
    int32_t getLineIndexForCharacterIndex(int32_t index) override;
    ZKRange getLineRange(int32_t lineIndex);
    /// With the space below it.
    ZKRect getLineRect(int32_t lineIndex);
    /// -1 when there is none.
    int32_t getLineIndexAtPoint(ZKPoint point);
    int32_t getLineIndexAtHeight(float y);

    // -- Characters

    ZKRect getRectForCharacterAtIndex(int32_t index) override;
    /// On whole pixels, and with the space below the line.
    ZKRect getPixelRectForCharacterAtIndex(int32_t index);
    /// Where the insertion point stands, one pixel wide.
    ZKRect getCaretRectForCharacterIndex(int32_t index);
    /// One for each line.
    std::vector<ZKRect> getRectsForCharacterRange(int32_t location, int32_t length);
    ZKRect getBoundingRectForCharacterRange(int32_t location, int32_t length);
    ZKRect getUsedRect() override;
    std::vector<ZKRect> getUsedRects() override { return {getUsedRect()}; }
    /// -1 when there is none.
    int32_t getCharacterIndexAtPoint(ZKPoint point);
    /// The place between two characters that is nearest: in the line at that height, or else an end of the text.
    int32_t getInsertionIndexAtPoint(ZKPoint point);

    /// Where the reader's next character begins, and the one before.
    int32_t getNextCharacterStart(int32_t index);
    int32_t getPreviousCharacterStart(int32_t index);
    /// The range with all of its characters; a place in the middle of one goes behind it.
    ZKRange getRangeOfWholeCharacters(int32_t location, int32_t length);

    // -- Drawing

    void drawInRect(ZKRect rect) { drawInRectWithColor(rect, nullptr); }
    /// Null leaves each character its own colour.
    void drawInRectWithColor(ZKRect rect, ZKColor* color);

private:
    /// From its start to that of the next one.
    struct FormatRun {
        int32_t start = 0;
        ZKRef<ZKCharacterFormat> format;
    };
    class LineBreaker;

    size_t findRunIndex(int32_t index) const;
    void moveFormats(int32_t location, int32_t oldLength, int32_t newLength);

    void textDidChange(int32_t location, int32_t oldLength, int32_t newLength);
    void invalidateLayout();
    bool looksTheSameInWidth(float width) const;
    void layoutChangedLines(float width);
    int32_t findFirstChangedLine(int32_t index) const;
    void moveLines(int32_t first, int32_t distance, float y);

    const ZKListOf<ZKLayoutLine>& getLines() const;
    /// The last one that begins there or before.
    int32_t findLineAt(int32_t index) const;
    /// The first one that ends below.
    int32_t findLineBelow(float y) const;
    int32_t findCharacterInLine(const ZKLayoutLine* line, float x) const;
    int32_t getCharacterStart(int32_t index) const;
    std::u16string_view getText() const;
    float getLineSpacing() const;
    float getXOfEmptyLine() const;
    void drawLayoutLine(ZKGraphicsContext* context, const ZKLayoutLine* line, ZKColor* color);

    std::vector<float> _characterWidths; ///< below 0 for a unit that belongs to the character before
    ZKRef<ZKParagraphFormat> _paragraphFormat;
    ZKRange _substringRange;
    std::vector<FormatRun> _formatRuns{1};

    // The text that was laid out last, and how many characters at its start and at its end are still the same.
    bool _needsLayout = true;
    int32_t _unchangedAtStart = 0;
    int32_t _unchangedAtEnd = 0;
    float _laidOutWidth = 0;
    float _longestLine = 0;
    bool _isBrokenByWidth = false;
};
