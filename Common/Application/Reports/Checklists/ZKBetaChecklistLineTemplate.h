#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// What a new line of a checklist says.
class ZKBetaChecklistLineTemplate : public ZKObject {
    ZK_OBJECT(ZKBetaChecklistLineTemplate, ZKObject)
public:
    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title) { _title = title; }

private:
    ZKRef<ZKString> _title;
};
