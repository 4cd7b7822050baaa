#pragma once

#include "Platform/AtomicFile.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <optional>

/// An open file, or a data object that is read and written like one. Numbers are stored big-endian unless
/// `setSwapsBytes` says otherwise. Used by one thread at a time.
class ZKFile : public ZKObject {
    ZK_OBJECT(ZKFile, ZKObject)
public:
    // -- Opening. The factories answer null when the file cannot be opened; the init operations raise ZKFileException.

    static ZKFile* createForReading(ZKFilePath* filePath);
    /// Creates or empties the file. To save a document use createForReplacing.
    static ZKFile* createForWriting(ZKFilePath* filePath);
    /// Reads and writes, from the end of the file, which is created when missing.
    static ZKFile* createForAppending(ZKFilePath* filePath);
    /// For saving: what is written takes the place of the present file when `close` has answered true. Until then, and
    /// when this object goes without it, the present file stands.
    static ZKFile* createForReplacing(ZKFilePath* filePath);
    ZKFile* initForReading(ZKFilePath* filePath);
    ZKFile* initForWriting(ZKFilePath* filePath);
    ZKFile* initForAppending(ZKFilePath* filePath);
    ZKFile* initForReplacing(ZKFilePath* filePath);

    // -- Files in memory. The data stays locked, and is longer than what was written, until `synchronize` or `close`.

    void setData(ZKData* data);
    void setDataForReading(ZKData* data);
    void setDataForAppending(ZKData* data);

    /// False when something that was written could not be stored.
    virtual bool close();
    virtual ZKFilePath* getFilePath();

    /// The length says how many bytes are wanted, and then how many came. True when all came; a file in memory is
    /// content with fewer as long as there are any.
    virtual bool readBytes(void* bytes, int32_t* length);
    virtual bool writeBytes(const void* bytes, int32_t length);
    /// Hands what was written to the disk.
    virtual void synchronize();

    virtual int64_t getPosition();
    /// Answers the position there.
    virtual int64_t seekToEnd();
    virtual void seekToPosition(int64_t offset);
    /// -1 for a file in memory.
    virtual int32_t getFileHandle();

    // -- The same without the position

    virtual int64_t getLength();
    virtual bool readBytesAtPosition(int64_t position, void* bytes, int32_t* length);
    virtual bool writeBytesAtPosition(int64_t position, const void* bytes, int32_t length);
    bool truncateAtPosition(int64_t position);

    // -- Numbers

    void setSwapsBytes(int32_t swapsBytes) { _swapsBytes = swapsBytes; }
    int32_t getSwapsBytes() const { return _swapsBytes; }

    bool readChar(char* c);
    bool readShort(int16_t* s);
    bool readInt(int32_t* i);
    bool readFloat(float* f);
    bool readInt64(int64_t* i);
    bool readDouble(double* f);

    bool writeChar(char c);
    bool writeShort(int16_t s);
    bool writeInt(int32_t i);
    bool writeFloat(float f);
    bool writeInt64(int64_t i);
    bool writeDouble(double f);

    // -- Data

    /// Null when the file on the disk holds fewer bytes, or more than data can.
    ZKData* readDataOfLength(int64_t length);
    ZKData* readDataToEnd();
    bool writeData(ZKData* data);

    static int32_t getCacheBlockSize() { return 16384; }
    static int32_t getPreferredBufferSize() { return 8192; }

    void releaseObjects() override;

protected:
    virtual bool isOpen();
    /// Opens the path in that mode, or raises.
    void open(ZKFilePath* filePath, const platform::OpenMode& mode);

private:
    template <class Number>
    bool readNumber(Number* number);
    template <class Number>
    bool writeNumber(Number number);

    platform::File& getPlatformFile();
    void letGo();
    void attachData(ZKData* data);
    void detachData();
    bool growData(int64_t length);
    bool readFromData(int64_t position, void* bytes, int32_t* length);
    bool writeToData(int64_t position, const void* bytes, int32_t length);

    ZKRef<ZKFilePath> _filePath;
    int64_t _position = 0;
    int32_t _swapsBytes = 1;

    // A file in memory. The data is longer than its content while it is written.
    ZKRef<ZKData> _data;
    int64_t _dataLength = 0;
    bool _isDataLocked = false;

    // A file on the disk: one of the two.
    platform::File _file;
    std::optional<platform::AtomicFile> _replacement;
    bool _hasFailed = false;
};
