/*
 * Links observers to the application's event processing through two hooks that all observers
 * share. Registering hands the observer to the first hook; the event processing then calls `fire`,
 * which tells the delegate first and the function second.
 */
#include "ZKFoundation/System/ZKRunLoopObserver.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"

ZK_DESCRIBE(ZKRunLoopObserver);

namespace {

ZKRunLoopObserverHook registerHook = nullptr;
ZKRunLoopObserverHook unregisterHook = nullptr;

} // namespace

void ZKSetRunLoopObserverHooks(ZKRunLoopObserverHook aRegisterHook, ZKRunLoopObserverHook anUnregisterHook) {
    registerHook = aRegisterHook;
    unregisterHook = anUnregisterHook;
}

void ZKRunLoopObserver::setOrder(int32_t order) {
    ZKAssert(!isRegistered());
    _order = order;
}

ZKDictionary* ZKRunLoopObserver::getUserInfo() {
    if (!_userInfo)
        _userInfo = ZKNew<ZKDictionary>();
    return _userInfo;
}

void ZKRunLoopObserver::registerObserver() {
    if (!registerHook)
        return;
    registerHook(this);
    _isRegistered = true;
}

void ZKRunLoopObserver::unregister() {
    if (!unregisterHook || !_isRegistered)
        return;
    // Cleared before the hook is called, so that a nested call returns at once and the hook does
    // not run twice.
    _isRegistered = false;
    unregisterHook(this);
}

void ZKRunLoopObserver::fire(int32_t order) {
    // The callbacks may unregister the observer, and let it go.
    const ZKRef<ZKRunLoopObserver> keptAlive = this;
    // Declared after `keptAlive`, so it runs before that reference is released. `_repeats` is read
    // only then, which lets a callback still decide whether this was the last time.
    const ZKScopeExit end([this] {
        if (!_repeats) {
            setDelegate(nullptr);
            unregister();
        }
    });
    if (_delegate)
        _delegate->runLoopObserverDidFire(this, order);
    if (_function)
        _function(this, order);
}
