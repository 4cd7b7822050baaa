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
    ZKData* getData() const { return _data; }

    bool writeInt(int32_t value);
    bool writeFloat(float value);
    bool writeDouble(double value);
    bool writeChar(char value);
    bool writeString(ZKString* s);
    bool writeBytes(const void* bytes, int32_t length);

    /// Items that another stream has written, as they stand in its data.
    bool writeItems(const void* bytes, int32_t length) { return append(bytes, length); }
    /// Where the next item will stand in the data.
    int32_t getPosition() const { return _position; }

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
    enum class Item : char { Int = 'i', Float = 'f', Double = 'd', Char = 'c', String = '*', Bytes = 'b' };

    template <class Number>
    bool writeItem(Item item, Number value);
    template <class Number>
    bool readItem(Item item, Number* value, const char* expected);
    bool writeItemWithLength(Item item, const void* bytes, int32_t length);
    bool readLengthOfItem(Item item, int32_t* length, const char* expected);
    bool checkItem(Item item, char found, const char* expected);

    bool append(const void* bytes, int32_t length);
    bool growTo(int64_t length);
    /// Copies what stands at a distance from the present place, without moving there.
    bool peek(int32_t distance, void* bytes, int32_t length);
    void skip(int64_t length);
    int64_t getRest();
    bool isSwapped();
    void lockData();
    void unbind();

    // The data is locked as long as the stream has it.
    ZKRef<ZKData> _data;
    uint8_t* _bytes = nullptr;
    int32_t _length = 0;
    int32_t _position = 0;

    ZKRef<ZKFile> _file;
};
