// UI documents by their names, and what a load has brought by its names.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

ZKList* searchPath() {
    static const ZKRef<ZKList>& folders = *new ZKRef<ZKList>(ZKNew<ZKList>());
    return folders;
}

// The application's own documents come last.
ZKRef<ZKList> findFolders() {
    ZKRef<ZKList> folders = ZKNew<ZKList>();
    ZKApplication* application = ZKApplication::getApplication();
    if (ZKFilePath* resources = application ? application->getResourceArchive() : nullptr)
        folders->addObject(resources);
    folders->addObjectsFromList(searchPath());
    return folders;
}

ZKFilePath* findInFolder(ZKFilePath* folder, ZKString* name) {
    ZKFilePath* path = folder->getPathToFileWithNameAndType(name, "ZKUI"_zk);
    if (path && path->isFile())
        return path;
    path = folder->getPathToFileWithName(ZKString::createWithFormat("%@.zkui", name));
    return path && path->isFile() ? path : nullptr;
}

} // namespace

// -- Documents

void ZKUIDLoader::addResourceSearchPath(ZKFilePath* path) {
    searchPath()->removeObjectIfPresent(path);
    searchPath()->addObject(path);
}

ZKFilePath* ZKUIDLoader::findUserInterfacePath(ZKString* name) {
    const ZKRef<ZKList> folders = findFolders();
    if (folders->getCount() == 0)
        ZKLog("ZKUIDLoader: not resource search path available.");
    for (int32_t index = folders->getCount(); index-- > 0;)
        if (ZKFilePath* path = findInFolder(folders->getObjectAtIndex<ZKFilePath>(index), name))
            return path;
    ZKLog("ZKUIDLoader: %s not found in the following folders:", name);
    for (ZKFilePath* folder : ZKEach<ZKFilePath>(folders))
        ZKLog("%s", folder->getPosixPath());
    return nullptr;
}

bool ZKUIDLoader::loadUserInterface(ZKString* name, ZKDictionary* nameTable) {
    ZKFilePath* path = findUserInterfacePath(name);
    return path && ZKNew<ZKUIDLoader>()->loadUserInterfaceFromPath(path, nameTable);
}

bool ZKUIDLoader::loadUserInterfaceWithOwner(ZKString* name, ZKObject* owner) {
    return loadUserInterface(name, ZKDictionary::createWithObjectsAndKeys(owner, "Files Owner"_zk));
}

ZKDictionary* ZKUIDLoader::getUserInterfaceDictionary(ZKString* name) {
    ZKAssert(name);
    ZKFilePath* path = findUserInterfacePath(name);
    return path ? ZKDictionary::createWithContentsOfFile(path) : nullptr;
}

ZKObject* ZKUIDLoader::getUserInterfaceValueForKey(ZKString* name, ZKString* key) {
    ZKAssert(name);
    ZKAssert(key);
    ZKDictionary* document = getUserInterfaceDictionary(name);
    return document ? document->getObjectForKey(key) : nullptr;
}

// -- What a load has brought

ZKList* ZKUIDLoader::getLoadedObjectsOfClass(ZKDictionary* nameTable, ZKString* classname) {
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    for (ZKObject* object : ZKEach<ZKObject>(nameTable ? nameTable->getObjects() : nullptr))
        if (object->isKindOfClassWithName(classname))
            objects->addObject(object);
    return objects.autorelease();
}

namespace {

struct Wanted {
    const char* key; ///< of the owner
    const char* classname;
    const char* name; ///< in the name table, when there are several
};

constexpr Wanted displayGroup = {"displayGroup", "ZKDisplayGroup", "DisplayGroup"};
constexpr Wanted mainWindow = {"window", "ZKWindow", "Window"};

ZKString* text(const char* constant) { return ZKString::createStaticWithConstCString(constant); }

ZKObject* findObject(const Wanted& wanted, ZKObject* owner, ZKDictionary* nameTable) {
    try {
        ZKObject* object = owner ? owner->getValueForKey(text(wanted.key)) : nullptr;
        if (object && object->isKindOfClassWithName(text(wanted.classname)))
            return object;
    } catch (ZKException*) {
        // It has none.
    }
    ZKList* objects = ZKUIDLoader::getLoadedObjectsOfClass(nameTable, text(wanted.classname));
    if (objects->getCount() < 2)
        return objects->getLastObject();
    ZKObject* object = nameTable->getObjectForKey(text(wanted.name));
    if (!object)
        ZKLog("ZKModuleView: loaded module was more than one %s, but none is connected to the file owner, nor  do we "
              "have one named '%s'",
              wanted.key, wanted.name);
    return object && object->isKindOfClassWithName(text(wanted.classname)) ? object : nullptr;
}

} // namespace

ZKDisplayGroup* ZKUIDLoader::findDisplayGroup(ZKObject* owner, ZKDictionary* nameTable) {
    return ZKCast<ZKDisplayGroup>(findObject(displayGroup, owner, nameTable));
}

ZKWindow* ZKUIDLoader::findWindow(ZKObject* owner, ZKDictionary* nameTable) {
    return ZKCast<ZKWindow>(findObject(mainWindow, owner, nameTable));
}

void ZKUIDLoader::setEditingContextOfDisplayGroups(ZKEditingContext* context, ZKDictionary* nameTable) {
    for (ZKDisplayGroup* group : ZKEach<ZKDisplayGroup>(nameTable ? nameTable->getObjects() : nullptr)) {
        if (!group->getEditingContext())
            group->setEditingContext(context);
        if (!group->getObjectProvider())
            group->setObjectProvider(context);
    }
}
