/*
 * Builds a user interface from an archived document. While the unarchiver decodes the file, it
 * asks this loader, its delegate, for objects to use in place of archived ones, and reports
 * decoded ones so that their names are noted. Then the names are entered into the caller's table,
 * the connections are established, and only after that are the objects awakened and plain windows
 * localized. Two sets remember the caller's objects and shared ones, so that a failed load doesn't
 * take them apart.
 */
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/UIDocuments/ZKUIDObjectConnection.h"
#include "ZKUserInterface/UIDocuments/ZKUIDTreeCheck.h"
#include "ZKUserInterface/UIDocuments/ZKUIDesignerDoc.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKUIDLoader);

namespace {

ZKString* ownerName() { return "Files Owner"_zk; }
ZKString* objectNameKey() { return "UIDObjectName"_zk; }

/// The document's folder, and the one around it when it holds one language, with their images and other resources.
class ResourceFolders {
public:
    explicit ResourceFolders(ZKFilePath* document) {
        ZKFilePath* folder = document->getDirectory();
        // Without an application no folder is noted, so the destructor has nothing to remove and
        // doesn't touch the null pointer.
        if (!folder || !ZKApplication::getApplication())
            return;
        // For a document in "Resources/English.lproj" this adds "Resources" and then
        // "English.lproj"; in any other folder only that folder is added.
        if (folder->getPosixPath()->hasSuffix(".lproj"_zk))
            add(folder->getDirectory());
        add(folder);
    }
    ~ResourceFolders() {
        for (ZKFilePath* folder : ZKEach<ZKFilePath>(_folders))
            _application->removeResourceDirectory(folder);
    }
    // A copy would remove the same folders a second time.
    ResourceFolders(const ResourceFolders&) = delete;
    ResourceFolders& operator=(const ResourceFolders&) = delete;

private:
    void add(ZKFilePath* folder) {
        _application->addResourceDirectory(folder);
        _folders->addObject(folder);
    }

    // Both members are initialized before the constructor's body runs, which already uses them in
    // add.
    const ZKRef<ZKApplication> _application = ZKApplication::getApplication();
    const ZKRef<ZKList> _folders = ZKNew<ZKList>();
};

/// Documents that load others parse each file once.
class ParsedDocuments {
public:
    ParsedDocuments() { ZKKeyValueUnarchiver::setCachesParsedDocuments(true); }
    // Puts back the former setting instead of false: a document loaded by another one finds the
    // cache on and leaves it on, until the outermost load ends.
    ~ParsedDocuments() { ZKKeyValueUnarchiver::setCachesParsedDocuments(_wereCached); }
    ParsedDocuments(const ParsedDocuments&) = delete;
    ParsedDocuments& operator=(const ParsedDocuments&) = delete;

private:
    // Read before the constructor's body switches the cache on, or the former setting would be
    // lost.
    const bool _wereCached = ZKKeyValueUnarchiver::cachesParsedDocuments();
};

// Objects that were read in vain may hold each other.
void separate(ZKObject* object) {
    // With reference counting, objects that hold each other would never be freed. A list lets go
    // of its elements; any other object gets null in each described property that holds an object,
    // those of its superclasses included.
    if (auto* list = ZKCast<ZKList>(object))
        return list->removeAllObjects();
    for (const ZKClassTable* table = &object->getClassTable(); table; table = table->getSuperclass())
        for (const ZKPropertyEntry& property : table->getProperties())
            if (property.variable.type == '@')
                property.variable.setObject(object, nullptr);
}

} // namespace

bool ZKUIDLoader::loadUserInterfaceFromPath(ZKFilePath* path, ZKDictionary* nameTable) {
    _documentName = path->getLastPathComponentWithoutExtension();
    _nameTable = nameTable;
    _namedObjects = ZKNew<ZKDictionary>();
    _namedObjects->setUsesHashIndex(true);
    if (_nameTable)
        _nameTable->setUsesHashIndex(true); // asked about every object of the document
    const ResourceFolders folders(path);
    const ZKPoolScope pool;
    const ParsedDocuments cache;
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    // Awakening is put off to the loop below, so that objects find their names entered and their
    // connections established.
    unarchiver->setAwakesObjects(false);
    unarchiver->setDelegate(this);
    unarchiver->setUserInfo(ZKDictionary::createWithObjectsAndKeys(
        ZKNumber::createWithBool(true), "ZKCoderLoadingUserInterface"_zk, this, "ZKCoderLoadingZKUIDLoader"_zk));
    // Declared last and therefore run first when the scope ends, also by an exception, while the
    // unarchiver and its decoded objects are still there.
    const ZKScopeExit end([&] {
        unarchiver->setUserInfo(nullptr); // it holds the loader
        if (!_document)
            discardObjects(unarchiver->getDecodedObjects());
    });
    _document = decodeDocument(unarchiver, path);
    if (!_document) {
        ZKLog("ZKUIDLoader: Cannot load resource from %s", path->getPosixPath());
        return false;
    }
    enterNamedObjects();
    connectObjects();
    ZKList* objects = unarchiver->getDecodedObjects();
    for (ZKObject* object : *objects)
        object->awakeFromCoder(unarchiver);
    // Windows of a subclass are passed over here.
    for (ZKWindow* window : ZKEach<ZKWindow>(objects))
        if (window->isMemberOfClassWithName("ZKWindow"_zk))
            window->localizeWithTable(ZKLocale::getCurrentLocale(), nullptr);
    return true;
}

// Null for a file that is no UI document.
ZKUIDesignerDoc* ZKUIDLoader::decodeDocument(ZKKeyValueUnarchiver* unarchiver, ZKFilePath* path) {
    ZKObject* root = nullptr;
    try {
        root = unarchiver->decodeRootObjectFromFile(path);
    } catch (ZKException*) {
        // With nothing decoded the file was no archive at all, and null says so; the caller then
        // logs it and returns false.
        if (unarchiver->getDecodedObjects())
            throw; // it is an archive, with something in it that this program doesn't know
    }
    // The exact class is what permits the static_cast below. The tree check also has to accept the
    // decoded objects before the document is used.
    const bool isDocument = root && root->isMemberOfClassWithName("ZKUIDesignerDoc"_zk);
    return isDocument && ZKUIDTreeCheck().accepts(unarchiver->getDecodedObjects()) ? static_cast<ZKUIDesignerDoc*>(root)
                                                                                   : nullptr;
}

// Those that the caller has named stay his.
void ZKUIDLoader::enterNamedObjects() {
    for (ZKString* name : ZKEach<ZKString>(_namedObjects->getKeys())) {
        ZKObject* object = _namedObjects->getObjectForKey(name);
        // If both know a name, the caller's entry is kept and the document's object is not entered
        // under it.
        if (_nameTable && !_nameTable->containsKey(name))
            _nameTable->setObjectForKey(object, name);
        if (_controlsWindow && name->isEqual(ownerName()))
            object->setValueForKey(ZKNumber::createWithBool(true), "isControllingWindow"_zk);
    }
}

void ZKUIDLoader::connectObjects() {
    for (ZKUIDObjectConnection* connection : ZKEach<ZKUIDObjectConnection>(_document->getConnections())) {
        // A pool for each connection frees its temporary objects before the next one, so they
        // don't pile up in a large document.
        const ZKPoolScope pool;
        if (connection->needsToBeEstablished())
            connection->establishConnection();
    }
}

void ZKUIDLoader::discardObjects(ZKList* objects) {
    // The caller's objects and shared ones are in use elsewhere and must keep their properties.
    // Custom objects were made for this load and are taken apart like the rest.
    for (ZKObject* object : ZKEach<ZKObject>(objects))
        if (!_callersObjects.contains(object) && !_finishedObjects.contains(object))
            separate(object);
}

// -- Objects in the place of archived ones

namespace {

ZKObject* createCustomObject(ZKString* classname, ZKUIDLoader* loader) {
    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname(classname);
    if (!description) {
        ZKLog("Cannot create a %s. ClassDescription not loaded.", classname);
        return nullptr; // the archived class takes its place
    }
    // The new object belongs to us, so it is adopted without another retain and handed back
    // autoreleased.
    ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(description->createNewObject());
    ZKAssert(object);
    object->initWithContext(loader);
    return object.autorelease();
}

// Classes that the program has, and images of the present appearance.
ZKObject* findSharedObject(ZKDictionary* entry) {
    auto* archivedClass = entry->getObjectForKey<ZKString>("@isa"_zk);
    if (!archivedClass)
        return nullptr;
    // A class that is not loaded gives null, and the entry is then decoded like an ordinary one.
    if (archivedClass->isEqualToCString("ZKClassDescription"))
        if (auto* classname = entry->getObjectForKey<ZKString>("classname"_zk))
            return ZKClassDescription::getClassDescriptionForClassname(classname);
    if (archivedClass->isEqualToCString("ZKImage"))
        if (auto* resourceName = entry->getObjectForKey<ZKString>("resourceName"_zk))
            return ZKAppearance::getCurrentAppearance()->imageNamed(resourceName);
    return nullptr;
}

} // namespace

ZKObject* ZKUIDLoader::createObjectForEntry(ZKKeyValueUnarchiver*, ZKDictionary* entry) {
    // The order matters. An object that the caller has named comes first, so an entry for "Files
    // Owner" uses his object even if it also names a custom class. Custom classes come next, then
    // shared objects; null leaves the making to the unarchiver.
    auto* name = entry->getObjectForKey<ZKString>(objectNameKey());
    if (ZKObject* object = name && _nameTable ? _nameTable->getObjectForKey(name) : nullptr) {
        // Only spared when a load fails: unlike a shared object, it still gets the values of its
        // entry.
        _callersObjects.insert(object);
        return object;
    }
    if (auto* classname = entry->getObjectForKey<ZKString>("UIDCustomClassName"_zk))
        return createCustomObject(classname, this);
    ZKObject* object = findSharedObject(entry);
    if (object)
        _finishedObjects.insert(object);
    return object;
}

bool ZKUIDLoader::shouldDecodeObject(ZKKeyValueUnarchiver*, ZKObject* object) {
    // Shared objects are complete already, and decoding the entry into them would change them for
    // everyone who uses them.
    return !_finishedObjects.contains(object);
}

void ZKUIDLoader::didDecodeObject(ZKKeyValueUnarchiver*, ZKObject* object, ZKDictionary* entry) {
    auto* name = entry->getObjectForKey<ZKString>(objectNameKey());
    // If a name occurs twice in the document, the object decoded first keeps it.
    if (name && !_namedObjects->containsKey(name))
        _namedObjects->setObjectForKey(object, name);
}
