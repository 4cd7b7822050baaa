/*
 * Lays out the map of bar positions as a flat list of doubles for the metronome and hands it to a
 * play segment. A rebuild makes the table, wraps it in data and passes it to the setter, which
 * registers the undo, stores the table, publishes it and reports the change. Beside this stand a
 * list of beat unit changes, cached by map version, the mixer track for the clicks, and the making
 * and removing of clients.
 */
#include "Common/Model/Playing/SXClickTable.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Runtime/ZKMethodInvocation.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>

// The metronome.

namespace {

constexpr double asInteger = SXClickTable::asInteger;

/// Some days of music. A damaged map may well be longer.
constexpr size_t highestBeatCount = 1 << 20;

// The order of the two entries is part of the table's layout; makeClickTable() uses it for both
// ends of the map.
void addBar(std::vector<double>& table, const SXBarTimeDefinition* barPosition) {
    table.push_back(barPosition->getSecondsPerBeat());
    table.push_back(barPosition->getSignatureNum() + asInteger);
}

} // namespace

void SXTimeTrack::rebuildClickTable() {
    // A suspended update is dropped, not queued: whoever suspends must rebuild afterwards, as
    // joinWithPreviousBarPosition() does.
    if (_clickTableUpdateSuspended)
        return;
    const std::vector<double> table = makeClickTable();
    // Seven leading entries and at most 2 * 2^20 beat entries of 8 bytes make about 16 MiB, so the
    // size fits into 32 bits.
    ZKData* data = ZKData::createWithBytes(table.data(), static_cast<int32_t>(table.size() * sizeof(double)));
    data->setUserValue(ZKSwapDouble);
    _setClickTable(data);
}

// As SXClickTable reads it.
std::vector<double> SXTimeTrack::makeClickTable() {
    const SXBarTimeDefinition* first = getFirstBarPosition();
    const SXBarTimeDefinition* last = getLastBarPosition();
    double endTime = last->getExternalTime();
    std::vector<double> beats;
    // A single bar position needs no list of beats: the end time is then its start, the count is
    // 0, and both ends describe the same bar position.
    if (first != last) {
        endTime += last->getSecondsPerBar();
        SXTimeTrackClient* client = createTimeTrackClient();
        SXBeat beat = client->getFirstBeatAtTime(first->getExternalTime());
        // A beat takes two entries, hence twice the limit.
        for (; beat.time < endTime && beats.size() < highestBeatCount * 2; beat = client->getNextBeat())
            beats.insert(beats.end(), {beat.time, beat.index + asInteger});
        // If the limit ended the walk, this beat is the first one left out, and the end moves back
        // to it. Otherwise the beat lies at or after the end, which stays.
        endTime = std::min(endTime, beat.time);
        removeTimeTrackClient(client);
    }
    std::vector<double> table = {first->getExternalTime()};
    addBar(table, first);
    table.push_back(endTime);
    table.push_back(static_cast<double>(beats.size() / 2) + asInteger);
    addBar(table, last);
    table.insert(table.end(), beats.begin(), beats.end());
    return table;
}

void SXTimeTrack::_setClickTable(ZKData* clickTable) {
    // Compares identity, not content: another object with equal numbers still counts as a change.
    if (clickTable == _clickTable)
        return;
    // Must come before the assignment, while the member still holds the table that undo brings
    // back.
    registerUndo<&SXTimeTrack::_setClickTable>(_clickTable);
    _clickTable = clickTable;
    publishClickTable();
    didChangeWithKind(timeTrackDidChangeKind());
}

// The audio thread and the clients share it.
void SXTimeTrack::publishClickTable() {
    const ZKLockedBytes bytes(_clickTable);
    const auto* table = reinterpret_cast<const double*>(bytes.data());
    _clickPlaySegment->change(
        [&](SXPlaySegment& segment) { segment.timeList = SXMakePlayTable(table, bytes.size() / sizeof(double)); });
}

const std::vector<SXTimeTrack::BeatUnitChange>& SXTimeTrack::getBeatUnitChanges() const {
    // Raising the map version is all it takes to have the list made anew at the next call.
    if (_beatUnitChangesVersion == _mapVersion)
        return _beatUnitChanges;
    _beatUnitChangesVersion = _mapVersion;
    _beatUnitChanges.clear();
    // Neighbours with the same beat unit share an entry: units of 24, 24 and 12 give two, at the
    // starts of the first and the third bar position.
    for (const SXBarTimeDefinition* barPosition : _barPositions)
        if (_beatUnitChanges.empty() || _beatUnitChanges.back().quantaPerBeat != barPosition->getQuantaPerBeat())
            _beatUnitChanges.push_back({barPosition->getExternalTime(), barPosition->getQuantaPerBeat()});
    return _beatUnitChanges;
}

ZKAudioMixerTrack* SXTimeTrack::getMixerTrack() {
    if (_mixerTrack)
        return _mixerTrack;
    const ZKRef<ZKAudioMixerTrack> mixerTrack = ZKNew<ZKAudioMixerTrack>();
    _setMixerTrack(mixerTrack);
    mixerTrack->setOutProcessor(_clickProcessor);
    mixerTrack->setIsInvisible(true);
    mixerTrack->setGainFloatValue(1);
    return mixerTrack;
}

// -- Clients

SXTimeTrackClient* SXTimeTrack::createTimeTrackClient() {
    const ZKRef<SXTimeTrackClient> client = ZKNew<SXTimeTrackClient>();
    client->_timeTrack = this;
    _clients->addObject(client);
    return client;
}

void SXTimeTrack::removeTimeTrackClient(SXTimeTrackClient* client) {
    // A second removal of the same client does nothing.
    if (!client || !_clients->containsObjectIdenticalTo(client))
        return;
    // Must be cleared before the removal, after which the client may no longer exist.
    client->_timeTrack = nullptr;
    _clients->removeObjectIdenticalTo(client);
}
