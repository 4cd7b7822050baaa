#include "ZKFoundation/Runtime/ZKClassTable.h"

#include "ZKFoundation/Runtime/ZKClassDescription.h"

#include <cstring>
#include <mutex>
#include <unordered_map>

namespace {

// Tables enlist themselves before main runs, in any order; the list stands from the start.
constinit const ZKClassTable* firstTable = nullptr;

std::recursive_mutex& descriptionLock() {
    static std::recursive_mutex lock;
    return lock;
}

} // namespace

void ZKClassTable::enlist() {
    _next = firstTable;
    firstTable = this;
}

const ZKClassTable* ZKClassTable::getFirst() { return firstTable; }

const ZKClassTable* ZKClassTable::find(std::string_view name) {
    static std::mutex lock;
    static std::unordered_map<std::string_view, const ZKClassTable*> tables;
    static const ZKClassTable* lastKnown = nullptr;

    std::lock_guard guard(lock);
    // A library loaded later puts its classes in front of those that are known.
    for (const ZKClassTable* table = firstTable; table != lastKnown; table = table->_next)
        tables.try_emplace(table->_name, table);
    lastKnown = firstTable;
    auto found = tables.find(name);
    return found == tables.end() ? nullptr : found->second;
}

bool ZKClassTable::isSubclassOf(const ZKClassTable& other) const {
    for (const ZKClassTable* table = this; table; table = table->_superclass)
        if (table == &other)
            return true;
    return false;
}

const ZKMethod* ZKClassTable::findMethod(const char* name) const {
    for (const ZKClassTable* table = this; table; table = table->_superclass)
        for (const ZKMethod& method : table->_methods)
            // Most callers pass the very literal of the table or one that differs in its first letters.
            if (method.name == name || std::strcmp(method.name, name) == 0)
                return &method;
    return nullptr;
}

ZKClassDescription* ZKClassTable::makeDescription() const {
    std::lock_guard guard(descriptionLock());
    if (ZKClassDescription* description = _description.load(std::memory_order_acquire))
        return description;
    // Strings and lists are needed to describe a class, their own class included: whoever asks meanwhile on this
    // thread gets what there is.
    if (_unfinishedDescription)
        return _unfinishedDescription;
    _unfinishedDescription = new ZKClassDescription;
    _unfinishedDescription->initWithTable(*this);
    _description.store(_unfinishedDescription, std::memory_order_release);
    return _unfinishedDescription;
}
