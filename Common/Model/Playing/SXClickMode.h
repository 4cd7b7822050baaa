#pragma once

#include "Common/Model/Playing/SXPlayMode.h"

class SXPlayTables;

/// A short tone on each beat of the click table, higher on the first one of a bar. It sounds only while the song plays
/// forward.
class SXClickMode : public SXPlayMode {
public:
    SXClickMode();

    void restart() noexcept override { _isRunning = false; }
    int32_t render(const SXPlayPassage& passage) noexcept override;

private:
    void findNextBeat(const SXPlaySegment& segment, double songTime) noexcept;
    void beginClick(const SXPlaySegment& segment) noexcept;

    const SXPlayTables& _tables;
    bool _isRunning = false;
    int32_t _nextBeat = 0; ///< below 0 before the table's first beat, its count and more after the last one
    double _nextTime = 0;
    float _amplitude = 0;
    float _frequency = 0;
    float _phase = 0;
};
