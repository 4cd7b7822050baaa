#pragma once

#include "Common/Model/Playing/SXPlayMode.h"
#include "Common/Model/Playing/SXPlayedNote.h"
#include "Common/Model/Playing/SXVocoderSpectrum.h"

#include <limits>

class SXPlayTables;

/// Pitch and tempo apart for sounds of any kind. Frames of the recording are laid over each other at a fixed distance,
/// taken from wherever the song stands, and what they add up to is read at the speed of the pitch.
///
/// As long as the frames follow each other in the recording, too, they are taken as they are. Once they don't, the
/// vocoder sees to it that each part of the spectrum goes on without a jump. Before an attack that is to stay sharp it
/// stays where it is, and the attack comes in plain frames again.
class SXPhaseVocoderMode : public SXPlayMode {
public:
    SXPhaseVocoderMode();

    void segmentDidChange(const SXPlayPassage& passage) noexcept override;

protected:
    bool begin(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t update(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept override;

private:
    static constexpr int32_t frameSize = SXVocoderWork::frameSize;
    static constexpr int32_t hop = SXVocoderWork::hop;
    /// How many samples before its attack a sound begins anew.
    static constexpr int64_t attackLead = 100;

    /// How samples of the file become those of frames, whose rate is always near 44.1 kHz.
    struct Scale {
        explicit Scale(const SXPlayPassage& passage) noexcept;

        int32_t decimation; ///< samples of the file for one of a frame; 0 for half of one
        int64_t hop;        ///< in samples of the file, as the length
        int64_t frameLength;
        double ratio; ///< samples of a frame for one of the output, at the recording's own pitch
        float gain;
    };

    // -- The way through the song

    int32_t readOverlap(const SXPlayPassage& passage, int32_t frame, int32_t limit) noexcept;
    double findReturn() const noexcept;
    static bool isMidAndSide(const SXPlayPassage& passage) noexcept;

    // -- Frames, in SXPhaseVocoderFrames.cpp. These are false when the sound is not in memory.

    /// Begins with the recording as it is, from where the song stands.
    bool beginPlainly(const SXPlayPassage& passage) noexcept;
    bool addFrame(const SXPlayPassage& passage) noexcept;
    bool beginAttack(const SXPlayPassage& passage) noexcept;

    bool readFrame(const SXPlayPassage& passage, int64_t start, const float* window) noexcept;
    bool transformFrame(const SXPlayPassage& passage, int64_t start) noexcept;
    bool measureFrame(const SXPlayPassage& passage, int64_t start) noexcept;
    bool vocodeFrame(const SXPlayPassage& passage, int64_t start) noexcept;
    bool switchOn(const SXPlayPassage& passage) noexcept;

    int64_t getPlace() const noexcept;
    int64_t chooseFrame(const SXPlayPassage& passage) noexcept;

    // -- Attacks

    /// Finds the next one.
    void awaitAttack(const SXPlaySegment& segment) noexcept;
    int32_t countFramesToAttack(int32_t limit) const noexcept;
    bool isInTimeForAttack(const SXPlayPassage& passage, int64_t start) const noexcept;

    const SXPlayTables& _tables;

    SXRamp _level;
    SXPlayedNote _note;
    SXSegmentSource::Line _line{0, 0}; ///< where the song stands in the recording

    /// What the frames add up to, from one sample before the reader's origin on.
    using Overlap = std::array<float, frameSize + 1>;
    std::array<Overlap, 2> _overlaps{};
    double _readPosition = 0;
    double _readRate = 1;
    double _readRateStep = 0;

    // Frames, by their first samples in the file.
    static constexpr int64_t none = std::numeric_limits<int64_t>::min();
    int64_t _lastFrame = 0;
    int64_t _frameBase = 0; ///< where those began that follow each other
    int64_t _measuredFrame = none;
    bool _areAdvancesKnown = false; ///< the frame before the measured one was measured, too
    bool _isVocoding = false;
    std::array<SXVocoderSpectrum, 2> _spectra;

    // The next attack that is to stay sharp, by the sample with which it begins.
    int64_t _attack = none;
    bool _isAttackInTime = false; ///< the frames as they follow each other will do
};
