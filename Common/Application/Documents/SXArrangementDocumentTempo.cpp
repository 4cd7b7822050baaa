// A host leads the tempo: a phrase that was made at another one may be stretched to it.

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <algorithm>
#include <cmath>

// A host tempo worth following, a question to ask and the alert's first button, which answers 0,
// must all come together before stretchToTempo runs. Any other answer leaves the phrase as it is.
void SXArrangementDocument::askToStretchToHostTempo() {
    const double tempo = ZKAudioTimeManager::getDefaultTimeManager()->getTempo();
    // The negated comparison also turns away NaN, which no comparison holds for. Infinity would
    // pass it, hence the second test.
    if (!(tempo > 0) || !std::isfinite(tempo) || !_arrangement || !_arrangement->getTimeTrack())
        return;
    ZKString* question = getStretchQuestion(tempo);
    if (!question)
        return;
    if (ZKApplication::getApplication()->runAlertPanel(nullptr, question, formatText("Stretch"), formatText("Keep")) ==
        0)
        stretchToTempo(tempo);
}

/// Null when the tempos are close enough.
ZKString* SXArrangementDocument::getStretchQuestion(double hostTempo) {
    // Relies on the caller having checked the arrangement and its time track.
    ZKList* barPositions = _arrangement->getTimeTrack()->getBarPositions();
    const int32_t host = ZKTruncate(hostTempo);
    if (barPositions->getCount() == 1) {
        const double tempo = _arrangement->getTimeTrack()->getFirstBarPosition()->getTempo();
        // Compared before truncation: 120.4 against 121.3 differs by 0.9 and asks nothing, though
        // the text would have shown 120 and 121. This is the only way to null here, so a varying
        // tempo gets a question even when it lies around the host's.
        if (std::abs(tempo - hostTempo) < 1)
            return nullptr;
        const int32_t own = ZKTruncate(tempo);
        return formatText("The opened file has a tempo of %i bpm but the ReWire host is running at %i bpm. Would you "
                          "like to stretch the opened file to %i bpm, or would you like to keep %i bpm and sync in "
                          "realtime?",
                          own, host, host, own);
    }
    float lowest = std::numeric_limits<float>::max();
    float highest = 0;
    for (const SXBarTimeDefinition* barPosition : ZKEach<SXBarTimeDefinition>(barPositions)) {
        const auto tempo = static_cast<float>(barPosition->getTempo());
        lowest = std::min(lowest, tempo);
        highest = std::max(highest, tempo);
    }
    const int32_t from = ZKTruncate(lowest);
    const int32_t to = ZKTruncate(highest);
    // Decided by the whole numbers the user would read: 118.2 to 118.9 gives 118 twice and is told
    // as varying around 118.
    if (from != to)
        return formatText("The tempo of the opened file varies from %i to %i bpm but the ReWire host is running at %i "
                          "bpm. Would you like to stretch the opened file to an equal tempo of %i bpm, or would you "
                          "like to keep the varying tempo and sync in realtime?",
                          from, to, host, host);
    return formatText("The tempo of the opened file varies around %i bpm but the ReWire host is running at %i bpm. "
                      "Would you like to stretch the opened file to an equal tempo of %i bpm, or would you like to "
                      "keep the varying tempo and sync in realtime?",
                      from, host, host);
}

namespace {

/// What is left of the factor when whole octaves of tempo are taken out of it.
double getFactorWithinOctave(double tempo, const SXTimeTrack* timeTrack) {
    // A host at 200 and a first bar at 80 give 2.5, which becomes 1.25. 100 against 240 gives
    // 0.42, which becomes 0.83. Exactly 2 and 0.5 stay.
    double factor = tempo / timeTrack->getFirstBarPosition()->getTempo();
    // Infinity would never get down to 2 by halving, nor zero up to 0.5 by doubling, so the loops
    // below would not end.
    if (!std::isfinite(factor) || factor <= 0)
        return 1;
    while (factor > 2)
        factor /= 2;
    while (factor < 0.5)
        factor *= 2;
    return factor;
}

} // namespace

// Notes are stretched by half or double at most. What is missing then is only counted otherwise: they keep their times,
// and find other places in the bars.
void SXArrangementDocument::stretchToTempo(double tempo) {
    SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    const ZKRef<ZKList> melodies = _arrangement->getMelodies();
    // Comes first because the factor is taken from the first bar position alone, which must stand
    // for the whole track.
    timeTrack->makeTempoConstant();
    timeTrack->scaleTempo(getFactorWithinOctave(tempo, timeTrack), 0, 0);
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        melody->updateNoteTimesFromTimeTrack(nullptr);

    constexpr int32_t eighthNote = 1536;
    // The factor is worked out anew from the track as it is now. From 80 to a host at 200, the
    // first pass brings 100 and this one finds 2. Note times are not updated after it; only score
    // positions are sought again, so the order of the two passes must stay.
    timeTrack->scaleTempo(getFactorWithinOctave(tempo, timeTrack), 0, 0);
    for (SXMelody* melody : ZKEach<SXMelody>(melodies)) {
        ZKList* notes = melody->getNotesAffectedByBarDefinitions(nullptr);
        if (notes->getCount() > 0)
            melody->findScorePositions(notes, eighthNote);
    }
}
