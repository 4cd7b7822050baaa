#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A sequence of values in a data object or a file, each with a character before it that tells its type. Reads answer
/// false, and take nothing from a data object, when something else stands there.
class ZKTypedStream : public ZKObject {
    ZK_OBJECT(ZKTypedStream, ZKObject)
public:
    /// Overwrites the data from its start; without data the stream makes its own.
    ZKTypedStream* initForWritingWithData(ZKData* data);
    ZKTypedStream* initForWritingWithFile(ZKFile* file);
    ZKTypedStream* initForReadingWithData(ZKData* data);
    /// Reads from where the file stands.
    ZKTypedStream* initForReadingWithFile(ZKFile* file);
    /// Cuts the data to what was written.
    void finishWriting();
    ZKData* getData() const;

    bool writeInt(int32_t value);
    bool writeFloat(float value);
    bool writeDouble(double value);
    bool writeChar(char value);
    bool writeString(ZKString* s);
    bool writeBytes(const void* bytes, int32_t length);

    bool readInt(int32_t* value);
    bool readFloat(float* value);
    bool readDouble(double* value);
    bool readChar(char* value);
    bool readString(ZKString* s);
    /// Only an item of exactly that length is read.
    bool readBytes(void* bytes, int32_t length);
    /// The caller frees the answer with ZKFree. Null, with a length of -1, when no bytes stand there.
    void* readBytesWithReturnedLength(int32_t* length);

    void releaseObjects() override;

private:
    int32_t _position = 0;
    ZKRef<ZKData> _data;
    ZKRef<ZKFile> _file;
};
