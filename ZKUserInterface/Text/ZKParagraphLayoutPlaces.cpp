// Where the lines and characters of a paragraph layout are, and how they are drawn.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Text/ZKCharacterFormat.h"
#include "ZKUserInterface/Text/ZKLayoutContainer.h"
#include "ZKUserInterface/Text/ZKParagraphFormat.h"
#include "ZKUserInterface/Text/ZKParagraphLayoutBreaker.h"

#include <cmath>

float ZKParagraphLayout::getLineSpacing() const { return _paragraphFormat ? _paragraphFormat->getLineSpacing() : 0; }

// -- Lines

const ZKListOf<ZKLayoutLine>& ZKParagraphLayout::getLines() const { return getContainer()->getLines(); }

// Both searches halve the list: lines stand in the order of their characters, from top to bottom.
int32_t ZKParagraphLayout::findLineAt(int32_t index) const {
    const ZKListOf<ZKLayoutLine>& lines = getLines();
    int32_t low = 0;
    for (int32_t high = lines.getCount(); high - low > 1;) {
        const int32_t middle = (low + high) / 2;
        (lines[middle]->getCharacterRange().location <= index ? low : high) = middle;
    }
    return low;
}

int32_t ZKParagraphLayout::findLineBelow(float y) const {
    const ZKListOf<ZKLayoutLine>& lines = getLines();
    const float spacing = getLineSpacing();
    int32_t low = 0;
    for (int32_t high = lines.getCount(); low < high;) {
        const int32_t middle = (low + high) / 2;
        const ZKRect rect = lines[middle]->getRect();
        if (rect.y + rect.height + spacing <= y)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

int32_t ZKParagraphLayout::getLineCount() {
    ensureLayout();
    return getLines().getCount();
}

int32_t ZKParagraphLayout::getLineIndexForCharacterIndex(int32_t index) {
    ensureLayout();
    const ZKListOf<ZKLayoutLine>& lines = getLines();
    const int32_t line = findLineAt(index);
    return line < lines.getCount() && lines[line]->containsCharacter(index) ? line : -1;
}

ZKRange ZKParagraphLayout::getLineRange(int32_t lineIndex) {
    ensureLayout();
    return getLines()[lineIndex]->getCharacterRange();
}

ZKRect ZKParagraphLayout::getLineRect(int32_t lineIndex) {
    ensureLayout();
    ZKRect rect = getLines()[lineIndex]->getRect();
    rect.height += getLineSpacing();
    return rect;
}

int32_t ZKParagraphLayout::getLineIndexAtHeight(float y) {
    ensureLayout();
    const int32_t index = findLineBelow(y);
    return y >= 0 && index < getLines().getCount() ? index : -1;
}

int32_t ZKParagraphLayout::getLineIndexAtPoint(ZKPoint point) {
    const int32_t index = getLineIndexAtHeight(point.y);
    if (index == -1)
        return -1;
    const ZKLayoutLine* line = getLines()[index];
    return point.x >= line->getLeft() && point.x < line->getRight() ? index : -1;
}

ZKRect ZKParagraphLayout::getUsedRect() {
    ensureLayout();
    const ZKListOf<ZKLayoutLine>& lines = getLines();
    if (lines.isEmpty())
        return {};
    const ZKRect last = lines.getLast()->getRect();
    return {0, 0, _longestLine, last.y + last.height};
}

// -- Characters

int32_t ZKParagraphLayout::getCharacterStart(int32_t index) const {
    while (index > 0 && _characterWidths[static_cast<size_t>(index)] < 0)
        --index;
    return index;
}

int32_t ZKParagraphLayout::getNextCharacterStart(int32_t index) {
    ensureLayout();
    const int32_t length = _substringRange.length;
    int32_t next = std::min(index + 1, length);
    while (next < length && _characterWidths[static_cast<size_t>(next)] < 0)
        ++next;
    return next;
}

int32_t ZKParagraphLayout::getPreviousCharacterStart(int32_t index) {
    ensureLayout();
    return index > 0 ? getCharacterStart(index - 1) : 0;
}

ZKRange ZKParagraphLayout::getRangeOfWholeCharacters(int32_t location, int32_t length) {
    const int32_t end = location + length > 0 ? getNextCharacterStart(location + length - 1) : 0;
    const int32_t start = length == 0                         ? end
                          : location < _substringRange.length ? getCharacterStart(location)
                                                              : location;
    return {start, end - start};
}

ZKRect ZKParagraphLayout::getRectForCharacterAtIndex(int32_t index) {
    ZKAssert(index >= 0);
    ZKAssert(index < _substringRange.length);
    ensureLayout();
    index = getCharacterStart(index);
    const ZKLayoutLine* line = getLines()[findLineAt(index)];
    const ZKLayoutLine::Fragment* fragment = line->findFragment(index);
    const ZKRect lineRect = line->getRect();
    if (!fragment)
        return {lineRect.x, lineRect.y, 1, lineRect.height};
    if (fragment->isWhitespace)
        return {lineRect.x + fragment->x, lineRect.y, fragment->width, lineRect.height};
    float x = lineRect.x + fragment->x;
    for (int32_t i = line->getCharacterRange().location + fragment->start; i < index; ++i)
        x += std::max(0.0f, _characterWidths[static_cast<size_t>(i)]);
    return {x, lineRect.y, _characterWidths[static_cast<size_t>(index)], lineRect.height};
}

ZKRect ZKParagraphLayout::getPixelRectForCharacterAtIndex(int32_t index) {
    const ZKRect rect = getRectForCharacterAtIndex(index);
    const auto round = [](float value) { return std::floor(value + 0.5f); };
    return {round(rect.x), round(rect.y), round(rect.width), round(rect.height) + getLineSpacing()};
}

float ZKParagraphLayout::getXOfEmptyLine() const {
    const float width = getContainer()->getSize().width;
    const int32_t alignment = _paragraphFormat->getTextAlignment() & ZKParagraphFormat::AlignmentMask;
    if (width == ZKLayoutContainer::unlimited || width < 1)
        return 0;
    return alignment == ZKParagraphFormat::Right    ? width - 1
           : alignment == ZKParagraphFormat::Center ? std::floor(width / 2)
                                                    : 0;
}

ZKRect ZKParagraphLayout::getCaretRectForCharacterIndex(int32_t index) {
    ZKAssert(index >= 0);
    ZKAssert(index <= _substringRange.length);
    if (index == 0 && _substringRange.length == 0) {
        const ZKFont* font = _paragraphFormat->getDefaultCharacterFormat()->getFont();
        return {getXOfEmptyLine(), 0, 1, font->getLineHeight() + getLineSpacing()};
    }
    const bool isAtEnd = index == _substringRange.length;
    ZKRect rect = getPixelRectForCharacterAtIndex(isAtEnd ? index - 1 : index);
    if (isAtEnd && LineBreaker::isLineBreak(getText().back())) {
        rect.x = getXOfEmptyLine();
        rect.y += rect.height;
    } else if (isAtEnd) {
        rect.x += rect.width;
    }
    rect.width = 1;
    return rect;
}

std::vector<ZKRect> ZKParagraphLayout::getRectsForCharacterRange(int32_t location, int32_t length) {
    if (length == 0)
        return {getCaretRectForCharacterIndex(location)};
    const ZKRect first = getPixelRectForCharacterAtIndex(location);
    const ZKRect last = getPixelRectForCharacterAtIndex(location + length - 1);
    const int32_t firstLine = findLineAt(location);
    const int32_t lastLine = findLineAt(location + length - 1);
    std::vector<ZKRect> rects;
    for (int32_t i = firstLine; i <= lastLine; ++i) {
        const ZKLayoutLine* line = getLines()[i];
        const float left = i == firstLine ? first.x : line->getLeft();
        const float right = i == lastLine ? last.x + last.width : line->getRight();
        rects.push_back({left, line->getRect().y, right - left, line->getRect().height + getLineSpacing()});
    }
    return rects;
}

ZKRect ZKParagraphLayout::getBoundingRectForCharacterRange(int32_t location, int32_t length) {
    ZKRect bounds;
    for (const ZKRect& rect : getRectsForCharacterRange(location, length))
        bounds = ZKUnionRect(bounds, rect);
    return bounds;
}

// The character there, or the line's end.
int32_t ZKParagraphLayout::findCharacterInLine(const ZKLayoutLine* line, float x) const {
    const ZKRange range = line->getCharacterRange();
    float right = line->getRect().x;
    for (const ZKLayoutLine::Fragment& fragment : line->getFragments()) {
        right = line->getRect().x + fragment.x;
        if (x >= right + fragment.width)
            continue;
        if (fragment.isWhitespace)
            return range.location + fragment.start;
        for (int32_t i = 0; i < fragment.count; ++i) {
            const int32_t index = range.location + fragment.start + i;
            right += std::max(0.0f, _characterWidths[static_cast<size_t>(index)]);
            if (x < right)
                return getCharacterStart(index);
        }
    }
    return range.location + range.length;
}

int32_t ZKParagraphLayout::getCharacterIndexAtPoint(ZKPoint point) {
    const int32_t line = getLineIndexAtPoint(point);
    return line == -1 ? -1 : findCharacterInLine(getLines()[line], point.x);
}

int32_t ZKParagraphLayout::getInsertionIndexAtPoint(ZKPoint point) {
    ensureLayout();
    if (point.y < 0)
        return 0;
    const int32_t lineIndex = findLineBelow(point.y);
    if (lineIndex >= getLines().getCount())
        return _substringRange.length;
    const ZKLayoutLine* line = getLines()[lineIndex];
    const ZKRange range = line->getCharacterRange();
    const int32_t end = range.location + range.length;
    const int32_t index = findCharacterInLine(line, point.x);
    const bool endsWithBreak = LineBreaker::isLineBreak(getText()[static_cast<size_t>(end - 1)]);
    if (endsWithBreak && index >= end - 1)
        return end - 1;
    if (index == end)
        return end;
    const ZKRect rect = getRectForCharacterAtIndex(index);
    return point.x > rect.x + rect.width / 2 ? getNextCharacterStart(index) : index;
}

// -- Drawing

void ZKParagraphLayout::drawInRectWithColor(ZKRect rect, ZKColor* color) {
    ensureLayout();
    ZKGraphicsContext* context = getGraphicsContext();
    ZKAssert(context);
    context->saveGraphicsState();
    const ZKScopeExit restore([context] { context->restoreGraphicsState(); });
    context->clipToRect(rect);
    const ZKListOf<ZKLayoutLine>& lines = getLines();
    for (int32_t i = findLineBelow(rect.y); i < lines.getCount() && lines[i]->getRect().y < rect.y + rect.height; ++i)
        drawLayoutLine(context, lines[i], color);
}

void ZKParagraphLayout::drawLayoutLine(ZKGraphicsContext* context, const ZKLayoutLine* line, ZKColor* color) {
    const std::u16string_view text = getText().substr(static_cast<size_t>(line->getCharacterRange().location));
    const float baseline = line->getRect().y + line->getAscender();
    for (const ZKLayoutLine::Fragment& fragment : line->getFragments()) {
        if (fragment.isWhitespace)
            continue;
        const int32_t index = line->getCharacterRange().location + fragment.start;
        ZKCharacterFormat* currentCharacterFormat = getCharacterFormatAtIndex(index, nullptr);
        ZKAssert(currentCharacterFormat);
        context->setFont(currentCharacterFormat->getFont());
        context->setColor(color ? color : currentCharacterFormat->getTextColor());
        context->drawText(text.substr(static_cast<size_t>(fragment.start), static_cast<size_t>(fragment.count)),
                          line->getRect().x + fragment.x, baseline);
    }
}
