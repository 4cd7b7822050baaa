#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Sends an action or calls a function after a while, once or again and again, on the thread of the user interface. It
/// keeps itself alive while it is scheduled. What follows is as after every event: notices are delivered, windows
/// drawn.
class ZKTimer : public ZKObject {
    ZK_OBJECT(ZKTimer, ZKObject)
public:
    using Function = void (*)(void* argument);

    static ZKTimer* scheduledTimerWithActionName(ZKString* actionName, ZKResponder* target, double interval,
                                                 bool repeats);
    static ZKTimer* scheduledTimerWithFunction(Function function, void* argument, double interval, bool repeats);

    /// A timer that is scheduled already begins anew.
    void scheduleWithActionName(ZKString* actionName, ZKResponder* target, double interval, bool repeats);
    void scheduleWithFunction(Function function, void* argument, double interval, bool repeats);
    void invalidate();
    bool isScheduled() const { return _timer != 0; }
    void fire();

    void releaseObjects() override;

private:
    void schedule(double interval, bool repeats);
    static void invalidateAtExit(void* timer);

    int32_t _timer = 0; ///< its number in the event loop, 0 when it is not scheduled
    bool _repeats = false;
    ZKRef<ZKString> _actionName;
    ZKRef<ZKResponder> _target;
    Function _function = nullptr;
    void* _argument = nullptr;
};
