#include "ZKFoundation/Runtime/ZKClassDescription.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKAttribute.h"
#include "ZKFoundation/Model/ZKAttributeType.h"
#include "ZKFoundation/Model/ZKClassModel.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKClassActions.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKKeyValueGetBinding.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Text/ZKString.h"

#include <mutex>
#include <unordered_map>

ZK_DESCRIBE(ZKClassDescription)
    .field<&ZKClassDescription::_classname>("_classname")
    .field<&ZKClassDescription::_superClassname>("_superClassname")
    .toMany<&ZKClassDescription::_attributes>("_attributes", "ZKAttribute")
    .toMany<&ZKClassDescription::_relationships>("_relationships", "ZKRelationship")
    .toMany<&ZKClassDescription::_actionNames>("_actionNames", "ZKString")
    .field<&ZKClassDescription::_isAttributeClass>("_isAttributeClass")
    .toOne<&ZKClassDescription::_classModel>("_classModel", "ZKClassModel")
    .method<&ZKClassDescription::getClassname>("getClassname")
    .method<&ZKClassDescription::getSuperClassname>("getSuperClassname")
    .method<&ZKClassDescription::getAttributes>("getAttributes")
    .method<&ZKClassDescription::getRelationships>("getRelationships")
    .method<&ZKClassDescription::getActionNames>("getActionNames")
    .method<&ZKClassDescription::getAllActionNames>("getAllActionNames")
    .method<&ZKClassDescription::getOutlets>("getOutlets")
    .method<&ZKClassDescription::setClassname>("setClassname")
    .method<&ZKClassDescription::setSuperClassname>("setSuperClassname")
    .method<&ZKClassDescription::setAttributes>("setAttributes")
    .method<&ZKClassDescription::setOutlets>("setOutlets")
    .method<&ZKClassDescription::setRelationships>("setRelationships")
    .method<&ZKClassDescription::setActionNames>("setActionNames")
    .unannouncedMethod<&ZKClassDescription::getAllRelationshipNames>("getAllRelationshipNames")
    .unannouncedMethod<&ZKClassDescription::_editClassname>("_editClassname")
    .unannouncedMethod<&ZKClassDescription::_editSuperClassname>("_editSuperClassname")
    .unannouncedMethod<&ZKClassDescription::_editVersion>("_editVersion")
    .unannouncedMethod<&ZKClassDescription::_editIsAttributeClass>("_editIsAttributeClass")
    .unannouncedMethod<&ZKClassDescription::_editAttributes>("_editAttributes")
    .unannouncedMethod<&ZKClassDescription::_editRelationships>("_editRelationships")
    .unannouncedMethod<&ZKClassDescription::_editActionNames>("_editActionNames");

// -- Registry

namespace {

// Every description that was ever registered, for the life of the process.
struct Registry {
    std::recursive_mutex lock;
    std::unordered_map<std::string, ZKClassDescription*> byName;
    std::vector<ZKClassDescription*> all;
    ZKRef<ZKClassModel> globalClassModel;

    static Registry& get() {
        static Registry* const registry = new Registry;
        return *registry;
    }

    void add(ZKClassDescription* description) {
        std::lock_guard guard(lock);
        description->retain();
        byName[description->getClassname()->getCString()] = description;
        all.push_back(description);
        if (globalClassModel)
            globalClassModel->getClassDescriptions()->addObject(description);
    }

    ZKClassDescription* find(const char* classname) {
        std::lock_guard guard(lock);
        auto found = byName.find(classname);
        return found == byName.end() ? nullptr : found->second;
    }
};

// Classes describe themselves when they are first asked for: whoever wants them all asks each.
void describeAllClasses() {
    for (const ZKClassTable* table = ZKClassTable::getFirst(); table; table = table->getNext())
        table->getDescription();
}

ZKClassDescription* findDescription(ZKString* classname) {
    if (!classname)
        return nullptr;
    if (ZKClassDescription* description = Registry::get().find(classname->getCString()))
        return description;
    const ZKClassTable* table = ZKClassTable::find(classname->getCString());
    return table ? table->getDescription() : nullptr;
}

} // namespace

ZKClassDescription* ZKClassDescription::registerClassDescription(ZKString* classname,
                                                                 NewObjectFunction newObjectFunction,
                                                                 ZKString* superClassname) {
    ZKAssert(classname);
    ZKAssert(newObjectFunction);
    ZKRef<ZKClassDescription> description = ZKNew<ZKClassDescription>();
    description->_classname = classname;
    description->_superClassname = superClassname;
    description->_newObjectFunction = newObjectFunction;
    Registry::get().add(description);
    return description;
}

void ZKClassDescription::registerExistingClassDescription(ZKClassDescription* description) {
    ZKAssert(description);
    Registry::get().add(description);
}

ZKClassDescription* ZKClassDescription::getClassDescriptionForClassname(ZKString* classname) {
    ZKClassDescription* description = findDescription(classname);
    if (!description)
        ZKLog("Class with name %s not registered.", classname);
    return description;
}

ZKList* ZKClassDescription::getRegisteredClassDescriptions() { return getGlobalClassModel()->getClassDescriptions(); }

ZKClassModel* ZKClassDescription::getGlobalClassModel() {
    describeAllClasses();
    Registry& registry = Registry::get();
    std::lock_guard guard(registry.lock);
    if (!registry.globalClassModel) {
        registry.globalClassModel = ZKNew<ZKClassModel>();
        for (ZKClassDescription* description : registry.all)
            registry.globalClassModel->getClassDescriptions()->addObject(description);
    }
    return registry.globalClassModel;
}

ZKObject* ZKClassDescription::createNewObject() {
    NewObjectFunction newObject = _newObjectFunction;
    if (!newObject) {
        // Descriptions made by a class model know the class by name only.
        if (ZKClassDescription* registered = findDescription(_classname))
            newObject = registered->_newObjectFunction;
    }
    if (newObject)
        return newObject();
    ZKError("Cannot create new object of class %s. No function available.", _classname);
    return nullptr;
}

uint32_t ZKClassDescription::getInstanceSize() { return _instanceSize; }

// -- Building

void ZKClassDescription::initObject() {
    Inherited::initObject();
    _attributes = ZKNew<ZKList>();
    _relationships = ZKNew<ZKList>();
    _actionNames = ZKNew<ZKList>();
    _getBindingsByKey = ZKNew<ZKDictionary>();
    _getBindingsByKey->setUsesHashIndex(true);
    _propertiesByKeyPath = ZKNew<ZKDictionary>();
}

void ZKClassDescription::releaseObjects() {
    // Properties point back without a reference, and may live on in an undo step.
    for (ZKList* properties : {_attributes.get(), _relationships.get()})
        for (ZKProperty* property : ZKEach<ZKProperty>(properties))
            if (property->getOwnerClassDescription() == this)
                property->setOwnerClassDescription(nullptr);
    Inherited::releaseObjects();
}

namespace {

ZKRef<ZKAttribute> newAttribute(const ZKPropertyEntry& entry) {
    ZKRef<ZKAttribute> attribute = ZKNew<ZKAttribute>();
    attribute->setKey(ZKString::createStaticWithConstCString(entry.variable.getKey()));
    attribute->setType(ZKAttributeType::getAttributeTypeForCType(entry.variable.type));
    attribute->setIsTransient(entry.isTransient);
    return attribute;
}

ZKRef<ZKRelationship> newRelationship(const ZKPropertyEntry& entry) {
    ZKRef<ZKRelationship> relationship = ZKNew<ZKRelationship>();
    relationship->setKey(ZKString::createStaticWithConstCString(entry.variable.getKey()));
    relationship->setDestinationClassname(ZKString::createStaticWithConstCString(entry.destinationClassname));
    relationship->setDestinationCardinality({0, entry.kind == ZKPropertyEntry::ToMany ? ZKCardinality::many : 1});
    if (entry.nameToSource)
        relationship->setNameToSource(ZKString::createStaticWithConstCString(entry.nameToSource));
    relationship->setSourceOwnsDestination(entry.ownsDestination);
    relationship->setSourceRetainsDestination(entry.retainsDestination);
    relationship->setIsTransient(entry.isTransient);
    return relationship;
}

} // namespace

void ZKClassDescription::initWithTable(const ZKClassTable& table) {
    init();
    _classname = ZKString::createStaticWithConstCString(table.getName());
    if (const ZKClassTable* superclass = table.getSuperclass())
        _superClassname = ZKString::createStaticWithConstCString(superclass->getName());
    _newObjectFunction = table.getFactory();
    _instanceSize = table.getInstanceSize();
    for (const ZKPropertyEntry& entry : table.getProperties()) {
        addInstanceVariable(entry.variable);
        if (entry.kind == ZKPropertyEntry::Attribute)
            addAttribute(newAttribute(entry));
        else
            addRelationship(newRelationship(entry));
    }
    for (const char* name : ZKClassActions::getNamesOfClass(table.getName()))
        addActionName(ZKString::createStaticWithConstCString(name));
    Registry::get().add(this);
}

void ZKClassDescription::setClassname(ZKString* classname) { _classname = classname; }

void ZKClassDescription::setSuperClassname(ZKString* superClassname) { _superClassname = superClassname; }

void ZKClassDescription::setNewObjectFunction(NewObjectFunction newObjectFunction) {
    ZKAssert(newObjectFunction != 0);
    _newObjectFunction = newObjectFunction;
}

void ZKClassDescription::addInstanceVariable(const ZKInstanceVariable& variable) {
    _instanceVariables.push_back(variable);
}

void ZKClassDescription::addAttribute(ZKAttribute* attribute) {
    ZKAssert(attribute);
    _attributes->addObject(attribute);
    attribute->setOwnerClassDescription(this);
}

void ZKClassDescription::addRelationship(ZKRelationship* relationship) {
    ZKAssert(relationship);
    _relationships->addObject(relationship);
    relationship->setOwnerClassDescription(this);
}

void ZKClassDescription::addActionName(ZKString* actionName) {
    ZKAssert(actionName);
    _actionNames->addObject(actionName);
}

void ZKClassDescription::setAttributes(ZKList* attributes) {
    for (ZKProperty* attribute : ZKEach<ZKProperty>(_attributes))
        attribute->setOwnerClassDescription(nullptr);
    _attributes->setList(attributes);
    for (ZKProperty* attribute : ZKEach<ZKProperty>(_attributes))
        attribute->setOwnerClassDescription(this);
}

void ZKClassDescription::setRelationships(ZKList* relationships) {
    _relationships->setList(relationships);
    for (ZKProperty* relationship : ZKEach<ZKProperty>(_relationships))
        relationship->setOwnerClassDescription(this);
    clearRelationshipCache();
}

void ZKClassDescription::setActionNames(ZKList* actionNames) { _actionNames->setList(actionNames); }

ZKList* ZKClassDescription::getOutlets() { return ZKList::createWithList(_relationships); }

void ZKClassDescription::setOutlets(ZKList* outlets) { ZKNotImplemented(); }

ZKClassDescription* ZKClassDescription::createCopy(ZKClassDescription* description) {
    ZKRef<ZKClassDescription> copy = ZKNew<ZKClassDescription>();
    copy->_classname = description->_classname;
    copy->_superClassname = description->_superClassname;
    copy->_actionNames->setList(description->_actionNames);
    copy->_classModel = description->_classModel;
    for (ZKRelationship* relationship : ZKEach<ZKRelationship>(description->_relationships))
        copy->addRelationship(ZKRelationship::createWithRelationship(relationship));
    for (ZKAttribute* attribute : ZKEach<ZKAttribute>(description->_attributes))
        copy->addAttribute(ZKAttribute::createWithAttribute(attribute));
    return copy.autorelease();
}

// -- What others remember here

void ZKClassDescription::setGetBindingForKey(ZKKeyValueGetBinding* binding, ZKString* key) {
    _getBindingsByKey->setObjectForKey(binding, key);
}

ZKKeyValueGetBinding* ZKClassDescription::getGetBindingForKey(ZKString* key) {
    return static_cast<ZKKeyValueGetBinding*>(_getBindingsByKey->getObjectForKey(key));
}

void ZKClassDescription::addUnhandledActionName(ZKString* actionName) {
    _unhandledActionNames.insert(actionName->getCString());
}

bool ZKClassDescription::isUnhandledActionName(ZKString* actionName) {
    return _unhandledActionNames.contains(actionName->getCString());
}

// -- Undoable setters

void ZKClassDescription::_editClassname(ZKString* classname) {
    registerUndo<&ZKClassDescription::_editClassname>(_classname);
    ZKRef<ZKString> oldName = _classname ? ZKString::createWithString(_classname) : nullptr;
    setClassname(classname);
    if (_classModel)
        _classModel->classnameDidEdit(this, oldName, classname);
}

void ZKClassDescription::_editSuperClassname(ZKString* superClassname) {
    registerUndo<&ZKClassDescription::_editSuperClassname>(_superClassname);
    setSuperClassname(superClassname);
}

void ZKClassDescription::_editVersion(int32_t version) {
    registerUndo<&ZKClassDescription::_editVersion>(_version);
    setVersion(version);
}

void ZKClassDescription::_editIsAttributeClass(bool isAttributeClass) {
    registerUndo<&ZKClassDescription::_editIsAttributeClass>(_isAttributeClass);
    _isAttributeClass = isAttributeClass;
}

void ZKClassDescription::_editAttributes(ZKList* attributes) {
    registerUndo<&ZKClassDescription::_editAttributes>(ZKList::createWithList(_attributes));
    setAttributes(attributes);
}

void ZKClassDescription::_editRelationships(ZKList* relationships) {
    registerUndo<&ZKClassDescription::_editRelationships>(ZKList::createWithList(_relationships));
    setRelationships(relationships);
}

void ZKClassDescription::_editActionNames(ZKList* actionNames) {
    registerUndo<&ZKClassDescription::_editActionNames>(ZKList::createWithList(_actionNames));
    setActionNames(actionNames);
}

// -- Object

ZKString* ZKClassDescription::getObjectDescription() { return _classname ? _classname.get() : "ClassDescription"_zk; }

void ZKClassDescription::awakeFromCoder(ZKCoder* coder) {
    for (ZKProperty* attribute : ZKEach<ZKProperty>(_attributes))
        attribute->setOwnerClassDescription(this);
    for (ZKProperty* relationship : ZKEach<ZKProperty>(_relationships))
        relationship->setOwnerClassDescription(this);
}

void ZKClassDescription::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZKClassDescription"_zk, 2);
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_classname);
    coder->encodeObject(_attributes);
    coder->encodeObject(_relationships);
    coder->encodeObject(_actionNames);
    coder->encodeObject(_superClassname);
    coder->encodeBool(_isAttributeClass);
}

void ZKClassDescription::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("ZKClassDescription"_zk);
    Inherited::initWithCoder(coder);
    _classname = coder->decodeObjectOfKind<ZKString>();
    // A missing list is an empty one.
    for (ZKRef<ZKList>* list : {&_attributes, &_relationships, &_actionNames})
        if (ZKList* decoded = coder->decodeObjectOfKind<ZKList>())
            *list = decoded;
    _superClassname = coder->decodeObjectOfKind<ZKString>();
    if (version >= 2)
        _isAttributeClass = coder->decodeBool();
}
