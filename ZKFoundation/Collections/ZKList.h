#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <initializer_list>
#include <iterator>
#include <memory>
#include <type_traits>
#include <unordered_map>
#include <vector>

/// Negative, 0 or positive as `a` belongs before, with or after `b`.
using ZKCompareFunction = int32_t (*)(ZKObject* a, ZKObject* b, void* context);

/// Chooses objects for ZKList::getFilteredList.
class ZKObjectFilter {
public:
    virtual ~ZKObjectFilter() = default;
    /// True when there is nothing to choose.
    virtual bool acceptsAll() = 0;
    virtual bool accepts(ZKObject* object) = 0;
};

/// Objects in order. A list retains what it holds.
///
///     for (ZKObject* object : *list) ...
///     for (ZKString* name : ZKEach<ZKString>(list)) ...
///
/// A list may change while it is walked: the walk goes on at the next index and ends at the end of that moment.
///
/// An index out of range and a null object are fatal errors. Where those return, the list stays as it was and the
/// answer is null.
class ZKList : public ZKObject {
    ZK_OBJECT(ZKList, ZKObject)
public:
    class Iterator;

    // -- New lists

    /// The objects up to the first null.
    template <class... Objects>
    static ZKList* createWithObjects(const Objects&... objects) {
        return ZKRef<ZKList>::adopt(newWithObjects(objects...)).autorelease();
    }
    /// The same; the answer belongs to the caller.
    template <class... Objects>
    static ZKList* newWithObjects(const Objects&... objects) {
        return newWithArguments({ZKAsObject(objects)...});
    }
    static ZKList* createWithList(ZKList* list);
    ZKList* getSortedListUsingFunction(ZKCompareFunction compare, void* context = nullptr);
    /// The list itself when the filter is null or accepts all.
    virtual ZKList* getFilteredList(ZKObjectFilter* filter);
    /// Walks the objects that the list holds now.
    ZKEnumerator* getObjectEnumerator();

    // -- Reading

    int32_t getCount() const { return static_cast<int32_t>(_objects.size()); }
    /// Asked for a class, as in `getObjectAtIndex<ZKString>(0)`, these answer null for an object of another one.
    template <class T = ZKObject>
    T* getObjectAtIndex(int32_t index) const {
        if (!isIndex(index))
            return as<T>(const_cast<ZKList*>(this)->failForIndex("getObjectAtIndex", index));
        return as<T>(_objects[static_cast<size_t>(index)]);
    }
    template <class T = ZKObject>
    T* getFirstObject() const {
        return as<T>(_objects.empty() ? nullptr : _objects.front());
    }
    template <class T = ZKObject>
    T* getLastObject() const {
        return as<T>(_objects.empty() ? nullptr : _objects.back());
    }
    Iterator begin() const;
    std::default_sentinel_t end() const { return {}; }

    /// The place of the object itself, or else of the first one equal to it; -1 when there is none.
    int32_t getIndexOfObject(ZKObject* object) const;
    int32_t getIndexOfObjectIdenticalTo(ZKObject* object) const;
    bool containsObject(ZKObject* object) override;
    bool containsObjectIdenticalTo(ZKObject* object) const;

    // -- Changing

    void addObject(ZKObject* object);
    void addObjectIfAbsent(ZKObject* object);
    void addObjectsFromList(ZKList* list);
    void addObjectsIfAbsentFromList(ZKList* list);
    void insertObjectAtIndex(ZKObject* object, int32_t index);
    void setObjectAtIndex(ZKObject* object, int32_t index);
    void setList(ZKList* list);

    /// The object must be in the list.
    void removeObject(ZKObject* object);
    void removeObjectIdenticalTo(ZKObject* object);
    /// Removes the object, or the first one equal to it; answers whether there was one.
    bool removeObjectIfPresent(ZKObject* object);
    void removeObjectAtIndex(int32_t index);
    void removeLastObject();
    /// The last object goes first.
    void removeAllObjects();

    // -- Order

    /// Objects that compare equal keep their order.
    void sortUsingFunction(ZKCompareFunction compare, void* context = nullptr);
    /// Takes over the order of a list that holds the same objects.
    void setObjectsInOrderOfList(ZKList* otherList);
    void exchangeObjectsAtIndices(int32_t firstIndex, int32_t secondIndex);
    void reverse();
    void moveObjectToFront(ZKObject* object);
    void moveObjectToEnd(ZKObject* object);
    void moveObjectToIndex(ZKObject* object, int32_t index);
    /// Brings the objects together at the index, in the order that they have in this list.
    void moveObjectsToIndex(ZKList* objects, int32_t index);
    /// Empties this list into the front of the other one.
    void moveAllObjectsToFrontOfList(ZKList* targetList, bool inReverseOrder = false);

    // -- Settings

    /// For objects that live longer than the list. Set on an empty list.
    void setDoesNotRetainObjects() { _retainingDisabled = true; }
    void setAllowsNil(bool allowsNil) { _allowsNil = allowsNil; }
    bool allowsNil() const { return _allowsNil; }
    /// From now on the list takes only objects of that class, also while it is decoded, and no null; what it holds of
    /// others goes. Answers false, and changes nothing, for a list of yet another class. See ZKListOf.
    bool setElementClass(const ZKClassTable* elementClass);
    void setCapacity(int32_t capacity);
    void ensureCapacity(int32_t capacity) { setCapacity(capacity); }
    /// Makes searches by identity fast while the list does not change; the next change switches it off.
    void setUsesHashIndex(bool usesHashIndex);

    // -- Object

    void releaseObjects() override;
    bool isEqual(ZKObject* object) override;
    ZKString* getObjectDescription() override;
    ZKString* getShortDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    template <class T>
    static T* as(ZKObject* object) {
        if constexpr (std::is_same_v<T, ZKObject>)
            return object;
        else
            return dynamic_cast<T*>(object);
    }
    static ZKList* newWithArguments(std::initializer_list<ZKObject*> objects);

    bool isIndex(int32_t index) const { return static_cast<uint32_t>(index) < _objects.size(); }
    // Fatal errors, which may return.
    ZKObject* failForIndex(const char* operation, int32_t index);
    void failForAbsentObject(const char* operation, ZKObject* object);
    bool refusesNil(ZKObject* object, const char* attempt);

    /// Whether a list of an element class has a place for the object.
    bool isElement(ZKObject* object) const;
    /// Raises ZKInvalidArgumentException for an object of another class.
    void checkElement(ZKObject* object) const;
    void addDecodedObject(ZKObject* object);

    void retainObject(ZKObject* object) const {
        if (object && !_retainingDisabled)
            object->retain();
    }
    void releaseObject(ZKObject* object) const {
        if (object && !_retainingDisabled)
            object->release();
    }
    void insert(ZKObject* object, int32_t index);
    void move(int32_t fromIndex, int32_t toIndex);
    std::vector<int32_t> getSortedIndicesOfObjects(ZKList* objects) const;
    void encodeObjectsByKey(ZKCoder* coder);
    void decodeObjectsByKey(ZKCoder* coder);

    std::vector<ZKObject*> _objects;
    std::unique_ptr<std::unordered_map<ZKObject*, int32_t>> _hashIndex;
    const ZKClassTable* _elementClass = nullptr; ///< null for a list that takes any object
    bool _retainingDisabled = false;
    bool _allowsNil = false;
};

/// Stands at an index, so that a list which changes under it does no harm.
class ZKList::Iterator {
public:
    using value_type = ZKObject*;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;
    explicit Iterator(const ZKList* list) : _list(list) {}

    ZKObject* operator*() const { return _list->_objects[_index]; }
    Iterator& operator++() {
        ++_index;
        return *this;
    }
    void operator++(int) { ++_index; }
    bool operator==(std::default_sentinel_t) const { return _index >= _list->_objects.size(); }

private:
    const ZKList* _list = nullptr;
    size_t _index = 0;
};

inline ZKList::Iterator ZKList::begin() const { return Iterator(this); }

/// Walks the objects of a list that are of class T; others, nulls included, are passed over. The list may be null.
template <class T>
class ZKEach {
public:
    class Iterator {
    public:
        using value_type = T*;
        using difference_type = std::ptrdiff_t;

        Iterator() = default;
        explicit Iterator(const ZKList* list) : _position(list), _isAtEnd(!list) { findObject(); }

        T* operator*() const { return _object; }
        Iterator& operator++() {
            ++_position;
            findObject();
            return *this;
        }
        void operator++(int) { ++*this; }
        bool operator==(std::default_sentinel_t) const { return _isAtEnd; }

    private:
        void findObject() {
            for (; !_isAtEnd; ++_position) {
                _isAtEnd = _position == std::default_sentinel;
                _object = _isAtEnd ? nullptr : dynamic_cast<T*>(*_position);
                if (_object)
                    return;
            }
        }

        ZKList::Iterator _position;
        T* _object = nullptr;
        bool _isAtEnd = true;
    };

    explicit ZKEach(const ZKList* list) : _list(list) {}

    Iterator begin() const { return Iterator(_list); }
    std::default_sentinel_t end() const { return {}; }

private:
    const ZKList* _list;
};

/// One list for the whole process, for whoever needs a common place.
ZKList* ZKSharedList();
