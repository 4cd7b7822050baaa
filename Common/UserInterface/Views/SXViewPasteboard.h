/*
 * Passes what the model asks of a pasteboard on to one of the desktop, which it retains as long as
 * it lives. The pasteboard must not be null, as no call checks it.
 */
#pragma once

#include "Common/Model/SXPasteboard.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

/// A pasteboard of the desktop, as the model sees it.
class SXViewPasteboard : public SXPasteboard {
public:
    explicit SXViewPasteboard(ZKPasteboard* pasteboard) : _pasteboard(pasteboard) {}

    void clearContents() override { _pasteboard->clearContents(); }
    void setObjectForType(ZKObject* object, ZKString* type) override { _pasteboard->setObjectForType(object, type); }
    ZKObject* getObjectForType(ZKString* type) override { return _pasteboard->getObjectForType(type); }
    // Looks only through the list of types, so no contents are fetched for the answer.
    bool hasType(ZKString* type) override { return _pasteboard->getTypes()->containsObject(type); }

private:
    const ZKRef<ZKPasteboard> _pasteboard;
};
