#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Text/ZKString.h"

/// The type of an attribute's values: a number, a flag or a piece of geometry, told by one character (see ZKKindOf), or
/// objects of a class. Types are shared: the same question answers the same object.
class ZKAttributeType : public ZKObject {
    ZK_OBJECT(ZKAttributeType, ZKObject)
public:
    static ZKAttributeType* createWithNameAndCType(ZKString* name, ZKString* cType);
    static ZKAttributeType* createWithNameAndClassname(ZKString* name, ZKString* classname);

    static ZKAttributeType* getAttributeTypeForCType(char cType);
    static ZKAttributeType* getAttributeTypeForCTypeString(ZKString* cType);
    static ZKAttributeType* getAttributeTypeForClassname(ZKString* classname);

    ZKString* getName() const { return _name; }
    void setName(ZKString* name) { _name = name; }
    ZKString* getCType() const { return _cType; }
    void setCType(ZKString* cType) { _cType = cType; }
    ZKString* getClassname() const { return _classname; }
    void setClassname(ZKString* classname) { _classname = classname; }
    /// -1 where texts may have any length.
    int32_t getMaxLength() const { return _maxLength; }

    // -- Undoable setters

    void _editName(ZKString* name);
    void _editCType(ZKString* cType);
    void _editClassname(ZKString* classname);
    void _editEnumName(ZKString* enumName);

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKString> _name;
    ZKRef<ZKString> _cType;
    ZKRef<ZKString> _classname;
    int32_t _maxLength = -1;
    ZKRef<ZKString> _enumName;
};
