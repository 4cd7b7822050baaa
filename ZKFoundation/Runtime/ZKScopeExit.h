#pragma once

#include <utility>

/// Does something at the end of a block, however the block is left: what must be put back is put back. The action
/// must not raise.
template <class Action>
class ZKScopeExit {
public:
    explicit ZKScopeExit(Action action) : _action(std::move(action)) {}
    ~ZKScopeExit() { _action(); }
    ZKScopeExit(const ZKScopeExit&) = delete;
    ZKScopeExit& operator=(const ZKScopeExit&) = delete;

private:
    Action _action;
};
