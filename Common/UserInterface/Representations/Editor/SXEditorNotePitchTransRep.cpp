/*
 * Draws the pitch's way between two notes from the transition table of their wave segment. The
 * span runs between the best pitch positions of both notes; getWay adds up the table over these
 * frames, and getCurve thins the sums out to points, one column at a time.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNotePitchTransRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

ZK_DESCRIBE(SXEditorNotePitchTransRep);

bool SXEditorNotePitchTransRep::hasTransition(SXMelodyNote* note) { return note->wantsPitchTransition(); }

SXEditorTransitionRep::Span SXEditorNotePitchTransRep::getSpan(SXMelodyNote* note, SXMelodyNote* next) {
    // An empty span, as there is no pitch to leave or to reach.
    if (note->isNonTonal() || next->isNonTonal())
        return {note->getEndInSourceWave(), note->getEndInSourceWave()};
    note->getWaveSegment()->lockTransitionTable(); // finds the positions
    return {note->getBestPitchPosition(), next->getBestPitchPosition()};
}

std::vector<float> SXEditorNotePitchTransRep::getWay() {
    SXMelodyNote* note = getNote();
    SXWaveSegment* waveSegment = note->getWaveSegment();
    // Locked before the positions are read, as in getSpan, since locking finds them. The note must
    // have a next one in its segment.
    const SXElements<float> transition = waveSegment->lockTransitionTable();
    const int32_t behind = waveSegment->getFrameIndex(note->getNextNoteInSegment()->getBestPitchPosition());
    std::vector<float> way;
    float sum = 0;
    for (int32_t frame = waveSegment->getFrameIndex(note->getBestPitchPosition()); frame < behind; ++frame) {
        // The table holds changes, so their running sum is the way so far: changes of 1, 2 and 1
        // with a scale of 0.25 give 0.25, 0.75 and 1.
        sum += transition[frame];
        way.push_back(sum * note->getTransitionIntegralScale());
    }
    return way;
}

// Only where the pitch moves: the notes themselves show where it rests.
std::vector<ZKPoint> SXEditorNotePitchTransRep::getCurve(float width, float height) {
    const std::vector<float> way = getWay();
    // 200 frames over 50 columns make 4 frames per column, so column 10 reads frame 40.
    const float framesPerColumn = static_cast<float>(way.size()) / width;
    const auto columnCount = static_cast<int32_t>(std::ceil(width));
    const auto getY = [&](int32_t column) {
        return way[static_cast<size_t>(static_cast<float>(column) * framesPerColumn)] * height;
    };
    int32_t column = 0;
    // The test for an empty way comes first, because getY would read beyond its end.
    while (!way.empty() && column < columnCount && std::abs(getY(column)) < 1)
        ++column;
    if (way.empty() || column == columnCount)
        return {};
    std::vector<ZKPoint> curve{{static_cast<float>(column), 0}};
    // Too narrow for a curve, so one upright line takes the whole height.
    if (width < leastWidthOfCurve) {
        curve.push_back({static_cast<float>(column), height});
        return curve;
    }
    constexpr float leastStep = 0.5F;
    float previousY = 0;
    while (++column < columnCount) {
        const float y = getY(column);
        if (std::abs(y - previousY) > leastStep)
            curve.push_back({static_cast<float>(column), y});
        previousY = y;
    }
    return curve;
}
