#pragma once

#include "ZKUserInterface/Text/ZKParagraphLayout.h"

#include <string_view>

/// Makes a layout's lines, one after another: as many words as fit, and the blanks after them.
class ZKParagraphLayout::LineBreaker {
public:
    /// A text without blanks is measured in pieces, or else each of its lines would measure all that is left.
    static constexpr int32_t longestPiece = 200;

    LineBreaker(ZKParagraphLayout& layout, float width);

    static bool isLineBreak(char16_t character);
    static bool isBlank(char16_t character);

    ZKRef<ZKLayoutLine> makeLine(int32_t start, float y);
    /// Whether the width was what ended a line.
    bool hasBrokenByWidth() const { return _hasBrokenByWidth; }

private:
    using Fragment = ZKLayoutLine::Fragment;

    void useFormatAt(int32_t index);
    void addBlank();
    void addWord();
    int32_t findWordEnd() const;
    size_t findPieceEnd(size_t start, size_t wordEnd) const;
    float measureWord(int32_t end);
    void takeFontMetrics();
    void removeWhatDoesNotFit();
    bool removeLastCharacter(Fragment& word);
    void align();
    void justify(size_t lastWord);

    ZKParagraphLayout& _layout;
    std::u16string_view _text;
    float _width;
    size_t _pieceLength;
    int32_t _alignment;
    bool _hasBrokenByWidth = false;

    // The format at the present place
    ZKRange _formatRange{0, 0};
    ZKFont* _font = nullptr;
    float _blankWidth = 0;

    // The line that is being made
    std::vector<Fragment> _fragments;
    int32_t _start = 0;
    int32_t _end = 0;
    float _x = 0;
    float _wordsEnd = 0;
    float _height = 0;
    float _ascender = 0;
    float _descender = 0;
    bool _continuesWord = false;
};
