#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

/// One undo step: the calls that take a user action back, in the order in which they were registered.
class ZKUndoStackFrame : public ZKObject {
    ZK_OBJECT(ZKUndoStackFrame, ZKObject)
public:
    ZKUndoStackFrame();

    void addMethodInvocation(ZKMethodInvocation* invocation);
    ZKList* getMethodInvocations();
    int32_t getMethodInvocationCount();
    /// Drops the newest invocations until so many remain.
    void truncateToCount(int32_t count);

    /// What the user reads behind "Undo", or null.
    ZKString* getActionName() const { return _actionName; }
    void setActionName(ZKString* actionName) { _actionName = actionName; }

    /// Stands for the document as it is after this step. Undone and made again, a step leads to the same state.
    uint64_t getDocumentState() const { return _documentState; }
    void setDocumentState(uint64_t state) { _documentState = state; }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKListOf<ZKMethodInvocation> _invocations;
    ZKRef<ZKString> _actionName;
    uint64_t _documentState;
};
