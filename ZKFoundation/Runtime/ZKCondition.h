#pragma once

#include "Platform/Threads.h"
#include "ZKFoundation/Runtime/ZKObject.h"

/// Wakes a waiting thread. Each signal wakes one; a signal that finds nobody waiting is kept for the next who comes.
class ZKCondition : public ZKObject {
    ZK_OBJECT(ZKCondition, ZKObject)
public:
    bool wait();
    bool signal();

private:
    platform::Event _event;
};
