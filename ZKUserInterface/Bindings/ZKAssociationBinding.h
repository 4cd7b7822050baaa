#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Ties one aspect of an association to a key path of a display group's objects.
class ZKAssociationBinding : public ZKObject {
    ZK_OBJECT(ZKAssociationBinding, ZKObject)
public:
    ZKString* getAspect() const { return _aspect; }
    /// Null for an aspect that is about the display group itself.
    ZKString* getKey() const { return _key; }
    /// Not retained: a display group that goes says so.
    ZKDisplayGroup* getDisplayGroup() const { return _displayGroup; }
    void bind(ZKString* aspect, ZKString* key, ZKDisplayGroup* displayGroup);
    void unbind();
    void forgetDisplayGroup() { _displayGroup = nullptr; }
    /// Whether the key is a property of the group's object class, so that only a change of that key concerns it.
    bool isSimple();

    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    enum class KeyKind : int8_t { Unknown, KeyPath, Property };

    KeyKind findKeyKind();

    ZKRef<ZKString> _key;
    ZKRef<ZKString> _aspect;
    ZKDisplayGroup* _displayGroup = nullptr;
    KeyKind _keyKind = KeyKind::Unknown;
};
