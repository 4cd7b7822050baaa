/*
 * Keeps the lines of a laid-out text in order and can swap a run of them, so that a partial layout
 * leaves the lines around it alone.
 */
#include "ZKUserInterface/Text/ZKLayoutContainer.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Text/ZKLayoutLine.h"
#include "ZKUserInterface/Text/ZKTypographicLayout.h"

ZK_DESCRIBE(ZKLayoutContainer)
    .field<&ZKLayoutContainer::_size>("_size")
    .toMany<&ZKLayoutContainer::_lines>("_lines", "ZKLayoutLine")
    .transient()
    .toOne<&ZKLayoutContainer::_layout>("_layout", "ZKTypographicLayout");

ZKRect ZKLayoutContainer::constrainRect(ZKRect rect) const {
    if (!hasUnlimitedWidth())
        rect.width = std::min(rect.width, _size.width);
    return rect;
}

void ZKLayoutContainer::addLine(ZKLayoutLine* line) {
    ZKAssert(line);
    _lines.add(line);
}

// Overwrites as many lines as both sides have, then either inserts the surplus or removes what is
// left over.
void ZKLayoutContainer::replaceLines(int32_t first, int32_t count, const std::vector<ZKRef<ZKLayoutLine>>& lines) {
    const auto newCount = static_cast<int32_t>(lines.size());
    for (int32_t i = 0; i < std::min(count, newCount); ++i)
        _lines->setObjectAtIndex(lines[static_cast<size_t>(i)], first + i);
    for (int32_t i = count; i < newCount; ++i)
        _lines.insert(lines[static_cast<size_t>(i)], first + i);
    // From the back, so that the indices still to come stay right: with first 2, count 3 and one
    // new line, 4 goes, then 3.
    for (int32_t i = count; i > newCount; --i)
        _lines.removeAtIndex(first + i - 1);
}
