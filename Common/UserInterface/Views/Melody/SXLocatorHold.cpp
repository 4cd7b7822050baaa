/*
 * Switches the musical play range off for as long as an object lives, if that is needed, and puts
 * the former setting back at its end.
 */
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"

#include <algorithm>

namespace {

/// From the first note to the last, give or take a little: bars seldom end just with the sound.
bool goAroundSong(const SXArrangement& arrangement) {
    constexpr double commonShare = 0.9;
    const auto [songStart, songEnd] = std::pair(arrangement.getFirstNoteStartTime(), arrangement.getLastNoteEndTime());
    const auto [start, end] = std::pair(arrangement.getArrPlayRangeStartPos(), arrangement.getArrPlayRangeEndPos());
    // A song from 0 to 100 and a range from 0 to 104 share 100 of 104, which is enough. Ranges
    // that don't touch give a negative share.
    const double common = std::min(songEnd, end) - std::max(songStart, start);
    const double whole = std::max(songEnd, end) - std::min(songStart, start);
    return !arrangement.isEmpty() && common > commonShare * whole;
}

} // namespace

// The former setting is read before the body changes it.
SXLocatorHold::SXLocatorHold(SXArrangement* arrangement, bool isNeeded)
    : _arrangement(arrangement), _wasMusical(arrangement->playRangeIsMusical()) {
    if (isNeeded)
        arrangement->setPlayRangeIsMusical(false);
}

SXLocatorHold::SXLocatorHold(SXArrangement* arrangement, bool notesStay, bool showsBars)
    : SXLocatorHold(arrangement, notesStay && (!showsBars || goAroundSong(*arrangement))) {}

SXLocatorHold::~SXLocatorHold() { _arrangement->setPlayRangeIsMusical(_wasMusical); }
