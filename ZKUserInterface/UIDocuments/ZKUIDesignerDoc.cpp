#include "ZKUserInterface/UIDocuments/ZKUIDesignerDoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/UIDocuments/ZKUIDObjectConnection.h"

ZK_DESCRIBE(ZKUIDesignerDoc)
    .toMany<&ZKUIDesignerDoc::_rootObjects>("_rootObjects", "ZKObject")
    .toMany<&ZKUIDesignerDoc::_connections>("_connections", "ZKUIDObjectConnection")
    .toOne<&ZKUIDesignerDoc::_classModel>("_classModel", "ZKClassModel")
    .field<&ZKUIDesignerDoc::_objectNames>("_objectNames")
    .transient()
    .field<&ZKUIDesignerDoc::_objectCustomClassNames>("_objectCustomClassNames")
    .transient()
    .field<&ZKUIDesignerDoc::_objectCustomAttributes>("_objectCustomAttributes")
    .method<&ZKUIDesignerDoc::getObjects>("getObjects")
    .method<&ZKUIDesignerDoc::getRootObjects>("getRootObjects")
    .method<&ZKUIDesignerDoc::getConnections>("getConnections")
    .method<&ZKUIDesignerDoc::getClassDescriptions>("getClassDescriptions")
    .method<&ZKUIDesignerDoc::setClassDescriptions>("setClassDescriptions")
    .method<&ZKUIDesignerDoc::setRootObjects>("setRootObjects")
    .method<&ZKUIDesignerDoc::addRootObject>("addRootObject")
    .method<&ZKUIDesignerDoc::removeRootObject>("removeRootObject")
    .unannouncedMethod<&ZKUIDesignerDoc::getClassnames>("getClassnames")
    .unannouncedMethod<&ZKUIDesignerDoc::removeFromConnections>("removeFromConnections")
    .unannouncedMethod<&ZKUIDesignerDoc::_editConnectionsByAddingObject>("_editConnectionsByAddingObject")
    .unannouncedMethod<&ZKUIDesignerDoc::_editConnectionsByRemovingObject>("_editConnectionsByRemovingObject")
    .unannouncedMethod<&ZKUIDesignerDoc::_editObjectNames>("_editObjectNames")
    .unannouncedMethod<&ZKUIDesignerDoc::_editObjectCustomClassNames>("_editObjectCustomClassNames");

namespace {

ZKString* oldDescriptionsKey() { return "ZKUIDesignerDocClassDescriptions"_zk; }

} // namespace

void ZKUIDesignerDoc::initObject() {
    Inherited::initObject();
    _rootObjects = ZKNew<ZKList>();
    _classModel = ZKNew<ZKClassModel>();
    _objectNames = ZKNew<ZKDictionary>();
    _objectCustomClassNames = ZKNew<ZKDictionary>();
    _objectCustomAttributes = ZKNew<ZKDictionary>();
}

// -- What it holds

ZKList* ZKUIDesignerDoc::getObjects() { ZKNotImplemented(); }

ZKList* ZKUIDesignerDoc::getClassDescriptions() { return _classModel ? _classModel->getClassDescriptions() : nullptr; }

void ZKUIDesignerDoc::setClassDescriptions(ZKList* descriptions) {
    if (_classModel)
        _classModel->setClassDescriptions(descriptions);
}

ZKList* ZKUIDesignerDoc::getClassnames() { return _classModel ? _classModel->getClassDescriptionNames() : nullptr; }

// -- Editing

void ZKUIDesignerDoc::addRootObject(ZKObject* object) {
    recordAddition(object, "rootObjects"_zk);
    _rootObjects->addObject(object);
}

void ZKUIDesignerDoc::removeRootObject(ZKObject* object) {
    recordRemoval(object, "rootObjects"_zk);
    _rootObjects->removeObject(object);
}

void ZKUIDesignerDoc::setRootObjects(ZKList* objects) {
    recordValueEdit(objects, "rootObjects"_zk);
    _rootObjects = ZKList::createWithList(objects);
}

void ZKUIDesignerDoc::_editConnectionsByAddingObject(ZKUIDObjectConnection* connection) {
    recordAddition(connection, "connections"_zk);
    _connections.add(connection);
}

void ZKUIDesignerDoc::_editConnectionsByRemovingObject(ZKUIDObjectConnection* connection) {
    recordRemoval(connection, "connections"_zk);
    removeFromConnections(connection);
}

void ZKUIDesignerDoc::removeFromConnections(ZKUIDObjectConnection* connection) {
    connection->breakConnection();
    _connections.remove(connection);
}

void ZKUIDesignerDoc::_editObjectNames(ZKDictionary* names) {
    recordValueEdit(names, "objectNames"_zk);
    _objectNames = names;
}

void ZKUIDesignerDoc::_editObjectCustomClassNames(ZKDictionary* names) {
    recordValueEdit(names, "objectCustomClassNames"_zk);
    _objectCustomClassNames = names;
}

// -- Archives

void ZKUIDesignerDoc::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZKUIDesignerDoc"_zk, 2);
    coder->encodeObject(_rootObjects);
    coder->encodeObject(_connections);
    coder->encodeObject(_classModel);
    coder->encodeObject(_objectNames);
    coder->encodeObject(_objectCustomClassNames);
}

void ZKUIDesignerDoc::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    if (coder->getVersionForClassname("ZKUIDesignerDoc"_zk) <= 1)
        coder->decodeObject(); // all objects, once more
    _rootObjects = coder->decodeObjectOfKind<ZKList>();
    _connections = coder->decodeObjectOfKind<ZKList>();
    _classModel = coder->decodeObjectOfKind<ZKClassModel>();
    _objectNames = coder->decodeObjectOfKind<ZKDictionary>();
    _objectCustomClassNames = coder->decodeObjectOfKind<ZKDictionary>();
}

// Older documents have a list of classes in place of the model. It is complete only when everything is decoded.
void ZKUIDesignerDoc::decodeAttributesWithCoder(ZKCoder* coder) {
    Inherited::decodeAttributesWithCoder(coder);
    if (!coder->hasObjectForKey("classDescriptions"_zk) || !coder->getUserInfo())
        return;
    if (auto* descriptions = coder->decodeObjectOfKindForKey<ZKList>("classDescriptions"_zk))
        coder->getUserInfo()->setObjectForKey(descriptions, oldDescriptionsKey());
}

void ZKUIDesignerDoc::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    ZKDictionary* userInfo = coder->getUserInfo();
    if (auto* descriptions = userInfo ? userInfo->getObjectForKey<ZKList>(oldDescriptionsKey()) : nullptr)
        setClassDescriptions(descriptions);
}
