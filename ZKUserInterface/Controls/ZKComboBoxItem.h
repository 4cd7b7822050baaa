#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Text/ZKString.h"

/// One of the texts that a combo box offers.
class ZKComboBoxItem : public ZKObject {
    ZK_OBJECT(ZKComboBoxItem, ZKObject)
public:
    static ZKComboBoxItem* itemWithTitle(ZKString* title);

    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    void setTitle(ZKString* title) { _title = title; }
    ZKString* getTitle() const { return _title; }
    /// Whatever the owner knows it by.
    void setIdentifier(ZKObject* identifier) { _identifier = identifier; }
    ZKObject* getIdentifier() const { return _identifier; }
    void setEnabled(bool isEnabled) { _enabled = isEnabled; }
    bool isEnabled() const { return _enabled; }

private:
    ZKRef<ZKString> _title;
    ZKRef<ZKObject> _identifier;
    bool _enabled = true;
    ZKListOf<ZKString> _shortCuts; ///< stored, and read by nobody
};
