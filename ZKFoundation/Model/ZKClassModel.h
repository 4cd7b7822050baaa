#pragma once

#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Text/ZKString.h"

/// A named collection of class descriptions that is kept in a file of its own. Models contain other models; the class
/// registry has one for all registered classes.
class ZKClassModel : public ZKObject, public ZKKeyValueUnarchiverDelegate {
    ZK_OBJECT(ZKClassModel, ZKObject)
public:
    virtual void setName(ZKString* name) { _name = name; }
    virtual ZKString* getName() { return _name; }

    // -- Class descriptions

    virtual void setClassDescriptions(ZKList* descriptions);
    virtual ZKList* getClassDescriptions() { return _classDescriptions; }
    /// With those of the submodels, depth first.
    virtual ZKList* getAllClassDescriptions();
    /// What all class names begin with, or null.
    virtual ZKString* getClassnamePrefix();
    virtual void addClassDescription(ZKClassDescription* description);
    virtual void removeClassDescription(ZKClassDescription* description);
    virtual void _editClassDescriptions(ZKList* descriptions);

    // -- Submodels

    virtual void setSubmodels(ZKList* submodels);
    virtual ZKList* getSubmodels() { return _submodels; }
    virtual void addSubmodel(ZKClassModel* submodel);
    virtual void removeSubmodel(ZKClassModel* submodel);
    virtual void setSupermodel(ZKClassModel* supermodel) { _supermodel = supermodel; }
    virtual ZKClassModel* getSupermodel() { return _supermodel; }

    virtual void setIsEditable(bool isEditable) { _isEditable = isEditable; }
    virtual bool isEditable() { return _isEditable; }
    virtual void _editIsEditable(bool isEditable);

    // -- Files

    /// False when the file could not be written; an old file then stays as it was.
    virtual bool writeToFile(ZKFilePath* path);
    virtual void readFromFile(ZKFilePath* path);

    virtual void replaceClassDescriptions(ZKList* descriptions);
    /// Hands the own descriptions over to the class registry.
    virtual void registerClassDescriptions();
    /// Puts the registered description in place of an own one of the same name.
    virtual void adoptRegisteredClassDescriptions();
    /// Searches the whole tree that this model belongs to.
    virtual ZKClassDescription* getClassDescriptionForClassname(ZKString* name);
    virtual ZKList* getClassDescriptionNames();
    /// The own names, then those of the direct submodels.
    virtual ZKList* getAllClassDescriptionNames();
    virtual void sortClassDescriptions();
    /// Adds copies of the other model's descriptions, in place of own ones of the same name, and its submodels.
    virtual void mergeClassModel(ZKClassModel* other);
    virtual ZKClassModel* getRootModel();

    /// The names of the submodels as the model file holds them.
    virtual void updateSubmodelNames();
    virtual ZKList* getSubmodelNames() { return _submodelNames; }
    virtual void setSubmodelNames(ZKList* names);

    // -- Renaming: whoever mentions the old name follows

    virtual void classnameDidEdit(ZKClassDescription* description, ZKString* oldName, ZKString* newName);
    virtual void relationshipNameDidEdit(ZKRelationship* relationship, ZKString* oldName, ZKString* newName);

    /// Free entries that are kept with the model.
    ZKDictionary* getUserInfo();

    // While a model file is read, classes that are registered already keep their descriptions.

    ZKObject* createObjectForEntry(ZKKeyValueUnarchiver* unarchiver, ZKDictionary* entry) override;
    void willDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) override;
    void didDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) override;

    void initObject() override;
    void releaseObjects() override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    void postRename(ZKString* notificationName, ZKString* subjectKey, ZKObject* subject, ZKString* oldName,
                    ZKString* newName);

    ZKRef<ZKString> _name;
    ZKListOf<ZKClassDescription> _classDescriptions;
    ZKClassModel* _supermodel = nullptr;
    ZKListOf<ZKClassModel> _submodels;
    ZKRef<ZKList> _submodelNames;
    bool _isEditable = true;
    ZKRef<ZKDictionary> _savedEntry;
    ZKRef<ZKDictionary> _userInfo;
};
