#pragma once

#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

/// One undo step: the calls that take a user action back, in the order in which they were registered.
class ZKUndoStackFrame : public ZKObject {
    ZK_OBJECT(ZKUndoStackFrame, ZKObject)
public:
    void initObject() override;

    void addMethodInvocation(ZKMethodInvocation* invocation);
    ZKList* getMethodInvocations();
    int32_t getMethodInvocationCount();
    /// Drops the newest invocations until so many remain.
    void truncateToCount(int32_t count);

    /// What the user reads behind "Undo", or null.
    ZKString* getActionName();
    void setActionName(ZKString* actionName);

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKList> _invocations;
    ZKRef<ZKString> _actionName;
};
