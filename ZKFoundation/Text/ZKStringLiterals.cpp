#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Text/ZKString.h"

#include <cstring>
#include <memory>
#include <mutex>

namespace {

// The strings of literals by the literal's address. Reading takes no lock: a slot is filled once and never changes,
// and a table that becomes too full is followed by a larger one. Tables live for ever, since somebody may still be
// reading an earlier one.
class LiteralTable {
public:
    // The size is a power of two.
    explicit LiteralTable(size_t size) : _mask(size - 1), _slots(new Slot[size]) {}

    // A table of twice the size with the same strings.
    explicit LiteralTable(const LiteralTable* earlier) : LiteralTable(2 * earlier->getSize()) {
        _earlier = earlier;
        for (size_t index = 0; index < earlier->getSize(); ++index)
            if (const char* literal = earlier->_slots[index].literal)
                add(literal, earlier->_slots[index].string);
    }

    ZKString* find(const char* literal) const {
        for (size_t index = getFirstIndex(literal);; ++index) {
            const Slot& slot = _slots[index & _mask];
            const char* present = slot.literal.load(std::memory_order_acquire);
            if (present == literal)
                return slot.string;
            if (!present)
                return nullptr;
        }
    }

    void add(const char* literal, ZKString* string) {
        size_t index = getFirstIndex(literal);
        while (_slots[index & _mask].literal.load(std::memory_order_relaxed))
            ++index;
        _slots[index & _mask].string = string;
        _slots[index & _mask].literal.store(literal, std::memory_order_release);
        ++_count;
    }

    bool isHalfFull() const { return 2 * _count >= getSize(); }

private:
    struct Slot {
        std::atomic<const char*> literal{nullptr};
        ZKString* string = nullptr;
    };

    size_t getSize() const { return _mask + 1; }

    // Literals lie close together: the multiplication spreads them.
    static size_t getFirstIndex(const char* literal) {
        return (reinterpret_cast<uintptr_t>(literal) * 0x9E3779B97F4A7C15) >> 32;
    }

    size_t _mask;
    size_t _count = 0;
    std::unique_ptr<Slot[]> _slots;
    const LiteralTable* _earlier = nullptr;
};

constinit std::atomic<LiteralTable*> literalTable{nullptr};
constinit std::mutex literalTableLock;

ZKString* findLiteral(const char* literal) {
    const LiteralTable* table = literalTable.load(std::memory_order_acquire);
    return table ? table->find(literal) : nullptr;
}

ZKString* addLiteral(const char* literal) {
    // Made before the lock is taken: an object that is born may itself ask for literals.
    auto string = ZKRef<ZKString>::adopt(ZKString::createWithConstCString(literal));
    std::lock_guard lock(literalTableLock);
    if (ZKString* present = findLiteral(literal))
        return present;
    LiteralTable* table = literalTable.load(std::memory_order_relaxed);
    if (!table || table->isHalfFull()) {
        constexpr size_t firstSize = 4096;
        table = table ? new LiteralTable(table) : new LiteralTable(firstSize);
        literalTable.store(table, std::memory_order_release);
    }
    table->add(literal, string);
    return string.detach();
}

} // namespace

ZKString* ZKString::createStaticWithConstCString(const char* literal) {
    if (!literal)
        return getEmptyString();
    ZKString* string = findLiteral(literal);
    return string ? string : addLiteral(literal);
}

ZKString* ZKString::createWithConstCString(const char* literal) {
    if (!literal) {
        getEmptyString()->retain();
        return getEmptyString();
    }
    ZKRef<ZKString> string = ZKNew<ZKString>();
    string->setConstCString(literal);
    string->makeImmutable();
    return string.detach();
}

void ZKString::setConstCString(const char* literal) {
    ZKAssertNamed(literal, "c != 0");
    if (!canChange())
        return;
    removeText();
    _chars.store(literal, std::memory_order_relaxed);
    _length = checkedLength(std::strlen(literal));
    _isLiteral = true;
}

ZKString* ZKString::getEmptyString() { return ""_zk; }

ZKString* ZKString::getWhitespaceCharacters() { return " \t\n\r"_zk; }

ZKString* ZKString::getUppercaseLetters() { return "ABCDEFGHIJKLMNOPQRSTUVWXYZ"_zk; }

ZKString* ZKString::getLineEnding() { return "\r\n"_zk; }
