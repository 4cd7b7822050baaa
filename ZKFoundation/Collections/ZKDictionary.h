#pragma once

#include "ZKFoundation/Collections/ZKList.h"

#include <memory>

/// Objects under keys, in the order in which the keys came: the system's property list. Keys are compared with
/// `isEqual` and are strings as a rule. Retains keys and objects.
class ZKDictionary : public ZKObject {
    ZK_OBJECT(ZKDictionary, ZKObject)
public:
    ZKDictionary();
    ~ZKDictionary() override;

    // -- New dictionaries

    /// Object, key, object, key ... up to the first null.
    template <class... Objects>
    static ZKDictionary* createWithObjectsAndKeys(const Objects&... objectsAndKeys) {
        return createWithArguments({ZKAsObject(objectsAndKeys)...});
    }
    static ZKDictionary* createWithDictionary(ZKDictionary* dictionary);

    // -- Entries

    /// Asked for a class, as in `getObjectForKey<ZKList>(key)`, it answers null for an object of another one.
    template <class T = ZKObject>
    T* getObjectForKey(ZKObject* key) {
        ZKObject* object = findObjectForKey(key);
        if constexpr (std::is_same_v<T, ZKObject>)
            return object;
        else
            return dynamic_cast<T*>(object);
    }
    bool containsKey(ZKObject* key);
    /// A key that is there already keeps its place and its key object.
    void setObjectForKey(ZKObject* object, ZKObject* key);
    void removeObjectForKey(ZKObject* key);
    /// Removes every entry whose object is equal to this one.
    void removeObject(ZKObject* object);
    void removeAllObjects();

    int32_t getCount() const { return _keys->getCount(); }
    /// The keys and the objects themselves, in the same order: not to be changed by the caller.
    ZKList* getKeys() const { return _keys; }
    ZKList* getObjects() const { return _objects; }
    ZKList* getKeysForObject(ZKObject* object);

    // -- Entries found by the key object itself

    ZKObject* getObjectForIdenticalKey(ZKObject* key);
    void setObjectForIdenticalKey(ZKObject* object, ZKObject* key);
    bool containsIdenticalKey(ZKObject* key);

    // -- Other dictionaries

    void addEntriesFromDictionary(ZKDictionary* dictionary);
    /// As above, but where both have a dictionary under a key, the inner ones are merged.
    void mergeEntriesFromDictionary(ZKDictionary* dictionary);
    void setDictionary(ZKDictionary* dictionary);

    // -- Settings

    /// Finds keys by their hash: for large dictionaries.
    void setUsesHashIndex(bool usesHashIndex);
    void setAllowsNilObjects(bool allowsNilObjects);
    bool allowsNilObjects() const;

    // -- Written forms

    /// Reads XML and text alike; null when the content is neither.
    static ZKDictionary* createWithContentsOfFile(ZKFilePath* path);
    static ZKDictionary* createWithPropertyListData(ZKData* data);
    /// The same for what people write by hand, where XML with a number such as "1,5" is refused, too. The failure gets
    /// what is wrong, and in which row, if that is known.
    static ZKDictionary* createWithHandwrittenFile(ZKFilePath* path, std::string& failure);
    ZKData* getXMLPropertyListData();
    ZKData* getTextPropertyListData();
    /// For every XML text that is read from now on: whether runs of white space stay as they are.
    static void setKeepsXMLWhiteSpace(bool keepsWhiteSpace);

    /// Null when the path names no key, or what is stored there cannot be read now.
    static ZKDictionary* createWithRegistryPath(ZKString* registryPath);
    bool writeToRegistryPath(ZKString* registryPath);
    /// Stores the objects of these keys alone, and removes what has none; other programs keep the rest as they like.
    /// Where nothing is stored any more, as in a file that was damaged or deleted, all is.
    bool writeKeysToRegistryPath(ZKList* keys, ZKString* registryPath);

    // -- Object

    void initObject() override;
    bool isEqual(ZKObject* object) override;
    void setValueForKey(ZKObject* value, ZKString* key) override;
    ZKObject* getValueForKey(ZKString* key) override;
    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;

private:
    class HashIndex;

    static ZKDictionary* createWithArguments(std::initializer_list<ZKObject*> objectsAndKeys);
    ZKObject* findObjectForKey(ZKObject* key);
    int32_t getIndexOfKey(ZKObject* key);
    void setObjectForKeyAtIndex(ZKObject* object, ZKObject* key, int32_t index);
    void removeEntryAtIndex(int32_t index);

    ZKRef<ZKList> _keys;
    ZKRef<ZKList> _objects;
    std::unique_ptr<HashIndex> _hashIndex;
};
