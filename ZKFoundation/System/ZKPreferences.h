#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// The user's settings: one dictionary, kept in the registry or in a file. A change is announced to the main thread's
/// observers and stored at the next idle time, however many changes came before.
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
    ZKDictionary* loadFile(ZKFilePath* path);
    bool store();
    bool storeFile(ZKFilePath* path);

    ZKRef<ZKDictionary> _dict;  ///< null until it is first asked for
    bool _keepsOldFile = false; ///< the file could not be understood: a copy stays when a new one is written
};
