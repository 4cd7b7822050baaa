#pragma once

#include "Common/Model/Playing/SXFormantFollower.h"
#include "Common/Model/Playing/SXPlayMode.h"
#include "Common/Model/Playing/SXPlayedNote.h"
#include "Common/Model/Playing/SXSegmentCurves.h"

/// Pitch, tempo and formants apart, at any speed and backwards: the recording is read where the song stands, one period
/// at a time, and copies of that period are laid down as far from each other as the pitch demands. All of it moves from
/// frame to frame, so that nothing sounds longer than it must.
///
/// The button "Smooth" chooses this mode, whatever its name: each period is blended with the one before, attacks too.
class SXPeriodCrispMode : public SXPlayMode {
public:
    void segmentDidChange(const SXPlayPassage& passage) noexcept override;

protected:
    bool begin(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t update(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept override;

private:
    /// How a place of the recording sounds.
    struct Shape {
        SXPeriods periods;
        float window; ///< half the length of a copy
    };

    /// One copy of a period, for some frames in a row.
    struct Copy {
        SXSegmentSource::Positions positions;
        SXSegmentSource::Positions positionsBefore; ///< one period earlier
        SXSamples blends;                           ///< how much of the earlier one is heard
        SXSamples weights;
    };

    Shape findShape(const SXPlayPassage& passage, const SXSegmentPlace& place) noexcept;
    static float findConstant(const SXPlayPassage& passage, int32_t channel, double pulse, const Shape& shape) noexcept;
    void placeCopies(Copy (&copies)[2], int32_t count) noexcept;

    SXRamp _level;
    SXPlayedNote _note;
    SXFormantFollower _formants;

    SXSegmentSource::Line _line{0, 0};
    // In periods, which may change meanwhile: what is given back as it was stays so.
    float _phase = 0;  ///< how far the line has come in the recording's
    float _clock = 0;  ///< since the middle of the last copy, in those that sound
    float _ratio = 1;  ///< samples of the file in a frame
    float _slide = 0;  ///< by which the copies come nearer to the pulse in a frame
    float _return = 0; ///< by which the clock comes nearer to the phase in a frame
    SXRamp _synthesisPeriod;
    SXRamp _analysisPeriod;
    SXRamp _formantPeriod;
    SXRamp _window;
    std::array<SXRamp, 2> _constants; ///< that the windows would leave of the channels
};
