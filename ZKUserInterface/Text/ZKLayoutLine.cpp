/*
 * Answers where a line's characters stand from its fragments, whose places count from the line's
 * start, so that a whole line can move without touching them.
 */
#include "ZKUserInterface/Text/ZKLayoutLine.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKLayoutLine)
    .field<&ZKLayoutLine::_rect>("_rect")
    .field<&ZKLayoutLine::_ascender>("_ascender")
    .field<&ZKLayoutLine::_descender>("_descender")
    .field<&ZKLayoutLine::_characterRange>("_characterRange");

void ZKLayoutLine::setMetrics(float ascender, float descender) {
    _ascender = ascender;
    _descender = descender;
}

bool ZKLayoutLine::containsCharacter(int32_t index) const {
    return index >= _characterRange.location && index < _characterRange.location + _characterRange.length;
}

// Searches by halves, so the fragments must be ordered by start. The last one that starts at or
// before the character may still end before it, hence the check of its count.
const ZKLayoutLine::Fragment* ZKLayoutLine::findFragment(int32_t index) const {
    const int32_t place = index - _characterRange.location;
    const auto next = std::ranges::upper_bound(_fragments, place, {}, &Fragment::start);
    if (next == _fragments.begin())
        return nullptr;
    const Fragment& fragment = *std::prev(next);
    return place < fragment.start + fragment.count ? &fragment : nullptr;
}

void ZKLayoutLine::moveBy(int32_t distance, float dy) {
    _characterRange.location += distance;
    _rect.y += dy;
}

// False for a line without fragments, too.
bool ZKLayoutLine::hasWords() const { return !std::ranges::all_of(_fragments, std::mem_fn(&Fragment::isWhitespace)); }

float ZKLayoutLine::getRight() const {
    return _fragments.empty() ? _rect.x : _rect.x + _fragments.back().x + _fragments.back().width;
}
