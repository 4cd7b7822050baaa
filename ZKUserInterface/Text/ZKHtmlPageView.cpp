/*
 * Shows a page, already read into text and spans, in a text view. showPage hands over the string,
 * formatText gives each span its character format, and drawRect paints the pictures over the
 * blanks that hold their places. updateLayout formats again, since the pictures depend on the
 * width. For clicks, findLink leads from a point to a character and on to its span, and
 * handleEvent passes the link to the handler.
 */
#include "ZKUserInterface/Text/ZKHtmlPageView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKCharacterFormat.h"
#include "ZKUserInterface/Text/ZKParagraphFormat.h"
#include "ZKUserInterface/Text/ZKParagraphLayout.h"
#include "ZKUserInterface/Views/ZKClipView.h"

#include <cmath>

ZK_DESCRIBE(ZKHtmlPageView);

namespace {

constexpr float headingSizes[] = {1, 1.7f, 1.4f, 1.2f}; ///< as often as high as other text
constexpr float margin = 12;

/// The blank that stands for a picture is a line as high as the picture.
float getFontHeightForPicture(ZKImage* picture, ZKFont* font) {
    // Turns a line height into a font size by the proportion of the given font. With size 12 and
    // line height 15, a picture 100 high needs size 80. Rounding up keeps the line from being
    // lower than the picture.
    return std::ceil(picture->getDrawingSize().height * font->getSize() / font->getLineHeight());
}

} // namespace

void ZKHtmlPageView::initObject() {
    Inherited::initObject();
    setSelectable(true);
    setDrawsBackground(true);
    setHorizontalMargin(margin);
    setVerticalMargin(margin);
    getTextLayout()->getParagraphFormat()->setLineSpacing(4);
}

void ZKHtmlPageView::showPage(ZKHtmlText page) {
    _page = std::move(page);
    ZKAppearance* appearance = getAppearance();
    setBackgroundColor(appearance->getWhiteColor());
    setForegroundColor(appearance->getBlackColor());
    setFont(appearance->getUserFont());
    // The string must be in place before formatText, whose ranges count its characters.
    setString(ZKString::createWithCharacters(_page.text.data(), static_cast<int32_t>(_page.text.size())));
    formatText();
    setSelectedRange(0, 0);
    sizeToFit();
    scrollRectToVisible({0, 0, 1, 1});
}

void ZKHtmlPageView::updateLayout() {
    formatText();
    Inherited::updateLayout();
}

void ZKHtmlPageView::formatText() {
    const ZKClipView* clipView = getEnclosingClipView();
    // Inside a clip view its width counts, not the width of the text; 400 leaves 376 between the
    // two margins.
    const float width = (clipView ? clipView->getBounds() : getBounds()).width - 2 * margin;
    // Comes before the formats are made, because createFormat takes the font size from the
    // picture's drawing size. The width stays at least 1 in a view narrower than its margins.
    for (const ZKHtmlText::Span& span : _page.spans)
        if (span.picture)
            span.picture->scaleToFitSize(std::max(width, 1.0F), span.picture->getSize().height);
    for (size_t i = 0; i < _page.spans.size(); ++i) {
        // A span reaches to the start of the next one, and the last to the end of the text. Starts
        // 0, 5, 9 in 12 characters give lengths 5, 4, 3.
        const size_t end = i + 1 < _page.spans.size() ? _page.spans[i + 1].start : _page.text.size();
        const auto start = static_cast<int32_t>(_page.spans[i].start);
        getTextLayout()->setCharacterFormatInRange(createFormat(_page.spans[i]), start,
                                                   static_cast<int32_t>(end) - start);
    }
}

ZKCharacterFormat* ZKHtmlPageView::createFormat(const ZKHtmlText::Span& span) {
    ZKAppearance* appearance = getAppearance();
    const bool isHeading = span.headingLevel > 0;
    const int32_t style = (span.isBold || isHeading ? ZKFont::Bold : 0) | (span.isItalic ? ZKFont::Italic : 0);
    ZKFont* font = appearance->getUserFont();
    // The heading level is the index into headingSizes and must stay within 0 to 3. With size 12,
    // level 1 gives 20.4, rounded to 20.
    const float height = span.picture ? getFontHeightForPicture(span.picture, font)
                                      : std::round(font->getSize() * headingSizes[span.headingLevel]);
    ZKRef<ZKCharacterFormat> format = ZKNew<ZKCharacterFormat>();
    format->setFont(ZKFont::fontWithNameStyleHeight(font->getName(), style, height));
    format->setTextColor(span.link.empty() ? appearance->getBlackColor()
                                           : appearance->getMenuSelectedTextBackgroundColor());
    return format.autorelease();
}

void ZKHtmlPageView::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    ZKParagraphLayout* layout = getTextLayout();
    // Drawn after the inherited part, so that background and text do not cover the pictures. Line
    // rectangles count from inside the margins, which are added again.
    for (const ZKHtmlText::Span& span : _page.spans)
        if (span.picture) {
            const ZKRect line =
                layout->getLineRect(layout->getLineIndexForCharacterIndex(static_cast<int32_t>(span.start)));
            span.picture->drawAtPoint({margin + line.x, margin + line.y});
        }
}

bool ZKHtmlPageView::scrollToAnchor(const std::string& name) {
    const auto anchor = _page.anchors.find(name);
    if (anchor == _page.anchors.end())
        return false;
    // An anchor can lie behind the text, as it may count line breaks that were never written or
    // blanks cut off at the end.
    const auto index = static_cast<int32_t>(std::min(anchor->second, _page.text.size()));
    ZKRect rect = getInsertionPointRect(index);
    rect.height = getVisibleRect().height; // to the top
    scrollRectToVisible(rect);
    return true;
}

const std::string* ZKHtmlPageView::findLink(ZKPoint point) {
    const int32_t index = getTextLayout()->getCharacterIndexAtPoint({point.x - margin, point.y - margin});
    if (index == -1)
        return nullptr;
    // Finds the first span that starts behind the character, so the one before it holds the
    // character. With starts 0, 5, 9 and index 6, that is the span at 5. The result points into
    // _page and is good only until the next showPage.
    const auto next = std::ranges::upper_bound(_page.spans, static_cast<size_t>(index), {}, &ZKHtmlText::Span::start);
    return next == _page.spans.begin() || std::prev(next)->link.empty() ? nullptr : &std::prev(next)->link;
}

bool ZKHtmlPageView::handleKeySequence(ZKString* keySequence, int32_t keyFlags) {
    constexpr float step = 40;
    // The up and down keys scroll the page by a fixed step instead of reaching the text view,
    // which gets all other keys.
    if (keyFlags != ZKEvent::UpKey && keyFlags != ZKEvent::DownKey)
        return Inherited::handleKeySequence(keySequence, keyFlags);
    ZKRect rect = getVisibleRect();
    rect.y += keyFlags == ZKEvent::DownKey ? step : -step;
    scrollRectToVisible(rect);
    return true;
}

// A link is followed when it is clicked, not when text is selected over it.
void ZKHtmlPageView::handleEvent(ZKEvent* event) {
    const bool isPress = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
    const std::string* pressed = isPress ? findLink(convertPointFromScreen(event->getMouseLocation())) : nullptr;
    const std::string link = pressed ? *pressed : std::string(); // the page may be another one afterwards
    Inherited::handleEvent(event);
    if (link.empty() || getSelectedRange().length > 0)
        return;
    const std::string* released = findLink(convertPointFromScreen(ZKEvent::getLastMouseLocation()));
    // Press and release must be on links that say the same. They may be in different spans, such
    // as a plain and a bold part of one link.
    if (_linkHandler && released && *released == link)
        _linkHandler(link);
}
