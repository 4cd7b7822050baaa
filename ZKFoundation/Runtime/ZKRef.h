#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

#include <cstddef>
#include <type_traits>
#include <utility>

/// Owns one reference to an object.
///
/// Headers may hold and hand out references to classes that are only declared: every class begins with its ZKObject, so
/// that both have one address (ZKClassTable checks it).
template <class T>
class ZKRef {
public:
    ZKRef() = default;
    ZKRef(std::nullptr_t) {}
    ZKRef(T* object) : _object(reinterpret_cast<ZKObject*>(object)) { retain(); }
    ZKRef(const ZKRef& other) : _object(other._object) { retain(); }
    ZKRef(ZKRef&& other) noexcept : _object(std::exchange(other._object, nullptr)) {}
    template <class Subclass>
    requires std::is_convertible_v<Subclass*, T*> ZKRef(const ZKRef<Subclass>& other) : ZKRef(other.get()) {}
    ~ZKRef() {
        if (_object)
            _object->release();
    }

    // The new object is retained before the old one goes: they may depend on each other.
    ZKRef& operator=(ZKRef other) {
        std::swap(_object, other._object);
        return *this;
    }

    /// Takes over the reference that the caller owns, for example that of a new object.
    static ZKRef adopt(T* object) {
        ZKRef reference;
        reference._object = reinterpret_cast<ZKObject*>(object);
        return reference;
    }

    T* get() const { return reinterpret_cast<T*>(_object); }
    T* operator->() const { return get(); }
    operator T*() const { return get(); }

    /// Hands the reference to the current autorelease pool and answers the plain pointer: the way out of a factory.
    T* autorelease() {
        T* object = get();
        if (ZKObject* owned = std::exchange(_object, nullptr))
            owned->autorelease();
        return object;
    }

    /// Hands the reference to the caller, who releases it.
    [[nodiscard]] T* detach() {
        T* object = get();
        _object = nullptr;
        return object;
    }

private:
    void retain() const {
        if (_object)
            _object->retain();
    }

    ZKObject* _object = nullptr;
};

/// A new, initialised object that belongs to the caller.
template <class T, class... Arguments>
ZKRef<T> ZKNew(Arguments&&... arguments) {
    ZKRef<T> object = ZKRef<T>::adopt(new T(std::forward<Arguments>(arguments)...));
    object->init();
    return object;
}

/// The object as a T, or null when it is none or of another class.
template <class T>
T* ZKCast(ZKObject* object) {
    return dynamic_cast<T*>(object);
}

/// For lists of objects in a call, which callers end with nullptr, NULL or 0.
template <class T>
ZKObject* ZKAsObject(const T& value) {
    if constexpr (std::is_integral_v<T>)
        return nullptr;
    else
        return value;
}

/// Owns one reference to the object behind an interface, such as a delegate.
template <class Interface>
class ZKInterfaceRef {
public:
    ZKInterfaceRef() = default;
    ZKInterfaceRef(Interface* interface) : _interface(interface), _object(dynamic_cast<ZKObject*>(interface)) {}

    Interface* get() const { return _interface; }
    Interface* operator->() const { return _interface; }
    operator Interface*() const { return _interface; }

private:
    Interface* _interface = nullptr;
    ZKRef<ZKObject> _object;
};
