#pragma once

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Archives/ZKObjectNumbers.h"

#include <deque>

/// Writes a graph of objects with every value under its key: as an XML property list, a text property list or a binary
/// graph. ZKKeyValueUnarchiver reads all three.
class ZKKeyValueArchiver : public ZKCoder {
    ZK_OBJECT(ZKKeyValueArchiver, ZKCoder)
public:
    enum OutputFormat : int32_t { XMLPropertyList = 0, TextPropertyList = 1, BinaryGraph = 2 };

    void setOutputFormat(int32_t outputFormat) { _outputFormat = outputFormat; }
    ZKData* getDataForRootObject(ZKObject* rootObject) override;
    ZKObject* getRootObjectForData(ZKData* data) override;
    virtual bool writeRootObjectToFile(ZKObject* rootObject, ZKFilePath* path);

    bool isKeyValueArchiver() override;
    void encodeBoolForKey(bool value, ZKString* key) override;
    void encodeCharForKey(char value, ZKString* key) override;
    void encodeIntForKey(int32_t value, ZKString* key) override;
    void encodeFloatForKey(float value, ZKString* key) override;
    void encodeDoubleForKey(double value, ZKString* key) override;
    void encodeRectForKey(ZKRect value, ZKString* key) override;
    void encodeSizeForKey(ZKSize value, ZKString* key) override;
    void encodePointForKey(ZKPoint value, ZKString* key) override;
    void encodeObjectForKey(ZKObject* object, ZKString* key) override;
    void encodeObjectReferenceForKey(ZKObject* object, ZKString* key) override;
    void encodeBytesForKey(const void* bytes, int32_t length, ZKString* key) override;

private:
    void setValue(ZKObject* value, ZKString* key);
    int32_t getIdOfObject(ZKObject* object);
    void addEntryForObject(int32_t id);
    bool fillNewEntries();
    void fillEntryOfObject(int32_t id);
    ZKDictionary* createDocumentForRootObject(ZKObject* rootObject);
    ZKString* getReferenceKey(ZKString* key);

    /// An object's id is its place here. It has an entry once somebody owns it.
    struct Item {
        ZKRef<ZKObject> object;
        ZKRef<ZKDictionary> entry;
        bool isFilled = false;
    };
    std::deque<Item> _items;
    ZKObjectNumbers _ids;
    ZKRef<ZKList> _entries; ///< in the order in which they were made
    ZKRef<ZKDictionary> _referenceKeys;
    ZKDictionary* _currentEntry = nullptr;
    int32_t _outputFormat = XMLPropertyList;
};
