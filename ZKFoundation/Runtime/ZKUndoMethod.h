#pragma once

#include "ZKFoundation/Runtime/ZKClassMembers.h"

/// A method that takes a change back, named in `registerUndo<&SXTrack::setTitle>(...)`.
///
/// It needs no line in its class's table. Every such method is known before the program starts, so that an undo step
/// from an archive finds it by its name.
class ZKUndoMethod : public ZKMethod {
public:
    template <auto Method>
    static const ZKUndoMethod& of() {
        return known<Method>;
    }
    /// The method of that name which can be called on the target, or null.
    static const ZKUndoMethod* find(const char* name, ZKObject* target);

    ZKUndoMethod(const ZKUndoMethod&) = delete;
    ZKUndoMethod& operator=(const ZKUndoMethod&) = delete;

private:
    ZKUndoMethod(const ZKMethod& method, bool (*canBeCalledOn)(ZKObject*));

    template <auto Method>
    static const ZKUndoMethod known;

    bool (*_canBeCalledOn)(ZKObject*);
    const ZKUndoMethod* _next;
};

template <auto Method>
const ZKUndoMethod ZKUndoMethod::known{
    ZKClassMembers::makeMethod<Method>(ZKClassMembers::methodName<Method>.data()), [](ZKObject* object) {
        return dynamic_cast<typename ZKClassMembers::Caller<decltype(Method)>::Class*>(object) != nullptr;
    }};
