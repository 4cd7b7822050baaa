#include "Common/Model/Curves/ZTPosValue.h"
#include "Common/Model/Melody/Edits/SXCopiedNotes.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <array>

// Notes take the pitches of other notes: of those that sound at the same place in the score.

namespace {

constexpr int32_t noScaleNote = -1;

int64_t getQuanta(const ZTPosValue* point) { return ZKTruncate(point->getPosition() + 0.5); }

/// The scale note that the pattern holds longest within a stretch of the score; none when it hardly reaches there.
int32_t findScaleNote(ZKList* pitchPattern, int64_t start, int64_t end) {
    std::array<int64_t, 128> quantaOfNotes{};
    int64_t coveredQuanta = 0;
    const ZTPosValue* previous = nullptr;
    for (const ZTPosValue* point : ZKEach<ZTPosValue>(pitchPattern)) {
        const ZTPosValue* current = std::exchange(previous, point);
        if (!current || current->getValue() < 0)
            continue;
        const int64_t overlap = std::min(getQuanta(point), end) - std::max(getQuanta(current), start);
        const auto scaleNote = static_cast<size_t>(ZKTruncate(current->getValue() + 0.5));
        if (overlap <= 0)
            continue;
        coveredQuanta += overlap;
        if (scaleNote < quantaOfNotes.size())
            quantaOfNotes[scaleNote] += overlap;
    }
    const auto longest = std::ranges::max_element(quantaOfNotes);
    const int64_t smallestCover = std::min<int64_t>((end - start) / 6, 512);
    if (*longest == 0 || coveredQuanta <= smallestCover)
        return noScaleNote;
    return static_cast<int32_t>(longest - quantaOfNotes.begin());
}

/// A copy lies in no melody and asks its sound, which may count as percussive though the melody showed pitches.
int32_t getScaleNote(SXMelodyNote* note, ZTToneScale* toneScale, bool hadPitches) {
    if (!hadPitches || note->hasTonalMeaning())
        return note->getAssignedNoteNumber(SXPitchModeFree, toneScale);
    return (toneScale ? toneScale : note->getToneScale())->getNearestKeyNote(note->getPitch());
}

ZKList* makePattern(ZKList* notes, ZTToneScale* toneScale, bool hadPitches) {
    auto* last = notes ? notes->getLastObject<SXMelodyNote>() : nullptr;
    if (!last)
        return nullptr;
    ZKRef<ZKList> pattern = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!note->isNonTonal())
            pattern->addObject(
                ZTPosValue::create(note->getCurrentScorePositionQuanta(), getScaleNote(note, toneScale, hadPitches)));
    const double end = double(last->getCurrentScorePositionQuanta()) + last->getQuantaToNextNote(false);
    pattern->addObject(ZTPosValue::create(end, noScaleNote));
    return pattern.autorelease();
}

} // namespace

ZKList* SXMelody::makePitchPattern(ZKList* notes, ZTToneScale* toneScale) {
    return makePattern(notes, toneScale, false);
}

void SXMelody::applyPitchPattern(ZKList* notes, ZKList* pitchPattern, int32_t offsetQuanta) {
    if (!notes || !pitchPattern || pitchPattern->getCount() < 2)
        return;
    ZTToneScale* toneScale = getToneScale();
    const ZKRef<ZKList> changedNotes = ZKNew<ZKList>();
    const int64_t patternEnd = getQuanta(pitchPattern->getLastObject<ZTPosValue>());
    int32_t scaleNote = noScaleNote;
    for (auto* note = notes->getFirstObject<SXMelodyNote>(); note; note = note->getNextNote()) {
        if (!note->isNonTonal()) { // silences follow the note before them
            const int64_t start = int64_t(note->getCurrentScorePositionQuanta()) - offsetQuanta;
            if (start >= patternEnd)
                break;
            scaleNote = findScaleNote(pitchPattern, start, start + note->getQuantaToNextNote(false));
        }
        if (scaleNote == noScaleNote)
            continue;
        note->setPitch(toneScale->getCentsForNote(scaleNote), true, toneScale);
        changedNotes->addObject(note);
    }
    notesDidChange(changedNotes, SXPitchChange);
}

namespace {

/// A copy has no note after it, nor a tempo map, that would tell where it ends in the score.
double getEndOfCopy(SXMelodyNote* note) {
    const double quarterNotes = note->getTimeSegmentPlaySpan() * note->getCurrentTempo() / 60;
    return note->getCurrentScorePositionQuanta() + quarterNotes * SXQuantaPerQuarterNote;
}

} // namespace

int32_t SXMelody::pastePitchesFromPasteboard() {
    const SXCopiedNotes copies = SXCopiedNotes::read();
    auto* copied = copies.notes->getFirstObject<SXMelodyNote>();
    const bool hasPitches = copied && (_notesHaveTonalMeaning || copies.hadPitches || copied->hasTonalMeaning());
    if (!hasPitches) // one drum has none for another
        return NoPitchesToPaste;
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotes());
    auto* first = notes->getFirstObject<SXMelodyNote>();
    if (!first)
        return NoNotesToReplace;

    // The pattern begins where it did in its bar, as near to the first note as possible.
    const int64_t bar =
        int64_t(SXQuantaPerWholeNote) * first->getCurrentSignatureNum() / first->getCurrentSignatureDenom();
    int64_t distance = int64_t(copied->getCurrentQuantaPositionInBar()) - first->getCurrentQuantaPositionInBar();
    if (distance < -bar / 2)
        distance += bar;
    if (distance > bar / 2)
        distance -= bar;
    const int64_t start = first->getCurrentScorePositionQuanta() + distance;
    ZKList* pattern = makePattern(copies.notes, copies.toneScale, copies.hadPitches);
    pattern->getLastObject<ZTPosValue>()->setPosition(getEndOfCopy(copies.notes->getLastObject<SXMelodyNote>()));
    applyPitchPattern(notes, pattern, ZKSaturate<int32_t>(start - copied->getCurrentScorePositionQuanta()));
    return PitchesWerePasted;
}
