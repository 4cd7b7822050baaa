/*
 * Builds the frames whose overlapping sum the reader plays, and decides from which sample of the
 * file each is taken. Plain frames are used as long as each lies one hop after the last; the first
 * that doesn't makes addFrame switch to the vocoder, which measures frames a hop apart and
 * synthesizes from them. beginPlainly starts a plain chain, and beginAttack returns to one from
 * the vocoder. Frames and spectra lie in the buffer's work area and are filled again for each
 * frame, while the overlaps and measurements stay with the mode.
 */
#include "Common/Model/Playing/SXPhaseVocoderMode.h"
#include "Common/Model/Signal/SXAnalysisFrames.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"

#include <algorithm>
#include <cmath>

// The frames of which the vocoder makes its sound.

namespace {

// Below this speed frames are taken from exactly where the song stands.
constexpr float slowSpeed = 0.5f;
// In seconds: an attack that is no further off is heard in time.
constexpr double attackTolerance = 100 / 44100.0;
constexpr double positionTolerance = 0.001;

} // namespace

// -- Reading

bool SXPhaseVocoderMode::readFrame(const SXPlayPassage& passage, int64_t start, const float* window) noexcept {
    using Format = SXAnalysisFrameFormat;
    const Format::Channels channels = isMidAndSide(passage)            ? Format::MidAndSide
                                      : passage.getChannelCount() == 1 ? Format::Mono
                                                                       : Format::Separate;
    const int32_t decimation = Scale(passage).decimation;
    auto& frames = passage.buffer.vocoderWork->frames;
    float* const outputs[] = {frames[0].data(), frames[1].data()};
    if (!passage.source->require(start, start + Scale(passage).frameLength)) // with what follows the file's end
        return false;
    if (!readAnalysisFrame({passage.source->getClient(), passage.source->getRings(),
                            ZKSoundFile::getCachePrefetchDuration(), ZKSoundFile::getCacheBufferDuration()},
                           {frameSize, decimation, window, channels}, start, outputs))
        return false;
    if (start >= 0)
        return true;
    // Before the file's beginning is silence.
    const int64_t count = decimation == 0 ? -start * 2 : -start / decimation + 1;
    // With a decimation of 2 and a start of -100, 100 / 2 + 1 = 51 samples are silenced; in a
    // doubled file it would be 200. Further back, the whole frame is.
    for (auto& frame : frames)
        std::fill_n(frame.begin(), std::min<int64_t>(count, frameSize), 0.0f);
    return true;
}

// Fills only the work area: what _spectra has measured stays as it was.
bool SXPhaseVocoderMode::transformFrame(const SXPlayPassage& passage, int64_t start) noexcept {
    SXVocoderWork& work = *passage.buffer.vocoderWork;
    if (!readFrame(passage, start, work.analysisWindow.data()))
        return false;
    for (size_t channel = 0; channel < static_cast<size_t>(passage.getChannelCount()); ++channel)
        work.transformer->forward(work.spectra[channel].data(), work.frames[channel].data());
    return true;
}

bool SXPhaseVocoderMode::measureFrame(const SXPlayPassage& passage, int64_t start) noexcept {
    if (!transformFrame(passage, start))
        return false;
    for (size_t channel = 0; channel < static_cast<size_t>(passage.getChannelCount()); ++channel)
        _spectra[channel].measure(passage.buffer.vocoderWork->spectra[channel].data());
    // This must be worked out before _measuredFrame is overwritten. Only two frames exactly a hop
    // apart show how far the bins advance in one, so after a leap it is false until the following
    // frame has been measured.
    _areAdvancesKnown = _measuredFrame != none && _measuredFrame + Scale(passage).hop == start;
    _measuredFrame = start;
    return true;
}

// -- Frames

// The song's place is a sum of steps, which differ a little with the length of the buffers.
int64_t SXPhaseVocoderMode::getPlace() const noexcept {
    // 99.9995 thus counts as 100, not as 99.
    return static_cast<int64_t>(_line.position + positionTolerance);
}

bool SXPhaseVocoderMode::beginPlainly(const SXPlayPassage& passage) noexcept {
    const SXVocoderWork& work = *passage.buffer.vocoderWork;
    _frameBase = _lastFrame = getPlace();
    // The place may lie a hair after the position, as 100 does for 99.9995. The reader then begins
    // at 0 instead of before it.
    _readPosition = std::max(_line.position - static_cast<double>(_lastFrame), 0.0);
    _measuredFrame = none;
    _isVocoding = false;
    // This frame replaces the whole sum, so it has a window of its own and gets no synthesis
    // window. Later frames are added on top by addFrame.
    if (!readFrame(passage, _lastFrame, work.overlapNorm.data()))
        return false;
    for (size_t channel = 0; channel < _overlaps.size(); ++channel) {
        std::copy(work.frames[channel].begin(), work.frames[channel].end(), _overlaps[channel].begin() + 1);
        // No earlier sample was read, so the first one is repeated for the interpolation.
        _overlaps[channel][0] = _overlaps[channel][1];
    }
    return true;
}

// Plain frames keep to a grid of hops: with a base of 1000, a hop of 512 and the song at 2100,
// (1100 + 256) / 512 = 2 hops give 2024.
int64_t SXPhaseVocoderMode::chooseFrame(const SXPlayPassage& passage) noexcept {
    const Scale scale(passage);
    int64_t start = getPlace();
    // Whole hops from the first frame, so that they follow each other for as long as they can.
    if (!_isVocoding || (passage.buffer.playbackSpeed >= slowSpeed && !passage.buffer.isTimeDrivenExternally))
        start = _frameBase + (start - _frameBase + scale.hop / 2) / scale.hop * scale.hop;
    // A frame that ends before the attack can't let it be heard early, and backwards nothing is
    // held back.
    if (_attack == none || passage.buffer.direction < 1 || start + scale.frameLength <= _attack)
        return start;
    // The attack must not be heard before its time.
    _isAttackInTime = _isAttackInTime || (!_isVocoding && isInTimeForAttack(passage, start));
    // Once in time, the attack stays so until awaitAttack looks for another. Otherwise the last
    // frame is repeated; as that is no hop further on, addFrame leaves the plain frames for the
    // vocoder.
    return _isAttackInTime ? start : _lastFrame;
}

bool SXPhaseVocoderMode::addFrame(const SXPlayPassage& passage) noexcept {
    // The sum moves down by one hop, just as play takes a hop from _readPosition. Element 0 then
    // holds the last sample before the new origin.
    for (Overlap& overlap : _overlaps) {
        std::copy(overlap.begin() + hop, overlap.end(), overlap.begin());
        std::fill(overlap.end() - hop, overlap.end(), 0.0f);
    }

    const int64_t start = chooseFrame(passage);
    if (!_isVocoding && start != _lastFrame + Scale(passage).hop && !switchOn(passage))
        return false;

    const SXVocoderWork& work = *passage.buffer.vocoderWork;
    if (!(_isVocoding ? vocodeFrame(passage, start) : readFrame(passage, start, work.analysisWindow.data())))
        return false;
    for (size_t channel = 0; channel < static_cast<size_t>(passage.getChannelCount()); ++channel)
        for (size_t i = 0; i < frameSize; ++i)
            _overlaps[channel][i + 1] += work.frames[channel][i] * work.synthesisWindow[i];
    _lastFrame = start;
    return true;
}

// The bins go on from where the last plain frame has them.
bool SXPhaseVocoderMode::switchOn(const SXPlayPassage& passage) noexcept {
    if (!measureFrame(passage, _lastFrame))
        return false;
    for (SXVocoderSpectrum& spectrum : _spectra)
        spectrum.begin();
    _isVocoding = true;
    return true;
}

bool SXPhaseVocoderMode::vocodeFrame(const SXPlayPassage& passage, int64_t start) noexcept {
    // Both conditions are needed: right after switchOn a repeated frame is the measured one, but
    // its advances aren't known yet, so the frame before it has to be measured first.
    if (start == _measuredFrame && _areAdvancesKnown) { // the song stands still
        // The measurements still hold, but the work area must be filled again, as synthesize is
        // handed these same spectra.
        if (!transformFrame(passage, start))
            return false;
    } else {
        // When frames follow each other by a hop, the one before was measured last time and one
        // transform is enough. After any other step it takes two.
        const int64_t frameBefore = start - Scale(passage).hop;
        if (_measuredFrame != frameBefore && !measureFrame(passage, frameBefore))
            return false;
        if (!measureFrame(passage, start))
            return false;
    }

    // What the reader would fold back is left out.
    SXVocoderWork& work = *passage.buffer.vocoderWork;
    // At a read rate of 2 only the lower half of the bins remains.
    const auto end = static_cast<int32_t>(SXVocoderWork::binCount / std::max(_readRate, 1.0));
    for (size_t channel = 0; channel < static_cast<size_t>(passage.getChannelCount()); ++channel) {
        _spectra[channel].synthesize(work.spectra[channel].data(), end);
        work.transformer->inverse(work.spectra[channel].data(), work.frames[channel].data());
    }
    return true;
}

// -- Attacks

void SXPhaseVocoderMode::awaitAttack(const SXPlaySegment& segment) noexcept {
    _attack = none;
    _isAttackInTime = false;
    for (int32_t note = 0; note < segment.getNoteCount() && _attack == none; ++note) {
        const double time = segment.getNote(note).sourceTime;
        const int64_t start = static_cast<int64_t>(segment.fileStartSample + time * segment.sampleRate);
        // Attacks within the lead are passed over, so that beginAttack, which is called at most
        // 100 samples before one, finds the next and not the same again.
        if (start > getPlace() + attackLead && segment.hasSharpAttack(note))
            _attack = start;
    }
}

int32_t SXPhaseVocoderMode::countFramesToAttack(int32_t limit) const noexcept {
    if (_attack == none)
        return limit;
    // With an attack at 10000, the song at 9000 and a step of 2, 899.999 / 2 is rounded up to 450
    // frames, which lead to 9900, where the lead begins.
    const double distance = static_cast<double>(_attack - attackLead) - _line.position - positionTolerance;
    const double frameCount = std::ceil(distance / _line.step);
    // For an attack ahead, a standstill gives an infinite count and going backwards a negative
    // one: both leave the limit as it is.
    return frameCount > 0 && frameCount < limit ? static_cast<int32_t>(frameCount) : limit;
}

// Compares when the reader would get to the attack with when the song does. If the attack is 2000
// samples away at a speed of 0.8, the song needs 2500. At the recording's own pitch, a frame
// starting at the song's place would bring it 500 samples early, which is too much at 44100 Hz,
// where 100 are tolerated.
bool SXPhaseVocoderMode::isInTimeForAttack(const SXPlayPassage& passage, int64_t start) const noexcept {
    const double speed = passage.buffer.playbackSpeed * passage.segment.rate;
    const double restOfSong = (static_cast<double>(_attack) - _line.position) / speed;
    const double restOfSound = restOfSong * _readRate / Scale(passage).ratio;
    return std::abs(static_cast<double>(start - _attack) + restOfSound) <= attackTolerance * passage.segment.sampleRate;
}

bool SXPhaseVocoderMode::beginAttack(const SXPlayPassage& passage) noexcept {
    // The next attack is sought on every way out: otherwise play would begin this one again at
    // each call.
    awaitAttack(passage.segment);
    if (!_isVocoding || passage.buffer.direction < 1)
        return true;

    constexpr size_t crossfadeLength = attackLead; // then the attack is heard alone
    std::array<std::array<float, crossfadeLength>, 2> sounds;
    const auto firstSample = static_cast<int32_t>(_readPosition + positionTolerance); // it may lie a hair before that
    // Copied now, because beginPlainly overwrites the overlaps.
    for (size_t channel = 0; channel < sounds.size(); ++channel)
        std::copy_n(_overlaps[channel].begin() + firstSample, crossfadeLength, sounds[channel].begin());
    // The attack is read as far between two samples as what sounds: otherwise there would be a step.
    const double partOfSample = std::max(_readPosition - firstSample, 0.0);
    // If the reader is at 37.25 and the song at 9900.6, the song moves to 9900.25, and
    // beginPlainly sets the reader to 0.25.
    _line.position = std::round(_line.position - partOfSample) + partOfSample;
    if (!beginPlainly(passage))
        return false;
    for (size_t channel = 0; channel < sounds.size(); ++channel)
        for (size_t i = 0; i < crossfadeLength; ++i) {
            // From 0.01 at the first sample to 1 at the last, where nothing of the old sound is
            // left.
            const float weight = static_cast<float>(i + 1) / crossfadeLength;
            _overlaps[channel][i] = _overlaps[channel][i] * weight + sounds[channel][i] * (1 - weight);
        }
    return true;
}
