#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Midi/SXMidiFile.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiEventPacket.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKVisibleFileName.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <cmath>

// Tracks as standard MIDI files.

namespace {

/// An export begins and ends on these grids.
constexpr int32_t startGrid = SXQuantaPerWholeNote / 8;
constexpr int32_t endGrid = SXQuantaPerWholeNote / 32;

/// In seconds. A time before the map that lies exactly on a beat is taken for the end of the beat before.
constexpr double roundingError = 0.00001;

/// Each track has its own, except that further ones share the last. Synthesizers play drums on the tenth channel.
int32_t getChannelOfTrack(int32_t index) {
    constexpr int32_t drumChannel = 9;
    constexpr int32_t lastChannel = 15;
    return std::min(index < drumChannel ? index : index + 1, lastChannel);
}

/// A note has begun to rise before its bar line: a time that the user sees at the line is that of the line.
double getShownTime(const SXTimeTrack* timeTrack, double time) {
    const SXDisplayPosition shown = timeTrack->getBarBeatSubBeatTickForTime(time);
    const bool isAtBarLine = shown.beat == 1 && shown.subBeat == 1 && shown.tick == 0;
    return isAtBarLine ? timeTrack->getTimeForBarBeatSubBeatTick(shown) : time;
}

/// The song as it is heard, and as it lies in a sound file beside this one.
ZKList* scaleTempo(ZKList* tempoMap, double factor) {
    const ZKRef<ZKList> scaled = ZKNew<ZKList>();
    for (SXMidiEvent* event : ZKEach<SXMidiEvent>(tempoMap))
        scaled->addObject(
            event->getEventKind() == SXMidiEvent::Tempo
                ? SXMidiEvent::createTempo(event->getTime(), static_cast<float>(event->getTempo() * factor))
                : event);
    return ZKRef<ZKList>(scaled).autorelease();
}

} // namespace

ZKList* SXArrangement::createTrackMidiEvents(SXTrack* track, int32_t startQuanta, int32_t endQuanta,
                                             int32_t offsetQuanta, bool isQuantized, int32_t channel) const {
    SXMelodyMidiOutput* output = track->getMelody()->getMidiOutput();
    ZKList* packets = isQuantized ? output->createScoreMidiEvents(startQuanta, endQuanta)
                                  : output->createMidiSendEvents(startQuanta, endQuanta);
    if (!packets || packets->getCount() == 0)
        return nullptr;
    ZKRef<ZKList> events = ZKNew<ZKList>();
    for (ZKMidiEventPacket* packet : ZKEach<ZKMidiEventPacket>(packets)) {
        const double quarterNotes = packet->getTimeStamp();
        // The first note may be bent before it begins.
        const int32_t position =
            std::max(ZKTruncate(std::floor(quarterNotes * SXQuantaPerQuarterNote + 0.5)) - offsetQuanta, 0);
        for (const ZKMidiEvent* event : ZKEach<ZKMidiEvent>(packet->getEvents())) {
            const auto status = static_cast<uint8_t>((event->getStatus() & 0xF0) | (channel & 0x0F));
            events->addObject(SXMidiEvent::createMessage(position, status, event->getData1(), event->getData2()));
        }
    }
    return events.autorelease();
}

bool SXArrangement::exportMidiFiles(ZKList* mixerTracks, bool inOneFile, bool isQuantized, ZKFilePath* path,
                                    double startTime, double endTime) {
    startTime = getShownTime(_timeTrack, startTime);
    const SXBarTimeDefinition* barPosition = _timeTrack->getBarPositionForTime(startTime);
    const double beatTime = barPosition->getBeatStartForTime(startTime + roundingError).time;
    const int32_t startQuanta = _timeTrack->getQuantaForTime(beatTime, startGrid);
    const int32_t endQuanta = _timeTrack->getQuantaForTime(endTime, endGrid);
    // Notes keep their places in the song, so its bars and tempos stand before them. What lies before the map counts
    // from the bar in which it begins.
    int32_t offsetQuanta = std::min(startQuanta, 0);
    const double fileStart = _timeTrack->getTimeOfBarAtOrBeforeQuanta(&offsetQuanta);

    ZKList* tempoMap = scaleTempo(
        _timeTrack->createMidiTempoMapEvents(fileStart, endTime, offsetQuanta, _toneScale, false), getArrPlayTempo());
    ZKList* allTracks = ZKList::createWithObjects(tempoMap);
    int32_t index = 0;
    bool areWritten = true;
    for (ZKAudioMixerTrack* mixerTrack : ZKEach<ZKAudioMixerTrack>(mixerTracks)) {
        SXTrack* track = getTrackForMixerTrack(mixerTrack);
        ZKList* events = track ? createTrackMidiEvents(track, startQuanta, endQuanta, offsetQuanta, isQuantized,
                                                       getChannelOfTrack(index))
                               : nullptr;
        ++index;
        if (events && inOneFile)
            allTracks->addObject(events);
        else if (events)
            areWritten = SXMidiFile::writeTracksToPath(ZKList::createWithObjects(tempoMap, events),
                                                       findFreeFilePath(path, track)) &&
                         areWritten;
    }
    return inOneFile ? SXMidiFile::writeTracksToPath(allTracks, path) : areWritten;
}

// Files that are there already stay.
ZKFilePath* SXArrangement::findFreeFilePath(ZKFilePath* folder, const SXTrack* track) {
    ZKString* name = ZKGetVisibleFileName(ZKFilePath::createFileNameFromString(track->getName()));
    if (name->getLength() == 0)
        name = track->getNumberedName();
    ZKFilePath* path = folder->getPathToFileWithNameAndType(name, "mid"_zk);
    for (int32_t number = 1; path->isFile(); ++number)
        path = folder->getPathToFileWithNameAndType(ZKString::createWithFormat("%@_%i", name, number), "mid"_zk);
    return path;
}
