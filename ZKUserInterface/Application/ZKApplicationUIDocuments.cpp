// Windows from UI documents that show objects of the model, with a document behind them or without.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Bindings/ZKMasterSyncAssoc.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

// The caller passes an empty dictionary for the names and afterwards looks up the window's display
// group in it. A window without a title gets the name of its user interface.
ZKViewController* openWindow(ZKString* uiName, ZKDictionary* names, ZKDocument* document) {
    ZKViewController* controller = ZKViewController::openDocumentWindowFromUserInterface(uiName, names, document);
    ZKWindow* window = controller->getWindow();
    if (!window->getTitle() || window->getTitle()->getLength() == 0)
        window->setTitle(uiName);
    return controller;
}

// For contexts that care: a plain one lets everything be edited.
void nameEditableClasses(ZKEditingContext* context, ZKString* uiName) {
    ZKString* key = "namesOfEditableClasses"_zk;
    // The value is read from the user interface and set on the context under the same key.
    context->setValueForKey(ZKUIDLoader::getUserInterfaceValueForKey(uiName, key), key);
}

// The qualifier stays set on the group, so a later fetch uses it again.
void fetchObjects(ZKDisplayGroup* group, ZKQualifier* qualifier) {
    group->setFetchQualifier(qualifier);
    group->fetch();
}

// The window's group shows what the document's group has.
void showObjectsOfGroup(ZKDisplayGroup* documentGroup, ZKDisplayGroup* windowGroup) {
    const ZKRef<ZKMasterSyncAssoc> association = ZKNew<ZKMasterSyncAssoc>();
    association->setObject(windowGroup);
    association->bindAspectToKeyOfDisplayGroup("displayGroup"_zk, nullptr, documentGroup);
    // Comes last, as both groups have to be in place before the connection is made.
    association->establishConnection();
}

} // namespace

bool ZKApplication::openWindowWithQualifier(ZKQualifier* qualifier, ZKString* uiName) {
    if (!uiName) {
        ZKLog("ZKApplication::openDocumentWithQualifier() should be implemented for uiName==0 by concrete subclasses");
        return false;
    }
    const ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
    ZKViewController* controller = openWindow(uiName, names, nullptr);
    ZKDisplayGroup* group = ZKUIDLoader::findDisplayGroup(this, names);
    // A given qualifier wins over the one the group brings along. With neither, nothing is fetched
    // and the window opens as it is. A missing group is no failure either: the result is still
    // true.
    if (group && (qualifier || group->getFetchQualifier()))
        fetchObjects(group, qualifier ? qualifier : group->getFetchQualifier());
    // Shown only after the fetch, so that the objects are there when the window appears.
    controller->showWindow();
    return true;
}

// The document is not among the open ones yet.
ZKDocument* ZKApplication::createDocumentWithWindow(ZKClassDescription* description, ZKString* uiName) {
    // Builds the document in a fixed order: its group, the editable classes, the window, then the
    // connection between the two groups. Callers fill the document and add it to the open ones
    // themselves. Null means that createNewDocument() gave none.
    ZKDocument* document = createNewDocument();
    if (!document)
        return nullptr;
    // Callers use the document's group without a test, so one is supplied here if it is missing.
    if (!document->getDisplayGroup())
        document->setDisplayGroup(ZKNew<ZKDisplayGroup>());
    // Done before the window is opened, so the context knows the classes by the time the user
    // interface is loaded.
    if (ZKEditingContext* context = document->getEditingContext())
        nameEditableClasses(context, uiName);
    const ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
    document->addWindowController(openWindow(uiName, names, document));
    ZKDisplayGroup* documentGroup = document->getDisplayGroup();
    ZKDisplayGroup* windowGroup = ZKUIDLoader::findDisplayGroup(this, names);
    // The caller's description wins; the window's group supplies one only if none was given. It is
    // set before the groups are connected.
    if (!description && windowGroup)
        description = windowGroup->getObjectClassDescription();
    if (description)
        documentGroup->setObjectClassDescription(description);
    if (windowGroup)
        showObjectsOfGroup(documentGroup, windowGroup);
    return document;
}

bool ZKApplication::openDocumentWithQualifier(ZKClassDescription* description, ZKQualifier* qualifier,
                                              ZKString* uiName) {
    if (!uiName) {
        ZKLog("ZKApplication::openDocumentWithQualifier() should be implemented for uiName==0 by concrete subclasses");
        return false;
    }
    ZKDocument* document = createDocumentWithWindow(description, uiName);
    if (!document)
        return false;
    // Without a qualifier the document opens without a fetch. The document's own group fetches,
    // and the window shows the result through the connection made earlier.
    if (qualifier)
        fetchObjects(document->getDisplayGroup(), qualifier);
    // Last, so that the document joins the open ones only once its window and objects are in
    // place.
    addDocument(document);
    return true;
}

ZKDocument* ZKApplication::openDocumentWithRootObjects(ZKList* rootObjects, ZKString* uiName) {
    ZKAssert(rootObjects);
    // An empty list is refused just like null: at least one root object is required.
    ZKAssert(rootObjects->getCount());
    if (!uiName) {
        ZKLog(
            "ZKApplication::openDocumentWithRootObjects() should be implemented for uiName==0 by concrete subclasses");
        return nullptr;
    }
    ZKDocument* document = createDocumentWithWindow(nullptr, uiName);
    if (!document)
        return nullptr;
    // The objects enter the editing context before the group shows them. A document without a
    // context skips this and just displays them.
    if (ZKEditingContext* context = document->getEditingContext())
        context->insertObjectsIfNeeded(rootObjects);
    // Set on the document's group, not the window's, which follows through the connection made in
    // createDocumentWithWindow().
    document->getDisplayGroup()->setObjects(rootObjects);
    document->getDisplayGroup()->warnUnlessItKeepsGlobalIDs(uiName);
    addDocument(document);
    return document;
}
