#include "Common/Model/Playing/SXDetectedPitchMode.h"

#include "Common/Model/Playing/SXPlayTables.h"
#include "Common/Model/Playing/SXSegmentCurves.h"

SXDetectedPitchMode::SXDetectedPitchMode() : _tables(SXPlayTables::get()) {}

void SXDetectedPitchMode::restart() noexcept {
    _isRunning = false;
    _countdown = 0;
}

int32_t SXDetectedPitchMode::render(const SXPlayPassage& passage) noexcept {
    SXSound sound;
    for (int32_t frame = 0; frame < passage.frameCount;) {
        if (_countdown == 0 && !update(passage, passage.getSongTime(frame)))
            return frame;
        const int32_t count = std::min(_countdown, passage.frameCount - frame);
        for (int32_t i = 0; i < count; ++i) {
            sound[0][i] = sound[1][i] = _tables.getTone(_phase);
            _phase += _frequency.at(i) / static_cast<float>(passage.buffer.sampleRate);
            _phase -= std::floor(_phase);
        }
        passage.add(sound, frame, count, _level);
        _level.advance(count);
        _frequency.advance(count);
        _countdown -= count;
        frame += count;
    }
    return passage.frameCount;
}

bool SXDetectedPitchMode::update(const SXPlayPassage& passage, double songTime) noexcept {
    const SXPlaySegment& segment = passage.segment;
    if (!passage.soundRange.contains(songTime))
        return false;
    const auto getPitch = [&](const SXSegmentPlace& place) {
        return SXReadTable(segment, segment.segmentTableB, place.entry);
    };
    const float melodyRatio = segment.melodyValues ? float(segment.melodyValues->melodyPitchRatio) : 1;
    const float factor = SXPlayFactors::limitFactor(passage.buffer.parameters.pitch * melodyRatio);
    if (!_isRunning) {
        _pitchFactor.set(factor);
        _frequency.value = getPitch(SXSegmentPlace::find(segment, songTime)) * factor;
        _level.value = 0;
        _phase = 0;
    }
    _isRunning = true;

    _pitchFactor.glideFactor(factor, controlPeriod, passage.buffer);
    const double nextTime = songTime + controlPeriod * passage.songTimeStep;
    const SXSegmentPlace next = SXSegmentPlace::find(segment, nextTime);
    _frequency.approach(getPitch(next) * _pitchFactor.getValue());
    _level.approach(SXReadSourceCurve(segment, segment.sourceCurveB, next.entry) *
                    passage.soundRange.getSegmentFadeGain(nextTime));
    _countdown = controlPeriod;
    return true;
}
