#pragma once

#include "Common/Model/Playing/SXPlayMode.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <atomic>

/// Sounds one segment and remembers where it stands. It is made when the segment is first prepared to play; from then
/// on the audio thread has it.
class SXSegmentPlayer {
public:
    explicit SXSegmentPlayer(const SXPlaySegment& segment);

    /// Null for a click. Its editing side stays where it was.
    SXSegmentSource* getSource() const { return _source.get(); }
    /// After the last buffer. Any thread.
    bool isSounding() const noexcept { return _isSounding; }

    // -- Audio thread

    /// Forgets what sounds.
    void reset() noexcept;
    /// Adds the segment's part of a buffer, and answers which frames that is.
    ZKRange render(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept;

private:
    ZKRange renderPart(const SXPlaySegment& segment, const SXPlayBuffer& buffer, bool hasEnded) noexcept;
    static int32_t chooseMode(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept;
    static bool endsWithRecording(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept;
    static int32_t countFramesToEnd(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept;
    static SXSoundRange findSoundRange(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept;
    SXPlayPassage makePassage(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept;
    static int32_t skipToSound(SXPlayPassage& passage) noexcept;
    void leave(const SXPlaySegment& segment, const SXPlayBuffer& buffer) noexcept;
    int32_t addRest(const SXPlayBuffer& buffer) noexcept;

    std::unique_ptr<SXSegmentSource> _source;
    std::array<std::unique_ptr<SXPlayMode>, SXPlaySegment::PlayModeCount> _modes;
    int32_t _playModeInEffect = 0;
    bool _isRunning = false;
    std::atomic<bool> _isSounding{false};
    int64_t _segmentNumber = 0; ///< of the description that was played last

    // Where the sound would go on, if nothing came between.
    double _nextSongTime = 0;
    double _songTimeStep = 0;

    /// What is left of a sound that was left: it fades while the next one begins.
    struct Rest {
        static constexpr int32_t length = 100;
        std::array<std::array<float, length>, 2> channels;
        int32_t nextFrame = length;
    };
    Rest _rest;
};
