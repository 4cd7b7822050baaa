#pragma once

#include "ZKFoundation/Model/ZKAttributeType.h"
#include "ZKFoundation/Model/ZKProperty.h"

/// A property that is a value: a number, a flag, a text. Its name is its key.
class ZKAttribute : public ZKProperty {
    ZK_OBJECT(ZKAttribute, ZKProperty)
public:
    static ZKAttribute* createWithKeyTypeAndFormatter(ZKString* key, ZKAttributeType* type, ZKFormatter* formatter);
    static ZKAttribute* createWithKeyAndType(ZKString* key, ZKAttributeType* type);
    /// A copy that no class description owns yet.
    static ZKAttribute* createWithAttribute(ZKAttribute* attribute);

    ZKString* getName() const { return getKey(); }
    void setName(ZKString* name) { setKey(name); }
    ZKAttributeType* getType() const { return _type; }
    void setType(ZKAttributeType* type) { _type = type; }
    ZKFormatter* getDefaultFormatter() const;
    void setDefaultFormatter(ZKFormatter* formatter);

    // -- Undoable setters

    void _editName(ZKString* name);
    void _editType(ZKAttributeType* type);
    void _editDefaultFormatter(ZKFormatter* formatter);

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKAttributeType> _type;
    ZKRef<ZKFormatter> _defaultFormatter;
};
