/*
 * Keeps the undo history as one list split at _done: changes before that index can be taken back,
 * those from it on can be made again. Recording first cuts off the second part, and a step either
 * way closes the open change, so that later typing starts a new one.
 */
#include "ZKUserInterface/Text/ZKTextChanges.h"

#include "ZKFoundation/ZKFoundation.h"

namespace {

constexpr size_t mostChanges = 200;

}

void ZKTextChanges::record(Change change) {
    _changes.resize(_done);
    if (continuesLastChange(change)) {
        _changes.back().inserted->appendString(change.inserted);
        return;
    }
    const ZKRef<ZKString> inserted = ZKNew<ZKString>(); // which grows with what is typed behind it
    inserted->setString(change.inserted);
    change.inserted = inserted;
    if (_changes.size() == mostChanges)
        _changes.erase(_changes.begin());
    _isOpen = true;
    _changes.push_back(std::move(change));
    _done = _changes.size();
}

bool ZKTextChanges::continuesLastChange(const Change& change) const {
    if (!_isOpen || _changes.empty() || change.removed->getLength() > 0 || change.inserted->getLength() == 0)
        return false;
    const Change& last = _changes.back();
    // An "a" at 3 followed by a "b" at 4 gives 3 + 1 == 4 and becomes one change. A "b" typed
    // anywhere else starts its own.
    return last.inserted->getLength() > 0 && last.location + last.inserted->getLength() == change.location;
}

const ZKTextChanges::Change& ZKTextChanges::takeBack() {
    closeChange();
    // Needs canUndo() to hold, since _done is unsigned and would wrap below 0.
    return _changes[--_done];
}

const ZKTextChanges::Change& ZKTextChanges::makeAgain() {
    closeChange();
    return _changes[_done++];
}

void ZKTextChanges::removeAll() {
    _changes.clear();
    _done = 0;
    _isOpen = false;
}
