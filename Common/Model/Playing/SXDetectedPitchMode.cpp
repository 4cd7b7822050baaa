/*
 * Plays a tone from a table, whose frequency and level follow the curves of the segment. begin
 * sets the frequency at once, update aims both ramps at the end of the control period, and play
 * reads the ramps frame by frame and then moves them on.
 */
#include "Common/Model/Playing/SXDetectedPitchMode.h"

#include "Common/Model/Playing/SXPlayTables.h"
#include "Common/Model/Playing/SXSegmentCurves.h"

namespace {

float findPitchFactor(const SXPlayPassage& passage) {
    const auto& melodyValues = passage.segment.melodyValues;
    const float melodyRatio = melodyValues ? float(melodyValues->melodyPitchRatio) : 1;
    return SXPlayFactors::limitFactor(passage.buffer.parameters.pitch * melodyRatio);
}

} // namespace

SXDetectedPitchMode::SXDetectedPitchMode() : _tables(SXPlayTables::get()) {}

bool SXDetectedPitchMode::begin(const SXPlayPassage& passage, int32_t frame) noexcept {
    const SXSegmentPlace place = SXSegmentPlace::find(passage.segment, passage.getSongTime(frame));
    _pitchFactor.set(findPitchFactor(passage));
    _frequency.value = SXReadPitch(passage.segment, place.entry) * _pitchFactor.getValue();
    // The level starts anew and gets its first aim in update, while the frequency is right from
    // the first frame on.
    _level = {};
    _phase = 0;
    return true;
}

int32_t SXDetectedPitchMode::update(const SXPlayPassage& passage, int32_t frame) noexcept {
    const SXPlaySegment& segment = passage.segment;
    // The factor has to glide first, as the aim of the frequency is multiplied by it.
    _pitchFactor.glideFactor(findPitchFactor(passage), controlPeriod, passage.buffer);
    const double nextTime = passage.getNextTime(frame);
    const SXSegmentPlace next = SXSegmentPlace::find(segment, nextTime);
    _frequency.approach(SXReadPitch(segment, next.entry) * _pitchFactor.getValue());
    _level.approach(SXReadSourceLevel(segment, next.entry) * passage.soundRange.getSegmentFadeGain(nextTime));
    return controlPeriod;
}

int32_t SXDetectedPitchMode::play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept {
    SXSound sound;
    for (int32_t i = 0; i < count; ++i) {
        sound[0][i] = sound[1][i] = _tables.getTone(_phase);
        // The phase counts cycles: 441 Hz at 44100 frames a second add 0.01 to it. It goes on
        // across calls, so that the tone has no jumps.
        _phase += _frequency.at(i) / static_cast<float>(passage.buffer.sampleRate);
        _phase -= std::floor(_phase);
    }
    passage.add(sound, frame, count, _level);
    // Not before the sound is added, because at(i) counts from where a ramp stands.
    _level.advance(count);
    _frequency.advance(count);
    return count;
}
