#pragma once

#include "ZKFoundation/Archives/ZKCoder.h"

#include <string_view>
#include <unordered_map>

class ZKKeyValueUnarchiver;

/// Watches a keyed archive being read, and may put objects of its own in the place of archived ones.
class ZKKeyValueUnarchiverDelegate {
public:
    virtual ~ZKKeyValueUnarchiverDelegate() noexcept(false) = default;

    /// The object to use for this entry, or null to have it made from its class name.
    virtual ZKObject* createObjectForEntry(ZKKeyValueUnarchiver* unarchiver, ZKDictionary* entry) { return nullptr; }
    virtual void willDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) {}
    virtual void didDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) {}
};

/// Reads what ZKKeyValueArchiver writes: UI documents, appearances, class models, preferences.
class ZKKeyValueUnarchiver : public ZKCoder {
    ZK_OBJECT(ZKKeyValueUnarchiver, ZKCoder)
public:
    ZKObject* getRootObjectForData(ZKData* data) override;
    virtual ZKObject* decodeRootObjectFromFile(ZKFilePath* path);
    /// The document is a dictionary with the archived objects under "objects".
    virtual ZKObject* decodeRootObject(ZKDictionary* document);

    void setDelegate(ZKKeyValueUnarchiverDelegate* delegate) { _delegate = delegate; }
    /// Without it the caller runs `awakeFromCoder` on the decoded objects when he has connected them.
    void setAwakesObjects(bool awakesObjects) { _awakesObjects = awakesObjects; }
    ZKList* getDecodedObjects() const { return _decodedObjects; }
    /// Keeps every parsed file for the next reader, until it is switched off.
    static void setCachesParsedDocuments(bool cachesParsedDocuments);
    static bool cachesParsedDocuments();

    bool isKeyValueUnarchiver() override;
    bool decodeBoolForKey(ZKString* key) override;
    char decodeCharForKey(ZKString* key) override;
    int32_t decodeIntForKey(ZKString* key) override;
    float decodeFloatForKey(ZKString* key) override;
    double decodeDoubleForKey(ZKString* key) override;
    ZKRect decodeRectForKey(ZKString* key) override;
    ZKSize decodeSizeForKey(ZKString* key) override;
    ZKPoint decodePointForKey(ZKString* key) override;
    ZKObject* decodeObjectForKey(ZKString* key) override;
    void decodeBytesForKey(void* buffer, int32_t length, ZKString* key) override;
    const void* decodeBytesWithReturnedLengthForKey(int32_t* length, ZKString* key) override;
    bool hasObjectForKey(ZKString* key) override;
    /// Lets an object find an old key's value under its new name.
    virtual void copyValueForKeyToKey(ZKString* key, ZKString* secondKey);

private:
    /// What an entry holds under a key: a value, or the id of an object.
    struct Value {
        ZKObject* object = nullptr;
        bool isReference = false;
    };

    void createObjects(ZKList* entries);
    ZKRef<ZKObject> createObject(ZKDictionary* entry);
    void fillObject(ZKObject* object, ZKDictionary* entry);
    void setCurrentEntry(ZKDictionary* entry);
    Value findValue(ZKString* key);
    ZKNumber* getNumberForKey(ZKString* key);
    float getMemberOfKey(ZKString* key, const char* member);

    ZKRef<ZKList> _decodedObjects;
    std::unordered_map<int64_t, ZKObject*> _objectsById;
    ZKRef<ZKDictionary> _currentEntry;
    std::unordered_map<std::string_view, Value> _currentValues; ///< filled for large entries
    ZKKeyValueUnarchiverDelegate* _delegate = nullptr;
    bool _awakesObjects = true;
};
