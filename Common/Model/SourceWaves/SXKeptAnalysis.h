#pragma once

#include "Common/Model/SourceWaves/SXSourceWave.h"

/// The analysis of a sound as it was, for whoever may want it back: a step that is undone, or an editor whose changes
/// are refused.
class SXKeptAnalysis : public ZKObject {
public:
    explicit SXKeptAnalysis(SXSourceWave* sourceWave);
    void putInto(SXSourceWave* sourceWave) const;

    /// False when the wave has another sound file now.
    bool fitsSound(SXSourceWave* sourceWave) const;
    bool hasSamePitches(SXSourceWave* sourceWave) const;
    /// Whether the analysis file has been written since.
    bool isOlderThanFile(SXSourceWave* sourceWave) const;

private:
    template <class... T>
    static std::tuple<T...> copy(const std::tuple<T&...>& values) {
        return values;
    }

    const decltype(copy(std::declval<SXSourceWave&>().getAnalysisValues())) _values;
    const SXSoundIdentity _sound;
    const SXFrameTable _pitches;
    const int32_t _saveCount;
    const ZKRef<ZKList> _noteSeparations;
    const ZKRef<ZKList> _onsets;
    const ZKRef<ZKList> _notes;
    const ZKRef<ZTToneScale> _toneScale;
    const ZKRef<SXTimeTrack> _timeTrack;
    const ZKRef<SXDetectSoundfileParameters> _parameters;
};
