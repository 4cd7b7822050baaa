/*
 * Keeps the catalogue of sound libraries, stores it in the preferences and makes the archive of
 * each library available to the pool of source waves. Changes follow one order: read what is
 * stored, change the shared list, set hasCatalogueChanged, and store later through
 * storeChangedSoundbanks(). Libraries are recognised by the identifier in their property list, not
 * by path, so a file that has moved is still the same library. registerArchive() opens or moves an
 * archive where needed and then posts a notification.
 */
#include "Common/Application/SoundLibrary/SXSoundbank.h"

#include "Common/Application/SoundLibrary/SXKestrelhornSoundbank.h"
#include "Common/Application/SoundLibrary/SXTarvinoxSoundbank.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/ZKFoundation.h"

#include <mutex>

ZK_DESCRIBE(SXSoundbank)
    .toOne<&SXSoundbank::_filePath>("_filePath", "ZKFilePath")
    .toOne<&SXSoundbank::_infoDictionary>("_infoDictionary", "ZKDictionary")
    .method<&SXSoundbank::getTitle>("getTitle")
    .method<&SXSoundbank::getFilePath>("getFilePath")
    .method<&SXSoundbank::getIdentifier>("getIdentifier")
    .method<&SXSoundbank::getVendorTitle>("getVendorTitle")
    .method<&SXSoundbank::getStatusDescription>("getStatusDescription");

namespace {

// True while the list in memory holds changes that are not stored yet. As long as it is,
// readStoredSoundbanks() reads nothing, as that would undo them. Storing and loading clear it.
bool hasCatalogueChanged = false;

ZKString* getPreferenceKey() { return "SXSoundbankPreferences"_zk; }

ZKString* getIdentifierIn(ZKDictionary* info) {
    return info ? info->getObjectForKey<ZKString>("identifier"_zk) : nullptr;
}

/// Null for what is no catalogue.
ZKRef<ZKList> decodeCatalogue(ZKObject* stored) {
    auto* data = ZKCast<ZKData>(stored);
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    // Whatever a stored catalogue may contain has to be named here, including a new subclass that
    // makeSoundbank() can return.
    unarchiver->setAllowedClassnames(ZKList::createWithObjects("SXSoundbank"_zk, "SXTarvinoxSoundbank"_zk,
                                                               "SXKestrelhornSoundbank"_zk, "ZKFilePath"_zk,
                                                               "ZKDictionary"_zk, "ZKList"_zk));
    auto* entries = data ? ZKCast<ZKList>(unarchiver->getRootObjectForData(data)) : nullptr;
    if (!entries)
        return nullptr;
    ZKRef<ZKList> soundbanks = ZKNew<ZKList>();
    // Entries without an identifier are dropped, since nothing could find them again.
    for (SXSoundbank* soundbank : ZKEach<SXSoundbank>(entries))
        if (soundbank->getIdentifier())
            soundbanks->addObject(soundbank);
    return soundbanks;
}

/// Null, with a line in the log, where nothing that can be read is stored.
ZKRef<ZKList> readCatalogue() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    try {
        return preferences ? decodeCatalogue(preferences->getStoredObjectForKey(getPreferenceKey())) : nullptr;
    } catch (ZKException* exception) {
        exception->log();
        return nullptr;
    }
}

// The identifier alone decides on the class, by its prefix; it must not be null. An unknown prefix
// gives the base class.
ZKRef<SXSoundbank> makeSoundbank(ZKString* identifier) {
    if (identifier->hasPrefix("com.tarvinox"_zk))
        return ZKNew<SXTarvinoxSoundbank>();
    if (identifier->hasPrefix("com.kestrelhorn"_zk))
        return ZKNew<SXKestrelhornSoundbank>();
    return ZKNew<SXSoundbank>();
}

/// Null unless the file is an archive that holds such a property list.
ZKDictionary* readDictionary(ZKFilePath* path, ZKString* pathInArchive) {
    ZKFileArchive* archive = path && path->isFile() ? ZKFileArchive::createWithFilePath(path) : nullptr;
    ZKFilePath* file = archive ? archive->getFilePathForPosixPath(pathInArchive) : nullptr;
    // A list that raises an exception is logged and then treated like a missing one, so one
    // damaged library does not stop a loop over all of them.
    try {
        return file && file->isFile() ? ZKDictionary::createWithContentsOfFile(file) : nullptr;
    } catch (ZKException* exception) {
        exception->log();
        return nullptr;
    }
}

/// A path keeps its first answer, and the file may have come or gone since.
ZKFilePath* getPresentPath(ZKFilePath* path) {
    return path ? ZKFilePath::createWithPosixPath(path->getPosixPath()) : nullptr;
}

/// Another library may have taken its place.
bool isLibraryAtPath(ZKFilePath* path, ZKString* identifier) {
    return identifier->isEqual(getIdentifierIn(SXSoundbank::readInfoDictionary(getPresentPath(path))));
}

/// For all who read from it, as if it had always been there.
void moveArchive(ZKFileArchive* archive, ZKFilePath* path) {
    // The lock is held from closing to opening, so that nobody who takes it finds the archive
    // closed in between.
    const std::lock_guard guard(*archive->getLock());
    if (archive->isOpen())
        archive->close();
    archive->openForReading(path);
}

} // namespace

// Starts with an empty dictionary, so that title and identifier can be asked for before a file is
// set.
void SXSoundbank::initObject() {
    Inherited::initObject();
    _infoDictionary = ZKNew<ZKDictionary>();
}

// -- The catalogue

ZKList* SXSoundbank::getSoundbanks() {
    // One list for the whole process, which is never released. Callers get the list itself and not
    // a copy, so what they change is the catalogue.
    static ZKList* const soundbanks = ZKNew<ZKList>().detach();
    return soundbanks;
}

SXSoundbank* SXSoundbank::getSoundbankWithIdentifier(ZKString* identifier) {
    // Without an identifier there is nothing to go through, and the result is null.
    for (SXSoundbank* soundbank : ZKEach<SXSoundbank>(identifier ? getSoundbanks() : nullptr))
        if (identifier->isEqual(soundbank->getIdentifier()))
            return soundbank;
    return nullptr;
}

SXSoundbank* SXSoundbank::getSoundbankForFilePath(ZKFilePath* path) {
    return getSoundbankWithIdentifier(getIdentifierIn(readInfoDictionary(path)));
}

/// Before the catalogue is changed: another program may have stored it since. What has changed here since then holds.
void SXSoundbank::readStoredSoundbanks() {
    const ZKRef<ZKList> stored = hasCatalogueChanged ? nullptr : readCatalogue();
    if (!stored)
        return;
    for (int32_t index = 0; index < stored->getCount(); ++index) {
        // The reference keeps the stored entry alive when the known object takes its place in the
        // list.
        const ZKRef<SXSoundbank> soundbank = stored->getObjectAtIndex<SXSoundbank>(index);
        // A library known here keeps its object and takes over the stored path and info, so
        // pointers to it stay good. With A and B here and B and C stored, the list becomes the old
        // B and a new C, and A goes.
        if (SXSoundbank* known = getSoundbankWithIdentifier(soundbank->getIdentifier())) {
            known->_filePath = soundbank->_filePath;
            known->_infoDictionary = soundbank->_infoDictionary;
            stored->setObjectAtIndex(known, index);
        }
        // Asks the list again, as the entry may have been exchanged just now.
        stored->getObjectAtIndex<SXSoundbank>(index)->registerArchive();
    }
    getSoundbanks()->setList(stored);
}

namespace {

// Posted when idle and joined by name and sender, so several calls for one library in a row lead
// to one notification.
void tellOfSounds(SXSoundbank* soundbank) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "SXSoundbankRegisteredArchiveNotification"_zk, soundbank, nullptr, ZKPostWhenIdle,
        ZKNotificationCoalescingOnName | ZKNotificationCoalescingOnSender);
}

} // namespace

SXSoundbank* SXSoundbank::addSoundbankWithFilePath(ZKFilePath* path) {
    ZKString* identifier = getIdentifierIn(readInfoDictionary(path));
    if (!identifier)
        return nullptr;
    // Has to come before the search, which might otherwise miss a library that another program has
    // added.
    readStoredSoundbanks();
    ZKRef<SXSoundbank> soundbank = getSoundbankWithIdentifier(identifier);
    const bool isNew = !soundbank;
    if (isNew) {
        soundbank = makeSoundbank(identifier);
        getSoundbanks()->addObject(soundbank);
    }
    soundbank->setFilePath(path);
    // Posts nothing if the archive is open already, which is why a new library is announced below
    // as well.
    soundbank->registerArchive();
    if (isNew)
        tellOfSounds(soundbank); // which may be open still, as it was removed a moment ago
    return soundbank;
}

void SXSoundbank::removeSoundbanks(ZKList* soundbanks) {
    // A copy, because the caller may pass the catalogue itself, which changes below while the loop
    // runs.
    const ZKRef<ZKList> removed = ZKList::createWithList(soundbanks);
    readStoredSoundbanks();
    for (SXSoundbank* soundbank : ZKEach<SXSoundbank>(removed)) {
        // Searched by identifier, as the object passed in need not be the one in the catalogue.
        if (SXSoundbank* kept = getSoundbankWithIdentifier(soundbank->getIdentifier()))
            getSoundbanks()->removeObjectIdenticalTo(kept);
        hasCatalogueChanged = true;
    }
}

bool SXSoundbank::storeChangedSoundbanks() {
    // Remembered first, because storing clears the flag.
    const bool hasChanged = hasCatalogueChanged;
    if (hasChanged)
        storeSoundbanks();
    return hasChanged;
}

void SXSoundbank::storeSoundbanks() {
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(getSoundbanks()),
                                     getPreferenceKey());
    hasCatalogueChanged = false;
}

void SXSoundbank::loadSoundbanks() {
    // Drops changes that are not stored, unlike readStoredSoundbanks(). If nothing can be read,
    // the catalogue stays empty.
    getSoundbanks()->removeAllObjects();
    hasCatalogueChanged = false;
    if (const ZKRef<ZKList> stored = readCatalogue())
        getSoundbanks()->setList(stored);
    registerArchives();
}

void SXSoundbank::registerArchives() {
    for (SXSoundbank* soundbank : ZKEach<SXSoundbank>(getSoundbanks()))
        soundbank->registerArchive();
}

void SXSoundbank::lookForSoundbanks() {
    readStoredSoundbanks();
    // Needed even after reading, which returns early when changes are waiting or nothing is
    // stored. Disks may have come in the meantime.
    registerArchives();
}

// -- Files

ZKFileType* SXSoundbank::getSoundbankFileType() {
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("Sonoptic Soundbank", "Soundbank"),
                                                  "com.tarvinox.sonoptic.soundbank"_zk, {"sbl"_zk}, {"SBLB"_zk});
    return type;
}

bool SXSoundbank::isSoundbankFile(ZKFilePath* path) {
    ZKFileType* type = path ? path->getFileType() : nullptr;
    return type &&
           (type->isEqual(getSoundbankFileType()) || type->isEqual(SXKestrelhornSoundbank::getSoundbankFileType()));
}

ZKDictionary* SXSoundbank::readInfoDictionary(ZKFilePath* path) { return readDictionary(path, "/Info.plist"_zk); }

ZKDictionary* SXSoundbank::readLocalizedInfoDictionary(ZKFilePath* path) {
    return readDictionary(path, ZKString::createWithFormat("/%@.lproj/Info.plist", ZKLocale::getSystemLanguageName()));
}

void SXSoundbank::setFilePath(ZKFilePath* path) {
    ZKDictionary* info = readInfoDictionary(path);
    // A file that cannot be read leaves path, info and flag as they were.
    if (!info)
        return;
    info->mergeEntriesFromDictionary(readLocalizedInfoDictionary(path));
    _infoDictionary = info;
    _filePath = path;
    hasCatalogueChanged = true;
}

void SXSoundbank::setFilePathAndRegister(ZKFilePath* path) {
    if (!path)
        return;
    if (!path->isEqual(_filePath)) {
        // Must come before setFilePath(). That sets the flag, after which nothing more is read,
        // and reading later could put the stored path back.
        readStoredSoundbanks();
        getSoundbanks()->addObjectIfAbsent(this);
        setFilePath(path);
    }
    registerArchive(); // its disk may have come since
}

void SXSoundbank::registerArchive() {
    // The order matters: openArchive() needs a path and an identifier, and it has effects of its
    // own, so it comes last.
    if (hasFile() && getIdentifier() && openArchive())
        tellOfSounds(this);
}

/// False when nothing is new: an open archive stays where it is as long as the library is there, too.
bool SXSoundbank::openArchive() {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // The pool may have this archive open already, perhaps at an older path.
    ZKFileArchive* open = pool->findRelocatedArchive(getIdentifier());
    if (open) {
        const bool isOwn = getIdentifier()->isEqual(pool->getIdentifierOfFileArchive(open));
        // Comparing the paths comes first and saves reading the property list from the archive.
        const bool isThere =
            _filePath->isEqual(open->getFilePath()) || isLibraryAtPath(open->getFilePath(), getIdentifier());
        // An archive that the pool lists under another identifier is left alone, as is one whose
        // library is still in its place.
        if (!isOwn || isThere)
            return false;
    }
    if (!isLibraryAtPath(_filePath, getIdentifier()))
        return false;
    if (open) {
        // The library has gone from its old place and is at the new one. The open archive is kept
        // and pointed there, so whoever holds it can go on reading.
        moveArchive(open, _filePath);
        return true;
    }
    ZKFileArchive* archive = ZKFileArchive::createWithFilePath(_filePath);
    // The entry is made after the archive could be created; otherwise the result is false and no
    // notification follows.
    if (archive)
        pool->resetArchiveEntry(archive, getIdentifier());
    return archive;
}

// -- What it says of itself

ZKString* SXSoundbank::getTitle() { return _infoDictionary->getObjectForKey<ZKString>("title"_zk); }

ZKString* SXSoundbank::getIdentifier() { return getIdentifierIn(_infoDictionary); }

ZKString* SXSoundbank::getVendorTitle() { return "Unknown"_zk; }

// Stricter than hasFile(): the file has to contain this very library, which means reading its
// property list.
bool SXSoundbank::isInPlace() { return _filePath && isLibraryAtPath(_filePath, getIdentifier()); }

bool SXSoundbank::hasFile() const {
    // The directory is tried first, and the file is asked about through a fresh path, as the
    // stored one may hold an old answer.
    return _filePath && ZKCanLookInto(_filePath->getDirectory()) && getPresentPath(_filePath)->isFile();
}

// Tells whether there is a file at the path, not whether it still holds this library.
ZKString* SXSoundbank::getStatusDescription() { return ZKLocalizedString(hasFile() ? "OK" : "not found", "Soundbank"); }
