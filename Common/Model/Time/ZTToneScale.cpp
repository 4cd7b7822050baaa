#include "Common/Model/Time/ZTToneScale.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <cmath>

// Stored values and archives.

ZK_DESCRIBE(ZTToneScale)
    .method<&ZTToneScale::_setSuperobject>("_setSuperobject")
    .method<&ZTToneScale::_setScaleNoteCentAtIndex>("_setScaleNoteCentAtIndex")
    .method<&ZTToneScale::_setKeyNoteCentAtIndex>("_setKeyNoteCentAtIndex")
    .method<&ZTToneScale::_setScaleUsedNotesAtIndex>("_setScaleUsedNotesAtIndex")
    .method<&ZTToneScale::_setKeyUsedNotesAtIndex>("_setKeyUsedNotesAtIndex")
    .method<&ZTToneScale::_setScaleName>("_setScaleName")
    .method<&ZTToneScale::_setScaleBaseNote>("_setScaleBaseNote")
    .method<&ZTToneScale::_setKeyBaseNote>("_setKeyBaseNote")
    .method<&ZTToneScale::_setTuningOffset>("_setTuningOffset")
    .method<&ZTToneScale::_setShouldChangeKeyNotes>("_setShouldChangeKeyNotes")
    .method<&ZTToneScale::_setDefinitionState>("_setDefinitionState");

namespace {

constexpr int32_t archiveVersion = 3;

constexpr const char* tuningNotification = "ToneScaleTuningDidChangeNotification";
constexpr const char* keyStepsNotification = "ToneScaleKeyStepsDidChangeNotification";
constexpr const char* nameNotification = "ToneScaleNameDidChangeNotification";
constexpr const char* noNotification = nullptr;

bool isSilent = false;

template <class Element>
ZKData* makeData(const std::vector<Element>& elements, int32_t elementKind) {
    const auto length = static_cast<int32_t>(elements.size() * sizeof(Element));
    ZKData* data = ZKData::createWithBytes(elements.data(), length);
    data->setUserValue(elementKind);
    return data;
}

// False when the data does not hold exactly that many elements.
template <class Element>
bool readData(ZKData* data, std::vector<Element>& elements, int32_t count) {
    if (!data || count < 1 || data->getLength() != int64_t{count} * static_cast<int64_t>(sizeof(Element)))
        return false;
    const ZKLockedBytes bytes(data);
    const auto* first = reinterpret_cast<const Element*>(bytes.data());
    elements.assign(first, first + count);
    return true;
}

} // namespace

ZKModelObjectChangeKind* ZTToneScale::toneScaleDidChangeKind() {
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("toneScaleDidChangeKind"_zk);
    return kind;
}

ZTToneScale::Silence::Silence() : _wasSilent(std::exchange(isSilent, true)) {}

ZTToneScale::Silence::~Silence() { isSilent = _wasSilent; }

// -- Stored values

void ZTToneScale::postNotification(const char* name) {
    if (!isSilent)
        ZKNotificationCenter::getDefaultCenter()->postNotification(ZKString::createStaticWithConstCString(name), this);
}

template <auto Setter, class Member, class Value>
void ZTToneScale::change(Member& member, const Value& value, const char* notification) {
    registerUndo<Setter>(member);
    const bool isOther = member != value;
    member = value;
    didChangeWithKind(toneScaleDidChangeKind());
    if (isOther && notification)
        postNotification(notification);
}

void ZTToneScale::checkStep(int32_t index) const {
    ZKAssert(_notesPerOctave > 0);
    ZKAssert(index >= 0);
    ZKAssert(index < _notesPerOctave);
}

template <auto Setter, class Member, class Value>
void ZTToneScale::changeStep(std::vector<Member>& members, Value value, int32_t index, const char* notification) {
    checkStep(index);
    Member& member = members[static_cast<size_t>(index)];
    registerUndo<Setter>(Value(member), index);
    const bool isOther = member != value;
    member = value;
    _keyNotes.clear();
    _usedKeyNotes.clear();
    didChangeWithKind(toneScaleDidChangeKind());
    if (isOther)
        postNotification(notification);
}

void ZTToneScale::_setScaleNoteCentAtIndex(float cents, int32_t index) {
    changeStep<&ZTToneScale::_setScaleNoteCentAtIndex>(_scaleNoteCent, cents, index, tuningNotification);
}

void ZTToneScale::_setKeyNoteCentAtIndex(float cents, int32_t index) {
    changeStep<&ZTToneScale::_setKeyNoteCentAtIndex>(_keyNoteCent, cents, index, tuningNotification);
}

void ZTToneScale::_setScaleUsedNotesAtIndex(bool isUsed, int32_t index) {
    changeStep<&ZTToneScale::_setScaleUsedNotesAtIndex>(_scaleUsedNotes, isUsed, index, keyStepsNotification);
}

void ZTToneScale::_setKeyUsedNotesAtIndex(bool isUsed, int32_t index) {
    changeStep<&ZTToneScale::_setKeyUsedNotesAtIndex>(_keyUsedNotes, isUsed, index, keyStepsNotification);
}

void ZTToneScale::_setScaleName(ZKString* name) {
    change<&ZTToneScale::_setScaleName>(_scaleName, name, noNotification);
    postNotification(nameNotification);
}

void ZTToneScale::_setScaleBaseNote(int32_t note) {
    change<&ZTToneScale::_setScaleBaseNote>(_scaleBaseNote, note, tuningNotification);
}

void ZTToneScale::_setKeyBaseNote(int32_t note) {
    change<&ZTToneScale::_setKeyBaseNote>(_keyBaseNote, note, keyStepsNotification);
}

void ZTToneScale::_setTuningOffset(float cents) {
    change<&ZTToneScale::_setTuningOffset>(_tuningOffset, cents, tuningNotification);
}

void ZTToneScale::_setShouldChangeKeyNotes(bool shouldChangeKeyNotes) {
    change<&ZTToneScale::_setShouldChangeKeyNotes>(_shouldChangeKeyNotes, shouldChangeKeyNotes, noNotification);
}

void ZTToneScale::_setDefinitionState(int32_t definitionState) {
    change<&ZTToneScale::_setDefinitionState>(_definitionState, definitionState, noNotification);
}

void ZTToneScale::_setSuperobject(ZKModelObject* superobject) {
    registerUndo<&ZTToneScale::_setSuperobject>(_superobject);
    _superobject = superobject;
}

// -- Archives

void ZTToneScale::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("ZTToneScale"_zk, archiveVersion);
    coder->encodeObject(makeData(_scaleNoteCent, ZKSwapFloat));
    coder->encodeObject(makeData(_keyNoteCent, ZKSwapFloat));
    coder->encodeObject(makeData(_scaleUsedNotes, 0));
    coder->encodeObject(makeData(_keyUsedNotes, 0));
    coder->encodeObject(_scaleName);
    coder->encodeInt(_notesPerOctave);
    coder->encodeInt(_scaleBaseNote);
    coder->encodeInt(_keyBaseNote);
    coder->encodeFloat(_tuningOffset);
    coder->encodeBool(_legacyMinorFlag);
    coder->encodeBool(_shouldChangeKeyNotes);
    coder->encodeInt(_definitionState);
    coder->encodeObjectReference(_superobject);
}

void ZTToneScale::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("ZTToneScale"_zk);
    for (int32_t i = 0; i < 4; ++i)
        _archivedArrays.push_back(coder->decodeObjectOfKind<ZKData>());
    _scaleName = coder->decodeObjectOfKind<ZKString>();
    _notesPerOctave = coder->decodeInt();
    _scaleBaseNote = coder->decodeInt();
    _keyBaseNote = coder->decodeInt();
    _tuningOffset = coder->decodeFloat();
    _legacyMinorFlag = coder->decodeBool();
    _shouldChangeKeyNotes = coder->decodeBool();
    if (version >= 2)
        _definitionState = coder->decodeInt();
    if (version >= 3)
        coder->decodeObject(); // the owner tells its tone scale
}

void ZTToneScale::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    const std::vector<ZKRef<ZKData>> arrays = std::move(_archivedArrays);
    const auto isNote = [&](int32_t note) { return note >= 0 && note < _notesPerOctave; };
    const auto isFinite = [](float cents) { return std::isfinite(cents); };
    const bool isWhole = arrays.size() == 4 && readData(arrays[0], _scaleNoteCent, _notesPerOctave) &&
                         readData(arrays[1], _keyNoteCent, _notesPerOctave) &&
                         readData(arrays[2], _scaleUsedNotes, _notesPerOctave) &&
                         readData(arrays[3], _keyUsedNotes, _notesPerOctave) && isNote(_scaleBaseNote) &&
                         isNote(_keyBaseNote) && isFinite(_tuningOffset) &&
                         std::ranges::all_of(_scaleNoteCent, isFinite) && std::ranges::all_of(_keyNoteCent, isFinite);
    if (!isWhole)
        coder->setFailureReason("Damaged data: a tone scale lacks some of its notes."_zk);
}

// In old archives a minor key is written as the major one with the same notes.
void ZTToneScale::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    if (!std::exchange(_legacyMinorFlag, false) || !isMajorPattern())
        return;
    const Silence silence;
    setKeyFromScale(_keyBaseNote + 9);
    toggleMajorMinor();
}
