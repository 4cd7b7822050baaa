#pragma once

#include "ZKFoundation/Archives/ZKCoder.h"

#include <memory>

/// Reads the graphs and chunk files that ZKArchiver writes. Bytes that are no such graph give nothing, and
/// `getFailureReason` may say why.
class ZKUnarchiver : public ZKCoder {
    ZK_OBJECT(ZKUnarchiver, ZKCoder)
public:
    ZKUnarchiver();
    ~ZKUnarchiver() override;

    ZKObject* getRootObjectForData(ZKData* data) override;
    virtual ZKObject* decodeRootObjectFromFile(ZKFilePath* path);
    virtual ZKObject* decodeRootObject(ZKTypedStream* stream);

    /// Whether this looks like a graph of objects, as opposed to a property list or a chunk file.
    virtual bool canDecodeData(ZKData* data);
    virtual bool canDecodeFile(ZKFilePath* path);
    virtual bool readFormatMarker(ZKTypedStream* stream);

    // -- Chunk files

    virtual bool isArchiveFile(ZKFilePath* path);
    virtual bool hasChunk(ZKFilePath* path, ZKString* key);
    virtual ZKObject* decodeObjectForChunk(ZKString* key, ZKFilePath* path);
    virtual ZKString* getStringForChunk(ZKString* key, ZKFilePath* path);
    virtual ZKNumber* getNumberForChunk(ZKString* key, ZKFilePath* path);
    virtual ZKData* getDataForChunk(ZKString* key, ZKFilePath* path);
    /// Leaves the file at the chunk's body and answers its length; -1 when there is no such chunk.
    int32_t findChunk(ZKString* key, ZKFile* file);

    // -- How to read

    /// Only objects of these classes and their subclasses may come out; any other makes the reading fail, and so does a
    /// list that holds itself. Without this every class may. Texts, numbers, data and collections are always allowed.
    void setAllowedClassnames(ZKList* classnames);
    /// Objects archived under one name are made as objects of another class.
    void replaceClassname(ZKString* archivedClassname, ZKString* classname);
    /// Posts "ZKCodingProgressNotification" while it reads.
    void setNotifiesProgress(bool notifiesProgress) { _notifiesProgress = notifiesProgress; }

    bool decodeBool() override;
    char decodeChar() override;
    int32_t decodeInt() override;
    float decodeFloat() override;
    double decodeDouble() override;
    ZKRect decodeRect() override;
    ZKSize decodeSize() override;
    ZKPoint decodePoint() override;
    ZKObject* decodeObject() override;
    void decodeBytes(void* buffer, int32_t length) override;
    void* decodeBytesWithReturnedLength(int32_t* length) override;

    int32_t getVersionForClassname(ZKString* classname) override;
    void setReplacementObjectForDecodedObject(ZKObject* decodedObject, ZKObject* replacement) override;
    ZKObject* getReplacementObjectForDecodedObject(ZKObject* decodedObject) override;
    ZKObject* getDecodedObjectForReplacementObject(ZKObject* replacement) override;
    void setFailureReason(ZKString* reason) override;
    bool hasFailed() override;

private:
    struct Graph;

    ZKObject* decodeData(ZKData* data);
    bool readClassTable();
    bool createObjects();
    bool decodeObjects();
    bool finishObjects();
    ZKClassDescription* _classDescriptionForClassNumber(int32_t number);
    /// These answer false.
    bool failForClass(ZKString* classname);
    bool failReading();
    bool readNumber(int32_t* number);
    void postProgress(float progress);
    ZKTypedStream* getStream();
    template <class Value>
    Value decodeItem(bool (ZKTypedStream::*read)(Value*));

    std::unique_ptr<Graph> _graph;
    ZKRef<ZKList> _allowedClassnames;
    ZKRef<ZKDictionary> _classnameSubstitutions;
    bool _notifiesProgress = false;
};
