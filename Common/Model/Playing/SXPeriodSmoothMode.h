#pragma once

#include "Common/Model/Playing/SXFormantFollower.h"
#include "Common/Model/Playing/SXPlayMode.h"
#include "Common/Model/Playing/SXPlayedNote.h"
#include "Common/Model/Playing/SXSegmentCurves.h"

/// Pitch, tempo and formants apart: grains of the recording, each around one of its periods, are laid down as far from
/// each other as the pitch demands. Once it has begun a grain plays by itself, under a window that fades it in and out.
///
/// Grains are timed by the synthesis clock, which counts samples of the file.
///
/// The button "Crisp" chooses this mode, whatever its name: an attack comes at once, as it stays whole in its grain.
/// That of SXPeriodCrispMode rises twice as long.
class SXPeriodSmoothMode : public SXPlayMode {
public:
    void segmentDidChange(const SXPlayPassage& passage) noexcept override;

protected:
    bool begin(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t update(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept override;

private:
    /// A stretch of the recording under a window, in which positions go from 0 to 1.
    struct Grain {
        SXSegmentSource::Line line{0, 0};
        std::array<float, 2> constants{}; ///< that the window would leave of the channels
        float gain = 1;
        float windowPosition = 1;
        float windowStep = 0;
        float fallRatio = 1; ///< how much faster it fades out than it has faded in

        float getWindowEnd() const noexcept { return 0.5f + 0.5f / fallRatio; }
        bool isSounding() const noexcept { return windowPosition < getWindowEnd(); }
        void add(int32_t channel, const SXSamples& samples, SXSamples& sum, int32_t count) const noexcept;
        void advance(double frameCount) noexcept;
    };

    void launch(const SXPlayPassage& passage, int32_t frame) noexcept;
    void prepareNext(const SXPlayPassage& passage, int32_t frame) noexcept;
    Grain makeGrain(const SXPlayPassage& passage, const SXPeriods& periods) const noexcept;
    int32_t countFramesToLaunch() const noexcept;
    bool renderGrains(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept;

    SXRamp _level;
    SXPlayedNote _note;

    double _ratio = 1; ///< samples of the file in a frame
    double _clock = 0;
    double _launchTime = 0;   ///< of the next grain
    double _mark = 0;         ///< of its middle
    double _analysisMark = 0; ///< in the recording
    float _synthesisPeriod = 0;
    SXFormantFollower _formants;
    Grain _next;

    /// At a raised pitch four overlap, and more where periods become much shorter: none is cut off.
    std::array<Grain, 8> _grains;
    size_t _lastGrain = 0;
};
