#include "ZKUserInterface/Text/ZKTextCropping.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

namespace {

// What is left when dots stand in the place of so many characters, which go on both sides in turn from the middle.
// A character of two units goes with its first half.
ZKString* leaveOut(std::u16string_view text, int32_t count, int32_t cropping) {
    const auto length = static_cast<int32_t>(text.size());
    const int32_t start = cropping == ZKControl::CropsStart    ? 0
                          : cropping == ZKControl::CropsMiddle ? length / 2 - count / 2
                                                               : length - count;
    std::u16string before(text.substr(0, static_cast<size_t>(start)));
    std::u16string_view after = text.substr(static_cast<size_t>(start + count));
    if (!before.empty() && (before.back() & 0xFC00) == 0xD800)
        before.pop_back();
    if (!after.empty() && (after.front() & 0xFC00) == 0xDC00)
        after.remove_prefix(1);
    before.append(u"...").append(after);
    return ZKString::createWithCharacters(before.data(), static_cast<int32_t>(before.size()));
}

} // namespace

// Searches by halves for the fewest characters that must go: to measure a long text takes its time.
ZKString* ZKCropText(ZKString* string, ZKFont* font, float width, int32_t cropping) {
    constexpr int32_t shortest = 5;
    const auto fits = [&](ZKString* text) {
        return text->getLength() <= shortest || font->getStringWidth(text).width <= width;
    };
    if (!string || fits(string))
        return string;
    const std::u16string text(string->getUniCharsView());
    int32_t tooFew = 0;
    auto enough = static_cast<int32_t>(text.size());
    while (enough - tooFew > 1) {
        const int32_t count = tooFew + (enough - tooFew) / 2;
        (fits(leaveOut(text, count, cropping)) ? enough : tooFew) = count;
    }
    return leaveOut(text, enough, cropping);
}
