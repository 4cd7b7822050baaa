/*
 * Translates between times and analysis frames around a note and reads the values measured there.
 * The constructor picks the range of the wave segment, or of the whole recording if the segment
 * has no frames, and shortens it to what all three tables hold. Every later call counts frames
 * from the start of that range.
 */
#include "Common/Model/Melody/Notes/SXNoteFrames.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

SXNoteFrames::SXNoteFrames(SXMelodyNote* note) : _sourceWave(note->getSourceWave()) {
    if (!_sourceWave)
        return;
    _energies = _sourceWave->getPeriodCheckTable();
    _pitchWeights = _sourceWave->getPitchWeightTable();
    _pitches = _sourceWave->getPitchTable();
    _frameRate = _sourceWave->getFrameRate();
    _duration = _sourceWave->getDuration();
    int64_t frameCount = _sourceWave->getFrameCount();
    // A segment that was just decoded has no frames yet.
    SXWaveSegment* const waveSegment = note->getWaveSegment();
    if (waveSegment && waveSegment->getFrameCount() > 0) {
        _firstFrame = waveSegment->getFirstFrame();
        _startTime = waveSegment->getTimeOffsetToSourceWave();
        _duration = waveSegment->getDuration();
        frameCount = waveSegment->getFrameCount();
    }
    // The result is the last valid index, not a count: 501 entries from first frame 200 allow
    // frames 0 to 300. A missing table gives -1, which makes the whole object false.
    for (const SXFrameTable& table : {_energies, _pitchWeights, _pitches})
        frameCount = std::min<int64_t>(frameCount, table ? static_cast<int64_t>(table->size()) - 1 - _firstFrame : -1);
    _lastFrame = static_cast<int32_t>(frameCount);
}

// Rounds to the nearest frame: at 100 frames per second, 0.126 s after the start is frame 13. Call
// it only when the object is true, since clamp needs a last frame of at least 0.
int32_t SXNoteFrames::getFrame(double time) const {
    return std::clamp(ZKTruncate((time - _startTime) * _frameRate + 0.5), 0, _lastFrame);
}

double SXNoteFrames::getTime(int32_t frame) const {
    return _startTime + std::min(std::max(frame / _frameRate, 0.0), _duration);
}

std::vector<float> SXNoteFrames::copyLevels(int32_t firstFrame, int32_t endFrame) const {
    const SXFrameTable levels = _sourceWave->getLevelCurve();
    // The end frame is excluded, so 10 and 12 give two levels. The sum is formed in 64 bits so
    // that it cannot overflow.
    if (!levels || static_cast<int64_t>(levels->size()) < int64_t{_firstFrame} + endFrame || firstFrame >= endFrame)
        return {};
    const auto first = levels->begin() + _firstFrame;
    return {first + firstFrame, first + endFrame};
}

float SXNoteFrames::getSilenceLevel() const {
    return _sourceWave->getDetectSoundfileParameters()->getSilenceNoteLimit() * _sourceWave->getEnergyReference();
}
