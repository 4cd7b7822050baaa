/*
 * Keeps a text with its formats and breaks it into lines again only where it has changed. Edits
 * and format changes merely note how many characters at the start and at the end are untouched,
 * and set a flag. ensureLayoutForRange then compares length and width with the last layout and, if
 * needed, has layoutChangedLines break the part between and hand the new lines to the container.
 * There is one character width for each unit laid out last, so their count also tells the old
 * length. Format runs are sorted by start, and the first begins at 0.
 */
#include "ZKUserInterface/Text/ZKParagraphLayout.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Text/ZKCharacterFormat.h"
#include "ZKUserInterface/Text/ZKLayoutContainer.h"
#include "ZKUserInterface/Text/ZKParagraphFormat.h"
#include "ZKUserInterface/Text/ZKParagraphLayoutBreaker.h"

#include <algorithm>
#include <iterator>

ZK_DESCRIBE(ZKParagraphLayout)
    .toOne<&ZKParagraphLayout::_paragraphFormat>("_paragraphFormat", "ZKParagraphFormat")
    .field<&ZKParagraphLayout::_substringRange>("_substringRange");

void ZKParagraphLayout::initObject() {
    Inherited::initObject();
    _string = ZKNew<ZKString>();
}

void ZKParagraphLayout::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    setString(_string);
    ensureDefaultFormatRun();
}

std::u16string_view ZKParagraphLayout::getText() const {
    return _string ? _string->getUniCharsView() : std::u16string_view();
}

// -- Text

void ZKParagraphLayout::setString(ZKString* string) {
    assignString(string);
    _substringRange = {0, _string->getLength()};
    // The first run stays, with its format and its start at 0, and now covers the whole text.
    _formatRuns.resize(1);
    invalidateLayout();
}

void ZKParagraphLayout::replaceCharactersInRange(int32_t location, int32_t length, ZKString* string) {
    ZKAssertNamed(isEditable(), "_isEditable");
    const int32_t newLength = string ? string->getLength() : 0;
    _string->replaceCharactersInRange(location, length, string ? string : ZKString::getEmptyString());
    // This call and the next read the new length from the string, so it has to be changed before
    // them.
    moveFormats(location, length, newLength);
    textDidChange(location, length, newLength);
    _substringRange.length += newLength - length;
}

void ZKParagraphLayout::setStringWithFont(ZKString* string, ZKFont* font) {
    setString(string);
    const ZKRef<ZKCharacterFormat> format = ZKNew<ZKCharacterFormat>();
    format->setFont(font);
    _paragraphFormat = ZKNew<ZKParagraphFormat>();
    _paragraphFormat->setDefaultCharacterFormat(format);
    ensureDefaultFormatRun();
}

void ZKParagraphLayout::setStringWithFontAndColor(ZKString* string, ZKFont* font, ZKColor* color) {
    setStringWithFont(string, font);
    _paragraphFormat->getDefaultCharacterFormat()->setTextColor(color);
}

// -- Formats

void ZKParagraphLayout::setUpDefaultFormats() { setStringWithFont(nullptr, ZKFont::getDefaultFont()); }

void ZKParagraphLayout::ensureDefaultFormatRun() {
    FormatRun& first = _formatRuns.front();
    if (!first.format && _paragraphFormat)
        first.format = _paragraphFormat->getDefaultCharacterFormat();
}

size_t ZKParagraphLayout::findRunIndex(int32_t index) const {
    const auto next = std::ranges::upper_bound(_formatRuns, index, {}, &FormatRun::start);
    return next == _formatRuns.begin() ? 0 : static_cast<size_t>(next - _formatRuns.begin() - 1);
}

ZKCharacterFormat* ZKParagraphLayout::getCharacterFormatAtIndex(int32_t index, ZKRange* range) {
    const size_t run = findRunIndex(index);
    const int32_t start = _formatRuns[run].start;
    const int32_t end = run + 1 < _formatRuns.size() ? _formatRuns[run + 1].start : _substringRange.length;
    if (range)
        *range = {start, end - start};
    return _formatRuns[run].format;
}

// Replaces the runs that start from the range's start up to and including its end by at most two:
// one for the new format, one that takes up again what stood behind. In a text of 10 in format A,
// giving 3 to 6 format B makes runs at 0 (A), 3 (B) and 6 (A). Where a neighbour looks like the
// new format, the run between them is left out, so the two merge.
void ZKParagraphLayout::setCharacterFormatInRange(ZKCharacterFormat* format, int32_t location, int32_t length) {
    const int32_t start = std::clamp(location, 0, _substringRange.length);
    // In 64 bits, since location plus length may overflow an int32_t.
    const auto end =
        static_cast<int32_t>(std::clamp<int64_t>(int64_t(location) + length, start, _substringRange.length));
    if (start == end)
        return;
    const auto looksLike = [format](ZKCharacterFormat* other) { return format && other && other->isEqual(format); };
    // Holds a reference of its own, because the run that owns the format may be overwritten below.
    const ZKRef<ZKCharacterFormat> formatBehind = getCharacterFormatAtIndex(end, nullptr);
    const auto first = std::ranges::lower_bound(_formatRuns, start, {}, &FormatRun::start);
    const auto last = std::ranges::upper_bound(_formatRuns, end, {}, &FormatRun::start);
    std::vector<FormatRun> changed;
    if (first == _formatRuns.begin() || !looksLike(std::prev(first)->format))
        changed.push_back({start, format});
    if (end < _substringRange.length && !looksLike(formatBehind))
        changed.push_back({end, formatBehind});
    const auto kept = std::min(std::distance(first, last), std::ssize(changed));
    const auto next = std::copy_n(changed.begin(), kept, first); // a long text has thousands behind
    _formatRuns.insert(_formatRuns.erase(next, last), changed.begin() + kept, changed.end());
    invalidateLayoutInRange(start, end - start);
}

// What is inserted looks like the text around it, and what remains keeps its looks.
void ZKParagraphLayout::moveFormats(int32_t location, int32_t oldLength, int32_t newLength) {
    if (_formatRuns.size() == 1)
        return;
    const int32_t textLength = _string->getLength();
    std::vector<FormatRun> runs;
    for (FormatRun& run : _formatRuns) {
        // A run that starts inside the replaced part moves to the end of the new text, one behind
        // it moves along. Replacing 3 characters at 5 by 1 leaves a run at 6 where it is and takes
        // one at 10 to 8.
        if (run.start > location)
            run.start = std::max(run.start, location + oldLength) + newLength - oldLength;
        if (!runs.empty() && run.start >= textLength)
            break;
        // The earlier run has no characters left, so the later one takes its place.
        if (!runs.empty() && runs.back().start == run.start)
            runs.pop_back();
        runs.push_back(std::move(run));
    }
    _formatRuns = std::move(runs);
}

// -- What has changed

void ZKParagraphLayout::textDidChange(int32_t location, int32_t oldLength, int32_t newLength) {
    // Each count is measured from its own end of the text, so both hold through several edits, and
    // the smallest wins. Replacing 1 of 10 characters at 4 by 3 leaves 4 at the start and 12 - 4 -
    // 3 = 5 at the end.
    const int32_t behind = _string->getLength() - location - newLength;
    _unchangedAtStart = std::min(_unchangedAtStart, location);
    _unchangedAtEnd = std::min(_unchangedAtEnd, behind);
    _needsLayout = true;
}

void ZKParagraphLayout::invalidateLayout() {
    _unchangedAtStart = _unchangedAtEnd = 0;
    _needsLayout = true;
}

void ZKParagraphLayout::invalidateLayoutInRange(int32_t location, int32_t length) {
    textDidChange(std::max(location, 0), length, length);
}

// The range is not looked at: the whole text is brought up to date.
void ZKParagraphLayout::ensureLayoutForRange(int32_t, int32_t) {
    // Somebody may hold the string, and change it without a word.
    if (_string->getLength() != _substringRange.length) {
        _substringRange.length = _string->getLength();
        invalidateLayout();
    }
    ZKLayoutContainer* container = getContainer();
    ZKAssert(container);
    const float width = std::max(0.0f, container->getSize().width);
    if (width != _laidOutWidth && !looksTheSameInWidth(width))
        invalidateLayout();
    _laidOutWidth = width;
    if (_needsLayout)
        layoutChangedLines(width);
}

void ZKParagraphLayout::layoutCharactersInRange(int32_t location, int32_t length) {
    invalidateLayoutInRange(location, length);
    ensureLayout();
}

// A text whose lines all fit need not be broken again.
bool ZKParagraphLayout::looksTheSameInWidth(float width) const {
    // Other alignments depend on the width even where nothing is broken. _longestLine and
    // _isBrokenByWidth are reset only when the whole text is laid out, so they may still speak of
    // lines that are gone; that costs a needless layout at most.
    const bool standsAtLeft = !_paragraphFormat || (_paragraphFormat->getTextAlignment() &
                                                    ZKParagraphFormat::AlignmentMask) == ZKParagraphFormat::Left;
    return standsAtLeft && !_isBrokenByWidth && _longestLine <= width;
}

// -- Laying out

namespace {

int32_t getStart(const ZKLayoutLine* line) { return line->getCharacterRange().location; }
int32_t getEnd(const ZKLayoutLine* line) { return getStart(line) + line->getCharacterRange().length; }
float getBottom(const ZKLayoutLine* line) { return ZKGetEndY(line->getRect()); }

} // namespace

// From the first line that the change can have touched, up to the first one that begins where it began before: all
// behind it only moves.
void ZKParagraphLayout::layoutChangedLines(float width) {
    const auto length = static_cast<int32_t>(getText().size());
    const auto oldLength = static_cast<int32_t>(_characterWidths.size());
    const int32_t growth = length - oldLength;
    const int32_t unchangedAtStart = std::min({_unchangedAtStart, length, oldLength});
    // Clipped so that no character counts as unchanged from both ends.
    const int32_t unchangedAtEnd = std::min(_unchangedAtEnd, std::min(length, oldLength) - unchangedAtStart);
    if (unchangedAtStart + unchangedAtEnd == 0) {
        _longestLine = 0;
        _isBrokenByWidth = false;
    }
    invalidateLayout(); // until it is done

    const int32_t first = unchangedAtStart > 0 ? findFirstChangedLine(unchangedAtStart) : 0;
    // Widths are added or taken out where the change begins, so those of the unchanged end stay
    // with their characters. New ones are 0 until the breaker measures them.
    const auto changedWidths = _characterWidths.begin() + unchangedAtStart;
    if (growth < 0)
        _characterWidths.erase(changedWidths, changedWidths - growth);
    else
        _characterWidths.insert(changedWidths, static_cast<size_t>(growth), 0);

    const ZKListOf<ZKLayoutLine>& oldLines = getLines();
    const float spacing = getLineSpacing();
    // Places behind the change have moved by growth. This is true also for a line that begins
    // farther on, so equality is asked for separately.
    const auto beginsAsBefore = [&](int32_t line, int32_t start) { return getStart(oldLines[line]) + growth >= start; };
    LineBreaker breaker(*this, width);
    std::vector<ZKRef<ZKLayoutLine>> lines;
    int32_t start = first > 0 ? getEnd(oldLines[first - 1]) : 0;
    float y = first > 0 ? getBottom(oldLines[first - 1]) + spacing : 0;
    int32_t next = first;
    while (start < length) {
        // Only in the unchanged end can an old line be met again. After one character is inserted
        // at 40 in a text of 100, that is from 41 on; when a new line would start at 56 and an old
        // one started at 55, the old lines from there on are kept.
        if (start >= length - unchangedAtEnd) {
            while (next < oldLines.getCount() && !beginsAsBefore(next, start))
                ++next;
            if (next < oldLines.getCount() && getStart(oldLines[next]) + growth == start)
                break;
        }
        const ZKRef<ZKLayoutLine> line = breaker.makeLine(start, y);
        lines.push_back(line);
        start = getEnd(line);
        y = getBottom(line) + spacing;
        _longestLine = std::max(_longestLine, line->getRect().width);
    }
    // No old line was met, so all from first on give way.
    if (start >= length)
        next = oldLines.getCount();
    _isBrokenByWidth = _isBrokenByWidth || breaker.hasBrokenByWidth();
    // Comes before replaceLines, since next counts in the old lines.
    moveLines(next, growth, y);
    getContainer()->replaceLines(first, next - first, lines);

    _unchangedAtStart = _unchangedAtEnd = length;
    _needsLayout = false;
}

// A line depends on the first word behind it, for which it had no room.
int32_t ZKParagraphLayout::findFirstChangedLine(int32_t index) const {
    // A change may shorten the word it stands in, so the search goes back to that word's start,
    // though no farther than longestPiece. The word may then fit on the line before, hence the
    // step back to a line with words, unless a line break parts the two. The text is new and the
    // lines are old here; that agrees because both are read only before the change.
    const ZKListOf<ZKLayoutLine>& lines = getLines();
    const std::u16string_view text = getText();
    const auto before = [text](int32_t place) { return text[static_cast<size_t>(place - 1)]; };
    const int32_t farthest = std::max(0, index - LineBreaker::longestPiece);
    while (index > farthest && !LineBreaker::isBlank(before(index)))
        --index;
    int32_t line = findLineAt(index);
    while (line > 0 && !LineBreaker::isLineBreak(before(getStart(lines[line]))))
        if (lines[--line]->hasWords())
            break;
    return line;
}

void ZKParagraphLayout::moveLines(int32_t first, int32_t distance, float y) {
    const ZKListOf<ZKLayoutLine>& lines = getLines();
    if (first >= lines.getCount())
        return;
    // All lines from here on move by the same amount, so the distances between them stay.
    const float dy = y - lines[first]->getRect().y;
    if (distance == 0 && dy == 0)
        return;
    for (int32_t i = first; i < lines.getCount(); ++i)
        lines[i]->moveBy(distance, dy);
}
