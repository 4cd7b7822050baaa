#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"

/// Makes the title of a control or a window of up to five values: "%@ - %@".
class ZKFormattedTitleAssoc : public ZKAssociation {
    ZK_OBJECT(ZKFormattedTitleAssoc, ZKAssociation)
public:
    void initObject() override;

    void setFormat(ZKString* format) { _format = format; }
    /// The title when there is no value at all.
    void setNullTitle(ZKString* title) { _nullTitle = title; }
    /// Formatters by the names of aspects, "value1" and so on.
    ZKDictionary* getFormatters() const { return _formatters; }

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    /// One more than are bound.
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void subjectChanged() override;

private:
    ZKObject* getFormattedValue(int32_t number);

    ZKRef<ZKString> _format;
    ZKRef<ZKString> _nullTitle;
    ZKRef<ZKDictionary> _formatters;
};
