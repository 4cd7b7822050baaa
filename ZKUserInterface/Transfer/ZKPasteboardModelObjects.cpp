// Objects of a model are not copied: readers with the same editing context get the very objects.

#include "Platform/Shell.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

namespace {

// Four types describe one set of objects. The class names, the objects and their context are
// references that stay in the process; only the archived global ids go into the transfer data.
ZKString* classnamesType() { return "ZKObjectClassnamesPboardType"_zk; }
ZKString* referencesType() { return "ZKObjectReferencePboardType"_zk; }
ZKString* globalIDsType() { return "ZKObjectIDsPboardType"_zk; }
ZKString* contextType() { return "ZKEditingContextReferencePboardType"_zk; }

// Objects without a global id are left out, so the result may be shorter than the list, or empty.
ZKRef<ZKList> collectGlobalIDs(ZKList* objects) {
    ZKRef<ZKList> globalIDs = ZKNew<ZKList>();
    for (ZKObject* object : ZKEach<ZKObject>(objects))
        if (ZKObject* globalID = object->getGlobalID())
            globalIDs->addObject(globalID);
    return globalIDs;
}

ZKData* archive(ZKList* globalIDs) { return ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(globalIDs); }

bool isOfClass(ZKObject* object, ZKClassDescription* description) {
    // Without a description every object fits.
    return !description || object->isKindOfClassWithName(description->getClassname());
}

} // namespace

void ZKPasteboard::setModelObjects(ZKList* objects, ZKEditingContext* context) {
    const ZKRef<ZKList> classnames = ZKNew<ZKList>();
    for (ZKObject* object : ZKEach<ZKObject>(objects))
        classnames->addObjectIfAbsent(object->getClassDescription()->getClassname());
    setObjectReferenceForType(classnames, classnamesType());
    // A list of its own, holding the same objects, so the pasteboard doesn't depend on what the
    // caller does with his list later.
    setObjectReferenceForType(ZKList::createWithList(objects), referencesType());
    setDataForType(archive(collectGlobalIDs(objects)), globalIDsType());
    setObjectReferenceForType(context, contextType());
}

bool ZKPasteboard::canReadModelObjects(ZKEditingContext*, ZKClassDescription* description) {
    auto* classnames = ZKCast<ZKList>(getObjectReferenceForType(classnamesType()));
    // The class names don't leave the process, so they are missing for what another one has
    // written. Then it only counts that references or ids are there, and getModelObjects looks at
    // the objects themselves.
    if (!description || !classnames)
        return getAvailableTypeFromList(ZKList::createWithObjects(referencesType(), globalIDsType()));
    for (ZKString* classname : ZKEach<ZKString>(classnames))
        if (description->isKindOfClass(classname))
            return true;
    return false;
}

ZKList* ZKPasteboard::getModelObjects(ZKEditingContext* context, ZKClassDescription* description) {
    if (!canReadModelObjects(context, description))
        return nullptr;
    // Without class names the description stays, and isOfClass tests each object below.
    if (getObjectReferenceForType(classnamesType()))
        description = nullptr; // it was asked for just now
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    auto* references = ZKCast<ZKList>(getObjectReferenceForType(referencesType()));
    // The very objects are only for the context they were written from. Both sides may be null:
    // what was written without a context goes to a reader without one.
    if (references && getObjectReferenceForType(contextType()) == context) {
        for (ZKObject* object : *references) {
            if (!isOfClass(object, description))
                return nullptr;
            objects->addObject(object);
        }
        return objects.autorelease();
    }
    // Any other reader needs a context of his own, in which the ids are looked up.
    ZKData* data = context ? getDataForType(globalIDsType()) : nullptr;
    if (!data)
        return nullptr;
    try {
        // One failure discards the whole result: if the second of three ids is unknown in this
        // context, the answer is null and not the other two objects. An exception counts the same.
        for (ZKObject* globalID :
             ZKEach<ZKObject>(ZKCast<ZKList>(ZKNew<ZKKeyValueUnarchiver>()->getRootObjectForData(data)))) {
            ZKObject* object = context->getObjectForGlobalID(globalID);
            if (!object || !isOfClass(object, description))
                return nullptr;
            objects->addObject(object);
        }
    } catch (ZKException*) {
        return nullptr;
    }
    return objects.autorelease();
}

void ZKPasteboard::writeGlobalIDsFile(ZKList* objects) {
    const ZKRef<ZKList> globalIDs = collectGlobalIDs(objects);
    // Having an id also means that the list has a first object, which the next step relies on.
    if (globalIDs->getCount() == 0)
        return;
    ZKString* classname = objects->getFirstObject()->getClassDescription()->getClassname();
    // One object of a class Item with the id 7 gives "Item.7.gids", several give "Item.gids". The
    // class is that of the first object, even in a mixed list.
    ZKString* name = globalIDs->getCount() == 1
                         ? ZKString::createWithFormat("%@.%@.gids", classname, globalIDs->getFirstObject())
                         : ZKString::createWithFormat("%@.gids", classname);
    // Others may write to the folder for temporary files.
    ZKFilePath* folder = ZKFilePath::createWithPosixPath(
        ZKString::createWithUTF8String(platform::specialFolder(platform::SpecialFolder::caches) + "/orvo"));
    folder->createDirectoryPath();
    ZKFilePath* path = folder->getPathToFileWithName(ZKFilePath::createFileNameFromString(name));
    // The path is offered only once the file is written, so no reader is sent to a file that
    // failed.
    if (archive(globalIDs)->writeToFileAtomically(path, true))
        setObjectForType(path, "ZKPosixPathPboardType"_zk);
}
