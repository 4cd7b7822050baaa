#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"

class ZKModuleViewAssoc;

/// Has a say in which module shows some objects. Its class is an object's.
class ZKModuleViewAssocDelegate {
public:
    virtual ~ZKModuleViewAssocDelegate() = default;
    /// Both may be null, as may the answer.
    virtual ZKString* getUINameForObjects(ZKModuleViewAssoc* association, ZKList* objects, ZKString* uiName) = 0;
};

/// Shows objects in a module, and chooses the module where a name is bound.
class ZKModuleViewAssoc : public ZKAssociation {
    ZK_OBJECT(ZKModuleViewAssoc, ZKAssociation)
public:
    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void subjectChanged() override;

private:
    struct Content {
        ZKRef<ZKList> objects;
        ZKRef<ZKEditingContext> context;
    };

    Content getContent();
    void updateUIName(ZKModuleView* moduleView, ZKList* objects);
    void passToNamedGroup(ZKModuleView* moduleView, ZKList* objects);

    ZKObject* _delegate = nullptr;
    ZKRef<ZKString> _displayGroupName; ///< of the one in the module that gets the objects; its own without a name
};
