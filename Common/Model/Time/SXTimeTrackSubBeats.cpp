/*
 * Samples the tempo map at every sixteenth note, and builds bar positions from such samples. On
 * the way back, BarMapBuilder walks through the entries bar by bar in its constructor. A bar joins
 * the open bar position as long as signature and tempo agree with it, and otherwise opens another.
 * The finished list replaces the bar positions of the track, and only then is the click table
 * rebuilt.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Collections/ZKStorage.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <cmath>

// The map as a row of sixteenth notes, and back.

SubBeatEntries SXTimeTrack::getSubBeatEntries(double quarterNotes) const {
    // The row reaches one sixteenth beyond the later of both places. With the last bar position at
    // 16 and 10 asked for, the last entry lies at 16.25. The 0.001 below keeps an entry that
    // rounding would lose.
    const double end = std::max(quarterNotes, std::trunc(getLastBarPosition()->getStartQuarterNotes())) + 0.25;
    SubBeatEntries entries;
    SubBeatEntry entry{.time = getTimeForQuarterNotes(0)};
    for (; entry.beat <= end + 0.001; entry.beat += 0.25) {
        const SXBarTimeDefinition* barPosition = getBarPositionForQuarterNotes(entry.beat);
        entry.signatureNum = barPosition->getSignatureNum();
        entry.signatureDenom = barPosition->getSignatureDenom();
        const double nextTime = getTimeForQuarterNotes(entry.beat + 0.25);
        // Where time stands still, the entry keeps the tempo of the one before instead of dividing
        // by zero. A sixteenth of 0.125 seconds gives 15 / 0.125 = 120.
        if (nextTime > entry.time)
            entry.tempo = 15 / (nextTime - entry.time);
        entries.push_back(entry);
        entry.time = nextTime;
    }
    return entries;
}

namespace {

/// Makes bar positions of sixteenth notes, the first of which lies on a bar line.
class BarMapBuilder {
public:
    BarMapBuilder(SubBeatEntries& entries, double averageTolerance, double spreadTolerance)
        : _entries(entries), _averageTolerance(averageTolerance), _spreadTolerance(spreadTolerance) {
        // The last entry only ends a bar and opens none, so a single entry gives no bar positions.
        // A signature without length ends the walk, which could not advance.
        while (_start + 1 < _entries.size() && _entries[_start].getSixteenthsPerBar() > 0)
            addBar(static_cast<size_t>(_entries[_start].getSixteenthsPerBar()));
    }

    ZKList* getBarPositions() const { return _barPositions; }

private:
    struct Bar {
        double averageTempo;
        double lowestTempo;
        double highestTempo;
    };

    void addBar(size_t sixteenths) {
        completeBar(sixteenths);
        const Bar bar = measureBar(sixteenths);
        const bool isUneven = bar.highestTempo - bar.lowestTempo > _spreadTolerance;
        // The tempo is compared with that of the first bar of the open bar position, not with the
        // bar before, so slow drift adds up: with a tolerance of 0.01, bars at 120, 120.006 and
        // 120.012 part at the third. Individual beats hold for one bar, so the bar after them
        // opens its own bar position.
        const bool isOther = !_last || isUneven || _last->hasIndividualBeats() ||
                             std::abs(bar.averageTempo - _referenceTempo) > _averageTolerance ||
                             !_entries[_start].hasSignatureOf(_entries[_lastStart]);
        const size_t end = _start + sixteenths;
        // Recordings may stand still or go back. Bar positions never do.
        if (isOther && (!_last || _entries[_start].time > _last->getExternalTime())) {
            openBarPosition(_start, bar.averageTempo);
            // The beats go to _last, so the bar position must be open before.
            if (isUneven && giveIndividualBeats(end) && end + 1 == _entries.size())
                openBarPosition(end, _sixteenthTempo); // the map goes on regularly
        }
        _start = end;
    }

    // A row that ends within a bar goes on at its last interval. One entry more than the bar has
    // sixteenths is needed, as measureBar() reads the end of each: 17 for a 4/4 bar.
    void completeBar(size_t sixteenths) {
        const double interval = getLastInterval(_entries);
        while (_entries.size() < _start + sixteenths + 1)
            _entries.push_back(_entries.back().movedBy(1, interval));
    }

    Bar measureBar(size_t sixteenths) {
        Bar bar{};
        for (size_t i = _start; i < _start + sixteenths; ++i) {
            const double seconds = _entries[i + 1].time - _entries[i].time;
            // A sixteenth that takes no time or runs backwards counts with the last valid tempo,
            // which may come from an earlier bar, or is 120 at first.
            if (seconds > 0)
                _sixteenthTempo = 15 / seconds;
            // The bar starts out with zeros, which would stay the lowest tempo, so the first
            // sixteenth sets it.
            bar.lowestTempo = i == _start ? _sixteenthTempo : std::min(bar.lowestTempo, _sixteenthTempo);
            bar.highestTempo = std::max(bar.highestTempo, _sixteenthTempo);
        }
        const double seconds = _entries[_start + sixteenths].time - _entries[_start].time;
        // From the whole length, not as a mean of the tempos: 16 sixteenths in 2 seconds give 15 *
        // 16 / 2 = 120.
        if (seconds > 0)
            _averageTempo = 15 * static_cast<double>(sixteenths) / seconds;
        bar.averageTempo = _averageTempo;
        return bar;
    }

    void openBarPosition(size_t start, double tempo) {
        // This needs _last and _lastStart of the bar position before, so it comes ahead of their
        // new values.
        closeLastBarPosition(start);
        const SubBeatEntry& entry = _entries[start];
        const ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
        // The entry at a bar's end may already have the next signature.
        const SubBeatEntry& signature = _entries[std::min(start, _start)];
        barPosition->setSignatureTempoAndTime(signature.signatureNum, signature.signatureDenom, tempo, entry.time);
        _barPositions->addObject(barPosition);
        _last = barPosition;
        _lastStart = start;
        _referenceTempo = tempo;
    }

    // Now that all of its bars are known, it gets their average tempo.
    void closeLastBarPosition(size_t end) {
        if (!_last || _last->hasIndividualBeats())
            return;
        // With this average its bars fill the time up to the next start: 32 sixteenths in 4
        // seconds give 120. The bar position made last is not closed and keeps the tempo it was
        // opened with.
        const double seconds = _entries[end].time - _entries[_lastStart].time;
        if (seconds > 0)
            _last->setTempoKeepingAnchor(15 * static_cast<double>(end - _lastStart) / seconds);
    }

    // False when they do not follow each other, or are those of several bars.
    bool giveIndividualBeats(size_t end) {
        if (static_cast<double>(end - _start) != 4 * _last->getQuarterNotesPerBar())
            return false;
        std::vector<double> beats;
        for (size_t i = _start; i <= end; ++i)
            beats.push_back(_entries[i].time - _entries[_start].time);
        // Equal neighbours fail, too: tempos are made by dividing by the distance between two
        // beats.
        const bool isRising = std::ranges::adjacent_find(beats, std::greater_equal<>()) == beats.end();
        if (isRising)
            _last->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats(beats));
        return isRising;
    }

    SubBeatEntries& _entries;
    const double _averageTolerance;
    const double _spreadTolerance;
    const ZKRef<ZKList> _barPositions = ZKNew<ZKList>();

    size_t _start = 0; ///< of the bar
    double _sixteenthTempo = 120;
    double _averageTempo = 120;

    SXBarTimeDefinition* _last = nullptr; ///< the bar position made last
    size_t _lastStart = 0;
    double _referenceTempo = 0; ///< of its first bar
};

} // namespace

// Takes the entries by value, since the builder may append to them. When it answers false, the map
// is unchanged.
bool SXTimeTrack::makeNewBarPositionsFromSubBeatEntries(SubBeatEntries entries, double averageTolerance,
                                                        double spreadTolerance) {
    const auto isFinite = [](const SubBeatEntry& entry) { return std::isfinite(entry.time); };
    if (entries.empty() || !std::ranges::all_of(entries, isFinite))
        return false;
    ZKRef<ZKList> barPositions = BarMapBuilder(entries, averageTolerance, spreadTolerance).getBarPositions();
    // Happens with a single entry, or when the first signature has no length.
    if (barPositions->getCount() == 0) {
        ZKLog("SXTimeTrack::makeNewBarPositionsFromSubBeatEntries(): Cannot read tempo map.");
        const SubBeatEntry& first = entries.front();
        // Written as a negation so that a tempo that is not a number is refused as well.
        if (!(first.tempo > 10 && first.tempo < 360))
            return false;
        ZKLog("SXTimeTrack::makeNewBarPositionsFromSubBeatEntries(): Taking tempo from first entry.");
        const ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
        barPosition->setSignatureTempoAndTime(4, 4, first.tempo, first.time);
        barPositions->addObject(barPosition);
    }
    _setBarPositions(barPositions);
    // Must follow _setBarPositions(), or it would mark the first bar position of the old map.
    getFirstBarPosition()->_setIsNewDefinitionSequenceStart(true);
    _setDetectionState(SXTimeIsFromUser);
    rebuildClickTable();
    return true;
}
