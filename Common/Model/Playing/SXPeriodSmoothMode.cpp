/*
 * Builds the sound from overlapping grains, each a windowed piece of the recording around a pulse.
 * The next grain is always made ahead: play launches it when the clock reaches its launch time,
 * and launch at once prepares the one after it, whose window decides how the launched one fades
 * out. The clock and the marks count samples at the rate of the file, while the analysis mark is a
 * position in the recording. play never renders past a launch, so grains begin only between two
 * calls of renderGrains.
 */
#include "Common/Model/Playing/SXPeriodSmoothMode.h"

#include "Common/Model/Playing/SXBell.h"

#include <limits>

namespace {

// By how much of its distance a grain comes nearer to its pulse than the one before.
constexpr double pulseWeight = 0.1;

// Half the length of a grain, in samples of the synthesis clock.
float chooseWindow(const SXPeriods& periods) {
    const bool isLower = periods.synthesis > periods.formant;
    // With a formant period of 200, a synthesis period of 80 gives 160, and one of 150 gives 200.
    return isLower ? periods.getWindowOfLowerPitch() : std::min(periods.formant, 2 * periods.synthesis);
}

} // namespace

void SXPeriodSmoothMode::Grain::add(int32_t channel, const SXSamples& samples, SXSamples& sum,
                                    int32_t count) const noexcept {
    const float constant = constants[static_cast<size_t>(channel)];
    for (int32_t i = 0; i < count; ++i) {
        const float position = windowPosition + static_cast<float>(i) * windowStep;
        // Behind the middle the position runs fallRatio times as fast: with a ratio of 2, a
        // position of 0.75 reads the bell at 1, and the fall takes half as long as the rise.
        const float bellPosition = position + std::max(position - 0.5f, 0.0f) * (fallRatio - 1);
        sum[i] += (samples[i] - constant) * gain * SXGetBell(bellPosition);
    }
}

void SXPeriodSmoothMode::Grain::advance(double frameCount) noexcept {
    line.position += frameCount * line.step;
    windowPosition += static_cast<float>(frameCount) * windowStep;
}

void SXPeriodSmoothMode::segmentDidChange(const SXPlayPassage& passage) noexcept {
    _note.find(passage.segment, passage.songTime);
}

bool SXPeriodSmoothMode::begin(const SXPlayPassage& passage, int32_t frame) noexcept {
    const SXPlaySegment& segment = passage.segment;
    const double songTime = passage.getSongTime(frame);
    // makeGrain needs the ratio for the steps of the first grain.
    _ratio = passage.getSourceRatio();
    _note.begin(passage, songTime);
    _level = {};
    _grains = {};

    // The first grain lies around the nearest pulse. Its middle may have passed already.
    const SXSegmentPlace place = passage.findPlace(songTime);
    SXPeriods periods = SXPeriods::find(segment, place.entry, _note);
    const float distance = passage.source->findPulse(place.sample, periods.analysis);
    _analysisMark = place.sample + distance;
    _formants.restart();
    _formants.listen(passage, _analysisMark, periods);
    periods.formant = _formants.findFormant(periods);
    _synthesisPeriod = periods.synthesis;
    _clock = 0;
    // The distance is stretched from the recording's periods to those that sound: 30 samples
    // become 60 when the periods are 100 and 200. It is below 0 for a pulse that has passed.
    _mark = distance * periods.synthesis / periods.analysis;
    _next = makeGrain(passage, periods);
    // A grain begins half its length before its mark, so this too may lie before the clock. play
    // then launches it at once, partly gone by.
    _launchTime = _mark - chooseWindow(periods);
    passage.startRecording(frame, _note.findPeriod(passage, place.entry), place.entry);
    return true;
}

int32_t SXPeriodSmoothMode::update(const SXPlayPassage& passage, int32_t frame) noexcept {
    _ratio = passage.getSourceRatio();
    _note.follow(passage, frame);
    const double nextTime = passage.getNextTime(frame);
    const double nextEntry = SXSegmentPlace::find(passage.segment, nextTime).entry;
    // Only the level follows in each control period. A grain keeps the pitch and formants it was
    // made with.
    _level.approach(passage.findLevel(nextEntry, nextTime));
    passage.record(frame + controlPeriod, _note.findPeriod(passage, nextEntry), nextEntry);
    return controlPeriod;
}

int32_t SXPeriodSmoothMode::play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept {
    // More than one grain may be due in the same frame. Each launch sets a new launch time.
    while (_clock >= _launchTime)
        launch(passage, frame);
    count = std::min(count, countFramesToLaunch());
    // On failure the clock and the grains stay where they are. What was launched above remains,
    // and as the launch time now lies ahead, the next try does not launch it again.
    if (!renderGrains(passage, frame, count))
        return 0;
    _clock += count * _ratio;
    _level.advance(count);
    _note.advance(count);
    return count;
}

// -- Grains

int32_t SXPeriodSmoothMode::countFramesToLaunch() const noexcept {
    // Rounded up, as a grain can only begin on a whole frame: 3.2 frames become 4, and launch
    // makes up for the 0.8 that it comes too late.
    const double frameCount = std::ceil((_launchTime - _clock) / _ratio);
    // Compared before the cast, so that a count too large for an integer never gets there.
    return frameCount < controlPeriod ? std::max(static_cast<int32_t>(frameCount), 1) : controlPeriod;
}

void SXPeriodSmoothMode::launch(const SXPlayPassage& passage, int32_t frame) noexcept {
    // The places are used in turn, so the new grain replaces the oldest one.
    _lastGrain = (_lastGrain + 1) % _grains.size();
    _grains[_lastGrain] = _next;
    // The part of a frame by which the launch is late is skipped in the recording and in the
    // window alike, so that the pitch does not depend on where the frames fall.
    _grains[_lastGrain].advance((_clock - _launchTime) / _ratio);
    _note.follow(passage, frame);
    // This replaces _next, so the grain had to be copied before. The ratio below needs the step of
    // the new one: after a window of 100, one of 200 gives 0.5, and the fall takes twice as long.
    prepareNext(passage, frame);
    // It fades out while the next one fades in, also where periods change: otherwise there would be a hole.
    _grains[_lastGrain].fallRatio = _next.windowStep / _grains[_lastGrain].windowStep;
}

void SXPeriodSmoothMode::prepareNext(const SXPlayPassage& passage, int32_t frame) noexcept {
    const auto findPlace = [&](double mark) {
        // From samples of the clock to frames: a mark 300 samples ahead is 200 frames away at a
        // ratio of 1.5.
        const double frameCount = (mark - _clock) / _ratio;
        return passage.findPlace(passage.getSongTime(frame) + frameCount * passage.songTimeStep);
    };
    // The period there tells how far away the grain lies, which is another place where periods change.
    SXPeriods periods = SXPeriods::find(passage.segment, findPlace(_mark + _synthesisPeriod).entry, _note);
    const SXSegmentPlace place = findPlace(_mark + periods.synthesis);
    // The nearest one of the recording's own periods, counted from the last one, which may be the same.
    const double count = std::round((place.sample - _analysisMark) / periods.analysis);
    // A place 240 samples on, with periods of 100, gives a count of 2 and a distance of 200. The
    // count is 0 when a slow song repeats a period, and below 0 when it runs backwards.
    const double distance = count * periods.analysis;
    double correction = 0;
    // A repeated period keeps its mark and its purity, and there is no distance to divide by
    // further down.
    if (count != 0) {
        // Only a tenth of the way, so that one badly found pulse hardly shifts the grain. A
        // correction of 4 over a distance of 200 makes the synthesis period 1.02 times as long.
        correction = pulseWeight * passage.source->findPulse(_analysisMark + distance, periods.analysis);
        _analysisMark += distance + correction;
        _formants.listen(passage, _analysisMark, periods);
    }
    periods.formant = _formants.findFormant(periods);
    // Where the recording's periods are shorter or longer than the analysis says, so are these.
    _synthesisPeriod = periods.synthesis * static_cast<float>(count != 0 ? 1 + correction / distance : 1);
    // So much later than its own place the grain would sound.
    const double delay = place.sample + _synthesisPeriod - periods.synthesis - _analysisMark;
    // How many samples the recording moves on while the clock moves by one, around the next mark.
    const double speed = (place.sample - findPlace(_mark).sample) / periods.synthesis;
    _synthesisPeriod -= periods.synthesis * periods.findReturn(static_cast<float>(delay) / periods.synthesis, 1, speed);
    // The mark needs the final period, and the launch time needs the final mark.
    _mark += _synthesisPeriod;
    _next = makeGrain(passage, periods);
    _launchTime = _mark - chooseWindow(periods);
}

SXPeriodSmoothMode::Grain SXPeriodSmoothMode::makeGrain(const SXPlayPassage& passage,
                                                        const SXPeriods& periods) const noexcept {
    const double window = chooseWindow(periods);
    // A formant period of 100 for a recorded one of 200 reads the recording twice as fast.
    const double speed = periods.analysis / periods.formant;
    // Only a window over two periods leaves nothing of them but what sounds.
    std::array<float, 2> constants{};
    // With a formant period of 200, a synthesis period of 80 has a window of 160 and needs the
    // mean, while one of 120 has the full 200 and does not.
    if (window < periods.formant && periods.synthesis < periods.formant)
        for (int32_t channel = 0; channel < passage.getChannelCount(); ++channel)
            constants[static_cast<size_t>(channel)] =
                passage.findMean(channel, _analysisMark, static_cast<float>(window * speed));
    // The line starts so early that it meets the mark in the middle of the window: with a mark of
    // 1000, a window of 100 and a speed of 2 it starts at 800, and at a ratio of 1 it is at 1000
    // after 100 frames, when the window stands at 0.5.
    return {.line = {_analysisMark - window * speed, speed * _ratio},
            .constants = constants,
            .gain = periods.getGain(),
            .windowPosition = 0,
            .windowStep = static_cast<float>(_ratio / (2 * window))};
}

bool SXPeriodSmoothMode::renderGrains(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept {
    double first = std::numeric_limits<double>::max();
    double end = 0;
    for (const Grain& grain : _grains)
        if (grain.isSounding()) {
            first = std::min(first, grain.line.position);
            end = std::max(end, grain.line.position + count * grain.line.step);
        }
    // When no grain sounds, end stays below first and nothing is asked for. Grains read forward
    // even when the song runs backwards, so their positions now are the lowest ones.
    if (end > first && !passage.source->require(static_cast<int64_t>(first) - 1, static_cast<int64_t>(end) + 3))
        return false;

    SXSound sum{};
    for (Grain& grain : _grains) {
        if (!grain.isSounding())
            continue;
        // The frames up to the end of the window: 0.1 left at a step of 0.03 make 4. Further on
        // the bell would rise again.
        const float restCount = std::ceil((grain.getWindowEnd() - grain.windowPosition) / grain.windowStep);
        const int32_t grainCount = restCount < static_cast<float>(count) ? static_cast<int32_t>(restCount) : count;
        for (int32_t channel = 0; channel < passage.getChannelCount(); ++channel) {
            SXSamples samples;
            passage.read(channel, grain.line, samples, grainCount);
            grain.add(channel, samples, sum[static_cast<size_t>(channel)], grainCount);
        }
        // Only after both channels have read from the same line, and by the whole count, even if
        // the window ended earlier.
        grain.advance(count);
    }
    passage.add(sum, frame, count, _level);
    return true;
}
