#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"

/// What an object writes itself to and reads itself from.
///
/// A sequential coder takes values without names; they are read back in the order in which they were written. A keyed
/// coder stores each value under a key. An object asks `isKeyValueArchiver` or `isKeyValueUnarchiver` which it has.
///
/// An object that the graph owns goes through `encodeObject`; one that is only pointed at through
/// `encodeObjectReference`, and is there again only if somebody else encodes it. Decoded objects belong to the coder
/// until they are retained.
class ZKCoder : public ZKObject {
    ZK_OBJECT(ZKCoder, ZKObject)
public:
    virtual bool isKeyValueArchiver();
    virtual bool isKeyValueUnarchiver();

    // -- Values in sequence

    virtual void encodeBool(bool value);
    virtual void encodeChar(char value);
    virtual void encodeInt(int32_t value);
    virtual void encodeFloat(float value);
    virtual void encodeDouble(double value);
    virtual void encodeInt64(int64_t value);
    virtual void encodeRect(ZKRect value);
    virtual void encodeSize(ZKSize value);
    virtual void encodePoint(ZKPoint value);
    virtual void encodeObject(ZKObject* object);
    virtual void encodeObjectReference(ZKObject* object);
    virtual void encodeBytes(const void* bytes, int32_t length);

    virtual bool decodeBool();
    virtual char decodeChar();
    virtual int32_t decodeInt();
    virtual float decodeFloat();
    virtual double decodeDouble();
    virtual int64_t decodeInt64();
    virtual ZKRect decodeRect();
    virtual ZKSize decodeSize();
    virtual ZKPoint decodePoint();
    virtual ZKObject* decodeObject();
    /// The object only if it is a T; an object of another class fails the coding.
    template <class T>
    T* decodeObjectOfKind() {
        return checkedKind<T>(decodeObject());
    }
    virtual void decodeBytes(void* buffer, int32_t length);
    /// The caller frees the answer with ZKFree.
    virtual void* decodeBytesWithReturnedLength(int32_t* length);

    // -- Values by key

    virtual void encodeBoolForKey(bool value, ZKString* key);
    virtual void encodeCharForKey(char value, ZKString* key);
    virtual void encodeIntForKey(int32_t value, ZKString* key);
    virtual void encodeFloatForKey(float value, ZKString* key);
    virtual void encodeDoubleForKey(double value, ZKString* key);
    virtual void encodeRectForKey(ZKRect value, ZKString* key);
    virtual void encodeSizeForKey(ZKSize value, ZKString* key);
    virtual void encodePointForKey(ZKPoint value, ZKString* key);
    virtual void encodeObjectForKey(ZKObject* object, ZKString* key);
    virtual void encodeObjectReferenceForKey(ZKObject* object, ZKString* key);
    virtual void encodeBytesForKey(const void* bytes, int32_t length, ZKString* key);

    virtual bool decodeBoolForKey(ZKString* key);
    virtual char decodeCharForKey(ZKString* key);
    virtual int32_t decodeIntForKey(ZKString* key);
    virtual float decodeFloatForKey(ZKString* key);
    virtual double decodeDoubleForKey(ZKString* key);
    virtual ZKRect decodeRectForKey(ZKString* key);
    virtual ZKSize decodeSizeForKey(ZKString* key);
    virtual ZKPoint decodePointForKey(ZKString* key);
    virtual ZKObject* decodeObjectForKey(ZKString* key);
    template <class T>
    T* decodeObjectOfKindForKey(ZKString* key) {
        return checkedKind<T>(decodeObjectForKey(key));
    }
    virtual void decodeBytesForKey(void* buffer, int32_t length, ZKString* key);
    /// The answer belongs to the coder.
    virtual const void* decodeBytesWithReturnedLengthForKey(int32_t* length, ZKString* key);
    virtual bool hasObjectForKey(ZKString* key);

    // -- Class versions

    virtual int32_t getVersionForClassname(ZKString* classname);
    virtual void setVersionForClassname(ZKString* classname, int32_t version);

    // -- Objects that stand in for decoded ones

    virtual void setReplacementObjectForDecodedObject(ZKObject* decodedObject, ZKObject* replacement);
    virtual ZKObject* getReplacementObjectForDecodedObject(ZKObject* decodedObject);
    virtual ZKObject* getDecodedObjectForReplacementObject(ZKObject* replacement);

    // -- Why a coding failed, as a sentence for the user. Setting it makes a sequential coding fail.

    virtual void clearFailureReason();
    virtual void setFailureReason(ZKString* reason);
    virtual ZKString* getFailureReason();
    /// True once a read has failed: all that is decoded from then on is empty. Ask before a loop that the data counts.
    virtual bool hasFailed() { return getFailureReason() != nullptr; }

    /// Entries that the starter of a coding and the coded objects leave for each other.
    virtual void setUserInfo(ZKDictionary* userInfo);
    virtual ZKDictionary* getUserInfo();

    virtual ZKData* getDataForRootObject(ZKObject* rootObject);
    virtual ZKObject* getRootObjectForData(ZKData* data);

    /// Compresses what `getDataForRootObject` answers and decompresses what `getRootObjectForData` is given.
    virtual void setCompressor(ZKCompressor* compressor);
    virtual ZKCompressor* getCompressor();

    void initObject() override;

protected:
    /// Called with an object of a class that its reader cannot use.
    virtual void failForUnexpectedObject(ZKObject* object);

private:
    template <class T>
    T* checkedKind(ZKObject* object) {
        T* result = dynamic_cast<T*>(object);
        if (object && !result)
            failForUnexpectedObject(object);
        return result;
    }

    ZKRef<ZKString> _failureReason;
    ZKRef<ZKCompressor> _compressor;
    ZKRef<ZKDictionary> _userInfo;
};
