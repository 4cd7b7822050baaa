/*
 * Gives the default behaviour of a coder, from which a subclass such as ZKArchiver overrides what
 * it supports. Operations come in two families, values in sequence and values under a key. A
 * missing sequential operation is logged and yields an empty result, while a missing keyed one, or
 * a missing conversion of a whole graph, raises a ZKCodingException. Beside these defaults the
 * coder holds a failure reason, a compressor and a user info dictionary, which subclasses share
 * through the accessors.
 */
#include "ZKFoundation/Archives/ZKCoder.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKCompressor.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

ZK_DESCRIBE(ZKCoder);

namespace {

void logMissing(ZKCoder* coder, const char* operation) {
    ZKLog("%s() not implemented by %s", operation, coder->getClassTable().getName());
}

// Being noreturn, it lets the keyed decoders below end without a return statement although they
// have a result type.
[[noreturn]] void raiseMissing(ZKCoder* coder, const char* operation) {
    ZKRaiseException("ZKCodingException", "%s() not implemented by %@.", operation, coder->getShortDescription());
}

} // namespace

void ZKCoder::initObject() {
    Inherited::initObject();
    // Made here so that getUserInfo has a dictionary to give before anyone calls setUserInfo.
    _userInfo = ZKNew<ZKDictionary>();
}

// The answer is fixed, not derived from what is overridden: a subclass that takes values by key
// has to override this along with the methods for keys.
bool ZKCoder::isKeyValueArchiver() { return false; }

bool ZKCoder::isKeyValueUnarchiver() { return false; }

// -- A coder that does not take values in sequence says so in the log and goes on.

void ZKCoder::encodeBool(bool value) { logMissing(this, "encodeBool"); }

// Nothing is written and no failure reason is set, so the log is the only trace that the value was
// dropped. The same holds for the other encoders of this group.
void ZKCoder::encodeChar(char value) { logMissing(this, "encodeChar"); }

void ZKCoder::encodeInt(int32_t value) { logMissing(this, "encodeInt"); }

void ZKCoder::encodeFloat(float value) { logMissing(this, "encodeFloat"); }

void ZKCoder::encodeDouble(double value) { logMissing(this, "encodeDouble"); }

void ZKCoder::encodeInt64(int64_t value) { logMissing(this, "encodeInt64"); }

void ZKCoder::encodeRect(ZKRect value) { logMissing(this, "encodeRect"); }

void ZKCoder::encodeSize(ZKSize value) { logMissing(this, "encodeSize"); }

void ZKCoder::encodePoint(ZKPoint value) { logMissing(this, "encodePoint"); }

void ZKCoder::encodeObject(ZKObject* object) { logMissing(this, "encodeObject"); }

void ZKCoder::encodeObjectReference(ZKObject* object) { logMissing(this, "encodeObjectReference"); }

void ZKCoder::encodeBytes(const void* bytes, int32_t length) { logMissing(this, "encodeBytes"); }

bool ZKCoder::decodeBool() {
    logMissing(this, "decodeBool");
    // Empty braces give false here, and zero in the decoders of numbers below.
    return {};
}

char ZKCoder::decodeChar() {
    logMissing(this, "decodeChar");
    return {};
}

int32_t ZKCoder::decodeInt() {
    logMissing(this, "decodeInt");
    // The caller cannot tell this 0 from a 0 that was really stored.
    return {};
}

float ZKCoder::decodeFloat() {
    logMissing(this, "decodeFloat");
    return {};
}

double ZKCoder::decodeDouble() {
    logMissing(this, "decodeDouble");
    return {};
}

int64_t ZKCoder::decodeInt64() {
    logMissing(this, "decodeInt64");
    return {};
}

ZKRect ZKCoder::decodeRect() {
    logMissing(this, "decodeRect");
    return {};
}

ZKSize ZKCoder::decodeSize() {
    logMissing(this, "decodeSize");
    return {};
}

ZKPoint ZKCoder::decodePoint() {
    logMissing(this, "decodePoint");
    return {};
}

ZKObject* ZKCoder::decodeObject() {
    logMissing(this, "decodeObject");
    // Null is also what a subclass may have to return for an object that was stored as null, so it
    // does not prove a failure.
    return nullptr;
}

// The buffer is left as it was. A caller that did not fill it beforehand must not read it
// afterwards.
void ZKCoder::decodeBytes(void* buffer, int32_t length) { logMissing(this, "decodeBytes"); }

void* ZKCoder::decodeBytesWithReturnedLength(int32_t* length) {
    logMissing(this, "decodeBytesWithReturnedLength");
    // The length is cleared so that a caller who loops over it does nothing with the null result.
    // Callers who don't need the length may pass null.
    if (length)
        *length = 0;
    return nullptr;
}

// -- One that does not take values by key has been asked by mistake.

void ZKCoder::encodeBoolForKey(bool value, ZKString* key) { raiseMissing(this, "encodeBoolForKey"); }

void ZKCoder::encodeCharForKey(char value, ZKString* key) { raiseMissing(this, "encodeCharForKey"); }

void ZKCoder::encodeIntForKey(int32_t value, ZKString* key) { raiseMissing(this, "encodeIntForKey"); }

void ZKCoder::encodeFloatForKey(float value, ZKString* key) { raiseMissing(this, "encodeFloatForKey"); }

void ZKCoder::encodeDoubleForKey(double value, ZKString* key) { raiseMissing(this, "encodeDoubleForKey"); }

void ZKCoder::encodeRectForKey(ZKRect value, ZKString* key) { raiseMissing(this, "encodeRectForKey"); }

void ZKCoder::encodeSizeForKey(ZKSize value, ZKString* key) { raiseMissing(this, "encodeSizeForKey"); }

void ZKCoder::encodePointForKey(ZKPoint value, ZKString* key) { raiseMissing(this, "encodePointForKey"); }

void ZKCoder::encodeObjectForKey(ZKObject* object, ZKString* key) { raiseMissing(this, "encodeObjectForKey"); }

void ZKCoder::encodeObjectReferenceForKey(ZKObject* object, ZKString* key) {
    raiseMissing(this, "encodeObjectReferenceForKey");
}

void ZKCoder::encodeBytesForKey(const void* bytes, int32_t length, ZKString* key) {
    raiseMissing(this, "encodeBytesForKey");
}

// Raises instead of returning false, since a made-up value could pass for one found under the key.
bool ZKCoder::decodeBoolForKey(ZKString* key) { raiseMissing(this, "decodeBoolForKey"); }

char ZKCoder::decodeCharForKey(ZKString* key) { raiseMissing(this, "decodeCharForKey"); }

int32_t ZKCoder::decodeIntForKey(ZKString* key) { raiseMissing(this, "decodeIntForKey"); }

float ZKCoder::decodeFloatForKey(ZKString* key) { raiseMissing(this, "decodeFloatForKey"); }

double ZKCoder::decodeDoubleForKey(ZKString* key) { raiseMissing(this, "decodeDoubleForKey"); }

ZKRect ZKCoder::decodeRectForKey(ZKString* key) { raiseMissing(this, "decodeRectForKey"); }

ZKSize ZKCoder::decodeSizeForKey(ZKString* key) { raiseMissing(this, "decodeSizeForKey"); }

ZKPoint ZKCoder::decodePointForKey(ZKString* key) { raiseMissing(this, "decodePointForKey"); }

ZKObject* ZKCoder::decodeObjectForKey(ZKString* key) { raiseMissing(this, "decodeObjectForKey"); }

void ZKCoder::decodeBytesForKey(void* buffer, int32_t length, ZKString* key) {
    raiseMissing(this, "decodeBytesForKey");
}

// Unlike the sequential form, this leaves the length untouched, because the exception ends the
// call first.
const void* ZKCoder::decodeBytesWithReturnedLengthForKey(int32_t* length, ZKString* key) {
    raiseMissing(this, "decodeBytesWithReturnedLengthForKey");
}

// Not a way to find out whether a coder knows keys, because it raises as well. Ask
// isKeyValueUnarchiver for that.
bool ZKCoder::hasObjectForKey(ZKString* key) { raiseMissing(this, "hasObjectForKey"); }

// -- Versions, replacements, context

int32_t ZKCoder::getVersionForClassname(ZKString* classname) {
    logMissing(this, "getVersionForClassname");
    // Looks the same as a class whose version is 0.
    return 0;
}

void ZKCoder::setVersionForClassname(ZKString* classname, int32_t version) {
    logMissing(this, "setVersionForClassname");
}

// The base keeps no table of replacements: this call is ignored without a log entry, and both
// lookups below answer null for whatever they are asked.
void ZKCoder::setReplacementObjectForDecodedObject(ZKObject* decodedObject, ZKObject* replacement) {}

ZKObject* ZKCoder::getReplacementObjectForDecodedObject(ZKObject* decodedObject) { return nullptr; }

ZKObject* ZKCoder::getDecodedObjectForReplacementObject(ZKObject* replacement) { return nullptr; }

// Goes through the virtual setter, so overrides see a null reason and must accept it. ZKArchiver
// does, but keeps a coding that has already failed marked as failed.
void ZKCoder::clearFailureReason() { setFailureReason(nullptr); }

// A later reason takes the place of an earlier one. ZKArchiver extends this to stop the coding in
// progress, so an override should still call it to keep the text.
void ZKCoder::setFailureReason(ZKString* reason) { _failureReason = reason; }

ZKString* ZKCoder::getFailureReason() { return _failureReason; }

// Replaces the dictionary from initObject as a whole; entries are not merged.
void ZKCoder::setUserInfo(ZKDictionary* userInfo) { _userInfo = userInfo; }

ZKDictionary* ZKCoder::getUserInfo() { return _userInfo; }

ZKData* ZKCoder::getDataForRootObject(ZKObject* rootObject) { raiseMissing(this, "getDataForRootObject"); }

ZKObject* ZKCoder::getRootObjectForData(ZKData* data) { raiseMissing(this, "getRootObjectForData"); }

// Null means no compression: ZKArchiver then hands out the plain data. It also passes its
// compressor on to the unarchiver that reads data back.
void ZKCoder::setCompressor(ZKCompressor* compressor) { _compressor = compressor; }

ZKCompressor* ZKCoder::getCompressor() { return _compressor; }

// Only records the reason and returns, so the caller has to stop using the object itself. The
// object must not be null, as its class is looked up for the text.
void ZKCoder::failForUnexpectedObject(ZKObject* object) {
    setFailureReason(
        ZKString::createWithFormat("Damaged data: unexpected object of class %s.", object->getClassTable().getName()));
}
