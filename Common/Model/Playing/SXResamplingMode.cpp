#include "Common/Model/Playing/SXResamplingMode.h"

#include "Common/Model/Playing/SXSegmentCurves.h"

void SXResamplingMode::restart() noexcept {
    _isRunning = false;
    _countdown = 0;
}

int32_t SXResamplingMode::render(const SXPlayPassage& passage) noexcept {
    SXSound sound;
    for (int32_t frame = 0; frame < passage.frameCount;) {
        if (_countdown == 0 && !update(passage, frame))
            return frame;
        const int32_t count = std::min(_countdown, passage.frameCount - frame);
        if (!passage.require(_line, count))
            return frame;
        for (int32_t channel = 0; channel < passage.getChannelCount(); ++channel)
            passage.read(channel, _line, sound[static_cast<size_t>(channel)], count);
        passage.add(sound, frame, count, _level);
        _line.position += count * _line.step;
        _level.advance(count);
        _countdown -= count;
        frame += count;
    }
    return passage.frameCount;
}

bool SXResamplingMode::update(const SXPlayPassage& passage, int32_t frame) noexcept {
    const double songTime = passage.getSongTime(frame);
    if (!passage.soundRange.contains(songTime))
        return false;
    const Period period{frame, songTime, songTime + controlPeriod * passage.songTimeStep};
    if (!_isRunning) {
        _level = {};
        begin(passage, period);
    }
    _isRunning = true;
    const double nextEntry = follow(passage, period);
    _level.approach(SXReadTable(passage.segment, passage.segment.segmentTableA, nextEntry) *
                    passage.soundRange.getSegmentFadeGain(period.nextTime));
    _countdown = controlPeriod;
    return true;
}
