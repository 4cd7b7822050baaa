#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Turns objects of one pasteboard type into bytes and back: into an archive, as long as no subclass knows better.
class ZKPasteboardCoder : public ZKObject {
    ZK_OBJECT(ZKPasteboardCoder, ZKObject)
public:
    virtual ZKData* dataWithObject(ZKObject* object);
    virtual ZKObject* objectWithData(ZKData* data);
    virtual void writeObjectsToPasteboard(ZKList* objects, ZKPasteboard* pasteboard, ZKString* type);
    /// Null when there is nothing of that type, or it can't be read.
    virtual ZKList* readObjectsFromPasteboard(ZKPasteboard* pasteboard, ZKString* type);
};
