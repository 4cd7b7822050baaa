#pragma once

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

#include <string>
#include <unordered_set>

/// A class as an object: registered by name, it makes instances, knows the properties of its class and remembers how
/// each key is read. Class models make descriptions of classes that exist only in a document.
class ZKClassDescription : public ZKObject {
    ZK_OBJECT(ZKClassDescription, ZKObject)
public:
    using NewObjectFunction = ZKObject* (*)();

    // -- Registry

    static ZKClassDescription* registerClassDescription(ZKString* classname, NewObjectFunction newObjectFunction,
                                                        ZKString* superClassname = nullptr);
    static void registerExistingClassDescription(ZKClassDescription* description);
    /// Null, with a line in the log, for a name that no class has.
    static ZKClassDescription* getClassDescriptionForClassname(ZKString* classname);
    static ZKList* getRegisteredClassDescriptions();
    static ZKClassModel* getGlobalClassModel();

    /// A constructed object without its set-up: the caller runs `init` or `initForDecoding`. It belongs to the caller.
    ZKObject* createNewObject();
    uint32_t getInstanceSize();

    // -- Building

    ZKString* getClassname() const { return _classname; }
    void setClassname(ZKString* classname);
    ZKString* getSuperClassname() const { return _superClassname; }
    void setSuperClassname(ZKString* superClassname);
    int32_t getVersion() const { return _version; }
    void setVersion(int32_t version) { _version = version; }
    void setNewObjectFunction(NewObjectFunction newObjectFunction);
    ZKClassModel* getClassModel() const { return _classModel; }
    void setClassModel(ZKClassModel* classModel) { _classModel = classModel; }
    bool isAttributeClass() const { return _isAttributeClass; }

    void addInstanceVariable(const ZKInstanceVariable& variable);
    void addAttribute(ZKAttribute* attribute);
    void addRelationship(ZKRelationship* relationship);
    void addActionName(ZKString* actionName);
    ZKList* getAttributes() const { return _attributes; }
    ZKList* getRelationships() const { return _relationships; }
    ZKList* getActionNames() const { return _actionNames; }
    void setAttributes(ZKList* attributes);
    void setRelationships(ZKList* relationships);
    void setActionNames(ZKList* actionNames);
    ZKList* getOutlets();
    void setOutlets(ZKList* outlets);
    /// Without factory and stored fields.
    static ZKClassDescription* createCopy(ZKClassDescription* description);

    // -- Questions; own properties are found before inherited ones

    ZKClassDescription* getSuperClassDescription();
    bool isSubclassOfClassWithName(ZKString* classname);
    /// True also for the class itself.
    bool isKindOfClass(ZKString* classname) {
        return _classname->isEqual(classname) || isSubclassOfClassWithName(classname);
    }
    ZKAttribute* getAttributeForKey(ZKString* key);
    ZKRelationship* getRelationshipForKey(ZKString* key);
    void clearRelationshipCache();
    ZKProperty* getPropertyForKey(ZKString* key);
    const ZKInstanceVariable* getInstanceVariableForKey(ZKString* key);
    /// Whether objects of the class have stored fields (`hasInstanceVariables` speaks of this object).
    bool describesInstanceVariables();
    ZKList* getAllRelationships();
    ZKList* getAllActionNames();
    ZKList* getAllRelationshipNames();
    ZKList* getAllProperties();
    /// The keys that archives hold.
    ZKList* getPersistentKeys();
    ZKObject* getPotentialValuesForKey(ZKString* key);
    ZKClassDescription* getDestinationClassDescriptionOfRelationship(ZKRelationship* relationship);
    ZKList* getOwnRelationshipsToClassDescription(ZKClassDescription* description);
    ZKList* getRelationshipsToClassDescription(ZKClassDescription* description);
    ZKRelationship* getInverseRelationshipForKey(ZKString* key);
    ZKClassDescription* getDestinationClassDescriptionForKey(ZKString* key);
    ZKClassDescription* getDestinationClassDescriptionForKeyPath(ZKString* keyPath);

    // -- Key paths

    ZKList* getPropertiesForKeyPath(ZKString* keyPath);
    bool isAttributeKeyPath(ZKString* keyPath);
    bool keyPathContainsRelationship(ZKString* keyPath);
    bool keyPathContainsToManyRelationship(ZKString* keyPath);
    ZKProperty* getLastPropertyForKeyPath(ZKString* keyPath);
    ZKString* getKeyPathToFirstRelationship(ZKString* keyPath, bool toMany);
    ZKString* getKeyPathForProperties(ZKList* properties);
    ZKString* getKeyPathRelativeToPrefix(ZKString* keyPath, ZKString* prefix);
    ZKString* getDisplayNameForKey(ZKString* key);
    ZKString* getDisplayNameForKeyPath(ZKString* keyPath);

    // -- What others remember here

    void setGetBindingForKey(ZKKeyValueGetBinding* binding, ZKString* key);
    ZKKeyValueGetBinding* getGetBindingForKey(ZKString* key);
    void addUnhandledActionName(ZKString* actionName);
    bool isUnhandledActionName(ZKString* actionName);

    // -- Undoable setters

    void _editClassname(ZKString* classname);
    void _editSuperClassname(ZKString* superClassname);
    void _editVersion(int32_t version);
    void _editIsAttributeClass(bool isAttributeClass);
    void _editAttributes(ZKList* attributes);
    void _editRelationships(ZKList* relationships);
    void _editActionNames(ZKList* actionNames);

    // -- Allocation monitor

    void addMonitoredInstance() {
        ++_instanceCount;
        ++_createdInstanceCount;
    }
    void removeMonitoredInstance() { --_instanceCount; }
    void addExtraBytes(int32_t bytes) { _extraBytes += bytes; }
    int32_t getInstanceCount() const { return _instanceCount; }
    /// Those that are gone included.
    int32_t getCreatedInstanceCount() const { return _createdInstanceCount; }
    int32_t getExtraBytes() const { return _extraBytes; }

    void initObject() override;
    void releaseObjects() override;
    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    /// Takes name, factory, stored fields and properties from the table.
    void initWithTable(const ZKClassTable& table);

    ZKRef<ZKString> _classname;
    ZKRef<ZKString> _superClassname;
    NewObjectFunction _newObjectFunction = nullptr;
    int32_t _version = 0;
    uint32_t _instanceSize = 0;
    ZKRef<ZKList> _attributes;
    ZKRef<ZKList> _relationships;
    ZKRef<ZKList> _actionNames;
    std::vector<ZKInstanceVariable> _instanceVariables;
    bool _isAttributeClass = false;
    ZKClassModel* _classModel = nullptr;
    ZKRef<ZKList> _persistentKeys;
    ZKRef<ZKClassDescription> _superClassDescription;
    ZKRef<ZKDictionary> _relationshipsByKey;
    ZKRef<ZKDictionary> _getBindingsByKey;
    ZKRef<ZKDictionary> _propertiesByKeyPath;
    std::unordered_set<std::string> _unhandledActionNames;
    std::atomic<int32_t> _instanceCount{0};
    std::atomic<int32_t> _createdInstanceCount{0};
    std::atomic<int32_t> _extraBytes{0};
};
