#include "ZKFoundation/Model/ZKAttribute.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Text/ZKFormatter.h"

ZK_DESCRIBE(ZKAttribute)
    .toOne<&ZKAttribute::_type>("_type", "ZKAttributeType")
    .toOne<&ZKAttribute::_defaultFormatter>("_defaultFormatter", "ZKFormatter")
    .method<&ZKAttribute::setName>("setName")
    .method<&ZKAttribute::getName>("getName")
    .method<&ZKAttribute::setType>("setType")
    .method<&ZKAttribute::getType>("getType")
    .method<&ZKAttribute::setDefaultFormatter>("setDefaultFormatter")
    .method<&ZKAttribute::getDefaultFormatter>("getDefaultFormatter")
    .unannouncedMethod<&ZKAttribute::_editName>("_editName")
    .unannouncedMethod<&ZKAttribute::_editType>("_editType")
    .unannouncedMethod<&ZKAttribute::_editDefaultFormatter>("_editDefaultFormatter");

ZKAttribute* ZKAttribute::createWithKeyTypeAndFormatter(ZKString* key, ZKAttributeType* type, ZKFormatter* formatter) {
    ZKRef<ZKAttribute> attribute = ZKNew<ZKAttribute>();
    attribute->setKey(key);
    attribute->_type = type;
    attribute->_defaultFormatter = formatter;
    return attribute.autorelease();
}

ZKAttribute* ZKAttribute::createWithKeyAndType(ZKString* key, ZKAttributeType* type) {
    return createWithKeyTypeAndFormatter(key, type, nullptr);
}

ZKAttribute* ZKAttribute::createWithAttribute(ZKAttribute* attribute) {
    ZKAttribute* copy =
        createWithKeyTypeAndFormatter(attribute->getKey(), attribute->_type, attribute->_defaultFormatter);
    copy->setIsTransient(attribute->isTransient());
    return copy;
}

ZKFormatter* ZKAttribute::getDefaultFormatter() const { return _defaultFormatter; }

void ZKAttribute::setDefaultFormatter(ZKFormatter* formatter) { _defaultFormatter = formatter; }

void ZKAttribute::_editName(ZKString* name) {
    registerUndo<&ZKAttribute::_editName>(getName());
    setName(name);
}

void ZKAttribute::_editType(ZKAttributeType* type) {
    registerUndo<&ZKAttribute::_editType>(_type);
    setType(type);
}

void ZKAttribute::_editDefaultFormatter(ZKFormatter* formatter) {
    registerUndo<&ZKAttribute::_editDefaultFormatter>(_defaultFormatter);
    setDefaultFormatter(formatter);
}

void ZKAttribute::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _type = coder->decodeObjectOfKind<ZKAttributeType>();
    _defaultFormatter = coder->decodeObjectOfKind<ZKFormatter>();
    setIsTransient(coder->decodeBool());
}

void ZKAttribute::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_type);
    coder->encodeObject(_defaultFormatter);
    coder->encodeBool(isTransient());
}
