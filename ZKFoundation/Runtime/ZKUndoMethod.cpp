#include "ZKFoundation/Runtime/ZKUndoMethod.h"

#include <cstring>

namespace {

// Methods enlist themselves before main runs, in any order; the list stands from the start.
constinit const ZKUndoMethod* first = nullptr;

} // namespace

ZKUndoMethod::ZKUndoMethod(const ZKMethod& method, bool (*canBeCalledOn)(ZKObject*))
    : ZKMethod(method), _canBeCalledOn(canBeCalledOn), _next(std::exchange(first, this)) {}

const ZKUndoMethod* ZKUndoMethod::find(const char* name, ZKObject* target) {
    for (const ZKUndoMethod* method = first; method; method = method->_next)
        if (std::strcmp(method->name, name) == 0 && method->_canBeCalledOn(target))
            return method;
    return nullptr;
}
