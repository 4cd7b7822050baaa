#pragma once

#include "ZKFoundation/Archives/ZKCoder.h"

#include <string_view>
#include <unordered_map>

/// Watches a keyed archive being read, and may put objects of its own in the place of archived ones.
class ZKKeyValueUnarchiverDelegate {
public:
    virtual ~ZKKeyValueUnarchiverDelegate() = default;

    /// The object to use for this entry, or null to have it made from its class name.
    virtual ZKObject* createObjectForEntry(ZKKeyValueUnarchiver* unarchiver, ZKDictionary* entry) { return nullptr; }
    /// False leaves an object that was put there as it is.
    virtual bool shouldDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object) { return true; }
    virtual void willDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) {}
    virtual void didDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) {}
};

/// Reads what ZKKeyValueArchiver writes: UI documents, appearances, class models, preferences. A document that is none
/// raises ZKCodingException; one whose objects cannot use what they find gives nothing, and `getFailureReason` says
/// why.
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
    /// As ZKUnarchiver::setAllowedClassnames.
    void setAllowedClassnames(ZKList* classnames) { _allowedClassnames = classnames; }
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
    [[noreturn]] void raise(ZKString* reason);
    template <class Parse>
    ZKDictionary* parse(Parse&& parseDocument);
    void createObjects(ZKList* entries);
    ZKRef<ZKObject> createObject(ZKDictionary* entry);
    int64_t getId(ZKObject* number);
    void fillObject(ZKObject* object, ZKDictionary* entry);
    void decodeCurrentEntry(ZKObject* object);
    bool fillObjects(ZKList* entries);
    bool finishObjects();
    void setCurrentEntry(ZKDictionary* entry);
    int32_t findKey(std::string_view name);
    ZKObject* getValue(ZKString* key);
    ZKNumber* getNumberForKey(ZKString* key);
    float getMemberOfKey(ZKString* key, const char* member);

    ZKRef<ZKDictionary> _document; ///< holds the bytes that were lent to objects
    ZKRef<ZKList> _decodedObjects;
    std::unordered_map<int64_t, ZKObject*> _objectsById;
    ZKRef<ZKDictionary> _currentEntry;
    std::unordered_map<std::string_view, int32_t> _currentKeys; ///< places in the entry, when it is a large one
    ZKRef<ZKList> _allowedClassnames;
    ZKKeyValueUnarchiverDelegate* _delegate = nullptr;
    bool _awakesObjects = true;
};
