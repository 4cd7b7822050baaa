/*
 * Holds settings in a dictionary that is read from the registry or a file on first use and written
 * back at idle time. A change goes into the dictionary, is noted by key in `_changedKeys` and
 * queues two notifications, one for observers and one that brings the object itself to `store`.
 * The noted keys are those not yet stored: they win over what is read again and are dropped only
 * after a successful write. Two flags protect old contents: `_isUnread` marks a place that could
 * not be read, `_keepsOldFile` a file that could not be decoded.
 */
#include "ZKFoundation/System/ZKPreferences.h"

#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKKeyValueArchiver.h"
#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <optional>

ZK_DESCRIBE(ZKPreferences);

namespace {

// Where the settings are kept; chosen when the application starts.
struct Place {
    ZKRef<ZKFilePath> filePath;
    ZKRef<ZKString> registryPath;

    static Place& get() {
        static Place* const place = new Place;
        return *place;
    }
};

ZKString* getStoreRequestName() { return "ZKPreferencesNeedsToBeStoredNotification"_zk; }

// The form of a keyed archive, or nothing where the file holds a binary one.
std::optional<ZKKeyValueArchiver::OutputFormat> getKeyedFormat(ZKFilePath* path) {
    // The extension alone decides, for reading and writing alike: "plist" gives the text form,
    // "xml" the XML form, and another or none the binary one.
    ZKString* extension = path->getFileExtension();
    if (extension && extension->isEqualToCString("plist"))
        return ZKKeyValueArchiver::TextPropertyList;
    if (extension && extension->isEqualToCString("xml"))
        return ZKKeyValueArchiver::XMLPropertyList;
    return std::nullopt;
}

ZKRef<ZKCoder> createArchiver(ZKFilePath* path) {
    const auto format = getKeyedFormat(path);
    if (!format)
        return ZKNew<ZKArchiver>();
    ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    archiver->setOutputFormat(*format);
    return archiver;
}

ZKRef<ZKCoder> createUnarchiver(ZKFilePath* path) {
    if (getKeyedFormat(path))
        return ZKNew<ZKKeyValueUnarchiver>();
    return ZKNew<ZKUnarchiver>();
}

// Null, with a line in the log, for data that holds no settings.
ZKDictionary* decode(ZKData* data, ZKCoder* unarchiver) {
    ZKString* reason = nullptr;
    try {
        if (auto* settings = ZKCast<ZKDictionary>(unarchiver->getRootObjectForData(data)))
            return settings;
        reason = unarchiver->getFailureReason();
    } catch (ZKException* exception) {
        reason = exception->getReason();
    }
    ZKLog("Preferences could not be decodeded: %s", reason);
    return nullptr;
}

// False makes `storeFile` give up, so that the old file is not overwritten without a copy.
bool keepCopy(ZKFilePath* path) {
    ZKFilePath* pathOfCopy = path->getTemporarySiblingPath(0, true);
    if (!pathOfCopy || !path->copyToPath(pathOfCopy))
        return false;
    ZKLog("The old preferences are kept at %@.", pathOfCopy->getPosixPath());
    return true;
}

// A number that only counts as equal to another one is another setting all the same: 1 is not 1.5, nor is it 1.0.
bool isSameSetting(ZKObject* first, ZKObject* second) {
    if (first == second)
        return true;
    if (!first || !second || !first->isMemberOfClassOfObject(second))
        return false;
    if (auto* number = ZKCast<ZKNumber>(first))
        return number->getType() == static_cast<ZKNumber*>(second)->getType() && number->isEqual(second);
    if (auto* list = ZKCast<ZKList>(first)) {
        auto* secondList = static_cast<ZKList*>(second);
        bool isSame = list->getCount() == secondList->getCount();
        for (int32_t index = 0; isSame && index < list->getCount(); ++index)
            isSame = isSameSetting(list->getObjectAtIndex(index), secondList->getObjectAtIndex(index));
        return isSame;
    }
    if (auto* dictionary = ZKCast<ZKDictionary>(first)) {
        auto* secondDictionary = static_cast<ZKDictionary*>(second);
        // Equal counts and a match for each key of the first are enough, in whatever order the
        // keys stand. With {a: 1, b: 2} and {a: 1, c: 2} the counts agree, but b gives null in the
        // second.
        bool isSame = dictionary->getCount() == secondDictionary->getCount();
        for (int32_t index = 0; isSame && index < dictionary->getCount(); ++index)
            isSame = isSameSetting(dictionary->getObjects()->getObjectAtIndex(index),
                                   secondDictionary->getObjectForKey(dictionary->getKeys()->getObjectAtIndex(index)));
        return isSame;
    }
    return first->isEqual(second);
}

} // namespace

// -- The shared preferences

void ZKPreferences::setPreferencesFilePath(ZKFilePath* filePath) {
    ZKAssert(filePath);
    Place::get().filePath = filePath;
}

void ZKPreferences::setRegistryPath(ZKString* registryPath) { Place::get().registryPath = registryPath; }

ZKFilePath* ZKPreferences::getPreferencesFilePath() { return Place::get().filePath; }

ZKPreferences* ZKPreferences::getDefaultPreferences() {
    // Null until one of the paths is set, so callers must be ready for it.
    if (!Place::get().filePath && !Place::get().registryPath)
        return nullptr;
    static ZKPreferences* const preferences = ZKNew<ZKPreferences>().detach(); // for the life of the process
    return preferences;
}

ZKString* ZKPreferences::getDidChangeNotificationName() { return "ZKPreferencesDidChangeNotification"_zk; }

// -- Reading

ZKDictionary* ZKPreferences::getSettings() {
    load();
    // This is the dictionary itself: what is put into it directly is neither noted as changed nor
    // announced, and `readWhatWasMissed` may replace it by another.
    return _dict;
}

ZKObject* ZKPreferences::getObjectForKey(ZKString* key) {
    ZKAssert(key);
    load();
    return _dict->getObjectForKey(key);
}

ZKObject* ZKPreferences::getStoredObjectForKey(ZKString* key) {
    ZKAssert(key);
    load();
    // With 5 in memory and 7 stored by another process, 7 is kept and returned; but a 3 set here
    // and not yet stored stays. A key that is gone from a place with other settings goes from
    // memory too.
    ZKDictionary* stored = _changedKeys.contains(key) ? nullptr : readPlace();
    if (stored && stored->getCount() > 0) // where all is lost, it is stored again
        copyObjectForKey(stored, key, _dict);
    return _dict->getObjectForKey(key);
}

// Some forms of the file hold numbers as texts.
template <class Value>
Value ZKPreferences::getValue(ZKString* key, Value (*read)(ZKObject* object)) {
    ZKObject* object = getObjectForKey(key);
    // A missing setting, or one of another kind, gives 0 or false and cannot be told from a stored
    // 0 or false.
    return ZKCast<ZKNumber>(object) || ZKCast<ZKString>(object) ? read(object) : Value();
}

int32_t ZKPreferences::getIntForKey(ZKString* key) { return getValue(key, ZKIntFromObject); }

float ZKPreferences::getFloatForKey(ZKString* key) { return getValue(key, ZKFloatFromObject); }

double ZKPreferences::getDoubleForKey(ZKString* key) { return getValue(key, ZKDoubleFromObject); }

bool ZKPreferences::getBoolForKey(ZKString* key) { return getValue(key, ZKBoolFromObject); }

ZKObject* ZKPreferences::getValueForKey(ZKString* key) { return getObjectForKey(key); }

// -- Changing

void ZKPreferences::setObjectForKey(ZKObject* object, ZKString* key) {
    ZKAssert(key);
    load();
    if (object)
        _dict->setObjectForKey(object, key);
    else
        _dict->removeObjectForKey(key);
    // Noted for a removal too, or the old value would come back when the place is read again. The
    // immutable string keeps the note right if the caller's text changes later.
    _changedKeys->addObjectIfAbsent(key->getImmutableString());

    constexpr int32_t noCoalescing = 0; // observers hear of every key
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    ZKAssertNamed(center, "ZKNotificationCenter::getDefaultCenter()");
    center->postNotification(getDidChangeNotificationName(), this,
                             ZKDictionary::createWithObjectsAndKeys(key, "key"_zk, nullptr), ZKPostWhenIdle,
                             noCoalescing);
    // Ten changes before the thread is idle give ten change notifications but one store.
    center->postNotification(getStoreRequestName(), this, nullptr, ZKPostWhenIdle, ZKNotificationCoalescingOnName);
}

void ZKPreferences::setObjectForKeyIfChanged(ZKObject* object, ZKString* key) {
    // Null against null is the same, so removing what is not there causes no notification and no
    // write.
    if (!isSameSetting(getObjectForKey(key), object))
        setObjectForKey(object, key);
}

void ZKPreferences::setValueForKey(ZKObject* value, ZKString* key) { setObjectForKey(value, key); }

void ZKPreferences::handleNotification(ZKNotification* notification) {
    ZKAssert(notification);
    ZKAssert(notification->getName());
    if (notification->getName()->isEqual(getStoreRequestName()))
        store();
}

// -- Loading and storing

void ZKPreferences::load() {
    if (_dict)
        return;
    _dict = readPlace();
    // When the place cannot be read, work goes on with an empty dictionary, and the flag keeps
    // `store` from writing that over what is there.
    _isUnread = !_dict;
    if (!_dict)
        _dict = ZKNew<ZKDictionary>();

    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    ZKAssertNamed(center, "ZKNotificationCenter::getDefaultCenter()");
    // Only requests sent by this object count. `setObjectForKey` loads first, so the observer is
    // in place before it posts a request.
    center->addObserver(this, getStoreRequestName(), this);
}

// Null when something is there and cannot be read now.
ZKDictionary* ZKPreferences::readPlace() {
    const Place& place = Place::get();
    // The registry path wins when both are set, as it does in `store`.
    if (place.registryPath)
        return ZKDictionary::createWithRegistryPath(place.registryPath);
    return place.filePath ? loadFile(place.filePath) : ZKNew<ZKDictionary>().autorelease();
}

ZKDictionary* ZKPreferences::loadFile(ZKFilePath* path) {
    if (!path->isFile())
        return ZKNew<ZKDictionary>().autorelease();
    ZKData* data = ZKData::createWithContentsOfFile(path);
    if (!data) {
        ZKLog("Cannot read preferences.");
        return nullptr;
    }
    ZKDictionary* settings = decode(data, createUnarchiver(path));
    // Contents that cannot be decoded give empty settings, not null: they do not count as unread,
    // and the next store may replace them once a copy is kept.
    _keepsOldFile = !settings;
    return settings ? settings : ZKNew<ZKDictionary>().autorelease();
}

void ZKPreferences::copyObjectForKey(ZKDictionary* source, ZKString* key, ZKDictionary* destination) {
    if (ZKObject* object = source->getObjectForKey(key))
        destination->setObjectForKey(object, key);
    else
        destination->removeObjectForKey(key);
}

// What was set meanwhile holds.
bool ZKPreferences::readWhatWasMissed() {
    const ZKRef<ZKDictionary> stored = readPlace();
    if (!stored)
        return false;
    // Stored {a: 1, b: 2, c: 3}, with a set to 5 and b removed meanwhile, becomes {a: 5, c: 3}.
    // Had the read failed, nothing would have changed, and the next store would try again.
    for (ZKString* key : _changedKeys)
        copyObjectForKey(_dict, key, stored);
    _dict = stored;
    _isUnread = false;
    return true;
}

bool ZKPreferences::save() { return store(); }

bool ZKPreferences::store() {
    const Place& place = Place::get();
    if (!_dict || (!place.registryPath && !place.filePath))
        return true;
    const bool mayStore = !_isUnread || readWhatWasMissed();
    // The registry gets the changed keys, the file the whole dictionary.
    const bool isStored =
        mayStore && (place.registryPath ? _dict->writeKeysToRegistryPath(_changedKeys, place.registryPath)
                                        : storeFile(place.filePath));
    // After a failure the keys stay noted, so the next store writes them again.
    if (isStored)
        _changedKeys.removeAll();
    else
        ZKLog("Cannot write preferences.");
    return isStored;
}

bool ZKPreferences::storeFile(ZKFilePath* path) {
    ZKRef<ZKCoder> archiver = createArchiver(path);
    ZKRef<ZKData> data = archiver->getDataForRootObject(_dict);
    if (!data) {
        ZKError("Preferences cannot be encoded: %s", archiver->getFailureReason());
        return false;
    }
    if (_keepsOldFile && path->isFile() && !keepCopy(path))
        return false;
    // Cleared before the write: if that fails, the copy is there already and the next store makes
    // no second one.
    _keepsOldFile = false;
    return data->writeToFileAtomically(path, true);
}
