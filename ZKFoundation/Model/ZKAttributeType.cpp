#include "ZKFoundation/Model/ZKAttributeType.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"

#include <mutex>
#include <string>
#include <unordered_map>

ZK_DESCRIBE(ZKAttributeType)
    .field<&ZKAttributeType::_name>("_name")
    .field<&ZKAttributeType::_cType>("_cType")
    .field<&ZKAttributeType::_classname>("_classname")
    .field<&ZKAttributeType::_maxLength>("_maxLength")
    .field<&ZKAttributeType::_enumName>("_enumName")
    .method<&ZKAttributeType::setName>("setName")
    .method<&ZKAttributeType::getName>("getName")
    .method<&ZKAttributeType::getClassname>("getClassname")
    .method<&ZKAttributeType::setClassname>("setClassname")
    .method<&ZKAttributeType::setCType>("setCType")
    .method<&ZKAttributeType::getCType>("getCType")
    .unannouncedMethod<&ZKAttributeType::_editName>("_editName")
    .unannouncedMethod<&ZKAttributeType::_editCType>("_editCType")
    .unannouncedMethod<&ZKAttributeType::_editClassname>("_editClassname")
    .unannouncedMethod<&ZKAttributeType::_editEnumName>("_editEnumName");

namespace {

// The types that were asked for, for the life of the process. Classes describe themselves on any thread.
class SharedTypes {
public:
    template <class Create>
    ZKAttributeType* get(const std::string& name, Create create) {
        if (ZKAttributeType* type = find(name))
            return type;
        // Not while it is locked: the first object of a class may need the description of its class, and that more
        // types. When two make the same one, the first counts.
        const ZKRef<ZKAttributeType> type = create();
        std::lock_guard guard(_lock);
        return _types.try_emplace(name, type).first->second;
    }

private:
    ZKAttributeType* find(const std::string& name) {
        std::lock_guard guard(_lock);
        const auto place = _types.find(name);
        return place == _types.end() ? nullptr : place->second.get();
    }

    std::mutex _lock;
    std::unordered_map<std::string, ZKRef<ZKAttributeType>> _types;
};

ZKRef<ZKAttributeType> newType(ZKString* name, ZKString* cType, ZKString* classname) {
    ZKRef<ZKAttributeType> type = ZKNew<ZKAttributeType>();
    type->setName(name);
    type->setCType(cType);
    type->setClassname(classname);
    return type;
}

} // namespace

ZKAttributeType* ZKAttributeType::createWithNameAndCType(ZKString* name, ZKString* cType) {
    return newType(name, cType, nullptr).autorelease();
}

ZKAttributeType* ZKAttributeType::createWithNameAndClassname(ZKString* name, ZKString* classname) {
    return newType(name, "@"_zk, classname).autorelease();
}

ZKAttributeType* ZKAttributeType::getAttributeTypeForCType(char cType) {
    const char text[] = {cType, 0};
    return getAttributeTypeForCTypeString(ZKString::createWithCString(text));
}

ZKAttributeType* ZKAttributeType::getAttributeTypeForCTypeString(ZKString* cType) {
    static SharedTypes* const types = new SharedTypes;
    return types->get(cType->getCString(), [cType] { return newType(cType, cType, nullptr); });
}

ZKAttributeType* ZKAttributeType::getAttributeTypeForClassname(ZKString* classname) {
    static SharedTypes* const types = new SharedTypes;
    return types->get(classname->getCString(), [classname] { return newType(classname, "@"_zk, classname); });
}

void ZKAttributeType::_editName(ZKString* name) {
    registerUndo<&ZKAttributeType::_editName>(_name);
    setName(name);
}

void ZKAttributeType::_editCType(ZKString* cType) {
    registerUndo<&ZKAttributeType::_editCType>(_cType);
    setCType(cType);
}

void ZKAttributeType::_editClassname(ZKString* classname) {
    registerUndo<&ZKAttributeType::_editClassname>(_classname);
    setClassname(classname);
}

void ZKAttributeType::_editEnumName(ZKString* enumName) {
    registerUndo<&ZKAttributeType::_editEnumName>(_enumName);
    _enumName = enumName;
}

void ZKAttributeType::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("ZKAttributeType"_zk);
    Inherited::initWithCoder(coder);
    _name = coder->decodeObjectOfKind<ZKString>();
    _cType = coder->decodeObjectOfKind<ZKString>();
    if (version >= 1)
        _classname = coder->decodeObjectOfKind<ZKString>();
    if (version >= 2) {
        _maxLength = coder->decodeInt();
        _enumName = coder->decodeObjectOfKind<ZKString>();
    }
}

void ZKAttributeType::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZKAttributeType"_zk, 2);
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_name);
    coder->encodeObject(_cType);
    coder->encodeObject(_classname);
    coder->encodeInt(_maxLength);
    coder->encodeObject(_enumName);
}
