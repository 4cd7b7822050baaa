#pragma once

#include "ZKFoundation/Collections/ZKList.h"

/// The list itself, which from now on holds only objects of that class, or a new one where it cannot be used.
ZKRef<ZKList> ZKTakeListOfClass(ZKList* list, const ZKClassTable* elementClass);

/// A member that owns a list of objects of one class, and no null. The class may be only declared where the member is.
///
///     ZKListOf<SXNote> _notes;
///
///     for (SXNote* note : _notes) ...
///     _notes.add(note);
///     _notes->reverse();                                     // all that a ZKList does
///     ZKList* SXMelody::getNotes() { return _notes; }        // others see a ZKList
///     .toMany<&SXMelody::_notes>("_notes", "SXNote")
///     _notes = coder->decodeObjectOfKind<ZKList>();          // drops what does not belong into it
///
/// The list itself refuses objects of other classes, whoever adds them: it raises ZKInvalidArgumentException.
template <class T>
class ZKListOf {
public:
    class Iterator;

    ZKListOf() : _list(takeList(nullptr)) {}
    ZKListOf(const ZKListOf&) = delete;
    ZKListOf& operator=(const ZKListOf&) = delete;
    /// Takes over the list itself, not a copy; null leaves an empty one. To copy, say `_notes->setList(notes)`.
    ZKListOf& operator=(ZKList* list) {
        _list = takeList(list);
        return *this;
    }

    operator ZKList*() const { return _list; }
    ZKList* operator->() const { return _list; }
    ZKList* get() const { return _list; }

    int32_t getCount() const { return _list->getCount(); }
    bool isEmpty() const { return getCount() == 0; }
    T* operator[](int32_t index) const { return asElement(_list->getObjectAtIndex(index)); }
    /// Null when the list is empty.
    T* getFirst() const { return asElement(_list->getFirstObject()); }
    T* getLast() const { return asElement(_list->getLastObject()); }
    Iterator begin() const { return Iterator(_list->begin()); }
    std::default_sentinel_t end() const { return {}; }

    void add(T* object) { _list->addObject(asObject(object)); }
    void insert(T* object, int32_t index) { _list->insertObjectAtIndex(asObject(object), index); }
    /// Answers whether the object was there.
    bool remove(T* object) { return _list->removeObjectIfPresent(asObject(object)); }
    void removeAtIndex(int32_t index) { _list->removeObjectAtIndex(index); }
    void removeAll() { _list->removeAllObjects(); }
    /// The object itself, or else the first one equal to it, as in every ZKList.
    bool contains(T* object) const { return indexOf(object) != -1; }
    /// -1 when it is not there.
    int32_t indexOf(T* object) const { return _list->getIndexOfObject(asObject(object)); }

private:
    // Every class begins with its ZKObject (see ZKRef), and the list holds no others.
    static T* asElement(ZKObject* object) { return reinterpret_cast<T*>(object); }
    static ZKObject* asObject(T* object) { return reinterpret_cast<ZKObject*>(object); }
    static ZKRef<ZKList> takeList(ZKList* list) { return ZKTakeListOfClass(list, ZKTableOfClass<T>); }

    ZKRef<ZKList> _list;
};

template <class T>
class ZKListOf<T>::Iterator {
public:
    using value_type = T*;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;
    explicit Iterator(ZKList::Iterator position) : _position(position) {}

    T* operator*() const { return asElement(*_position); }
    Iterator& operator++() {
        ++_position;
        return *this;
    }
    void operator++(int) { ++_position; }
    bool operator==(std::default_sentinel_t end) const { return _position == end; }

private:
    ZKList::Iterator _position;
};
