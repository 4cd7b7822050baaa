#pragma once

#include <type_traits>
#include <utility>

/// Gives a variable another value until the end of a block, however the block is left, and then its former one.
template <class Value>
class ZKScopedValue {
public:
    ZKScopedValue(Value& variable, std::type_identity_t<Value> value)
        : _variable(variable), _former(std::exchange(variable, std::move(value))) {}
    ~ZKScopedValue() { _variable = std::move(_former); }
    ZKScopedValue(const ZKScopedValue&) = delete;
    ZKScopedValue& operator=(const ZKScopedValue&) = delete;

private:
    Value& _variable;
    Value _former;
};
