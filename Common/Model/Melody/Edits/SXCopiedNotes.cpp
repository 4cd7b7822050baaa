#include "Common/Model/Melody/Edits/SXCopiedNotes.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

ZKString* getPasteboardType() { return "SXNotesPboardType"_zk; }

bool isTrackStereo(SXMelodyTrack* track) {
    const ZKAudioMixerTrack* mixerTrack = track ? track->getMixerTrack() : nullptr;
    return mixerTrack && mixerTrack->getChannelFormat() == ZKAudioStereo;
}

double getNumber(ZKDictionary* content, ZKString* key) {
    const auto* number = content->getObjectForKey<ZKNumber>(key);
    const double value = number ? number->getDoubleValue() : 0;
    return std::isfinite(value) ? value : 0;
}

} // namespace

void SXCopiedNotes::addCopies(const ZKList* originals) {
    SXForEachRun(originals, [this](SXWaveSegment* original, ZKList* run) {
        if (!original || !original->getSourceWave())
            return; // the sound is missing
        SXWaveSegment* copy = SXWaveSegment::createWithCopiesOfNotes(run);
        waveSegments->addObject(copy);
        notes->addObjectsFromList(copy->getNotes());
    });
}

void SXCopiedNotes::write(SXMelody* melody, ZKList* notes) {
    auto* first = notes->getFirstObject<SXMelodyNote>();
    const double start = first->getTimeAnchorPlayTime();
    const double end = notes->getLastObject<SXMelodyNote>()->getTimeSegmentEndPlayTime();
    double offsetFromPosition = 0;
    int32_t quanta = 0;
    if (const SXTimeTrack* timeTrack = melody->getTimeTrack()) {
        offsetFromPosition = start - timeTrack->getTimeForQuanta(first->getCurrentScorePositionQuanta());
        quanta = timeTrack->getQuantaForTime(end) - timeTrack->getQuantaForTime(start);
    }
    SXCopiedNotes copies;
    copies.addCopies(notes);
    if (copies.notes->getCount() == 0)
        return;

    SXSourceWavePool::getSharedPool()->setKeptSourceWaves(copies.waveSegments);
    ZKRef<ZKDictionary> content = ZKNew<ZKDictionary>();
    content->setObjectForKey(copies.notes, "Notes"_zk);
    content->setObjectForKey(melody->getToneScale()->copy(), "ToneScale"_zk);
    content->setObjectForKey(ZKNumber::createWithBool(isTrackStereo(melody->getTrack())), "SourceTrackWasStereo"_zk);
    content->setObjectForKey(ZKNumber::createWithBool(melody->notesHaveTonalMeaning()), "NotesHaveTonalMeaning"_zk);
    content->setObjectForKey(ZKNumber::createWithDouble(start), "ExternalStart"_zk);
    content->setObjectForKey(ZKNumber::createWithDouble(offsetFromPosition),
                             "FirstNoteTimeOffsetToCurrentPositionQuanta"_zk);
    // Nobody here reads these three, but other versions may.
    content->setObjectForKey(ZKNumber::createWithInt(quanta), "PasteDurationQuanta"_zk);
    content->setObjectForKey(ZKNumber::createWithDouble(end - start), "PasteDuration"_zk);
    content->setObjectForKey(ZKNumber::createWithDouble(first->getTimeSegmentPlaySpan()), "FirstNoteDuration"_zk);

    SXPasteboard* pasteboard = SXModelServices::get()->getPasteboard();
    pasteboard->clearContents();
    pasteboard->setObjectForType(content, getPasteboardType());
}

namespace {

/// What comes from elsewhere may be damaged.
bool isPlayable(SXMelodyNote* note) {
    constexpr double tolerance = 1;
    const double start = note->getStartInSourceWave();
    const double end = note->getEndInSourceWave();
    return -tolerance < start && start < end && end < note->getSourceWave()->getDuration() + tolerance &&
           std::abs(note->getTimeAnchorPlayTime()) <= SXFarthestTime &&
           std::abs(note->getTimeSegmentEndPlayTime()) <= SXFarthestTime &&
           note->getTimeHandle()->getBezierSegment()->isStrictlyIncreasing();
}

/// Each note ends after it begins, and comes after the one before it, in time and in the score.
bool areInOrder(ZKList* notes) {
    double previousTime = -SXFarthestTime;
    int32_t previousQuanta = std::numeric_limits<int32_t>::min();
    for (SXMelodyNote* note : SXGetNotes(notes)) {
        const double time = note->getTimeAnchorPlayTime();
        const int32_t quanta = note->isNonTonal() ? previousQuanta : note->getCurrentScorePositionQuanta();
        if (time < previousTime || quanta < previousQuanta || note->getEndTime() < note->getStartTime())
            return false;
        previousTime = time;
        previousQuanta = quanta;
    }
    return true;
}

/// Null when the pasteboard holds no notes.
ZKDictionary* readContent() {
    ZKDictionary* content = nullptr;
    SXSourceWavePool::getSharedPool()->readKeptReferences([&] {
        content = ZKCast<ZKDictionary>(SXModelServices::get()->getPasteboard()->getObjectForType(getPasteboardType()));
    });
    return content;
}

} // namespace

SXCopiedNotes SXCopiedNotes::read() {
    const ZKPoolScope pool; // what the pasteboard answers goes at once
    SXCopiedNotes copies;
    ZKDictionary* content = readContent();
    // Another program may have corrected their sounds since these were opened here.
    if (content &&
        SXSourceWavePool::getSharedPool()->takeLaterAnalysesOfNotes(content->getObjectForKey<ZKList>("Notes"_zk)))
        content = readContent();
    if (!content)
        return copies;
    copies.addCopies(content->getObjectForKey<ZKList>("Notes"_zk));
    if (!std::ranges::all_of(SXGetNotes(copies.notes), isPlayable))
        return {};
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(copies.waveSegments))
        waveSegment->updateTimeRange(waveSegment->getNotes(), waveSegment->getStartMargin(),
                                     waveSegment->getEndMargin());
    if (!areInOrder(copies.notes))
        return {};
    copies.toneScale = content->getObjectForKey<ZTToneScale>("ToneScale"_zk);
    copies.wasTrackStereo = getNumber(content, "SourceTrackWasStereo"_zk) != 0;
    copies.hadPitches = getNumber(content, "NotesHaveTonalMeaning"_zk) != 0;
    copies.startTime = getNumber(content, "ExternalStart"_zk);
    copies.offsetFromPosition = getNumber(content, "FirstNoteTimeOffsetToCurrentPositionQuanta"_zk);
    return copies;
}
