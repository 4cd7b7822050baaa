#include "Platform/CrashedThreads.h"
#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <array>
#include <bit>
#include <limits>
#include <string>
#include <vector>

// The effect's programs, and the files and states that hold them.

namespace {

// Every record begins with these seven words.
struct Header {
    int32_t magic;
    int32_t byteSize; ///< always 0
    int32_t kind;
    int32_t version;
    int32_t effectID;
    int32_t effectVersion;
    int32_t count; ///< of parameters in a program, of programs in a bank
};

constexpr int32_t recordMagic = 0x43636E4B; // "CcnK"
constexpr int32_t programKind = 0x4678436B; // "FxCk"
constexpr int32_t bankKind = 0x4678426B;    // "FxBk"
constexpr int32_t chunkKind = 0x46424368;   // "FBCh", one block of bytes that only the effect understands
constexpr int32_t recordVersion = 1;

constexpr size_t wordLength = 4;
constexpr size_t headerLength = 7 * wordLength;
constexpr size_t nameLength = 28; // with the zero at its end
constexpr size_t programHeaderLength = headerLength + nameLength;
constexpr size_t unusedLength = 124;
constexpr size_t bankHeaderLength = headerLength + wordLength + unusedLength;

// What effects have room for.
constexpr size_t greatestNewNameLength = 23;

// Effects of older interfaces are not asked which program is current.
constexpr int32_t currentProgramVersion = 2400;

constexpr intptr_t greatestChunkLength = std::numeric_limits<int32_t>::max() - 1024; // the rest must fit, too

constexpr uint32_t replacingFlag = 0x80000000; // beside the number of the current program

/// Words are big-endian.
class Writer {
public:
    void write(uint32_t word) {
        for (int32_t shift = 24; shift >= 0; shift -= 8)
            _bytes.push_back(static_cast<uint8_t>(word >> shift));
    }
    void write(int32_t word) { write(static_cast<uint32_t>(word)); }
    void write(float value) { write(std::bit_cast<uint32_t>(value)); }
    void write(const Header& header) {
        for (const int32_t word : {header.magic, header.byteSize, header.kind, header.version, header.effectID,
                                   header.effectVersion, header.count})
            write(word);
    }
    void writeZeros(size_t length) { _bytes.resize(_bytes.size() + length); }
    void writeBytes(const void* bytes, size_t length) {
        const auto* first = static_cast<const uint8_t*>(bytes);
        _bytes.insert(_bytes.end(), first, first + length);
    }

    ZKData* getData() const { return ZKData::createWithBytes(_bytes.data(), static_cast<int32_t>(_bytes.size())); }

private:
    std::vector<uint8_t> _bytes;
};

/// Whoever reads has made sure that the bytes are there.
class Reader {
public:
    explicit Reader(std::span<const uint8_t> bytes) : _bytes(bytes) {}

    size_t getRest() const { return _bytes.size(); }
    std::span<const uint8_t> readBytes(size_t length) {
        const std::span<const uint8_t> bytes = _bytes.first(length);
        _bytes = _bytes.subspan(length);
        return bytes;
    }
    uint32_t readWord() {
        uint32_t word = 0;
        for (const uint8_t byte : readBytes(wordLength))
            word = word << 8 | byte;
        return word;
    }
    int32_t readInt() { return static_cast<int32_t>(readWord()); }
    float readFloat() { return std::bit_cast<float>(readWord()); }
    Header readHeader() {
        Header header;
        for (int32_t* word : {&header.magic, &header.byteSize, &header.kind, &header.version, &header.effectID,
                              &header.effectVersion, &header.count})
            *word = readInt();
        return header;
    }

private:
    std::span<const uint8_t> _bytes;
};

size_t getProgramLength(int32_t parameterCount) {
    return programHeaderLength + wordLength * static_cast<size_t>(parameterCount);
}

bool isProgram(std::span<const uint8_t> record, int32_t parameterCount) {
    if (parameterCount < 0 || record.size() < getProgramLength(parameterCount))
        return false;
    const Header header = Reader(record).readHeader();
    return header.magic == recordMagic && header.kind == programKind && header.count == parameterCount;
}

/// The first records of a bank. None at all unless each is a program, with as many parameters as the first one.
std::vector<std::span<const uint8_t>> findPrograms(std::span<const uint8_t> records, int32_t count) {
    const int32_t parameterCount = records.size() < headerLength ? -1 : Reader(records).readHeader().count;
    std::vector<std::span<const uint8_t>> programs;
    while (std::ssize(programs) < count) {
        if (!isProgram(records, parameterCount))
            return {};
        programs.push_back(records.first(getProgramLength(parameterCount)));
        records = records.subspan(programs.back().size());
    }
    return programs;
}

/// The block of bytes in such a bank of the effect. Empty for any other.
std::span<const uint8_t> findChunk(std::span<const uint8_t> bank, const AEffect* effect) {
    if (bank.size() < bankHeaderLength + wordLength)
        return {};
    if (const Header header = Reader(bank).readHeader();
        header.kind != chunkKind || header.effectID != effect->uniqueID)
        return {};
    Reader reader(bank.subspan(bankHeaderLength));
    const uint32_t length = reader.readWord();
    return length <= reader.getRest() ? reader.readBytes(length) : std::span<const uint8_t>();
}

/// As an earlier version of the effect has stored them, without such a block. They are worth more than the values of
/// the current one.
bool holdsSeveralPrograms(ZKData* bank) {
    const ZKLockedBytes bytes(bank);
    if (bytes.size() < headerLength)
        return false;
    const Header header = Reader(bytes).readHeader();
    return header.kind == bankKind && header.count > 1;
}

void writeBankHeader(int32_t kind, int32_t count, int32_t program, AEffect* effect, Writer& writer) {
    writer.write(Header{recordMagic, 0, kind, recordVersion, effect->uniqueID, effect->version, count});
    writer.write(program);
    writer.writeZeros(unusedLength);
}

void writeChunk(std::span<const uint8_t> chunk, int32_t program, AEffect* effect, Writer& writer) {
    writeBankHeader(chunkKind, 1, program, effect, writer);
    writer.write(static_cast<int32_t>(chunk.size()));
    writer.writeBytes(chunk.data(), chunk.size());
}

// The current one.
void writeProgram(std::string_view name, AEffect* effect, Writer& writer) {
    writer.write(
        Header{recordMagic, 0, programKind, recordVersion, effect->uniqueID, effect->version, effect->numParams});
    name = name.substr(0, nameLength - 1);
    writer.writeBytes(name.data(), name.size());
    writer.writeZeros(nameLength - name.size());
    for (int32_t index = 0; index < effect->numParams; ++index)
        writer.write(effect->getParameter(effect, index));
}

} // namespace

// -- Names

int32_t ZKAudioVSTPlugIn::getProgamCount() {
    ZKAssert(_effect);
    return _effect->numPrograms;
}

int32_t ZKAudioVSTPlugIn::getProgram() { return static_cast<int32_t>(send(effGetProgram)); }

void ZKAudioVSTPlugIn::setProgram(int32_t index) {
    ZKAssert(_effect);
    send(effSetProgram, 0, index);
}

ZKString* ZKAudioVSTPlugIn::getProgramName() { return createText(askForProgramName().c_str()); }

std::string ZKAudioVSTPlugIn::askForProgramName() const {
    ZKAssert(_effect);
    std::array<char, 256> name{"Unnamed"};
    send(effGetProgramName, 0, 0, name.data());
    name.back() = 0;
    return name.data();
}

void ZKAudioVSTPlugIn::setProgramName(ZKString* name) {
    const auto isInsideCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
    std::string text = name ? name->getUTF8String() : std::string();
    size_t length = std::min(text.size(), greatestNewNameLength);
    while (length > 0 && length < text.size() && isInsideCharacter(text[length]))
        --length;
    sendProgramName(text.substr(0, length));
}

void ZKAudioVSTPlugIn::sendProgramName(std::string_view name) {
    std::array<char, nameLength> text{};
    name.copy(text.data(), text.size() - 1);
    send(effSetProgramName, 0, 0, text.data());
}

ZKList* ZKAudioVSTPlugIn::getProgramNames() {
    ZKAssert(_effect);
    if (_programNames && _programNames->getCount() == _effect->numPrograms)
        return _programNames;
    ZKRef<ZKList> names = ZKNew<ZKList>();
    forEachProgram([&] { names->addObject(getProgramName()); });
    _programNames = names;
    return _programNames;
}

void ZKAudioVSTPlugIn::setCachedProgramName(ZKString* name, int32_t index) {
    if (_programNames && index >= 0 && index < _programNames->getCount())
        _programNames->setObjectAtIndex(name, index);
}

// Many effects set their values anew when a program is chosen, even the current one.
void ZKAudioVSTPlugIn::chooseProgram(int32_t index) {
    if (index < _effect->numPrograms && index != getProgram())
        setProgram(index);
}

template <class Function>
void ZKAudioVSTPlugIn::forEachProgram(Function&& function) {
    const int32_t current = getProgram();
    const std::span<const uint8_t> toldChunk = askForChunk();
    const std::vector<uint8_t> chunk(toldChunk.begin(), toldChunk.end());
    std::vector<float> values;
    for (int32_t index = 0; index < _effect->numParams; ++index)
        values.push_back(getParameterValue(index));
    const auto returnToCurrent = [&] {
        if (getProgram() == current)
            return;
        setProgram(current);
        if (!chunk.empty())
            takeChunk(chunk);
        correctValues(values);
        chooseProgram(current);
    };
    const ZKScopeExit end([&] {
        try {
            returnToCurrent();
        } catch (...) { // the effect has failed before, and that is on its way
        }
    });
    // Another program may bring fewer of them along.
    for (int32_t index = 0, count = _effect->numPrograms; index < count; ++index) {
        if (index == current || index >= _effect->numPrograms)
            returnToCurrent();
        if (index != current && index < _effect->numPrograms)
            setProgram(index);
        function();
    }
}

// One of them may move others, or bring some along: what is not as it was wanted is set again.
void ZKAudioVSTPlugIn::correctValues(std::span<const float> values) {
    for (int32_t round = 0; round < 2; ++round)
        for (int32_t index = 0; index < _effect->numParams && index < std::ssize(values); ++index)
            if (const float value = values[static_cast<size_t>(index)]; getParameterValue(index) != value)
                setEffectParameter(value, index);
}

// -- One program

ZKData* ZKAudioVSTPlugIn::getProgramData() {
    if (!_effect)
        return nullptr;
    const ExpectedFailures failures;
    try {
        Writer writer;
        writeProgram(askForProgramName(), _effect, writer);
        return writer.getData();
    } catch (...) {
        handleFailure();
        return nullptr;
    }
}

bool ZKAudioVSTPlugIn::setProgramData(ZKData* data) {
    if (!_effect || !data)
        return false;
    const ZKLockedBytes bytes(data);
    if (bytes.size() < headerLength)
        return false;
    const Header header = Reader(bytes).readHeader();
    const bool isOfThisEffect = header.effectID == _effect->uniqueID && header.effectVersion == _effect->version;
    if (!isProgram(bytes, header.count) || (header.count != _effect->numParams && !isOfThisEffect))
        return false;
    takeProgram(bytes); // which may bring as many parameters along
    return true;
}

// The record belongs to this effect.
void ZKAudioVSTPlugIn::takeProgram(std::span<const uint8_t> record) {
    Reader reader(record);
    const int32_t parameterCount = reader.readHeader().count;
    const std::span<const uint8_t> name = reader.readBytes(nameLength);
    const auto end = std::find(name.begin(), name.end() - 1, 0);
    if (_effect->numPrograms > 0)
        sendProgramName(std::string(name.begin(), end));
    std::vector<float> values;
    for (int32_t index = 0; index < parameterCount; ++index) {
        values.push_back(reader.readFloat());
        if (index < _effect->numParams)
            setEffectParameter(values.back(), index);
    }
    correctValues(values);
}

// -- All programs

ZKData* ZKAudioVSTPlugIn::getBankData() {
    if (!_effect)
        return nullptr;
    const ExpectedFailures failures;
    try {
        return askForBank();
    } catch (...) {
        handleFailure();
        return nullptr;
    }
}

ZKData* ZKAudioVSTPlugIn::askForBank() {
    Writer writer;
    const int32_t program = _vstVersion >= currentProgramVersion ? getProgram() : 0;
    if (const std::span<const uint8_t> chunk = askForChunk(); !chunk.empty()) {
        writeChunk(chunk, program, _effect, writer);
    } else {
        const auto writeCurrent = [&] { writeProgram(askForProgramName(), _effect, writer); };
        writeBankHeader(bankKind, getRecordCount(), program, _effect, writer);
        if (_effect->numPrograms > 0)
            forEachProgram(writeCurrent);
        else
            writeCurrent();
    }
    return writer.getData();
}

// Belongs to the effect. Empty for one that has no such form.
std::span<const uint8_t> ZKAudioVSTPlugIn::askForChunk() const {
    void* chunk = nullptr;
    const intptr_t length = hasFlag(effFlagsProgramChunks) ? send(effGetChunk, 0, 0, &chunk) : 0;
    if (!chunk || length <= 0 || length > greatestChunkLength)
        return {};
    return {static_cast<const uint8_t*>(chunk), static_cast<size_t>(length)};
}

bool ZKAudioVSTPlugIn::setBankData(ZKData* data) {
    if (!_effect || !data)
        return false;
    const ZKLockedBytes bytes(data);
    const bool isOfThisVersion =
        bytes.size() >= headerLength && Reader(bytes).readHeader().effectVersion == _effect->version;
    return isOfThisVersion && takeBank(bytes, getProgram());
}

// The program is the one that is current afterwards. Answers whether anything was taken.
bool ZKAudioVSTPlugIn::takeBank(std::span<const uint8_t> content, int32_t program) {
    if (content.size() < bankHeaderLength)
        return false;
    const Header header = Reader(content).readHeader();
    if (header.magic != recordMagic || header.version > recordVersion || header.effectID != _effect->uniqueID)
        return false;
    if (header.kind == bankKind)
        return takePrograms(content.subspan(bankHeaderLength), header.count, header.effectVersion != _effect->version,
                            program);
    if (header.kind != chunkKind || content.size() < bankHeaderLength + wordLength)
        return false;
    const std::span<const uint8_t> chunk = findChunk(content, _effect);
    if (!chunk.empty())
        takeChunk(chunk); // which knows its program
    const auto laterValues = findPrograms(content.subspan(bankHeaderLength + wordLength + chunk.size()), 1);
    for (const std::span<const uint8_t> record : laterValues) {
        chooseProgram(program);
        takeProgram(record);
    }
    return !chunk.empty() || !laterValues.empty();
}

// An effect without programs has its present values all the same.
int32_t ZKAudioVSTPlugIn::getRecordCount() const { return std::max(_effect->numPrograms, 1); }

// All of them or none. Another version of the effect may have had fewer programs, of fewer parameters.
bool ZKAudioVSTPlugIn::takePrograms(std::span<const uint8_t> records, int32_t count, bool areOfOtherVersion,
                                    int32_t program) {
    const std::vector<std::span<const uint8_t>> programs = findPrograms(records, count);
    if (programs.empty())
        return false;
    const int32_t parameterCount = Reader(records).readHeader().count;
    const bool areAll = records.size() / programs.front().size() == programs.size();
    const auto haveRoom = [&] {
        const auto fits = [&](int32_t stored, int32_t present) {
            return stored == present || (areOfOtherVersion && stored < present);
        };
        return fits(count, getRecordCount()) && fits(parameterCount, _effect->numParams);
    };
    const auto takeIfStored = [&](int32_t index) {
        if (index >= 0 && index < count)
            takeProgram(programs[static_cast<size_t>(index)]);
    };
    const bool hasTried = !haveRoom() && areAll;
    if (hasTried)
        takeIfStored(program); // one of its values may be what the numbers depend on
    if (!haveRoom())
        return hasTried;
    const int32_t current = program < _effect->numPrograms ? program : getProgram();
    for (int32_t index = 0; index < std::min(count, getRecordCount()); ++index) {
        if (_effect->numPrograms > 0)
            setProgram(index);
        takeIfStored(index);
        setCachedProgramName(getProgramName(), index);
    }
    if (_effect->numPrograms > 0)
        setProgram(current);
    takeIfStored(current); // choosing it may have set its values anew
    return true;
}

// The effect gets a copy: the data stays as it is, whatever the effect does with it.
void ZKAudioVSTPlugIn::takeChunk(std::span<const uint8_t> bytes) {
    std::vector<uint8_t> chunk(bytes.begin(), bytes.end());
    send(effSetChunk, 0, static_cast<intptr_t>(chunk.size()), chunk.data());
}

// -- State: the bank, and a word after it

ZKData* ZKAudioVSTPlugIn::getParameterState() {
    if (_effect && !platform::hasThreadCrashed() && !keepState(&ZKAudioVSTPlugIn::askForBank) &&
        hasFlag(effFlagsProgramChunks) && !(_lastState && holdsSeveralPrograms(_lastState)))
        keepState(&ZKAudioVSTPlugIn::askForValuesAfterLastChunk);
    return _lastState;
}

// False when the effect fails to tell that bank.
bool ZKAudioVSTPlugIn::keepState(ZKData* (ZKAudioVSTPlugIn::*askForItsBank)()) {
    const ExpectedFailures failures;
    try {
        const ZKRef<ZKData> state = (this->*askForItsBank)();
        Writer word;
        word.write(static_cast<uint32_t>(getProgram()) | (usesProcessReplacing() ? replacingFlag : 0));
        state->appendData(word.getData());
        _lastState = state;
        return true;
    } catch (...) {
        handleFailure();
        return false;
    }
}

// Only the effect can say what else has changed since.
ZKData* ZKAudioVSTPlugIn::askForValuesAfterLastChunk() {
    Writer writer;
    const ZKRef<ZKData> lastState = _lastState ? _lastState : ZKNew<ZKData>();
    writeChunk(findChunk(ZKLockedBytes(lastState), _effect), getProgram(), _effect, writer);
    writeProgram(askForProgramName(), _effect, writer);
    return writer.getData();
}

ZKData* ZKAudioVSTPlugIn::getStateWithoutSwitching() {
    return hasFlag(effFlagsProgramChunks) || getProgamCount() <= 1 ? getParameterState() : nullptr;
}

void ZKAudioVSTPlugIn::setParameterState(ZKData* data) {
    ZKAssert(data);
    const ExpectedFailures failures;
    takeState(data);
    _lastState = data;
}

void ZKAudioVSTPlugIn::takeState(ZKData* data) {
    const ZKLockedBytes bytes(data);
    if (bytes.size() >= wordLength && Reader(bytes).readInt() != recordMagic)
        return Inherited::setParameterState(data); // an old song knew the values alone, and met no such plug-in since
    if (!_effect || bytes.size() < wordLength)
        return;
    const uint32_t word = Reader(std::span(bytes).last(wordLength)).readWord();
    const auto program = static_cast<int32_t>(word & ~replacingFlag);
    chooseProgram(program);   // before what was set in it
    takeBank(bytes, program); // an effect that was updated since reads what its earlier versions have stored
    setUsesProcessReplacing(word & replacingFlag);
    chooseProgram(program);
}
