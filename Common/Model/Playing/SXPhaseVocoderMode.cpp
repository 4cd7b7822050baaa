/*
 * Moves two positions side by side: _line.position goes through the recording at the song's speed
 * and tells where frames are taken, while _readPosition goes through the sum of the frames at the
 * speed of the pitch. begin sets both, update gives them slopes towards the values at the end of a
 * control period, and play follows these slopes. play stops at the limit, at the end of a hop or
 * where an attack's lead begins, so it may answer with fewer frames than were asked for, and with
 * 0 if sound couldn't be read.
 */
#include "Common/Model/Playing/SXPhaseVocoderMode.h"

#include "Common/Model/Playing/SXPeriods.h"
#include "Common/Model/Playing/SXPlayTables.h"
#include "Common/Model/Playing/SXSegmentCurves.h"
#include "Common/Model/Signal/SXAnalysisFrames.h"

#include <tuple>
#include <utility>

namespace {

// Files of less than this rate are doubled.
constexpr double lowestFrameRate = 44000;
constexpr double rateTolerance = 1e-6;

// The pitch that is asked for, by that of the recording.
float findPitchRatio(const SXPlaySegment& segment, double entry, const SXPlayedNote& note) {
    constexpr float greatestRatio = SXPeriods::greatestRatio;
    return std::clamp(SXReadPitchRatio(segment, entry) * note.getPitchFactor(), 1 / greatestRatio, greatestRatio);
}

} // namespace

SXPhaseVocoderMode::SXPhaseVocoderMode() : _tables(SXPlayTables::get()) {}

SXPhaseVocoderMode::Scale::Scale(const SXPlayPassage& passage) noexcept {
    const double sampleRate = passage.segment.sampleRate;
    // 96000 Hz gives 2, 48000 Hz gives 1 and 22050 Hz gives 0, which stands for doubling.
    decimation = static_cast<int32_t>(sampleRate / lowestFrameRate);
    const bool isDoubled = decimation == 0;
    hop = isDoubled ? SXPhaseVocoderMode::hop / 2 : decimation * SXPhaseVocoderMode::hop;
    frameLength = isDoubled ? frameSize / 2 : decimation * frameSize;
    // A file of 96000 Hz played at 48000 Hz gives 2 * 1/2 = 1.
    ratio = sampleRate / passage.buffer.sampleRate * (isDoubled ? 2.0 : 1.0 / decimation);
    gain = isDoubled ? 1 : 1 / static_cast<float>(decimation);
}

// The frames, the reader and the song's place are kept, so the sound goes on from where it is.
void SXPhaseVocoderMode::segmentDidChange(const SXPlayPassage& passage) noexcept {
    _note.find(passage.segment, passage.songTime);
    awaitAttack(passage.segment);
}

bool SXPhaseVocoderMode::begin(const SXPlayPassage& passage, int32_t frame) noexcept {
    const double songTime = passage.getSongTime(frame);
    _note.begin(passage, songTime);

    const SXSegmentPlace place = passage.findPlace(songTime);
    _readRate = findPitchRatio(passage.segment, place.entry, _note) * Scale(passage).ratio;
    // Must be set before awaitAttack and beginPlainly, as both start from this place.
    _line.position = place.sample;
    awaitAttack(passage.segment);
    _level = {};
    passage.startRecording(frame, _note.findPeriod(passage, place.entry), place.entry);
    return beginPlainly(passage);
}

int32_t SXPhaseVocoderMode::update(const SXPlayPassage& passage, int32_t frame) noexcept {
    _note.follow(passage, frame);
    const double nextTime = passage.getNextTime(frame);
    const SXSegmentPlace next = passage.findPlace(nextTime);
    const Scale scale(passage);
    const double readRate = findPitchRatio(passage.segment, next.entry, _note) * scale.ratio;
    if (readRate == 1 && std::abs(_readRate - 1) < rateTolerance)
        _readRate += findReturn();
    _readRateStep = (readRate - _readRate) / controlPeriod;
    // Measured from where the song really stands, so that a shift made by beginAttack is made up
    // for within the period.
    _line.step = (next.sample - _line.position) / controlPeriod;
    // Mid and side are halved here because readOverlap adds and subtracts them at full size.
    _level.approach(passage.findLevel(next.entry, nextTime) * scale.gain * (isMidAndSide(passage) ? 0.5f : 1));
    passage.record(frame + controlPeriod, _note.findPeriod(passage, next.entry), next.entry);
    return _note.countFramesToChange(passage, frame, controlPeriod);
}

// What was transposed has left its samples by a part of one, and would be read between two of them from then on. So
// much faster it begins the control period in which it comes back.
double SXPhaseVocoderMode::findReturn() const noexcept {
    // The extra rate r falls evenly to 0 over the N samples of a control period and moves the
    // reader by r * (N + 1) / 2 in all. At 37.25, r is -0.5 / (N + 1), which takes away just the
    // 0.25.
    return (std::round(_readPosition) - _readPosition) * 2 / (controlPeriod + 1);
}

int32_t SXPhaseVocoderMode::play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept {
    // Only the first hop of the sum is complete, as later frames still add to what lies beyond it.
    if (_readPosition >= hop) {
        if (!addFrame(passage))
            return 0;
        _readPosition -= hop;
    }
    // Comes after addFrame, so that beginAttack copies its crossfade from a sum that has already
    // moved on.
    if (_attack != none && getPlace() >= _attack - attackLead && !beginAttack(passage))
        return 0;
    count = readOverlap(passage, frame, countFramesToAttack(count));
    _line.position += count * _line.step;
    _level.advance(count);
    _note.advance(count);
    return count;
}

// Goes on up to the limit, or until the next frame is needed. Answers how far it came.
int32_t SXPhaseVocoderMode::readOverlap(const SXPlayPassage& passage, int32_t frame, int32_t limit) noexcept {
    const int32_t channelCount = passage.getChannelCount();
    // Index -1 is therefore valid, and holds the sample before the origin.
    const float* const overlaps[] = {_overlaps[0].data() + 1, _overlaps[1].data() + 1};
    const bool isCubic = passage.buffer.usesBestQuality;
    SXSound sound;
    int32_t count = 0;
    for (; count < limit && _readPosition < hop; ++count) {
        float samples[2] = {};
        isCubic ? interpolateCubic(_readPosition, samples, overlaps, channelCount)
                : interpolateLinear(_readPosition, samples, overlaps, channelCount);
        const float level = _level.at(count);
        sound[0][count] = samples[0] * level;
        sound[1][count] = samples[1] * level;
        // The position moves before the rate changes: the sum in findReturn counts on this order.
        _readPosition += _readRate;
        _readRate += _readRateStep;
    }

    if (isMidAndSide(passage))
        for (int32_t i = 0; i < count; ++i)
            std::tie(sound[0][i], sound[1][i]) = std::pair(sound[0][i] + sound[1][i], sound[0][i] - sound[1][i]);
    // Bins that were moved may add up to more than they did.
    if (_isVocoding && passage.segment.limitsOutput)
        for (SXSamples& samples : sound)
            for (int32_t i = 0; i < count; ++i)
                samples[i] = _tables.tableSoftLimit(samples[i]);
    passage.add(sound, frame, count, {1, 0});
    return count;
}

// Reading, level and output all ask this, and must agree: otherwise mid and side would be played
// as left and right, or at the wrong level.
bool SXPhaseVocoderMode::isMidAndSide(const SXPlayPassage& passage) noexcept {
    return passage.getChannelCount() > 1 && !passage.buffer.processesStereoChannelsSeparately;
}
