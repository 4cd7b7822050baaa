/*
 * Keeps elements of one size side by side in a byte vector, either as the values themselves or as
 * pointers to elements held elsewhere. getItem turns an index into an address in that row, and
 * getItemOfElement finds the bytes that stand for an element there. Element size and mode decide
 * how the row is cut, so they are settled while it is empty. Both archive formats share
 * getArchivedBytes and setArchivedBytes.
 */
#include "ZKFoundation/Collections/ZKStorage.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <numeric>

ZK_DESCRIBE(ZKStorage);

ZKStorage* ZKStorage::createWithStorage(ZKStorage* storage) {
    ZKAssert(storage);
    ZKStorage* copy = ZKNew<ZKStorage>().autorelease();
    copy->setStorage(storage);
    return copy;
}

// The settings are taken over before setCapacity, because getItemSize uses them to work out how
// many bytes to reserve. By reference, just the pointers are copied, so both storages then refer
// to the same elements.
void ZKStorage::setStorage(ZKStorage* other) {
    ZKAssert(_numElements == 0);
    _storesElementsByReference = other->_storesElementsByReference;
    _elementSize = other->_elementSize;
    _encoding = other->_encoding;
    setCapacity(other->_numElements);
    _items = other->_items;
    _numElements = other->_numElements;
}

// The settings travel with the bytes, since a row cannot be read with another item size.
void ZKStorage::exchangeElementsWithStorage(ZKStorage* other) {
    std::swap(_items, other->_items);
    std::swap(_numElements, other->_numElements);
    std::swap(_elementSize, other->_elementSize);
    std::swap(_encoding, other->_encoding);
    std::swap(_storesElementsByReference, other->_storesElementsByReference);
}

ZKObject* ZKStorage::createNewInstance() { ZKNotImplemented(); }

// -- Settings

void ZKStorage::setElementSize(int32_t size) {
    ZKAssert(size > 0);
    ZKAssert(_numElements == 0 || size == _elementSize);
    _elementSize = size;
}

void ZKStorage::setRefersToElements(bool refersToElements) {
    ZKAssert(_numElements == 0);
    _storesElementsByReference = refersToElements;
}

// Never shrinks, and makes room for at least 8 items: a capacity of 3 with 4-byte elements
// reserves max(3, 8) * 4 = 32 bytes. The monitor is told just the growth; releaseObjects takes the
// whole capacity off again.
void ZKStorage::setCapacity(int32_t capacity) {
    ZKAssert(capacity >= 0);
    constexpr size_t smallestCapacity = 8;
    const size_t oldSize = _items.capacity();
    const size_t size = std::max(static_cast<size_t>(capacity), smallestCapacity) * getItemSize();
    if (capacity == 0 || size <= oldSize)
        return;
    _items.reserve(size);
    if (isAllocationMonitorEnabled())
        getClassDescription()->addExtraBytes(static_cast<int32_t>(size - oldSize));
}

void ZKStorage::releaseObjects() {
    if (isAllocationMonitorEnabled())
        getClassDescription()->addExtraBytes(-static_cast<int32_t>(_items.capacity()));
    Inherited::releaseObjects();
}

// -- Reading

std::byte* ZKStorage::getItem(int32_t index) const {
    // An index equal to the count gives the address just past the last item, which
    // insertElementAtIndex needs for appending.
    return const_cast<std::byte*>(_items.data()) + static_cast<size_t>(index) * getItemSize();
}

// By reference, the item is the pointer itself, so this returns the address of the caller's
// variable. The parameter must stay a reference: the address of a by-value copy would dangle on
// return.
const std::byte* ZKStorage::getItemOfElement(const void* const& element) const {
    return static_cast<const std::byte*>(_storesElementsByReference ? &element : element);
}

void* ZKStorage::elementAtIndex(int32_t index) const {
    ZKAssert(index >= 0);
    ZKAssert(index < _numElements);
    if (!_storesElementsByReference)
        return getItem(index);
    void* element;
    std::memcpy(&element, getItem(index), sizeof element);
    return element;
}

// Searches from the front and compares bytes, so values that are equal but stored differently,
// such as 0.0 and -0.0, do not match.
int32_t ZKStorage::getIndexOfElement(const void* anElement) const {
    ZKAssert(anElement);
    for (int32_t index = 0; index < _numElements; ++index)
        if (std::memcmp(getItem(index), getItemOfElement(anElement), getItemSize()) == 0)
            return index;
    return -1;
}

// -- Changing

bool ZKStorage::liesInside(const void* element) const {
    const std::byte* address = static_cast<const std::byte*>(element);
    // The function objects order even unrelated pointers, which the plain operators do not
    // promise.
    return !_storesElementsByReference && std::greater_equal<>()(address, _items.data()) &&
           std::less<>()(address, _items.data() + _items.size());
}

void ZKStorage::addElement(const void* anElement) { insertElementAtIndex(anElement, _numElements); }

void ZKStorage::insertElementAtIndex(const void* anElement, int32_t index) {
    ZKAssert(index >= 0);
    ZKAssert(index <= _numElements);
    ZKAssert(anElement);
    if (liesInside(anElement)) {
        // It moves when room is made for its copy.
        const std::byte* item = getItemOfElement(anElement);
        const std::vector<std::byte> copy(item, item + getItemSize());
        // The copy lies outside the row, so this second call does not come here again.
        insertElementAtIndex(copy.data(), index);
        return;
    }
    // Roughly doubles the room, so that repeated appends seldom move the row: 8 elements in a full
    // row ask for 2 * 8 + 1 = 17.
    if (_items.size() + getItemSize() > _items.capacity())
        setCapacity(2 * _numElements + 1);
    const std::byte* item = getItemOfElement(anElement);
    // The byte offset is worked out after setCapacity, which may have moved the row.
    _items.insert(_items.begin() + (getItem(index) - _items.data()), item, item + getItemSize());
    ++_numElements;
}

void ZKStorage::replaceElementAtIndex(const void* anElement, int32_t index) {
    ZKAssert(index >= 0);
    ZKAssert(index < _numElements);
    ZKAssert(anElement);
    // The new element may lie in this row and overlap the item, which memcpy would not allow.
    std::memmove(getItem(index), getItemOfElement(anElement), getItemSize());
}

void ZKStorage::removeElementAtIndex(int32_t index) {
    ZKAssert(index >= 0);
    ZKAssert(index < _numElements);
    auto item = _items.begin() + (getItem(index) - _items.data());
    _items.erase(item, item + static_cast<std::ptrdiff_t>(getItemSize()));
    --_numElements;
}

void ZKStorage::deleteElementAtIndex(int32_t index) {
    // Fetched first, because removal overwrites or drops the item that holds the pointer.
    void* element = elementAtIndex(index);
    removeElementAtIndex(index);
    if (_storesElementsByReference)
        ZKFree(element);
}

void ZKStorage::removeElement(const void* element) {
    int32_t index = getIndexOfElement(element);
    if (index != -1)
        removeElementAtIndex(index);
}

void ZKStorage::removeLastElement() {
    if (_numElements > 0)
        removeElementAtIndex(_numElements - 1);
}

// Keeps the reserved memory, and does not free elements that are held elsewhere.
void ZKStorage::removeAllElements() { setCount(0); }

void ZKStorage::setCount(int32_t count) {
    ZKAssert(count >= 0);
    setCapacity(count);
    _items.resize(static_cast<size_t>(count) * getItemSize());
    _numElements = count;
}

void ZKStorage::zeroElements() { std::fill(_items.begin(), _items.end(), std::byte()); }

// Sorts a list of indices rather than the items, whose size is known just at run time. Elements
// stay in place while they are compared; for C A B the order becomes 1 2 0, and the row is then
// rebuilt from it. A row already in order returns early.
void ZKStorage::sortUsingFunction(CompareFunction compar, void* context) {
    ZKAssert(compar);
    auto compareAt = [&](int32_t a, int32_t b) { return compar(elementAtIndex(a), elementAtIndex(b), context); };
    std::vector<int32_t> order(static_cast<size_t>(_numElements));
    std::iota(order.begin(), order.end(), 0);
    auto isOutOfOrder = [&](int32_t a, int32_t b) { return compareAt(a, b) > 0; };
    if (std::adjacent_find(order.begin(), order.end(), isOutOfOrder) == order.end())
        return;

    std::stable_sort(order.begin(), order.end(), [&](int32_t a, int32_t b) { return compareAt(a, b) < 0; });
    std::vector<std::byte> sorted;
    // The same capacity as before keeps the monitored byte count right after the swap.
    sorted.reserve(_items.capacity());
    for (int32_t index : order)
        sorted.insert(sorted.end(), getItem(index), getItem(index) + getItemSize());
    _items.swap(sorted);
}

// -- Archiving: the elements travel as one block, in which numbers stand with their most significant byte first.

std::vector<std::byte> ZKStorage::getArchivedBytes() const {
    if (_storesElementsByReference)
        return {};
    // Swapping a copy leaves the live elements in the order the processor needs.
    std::vector<std::byte> bytes = _items;
    ZKSwapBytesArray(bytes.data(), static_cast<int32_t>(bytes.size()), _encoding);
    return bytes;
}

void ZKStorage::setArchivedBytes(ZKCoder* coder, const void* bytes, int32_t length, int32_t count) {
    if (coder->hasFailed())
        return;
    // Size and count come from the archive, so they are checked before room is made. The product
    // is taken in 64 bits, as 70,000 * 70,000 would overflow 32. On failure the storage stays
    // without the archived elements and gets a usable element size back.
    if (_elementSize <= 0 || count < 0 || int64_t{count} * _elementSize > length) {
        _elementSize = 4;
        coder->setFailureReason("Damaged data: a storage lacks some of its elements."_zk);
        return;
    }
    if (count == 0)
        return;
    setCount(count);
    std::memcpy(_items.data(), bytes, _items.size());
    ZKSwapBytesArray(_items.data(), static_cast<int32_t>(_items.size()), _encoding);
}

void ZKStorage::encodeWithCoder(ZKCoder* coder) {
    // Where the error returns, an empty storage keeps the archive readable.
    if (_storesElementsByReference)
        ZKError("ZKStorage::encodeWithCoder(): Cannot encode a storage which is refering to it's elements.");
    const std::vector<std::byte> bytes = getArchivedBytes();
    // Version 1 says that the encoding is in the archive; initWithCoder skips that field for
    // version 0. The fields have no keys, so both methods must keep the same order.
    coder->setVersionForClassname("ZKStorage"_zk, 1);
    coder->encodeInt(_elementSize);
    // Counted from the bytes, not from _numElements, so that the count is 0 when a by-reference
    // storage gives no bytes.
    coder->encodeInt(static_cast<int32_t>(bytes.size()) / _elementSize);
    coder->encodeInt(_encoding);
    coder->encodeBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}

void ZKStorage::initWithCoder(ZKCoder* coder) {
    _storesElementsByReference = false;
    _elementSize = coder->decodeInt();
    int32_t count = coder->decodeInt();
    if (coder->getVersionForClassname("ZKStorage"_zk) > 0)
        _encoding = coder->decodeInt();
    int32_t length = 0;
    const ZKOwnedMemory bytes(coder->decodeBytesWithReturnedLength(&length));
    setArchivedBytes(coder, bytes.get(), length, count);
}

bool ZKStorage::hasInstanceVariables() { return true; }

void ZKStorage::encodeAttributesWithCoder(ZKCoder* coder) {
    ZKAssert(_storesElementsByReference == 0);
    const std::vector<std::byte> bytes = getArchivedBytes();
    coder->encodeIntForKey(_elementSize, "elementSize"_zk);
    coder->encodeIntForKey(_numElements, "numElements"_zk);
    coder->encodeIntForKey(_encoding, "encoding"_zk);
    coder->encodeBytesForKey(bytes.data(), static_cast<int32_t>(bytes.size()), "bytes"_zk);
}

void ZKStorage::decodeAttributesWithCoder(ZKCoder* coder) {
    _storesElementsByReference = false;
    _elementSize = coder->decodeIntForKey("elementSize"_zk);
    int32_t count = coder->decodeIntForKey("numElements"_zk);
    _encoding = coder->decodeIntForKey("encoding"_zk);
    int32_t length = 0;
    // This block is borrowed, whereas initWithCoder owns the one it gets and has to free it.
    const void* bytes = coder->decodeBytesWithReturnedLengthForKey(&length, "bytes"_zk);
    setArchivedBytes(coder, bytes, length, count);
}
