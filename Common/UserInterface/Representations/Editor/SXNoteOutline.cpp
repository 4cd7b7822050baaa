/*
 * Works out half the height of a note's body for each column of pixels, from the average of the
 * segment's curve over the time of that column. The columns are kept and compared by their number
 * alone, so after a change of the sound at the same width clear has to come before follow.
 */
#include "Common/UserInterface/Representations/Editor/SXNoteOutline.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

void SXNoteOutline::follow(const Sound& sound, float width) {
    constexpr int32_t mostColumns = 1'000'000; // some minutes at the closest look. Behind them the last one goes on.
    const auto count = static_cast<size_t>(std::clamp(ZKTruncate(width), 0, mostColumns));
    if (_columns.size() == count)
        return;
    const auto* melodyNote = ZKCast<SXMelodyNote>(sound.note);
    const bool isShownMuted = sound.showsMuted && sound.note->isMuted();
    // For a muted note that is shown all the same, the note's amplitude is applied here.
    const float scale = sound.pixelsPerEnergy * (isShownMuted && melodyNote ? melodyNote->getAmplitude() : 1);
    _columns.resize(count);
    for (size_t column = 0; column < count; ++column) {
        const double time = sound.startTime + static_cast<double>(column) * sound.secondsPerColumn;
        const float energy = sound.note->getWaveSegment()->getAverageCurveValue(column > 0, !isShownMuted, time,
                                                                                time + sound.secondsPerColumn);
        // A negative energy counts as 0, since std::pow gives no number for a negative base with a
        // fractional exponent.
        _columns[column] = std::pow(std::max(energy, 0.0F), sound.exponent) * scale;
    }
}
