/*
 * Finds the application's resources and picks among files that share a name. They come from the
 * "Resources" folder or, if there is none, from an archive that is opened once per process and
 * read through the same path interface. Single lookups take the first match from a list ordered by
 * precedence, while collectResources() fills a dictionary in which later files replace earlier
 * ones, so the two visit languages in opposite order. The list of files is kept after its first
 * use, so setResourcePacket() has to be called before any lookup.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

namespace {

// The packet is looked for once; what it holds is used until the process ends.
struct ResourcePacket {
    ZKRef<ZKData> data;
    ZKRef<ZKFileArchive> archive;
    // Means that opening was tried, not that it succeeded; archive tells that.
    bool isOpened = false;
};

ResourcePacket& getResourcePacket() {
    // Allocated and never deleted, so nothing is released by static destructors while the process
    // ends.
    static ResourcePacket& packet = *new ResourcePacket;
    return packet;
}

int32_t compareFileNames(ZKObject* a, ZKObject* b, void*) {
    const auto name = [](ZKObject* path) {
        return static_cast<ZKFilePath*>(path)->getLastPathComponent()->getLowercaseString();
    };
    return name(a)->compare(name(b));
}

// By name, whatever order the disk has them in: which of two files wins must not change from one machine to another.
ZKList* getFilesInFolder(ZKFilePath* folder) {
    // A null folder, a missing one and a plain file all give an empty list, so callers needn't
    // test first.
    ZKList* files = folder && folder->isDirectory() ? folder->getDirectoryContent() : nullptr;
    return files ? files->getSortedListUsingFunction(compareFileNames) : ZKNew<ZKList>().autorelease();
}

ZKFilePath* getLocaleFolder(ZKFilePath* folder, ZKString* localeName) {
    return folder->getPathToFileWithName(ZKString::createWithFormat("%s.lproj", localeName ? localeName : ""_zk));
}

ZKString* getDefaultLocaleName() {
    ZKLocale* locale = ZKLocale::getDefaultLocale();
    return locale ? locale->getName() : "English"_zk;
}

ZKString* getCurrentLocaleName() {
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    // Falls back to the default locale and from there to "English" when no locale is set.
    return locale ? locale->getName() : getDefaultLocaleName();
}

bool isOfType(ZKFilePath* path, ZKList* types) { return types->containsObject(path->getFileType()); }

bool isResource(ZKFilePath* path, ZKString* name, ZKList* types) {
    // The full file name matches whatever the types are. Without its extension the name matches
    // only if the file's type is listed, or if types is null: "Play" then finds "Play.tiff".
    if (path->getLastPathComponent()->isEqual(name))
        return true;
    return path->getLastPathComponentWithoutExtension()->isEqual(name) && (!types || isOfType(path, types));
}

} // namespace

// -- Where they are

void ZKApplication::setResourcePacket(ZKData* packet) {
    // Resets isOpened and the archive too, so the next openResourcePacket() reads the new data.
    getResourcePacket() = {};
    getResourcePacket().data = packet;
}

ZKFilePath* ZKApplication::openResourcePacket() {
    ResourcePacket& packet = getResourcePacket();
    // The flag is set before the attempt, so a packet that fails is logged once and not tried
    // again. Later calls then return null.
    if (!std::exchange(packet.isOpened, true)) {
        try {
            if (packet.data) {
                ZKRef<ZKFile> file = ZKNew<ZKFile>();
                file->setDataForReading(packet.data);
                ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
                archive->openWithFile(file, packet.data->getLength());
                // Stored only after opening has succeeded; an exception leaves the archive null.
                packet.archive = archive;
            } else if (ZKFilePath* folder = getApplicationDirectory()) {
                packet.archive = ZKFileArchive::createWithFilePath(folder->getPathToFileWithName("Resources.rrr"_zk));
            }
        } catch (ZKException* exception) {
            ZKLog("The resource packet can't be opened. %s", exception->getReason());
        }
    }
    return packet.archive ? packet.archive->getRootFilePath() : nullptr;
}

ZKFilePath* ZKApplication::getResourceArchive() {
    ZKFilePath* directory = getApplicationDirectory();
    if (!directory)
        return nullptr;
    ZKFilePath* folder = directory->getPathToFileWithName("Resources"_zk);
    if (folder->isDirectory())
        return folder;
    // The packet is touched only if the folder is missing. With neither, the path of the missing
    // folder is returned, so a result that isn't null may still not exist.
    ZKFilePath* packet = openResourcePacket();
    return packet ? packet : folder;
}

ZKFilePath* ZKApplication::getLocalizationDirectory(ZKString* localeName) {
    ZKFilePath* resources = getResourceArchive();
    return resources ? getLocaleFolder(resources, localeName) : nullptr;
}

void ZKApplication::addResourceDirectory(ZKFilePath* folder) { _resourceDirectories->addObject(folder); }
void ZKApplication::removeResourceDirectory(ZKFilePath* folder) { _resourceDirectories->removeObject(folder); }

ZKFilePath* ZKApplication::findResourcesFolder(ZKFilePath* path) {
    // The path itself counts too: "/App/Resources/English.lproj/a.png" gives "/App/Resources".
    // Without such a folder the walk ends at null.
    while (path && !path->getLastPathComponent()->isEqual("Resources"_zk))
        path = path->getDirectory();
    return path;
}

// -- Searching for one

ZKList* ZKApplication::getResourceFiles() {
    if (!_resourceFiles) {
        _resourceFiles = ZKNew<ZKList>();
        if (ZKFilePath* resources = getResourceArchive()) {
            // The order is the precedence: current language, default language, then files common
            // to all. If both languages are the same, their files are listed twice, which doesn't
            // change the first match. Subfolders aren't entered.
            _resourceFiles->addObjectsFromList(getFilesInFolder(getLocaleFolder(resources, getCurrentLocaleName())));
            _resourceFiles->addObjectsFromList(getFilesInFolder(getLocaleFolder(resources, getDefaultLocaleName())));
            _resourceFiles->addObjectsFromList(getFilesInFolder(resources));
        }
    }
    return _resourceFiles;
}

ZKFilePath* ZKApplication::findResource(ZKString* name, ZKObject* type) {
    return findResourceOfTypes(name, type ? ZKList::createWithObjects(type) : nullptr);
}

ZKFilePath* ZKApplication::findResourceOfTypes(ZKString* name, ZKList* types) { return findResourceFile(name, types); }

ZKFilePath* ZKApplication::findResourceFile(ZKString* name, ZKList* types) {
    types = ZKFileType::getFileTypesForList(types);
    name = ZKFileType::getStringByDeletingTypeExtension(name, types);
    // Added directories come before the application's own resources and can override them. They
    // are read anew on each call, unlike the kept list below.
    for (ZKFilePath* folder : ZKEach<ZKFilePath>(_resourceDirectories))
        for (ZKFilePath* path : ZKEach<ZKFilePath>(getFilesInFolder(folder)))
            if (isResource(path, name, types))
                return path;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(getResourceFiles()))
        if (isResource(path, name, types))
            return path;
    return nullptr;
}

// -- Collecting many

ZKDictionary* ZKApplication::collectResources(ZKList* types, ZKFilePath* folder, ZKList* localeNames) {
    types = ZKFileType::getFileTypesForList(types);
    ZKDictionary* resources = ZKNew<ZKDictionary>().autorelease();
    // Null types collect nothing here, whereas isResource() takes them as any type.
    if (!folder || !types || types->getCount() == 0)
        return resources;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(getFilesInFolder(folder))) {
        if (!path->isDirectory()) {
            // The key lacks the extension, so "a.png" and "a.tiff" compete for "a" and the later
            // in name order, "a.tiff", stays.
            if (isOfType(path, types))
                resources->setObjectForKey(path, path->getLastPathComponentWithoutExtension());
        } else if (!path->getLastPathComponent()->hasPathExtension("lproj"_zk)) {
            // Subfolders are flattened into the same keys and may replace what came before.
            // Language folders are left out here, as only the requested ones are merged below.
            resources->addEntriesFromDictionary(collectResources(types, path, localeNames));
        }
    }
    // The first language is the last to replace the others' files.
    for (int32_t index = localeNames ? localeNames->getCount() : 0; index-- > 0;) {
        // With German and English, index 1 merges English over the common files, then index 0
        // merges German over both. The recursive call gets no names, so it looks for no languages
        // within a language.
        ZKFilePath* localeFolder = getLocaleFolder(folder, localeNames->getObjectAtIndex<ZKString>(index));
        if (localeFolder->isDirectory())
            resources->addEntriesFromDictionary(collectResources(types, localeFolder, nullptr));
    }
    return resources;
}

ZKList* ZKApplication::getResourcesOfTypes(ZKList* types) {
    ZKList* localeNames = ZKList::createWithObjects(getCurrentLocaleName(), getDefaultLocaleName(), nullptr);
    return collectResources(types, getResourceArchive(), localeNames)->getObjects();
}

// -- Variants for this platform

ZKString* ZKApplication::getPlatformVariantName(ZKString* name) {
    return name ? ZKString::createWithFormat("%@_W32", name) : nullptr;
}

ZKString* ZKApplication::getPlatformVariantFileName(ZKString* fileName) {
    // "Main" becomes "Main_W32" and "Main.xml" becomes "Main_W32.xml". Only the last extension is
    // split off: "a.b.c" gives "a.b_W32.c".
    if (!fileName->containsCharacter('.'))
        return getPlatformVariantName(fileName);
    return ZKString::createWithFormat("%@.%@", getPlatformVariantName(fileName->getStringByDeletingPathExtension()),
                                      fileName->getPathExtension());
}

ZKFilePath* ZKApplication::getPlatformVariantPath(ZKFilePath* path) {
    ZKString* posixPath = path->getPosixPath();
    ZKString* fileName = posixPath ? posixPath->getLastPathComponent() : nullptr;
    ZKFilePath* folder = path->getDirectory();
    // Null when the path has no file name or no folder to put the variant in.
    return fileName && folder ? folder->getPathToFileWithName(getPlatformVariantFileName(fileName)) : nullptr;
}

ZKDictionary* ZKApplication::getDefaultLocaleDictionary() {
    // Each value stands before its key, and null ends the list.
    return ZKDictionary::createWithObjectsAndKeys("%M/%D/%Y"_zk, "DateFormat"_zk, "%H:%M"_zk, "TimeFormat"_zk, nullptr);
}
