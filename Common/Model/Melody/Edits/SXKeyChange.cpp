#include "Common/Model/Melody/Edits/SXKeyChange.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"

#include <algorithm>
#include <iterator>

namespace {

/// Notes that stay on one pitch, and where they go together.
struct Step {
    int32_t note;
    int32_t target;
};
using Course = std::vector<Step>;

// -- Finding a target for each step. Steps that belong to the key stay. The others go to a neighbour, and do not fall
// -- together with the step before them where the melody rises or falls.

/// The next note is null at the end of the course.
int32_t findTarget(const ZTToneScale& key, int32_t note, Step previous, const int32_t* next) {
    if (key.isNoteInKey(note))
        return note;
    const int32_t up = key.nextUsedKeyNoteAbove(note);
    const int32_t down = key.nextUsedKeyNoteBelow(note);
    const auto isNeighbour = [=](int32_t other) { return other == up || other == down; };
    if (next && key.isNoteInKey(*next) && isNeighbour(*next) && !isNeighbour(previous.target))
        previous = {*next, *next};

    if (up == previous.target && note < previous.note && down < previous.target)
        return down;
    if (down == previous.target && note > previous.note && up > previous.target)
        return up;
    if (up - note == note - down)
        return note <= previous.note ? up : down;
    return up - note < note - down ? up : down;
}

/// Goes on from a step that has its target.
template <class Iterator>
void findTargetsBehind(const ZTToneScale& key, Iterator previous, Iterator end) {
    for (Iterator step = previous + 1; step != end; previous = step++)
        step->target = findTarget(key, step->note, *previous, step + 1 == end ? nullptr : &step[1].note);
}

void findTargets(const ZTToneScale& key, Course& course) {
    auto start = std::ranges::find_if(course, [&](Step step) { return key.isNoteInKey(step.note); });
    if (start == course.end()) {
        start = course.begin();
        const int32_t up = key.nextUsedKeyNoteAbove(start->note);
        const int32_t down = key.nextUsedKeyNoteBelow(start->note);
        start->target = up - start->note < start->note - down ? up : down;
    }
    findTargetsBehind(key, start, course.end());
    findTargetsBehind(key, std::make_reverse_iterator(start + 1), course.rend());
}

// -- Moving the notes with their steps

void moveWithCourse(std::vector<SXScaleMove>& moves, const ZTToneScale& key, bool keepsChromaticNotes) {
    Course course;
    std::vector<size_t> steps; // of the moves
    for (const SXScaleMove& move : moves) {
        const bool isChromatic =
            keepsChromaticNotes && !move.note->isAssignedNoteInScale() && !key.isNoteInKey(move.from);
        const bool repeatsStep = !course.empty() && course.back().note == move.from;
        if (!move.note->isNonTonal() && !repeatsStep && !isChromatic)
            course.push_back({move.from, move.from});
        steps.push_back(course.empty() ? 0 : course.size() - 1);
    }
    if (course.empty())
        return;
    findTargets(key, course);
    for (size_t index = 0; index < moves.size(); ++index) {
        const Step& step = course[steps[index]];
        SXScaleMove& move = moves[index];
        if (move.note->isNonTonal())
            move.from = step.note;
        move.to = move.from + step.target - step.note;
    }
}

} // namespace

void SXMoveIntoKey(std::vector<SXScaleMove>& moves, ZTToneScale* previousKey, ZTToneScale* key,
                   bool keepsChromaticNotes) {
    const int32_t mode = keepsChromaticNotes ? ZTToneScale::TransposeNotesBetween : ZTToneScale::TransposeAllNotes;
    const ZKStorage* table = ZTToneScale::createTranspositionTable(previousKey, key, mode);
    if (!table)
        return moveWithCourse(moves, *key, keepsChromaticNotes);
    for (SXScaleMove& move : moves)
        move.to = move.from + *table->getElementAtIndex<int32_t>(key->getPitchClass(move.from));
}

// -- The key that notes are in

ZTToneScale* SXGetRecordedKey(const ZKList* notes) {
    SXSourceWave* sourceWave = notes->getFirstObject<SXMelodyNote>()->getSourceWave();
    ZTToneScale* toneScale = sourceWave ? sourceWave->getToneScale() : nullptr;
    return toneScale ? toneScale : ZTToneScale::getDefaultToneScale();
}

ZTToneScale* SXFindKeyOfNotes(const ZKList* notes, ZTToneScale* movedInto) {
    const auto countNotesInKey = [&](ZTToneScale* key) {
        return std::ranges::count_if(ZKEach<SXMelodyNote>(notes), [&](SXMelodyNote* note) {
            return !note->isNonTonal() && key->isNoteInKey(note->getAssignedNoteNumber(SXPitchModeFree, key));
        });
    };
    ZTToneScale* recordedKey = SXGetRecordedKey(notes);
    return countNotesInKey(recordedKey) > countNotesInKey(movedInto) ? recordedKey : movedInto;
}
