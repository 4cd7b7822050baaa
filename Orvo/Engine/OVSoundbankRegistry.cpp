/*
 * Keeps the list of soundbanks in step with the preferences and enters their archives in the
 * source wave pool under their identifiers. Mounting first lets each soundbank follow its file,
 * then leaves out those listed again at a later place, and enters the archives that open. Changes
 * made through soundbanksDidChange are stored first and then announced, and the registry answers
 * that notification by mounting again. Lookups open archives on demand, so even a question can
 * reach the disk.
 */
#include "Orvo/Engine/OVSoundbankRegistry.h"

#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVSoundbank.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKLastingFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/System/ZKTask.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(OVSoundbankRegistry);

namespace {

/// As many as older versions could store, each under a key of its own.
constexpr int32_t legacySoundbankCount = 32;

ZKString* getRegistryKey() { return "registeredSoundbanks"_zk; }
ZKString* getChangeNotificationName() { return "OVSoundbankConfigurationChangedNotification"_zk; }

// Writes identifier and path, but the registry reads back only the path: the identifier comes from
// the file itself once it is opened.
void storeSoundbanks(const ZKListOf<OVSoundbank>& soundbanks) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    const ZKRef<ZKList> entries = ZKNew<ZKList>();
    for (OVSoundbank* soundbank : soundbanks) {
        const ZKRef<ZKDictionary> entry = ZKNew<ZKDictionary>();
        if (soundbank->getIdentifier())
            entry->setObjectForKey(soundbank->getIdentifier(), "identifier"_zk);
        if (soundbank->getSourceFilePosixPath())
            entry->setObjectForKey(soundbank->getSourceFilePosixPath(), "path"_zk);
        entries->addObject(entry);
    }
    preferences->setObjectForKey(entries, getRegistryKey());
    preferences->save();
}

OVSoundbank* findSoundbankWithPath(const ZKListOf<OVSoundbank>& soundbanks, ZKString* path) {
    for (OVSoundbank* soundbank : soundbanks)
        if (ZKObjectsAreEqual(soundbank->getSourceFilePosixPath(), path))
            return soundbank;
    return nullptr;
}

bool hasIdentifier(const OVSoundbank* soundbank, ZKString* identifier) {
    return soundbank->getIdentifier() && soundbank->getIdentifier()->isEqual(identifier);
}

ZKRef<OVSoundbank> newSoundbank(ZKString* path) {
    ZKRef<OVSoundbank> soundbank = ZKNew<OVSoundbank>();
    // The path goes through ZKFilePath and back, as it does in createSoundbankWithPath, so that
    // findSoundbankWithPath compares paths written in the same way.
    if (path && path->getLength() > 0)
        soundbank->setSourceFilePosixPath(ZKFilePath::createWithPosixPath(path)->getPosixPath());
    return soundbank;
}

} // namespace

OVSoundbankRegistry* OVSoundbankRegistry::getSharedRegistry() {
    static OVSoundbankRegistry* registry = nullptr;
    if (!registry) {
        // The static pointer owns the registry from here on. The exit handler clears it before it
        // releases the object.
        registry = ZKNew<OVSoundbankRegistry>().detach();
        ZKTask::getCurrentTask()->addExitHandler([](void*) { std::exchange(registry, nullptr)->release(); }, nullptr);
    }
    return registry;
}

// -- In the preferences

void OVSoundbankRegistry::setUpSoundbanks() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Only when the new list has never been stored. What the conversion writes is then read below
    // like any other list.
    if (preferences && !preferences->getObjectForKey(getRegistryKey()))
        convertLegacySoundbankRegistry();
    _soundbanks.removeAll();
    ZKList* entries = preferences ? ZKCast<ZKList>(preferences->getObjectForKey(getRegistryKey())) : nullptr;
    for (ZKDictionary* entry : ZKEach<ZKDictionary>(entries))
        _soundbanks.add(newSoundbank(entry->getObjectForKey<ZKString>("path"_zk)));
    mountSoundbanks();

    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // A second setup would otherwise leave the registry observing twice and mounting twice for
    // each notification.
    center->removeObserver(this);
    center->addObserver(this, getChangeNotificationName());
}

void OVSoundbankRegistry::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(getChangeNotificationName()))
        mountSoundbanks();
}

void OVSoundbankRegistry::convertLegacySoundbankRegistry() {
    ZKListOf<OVSoundbank> soundbanks;
    for (int32_t index = 0; index < legacySoundbankCount; ++index) {
        ZKString* key = ZKString::createWithFormat("OVSoundbankPath%i", index);
        auto* path = ZKCast<ZKString>(ZKPreferences::getDefaultPreferences()->getObjectForKey(key));
        if (!path || path->getLength() == 0)
            continue;
        const ZKRef<OVSoundbank> soundbank = newSoundbank(path);
        // Opened just to learn the identifier, which is stored beside the path.
        soundbank->openFileArchive();
        soundbanks.add(soundbank);
    }
    // An empty list under the new key would count as converted, and the old keys would not be
    // looked at again.
    if (soundbanks.getCount() > 0) // otherwise the settings may only be out of reach for now
        storeSoundbanks(soundbanks);
}

void OVSoundbankRegistry::writeSoundbankRegistry() { storeSoundbanks(_soundbanks); }

// -- Changes

void OVSoundbankRegistry::readStoredSoundbanks() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* entries = preferences ? ZKCast<ZKList>(preferences->getStoredObjectForKey(getRegistryKey())) : nullptr;
    if (!entries)
        return;
    const ZKRef<ZKList> soundbanks = ZKNew<ZKList>();
    for (ZKDictionary* entry : ZKEach<ZKDictionary>(entries)) {
        ZKRef<OVSoundbank> soundbank = newSoundbank(entry->getObjectForKey<ZKString>("path"_zk));
        if (OVSoundbank* known = findSoundbankWithPath(_soundbanks, soundbank->getSourceFilePosixPath()))
            soundbank = known;
        else
            soundbank->openFileArchive(); // which tells its identifier
        soundbanks->addObject(soundbank);
    }
    _soundbanks->setList(soundbanks);
}

void OVSoundbankRegistry::addSoundbank(OVSoundbank* soundbank) {
    // The whole list is written at the end, so entries stored in the meantime must be read first
    // or they would be lost.
    readStoredSoundbanks();
    // The same library may be listed at a place where its file is gone while its archive is still
    // open. Setting its own path again drops that archive, and lookups then pass it over in favour
    // of the new place.
    for (OVSoundbank* former : _soundbanks)
        if (hasIdentifier(former, soundbank->getIdentifier()) && !former->isFileThere())
            former->setSourceFilePosixPath(former->getSourceFilePosixPath()); // missing from now on
    // It goes to the end, because of two places for one library the later one is mounted.
    _soundbanks.add(soundbank);
    _newSoundbanks.add(soundbank);
    writeSoundbankRegistry();
}

void OVSoundbankRegistry::soundbanksDidChange(ZKObject* sender) {
    // Stored before it is announced, so whoever reads the stored list on the notification finds
    // the change.
    writeSoundbankRegistry();
    ZKNotificationCenter::getDefaultCenter()->postNotification(getChangeNotificationName(), sender);
}

// -- Open soundbanks

namespace {

// With the same library at 0 and 2, index 0 is listed again if both open and the file of 2 is
// still there. A former one that does not open counts as not listed again; it mounts nothing and
// may stay.
bool isListedAgainBehind(const ZKListOf<OVSoundbank>& soundbanks, int32_t index) {
    OVSoundbank* former = soundbanks[index];
    for (int32_t other = index + 1; other < soundbanks.getCount() && former->openFileArchive(); ++other)
        if (soundbanks[other]->openFileArchive() && soundbanks[other]->isFileThere() &&
            hasIdentifier(soundbanks[other], former->getIdentifier()))
            return true;
    return false;
}

} // namespace

/// A soundbank may have been away when it was added at another place, and be back at the former one, too. Phrases know
/// it by its identifier, and only one can be mounted under that. The preferences keep both: the other disk may go.
void OVSoundbankRegistry::leaveOutFormerPlaces() {
    // Begins with the last but one, since nothing stands behind the last. Going backwards, a
    // removal shifts only entries that have been checked: of three places for one library just the
    // last remains. With fewer than two soundbanks the loop does not run.
    for (int32_t index = _soundbanks.getCount() - 2; index >= 0; --index)
        if (isListedAgainBehind(_soundbanks, index))
            _soundbanks.removeAtIndex(index);
}

void OVSoundbankRegistry::mountSoundbanks() {
    // Must come before former places are left out, as following a file can change the identifier
    // that they are compared by.
    for (OVSoundbank* soundbank : _soundbanks)
        soundbank->followFile();
    leaveOutFormerPlaces();
    const ZKRef<ZKList> archives = ZKNew<ZKList>();
    for (OVSoundbank* soundbank : _soundbanks) {
        ZKFileArchive* archive = soundbank->openFileArchive();
        if (!archive)
            continue;
        // Compares objects, not identifiers: an archive that stayed open does not count, one that
        // was opened anew does. Archives that have gone leave the count alone.
        if (!_mountedArchives->containsObjectIdenticalTo(archive))
            ++_mountCount;
        archives->addObject(archive);
        SXSourceWavePool::getSharedPool()->resetArchiveEntry(archive, soundbank->getIdentifier());
    }
    // Replaced only now, since the loop compares with the archives mounted before.
    _mountedArchives = archives;
}

// Joins two counts, so a caller who compares it with an earlier value notices a change in either.
int32_t OVSoundbankRegistry::getMountCount() const { return _mountCount + ZKLastingFile::getReturnCount(); }

void OVSoundbankRegistry::lookForSoundbanks() {
    const int32_t knownMountCount = _mountCount;
    readStoredSoundbanks();
    mountSoundbanks();
    // Posts only when an archive was newly mounted. The registry may receive this itself, but
    // handleNotification mounts without posting, so it does not go round in circles.
    if (_mountCount != knownMountCount)
        ZKNotificationCenter::getDefaultCenter()->postNotification(getChangeNotificationName(), this);
}

OVSoundbank* OVSoundbankRegistry::getSoundbankWithIdentifier(ZKString* identifier) const {
    // The first in the list that opens wins. Its file may be gone by now, as an open archive is
    // enough here.
    for (OVSoundbank* soundbank : _soundbanks)
        if (soundbank->openFileArchive() && hasIdentifier(soundbank, identifier))
            return soundbank;
    return nullptr;
}

bool OVSoundbankRegistry::isRegistered(ZKString* identifier) const {
    return std::ranges::any_of(_soundbanks, [identifier](OVSoundbank* soundbank) {
        // Stricter than getSoundbankWithIdentifier: an archive can stay open after its file was
        // moved or deleted, and such a soundbank does not count as registered.
        return soundbank->openFileArchive() && hasIdentifier(soundbank, identifier) && soundbank->isFileThere();
    });
}

void OVSoundbankRegistry::reportNewerSoundbank(ZKFilePath* sxdFilePath) const {
    ZKString* identifier = SXSourceWavePool::getSharedPool()->getFileArchiveIdentifierForPath(sxdFilePath);
    // A path that belongs to no known archive gives no soundbank, and the message is then made
    // without a title.
    const OVSoundbank* soundbank = identifier ? getSoundbankWithIdentifier(identifier) : nullptr;
    ZKString* message = ZKString::createWithFormat(
        "The soundbank %@ requires a newer version of the VaspenInstrument plugin. Please update to the leatest "
        "version at %s.",
        soundbank ? soundbank->getTitle() : nullptr, "https://kestrelhorn.example");
    // The message goes out before the fatal error is handled. With OVServices it ends up in the
    // log.
    SXModelServices::get()->ask(nullptr, message, ZKList::createWithObjects("Quit"_zk));
    ZKHandleFatalError();
}

bool OVSoundbankRegistry::hasOpenableSoundbank() const {
    // Stops at the first that opens, so those behind it are not touched.
    for (OVSoundbank* soundbank : _soundbanks)
        if (soundbank->openFileArchive())
            return true;
    return false;
}
