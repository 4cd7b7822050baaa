#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <cstddef>
#include <vector>

/// Plain elements of one size in a row, held by value; or, as a new storage does, pointers to elements that are held
/// elsewhere. Whoever stores values says so first, with `setElementSize` and `setRefersToElements(false)`.
class ZKStorage : public ZKObject {
    ZK_OBJECT(ZKStorage, ZKObject)
public:
    /// Negative, 0 or positive as element `a` belongs before, with or after `b`.
    using CompareFunction = int32_t (*)(const void* a, const void* b, void* context);

    static ZKStorage* createWithStorage(ZKStorage* storage);
    /// Only for an empty storage.
    void setStorage(ZKStorage* other);
    /// Swaps everything with the other storage. The elements keep their addresses.
    void exchangeElementsWithStorage(ZKStorage* other);

    void setElementSize(int32_t size);
    int32_t getElementSize() const { return _elementSize; }
    /// Only for an empty storage.
    void setRefersToElements(bool refersToElements);
    /// Tells what numbers the elements consist of (a ZKSwapKind), so that archives can store them big-endian; else 0.
    void setEncoding(int32_t encoding) { _encoding = encoding; }
    void setCapacity(int32_t capacity);

    int32_t getCount() const { return _numElements; }
    /// Asked for a type, as in `getElementAtIndex<ZKRect>(0)`, it answers a pointer to that.
    template <class T = void>
    T* getElementAtIndex(int32_t index) const {
        return static_cast<T*>(elementAtIndex(index));
    }
    template <class T = void>
    T* getLastElement() const {
        return _numElements ? getElementAtIndex<T>(_numElements - 1) : nullptr;
    }
    /// The first element with the same bytes, or with the same address where elements are held elsewhere; or -1.
    int32_t getIndexOfElement(const void* element) const;
    bool containsElement(const void* element) const { return getIndexOfElement(element) != -1; }
    void* getBytes() { return _items.data(); }

    void addElement(const void* element);
    void insertElementAtIndex(const void* element, int32_t index);
    void replaceElementAtIndex(const void* element, int32_t index);
    void removeElementAtIndex(int32_t index);
    /// Also frees an element that is held elsewhere.
    void deleteElementAtIndex(int32_t index);
    void removeElement(const void* element);
    void removeLastElement();
    void removeAllElements();
    /// New elements are zero.
    void setCount(int32_t count);
    void zeroElements();
    /// Elements that compare equal keep their order.
    void sortUsingFunction(CompareFunction compare, void* context = nullptr);

    ZKObject* createNewInstance() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    bool hasInstanceVariables() override;
    void decodeAttributesWithCoder(ZKCoder* coder) override;
    void encodeAttributesWithCoder(ZKCoder* coder) override;

private:
    // An item is what stands in the row: the element itself or a pointer to it.
    size_t getItemSize() const {
        return _storesElementsByReference ? sizeof(void*) : static_cast<size_t>(_elementSize);
    }
    std::byte* getItem(int32_t index) const;
    const std::byte* getItemOfElement(const void* const& element) const;
    void* elementAtIndex(int32_t index) const;
    bool liesInside(const void* element) const;
    std::vector<std::byte> getArchivedBytes() const;
    void setArchivedBytes(ZKCoder* coder, const void* bytes, int32_t length, int32_t count);

    std::vector<std::byte> _items;
    int32_t _numElements = 0;
    int32_t _elementSize = 4;
    int32_t _encoding = 0;
    bool _storesElementsByReference = true;
};
