/*
 * Declares the coder for lists of files, which go to the pasteboard as paths and not as bytes, so
 * the two byte methods answer null and the pasteboard methods do the work.
 */
#pragma once

#include "ZKUserInterface/Transfer/ZKPasteboardCoder.h"

/// Exchanges files with every program, by their paths.
class ZKFilePathPasteboardCoder : public ZKPasteboardCoder {
    ZK_OBJECT(ZKFilePathPasteboardCoder, ZKPasteboardCoder)
public:
    ZKData* dataWithObject(ZKObject* object) override { return nullptr; }
    ZKObject* objectWithData(ZKData* data) override { return nullptr; }
    void writeObjectsToPasteboard(ZKList* objects, ZKPasteboard* pasteboard, ZKString* type) override;
    ZKList* readObjectsFromPasteboard(ZKPasteboard* pasteboard, ZKString* type) override;
};
