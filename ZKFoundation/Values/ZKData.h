#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <cstddef>

struct ZKMemoryHandle;

/// A buffer of bytes. They may be moved, or put out to the swap file, while nobody holds them in place: whoever reads
/// or writes them does so between `lockBytes` and `unlockBytes`, most easily through ZKLockedBytes.
class ZKData : public ZKObject {
    ZK_OBJECT(ZKData, ZKObject)
public:
    static ZKData* createWithBytes(const void* bytes, int32_t length);
    /// Filled with zeros.
    static ZKData* createWithLength(int32_t length);
    static ZKData* createWithData(ZKData* data);
    /// Null for a file that cannot be read whole.
    static ZKData* createWithContentsOfFile(ZKFilePath* path);
    /// Null when nothing could be read.
    static ZKData* createWithContentsOfURL(ZKURL* url, ZKString* userAgent);
    /// Decodes up to the first character that is not of the Base64 alphabet.
    static ZKData* createWithBase64String(ZKString* string);

    int32_t getLength();
    void* bytes();
    void lockBytes();
    void unlockBytes();

    /// Keeps the content up to the smaller length; what is new has no defined content. Locked data keeps its length.
    virtual void setLength(int32_t length);
    /// A length of 0 changes nothing.
    void setBytes(const void* bytes, int32_t length);
    void appendBytes(const void* bytes, int32_t length);
    void appendData(ZKData* data);

    /// Tells what numbers the bytes are (a ZKSwapKind), so that archives can store them big-endian; 0 for plain bytes.
    void setUserValue(int32_t elementKind) { _elementKind = elementKind; }

    bool isMutable() override;
    /// A hint for readers: changes are still possible.
    virtual void makeImmutable();

    /// Both replace the file whole or leave it as it was, and then answer false.
    bool writeToFile(ZKFilePath* path);
    bool writeToFileAtomically(ZKFilePath* path, bool atomically);

    ZKString* getBase64String();

    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    // -- For the swap file

    ZKMemoryHandle* getMemoryHandle() const { return _memory; }
    void markSwappedOut() { _isSwappedOut = true; }
    void markSwappedIn() { _isSwappedOut = false; }
    void setRegistered(bool isRegistered) { _isRegistered = isRegistered; }

protected:
    /// Bytes that somebody else owns and that this object only presents.
    void* _outsideBytes = nullptr;
    int32_t _outsideLength = 0;

private:
    /// Answers false, and changes nothing, after a fatal error.
    bool changeLength(int64_t length);
    bool reserve(int32_t length);
    uint8_t* getBlock() const;

    ZKMemoryHandle* _memory = nullptr; ///< may be larger than the length, so that small additions cost little
    int32_t _length = 0;
    int32_t _elementKind = 0;
    bool _isRegistered = false;
    bool _isSwappedOut = false;
    bool _isMutable = true;
};

/// The bytes of a data object, held in place for the rest of a block.
class ZKLockedBytes {
public:
    explicit ZKLockedBytes(ZKData* data);
    ~ZKLockedBytes() { _owner->unlockBytes(); }
    ZKLockedBytes(const ZKLockedBytes&) = delete;
    ZKLockedBytes& operator=(const ZKLockedBytes&) = delete;

    uint8_t* data() const { return _bytes; }
    size_t size() const { return _size; }
    uint8_t* begin() const { return _bytes; }
    uint8_t* end() const { return _bytes + _size; }

private:
    ZKData* _owner;
    uint8_t* _bytes = nullptr;
    size_t _size = 0;
};
