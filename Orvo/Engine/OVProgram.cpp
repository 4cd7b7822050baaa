/*
 * Holds the key mappings, one place for each of 128 keys, and hands their players to the audio
 * thread. A mapping that is replaced or removed goes to the retired list, and publishPlayers then
 * hands over a whole new table. Retired mappings keep their program until purgeRetiredKeyMappings
 * finds no key held. Reading an archive takes two steps: initWithCoder fills the places, and
 * finishDecodingWithCoder ties each mapping to the program and its key.
 */
#include "Orvo/Engine/OVProgram.h"

#include "Orvo/Engine/OVArchives.h"
#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVPhrasePlayer.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(OVProgram);

namespace {

/// More than any version has ever written.
constexpr int32_t mostStoredKeys = 4096;

} // namespace

ZKFileType* OVProgram::getProgramFileType() {
    static ZKFileType* const type = ZKNewFileType("Vaspen Program"_zk, "org.orvo.program"_zk, {"vspd"_zk});
    return type;
}

void OVProgram::initObject() {
    Inherited::initObject();
    _name = "Program"_zk;
    _dictionary = ZKNew<ZKDictionary>();
    // getParameterMask takes all eight by index without asking how many there are, so the list
    // must be full from the start.
    for (int32_t index = 0; index < parameterCount; ++index)
        _parameterMappings.add(ZKNew<OVParameterMapping>());
}

/// Others may keep a key mapping longer.
void OVProgram::releaseObjects() {
    for (OVKeyMapping* mapping : _keyMappings)
        if (mapping)
            mapping->setProgram(nullptr);
    for (OVKeyMapping* mapping : _retiredKeyMappings)
        mapping->setProgram(nullptr);
    Inherited::releaseObjects();
}

void OVProgram::releaseResources() {
    _instrument = nullptr;
    _dictionary->removeAllObjects(); // damaged data can have the program itself in it
}

void OVProgram::resetSettings() {
    setVoiceMode(Multi);
    setAutosyncTempo(true);
    for (OVParameterMapping* mapping : _parameterMappings)
        mapping->reset();
}

// -- Keys

OVKeyMapping* OVProgram::getKeyMapping(int32_t key) const {
    // The range is checked before the array is touched: -1 and 128 give null, just as a silent key
    // does.
    return key >= 0 && key < keyCount ? _keyMappings[static_cast<size_t>(key)].get() : nullptr;
}

bool OVProgram::hasKeyMappings() const {
    return std::ranges::any_of(_keyMappings, [](OVKeyMapping* mapping) { return mapping != nullptr; });
}

void OVProgram::setPhraseForKey(SXArrangement* phrase, int32_t key) { setPhraseForKey(phrase, key, getHostTempo()); }

// The new mapping gets its program, key, tempo and most of the old settings before the phrase, the
// pitch offset only after it. The old mapping stays in its place until putKeyMapping retires it,
// so it can be read all the way through.
void OVProgram::setPhraseForKey(SXArrangement* phrase, int32_t key, double hostTempo) {
    const ZKRef<OVKeyMapping> mapping = ZKNew<OVKeyMapping>();
    mapping->setProgram(this);
    mapping->setKey(key);
    mapping->followHostTempo(hostTempo);
    OVKeyMapping* old = getKeyMapping(key);
    if (old) {
        mapping->setGain(old->getGain());
        mapping->setPan(old->getPan());
        mapping->setOutputChannel(old->getOutputChannel());
        mapping->setQuantizeRatio(old->getQuantizeRatio());
        mapping->setFormantOffset(old->getFormantOffset());
    }
    mapping->setPhrase(phrase);
    if (old)
        mapping->setPitchOffset(old->getPitchOffset());
    putKeyMapping(mapping, key);
}

void OVProgram::setKeyMapping(OVKeyMapping* mapping, int32_t key) {
    // The place may hold the last reference, and it is emptied two lines further on.
    const ZKRef<OVKeyMapping> kept = mapping;
    // A mapping that moves is not retired, as it stays in use. This holds for its own key, too:
    // the place is empty by the time putKeyMapping looks, so the mapping does not land in the
    // retired list, where a purge would take its program away.
    if (const auto place = std::find(_keyMappings.begin(), _keyMappings.end(), mapping); place != _keyMappings.end())
        *place = nullptr; // it moves
    mapping->setProgram(this);
    mapping->setKey(key);
    mapping->followHostTempo(getHostTempo());
    mapping->updateFormant();
    mapping->resetPlayback();
    putKeyMapping(mapping, key);
}

void OVProgram::putKeyMapping(OVKeyMapping* mapping, int32_t key) {
    ZKAssert(key >= 0 && key < keyCount);
    retire(_keyMappings[static_cast<size_t>(key)]);
    _keyMappings[static_cast<size_t>(key)] = mapping;
    publishPlayers();
}

void OVProgram::retire(ZKRef<OVKeyMapping>& place) {
    if (place)
        _retiredKeyMappings.add(place);
    // The reference leads into the array itself, so this is what silences the key. It comes after
    // the list has taken the mapping.
    place = nullptr;
}

void OVProgram::removeKeyMapping(OVKeyMapping* mapping) {
    const auto place = std::find(_keyMappings.begin(), _keyMappings.end(), mapping);
    // A null mapping would match the first silent key, so finding a place is not enough.
    if (!mapping || place == _keyMappings.end())
        return;
    retire(*place);
    publishPlayers();
}

void OVProgram::removeAllKeyMappings() {
    for (ZKRef<OVKeyMapping>& place : _keyMappings)
        retire(place);
    // Once after the loop, not once for each of the 128 keys.
    publishPlayers();
}

void OVProgram::purgeRetiredKeyMappings() {
    _players.collect();
    // Without an instrument no key can be held, and the retired mappings go at once.
    if (_retiredKeyMappings.isEmpty() || (_instrument && _instrument->isAnyKeyDown()))
        return;
    for (OVKeyMapping* mapping : _retiredKeyMappings)
        mapping->setProgram(nullptr);
    _retiredKeyMappings.removeAll();
}

void OVProgram::publishPlayers() {
    Players players;
    // Starts from an empty table, so a silent key ends up with two null players and nothing is
    // left over from the table before.
    for (size_t key = 0; key < players.size(); ++key)
        if (const OVKeyMapping* mapping = _keyMappings[key])
            players[key] = {mapping->getPlayer(), mapping->getEditorPlayer()};
    _players.set(std::move(players));
}

// -- All keys

template <class Change>
void OVProgram::forEachKeyMapping(Change&& change) {
    for (const ZKRef<OVKeyMapping>& mapping : _keyMappings)
        if (mapping)
            change(mapping.get());
}

double OVProgram::getHostTempo() const { return _instrument ? _instrument->getHostTempo() : 120; }

void OVProgram::setTempoForKeyMappings(double tempo) {
    forEachKeyMapping([=](OVKeyMapping* mapping) { mapping->followHostTempo(tempo); });
}

void OVProgram::prepareKeyMappingProcessors() {
    forEachKeyMapping([](OVKeyMapping* mapping) { mapping->prepareProcessors(); });
}

void OVProgram::resetKeyMappingsAfterDecoding() {
    forEachKeyMapping([](OVKeyMapping* mapping) { mapping->resetPlayback(); });
}

void OVProgram::setMissingSoundsAside() {
    forEachKeyMapping([](OVKeyMapping* mapping) { mapping->setMissingSoundsAside(); });
}

bool OVProgram::reviveSilentKeys() {
    bool hasRevivedKeys = false;
    // setKeyMapping replaces the very place that the loop stands at. The array has a fixed size
    // and the loop does not come back to it, so this does not disturb the walk.
    forEachKeyMapping([&](const ZKRef<OVKeyMapping> mapping) {
        // The copy is the test: if it still lacks sounds, it is dropped and the key keeps the
        // mapping that it has.
        const ZKRef<OVKeyMapping> copy = mapping->hasMissingSounds() ? OVNewCopyOfKeyMapping(mapping) : nullptr;
        if (!copy || copy->hasMissingSounds())
            return;
        setKeyMapping(copy, mapping->getKey());
        hasRevivedKeys = true;
    });
    return hasRevivedKeys;
}

// -- Audio thread

uint32_t OVProgram::getParameterMask(OVParameterMapping::Target target, int32_t key) const noexcept {
    // If parameters 0 and 3 move the target, the mask is 1 + 8 = 9.
    uint32_t mask = 0;
    for (int32_t index = 0; index < parameterCount; ++index)
        if (_parameterMappings[index]->moves(target, key))
            mask |= 1u << index;
    return mask;
}

// -- Archives

void OVProgram::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_name);
    coder->encodeInt(_voiceMode);
    // The number of keys goes first, so a reader with another number of keys can tell where the
    // mappings end. Silent keys are written as well, because the position alone tells the key.
    coder->encodeInt(keyCount);
    for (OVKeyMapping* mapping : _keyMappings)
        coder->encodeObject(mapping);
    coder->encodeObject(_parameterMappings);
    coder->encodeObject(_dictionary);
    coder->encodeBool(isAutosyncTempo());
}

void OVProgram::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _name = coder->decodeObjectOfKind<ZKString>();
    _voiceMode = coder->decodeInt();
    const int32_t count = coder->decodeInt();
    if (count < 0 || count > mostStoredKeys)
        coder->setFailureReason("Damaged data: a program has an impossible number of keys."_zk);
    // Mappings past the last key are decoded and dropped, since what follows them must be read
    // from the right position. With a smaller count the remaining keys are left alone.
    for (int32_t key = 0; key < count && !coder->hasFailed(); ++key) {
        auto* mapping = coder->decodeObjectOfKind<OVKeyMapping>();
        if (key < keyCount)
            _keyMappings[static_cast<size_t>(key)] = mapping;
    }
    _parameterMappings = coder->decodeObjectOfKind<ZKList>();
    if (auto* dictionary = coder->decodeObjectOfKind<ZKDictionary>())
        _dictionary = dictionary;
    setAutosyncTempo(coder->decodeBool());
}

void OVProgram::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    // An archive may hold fewer parameter mappings than there are parameters; getParameterMask
    // needs all eight.
    while (_parameterMappings.getCount() < parameterCount)
        _parameterMappings.add(ZKNew<OVParameterMapping>());
    for (int32_t key = 0; key < keyCount; ++key) {
        OVKeyMapping* mapping = getKeyMapping(key);
        if (!mapping)
            continue;
        // If one object stands at keys 3 and 7, key 3 gives it this program, and key 7 then finds
        // it taken.
        if (mapping->getProgram())
            coder->setFailureReason("Damaged data: a key mapping stands in two places."_zk);
        mapping->setProgram(this);
        mapping->setKey(key);
    }
}
