#pragma once

#include "Common/Model/Playing/SXPlayMode.h"

class SXPlayTables;

/// A short tone on each beat of the click table, higher on the first one of a bar. It sounds only while the song plays
/// forward.
class SXClickMode : public SXPlayMode {
public:
    SXClickMode();
    void segmentDidChange(const SXPlayPassage& passage) noexcept override;
    void willFade() noexcept override;

protected:
    bool begin(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t update(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept override;

private:
    void findNextBeat(const SXPlaySegment& segment, double songTime, double lookBack) noexcept;
    void beginClick(const SXPlaySegment& segment) noexcept;

    const SXPlayTables& _tables;
    int32_t _nextBeat = 0; ///< below 0 before the table's first beat, its count and more after the last one
    double _nextTime = 0;
    float _amplitude = 0;
    float _frequency = 0;
    float _phase = 0;
};
