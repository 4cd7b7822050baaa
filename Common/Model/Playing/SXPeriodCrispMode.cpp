/*
 * Lays two overlapping copies of the recording's present period over each other, in every frame
 * anew. begin puts the line, the phase and the clock around a pulse, update aims the ramps and the
 * steps at the place where the song stands one control period later, and play has placeCopies turn
 * them into positions and weights before it reads and mixes the samples. The note has to be
 * brought up to date before findShape, which finds the periods with it.
 */
#include "Common/Model/Playing/SXPeriodCrispMode.h"

#include "Common/Model/Playing/SXBell.h"

namespace {

// By how much of its distance the copies come nearer to the pulse in a control period.
constexpr float pulseWeight = 0.05f;

} // namespace

SXPeriodCrispMode::Shape SXPeriodCrispMode::findShape(const SXPlayPassage& passage,
                                                      const SXSegmentPlace& place) noexcept {
    SXPeriods periods = SXPeriods::find(passage.segment, place.entry, _note);
    // This changes what the follower remembers, and findFormant answers from it, so the order
    // matters.
    _formants.listen(passage, place.sample, periods);
    periods.formant = _formants.findFormant(periods);
    const bool isLower = periods.synthesis > periods.formant;
    // With a window of one sounding period the weights of two neighbouring copies add up to 1. The
    // lower limit of 2 also keeps placeCopies from dividing by 0.
    const float window = isLower ? periods.getWindowOfLowerPitch() : periods.synthesis;
    return {periods, std::max(window, 2.0f)};
}

// Only a window over two periods leaves nothing of them but what sounds.
float SXPeriodCrispMode::findConstant(const SXPlayPassage& passage, int32_t channel, double pulse,
                                      const Shape& shape) noexcept {
    const SXPeriods& periods = shape.periods;
    // The window is in samples as they sound, the mean is taken in those of the recording: a
    // window of 80 with periods of 150 and 100 for analysis and formant covers 120.
    return periods.synthesis < periods.formant
               ? passage.findMean(channel, pulse, shape.window * periods.analysis / periods.formant)
               : 0;
}

void SXPeriodCrispMode::segmentDidChange(const SXPlayPassage& passage) noexcept {
    _note.find(passage.segment, passage.songTime);
}

bool SXPeriodCrispMode::begin(const SXPlayPassage& passage, int32_t frame) noexcept {
    const double songTime = passage.getSongTime(frame);
    _note.begin(passage, songTime);

    const SXSegmentPlace place = passage.findPlace(songTime);
    // It has to forget before findShape listens, or the purity of an earlier place would lower the
    // threshold here.
    _formants.restart();
    const Shape shape = findShape(passage, place);
    _level = {};
    // The values are set, not approached, so that the first copy has its right shape at once.
    _synthesisPeriod.value = shape.periods.synthesis;
    _analysisPeriod.value = shape.periods.analysis;
    _formantPeriod.value = shape.periods.formant;
    _window.value = shape.window;
    _line.position = place.sample;
    // The first copy lies around the nearest pulse.
    const float distance = passage.source->findPulse(place.sample, shape.periods.analysis);
    const float periodsToPulse = distance / shape.periods.analysis;
    // With a period of 100, a pulse 30 samples ahead gives a phase of 0.7, and one 30 samples
    // behind gives 0.3. The clock starts equal to it, so that the middle of a copy falls on the
    // pulse.
    _clock = _phase = periodsToPulse > 0 ? 1 - periodsToPulse : -periodsToPulse;
    for (int32_t channel = 0; channel < passage.getChannelCount(); ++channel)
        _constants[static_cast<size_t>(channel)].value = findConstant(passage, channel, place.sample + distance, shape);
    passage.startRecording(frame, _note.findPeriod(passage, place.entry), place.entry);
    return true;
}

int32_t SXPeriodCrispMode::update(const SXPlayPassage& passage, int32_t frame) noexcept {
    _ratio = passage.getSourceRatio();
    _note.follow(passage, frame);
    const double nextTime = passage.getNextTime(frame);
    const SXSegmentPlace next = passage.findPlace(nextTime);
    const Shape shape = findShape(passage, next);
    _level.approach(passage.findLevel(next.entry, nextTime) * shape.periods.getGain());
    _synthesisPeriod.approach(shape.periods.synthesis);
    _analysisPeriod.approach(shape.periods.analysis);
    _formantPeriod.approach(shape.periods.formant);
    _window.approach(shape.window);
    // The pulse that the line has passed last, as the phase tells how many periods ago that was.
    const double pulse = _line.position - static_cast<double>(_phase * _analysisPeriod.value);
    // Of the pulses that lie whole periods away from this one, the nearest to the next place: from
    // 1000 in steps of 100, a place at 1230 gives 1230 - 30 = 1200.
    const double nextPulse = next.sample - std::remainder(next.sample - pulse, shape.periods.analysis);
    for (int32_t channel = 0; channel < passage.getChannelCount(); ++channel)
        _constants[static_cast<size_t>(channel)].approach(findConstant(passage, channel, nextPulse, shape));
    // Measured from where the line really is, so that rounding does not add up over time. The step
    // is below 0 when the song runs backwards.
    _line.step = (next.sample - _line.position) / controlPeriod;
    // A pulse 20 samples away is approached by 20 * 0.05 = 1 sample, spread over the control
    // period.
    _slide = pulseWeight / controlPeriod * passage.source->findPulse(pulse, _analysisPeriod.value);
    const float periodCount = controlPeriod * _ratio / shape.periods.synthesis;
    // The remainder takes the shorter way round: a phase of 0.1 and a clock of 0.9 are 0.2 apart,
    // not -0.8.
    _return = shape.periods.findReturn(std::remainder(_phase - _clock, 1.0f), periodCount, _line.step / _ratio) /
              controlPeriod;
    passage.record(frame + controlPeriod, _note.findPeriod(passage, next.entry), next.entry);
    return _note.countFramesToChange(passage, frame, controlPeriod);
}

int32_t SXPeriodCrispMode::play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept {
    const auto longestPeriod = static_cast<int64_t>(std::max(_analysisPeriod.value, _analysisPeriod.at(count)));
    // The line may run either way, and the copies read up to one period before and behind it. When
    // the source cannot provide that, nothing has moved yet, and the same frames can be played
    // later.
    const auto [first, last] = std::minmax({_line.position, _line.position + count * _line.step});
    if (!passage.source->require(static_cast<int64_t>(first) - longestPeriod - 2,
                                 static_cast<int64_t>(last) + longestPeriod + 4))
        return 0;

    // Of the two copies that may overlap, one fades out while the next one fades in.
    Copy copies[2];
    // This moves the line, the clock and the phase on by count frames. It is done once, so that
    // both channels read the same positions. The ramps move only after the mixing, which still
    // reads them from their start.
    placeCopies(copies, count);
    SXSound sum{};
    for (int32_t channel = 0; channel < passage.getChannelCount(); ++channel)
        for (const Copy& copy : copies) {
            SXSamples samples;
            SXSamples samplesBefore;
            passage.read(channel, copy.positions, samples, count);
            passage.read(channel, copy.positionsBefore, samplesBefore, count);
            SXSamples& out = sum[static_cast<size_t>(channel)];
            const SXRamp constant = _constants[static_cast<size_t>(channel)];
            for (int32_t i = 0; i < count; ++i)
                out[i] +=
                    copy.weights[i] * (samples[i] + copy.blends[i] * (samplesBefore[i] - samples[i]) - constant.at(i));
        }
    passage.add(sum, frame, count, _level);
    for (SXRamp* ramp :
         {&_level, &_synthesisPeriod, &_analysisPeriod, &_formantPeriod, &_window, &_constants[0], &_constants[1]})
        ramp->advance(count);
    _note.advance(count);
    return count;
}

void SXPeriodCrispMode::placeCopies(Copy (&copies)[2], int32_t count) noexcept {
    for (int32_t i = 0; i < count; ++i) {
        const float synthesisPeriod = _synthesisPeriod.at(i);
        const float analysisPeriod = _analysisPeriod.at(i);
        const auto place = [&](Copy& copy, float time) {
            // The period goes by with the speed of the formants, and begins anew under a blend with the one before.
            const float periods = time / _formantPeriod.at(i) - _phase;
            // In the middle of a copy, where time is 0, a phase of 0.3 gives -0.3 periods and a
            // blend of 0.7. The earlier position then lies 0.3 periods behind the line, right on
            // the pulse, and the other one on the pulse after it. Where the blend jumps from 1 to
            // 0, both sides of the jump read the sample at the line.
            const float blend = periods - std::floor(periods);
            const auto index = static_cast<size_t>(i);
            copy.positions[index] = _line.position + blend * analysisPeriod;
            copy.positionsBefore[index] = copy.positions[index] - analysisPeriod;
            copy.blends[i] = blend;
            // Times from minus to plus one window become 0 to 1. Beyond that the bell would rise
            // again, so the clamp holds it at its ends.
            copy.weights[i] = SXGetBell(std::clamp(0.5f + 0.5f * time / _window.at(i), 0.0f, 1.0f));
        };
        place(copies[0], _clock * synthesisPeriod);
        // The middle of this copy is one period ahead. With a window of one period, a clock of
        // 0.25 gives weights of about 0.85 and 0.15. When the clock wraps, this copy takes the
        // place of the first one without a jump.
        place(copies[1], (_clock - 1) * synthesisPeriod);

        // Both slide towards the pulse together, so that the copies go on as they were.
        _clock += _ratio / synthesisPeriod - _slide / analysisPeriod + _return;
        // The pulse lies at the position minus the phase times the period, so a smaller phase
        // moves it forward by the slide.
        _phase += (static_cast<float>(_line.step) - _slide) / analysisPeriod;
        for (float* periods : {&_clock, &_phase})
            if (*periods < 0 || *periods >= 1) // rounding takes long
                *periods -= std::floor(*periods);
        _line.position += _line.step;
    }
}
