#pragma once

#include "ZKFoundation/Runtime/ZKClassMembers.h"
#include "ZKFoundation/Runtime/ZKObject.h"

#include <atomic>
#include <cstdlib>
#include <string_view>
#include <vector>

/// What a class says of one of its members as a property: a plain value, or the way to other objects.
struct ZKPropertyEntry {
    enum Kind : uint8_t { Attribute, ToOne, ToMany };

    ZKInstanceVariable variable;
    Kind kind = Attribute;
    const char* destinationClassname = nullptr;
    const char* nameToSource = nullptr;
    bool ownsDestination = true;
    bool retainsDestination = true;
    bool isTransient = false;
};

/// All that a class tells about itself, written once in its source:
///
///     ZK_DESCRIBE(ZKSlider)
///         .field<&ZKSlider::_minValue>("_minValue")
///         .toMany<&ZKSlider::_marks>("_marks", "ZKSliderMark")
///         .method<&ZKSlider::setMinValue>("setMinValue");
///
/// Stored fields, values by key, name dispatch, archives and undo all read this table.
class ZKClassTable {
public:
    template <class Class>
    class Builder;
    template <class Class>
    static Builder<Class> describe(const char* name);

    template <class Class>
    ZKClassTable(Builder<Class>&& builder);
    ZKClassTable(const ZKClassTable&) = delete;
    ZKClassTable& operator=(const ZKClassTable&) = delete;

    const char* getName() const { return _name; }
    /// Null for the root.
    const ZKClassTable* getSuperclass() const { return _superclass; }
    bool isSubclassOf(const ZKClassTable& other) const;
    /// Null for a class that cannot be made without arguments.
    ZKObject* (*getFactory() const)() { return _factory; }
    uint32_t getInstanceSize() const { return _instanceSize; }
    const std::vector<ZKPropertyEntry>& getProperties() const { return _properties; }

    /// The method of that name, own or inherited, or null.
    const ZKMethod* findMethod(const char* name) const;
    /// True when a class overrides `performSelector`, so that names may work which no table holds.
    bool dispatchesByHand() const { return _dispatchesByHand; }

    /// The description of the class, made and registered at the first call.
    ZKClassDescription* getDescription() const {
        ZKClassDescription* description = _description.load(std::memory_order_acquire);
        return description ? description : makeDescription();
    }

    /// The class of that name, or null. Knows every class that is linked.
    static const ZKClassTable* find(std::string_view name);
    static const ZKClassTable* getFirst();
    const ZKClassTable* getNext() const { return _next; }

private:
    ZKClassDescription* makeDescription() const;
    void enlist();

    const char* _name;
    const ZKClassTable* _superclass;
    ZKObject* (*_factory)();
    uint32_t _instanceSize;
    bool _dispatchesByHand;
    std::vector<ZKPropertyEntry> _properties;
    std::vector<ZKMethod> _methods;
    const ZKClassTable* _next = nullptr;
    mutable std::atomic<ZKClassDescription*> _description{nullptr};
    mutable ZKClassDescription* _unfinishedDescription = nullptr;
};

/// Begins the description of a class in its source; the class's header says ZK_OBJECT.
#define ZK_DESCRIBE(Class)                                                                 \
    const ZKClassTable& Class::getClassTable() const { return _classTable; }               \
    ZKClassDescription* Class::classDescription() { return _classTable.getDescription(); } \
    const ZKClassTable Class::_classTable = ZKClassTable::describe<Class>(#Class)

/// Collects the lines of ZK_DESCRIBE.
template <class Class>
class ZKClassTable::Builder {
public:
    explicit Builder(const char* name) : _name(name) {}

    /// A plain value: a number, a flag, a rectangle, or an object without a life of its own such as a string.
    template <auto Member>
    Builder&& field(const char* name) && {
        return add<Member>(ZKPropertyEntry::Attribute, name, nullptr);
    }
    /// A reference to one object of another class. Held by a plain pointer it is neither retained nor owned.
    template <auto Member>
    Builder&& toOne(const char* name, const char* destinationClassname) && {
        return add<Member>(ZKPropertyEntry::ToOne, name, destinationClassname);
    }
    /// A list of objects of another class.
    template <auto Member>
    Builder&& toMany(const char* name, const char* destinationClassname) && {
        return add<Member>(ZKPropertyEntry::ToMany, name, destinationClassname);
    }

    /// Makes instances in another way than by `new`, for example by handing out a shared one.
    Builder&& madeBy(ZKObject* (*factory)()) && {
        _factory = factory;
        return std::move(*this);
    }

    // What follows tells more of the property in the line before.

    /// The property is not archived.
    Builder&& transient() && {
        _properties.back().isTransient = true;
        return std::move(*this);
    }
    /// The destination belongs to somebody else.
    Builder&& notOwned() && {
        _properties.back().ownsDestination = false;
        return std::move(*this);
    }
    /// The key under which the destination points back.
    Builder&& inverse(const char* key) && {
        _properties.back().nameToSource = key;
        return std::move(*this);
    }

    /// A method that others may call by its name.
    template <auto Method>
    Builder&& method(const char* name) && {
        return add<Method>(name, true);
    }
    /// The same for a name that `respondsToSelector` does not tell of.
    template <auto Method>
    Builder&& unannouncedMethod(const char* name) && {
        return add<Method>(name, false);
    }

private:
    friend class ZKClassTable;

    template <auto Member>
    Builder&& add(ZKPropertyEntry::Kind kind, const char* name, const char* destinationClassname) {
        using Field = ZKClassMembers::ObjectField<typename ZKClassMembers::MemberType<decltype(Member)>::type>;
        ZKPropertyEntry entry;
        entry.variable = ZKClassMembers::makeVariable<Class, Member>(name);
        entry.kind = kind;
        entry.destinationClassname = destinationClassname;
        if constexpr (Field::isObject)
            entry.retainsDestination = entry.ownsDestination = Field::retains;
        _properties.push_back(entry);
        return std::move(*this);
    }
    template <auto Method>
    Builder&& add(const char* name, bool isAnnounced) {
        _methods.push_back(ZKClassMembers::makeMethod<Method, Class>(name, isAnnounced));
        return std::move(*this);
    }

    const char* _name;
    ZKObject* (*_factory)() = ZKClassMembers::factoryOf<Class>();
    std::vector<ZKPropertyEntry> _properties;
    std::vector<ZKMethod> _methods;
};

template <class Class>
ZKClassTable::Builder<Class> ZKClassTable::describe(const char* name) {
    return Builder<Class>(name);
}

template <class Class>
ZKClassTable::ZKClassTable(Builder<Class>&& builder)
    : _name(builder._name), _factory(builder._factory), _instanceSize(sizeof(Class)),
      _properties(std::move(builder._properties)), _methods(std::move(builder._methods)) {
    if (!ZKClassMembers::beginsWithObject<Class>())
        std::abort();
    ZKTableOfClass<Class> = this;
    if constexpr (std::is_same_v<Class, ZKObject>) {
        _superclass = nullptr;
        _dispatchesByHand = false;
    } else {
        _superclass = &Class::Inherited::_classTable;
        _dispatchesByHand = !std::is_same_v<decltype(&Class::performSelector), decltype(&ZKObject::performSelector)>;
    }
    enlist();
}
