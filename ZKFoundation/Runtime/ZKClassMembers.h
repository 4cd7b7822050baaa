#pragma once

// How a class's members and methods become entries of its table: kinds, signatures and the way to a member come from
// the C++ types.

#include "ZKFoundation/Runtime/ZKArgument.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>
#include <string_view>
#include <type_traits>
#include <utility>

/// A declared member of a class that can be read and written by its key.
struct ZKInstanceVariable {
    const char* name = nullptr; ///< as declared, with its underscore
    char type = 0;              ///< see ZKKindOf
    uint32_t size = 0;
    void* (*getAddress)(ZKObject* object) = nullptr;
    ZKObject* (*getObject)(ZKObject* object) = nullptr; ///< for type '@'
    /// For type '@'. Answers false, and changes nothing, when the member holds objects of another class.
    bool (*setObject)(ZKObject* object, ZKObject* value) = nullptr;
    /// For type '@': what `setObject` would answer.
    bool (*canHoldObject)(ZKObject* value) = nullptr;

    /// The name without its underscore.
    const char* getKey() const { return name + 1; }
};

/// A method that can be called by its name.
struct ZKMethod {
    const char* name = nullptr;
    const char* signature = nullptr; ///< one character a slot, the result first
    bool isAnnounced = true;         ///< whether `respondsToSelector` tells of it
    ZKObject* (*invoke)(ZKObject* target, ZKMethodArguments& arguments) = nullptr;
};

namespace ZKClassMembers {

template <class Member>
struct MemberType;
template <class Class, class Type>
struct MemberType<Type Class::*> {
    using type = Type;
};

template <class Type>
struct ObjectField {
    static constexpr bool isObject = false;
};
template <class Type>
struct ObjectField<ZKListOf<Type>> {
    static constexpr bool isObject = true;
    static constexpr bool retains = true;
    using Target = ZKList;
};
template <class Type>
struct ObjectField<ZKRef<Type>> {
    static constexpr bool isObject = true;
    static constexpr bool retains = true;
    using Target = Type;
};
template <class Type>
requires std::is_polymorphic_v<Type>
struct ObjectField<Type*> {
    static constexpr bool isObject = true;
    static constexpr bool retains = false;
    using Target = Type;
};

template <class Class, auto Member>
auto& access(ZKObject* object) {
    return static_cast<Class*>(object)->*Member;
}

template <class Class, auto Member>
ZKInstanceVariable makeVariable(const char* name) {
    using Type = typename MemberType<decltype(Member)>::type;
    using Field = ObjectField<Type>;
    ZKInstanceVariable variable{.name = name, .size = sizeof(Type)};
    variable.getAddress = [](ZKObject* object) -> void* { return &access<Class, Member>(object); };
    if constexpr (Field::isObject) {
        variable.type = '@';
        variable.getObject = [](ZKObject* object) -> ZKObject* {
            typename Field::Target* value = access<Class, Member>(object);
            return value;
        };
        variable.canHoldObject = [](ZKObject* value) {
            return !value || dynamic_cast<typename Field::Target*>(value) != nullptr;
        };
        variable.setObject = [](ZKObject* object, ZKObject* value) {
            auto* typed = dynamic_cast<typename Field::Target*>(value);
            if (value && !typed)
                return false;
            access<Class, Member>(object) = typed;
            return true;
        };
    } else {
        variable.type = ZKKindOf<Type>();
    }
    return variable;
}

template <class Result, class... Arguments>
struct Signature {
    static constexpr char text[] = {ZKKindOf<Result>(), ZKKindOf<Arguments>()..., 0};
};

template <class Method>
struct Caller;
template <class Owner, class Result, class... Arguments>
struct Caller<Result (Owner::*)(Arguments...)> {
    using Class = Owner;
    using MethodSignature = Signature<Result, Arguments...>;

    /// Values as the method takes them; those that it would not take do not compile.
    template <class... Values>
    static std::array<ZKArgument, sizeof...(Arguments)> getArguments(const Values&... values) {
        static_assert(sizeof...(Values) == sizeof...(Arguments), "The method takes another number of arguments.");
        return {getArgument<std::remove_cvref_t<Arguments>>(values)...};
    }
    template <class Argument, class Value>
    static ZKArgument getArgument(const Value& value) {
        static_assert(std::is_convertible_v<const Value&, Argument>, "The method takes an argument of another type.");
        static_assert(!(std::is_floating_point_v<Value> && std::is_integral_v<Argument>),
                      "The method takes an integer here.");
        return ZKArgument(static_cast<Argument>(value));
    }

    template <class Class, auto Method>
    static ZKObject* invoke(ZKObject* target, ZKMethodArguments& arguments) {
        return call<Class, Method>(static_cast<Class*>(target), arguments, std::index_sequence_for<Arguments...>());
    }

    template <class Class, auto Method, size_t... Index>
    static ZKObject* call(Class* target, ZKMethodArguments& arguments, std::index_sequence<Index...>) {
        if constexpr (std::is_void_v<Result>) {
            (target->*Method)(arguments.get<std::remove_cvref_t<Arguments>>(Index + 1)...);
            return nullptr;
        } else {
            return arguments.setResult((target->*Method)(arguments.get<std::remove_cvref_t<Arguments>>(Index + 1)...));
        }
    }
};
template <class Owner, class Result, class... Arguments>
struct Caller<Result (Owner::*)(Arguments...) const> : Caller<Result (Owner::*)(Arguments...)> {};

template <auto Method, class Class = typename Caller<decltype(Method)>::Class>
ZKMethod makeMethod(const char* name, bool isAnnounced = false) {
    using Caller = Caller<decltype(Method)>;
    return {.name = name,
            .signature = Caller::MethodSignature::text,
            .isAnnounced = isAnnounced,
            .invoke = &Caller::template invoke<Class, Method>};
}

template <auto Method>
consteval auto getMethodName() {
    constexpr std::string_view text = __PRETTY_FUNCTION__; // "... [with auto Method = &SXTrack::setTitle]"
    constexpr size_t end = text.find_first_of(";]", text.find("Method = "));
    constexpr size_t begin = text.rfind("::", end) + 2;
    std::array<char, end - begin + 1> name{};
    text.copy(name.data(), end - begin, begin);
    return name;
}
/// The name of a method as its class declares it.
template <auto Method>
constexpr auto methodName = getMethodName<Method>();

template <class Class>
ZKObject* (*factoryOf())() {
    if constexpr (std::is_default_constructible_v<Class> && !std::is_abstract_v<Class>)
        return []() -> ZKObject* { return new Class; };
    else
        return nullptr;
}

/// An interface that stands before the superclass would break this, and ZKRef with it.
template <class Class>
bool beginsWithObject() {
    constexpr uintptr_t address = 0x1000;
    return reinterpret_cast<uintptr_t>(static_cast<ZKObject*>(reinterpret_cast<Class*>(address))) == address;
}

} // namespace ZKClassMembers
