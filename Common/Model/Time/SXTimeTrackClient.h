#pragma once

#include "Common/Model/Time/SXMusicalTime.h"
#include "ZKFoundation/Runtime/ZKRef.h"

class SXBarTimeDefinition;
class SXTimeTrack;

/// A cursor over a time track, for code that asks about many neighbouring times: it remembers the bar position that it
/// used last, and it walks over beats, clicks and bars.
///
/// A time track makes its clients and tells them when it goes; from then on they answer zeros.
class SXTimeTrackClient : public ZKObject {
    ZK_OBJECT(SXTimeTrackClient, ZKObject)
public:
    SXTimeTrack* getTimeTrack() const { return _timeTrack; }

    // -- Bar position

    /// The one that was used last; the first one at the beginning.
    SXBarTimeDefinition* getBarDefinition();
    void setTime(double time);
    void setQuarterNotes(double quarterNotes);

    /// The tempo of the bar position.
    double getTempoAtTime(double time);
    double getExactQuarterNotesForTime(double time);
    double getTimeForQuarterNotes(double quarterNotes);
    int32_t getQuantaForTime(double time, int32_t gridQuanta = 1);
    int32_t getQuantaForTime(int32_t, double) = delete;

    // -- Walks. The first call finds what holds the time.

    /// Beats, following individual ones; the index is that in the bar.
    SXBeat getFirstBeatAtTime(double time);
    SXBeat getNextBeat();
    /// Beats as the metronome sounds them.
    SXClick getFirstClickAtTime(double time);
    SXClick getNextClick();
    SXBar getFirstBarAtTime(double time);
    SXBar getNextBar();

private:
    friend class SXTimeTrack;

    SXBarTimeDefinition* getValidBarDefinition();
    void setBarDefinition(SXBarTimeDefinition* barDefinition);
    bool enterNextBarPosition(double time);
    SXClick getClickAtIndex(int32_t index);

    SXTimeTrack* _timeTrack = nullptr;
    ZKRef<SXBarTimeDefinition> _barDefinition;
    uint32_t _mapVersion = 0; ///< when the bar position was found
    SXBeat _beat;
    SXClick _click;
    SXBar _bar;
};
