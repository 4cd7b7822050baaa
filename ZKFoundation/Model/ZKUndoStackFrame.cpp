#include "ZKFoundation/Model/ZKUndoStackFrame.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKUndoStackFrame);

namespace {

uint64_t newDocumentState() {
    static std::atomic<uint64_t> last{0};
    return ++last;
}

} // namespace

ZKUndoStackFrame::ZKUndoStackFrame() : _documentState(newDocumentState()) {}

void ZKUndoStackFrame::addMethodInvocation(ZKMethodInvocation* invocation) {
    ZKAssert(invocation);
    _invocations.add(invocation);
}

ZKList* ZKUndoStackFrame::getMethodInvocations() { return _invocations; }

int32_t ZKUndoStackFrame::getMethodInvocationCount() { return _invocations.getCount(); }

void ZKUndoStackFrame::truncateToCount(int32_t count) {
    while (getMethodInvocationCount() > std::max(count, 0))
        _invocations->removeLastObject();
}

void ZKUndoStackFrame::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _invocations = coder->decodeObjectOfKind<ZKList>();
    _actionName = coder->decodeObjectOfKind<ZKString>();
}

void ZKUndoStackFrame::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_invocations);
    coder->encodeObject(_actionName);
}
