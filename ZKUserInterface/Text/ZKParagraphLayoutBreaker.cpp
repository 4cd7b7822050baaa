/*
 * Makes one line at a time out of fragments. makeLine adds blanks and words from the given start
 * until a line break, the end of the text or a word that reaches past the width, takes back what
 * does not fit, aligns the rest and fills a ZKLayoutLine from the members. The end of one line is
 * the start of the next. On the way the character widths are written into the layout, and the font
 * is kept for as long as its format range holds.
 */
#include "ZKUserInterface/Text/ZKParagraphLayoutBreaker.h"

#include "Platform/UserInterface/Font.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Text/ZKCharacterFormat.h"
#include "ZKUserInterface/Text/ZKLayoutContainer.h"
#include "ZKUserInterface/Text/ZKParagraphFormat.h"

#include <cmath>

namespace {

constexpr float partOfCharacterBefore = -1;
constexpr size_t narrowestCharacter = 3;
constexpr size_t longestCharacter = 40; // in units, with its accents

} // namespace

// Long words are measured in pieces, sized by how many narrow characters the width can hold but at
// least 10: a width of 12 gives 4, raised to 10. The cap of 1000 also keeps an unlimited width
// from a cast to size_t that could not hold it.
ZKParagraphLayout::LineBreaker::LineBreaker(ZKParagraphLayout& layout, float width)
    : _layout(layout), _text(layout.getText()), _width(width),
      _pieceLength(
          std::clamp<size_t>(static_cast<size_t>(std::min(width, 1000.0f)) / narrowestCharacter, 10, longestPiece)),
      _alignment(layout._paragraphFormat ? layout._paragraphFormat->getTextAlignment() : 0) {}

bool ZKParagraphLayout::LineBreaker::isLineBreak(char16_t character) {
    return character == '\n' || character == '\r' || character == 0x2028 || character == 0x2029;
}

bool ZKParagraphLayout::LineBreaker::isBlank(char16_t character) {
    return character == ' ' || character == '\t' || isLineBreak(character);
}

ZKRef<ZKLayoutLine> ZKParagraphLayout::LineBreaker::makeLine(int32_t start, float y) {
    _fragments.clear();
    _start = _end = start;
    _x = _wordsEnd = _height = _ascender = _descender = 0;
    _continuesWord = false;
    const auto length = static_cast<int32_t>(_text.size());
    bool isEnded = false;
    // _wordsEnd leaves out blanks behind the last word, so these may run past the width.
    while (_end < length && !isEnded && _wordsEnd <= _width) {
        const char16_t character = _text[static_cast<size_t>(_end)];
        useFormatAt(_end);
        isEnded = isLineBreak(character);
        isBlank(character) ? addBlank() : addWord();
    }
    if (_wordsEnd > _width)
        removeWhatDoesNotFit();
    // A line of blanks alone has taken no metrics and would have no height.
    if (_height == 0) {
        useFormatAt(_start);
        takeFontMetrics();
    }
    align();

    const ZKRef<ZKLayoutLine> line = ZKNew<ZKLayoutLine>();
    line->setRect({0, y, _x, _height});
    line->setMetrics(_ascender, _descender);
    line->setCharacterRange({_start, _end - _start});
    line->setFragments(_fragments);
    return line;
}

void ZKParagraphLayout::LineBreaker::useFormatAt(int32_t index) {
    if (_font && index >= _formatRange.location && index < _formatRange.location + _formatRange.length)
        return;
    ZKCharacterFormat* currentCharacterFormat = _layout.getCharacterFormatAtIndex(index, &_formatRange);
    ZKAssert(currentCharacterFormat);
    ZKFont* font = currentCharacterFormat->getFont();
    ZKAssert(font);
    _font = font;
    _blankWidth = font->getCharacterSize(' ', ' ').width;
    // Starts a new fragment, so that each has a single format.
    _continuesWord = false;
}

void ZKParagraphLayout::LineBreaker::takeFontMetrics() {
    _ascender = std::max(_ascender, _font->getAscender());
    _descender = std::max(_descender, _font->getDescender());
    _height = std::max(_height, _font->getLineHeight());
}

void ZKParagraphLayout::LineBreaker::addBlank() {
    _layout._characterWidths[static_cast<size_t>(_end)] = _blankWidth;
    _fragments.push_back({_end - _start, 1, _x, _blankWidth, true});
    _x += _blankWidth;
    ++_end;
    _continuesWord = false;
}

void ZKParagraphLayout::LineBreaker::addWord() {
    const int32_t end = findWordEnd();
    const float width = measureWord(end);
    // A long word comes in pieces, which join into one fragment as long as neither a blank nor a
    // change of format lies between.
    if (!_continuesWord)
        _fragments.push_back({_end - _start, 0, _x, 0, false});
    _fragments.back().count += end - _end;
    _fragments.back().width += width;
    _x += width;
    _wordsEnd = _x;
    _end = end;
    _continuesWord = true;
    takeFontMetrics();
}

int32_t ZKParagraphLayout::LineBreaker::findWordEnd() const {
    const int32_t formatEnd = _formatRange.location + _formatRange.length;
    const auto start = static_cast<size_t>(_end);
    // At least one unit, so that the line gets on, and some room beyond the piece to find where a
    // character starts.
    const size_t last = std::min(
        {_text.size(), static_cast<size_t>(std::max(formatEnd, _end + 1)), start + _pieceLength + longestCharacter});
    size_t end = start + 1;
    while (end < last && !isBlank(_text[end]))
        ++end;
    return static_cast<int32_t>(end - start > _pieceLength ? findPieceEnd(start, end) : end);
}

size_t ZKParagraphLayout::LineBreaker::findPieceEnd(size_t start, size_t wordEnd) const {
    const size_t length = std::min(wordEnd - start, _pieceLength + longestCharacter);
    const std::vector<bool> starts = platform::findCharacterStarts(_text.substr(start, length));
    // With a piece of 10, a letter at 9 and its accent at 10, the cut falls at 11.
    size_t end = _pieceLength;
    while (end < length && !starts[end])
        ++end;
    return start + end;
}

// What a reader takes for one character has its whole width in its first unit. In scripts that run to the left the
// edges do so too; their widths are right all the same.
float ZKParagraphLayout::LineBreaker::measureWord(int32_t end) {
    const std::u16string_view word = _text.substr(static_cast<size_t>(_end), static_cast<size_t>(end - _end));
    const std::vector<bool> starts = platform::findCharacterStarts(word);
    std::vector<double> edges = _font->getPlatformFont().edgesOf(word);
    std::ranges::sort(edges);
    size_t first = 0;
    // There is one edge more than there are units. A character of two units with edges at 0, 6 and
    // 12 gets the widths 12 and -1.
    for (size_t i = 0; i < word.size(); ++i) {
        float& width = _layout._characterWidths[static_cast<size_t>(_end) + i];
        const auto ownWidth = static_cast<float>(edges[i + 1] - edges[i]);
        if (i == 0 || starts[i]) {
            first = i;
            width = ownWidth;
        } else {
            width = partOfCharacterBefore;
            _layout._characterWidths[static_cast<size_t>(_end) + first] += ownWidth;
        }
    }
    return static_cast<float>(edges.back() - edges.front());
}

// The last word goes to the next line. The blanks before it stay, however far they reach; so no line begins with them.
// A word that has a line to itself is cut.
void ZKParagraphLayout::LineBreaker::removeWhatDoesNotFit() {
    _hasBrokenByWidth = true;
    Fragment& last = _fragments.back();
    // The last fragment is the word that went past the width, since blanks do not raise _wordsEnd.
    if (_fragments.size() > 1) {
        _x -= last.width;
        _end -= last.count;
        _fragments.pop_back();
        return;
    }
    while (_x > _width && removeLastCharacter(last))
        ;
}

// All but the first one.
bool ZKParagraphLayout::LineBreaker::removeLastCharacter(Fragment& word) {
    // Works only on the line's first fragment, whose places are the same as the line's. With
    // widths 8, 12 and -1, the last two units go together. The first character stays even where it
    // is wider than the line: an empty line would keep layoutChangedLines at the same start
    // forever.
    int32_t count = word.count - 1;
    while (count > 0 && _layout._characterWidths[static_cast<size_t>(_start + count)] < 0)
        --count;
    if (count <= 0)
        return false;
    const float width = _layout._characterWidths[static_cast<size_t>(_start + count)];
    _end -= word.count - count;
    word.count = count;
    word.width -= width;
    _x -= width;
    return true;
}

// -- Alignment

void ZKParagraphLayout::LineBreaker::align() {
    if (_fragments.empty() || _width == ZKLayoutContainer::unlimited)
        return;
    size_t lastWord = _fragments.size() - 1;
    while (lastWord > 0 && _fragments[lastWord].isWhitespace)
        --lastWord;
    // Blanks at the end do not count. With a width of 100 and a last word that ends at 80 this is
    // 21, and centring moves by 10, in whole pixels.
    const float space = _width - (_fragments[lastWord].x + _fragments[lastWord].width - 1);
    const auto moveBy = [this](float distance) {
        for (Fragment& fragment : _fragments)
            fragment.x += distance;
    };
    switch (_alignment & ZKParagraphFormat::AlignmentMask) {
    case ZKParagraphFormat::Right: moveBy(std::floor(space)); break;
    case ZKParagraphFormat::Center: moveBy(std::floor(space / 2)); break;
    case ZKParagraphFormat::Justified: justify(lastWord); break;
    default: break;
    }
}

// Shares the space among the blanks before the last word: 20 among 4 blanks gives 5 each, and a
// word behind two of them moves by 10. The character widths stay as measured; only the fragments
// carry the gap.
void ZKParagraphLayout::LineBreaker::justify(size_t lastWord) {
    const auto lastPlace = _fragments.begin() + static_cast<ptrdiff_t>(lastWord);
    const auto blanks = std::count_if(_fragments.begin(), lastPlace, std::mem_fn(&Fragment::isWhitespace));
    if (blanks == 0)
        return;
    const float gap = (_width - (lastPlace->x + lastPlace->width - 1)) / static_cast<float>(blanks);
    float shift = 0;
    for (Fragment& fragment : _fragments) {
        fragment.x += shift;
        if (fragment.isWhitespace) {
            fragment.width += gap;
            shift += gap;
        }
    }
}
