#pragma once

#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>
#include <cstdint>
#include <vector>

struct SXPlaySegment;
class ZKSoundFile;
class ZKSoundFileClient;

/// Some samples in a row, on their way from a recording to the output.
struct SXSamples {
    static constexpr int32_t capacity = 128;
    float& operator[](int32_t index) noexcept { return values[index]; }
    float operator[](int32_t index) const noexcept { return values[index]; }

    alignas(32) float values[capacity];
};

/// The samples of a sound file around the place that a segment plays. The editing side makes and frees it; in between
/// it is the audio thread's, but for what is marked.
class SXSegmentSource {
public:
    explicit SXSegmentSource(const SXPlaySegment& segment);
    ~SXSegmentSource();
    SXSegmentSource(const SXSegmentSource&) = delete;
    SXSegmentSource& operator=(const SXSegmentSource&) = delete;

    // -- Editing side, at any time

    /// Has the sound around the sample in memory when it returns.
    void prepare(int64_t sample);
    /// Keeps a stretch in memory whatever is played; an end before the start keeps none.
    void keep(int64_t start, int64_t end);

    // -- Audio thread

    int32_t getChannelCount() const noexcept { return static_cast<int32_t>(_rings.size()); }

    /// Lets the sound go on beyond the file's end with its last period again and again; 0 for silence.
    void continueWithPeriod(float period) noexcept;
    /// Lets the samples be read, from the first up to the end. False when they are not in memory; they will be soon.
    bool require(int64_t first, int64_t end) noexcept;

    /// Where samples are read: along a straight line through the file, or at any places.
    struct Line {
        double position; ///< of the first sample
        double step;     ///< to the next one
    };
    using Positions = std::array<double, SXSamples::capacity>;

    enum Channel { Left, Right, Mixed };
    enum class Interpolation {
        Linear,
        Cubic,
        LimitedCubic, ///< never beyond -1 and 1
    };

    // Before the file's beginning is silence.
    void read(Channel channel, Interpolation interpolation, Line line, SXSamples& samples,
              int32_t count) const noexcept;
    void read(Channel channel, Interpolation interpolation, const Positions& positions, SXSamples& samples,
              int32_t count) const noexcept;

    /// How far from a position the pulse of its period lies, up to half a period either way: where the sound has its
    /// energy. 0 for an even sound, or at the file's beginning.
    float findPulse(double position, float period) noexcept;
    /// How much of the energy around a position its fundamental has: 1 for a pure tone.
    float findPurity(double position, float period) noexcept;
    /// The mean of the samples under a bell around a position, which reaches so far either way.
    float findMean(Channel channel, double position, float length) noexcept;

    /// For analysis frames.
    ZKSoundFileClient* getClient() const noexcept { return _client; }
    const std::vector<ZKAudioSampleRing*>& getRings() const noexcept { return _ringPointers; }

private:
    template <class Visit>
    bool measurePeriods(int32_t channel, double position, float period, Visit&& visit) noexcept;
    template <class Places>
    void readPlaces(Channel channel, Interpolation interpolation, const Places& places, SXSamples& samples,
                    int32_t count) const noexcept;
    void addContinuation(ZKAudioSampleRing& ring, int32_t channel) noexcept;

    ZKRef<ZKSoundFile> _soundFile;
    ZKRef<ZKSoundFileClient> _client;
    std::vector<ZKAudioSampleRing> _rings;
    std::vector<ZKAudioSampleRing*> _ringPointers;
    float _continuedPeriod = 0; ///< with which the sound goes on beyond the file's end
};
