/*
 * Keeps a history as a list with a current index: a visit cuts off what lies ahead of it, while
 * going back or forth moves only the index.
 */
#include "Common/Application/Depot/SXVisitedFolders.h"

#include "ZKFoundation/ZKFoundation.h"

void SXVisitedFolders::visit(ZKFilePath* folder) {
    constexpr size_t longestHistory = 100;
    if (_current >= 0 && _folders[_current]->isEqual(folder))
        return;
    // With A, B, C and the index at B, visiting D leaves A, B, D.
    _folders.resize(_current + 1);
    // When full, the oldest makes room.
    if (_folders.size() == longestHistory)
        _folders.erase(_folders.begin());
    _folders.emplace_back(folder);
    _current = static_cast<int32_t>(_folders.size()) - 1;
}

bool SXVisitedFolders::canGo(int32_t distance) const {
    const int32_t index = _current + distance;
    return index >= 0 && index < std::ssize(_folders);
}

ZKFilePath* SXVisitedFolders::go(int32_t distance) {
    ZKAssert(canGo(distance));
    _current += distance;
    return _folders[_current];
}
