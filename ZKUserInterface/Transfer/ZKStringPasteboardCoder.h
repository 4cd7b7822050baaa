#pragma once

#include "ZKUserInterface/Transfer/ZKPasteboardCoder.h"

/// Exchanges text with every program: the first string of the list.
class ZKStringPasteboardCoder : public ZKPasteboardCoder {
    ZK_OBJECT(ZKStringPasteboardCoder, ZKPasteboardCoder)
public:
    ZKData* dataWithObject(ZKObject* object) override { return nullptr; }
    ZKObject* objectWithData(ZKData* data) override { return nullptr; }
    void writeObjectsToPasteboard(ZKList* objects, ZKPasteboard* pasteboard, ZKString* type) override;
    ZKList* readObjectsFromPasteboard(ZKPasteboard* pasteboard, ZKString* type) override;
};
