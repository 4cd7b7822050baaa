#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <functional>
#include <sstream>

/// An object that writes and reads what a test tells it to.
class SampleRecord : public ZKObject {
    ZK_OBJECT(SampleRecord, ZKObject)
public:
    using Coding = std::function<void(SampleRecord* record, ZKCoder* coder)>;

    static SampleRecord* create(Coding write = nullptr) {
        ZKRef<SampleRecord> record = ZKNew<SampleRecord>();
        record->write = std::move(write);
        return record.autorelease();
    }

    void encodeWithCoder(ZKCoder* coder) override { call(write, coder); }
    void initWithCoder(ZKCoder* coder) override { call(read, coder); }
    void finishDecodingWithCoder(ZKCoder* coder) override { call(finish, coder); }
    void awakeFromCoder(ZKCoder* coder) override { call(awake, coder); }

    Coding write;
    /// Objects that come out of an archive know no test yet: these hold for all of them.
    static inline Coding read, finish, awake;

    int32_t number = 0;
    ZKRef<ZKObject> next;

private:
    void call(const Coding& coding, ZKCoder* coder) {
        if (coding)
            coding(this, coder);
    }
};

/// A subclass, for archives that name one class or the other.
class SampleOtherRecord : public SampleRecord {
    ZK_OBJECT(SampleOtherRecord, SampleRecord)
};

/// A class that no archive can name.
class SampleAbstractRecord : public SampleRecord {
    ZK_OBJECT(SampleAbstractRecord, SampleRecord)
public:
    virtual void play() = 0;
};

/// Forgets what a test told the records that are read.
struct SampleRecordScope {
    ~SampleRecordScope() { SampleRecord::read = SampleRecord::finish = SampleRecord::awake = nullptr; }
};

/// The items of a binary graph as a text: "i7" an integer, "cY" a character, "f0.5" a float, "d0.5" a double, "*abc"
/// a text, "b0A0B" bytes.
inline std::string items(const std::string& text) {
    ZKPoolScope pool;
    ZKRef<ZKTypedStream> stream = ZKNew<ZKTypedStream>();
    stream->initForWritingWithData(nullptr);
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        const std::string value = word.substr(1);
        switch (word.front()) {
        case 'i': stream->writeInt(std::stoi(value)); break;
        case 'c': stream->writeChar(value.front()); break;
        case 'f': stream->writeFloat(std::stof(value)); break;
        case 'd': stream->writeDouble(std::stod(value)); break;
        case '*': stream->writeString(ZKString::createWithCString(value.c_str())); break;
        case 'b': {
            std::string bytes;
            for (size_t place = 0; place < value.size(); place += 2)
                bytes += static_cast<char>(std::stoi(value.substr(place, 2), nullptr, 16));
            stream->writeBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
        }
        }
    }
    stream->finishWriting();
    return bytesOf(stream->getData());
}

inline std::string archiveOf(ZKObject* rootObject) {
    return bytesOf(ZKNew<ZKArchiver>()->getDataForRootObject(rootObject));
}
