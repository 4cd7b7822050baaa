#pragma once

#include "ZKFoundation/Archives/ZKCoder.h"

#include <memory>

/// Writes a graph of objects as one flat sequence of values, each object once, and chunk files that hold such graphs
/// beside texts and numbers. ZKUnarchiver reads both.
class ZKArchiver : public ZKCoder {
    ZK_OBJECT(ZKArchiver, ZKCoder)
public:
    ZKArchiver();
    ~ZKArchiver() override;

    /// The graph below an object as data, compressed when there is a compressor; null when it could not be written.
    ZKData* getDataForRootObject(ZKObject* rootObject) override;
    ZKObject* getRootObjectForData(ZKData* data) override;
    virtual bool writeRootObjectToFile(ZKObject* rootObject, ZKFilePath* path);
    virtual bool encodeRootObject(ZKObject* rootObject, ZKTypedStream* stream);

    /// Writes a chunk file: keys of four characters, each with a text, data, a number ("VRSN") or a graph of objects.
    /// The file at the path is replaced whole, or stays as it was.
    virtual bool writeObjectsToFile(ZKDictionary* objects, ZKFilePath* path);
    /// For saves that must not lose the old file when they fail. Every save is one today.
    void setWritesSecurely(bool writesSecurely) {}
    /// The sibling that a careful save used to write first.
    virtual ZKFilePath* getSecureFilePath(ZKFilePath* path);

    void encodeBool(bool value) override;
    void encodeChar(char value) override;
    void encodeInt(int32_t value) override;
    void encodeFloat(float value) override;
    void encodeDouble(double value) override;
    void encodeRect(ZKRect value) override;
    void encodeSize(ZKSize value) override;
    void encodePoint(ZKPoint value) override;
    void encodeObject(ZKObject* object) override;
    void encodeObjectReference(ZKObject* object) override;
    void encodeBytes(const void* bytes, int32_t length) override;

    void setVersionForClassname(ZKString* classname, int32_t version) override;
    void setFailureReason(ZKString* reason) override;

private:
    struct Graph;

    ZKRef<ZKData> encodeRootObject(ZKObject* rootObject);
    ZKTypedStream* getStream();
    void checkWritten(bool isWritten);
    bool writeChunk(ZKString* key, ZKObject* value, ZKFile* file);

    std::unique_ptr<Graph> _graph;
};
