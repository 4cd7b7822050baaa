/*
 * Holds the part of a recording that is being played in one ring of samples per channel, and reads
 * or measures it there. The editing side makes the rings and asks the file's client for sound in
 * advance. On the audio thread `require` has to bring a passage into the rings first, since the
 * readers take samples without checking that they are there; the measurements call `require`
 * themselves. Once a period is set, what lies beyond the file's end is filled with repetitions of
 * the last one, so that readers need not know where the file ends.
 */
#include "Common/Model/Playing/SXSegmentSource.h"

#include "Common/Model/Playing/SXPlaySegment.h"
#include "Common/Model/Signal/SXLanes.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace {

// Enough for the grains and the analysis frames around a position. A voice that reads from little memory leaves the
// processor's caches to the others.
constexpr double ringDuration = 0.3;
constexpr uint32_t smallestCapacity = 8192;

// Of how many samples periods are measured.
constexpr int32_t measuredSampleCount = 64;
// How clear the place of a pulse must be: between the two it counts in part.
constexpr float evenClarity = 0.1f;
constexpr float clearClarity = 0.4f;
// Also the least divisor of the measurements: sums of nothing then give 0 instead of a division by
// zero.
constexpr float silence = 1e-12f;

// The capacity is a power of two, because a sample's place in the ring is found with a bit mask.
// At 44100 Hz, 0.3 s are 13230 samples, which gives 16384; a file of 2000 samples still gets 8192.
int32_t chooseCapacity(const SXPlaySegment& segment) {
    const auto longest = static_cast<uint32_t>(segment.sampleRate * ringDuration);
    const uint32_t needed = std::min(static_cast<uint32_t>(segment.sampleCount), longest);
    return static_cast<int32_t>(std::bit_ceil(std::max(needed, smallestCapacity)));
}

// -- Readers of one ring

using Line = SXSegmentSource::Line;
using Positions = SXSegmentSource::Positions;

double getPlace(const Line& line, int32_t index) noexcept { return line.position + index * line.step; }
double getPlace(const Positions& positions, int32_t index) noexcept { return positions[static_cast<size_t>(index)]; }

// With a negative step the last place is the lowest one, so both ends are compared. The count must
// be at least 1.
double findFirstPlace(const Line& line, int32_t count) noexcept {
    return std::min(line.position, getPlace(line, count - 1));
}
double findFirstPlace(const Positions& positions, int32_t count) noexcept {
    return *std::min_element(positions.begin(), positions.begin() + count);
}

// Between the second and the third of four samples.
float interpolate(float before, float first, float second, float after, float fraction) noexcept {
    // The cubic curve through all four samples: a fraction of 0 gives `first`, 1 gives `second`.
    // It can swing beyond them: 0, 1, 1, 0 gives 1.125 in the middle.
    const float linear = second - first * 0.5f - before * (1 / 3.0f) - after * (1 / 6.0f);
    const float square = (before + second) * 0.5f - first;
    const float cube = (after - before) * (1 / 6.0f) + (first - second) * 0.5f;
    return first + fraction * (linear + fraction * (square + fraction * cube));
}

// Linear reading touches the samples at `index` and `index + 1`, cubic reading those from `index -
// 1` to `index + 2`. Whoever calls `require` has to count these neighbours in.
template <bool isCubic, class Sample>
float readSample(const Sample& getSample, int32_t index, float fraction) noexcept {
    if constexpr (isCubic)
        return interpolate(getSample(index - 1), getSample(index), getSample(index + 1), getSample(index + 2),
                           fraction);
    const float sample = getSample(index);
    return sample + (getSample(index + 1) - sample) * fraction;
}

template <bool isCubic, class Places>
void readRing(const ZKAudioSampleRing& ring, const Places& places, float* out, int32_t count) noexcept {
    const float* samples = ring.storage.data();
    const int32_t mask = ring.mask;
    for (int32_t i = 0; i < count; ++i) {
        const double place = getPlace(places, i);
        // The cast cuts towards zero, which is rounding down only for places that are not
        // negative; `readChannel` sends lower ones elsewhere. The fraction is taken in double, as
        // a float would lose it far into a long file.
        const auto index = static_cast<int32_t>(place);
        out[i] = readSample<isCubic>([=](int32_t sample) { return samples[sample & mask]; }, index,
                                     static_cast<float>(place - index));
    }
}

// Checks each sample's number, because the mask would turn -1 into the last place of the ring
// instead of silence.
template <bool isCubic, class Places>
void readRingNearBeginning(const ZKAudioSampleRing& ring, const Places& places, float* out, int32_t count) noexcept {
    const auto getSample = [&](int32_t sample) {
        return sample < 0 ? 0 : ring.storage[static_cast<size_t>(sample & ring.mask)];
    };
    for (int32_t i = 0; i < count; ++i) {
        // From -3 downwards even the last of the four samples, at -1, lies before the file, so the
        // limit changes nothing that is heard and keeps the cast to an integer in range.
        const double place = std::max(getPlace(places, i), -3.0);
        const double index = std::floor(place);
        out[i] = readSample<isCubic>(getSample, static_cast<int32_t>(index), static_cast<float>(place - index));
    }
}

// The recording at its own speed: all samples lie at the same fraction between two others.
template <bool isCubic>
void readInStep(const float* samples, float fraction, float* out, int32_t count) noexcept {
    // On whole samples either interpolation would return the samples themselves, so they are
    // copied.
    if (fraction == 0) {
        std::copy_n(samples, count, out);
        return;
    }
    for (int32_t i = 0; i < count; ++i)
        out[i] = readSample<isCubic>([=](int32_t sample) { return samples[sample]; }, i, fraction);
}

template <bool isCubic>
bool readInStep(const ZKAudioSampleRing& ring, const Line& line, float* out, int32_t count) noexcept {
    const auto index = static_cast<int32_t>(line.position);
    const int32_t place = index & ring.mask;
    // The passage must lie in the ring in one piece, as the pointer does not wrap around. Place 0
    // is left out because cubic reading needs the sample before it, and 2 are added for those
    // behind the last. With a capacity of 8192 and 128 samples, places from 1 to 8062 will do.
    if (line.step != 1 || place == 0 || place + count + 2 > ring.capacity)
        return false;
    readInStep<isCubic>(&ring.storage[static_cast<size_t>(place)], static_cast<float>(line.position - index), out,
                        count);
    return true;
}

// Free positions have no common fraction, so the caller goes on to `readRing`.
template <bool isCubic>
bool readInStep(const ZKAudioSampleRing& ring, const Positions& positions, float* out, int32_t count) noexcept {
    return false;
}

template <bool isCubic, class Places>
void readChannel(const ZKAudioSampleRing& ring, const Places& places, float* out, int32_t count) noexcept {
    // Below 1, cubic reading would need a sample before the file's first one. One such place sends
    // the whole passage the slower way.
    if (findFirstPlace(places, count) < 1)
        readRingNearBeginning<isCubic>(ring, places, out, count);
    else if (!readInStep<isCubic>(ring, places, out, count))
        readRing<isCubic>(ring, places, out, count);
}

// -- Periods

/// By its cosine and its sine, for one number or for several.
template <class Number>
struct Angle {
    Number cosine;
    Number sine;

    static Angle make(float angle) noexcept { return {std::cos(angle), std::sin(angle)}; }
    // The addition theorems: turning an angle further costs a few products instead of a new sine
    // and cosine, and one float angle can turn several lanes at once.
    Angle operator+(const Angle<float>& other) const noexcept {
        return {cosine * other.cosine - sine * other.sine, cosine * other.sine + sine * other.cosine};
    }
};

// -- Beyond the end

/// The last period of a file, as it is repeated.
class LastPeriod {
public:
    LastPeriod(ZKSoundFile& soundFile, int32_t channel, float period) noexcept {
        period = std::min(period, longestPeriod);
        const float greatestMove = tolerance * period;
        // Leaves room for moving the start by `greatestMove` and for the sample before it. A
        // period of 100 gives a move of 1 and a count of 102, so the start is first 2 and later
        // between 1 and 3.
        _count = static_cast<int32_t>(std::ceil(period + greatestMove)) + 1;
        soundFile.readSamplesOfChannel(_samples.data(), channel, soundFile.getSampleCount() - _count, _count, false);
        // The analysis is not quite exact: it begins where the sound goes on without a step.
        _start = static_cast<float>(_count) - period;
        const float last = read(static_cast<float>(_count - 1));
        const float slope = last - read(static_cast<float>(_count - 2));
        // `last + slope` is what the next sample would be if the sound went on straight. The start
        // moves to where the period has that value, judged by the same slope. A flat end gives no
        // direction to move in, and nothing to divide by.
        if (slope != 0)
            _start += std::clamp((last + slope - read(_start)) / slope, -greatestMove, greatestMove);
        // Closes the loop: places between the last sample and the beginning of the next round are
        // interpolated towards this one. It must be set after the start has moved.
        _samples[static_cast<size_t>(_count)] = read(_start);
        // The sample before the start is the counterpart of the file's last one; their difference
        // is the step still to be hidden.
        _step = last - read(_start - 1);
    }
    /// The sample that lies so far behind the end. A step that remains, as where a sound was faded out, is lost within
    /// a period.
    float repeat(float distance) const noexcept {
        // The distance is 0 for the first sample behind the end, which gets the whole step added.
        // Half a period later it is half of it, and from one period on nothing.
        const float length = static_cast<float>(_count) - _start;
        return read(_start + std::fmod(distance, length)) + _step * std::max(1 - distance / length, 0.0f);
    }

private:
    static constexpr float longestPeriod = SXPlaySegment::longestPeriod;
    static constexpr float tolerance = 0.01f;
    static constexpr auto greatestCount = static_cast<size_t>(longestPeriod * (1 + tolerance)) + 2;

    float read(float place) const noexcept {
        // The limit keeps `index + 1` within the array, at most at the closing sample.
        const auto index = static_cast<size_t>(std::min(static_cast<int32_t>(place), _count - 1));
        return _samples[index] + (_samples[index + 1] - _samples[index]) * (place - static_cast<float>(index));
    }

    std::array<float, greatestCount + 1> _samples{}; ///< and the one with which it begins again
    int32_t _count;
    float _start;
    float _step; ///< from the end of the file to there
};

} // namespace

// -- Editing side

SXSegmentSource::SXSegmentSource(const SXPlaySegment& segment)
    : _soundFile(segment.soundFile), _client(_soundFile->addClient()),
      _rings(segment.isStereo ? 2 : 1, ZKAudioSampleRing(chooseCapacity(segment))) {
    // The pointers stay valid because `_rings` has its final size by now; it must not grow or
    // shrink afterwards.
    for (ZKAudioSampleRing& ring : _rings)
        _ringPointers.push_back(&ring);
}

SXSegmentSource::~SXSegmentSource() { _soundFile->removeClient(_client); }

void SXSegmentSource::prepare(int64_t sample) {
    const int32_t capacity = _rings.front().capacity;
    // Asks for one ring's length with the sample in the middle. Near the file's beginning the
    // range is shifted rather than shortened.
    _client->requestRange(std::max<int64_t>(sample - capacity / 2, 0), capacity,
                          ZKSoundFile::getCachePrefetchDuration(), ZKSoundFile::getCacheBufferDuration());
}

void SXSegmentSource::keep(int64_t start, int64_t end) {
    const auto first = static_cast<int32_t>(std::max<int64_t>(start, 0));
    // The length is counted from the limited start: -100 to 50 becomes 50 samples from 0 on. An
    // end before the start gives a length of 0.
    _client->setPlayRange(first, static_cast<int32_t>(std::max<int64_t>(end - first, 0)),
                          ZKSoundFile::getCachePrefetchDuration(), ZKSoundFile::getCacheBufferDuration());
}

// -- Audio thread

void SXSegmentSource::continueWithPeriod(float period) noexcept {
    // May be called again with the same period at no cost; without this check each call would
    // empty the rings.
    if (period == _continuedPeriod)
        return;
    _continuedPeriod = period;
    // A negative start marks the ring as empty, so the next `require` fills it again, with or
    // without a continuation.
    for (ZKAudioSampleRing& ring : _rings)
        ring.start = -1; // it may hold what followed before
}

void SXSegmentSource::addContinuation(ZKAudioSampleRing& ring, int32_t channel) noexcept {
    const int64_t fileEnd = _soundFile->getSampleCount();
    const int64_t end = ring.start + ring.capacity;
    if (end <= fileEnd)
        return;
    const LastPeriod lastPeriod(*_soundFile, channel, _continuedPeriod);
    // A ring that begins beyond the end is filled from its own start. The distance counts from the
    // file's end and not from the ring's, so a later filling goes on in the same phase.
    for (int64_t sample = std::max(ring.start, fileEnd); sample < end; ++sample)
        ring.storage[static_cast<size_t>(sample & ring.mask)] = lastPeriod.repeat(static_cast<float>(sample - fileEnd));
}

bool SXSegmentSource::require(int64_t first, int64_t end) noexcept {
    first = std::max<int64_t>(first, 0);
    end = std::max(first, end);
    for (int32_t channel = 0; channel < getChannelCount(); ++channel) {
        ZKAudioSampleRing& ring = _rings[static_cast<size_t>(channel)];
        // Each ring is judged by itself: when the second channel fails, the first can keep what it
        // has got for the next attempt.
        if (ring.start >= 0 && ring.start <= first && end <= ring.start + ring.capacity)
            continue;
        // Some more in the direction in which it goes, so that the next passages find theirs.
        const int32_t spare = ring.capacity / 8;
        // With a capacity of 8192 the spare is 1024. If the ring starts at 10000 and 9900 to 10100
        // are wanted, it is filled from 8876 on, with 2248 samples. Going forwards, it starts at
        // `first` and has the spare behind the end. The count is cut to the capacity, so a passage
        // must fit into the ring.
        const int64_t start = first < ring.start ? std::max<int64_t>(first - spare, 0) : first;
        const auto count = static_cast<int32_t>(std::min<int64_t>(end + spare - start, ring.capacity));
        if (!_client->fillSampleRing(&ring, channel, start, count, ZKSoundFile::getCachePrefetchDuration(),
                                     ZKSoundFile::getCacheBufferDuration()))
            return false;
        if (_continuedPeriod > 0)
            addContinuation(ring, channel);
    }
    return true;
}

void SXSegmentSource::read(Channel channel, Interpolation interpolation, Line line, SXSamples& samples,
                           int32_t count) const noexcept {
    readPlaces(channel, interpolation, line, samples, count);
}

void SXSegmentSource::read(Channel channel, Interpolation interpolation, const Positions& positions, SXSamples& samples,
                           int32_t count) const noexcept {
    readPlaces(channel, interpolation, positions, samples, count);
}

template <class Places>
void SXSegmentSource::readPlaces(Channel channel, Interpolation interpolation, const Places& places, SXSamples& samples,
                                 int32_t count) const noexcept {
    // The interpolation is chosen once per passage, so that the loops over the samples are
    // compiled for one kind and need not ask.
    const auto read = [&](Channel ring, SXSamples& out) {
        if (interpolation == Interpolation::Linear)
            readChannel<false>(_rings[ring], places, out.values, count);
        else
            readChannel<true>(_rings[ring], places, out.values, count);
    };
    // A mixed reading begins with the left channel and then averages it with the right one.
    // `Right` and `Mixed` need a second ring, so a mono source may only be asked for `Left`.
    read(channel == Right ? Right : Left, samples);
    if (channel == Mixed) {
        SXSamples others;
        read(Right, others);
        for (int32_t i = 0; i < count; ++i)
            samples[i] = (samples[i] + others[i]) * 0.5f;
    }
    // The cubic curve can swing beyond the samples it passes through, so the limit is applied to
    // the result, after mixing.
    if (interpolation == Interpolation::LimitedCubic)
        for (int32_t i = 0; i < count; ++i)
            samples[i] = std::clamp(samples[i], -1.0f, 1.0f);
}

// Calls `visit(samples, weights, cosines, sines)` for some samples of two periods, four at once, under a bell around
// the position. The last two are those of the period's own angle, which follows from half of it.
template <class Visit>
bool SXSegmentSource::measurePeriods(int32_t channel, double position, float period, Visit&& visit) noexcept {
    // Two periods, one on either side of the position. If they would begin before the file or are
    // not in memory, nothing is visited and the caller's sums stay at zero.
    const auto first = static_cast<int64_t>(position - period);
    const auto length = static_cast<int32_t>(2 * period);
    if (first < 0 || !require(first, first + length))
        return false;
    // Keeps the number of samples at 64 or less: a period of 100 gives 200 samples, a stride of 4
    // and 50 measured ones.
    const int32_t stride = length / measuredSampleCount + 1;
    // Runs from -π to π over the two periods, so that 1 + cosine is a bell: 0 at both ends and 2
    // at the position.
    const float halfAngle = std::numbers::pi_v<float> / period;
    const auto step = Angle<float>::make(halfAngle * static_cast<float>(stride));
    const Angle<float> twoSteps = step + step;
    const Angle<float> threeSteps = twoSteps + step;
    const Angle<float> fourSteps = twoSteps + twoSteps;
    Angle<SXLanes> angles = {{1, step.cosine, twoSteps.cosine, threeSteps.cosine},
                             {0, step.sine, twoSteps.sine, threeSteps.sine}};
    // Turns all four lanes back to the first sample. The position's fraction is included, so angle
    // 0 lies exactly at the position.
    angles = angles + Angle<float>::make(halfAngle * static_cast<float>(static_cast<double>(first) - position));
    const ZKAudioSampleRing& ring = _rings[static_cast<size_t>(channel)];
    const auto read = [&](int32_t i) { return ring.storage[static_cast<size_t>((first + i * stride) & ring.mask)]; };
    constexpr std::array<float, 7> inside = {1, 1, 1, 1, 0, 0, 0}; // what lies beyond the periods has no weight
    const int32_t count = (length - 1) / stride + 1;
    for (int32_t i = 0; i < count; i += 4) {
        // With 50 samples the last round begins at 48 and has 2 too many; loading from `inside[2]`
        // gives the weights 1, 1, 0, 0.
        const auto outsideCount = static_cast<size_t>(std::max(i + 4 - count, 0));
        const SXLanes weights = (1 + angles.cosine) * loadLanes<SXLanes>(&inside[outsideCount]);
        visit(SXLanes{read(i), read(i + 1), read(i + 2), read(i + 3)}, weights, 2 * angles.cosine * angles.cosine - 1,
              2 * angles.cosine * angles.sine);
        angles = angles + fourSteps;
    }
    return true;
}

float SXSegmentSource::findPulse(double position, float period) noexcept {
    // The first part of the energy's spectrum.
    SXLanes sums{}, reals{}, imaginaries{};
    // One turn per period: energy that gathers at one place in it adds up to a long vector
    // pointing there, while evenly spread energy cancels out. Only the left channel is asked.
    if (!measurePeriods(Left, position, period, [&](SXLanes samples, SXLanes weights, SXLanes cosines, SXLanes sines) {
            const SXLanes energies = samples * samples * weights;
            sums += energies;
            reals += energies * cosines;
            imaginaries += energies * sines;
        }))
        return 0;
    const float real = addLanes(reals), imaginary = addLanes(imaginaries);
    // The vector's length as a part of the whole energy, from 0 to 1. A clarity of 0.25 gives a
    // weight of 0.5, so the result changes smoothly instead of switching between pulse and none.
    const float clarity = std::sqrt(real * real + imaginary * imaginary) / std::max(addLanes(sums), silence);
    const float weight = std::clamp((clarity - evenClarity) / (clearClarity - evenClarity), 0.0f, 1.0f);
    // Turns the angle into samples: a quarter turn at a period of 200 is 50 samples after the
    // position, or 25 at a weight of 0.5.
    return weight * std::atan2(imaginary, real) * period / (2 * std::numbers::pi_v<float>);
}

float SXSegmentSource::findPurity(double position, float period) noexcept {
    SXLanes weightSums{}, energies{}, reals{}, imaginaries{};
    position = std::max<double>(position, period); // the file has no sound before
    // The result can be ignored: without samples the sums are zero, and so is the purity.
    measurePeriods(Left, position, period, [&](SXLanes samples, SXLanes weights, SXLanes cosines, SXLanes sines) {
        const SXLanes weighted = samples * weights;
        weightSums += weights;
        energies += samples * weighted;
        reals += weighted * cosines;
        imaginaries += weighted * sines;
    });
    const float real = addLanes(reals), imaginary = addLanes(imaginaries);
    // The factor 2 makes a pure tone 1: with amplitude A its vector has the length A/2 and its
    // mean energy is A²/2, each times the weights.
    return 2 * (real * real + imaginary * imaginary) / std::max(addLanes(weightSums) * addLanes(energies), silence);
}

float SXSegmentSource::findMean(Channel channel, double position, float length) noexcept {
    if (channel == Mixed)
        return (findMean(Left, position, length) + findMean(Right, position, length)) / 2;
    SXLanes weightSums{}, sums{};
    // The length stands in for the period, so the bell reaches that far either way. Without
    // samples the mean is 0.
    measurePeriods(channel, position, length, [&](SXLanes samples, SXLanes weights, SXLanes, SXLanes) {
        weightSums += weights;
        sums += samples * weights;
    });
    return addLanes(sums) / std::max(addLanes(weightSums), silence);
}
