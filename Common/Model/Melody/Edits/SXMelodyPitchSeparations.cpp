/*
 * Finds the frames where the pitch of one long note turns to another, and cuts the note there. For
 * trills, cuts come from the sign changes of the pitch around its slow course and are then thinned
 * out by length and by sound. For slides, they come from the peaks of the pitch's speed, and
 * stretches that still go too far are cut again. Both ways use only the first note of the list,
 * count cuts in frames from the start of their curve, and hand them in rising order to the same
 * final step.
 */
#include "Common/Model/Melody/Edits/SXNoteCutter.h"
#include "Common/Model/Melody/Notes/SXNoteFrames.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>

// Trills and slides that were detected as one long note are cut where their pitch changes.

namespace {

using Curve = std::vector<float>;
/// Where to cut: frames, counted from the start of a curve.
using Cuts = std::vector<int32_t>;

float at(const Curve& curve, int32_t frame) { return curve[static_cast<size_t>(frame)]; }

/// The cut of that number. Before the first one lies the start of the curve, behind the last one its end.
int32_t getCut(const Cuts& cuts, int32_t index, int32_t end) {
    // With cuts at 10 and 20 and an end of 30, the indexes -1 to 2 give 0, 10, 20 and 30, so
    // neighbours can be asked for without checking bounds.
    return index < 0 ? 0 : index < std::ssize(cuts) ? cuts[static_cast<size_t>(index)] : end;
}

// At least one frame, so that loops which start at this distance can look at the frame before.
int32_t getFrames(double seconds, double frameRate) { return std::max(ZKTruncate(seconds * frameRate), 1); }

/// The widths of smoothers are for analyses of the usual frame rate.
float getWidth(float frames, double frameRate) {
    // At twice the usual frame rate a width of 5 becomes 10 frames, which is the same time.
    return static_cast<float>(frameRate / SXSourceWave::analysisFrameRate) * frames;
}

Curve copyPitches(const SXNoteFrames& frames, int32_t first, int32_t end) {
    Curve pitches;
    for (int32_t frame = first; frame < end; ++frame)
        pitches.push_back(frames.getPitch(frame));
    return pitches;
}

/// The first of the notes, if it can be separated.
SXMelodyNote* getSeparableNote(ZKList* notes) {
    auto* note = notes ? notes->getFirstObject<SXMelodyNote>() : nullptr;
    // The frames are built here just to test whether they can be used; callers build their own
    // afterwards.
    return note && !note->isSilence() && note->getWaveSegment() && SXNoteFrames(note) ? note : nullptr;
}

// -- Trills

/// The pitch without its slow course.
Curve getPitchSwing(const Curve& pitches, float centre, double frameRate) {
    Curve swing = pitches;
    Curve course = pitches;
    // The narrow smoother keeps the trill and drops the jitter, the wide one keeps only the slow
    // course. Their difference swings around zero, also when the whole trill drifts up or down.
    smoothExponentialToValues(swing, getWidth(5, frameRate), centre, centre);
    smoothExponentialToValues(course, getWidth(80, frameRate), centre, centre);
    for (size_t frame = 0; frame < swing.size(); ++frame)
        swing[frame] -= course[frame];
    return swing;
}

Cuts findSignChanges(const Curve& swing, int32_t smallestDistance) {
    Cuts cuts;
    // Both ends are left out, so that no cut lies nearer to them than the smallest distance.
    for (int32_t frame = smallestDistance; frame < std::ssize(swing) - smallestDistance; ++frame) {
        const float before = at(swing, frame - 1);
        const float after = at(swing, frame);
        if ((before < 0) == (after < 0))
            continue;
        // The cut goes to whichever frame is nearer to zero: with -1 before and 3 after, it is the
        // earlier one.
        cuts.push_back(std::abs(before) <= std::abs(after) ? frame - 1 : frame);
        // Skips ahead so that jitter around zero doesn't cut the same change twice.
        frame += smallestDistance;
    }
    return cuts;
}

/// Takes out cuts that make a piece much shorter than those around it.
void removeCutsTooClose(Cuts& cuts, int32_t end) {
    // After an erasure the next cut has moved to this index, so the index stays and the longer
    // piece is judged anew. Cuts at 40, 50 and 90 with an end of 130 lose the 50, as its piece of
    // 10 frames is shorter than half of 40.
    for (int32_t index = 0; index < std::ssize(cuts);) {
        const int32_t cut = getCut(cuts, index, end);
        const int32_t previous = getCut(cuts, index - 1, end);
        const int32_t before = cut - previous;
        const int32_t after = getCut(cuts, index + 1, end) - cut;
        // The first piece has only the one behind it to be compared with.
        const int32_t shorterNeighbour = index == 0 ? after : std::min(after, previous - getCut(cuts, index - 2, end));
        const bool isLast = index == std::ssize(cuts) - 1;
        // Each cut answers for the piece before it. The last one must also answer for the piece
        // behind, which has no cut at its end.
        if (before < shorterNeighbour / 2 || (isLast && after < before / 2))
            cuts.erase(cuts.begin() + index);
        else
            ++index;
    }
}

/// What is heard in the middle of a piece.
struct PieceSound {
    float pitch = 0;
    float energy = 0;
    float pitchWeight = 0;

    PieceSound(const SXNoteFrames& frames, int32_t start, int32_t end) {
        // Only the middle third counts, as the pitch is still moving at the edges. The remainder
        // goes to the middle: of 10 frames, the four from 3 to 6 are averaged.
        const int32_t third = (end - start) / 3;
        const int32_t count = end - start - 2 * third;
        for (int32_t frame = start + third; frame < end - third; ++frame) {
            pitch += frames.getPitch(frame) / static_cast<float>(count);
            energy += frames.getEnergy(frame) / static_cast<float>(count);
            pitchWeight += frames.getPitchWeight(frame) / static_cast<float>(count);
        }
    }
    bool isNoteAfter(const PieceSound& previous, float silenceLevel) const {
        constexpr float smallestStep = 40; // cents
        // All conditions must hold: a step of more than 40 cents, and enough energy and pitch
        // weight beside the piece before, so that a fading tail doesn't become a note.
        return std::abs(pitch - previous.pitch) > smallestStep && energy > 0.2F * previous.energy &&
               energy > silenceLevel && pitchWeight > 0.05F * previous.pitchWeight;
    }
};

/// A piece that is no note of its own joins the one before it.
void removeCutsBetweenLikeNotes(Cuts& cuts, const SXNoteFrames& frames, int32_t firstFrame, int32_t end) {
    PieceSound previous(frames, firstFrame, firstFrame + getCut(cuts, 0, end));
    for (int32_t index = 0; index < std::ssize(cuts);) {
        const PieceSound piece(frames, firstFrame + getCut(cuts, index, end),
                               firstFrame + getCut(cuts, index + 1, end));
        if (!piece.isNoteAfter(previous, frames.getSilenceLevel())) {
            // The previous sound stays that of the last piece kept, and isn't averaged with what
            // joins it. The next piece is compared with it, too.
            cuts.erase(cuts.begin() + index);
            continue;
        }
        previous = piece;
        ++index;
    }
}

// -- Slides

/// The pitch never falls below where it begins to rise, nor the other way round.
Curve copySlide(const SXNoteFrames& frames, int32_t first, int32_t end, bool rises) {
    Curve pitches = copyPitches(frames, first, end);
    const float start = pitches.front();
    for (float& pitch : pitches)
        pitch = rises ? std::max(pitch, start) : std::min(pitch, start);
    return pitches;
}

/// Where the pitch moves fastest.
Cuts findPitchSteps(const Curve& pitches, int32_t smallestDistance, double frameRate) {
    constexpr float smallestStep = 70; // cents
    Curve speeds(pitches.size());
    for (size_t frame = 1; frame < pitches.size(); ++frame)
        speeds[frame] = std::abs(pitches[frame] - pitches[frame - 1]);
    // The first frame has none before it to give a speed, so it borrows the next one's. This needs
    // at least two pitches.
    speeds[0] = speeds[1];
    smoothExponentialWidth(speeds, getWidth(10, frameRate), SXEdgeMode::PointReflection);
    Cuts cuts;
    int32_t last = 0;
    for (int32_t frame = 2; frame < std::ssize(pitches) - smallestDistance; ++frame) {
        const float speed = at(speeds, frame - 1);
        const bool isPeak = at(speeds, frame) < speed && speed >= at(speeds, frame - 2);
        // The peak is at the frame before this one. It counts only if the pitch has come more than
        // 70 cents since the last cut, or since the start.
        if (!isPeak || std::abs(at(pitches, frame) - at(pitches, last)) <= smallestStep ||
            frame - last <= smallestDistance)
            continue;
        last = frame - 1;
        cuts.push_back(last);
    }
    return cuts;
}

/// Where a long stretch has come a semitone further and still moves; -1 when it needs no cut.
int32_t findCutInStretch(const Curve& pitches, int32_t start, int32_t end, int32_t smallestDistance) {
    constexpr float longestWay = 170; // cents
    constexpr float semitone = 100;
    const float way = std::abs(at(pitches, end) - at(pitches, start));
    if (end - start <= 2 * smallestDistance || way <= longestWay)
        return -1;
    // The average speed tells movement from rest: 300 cents in 100 frames make 3 a frame, so a cut
    // needs more than 1.5 there.
    const float speed = way / static_cast<float>(end - start);
    for (int32_t frame = start + smallestDistance; frame < end - smallestDistance; ++frame)
        if (std::abs(at(pitches, frame) - at(pitches, start)) > semitone &&
            std::abs(at(pitches, frame) - at(pitches, frame - 1)) > speed / 2)
            return frame;
    return -1;
}

void cutLongStretches(Cuts& cuts, const Curve& pitches, int32_t smallestDistance) {
    // The last frame and not the count, because the pitch at the end is read as well.
    const auto end = static_cast<int32_t>(pitches.size()) - 1;
    // There is one stretch more than there are cuts. After an insertion the same index means the
    // part before the new cut, which is checked again before going on.
    for (int32_t index = 0; index <= std::ssize(cuts);) {
        const int32_t cut =
            findCutInStretch(pitches, getCut(cuts, index - 1, end), getCut(cuts, index, end), smallestDistance);
        if (cut < 0)
            ++index;
        else
            cuts.insert(cuts.begin() + index, cut);
    }
}

/// Answers the pieces, or null without cuts.
ZKList* cutNote(SXMelody* melody, SXMelodyNote* note, const SXNoteFrames& frames, int32_t firstFrame, const Cuts& cuts,
                int32_t gridQuanta) {
    if (cuts.empty())
        return nullptr;
    SXNoteCutter cutter(note);
    cutter.straighten();
    for (const int32_t cut : cuts)
        cutter.cutAt(frames.getTime(firstFrame + cut));
    cutter.finish();
    // The melody learns of its new pieces before they are given places in the score.
    melody->notesDidChange(ZKList::createWithList(cutter.getPieces()), SXNoteListChange);
    melody->assignScorePositionsFromSource(ZKList::createWithList(cutter.getPieces()), gridQuanta);
    return ZKList::createWithList(cutter.getPieces());
}

} // namespace

ZKList* SXMelody::separateTrill(ZKList* notes, int32_t gridQuanta) {
    SXMelodyNote* note = getSeparableNote(notes);
    if (!note)
        return nullptr;
    const SXNoteFrames frames(note);
    const double frameRate = note->getWaveSegment()->getFrameRate();
    // At 200 frames a second this gives 4 frames, and a note needs at least 12.
    const int32_t smallestDistance = getFrames(0.0625 / 3, frameRate);
    const int32_t firstFrame = frames.getFrame(note->getStartInSourceWave());
    const int32_t count = frames.getFrame(note->getEndInSourceWave()) - firstFrame;
    if (count < 3 * smallestDistance)
        return nullptr;
    const Curve swing = getPitchSwing(copyPitches(frames, firstFrame, firstFrame + count),
                                      static_cast<float>(note->getOrigPitchCenter()), frameRate);
    Cuts cuts = findSignChanges(swing, smallestDistance);
    removeCutsTooClose(cuts, count);
    removeCutsBetweenLikeNotes(cuts, frames, firstFrame, count);
    // Pieces have been joined since the first pass, so their lengths are compared once more.
    removeCutsTooClose(cuts, count);
    _isPitchSummaryValid = false;
    return cutNote(this, note, frames, firstFrame, cuts, gridQuanta);
}

ZKList* SXMelody::separateSlide(ZKList* notes, int32_t gridQuanta) {
    constexpr float smallestSlide = 250; // cents
    constexpr int32_t unsteadyFrames = 5;
    SXMelodyNote* note = getSeparableNote(notes);
    if (!note)
        return nullptr;
    const SXNoteFrames frames(note);
    const double frameRate = note->getWaveSegment()->getFrameRate();
    const int32_t smallestDistance = getFrames(0.025, frameRate);
    int32_t first = frames.getFrame(note->getStartInSourceWave());
    int32_t last = frames.getFrame(note->getEndInSourceWave());
    // Unvoiced frames at both ends are left out, as the slide is measured from its first to its
    // last voiced part.
    while (first < last && !frames.isVoiced(first))
        ++first;
    while (first < last && !frames.isVoiced(last))
        --last;
    const int32_t count = last - first;
    // More than ten frames are needed for the two measuring points below to keep their order: with
    // 11 they are frames 4 and 5.
    if (count < 3 * smallestDistance || count <= 2 * unsteadyFrames)
        return nullptr;
    const float change = frames.getPitch(last - unsteadyFrames - 1) - frames.getPitch(first + unsteadyFrames - 1);
    // Written as a negation so that a change that is not a number is turned away, too.
    if (!(std::abs(change) >= smallestSlide))
        return nullptr;
    const Curve pitches = copySlide(frames, first, last, change > 0);
    Cuts cuts = findPitchSteps(pitches, smallestDistance, frameRate);
    cutLongStretches(cuts, pitches, smallestDistance);
    _isPitchSummaryValid = false;
    return cutNote(this, note, frames, first, cuts, gridQuanta);
}
