/*
 * Hands objects from a display group to a module view, and can let a bound name choose the module.
 * Each change of the subject runs the same steps: collect objects and context, switch the name,
 * load the interface if it isn't loaded, pass the objects on. The order matters, because loading
 * needs the name and a group inside the module can only be found once it is loaded.
 */
#include "ZKUserInterface/Bindings/ZKModuleViewAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Views/ZKModuleView.h"

ZK_DESCRIBE(ZKModuleViewAssoc)
    .toOne<&ZKModuleViewAssoc::_delegate>("_delegate", "ZKObject *")
    .notOwned()
    .field<&ZKModuleViewAssoc::_displayGroupName>("_displayGroupName");

ZKString* ZKModuleViewAssoc::getDisplayName() { return "ModuleView"_zk; }

bool ZKModuleViewAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKModuleView>(object); }

ZKList* ZKModuleViewAssoc::getAspects() {
    return ZKList::createWithObjects("objects"_zk, "displayGroup"_zk, "uiName"_zk);
}

ZKList* ZKModuleViewAssoc::getAspectKinds() { return ZKList::createWithObjects("1M"_zk, ""_zk, "A"_zk); }

ZKModuleViewAssoc::Content ZKModuleViewAssoc::getContent() {
    if (ZKDisplayGroup* group = getDisplayGroupForAspect("objects"_zk)) {
        ZKString* key = getKeyForAspect("objects"_zk);
        // A key may lead to a list, a single object or null. These become the list itself, a list
        // of one and an empty list. Without a key the selected objects are taken.
        ZKObject* value = key ? group->getValueForKeyPathOfSelectedObject(key) : group->getSelectedObjects();
        ZKRef<ZKList> objects = ZKCast<ZKList>(value);
        if (!objects)
            objects = value ? ZKList::createWithObjects(value) : ZKNew<ZKList>().autorelease();
        return {objects, group->getEditingContext()};
    }
    if (ZKDisplayGroup* group = getDisplayGroupForAspect("displayGroup"_zk))
        return {group->getSelectedObjects(), group->getEditingContext()};
    return {};
}

void ZKModuleViewAssoc::subjectChanged() {
    const ZKRef<ZKModuleView> moduleView = ZKCast<ZKModuleView>(getObject());
    if (!moduleView)
        return;
    const Content content = getContent();
    if (isAspectBound("uiName"_zk))
        updateUIName(moduleView, content.objects);
    // The context only matters at this moment: a module that is already loaded is not loaded again
    // when the context differs.
    if (!moduleView->isUserInterfaceLoaded())
        moduleView->loadUserInterfaceWithEditingContext(content.context);
    if (_displayGroupName && _displayGroupName->getLength() > 0)
        passToNamedGroup(moduleView, content.objects);
    else
        moduleView->setObjects(content.objects);
}

void ZKModuleViewAssoc::updateUIName(ZKModuleView* moduleView, ZKList* objects) {
    ZKDisplayGroup* group = getDisplayGroupForAspect("uiName"_zk);
    ZKObject* value = group->getValueForKeyPathOfSelectedObject(getKeyForAspect("uiName"_zk));
    ZKString* name = ZKCast<ZKString>(value);
    // A value of another class leaves the present module as it is. Null passes, since the delegate
    // may still supply a name.
    if (value && !name) {
        ZKLog("ZKModuleViewAssoc: uiName aspect should return a string");
        return;
    }
    // The delegate's answer replaces the bound name, even when it is null.
    if (auto* delegate = dynamic_cast<ZKModuleViewAssocDelegate*>(_delegate))
        name = delegate->getUINameForObjects(this, objects, name);
    // An unchanged name returns here, which keeps the loaded module. A null name never counts as
    // unchanged.
    if (name && moduleView->getUIName() && name->isEqual(moduleView->getUIName()))
        return;
    // The objects are taken away while the old name is still set, so they don't carry over to the
    // next module.
    moduleView->setObjects(nullptr);
    moduleView->setUIName(name);
}

void ZKModuleViewAssoc::passToNamedGroup(ZKModuleView* moduleView, ZKList* objects) {
    if (isAspectBound("uiName"_zk))
        ZKNotImplemented();
    // Both failures below are only logged, and the objects then reach neither a group nor the
    // view.
    ZKObject* object = moduleView->getLoadedObjectNamed(_displayGroupName);
    if (auto* group = ZKCast<ZKDisplayGroup>(object))
        group->setObjects(objects);
    else if (object)
        ZKLog("ZKModuleViewAssoc: Object named %s is not a display group.", _displayGroupName);
    else
        ZKLog("ZKModuleViewAssoc: No object named %s loaded.", _displayGroupName);
}
