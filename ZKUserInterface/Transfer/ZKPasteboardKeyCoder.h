#pragma once

#include "ZKUserInterface/Transfer/ZKPasteboardCoder.h"

/// Makes documents that can be read as text of single objects.
class ZKPasteboardKeyCoder : public ZKPasteboardCoder {
    ZK_OBJECT(ZKPasteboardKeyCoder, ZKPasteboardCoder)
public:
    ZKData* dataWithObject(ZKObject* object) override;
    ZKObject* objectWithData(ZKData* data) override;
};
