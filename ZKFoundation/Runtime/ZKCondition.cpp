/*
 * Leaves both waiting and waking to the platform event it holds.
 */
#include "ZKFoundation/Runtime/ZKCondition.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKCondition);

bool ZKCondition::wait() { return _event.wait(); }

bool ZKCondition::signal() {
    _event.signal();
    return true;
}
