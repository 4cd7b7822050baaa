#include "ZKUserInterface/Text/ZKTextChanges.h"

#include "ZKFoundation/ZKFoundation.h"

namespace {

constexpr size_t mostChanges = 200;

}

void ZKTextChanges::record(Change change) {
    _changes.resize(_done);
    if (continuesLastChange(change)) {
        ZKString* inserted = _changes.back().inserted;
        if (!inserted->isMutable()) {
            const ZKRef<ZKString> copy = ZKNew<ZKString>();
            copy->setString(inserted);
            _changes.back().inserted = copy;
        }
        _changes.back().inserted->appendString(change.inserted);
        return;
    }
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
    return last.inserted->getLength() > 0 && last.location + last.inserted->getLength() == change.location;
}

void ZKTextChanges::removeAll() {
    _changes.clear();
    _done = 0;
    _isOpen = false;
}
