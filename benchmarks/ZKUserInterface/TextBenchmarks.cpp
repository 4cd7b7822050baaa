/*
 * Times the typing of a character into a long text view against Pango laying out one paragraph of
 * the same kind. The text is made by makeParagraph from fixed numbers, so it is alike in each run.
 * Both sides take their places from one counter and change one character in each round. The window
 * system must be installed before the window is made and stay until the inner block has released
 * everything.
 */
#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Text/ZKParagraphLayout.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "benchmarks/Support/Comparison.h"

#include <pango/pangocairo.h>

namespace {

// The least length of a paragraph, not the exact one: words are added whole until it is reached.
constexpr int paragraphLength = 500;
constexpr int paragraphCount = 200;
constexpr float lineWidth = 600;

// Adds words of 1 to 9 equal letters, each with a space, so a paragraph has 501 to 510 bytes with
// its line break. For number 0 the first step gives 1663, and 1663 % 9 = 7 and 1663 % 26 = 25 make
// a word of eight times "z".
std::string makeParagraph(int number) {
    std::string text;
    while (text.size() < paragraphLength) {
        number = (number * 421 + 1663) % 7875;
        text += std::string(1 + static_cast<size_t>(number % 9), static_cast<char>('a' + number % 26)) + " ";
    }
    return text + "\n";
}

} // namespace

ZK_COMPARE("type a character into a text of 100 KB", 3) {
    platform::MemoryWindowSystem desktop;
    platform::WindowSystem::install(&desktop);
    {
        // Declared first in the block, so it ends after the references to the views and the window
        // have gone.
        const ZKPoolScope pool;
        std::string text;
        for (int i = 0; i < paragraphCount; ++i)
            text += makeParagraph(i);
        const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
        window->initWithStyleMask(ZKWindow::DocumentStyle);
        window->makeKeyAndOrderFront();
        window->setContentSize({lineWidth, 400});
        const ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
        clipView->setEnclosingFrame({0, 0, lineWidth, 400});
        window->addSubview(clipView);
        const ZKRef<ZKTextView> view = ZKNew<ZKTextView>();
        view->setEditable(true);
        view->setFont(ZKFont::fontWithNameStyleHeight("DejaVu Sans"_zk, 0, 12));
        clipView->setDocumentView(view);
        view->setString(ZKString::createWithUTF8String(text));
        view->beginEditing(nullptr);

        // About the middle of the text, with 505 bytes as the estimate for a paragraph: 100 * 505
        // = 50500.
        constexpr int32_t start = paragraphCount / 2 * (paragraphLength + 5);
        int32_t typed = 0;
        // Steps by 7 through 0 to 499. As 7 and 500 share no factor, 500 calls pass before a place
        // comes again. These places lie within paragraphText too, which has at least 501 bytes.
        const auto getNextPlace = [&typed] { return typed++ * 7 % paragraphLength; };

        PangoLayout* paragraph = pango_layout_new(pango_font_map_create_context(pango_cairo_font_map_get_default()));
        PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans");
        // Pango counts in units of 1/PANGO_SCALE, for the font's size here and for the line width
        // below.
        pango_font_description_set_absolute_size(font, 12 * PANGO_SCALE);
        pango_layout_set_font_description(paragraph, font);
        pango_layout_set_width(paragraph, static_cast<int>(lineWidth) * PANGO_SCALE);
        std::string paragraphText = makeParagraph(paragraphCount / 2);

        compare(
            [&] {
                const ZKPoolScope typing;
                const int32_t place = getNextPlace();
                // Selects one character for the typed one to take its place, as the other side
                // overwrites one. With typed at 0, the place is 50500 and the letter is "b", since
                // the counter has already moved on.
                view->setSelectedRange(start + place, 1);
                view->insertCharacter(static_cast<char16_t>('a' + typed % 26));
            },
            [&] {
                paragraphText[static_cast<size_t>(getNextPlace())] = static_cast<char>('a' + typed % 26);
                pango_layout_set_text(paragraph, paragraphText.data(), static_cast<int>(paragraphText.size()));
                int height = 0;
                // Pango lays out text only when asked for a result, so without this question the
                // round would merely store the text.
                pango_layout_get_pixel_size(paragraph, nullptr, &height);
                return height;
            });
        g_object_unref(paragraph);
        pango_font_description_free(font);
        window->close();
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    }
    platform::WindowSystem::install(nullptr);
}
