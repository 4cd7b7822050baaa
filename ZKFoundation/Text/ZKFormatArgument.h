/*
 * Wraps one value for formatting by picking a constructor from its type at compile time. The
 * constructor records the kind and the size and fills the one union member that belongs to the
 * kind, which readers must check first. Pointers are stored as they are, so what they point at
 * must outlive the argument.
 */
#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <type_traits>

/// A value for a format directive together with its type, so that no directive reads what was not given.
class ZKFormatArgument {
public:
    enum class Kind : uint8_t { Integer, UnsignedInteger, Real, Text, Pointer, Object };

    // Enums count as Integer even over an unsigned type, since is_unsigned_v is false for them.
    // Large unsigned 64-bit values keep their bits in integer, and kind tells how to read them.
    template <class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) ZKFormatArgument(T value)
        : kind(std::is_unsigned_v<T> ? Kind::UnsignedInteger : Kind::Integer), size(sizeof(T)),
          integer(static_cast<int64_t>(value)) {}
    template <std::floating_point T>
    ZKFormatArgument(T value) : kind(Kind::Real), size(sizeof(T)), real(static_cast<double>(value)) {}
    ZKFormatArgument(const char* value) : kind(Kind::Text), size(sizeof value), text(value) {}
    // Without this constructor a char* would match the pointer template better and become a
    // Pointer.
    ZKFormatArgument(char* value) : ZKFormatArgument(static_cast<const char*>(value)) {}
    ZKFormatArgument(const std::string& value) : ZKFormatArgument(value.c_str()) {}
    ZKFormatArgument(std::nullptr_t) : kind(Kind::Object), size(sizeof(void*)), object(nullptr) {}
    template <class T>
    ZKFormatArgument(const ZKRef<T>& value) : ZKFormatArgument(value.get()) {}
    template <class T>
    ZKFormatArgument(T* value) : size(sizeof value) {
        // An incomplete class does not show that it derives from ZKObject and would pass as a
        // plain pointer, so it stops the build.
        if constexpr (std::is_class_v<T>)
            static_assert(sizeof(T) > 0, "Include the header of the class.");
        if constexpr (std::is_convertible_v<T*, ZKObject*>) {
            kind = Kind::Object;
            object = value;
        } else {
            kind = Kind::Pointer;
            pointer = value;
        }
    }

    Kind kind;
    uint8_t size; ///< of the type that was given, in bytes
    union {
        int64_t integer;
        double real;
        const char* text;
        const void* pointer;
        ZKObject* object;
    };
};

using ZKFormatArguments = std::initializer_list<ZKFormatArgument>;
