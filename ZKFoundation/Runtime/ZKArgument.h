#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <cstdint>
#include <string_view>
#include <type_traits>
#include <vector>

/// The character that stands for a C++ type in signatures and stored fields: 'v' none, 'b' bool, 'c' 8, 's' 16, 'i' 32
/// and 'l' 64 bits, 'f' float, 'd' double, '@' object, '^' any other pointer, 'P' point, 'S' size, 'C' range, 'R'
/// rectangle.
template <class T>
consteval char ZKKindOf() {
    using Type = std::remove_cvref_t<T>;
    if constexpr (std::is_void_v<Type>)
        return 'v';
    else if constexpr (std::is_same_v<Type, bool>)
        return 'b';
    else if constexpr (std::is_integral_v<Type> || std::is_enum_v<Type>)
        return sizeof(Type) == 1 ? 'c' : sizeof(Type) == 2 ? 's' : sizeof(Type) == 4 ? 'i' : 'l';
    else if constexpr (std::is_same_v<Type, float>)
        return 'f';
    else if constexpr (std::is_same_v<Type, double>)
        return 'd';
    else if constexpr (std::is_same_v<Type, ZKPoint>)
        return 'P';
    else if constexpr (std::is_same_v<Type, ZKSize>)
        return 'S';
    else if constexpr (std::is_same_v<Type, ZKRange> || std::is_same_v<Type, ZKCardinality>)
        return 'C';
    else if constexpr (std::is_same_v<Type, ZKRect>)
        return 'R';
    else if constexpr (std::is_null_pointer_v<Type>)
        return '@';
    else if constexpr (std::is_pointer_v<Type>) {
        using Target = std::remove_pointer_t<Type>;
        // Interfaces count as objects: the object behind them travels.
        if constexpr (std::is_class_v<Target>)
            return std::is_polymorphic_v<Target> ? '@' : '^';
        else
            return '^';
    } else if constexpr (std::is_convertible_v<Type, ZKObject*>)
        return '@';
    else
        static_assert(sizeof(Type) == 0, "This type cannot travel through name dispatch or a stored field.");
}

/// One value on its way to or from a method that is called by its name. Asked for another type than it holds, it
/// converts as the system converts numbers, texts and boxed values.
class ZKArgument {
public:
    ZKArgument() = default;
    template <class T>
    requires(!std::is_same_v<std::remove_cvref_t<T>, ZKArgument>) ZKArgument(T value) : _kind(ZKKindOf<T>()) {
        if constexpr (ZKKindOf<T>() == '@')
            setObject(objectOf(value));
        else if constexpr (ZKKindOf<T>() == '^')
            _value.pointer = const_cast<void*>(static_cast<const void*>(value));
        else if constexpr (std::is_same_v<T, ZKCardinality>)
            _value.range = {value.minimum, value.maximum};
        else
            store(value);
    }
    /// An empty value of that kind.
    static ZKArgument ofKind(char kind);

    char getKind() const { return _kind; }
    /// An integer of value 0.
    bool isZero() const { return (_kind == 'i' || _kind == 'l') && _value.integer == 0; }
    /// The value turned into another kind; raises ZKInvalidTypeException where that has no meaning.
    ZKArgument convertedTo(char kind) const;

    template <class T>
    T as() const {
        constexpr char kind = ZKKindOf<T>();
        if constexpr (kind == '@')
            return objectAs<std::remove_pointer_t<T>>();
        else if constexpr (kind == '^')
            return static_cast<T>(_kind == '^' ? _value.pointer : nullptr);
        else if constexpr (kind == 'b')
            return toBool();
        else if constexpr (kind == 'c')
            return static_cast<T>(toChar());
        else if constexpr (kind == 'f')
            return toFloat();
        else if constexpr (kind == 'd')
            return toDouble();
        else if constexpr (kind == 'P')
            return toPoint();
        else if constexpr (kind == 'S')
            return toSize();
        else if constexpr (kind == 'R')
            return toRect();
        else if constexpr (kind == 'C') {
            ZKRange range = toRange();
            return T{range.location, range.length};
        } else
            return static_cast<T>(toInteger());
    }

    /// The object itself, or the value in a box.
    ZKObject* toObject() const;

private:
    union Value {
        int64_t integer;
        float real;
        double longReal;
        void* pointer;
        ZKPoint point;
        ZKSize size;
        ZKRange range;
        ZKRect rect;
        Value() : rect{} {}
    };

    template <class T>
    static ZKObject* objectOf(const T& value) {
        if constexpr (std::is_null_pointer_v<T>)
            return nullptr;
        else if constexpr (std::is_convertible_v<T, ZKObject*>)
            return value;
        else
            return dynamic_cast<ZKObject*>(value);
    }
    template <class T>
    T* objectAs() const {
        ZKObject* object = toObject();
        T* result = dynamic_cast<T*>(object);
        if (object && !result)
            raiseInvalidType();
        return result;
    }

    void store(float value) { _value.real = value; }
    void store(double value) { _value.longReal = value; }
    void store(ZKPoint value) { _value.point = value; }
    void store(ZKSize value) { _value.size = value; }
    void store(ZKRange value) { _value.range = value; }
    void store(ZKRect value) { _value.rect = value; }
    template <class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) void store(T value) {
        _value.integer = static_cast<int64_t>(value);
    }
    void setObject(ZKObject* object) { _object = object; }

    bool toBool() const;
    char toChar() const;
    int64_t toInteger() const;
    float toFloat() const;
    double toDouble() const;
    ZKPoint toPoint() const;
    ZKSize toSize() const;
    ZKRange toRange() const;
    ZKRect toRect() const;
    [[noreturn]] static void raiseInvalidType();

    char _kind = 'v';
    Value _value;
    ZKRef<ZKObject> _object;
};

/// The result (slot 0) and the arguments (from slot 1) of one call by name.
class ZKMethodArguments {
public:
    /// One slot, for a result that nobody wants.
    ZKMethodArguments() = default;
    /// One empty slot a character of the signature.
    explicit ZKMethodArguments(const char* signature) { setSignature(signature); }
    void setSignature(const char* signature);
    /// Whether each of its characters stands for a kind of value.
    static bool isSignature(std::string_view signature);

    int32_t getCount() const { return _count; }
    const ZKArgument& operator[](int32_t slot) const {
        return slot < nearCount ? _near[slot] : _far[static_cast<size_t>(slot - nearCount)];
    }
    /// Keeps the slot's kind and converts the value to it.
    void set(int32_t slot, const ZKArgument& value);

    /// Raises ZKInvalidArgumentException when the call brought fewer arguments.
    template <class T>
    T get(int32_t slot) const {
        return at(slot).as<T>();
    }
    /// Stores the result, boxed when the caller wants an object, and answers it when it is one.
    ZKObject* setResult(const ZKArgument& result);

private:
    const ZKArgument& at(int32_t slot) const;

    // Most calls have no more than two arguments, and an undo stack holds many calls: those need no memory of their
    // own.
    static constexpr int32_t nearCount = 3;
    ZKArgument _near[nearCount];
    std::vector<ZKArgument> _far;
    int32_t _count = 1;
};
