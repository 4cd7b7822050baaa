#include "ZKFoundation/Model/ZKClassModel.h"

#include "ZKFoundation/Archives/ZKKeyValueArchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Model/ZKRelationship.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"

ZK_DESCRIBE(ZKClassModel)
    .field<&ZKClassModel::_name>("_name")
    .toMany<&ZKClassModel::_classDescriptions>("_classDescriptions", "ZKClassDescription")
    .toOne<&ZKClassModel::_supermodel>("_supermodel", "ZKClassModel")
    .toMany<&ZKClassModel::_submodels>("_submodels", "ZKClassModel")
    .field<&ZKClassModel::_isEditable>("_isEditable")
    .toOne<&ZKClassModel::_userInfo>("_userInfo", "ZKDictionary")
    .method<&ZKClassModel::setName>("setName")
    .method<&ZKClassModel::getName>("getName")
    .method<&ZKClassModel::_editClassDescriptions>("_editClassDescriptions")
    .method<&ZKClassModel::getClassDescriptions>("getClassDescriptions")
    .method<&ZKClassModel::getClassDescriptionNames>("getClassDescriptionNames")
    .method<&ZKClassModel::getUserInfo>("getUserInfo")
    .method<&ZKClassModel::setIsEditable>("setIsEditable")
    .method<&ZKClassModel::_editIsEditable>("_editIsEditable")
    .method<&ZKClassModel::isEditable>("isEditable");

namespace {

bool isName(ZKString* name, ZKString* other) { return name && other && name->isEqual(other); }

bool areDescriptions(ZKList* objects) {
    for (ZKObject* object : ZKEach<ZKObject>(objects))
        if (!ZKCast<ZKClassDescription>(object))
            return false;
    return objects != nullptr;
}

int32_t compareClassnames(ZKObject* first, ZKObject* second, void* context) {
    ZKString* firstName = static_cast<ZKClassDescription*>(first)->getClassname();
    ZKString* secondName = static_cast<ZKClassDescription*>(second)->getClassname();
    if (!firstName || !secondName)
        return (firstName != nullptr) - (secondName != nullptr);
    return firstName->compare(secondName);
}

ZKList* createSnapshot(ZKList* list) { return ZKList::createWithList(list); }

} // namespace

void ZKClassModel::initObject() {
    Inherited::initObject();
    _submodelNames = ZKNew<ZKList>();
    _isEditable = true;
}

void ZKClassModel::releaseObjects() {
    // Descriptions and submodels point back without a reference, and may live on.
    for (ZKClassDescription* description : _classDescriptions)
        if (description->getClassModel() == this)
            description->setClassModel(nullptr);
    for (ZKClassModel* submodel : _submodels)
        if (submodel->_supermodel == this)
            submodel->_supermodel = nullptr;
    Inherited::releaseObjects();
}

void ZKClassModel::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    for (ZKClassDescription* description : _classDescriptions)
        if (!description->getClassModel())
            description->setClassModel(this);
}

ZKDictionary* ZKClassModel::getUserInfo() {
    if (!_userInfo)
        _userInfo = ZKNew<ZKDictionary>();
    return _userInfo;
}

void ZKClassModel::_editIsEditable(bool isEditable) {
    registerUndo<&ZKClassModel::_editIsEditable>(_isEditable);
    setIsEditable(isEditable);
}

// -- Class descriptions

void ZKClassModel::setClassDescriptions(ZKList* descriptions) { _classDescriptions->setList(descriptions); }

void ZKClassModel::replaceClassDescriptions(ZKList* descriptions) { setClassDescriptions(descriptions); }

void ZKClassModel::_editClassDescriptions(ZKList* descriptions) {
    recordValueEdit(descriptions, "classDescriptions"_zk);
    setClassDescriptions(descriptions);
}

void ZKClassModel::addClassDescription(ZKClassDescription* description) {
    if (_classDescriptions->containsObject(description))
        return;
    _classDescriptions.add(description);
    description->setClassModel(this);
}

void ZKClassModel::removeClassDescription(ZKClassDescription* description) {
    if (!description || !_classDescriptions->containsObject(description))
        return;
    description->setClassModel(nullptr);
    _classDescriptions->removeObject(description);
}

ZKList* ZKClassModel::getAllClassDescriptions() {
    ZKList* descriptions = ZKList::createWithList(_classDescriptions);
    for (ZKClassModel* submodel : _submodels)
        descriptions->addObjectsFromList(submodel->getAllClassDescriptions());
    return descriptions;
}

ZKClassDescription* ZKClassModel::getClassDescriptionForClassname(ZKString* name) {
    ZKAssert(name);
    for (ZKClassDescription* description : ZKEach<ZKClassDescription>(getRootModel()->getAllClassDescriptions()))
        if (isName(description->getClassname(), name))
            return description;
    return nullptr;
}

ZKList* ZKClassModel::getClassDescriptionNames() {
    ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKClassDescription* description : _classDescriptions)
        if (ZKString* name = description->getClassname())
            names->addObject(name);
    return names.autorelease();
}

ZKList* ZKClassModel::getAllClassDescriptionNames() {
    ZKList* names = getClassDescriptionNames();
    for (ZKClassModel* submodel : _submodels)
        names->addObjectsFromList(submodel->getClassDescriptionNames());
    return names;
}

ZKString* ZKClassModel::getClassnamePrefix() {
    ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKString* name : ZKEach<ZKString>(getClassDescriptionNames()))
        if (name->getLength() > 0)
            names->addObject(name);
    return names->getCount() > 0 ? ZKString::getCommonPrefixOfStrings(names) : nullptr;
}

void ZKClassModel::sortClassDescriptions() { _classDescriptions->sortUsingFunction(compareClassnames); }

void ZKClassModel::mergeClassModel(ZKClassModel* other) {
    for (ZKClassDescription* description : ZKEach<ZKClassDescription>(createSnapshot(other->getClassDescriptions()))) {
        if (ZKString* name = description->getClassname())
            removeClassDescription(getClassDescriptionForClassname(name));
        addClassDescription(ZKClassDescription::createCopy(description));
    }
    for (ZKClassModel* submodel : ZKEach<ZKClassModel>(createSnapshot(other->getSubmodels())))
        addSubmodel(submodel);
}

void ZKClassModel::registerClassDescriptions() {
    for (ZKClassDescription* description : _classDescriptions) {
        description->setClassModel(nullptr);
        if (description->getClassname())
            ZKClassDescription::registerExistingClassDescription(description);
    }
}

void ZKClassModel::adoptRegisteredClassDescriptions() {
    for (int32_t index = 0; index < _classDescriptions.getCount(); ++index) {
        ZKClassDescription* description = _classDescriptions[index];
        ZKClassDescription* registered =
            ZKClassDescription::getClassDescriptionForClassname(description->getClassname());
        if (registered)
            _classDescriptions->setObjectAtIndex(registered, index);
    }
}

// -- Submodels

void ZKClassModel::setSubmodels(ZKList* submodels) { _submodels->setList(submodels); }

void ZKClassModel::addSubmodel(ZKClassModel* submodel) {
    _submodels->addObjectIfAbsent(submodel);
    submodel->setSupermodel(this);
}

void ZKClassModel::removeSubmodel(ZKClassModel* submodel) {
    submodel->setSupermodel(nullptr);
    _submodels.remove(submodel);
}

ZKClassModel* ZKClassModel::getRootModel() { return _supermodel ? _supermodel->getRootModel() : this; }

void ZKClassModel::updateSubmodelNames() {
    ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKClassModel* submodel : _submodels)
        if (ZKString* name = submodel->getName())
            names->addObject(name);
    setSubmodelNames(names);
}

void ZKClassModel::setSubmodelNames(ZKList* names) { _submodelNames->setList(names); }

// -- Files

bool ZKClassModel::writeToFile(ZKFilePath* path) {
    ZKDictionary* root = ZKDictionary::createWithObjectsAndKeys(getClassDescriptions(), "classdescriptions"_zk,
                                                                getSubmodelNames(), "submodelnames"_zk);
    if (_userInfo)
        root->setObjectForKey(_userInfo, "userInfo"_zk);
    return ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(root, path);
}

void ZKClassModel::readFromFile(ZKFilePath* path) {
    ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    unarchiver->setDelegate(this);
    ZKObject* root = unarchiver->decodeRootObjectFromFile(path);
    unarchiver->setDelegate(nullptr);

    // The oldest files hold the list of class descriptions alone.
    ZKDictionary* entries = ZKCast<ZKDictionary>(root);
    ZKList* descriptions = entries ? entries->getObjectForKey<ZKList>("classdescriptions"_zk) : ZKCast<ZKList>(root);
    if (!areDescriptions(descriptions))
        return;
    _classDescriptions = descriptions;
    if (ZKDictionary* userInfo = entries ? entries->getObjectForKey<ZKDictionary>("userInfo"_zk) : nullptr)
        _userInfo = userInfo;
    setName(path->getLastPathComponentWithoutExtension());
    setSubmodelNames(entries ? entries->getObjectForKey<ZKList>("submodelnames"_zk) : nullptr);
    for (ZKClassDescription* description : _classDescriptions)
        description->setClassModel(this);
}

ZKObject* ZKClassModel::createObjectForEntry(ZKKeyValueUnarchiver* unarchiver, ZKDictionary* entry) {
    ZKString* objectClassname = entry->getObjectForKey<ZKString>("@isa"_zk);
    ZKString* classname = entry->getObjectForKey<ZKString>("classname"_zk);
    if (!isName(objectClassname, "ZKClassDescription"_zk) || !classname)
        return nullptr;
    ZKClassDescription* registered = ZKClassDescription::getClassDescriptionForClassname(classname);
    if (registered)
        entry->setObjectForKey(ZKString::getEmptyString(), "@isaRuntimeClass"_zk);
    return registered;
}

void ZKClassModel::willDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) {
    _savedEntry = nullptr;
    if (!entry->containsKey("@isaRuntimeClass"_zk))
        return;
    // A registered description finds nothing in its entry, and stays as it is.
    _savedEntry = ZKDictionary::createWithDictionary(entry);
    entry->removeAllObjects();
}

void ZKClassModel::didDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) {
    if (!_savedEntry)
        return;
    entry->setDictionary(_savedEntry);
    _savedEntry = nullptr;
}

// -- Renaming

void ZKClassModel::classnameDidEdit(ZKClassDescription* description, ZKString* oldName, ZKString* newName) {
    for (ZKClassDescription* own : ZKEach<ZKClassDescription>(createSnapshot(_classDescriptions))) {
        if (isName(oldName, own->getSuperClassname()))
            own->_editSuperClassname(newName);
        for (ZKRelationship* relationship : ZKEach<ZKRelationship>(own->getRelationships())) {
            if (isName(oldName, relationship->getSourceClassname()))
                relationship->_editSourceClassname(newName);
            if (isName(oldName, relationship->getDestinationClassname()))
                relationship->_editDestinationClassname(newName);
        }
    }
    postRename("ZKClassModelClassnameDidEditFromToNotification"_zk, "classDescription"_zk, description, oldName,
               newName);
}

void ZKClassModel::relationshipNameDidEdit(ZKRelationship* relationship, ZKString* oldName, ZKString* newName) {
    for (ZKClassDescription* own : ZKEach<ZKClassDescription>(createSnapshot(_classDescriptions)))
        for (ZKRelationship* inverse : ZKEach<ZKRelationship>(own->getRelationships()))
            if (isName(oldName, inverse->getNameToSource()))
                inverse->_editNameToSource(newName);
    postRename("ZKClassModelRelationshipNameDidEditFromToNotification"_zk, "relationship"_zk, relationship, oldName,
               newName);
}

void ZKClassModel::postRename(ZKString* notificationName, ZKString* subjectKey, ZKObject* subject, ZKString* oldName,
                              ZKString* newName) {
    ZKRef<ZKDictionary> userInfo = ZKNew<ZKDictionary>();
    userInfo->setObjectForKey(subject, subjectKey);
    if (oldName)
        userInfo->setObjectForKey(oldName, "oldName"_zk);
    if (newName)
        userInfo->setObjectForKey(newName, "newName"_zk);
    ZKNotificationCenter::getDefaultCenter()->postNotification(notificationName, this, userInfo, ZKPostNow);
}
