#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

/// The user's settings: one dictionary, kept in the registry or in a file. A change is announced to the main thread's
/// observers and stored at the next idle time, however many changes came before.
///
/// Several programs may share the registry: each stores only what it has changed itself.
class ZKPreferences : public ZKObject {
    ZK_OBJECT(ZKPreferences, ZKObject)
public:
    /// Null until one of the two paths is set.
    static ZKPreferences* getDefaultPreferences();
    /// The extension chooses the form: "plist", "xml", or a binary archive for any other.
    static void setPreferencesFilePath(ZKFilePath* filePath);
    /// Comes before the file path.
    static void setRegistryPath(ZKString* registryPath);
    static ZKString* getDidChangeNotificationName();
    ZKFilePath* getPreferencesFilePath();

    /// All of them; not to be changed.
    ZKDictionary* getSettings();
    ZKObject* getObjectForKey(ZKString* key);
    /// The same, after another program may have changed it. A change of our own that is still to be stored holds.
    ZKObject* getStoredObjectForKey(ZKString* key);
    int32_t getIntForKey(ZKString* key);
    float getFloatForKey(ZKString* key);
    double getDoubleForKey(ZKString* key);
    bool getBoolForKey(ZKString* key);
    /// Null removes the entry.
    void setObjectForKey(ZKObject* object, ZKString* key);
    void setObjectForKeyIfChanged(ZKObject* object, ZKString* key);
    /// Stores at once. False, with a line in the log, when that failed; the old settings then stay where they were.
    bool save();

    void handleNotification(ZKNotification* notification) override;
    void setValueForKey(ZKObject* value, ZKString* key) override;
    ZKObject* getValueForKey(ZKString* key) override;

private:
    template <class Value>
    Value getValue(ZKString* key, Value (*read)(ZKObject* object));
    void load();
    ZKDictionary* readPlace();
    ZKDictionary* loadFile(ZKFilePath* path);
    bool readWhatWasMissed();
    void copyObjectForKey(ZKDictionary* source, ZKString* key, ZKDictionary* destination);
    bool store();
    bool storeFile(ZKFilePath* path);

    ZKRef<ZKDictionary> _dict;       ///< null until it is first asked for
    ZKListOf<ZKString> _changedKeys; ///< since it was stored
    bool _isUnread = false;          ///< what is stored could not be read: nothing takes its place until it is
    bool _keepsOldFile = false;      ///< the file could not be understood: a copy stays when a new one is written
};
