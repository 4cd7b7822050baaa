#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

#include <array>

/// A filter that raises or lowers a part of the spectrum. Which part is for subclasses to say: this one leaves all as
/// it is.
///
/// Frequency and Q are parameters in octaves, as the ear hears them.
class ZKParametricEqualizer : public ZKAudioProcessor {
    ZK_OBJECT(ZKParametricEqualizer, ZKAudioProcessor)
public:
    enum Parameter : int32_t { Gain, Frequency, Q, ParameterCount };

    ZKParametricEqualizer() : ZKParametricEqualizer(1) {}

    ZKString* getName() override;
    bool canProcessInPlace() override { return true; }
    /// Mono and stereo.
    bool supportsChannelFormats(int32_t input, int32_t output) override;

    // -- Settings: any thread. The next buffer sounds with them.

    void setDbGain(float decibels) { Inherited::setParameterValue(decibels, Gain); }
    float getDbGain() { return Inherited::getParameterValue(Gain); }
    /// In hertz.
    void setFreq(float hertz) { Inherited::setParameterValue(hertz, Frequency); }
    float getFreq() { return Inherited::getParameterValue(Frequency); }
    void setQ(float q) { Inherited::setParameterValue(q, Q); }
    float getQ() { return Inherited::getParameterValue(Q); }

    void setFrequencyOctaves(float octaves);
    float getFrequencyOctaves() { return frequencyToOctaves(getFreq()); }
    void setQOctaves(float octaves);
    float getQOctaves();
    /// How far the frequency lies above the one at which equalizers begin.
    static float frequencyToOctaves(float hertz);

    /// Sends the value to the audio thread; undo sends the present one.
    void editParameterAtIndex(float value, int32_t index);

    /// By how many decibels the filter raises a frequency.
    float getMagnitudeAtFrequency(float hertz);

    void setParameterValue(float value, int32_t index) override;
    float getParameterValue(int32_t index) override;
    // What hosts have always been told; the values go further.
    float getParameterMinValue(int32_t index) override { return 0; }
    float getParameterMaxValue(int32_t index) override { return 1; }
    ZKString* getParameterValueText(int32_t index, float value) override;

    // -- Sound

    void prepare() override;
    void unprepare() override;
    void reset() override { _memories = {}; }
    void process(float** in, float** out, int32_t frames) override;

protected:
    explicit ZKParametricEqualizer(float q);

    /// What the shapes of the filters are computed from.
    struct Design {
        double amplitude; ///< the square root of the gain
        double cosine;    ///< of the phase by which the frequency advances with each sample
        double sine;
        double q;
    };
    /// (b0 + b1 z^-1 + b2 z^-2) / (a0 + a1 z^-1 + a2 z^-2)
    struct TransferFunction {
        double b0 = 1, b1 = 0, b2 = 0;
        double a0 = 1, a1 = 0, a2 = 0;
    };
    virtual TransferFunction computeTransferFunction(const Design& design) { return {}; }

private:
    struct Settings {
        float dbGain = 0;
        float frequency = 0;
        float q = 0;
        double sampleRate = 0;

        bool operator==(const Settings&) const = default;
    };
    /// The transfer function with an a0 of 1.
    struct Coefficients {
        float b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;

        bool areStable() const;
    };
    /// The last two inputs and outputs of a channel. All are floats; the filter computes in doubles.
    struct Memory {
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;

        float filter(const Coefficients& filter, double x);
        bool isFinite() const;
    };

    Settings getSettings();
    Coefficients computeCoefficients(const Settings& settings);
    void updateCoefficients();
    void filterMono(const float* in, float* out, int32_t frames);
    void filterStereo(float** in, float** out, int32_t frames);

    // The audio thread's own.
    Settings _settings; ///< those from which the coefficients were computed
    Coefficients _coefficients;
    std::array<Memory, 2> _memories;
};
