#pragma once

#include "ZKFoundation/ZKForward.h"

/// A pasteboard as the model sees it: one object for each type.
class SXPasteboard {
public:
    virtual ~SXPasteboard() = default;

    /// Comes before whatever is copied.
    virtual void clearContents() = 0;
    virtual void setObjectForType(ZKObject* object, ZKString* type) = 0;
    /// Null when it holds none.
    virtual ZKObject* getObjectForType(ZKString* type) = 0;
    /// Without making anything of it.
    virtual bool hasType(ZKString* type) = 0;
};
