#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class ZKUIDObjectConnection;

/// The root of a UI document: its objects at the top, what connects them, and the classes that it mentions. Only the
/// designer changes it, so that each change can be undone.
class ZKUIDesignerDoc : public ZKObject {
    ZK_OBJECT(ZKUIDesignerDoc, ZKObject)
public:
    ZKList* getRootObjects() { return _rootObjects; }
    ZKList* getConnections() { return _connections; }
    ZKClassModel* getClassModel() const { return _classModel; }
    ZKList* getObjects();
    ZKList* getClassDescriptions();
    void setClassDescriptions(ZKList* descriptions);
    ZKList* getClassnames();

    void addRootObject(ZKObject* object);
    void removeRootObject(ZKObject* object);
    void setRootObjects(ZKList* objects);
    void removeFromConnections(ZKUIDObjectConnection* connection);
    void _editConnectionsByAddingObject(ZKUIDObjectConnection* connection);
    void _editConnectionsByRemovingObject(ZKUIDObjectConnection* connection);
    void _editObjectNames(ZKDictionary* names);
    void _editObjectCustomClassNames(ZKDictionary* names);

    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void decodeAttributesWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKList> _rootObjects;
    ZKListOf<ZKUIDObjectConnection> _connections;
    ZKRef<ZKClassModel> _classModel;
    ZKRef<ZKDictionary> _objectNames;
    ZKRef<ZKDictionary> _objectCustomClassNames;
    ZKRef<ZKDictionary> _objectCustomAttributes;
};
