/*
 * Shows a short text in one pop-up window that all root views share. Showing breaks the text into
 * lines, measures them, fits the frame into the work area and draws; hiding drops the window.
 * Owner and rectangle together identify a tip: the same pair with the same text changes nothing,
 * with another text it keeps the window and its place, and a different pair gets a new window.
 */
#include "ZKUserInterface/Windows/ZKToolTip.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>

namespace {

constexpr float margin = 4;
constexpr float widestText = 100;

/// Nobody can touch a tip.
class Untouched : public platform::WindowHandler {
public:
    bool handleInput(const platform::InputEvent&) override { return false; }
};

struct Tip {
    Untouched handler;
    std::unique_ptr<platform::Window> window;
    // Only compared, never followed, so it need not be alive.
    ZKRootView* owner = nullptr;
    ZKRect rect;
    ZKRef<ZKString> text;
};

Tip& getTip() {
    // Never deleted, so no destructor closes the window during program exit, when the window
    // system may be gone already.
    static Tip& tip = *new Tip;
    return tip;
}

// Words that do not fit into a line go to the next one.
std::vector<ZKRef<ZKString>> breakIntoLines(ZKString* text, ZKFont* font) {
    std::vector<ZKRef<ZKString>> lines;
    for (ZKString* paragraph : ZKEach<ZKString>(text->getLines())) {
        ZKRef<ZKString> line = ""_zk;
        for (ZKString* word : ZKEach<ZKString>(paragraph->getComponentsSeparatedByString(" "_zk))) {
            ZKString* longer = line->getLength() > 0 ? ZKString::createWithFormat("%@ %@", line, word) : word;
            // An empty line takes any word, so a single word wider than 100 stays whole and widens
            // the tip. With words 60, 30 and 40 wide and spaces of 5, the first two share a line
            // of 95 and the third, which would make it 140, starts the next.
            if (line->getLength() > 0 && font->getStringWidth(longer).width > widestText) {
                lines.push_back(line);
                longer = word;
            }
            line = longer;
        }
        // Adds what is left of the paragraph. An empty paragraph still gives an empty line, so its
        // height is kept.
        lines.push_back(line);
    }
    return lines;
}

void drawTip(platform::Window& window, const std::vector<ZKRef<ZKString>>& lines, ZKFont* font, float lineHeight) {
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::createWithWindow(&window);
    const platform::PixelRect frame = window.frame();
    const ZKRect bounds{0, 0, static_cast<float>(frame.width), static_cast<float>(frame.height)};
    context->lockFocus();
    appearance->drawToolTipBackground(context, bounds);
    context->setColor(appearance->getToolTipTextColor());
    context->setFont(font);
    ZKRect place{margin, margin, bounds.width - 2 * margin, lineHeight};
    for (ZKString* line : lines) {
        context->drawStringInRect(line, place, ZKGraphicsContext::AlignLeft);
        place.y += lineHeight;
    }
    context->unlockFocus();
}

// The whole tip is on the screen.
platform::PixelRect getFrame(const platform::WindowSystem& desktop, ZKPoint place, ZKSize size) {
    platform::PixelRect frame{ZKTruncate(place.x), ZKTruncate(place.y), ZKTruncate(size.width),
                              ZKTruncate(size.height)};
    const platform::PixelRect area = desktop.workArea({frame.x, frame.y});
    // In an area from 0 to 1000 a tip 120 wide that is asked for at 950 moves to 880. The maximum
    // is taken last, so a tip larger than the area keeps its left and top edges in view and runs
    // over on the other side.
    frame.x = std::max(area.x, std::min(frame.x, area.x + area.width - frame.width));
    frame.y = std::max(area.y, std::min(frame.y, area.y + area.height - frame.height));
    return frame;
}

} // namespace

void ZKToolTip::show(ZKString* text, ZKRootView* owner, ZKRect rect, ZKPoint place) {
    platform::WindowSystem* desktop = platform::WindowSystem::current();
    Tip& tip = getTip();
    if (!desktop || !text || text->getLength() == 0)
        return hide();
    // Hiding leaves the rectangle as it was, so the window has to be tested too. While there is a
    // window there is also a text.
    const bool isSamePlace = tip.window && tip.owner == owner && tip.rect == rect;
    if (isSamePlace && tip.text->isEqual(text))
        return;
    ZKFont* font = ZKAppearance::getCurrentAppearance()->getSmallSystemFont();
    const std::vector<ZKRef<ZKString>> lines = breakIntoLines(text, font);
    const float lineHeight = font->getSize() + 3;
    float width = 0;
    for (ZKString* line : lines)
        width = std::max(width, font->getStringWidth(line).width);
    // The extra 1 makes up for the fraction that getFrame cuts off: a text 80.6 wide gives 89.6,
    // thus a frame of 89, which leaves 81 between the margins.
    const ZKSize size{width + 2 * margin + 1, lineHeight * static_cast<float>(lines.size()) + 2 * margin};
    // A tip whose text changes stays where it is instead of following the pointer; only its size
    // is worked out again, and the work area may still push it.
    if (isSamePlace) {
        const platform::PixelRect frame = tip.window->frame();
        place = {static_cast<float>(frame.x), static_cast<float>(frame.y)};
    } else {
        hide();
    }
    const platform::PixelRect frame = getFrame(*desktop, place, size);
    if (tip.window)
        tip.window->setFrame(frame);
    else
        tip.window = desktop->createWindow({.kind = platform::WindowKind::PopUp, .frame = frame}, tip.handler);
    // Stored even if no window could be made. The next call then sees the missing window and tries
    // again.
    tip.owner = owner;
    tip.rect = rect;
    tip.text = text;
    if (!tip.window)
        return;
    drawTip(*tip.window, lines, font, lineHeight);
    tip.window->show();
}

void ZKToolTip::hide() {
    Tip& tip = getTip();
    tip.window = nullptr;
    tip.owner = nullptr;
    tip.text = nullptr;
}

bool ZKToolTip::isShown() { return getTip().window != nullptr; }
