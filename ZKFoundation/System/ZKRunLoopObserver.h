#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKRunLoopObserverDelegate {
public:
    virtual ~ZKRunLoopObserverDelegate() = default;
    virtual void runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) = 0;
};

/// Calls back once a turn of the application's event processing, at one of ten points in it.
///
///     _observer = ZKNew<ZKRunLoopObserver>();
///     _observer->setOrder(4);
///     _observer->setDelegate(this);
///     _observer->registerObserver();
///
/// The observer retains its delegate: the owner takes it away again when it unregisters the observer.
class ZKRunLoopObserver : public ZKObject {
    ZK_OBJECT(ZKRunLoopObserver, ZKObject)
public:
    using Function = void (*)(ZKRunLoopObserver* observer, int32_t order);

    /// From 0 to 9, the order in which the points are passed. Frozen while the observer is registered.
    void setOrder(int32_t order);
    int32_t getOrder() const { return _order; }
    void setFunction(Function function) { _function = function; }
    void setDelegate(ZKRunLoopObserverDelegate* delegate) { _delegate = delegate; }
    /// An observer that does not repeat fires once, and is then unregistered and without delegate.
    void setRepeats(bool repeats) { _repeats = repeats; }
    /// Where the owner leaves what its function needs.
    ZKDictionary* getUserInfo();

    void registerObserver();
    void unregister();
    bool isRegistered() const { return _isRegistered; }

    /// Called by the event processing.
    void fire(int32_t order);

private:
    int32_t _order = 0;
    Function _function = nullptr;
    ZKInterfaceRef<ZKRunLoopObserverDelegate> _delegate;
    bool _repeats = true;
    bool _isRegistered = false;
    ZKRef<ZKDictionary> _userInfo;
};

/// Installed by the application's event processing, which keeps the registered observers. Nothing is registered before.
using ZKRunLoopObserverHook = void (*)(ZKRunLoopObserver* observer);
void ZKSetRunLoopObserverHooks(ZKRunLoopObserverHook registerHook, ZKRunLoopObserverHook unregisterHook);
