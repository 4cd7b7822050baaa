/*
 * Binds an icons view to one object reached through a display group and shows that object as a
 * single icon. The association makes itself the view's delegate while it is connected, so drags
 * and drops come back to the same bindings. A change of the subject flows from group to view
 * through getShownObject(). A drop flows the other way and is written through the "value" aspect,
 * after which the group is the place the new object is read from.
 */
#include "ZKUserInterface/Bindings/ZKIconsViewAssoc.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKIconsView.h"

ZK_DESCRIBE(ZKIconsViewAssoc);

ZKIconsView* ZKIconsViewAssoc::getIconsView() const { return ZKCast<ZKIconsView>(getObject()); }

ZKString* ZKIconsViewAssoc::getDisplayName() { return "IconsViews"_zk; }

bool ZKIconsViewAssoc::canBindObject(ZKObject* object) { return ZKCast<ZKIconsView>(object); }

ZKList* ZKIconsViewAssoc::getAspects() { return ZKList::createWithObjects("displayGroup"_zk, "value"_zk, "values"_zk); }

ZKList* ZKIconsViewAssoc::getAspectKinds() { return ZKList::createWithObjects(""_zk, "1"_zk, "M"_zk); }

void ZKIconsViewAssoc::establishConnection() {
    if (ZKIconsView* iconsView = getIconsView())
        iconsView->setDelegate(this);
    Inherited::establishConnection();
}

void ZKIconsViewAssoc::breakConnection() {
    const ZKRef<ZKIconsViewAssoc> self = this; // the view may hold the last reference
    // The delegate is cleared last, after the inherited part has taken the binding down.
    Inherited::breakConnection();
    if (ZKIconsView* iconsView = getIconsView())
        iconsView->setDelegate(nullptr);
}

ZKObject* ZKIconsViewAssoc::getShownObject() {
    // A bound "value" key decides alone: when its value is null the view is emptied, and the
    // selection of "displayGroup" is not shown in its place.
    if (getKeyForAspect("value"_zk))
        return getValueForAspect("value"_zk);
    ZKDisplayGroup* group = getDisplayGroupForAspect("displayGroup"_zk);
    return group ? group->getSelectedObject() : nullptr;
}

void ZKIconsViewAssoc::subjectChanged() {
    const ZKRef<ZKIconsView> iconsView = getIconsView();
    if (!iconsView)
        return;
    ZKObject* object = getShownObject();
    if (!object)
        return iconsView->showSingleItem(nullptr);
    ZKApplication* application = ZKApplication::getApplication();
    ZKImage* image = application ? application->getIconForObject(object) : nullptr;
    // A missing icon is only logged. The view still gets an item, with a null image, whereas a
    // null object gives it no item at all.
    if (!image)
        ZKLog("ZKIconsViewAssoc::subjectChanged() not image for object %s",
              object->getObjectDescription() ? object->getObjectDescription() : ""_zk);
    const ZKRef<ZKIconsViewItem> item = ZKNew<ZKIconsViewItem>();
    item->setImage(image);
    iconsView->showSingleItem(item);
}

// -- Drag and drop

ZKDisplayGroup* ZKIconsViewAssoc::getGroupForValues() {
    ZKDisplayGroup* group = getDisplayGroupForAspect("value"_zk);
    return group ? group : getDisplayGroupForAspect("displayGroup"_zk);
}

bool ZKIconsViewAssoc::writeItemToPasteboard(ZKIconsView*, ZKPasteboard* pasteboard, int32_t) {
    ZKDisplayGroup* group = getGroupForValues();
    // Both the group and its list are tested before the pasteboard is touched, so a drag that
    // can't start leaves the old contents there.
    ZKList* objects = group ? group->getSelectedObjects() : nullptr;
    if (!objects)
        return false;
    pasteboard->clearContents();
    pasteboard->setModelObjects(objects, group->getEditingContext());
    pasteboard->writeGlobalIDsFile(objects);
    return true;
}

ZKEditingContext* ZKIconsViewAssoc::getContextForDrops() {
    // The first aspect that has a display group settles the context, even if that group's context
    // is null.
    for (ZKString* aspect : {"value"_zk, "values"_zk, "displayGroup"_zk})
        if (ZKDisplayGroup* group = getDisplayGroupForAspect(aspect))
            return group->getEditingContext();
    return nullptr;
}

ZKClassDescription* ZKIconsViewAssoc::getClassForDrops() {
    // With a key path the dropped object has to fit what the path leads to, not the class of the
    // group. For a path "a.b" that is the destination class of "b". Without a key the class of the
    // "displayGroup" objects is used.
    if (ZKString* key = getKeyForAspect("value"_zk)) {
        ZKClassDescription* objectClass = getDisplayGroupForAspect("value"_zk)->getObjectClassDescription();
        return objectClass ? objectClass->getDestinationClassDescriptionForKeyPath(key) : nullptr;
    }
    ZKDisplayGroup* group = getDisplayGroupForAspect("displayGroup"_zk);
    return group ? group->getObjectClassDescription() : nullptr;
}

int32_t ZKIconsViewAssoc::validateDrop(ZKIconsView*, ZKPasteboard* pasteboard, int32_t) {
    return pasteboard->canReadModelObjects(getContextForDrops(), getClassForDrops()) ? ZKDraggingInfo::Generic
                                                                                     : ZKDraggingInfo::None;
}

bool ZKIconsViewAssoc::acceptDrop(ZKIconsView*, ZKPasteboard* pasteboard, int32_t) {
    ZKList* objects = pasteboard->getModelObjects(getContextForDrops(), getClassForDrops());
    // Exactly one object can replace the value, so none or two are refused, as is a drop without a
    // "value" key. Nothing has been changed at that point.
    if (!objects || objects->getCount() != 1 || !getKeyForAspect("value"_zk))
        return false;
    setValueForAspect(objects->getFirstObject(), "value"_zk);
    return true;
}
