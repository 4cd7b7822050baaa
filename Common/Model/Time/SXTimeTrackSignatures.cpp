#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// New signatures. The beats stay where they are heard, and are counted in other bars.

namespace {

/// In quarter notes per minute. Bars that share a bar position are exactly as fast, or later ones would lose their
/// beats; the sixteenths of one bar may differ more.
constexpr double averageTolerance = 0.01;
constexpr double spreadTolerance = 1;

/// Notes that lie so many quarter notes beside their beats still count from these.
constexpr double quarterNotesTolerance = 0.01;

/// Some days of music, in sixteenth notes.
constexpr int32_t longestStretch = 1 << 21;

SubBeatEntry getSignature(const SXBarTimeDefinition* barPosition) {
    return {.tempo = barPosition->getTempo(),
            .signatureNum = barPosition->getSignatureNum(),
            .signatureDenom = barPosition->getSignatureDenom()};
}

/// For a single bar of so many sixteenths, in the same beats if these fill it, or else in shorter ones.
SubBeatEntry getSignatureOfRest(SubBeatEntry signature, int32_t sixteenths) {
    while (sixteenths * signature.signatureDenom % 16 != 0)
        signature.signatureDenom *= 2;
    signature.signatureNum = sixteenths * signature.signatureDenom / 16;
    return signature;
}

int32_t countHeardSixteenths(const SXBarTimeDefinition* barPosition) {
    const double seconds = barPosition->getNextExternalTime() - barPosition->getExternalTime();
    return std::clamp(ZKTruncate(4 * seconds / barPosition->getSecondsPerQuarterNote() + 0.5), 1, longestStretch);
}

/// Up to the next bar position. Where that cuts a bar short, the rest of it is a bar of its own. The last bar position
/// has a bar and what tells how it goes on.
SubBeatEntries getHeardSixteenths(const SXBarTimeDefinition* barPosition) {
    const SubBeatEntry signature = getSignature(barPosition);
    const int32_t bar = signature.getSixteenthsPerBar();
    const bool isLast = barPosition->isLastBarPosition();
    const int32_t count = isLast ? bar + 2 : countHeardSixteenths(barPosition);
    const int32_t rest = isLast ? 0 : count % bar;
    SubBeatEntries entries(static_cast<size_t>(count - rest), signature);
    entries.resize(static_cast<size_t>(count), getSignatureOfRest(signature, rest));
    double quarterNotes = barPosition->getStartQuarterNotes();
    for (SubBeatEntry& entry : entries) {
        entry.time = barPosition->getTimeForQuarterNotes(quarterNotes);
        quarterNotes += 0.25;
    }
    return entries;
}

void append(SubBeatEntries& entries, const SubBeatEntries& more) {
    entries.insert(entries.end(), more.begin(), more.end());
}

} // namespace

/// The sixteenth notes of a map in which one bar position gets other bars. Those of the last one need none: nothing
/// follows them.
class SXTimeTrack::Regrouping {
public:
    Regrouping(const ZKListOf<SXBarTimeDefinition>& barPositions, const SXBarTimeDefinition* changed) {
        if (changed->isLastBarPosition())
            return;
        SubBeatEntries* part = &_before;
        for (const SXBarTimeDefinition* barPosition : barPositions) {
            const SubBeatEntries heard = getHeardSixteenths(barPosition);
            append(_all, heard);
            if (barPosition == changed) {
                _length = static_cast<int32_t>(heard.size());
                part = &_later;
            } else
                append(*part, heard);
        }
    }

    bool isFilledBy(const SubBeatEntry& signature) const { return _length % signature.getSixteenthsPerBar() == 0; }

    bool hasMovedLaterBars() const { return _hasMovedLaterBars; }

    /// The new bars end as near as they can to where an old bar does. Later bars begin there.
    SubBeatEntries moveLaterBars(const SubBeatEntry& signature) {
        const int32_t bar = signature.getSixteenthsPerBar();
        const int32_t end = std::max((2 * _length + bar - 1) / (2 * bar), 1) * bar;
        const BarLines lines = findLaterBarLines(end - _length);
        const bool isFirstNearer = end - _length - lines.before <= lines.after - (end - _length);
        return group(signature, end, 0, isFirstNearer ? lines.before : lines.after);
    }

    /// What the new bars leave over until the next old bar line is a bar of its own.
    SubBeatEntries keepLaterBars(const SubBeatEntry& signature) {
        const int32_t bar = signature.getSixteenthsPerBar();
        const int32_t end = std::max(_length / bar, 1) * bar;
        const int32_t barLine = findLaterBarLines(end - _length).after;
        return group(signature, end, _length + barLine - end, barLine);
    }

private:
    struct BarLines {
        int32_t before = 0;
        int32_t after = 0;
    };
    /// Around a place that so many sixteenths lie behind the next bar position.
    BarLines findLaterBarLines(int32_t place) const {
        BarLines lines;
        while (lines.after < place) {
            lines.before = lines.after;
            lines.after += _later[getLaterIndex(lines.after)].getSixteenthsPerBar();
        }
        return lines;
    }

    /// The last bars go on for ever. There is always a whole sixteenth note of them.
    size_t getLaterIndex(int32_t sixteenth) const {
        return std::min(static_cast<size_t>(sixteenth), _later.size() - 2);
    }

    SubBeatEntries group(const SubBeatEntry& signature, int32_t length, int32_t rest, int32_t laterStart) {
        _hasMovedLaterBars = length + rest != _length + laterStart;
        SubBeatEntries signatures = _before;
        signatures.insert(signatures.end(), static_cast<size_t>(length), signature);
        signatures.insert(signatures.end(), static_cast<size_t>(rest), getSignatureOfRest(signature, rest));
        signatures.insert(signatures.end(), _later.begin() + static_cast<ptrdiff_t>(getLaterIndex(laterStart)),
                          _later.end());
        copySubBeatSignatures(signatures, _all);
        return std::move(_all);
    }

    SubBeatEntries _all;
    SubBeatEntries _before;
    SubBeatEntries _later;
    int32_t _length = 0; ///< of the changed bar position
    bool _hasMovedLaterBars = false;
};

/// Answers the bar position, and those after it, too, where their bar lines have moved. A bar that was cut short is
/// whole afterwards, and all notes behind it count from other beats: then it answers all.
template <class Change>
ZKList* SXTimeTrack::changeSignature(SXBarTimeDefinition* barPosition, Change&& change) {
    if (getIndexOfBarPosition(barPosition) < 0)
        return ZKList::createWithObjects();
    const double start = barPosition->getExternalTime();
    const double lastStart = getLastBarPosition()->getExternalTime();
    const double quarterNotes = getLastBarPosition()->getStartQuarterNotes();
    _setDetectionState(SXTimeIsFromUser);
    Regrouping regrouping(_barPositions, barPosition);
    if (!change(regrouping)) // a new map has its click
        rebuildClickTable();
    if (std::abs(getQuarterNotesForTime(lastStart) - quarterNotes) > quarterNotesTolerance)
        return ZKList::createWithList(_barPositions);
    SXBarTimeDefinition* changed = getBarPositionForTime(start);
    return regrouping.hasMovedLaterBars() ? getBarPositionsFrom(changed) : ZKList::createWithObjects(changed);
}

ZKList* SXTimeTrack::setSignatureNumeratorAt(SXBarTimeDefinition* barPosition, int32_t signatureNum) {
    return changeSignature(barPosition, [=, this](Regrouping& regrouping) {
        const bool isLast = barPosition->isLastBarPosition();
        if (isLast)
            barPosition->removeIndividualBeats();
        barPosition->_setSignatureNum(signatureNum);
        return !isLast && makeNewBarPositionsFromSubBeatEntries(regrouping.moveLaterBars(getSignature(barPosition)),
                                                                averageTolerance, spreadTolerance);
    });
}

ZKList* SXTimeTrack::setSignatureAt(SXBarTimeDefinition* barPosition, int32_t signatureNum, int32_t signatureDenom) {
    return changeSignature(barPosition, [=, this](Regrouping& regrouping) {
        const int32_t oldQuantaPerBar = barPosition->getQuantaPerBar();
        barPosition->_setSignatureNum(signatureNum);
        barPosition->_setSignatureDenom(signatureDenom);
        const SubBeatEntry signature = getSignature(barPosition);
        const bool keepsBeats = !barPosition->hasIndividualBeats() || barPosition->getQuantaPerBar() == oldQuantaPerBar;
        if (!barPosition->isLastBarPosition() && (!keepsBeats || !regrouping.isFilledBy(signature)))
            return makeNewBarPositionsFromSubBeatEntries(regrouping.keepLaterBars(signature), averageTolerance,
                                                         spreadTolerance);
        if (!keepsBeats)
            barPosition->removeIndividualBeats(); // they are those of a whole bar
        return false;
    });
}
