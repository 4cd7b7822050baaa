/*
 * Joins the time segments of a wave segment's notes into one curve and samples it into a table
 * from source time to play time. Indexes and values both count from an origin, the point where the
 * curve reaches the wave segment's offset in the source, and both are scaled by its duration.
 * ExtendedCurve gives the segments in order, with a straight run beyond each end, and TableFilling
 * interpolates the entries between one sample and the next. It just goes forward, so the samples
 * must come in the order of the curve. After an edit inside the wave segment, the stretch around
 * the notes is refilled and its index range answered.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>

ZK_DESCRIBE(SXBezierTimeModifier);

SXBezierTimeModifier* SXBezierTimeModifier::initWithWaveSegment(SXWaveSegment* waveSegment) {
    _waveSegment = waveSegment;
    resetToIdentity(waveSegment->getDuration());
    return this;
}

SXBezierTimeModifier* SXBezierTimeModifier::rebuildFromNotes(ZKList* notes) {
    auto* const firstNote = notes->getFirstObject<SXMelodyNote>();
    // This is tested before the old segments go, so on null the curve is unchanged.
    if (!firstNote || !firstNote->getWaveSegment())
        return nullptr;
    _waveSegment = firstNote->getWaveSegment();
    removeAllSegments();
    // Each segment is appended at the end, so the notes must come in the order of their times.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->getTimeHandle()->getBezierSegment()->appendToBezierCurve(this);
    return this;
}

// -- The table

namespace {

/// The curve, which goes on at the speed of the recording beyond its ends.
class ExtendedCurve {
public:
    // The curve must have at least one segment, as its first and last are used at once.
    ExtendedCurve(SXBezierTimeModifier* curve, double length)
        : _first(curve->getFirstSegment()), _last(curve->getLastSegment()) {
        const ZTBezierPoint diagonal{length, length};
        const ZTBezierPoint start = _first->getStartPoint();
        // The inner control point mirrors the first arm, so the speed passes into the curve
        // without a jump. With a start at (1, 2) and a length of 3, the lead-in runs from (-2, -1)
        // to (1, 2).
        setPoints(_leadIn, start - diagonal, start - diagonal + diagonal / 3, start - _first->getStartArm(), start);
        const ZTBezierPoint end = _last->getEndPoint();
        setPoints(_leadOut, end, end - _last->getEndArm(), end + diagonal - diagonal / 3, end + diagonal);
    }

    ZTBezierSegment* getFirst() const { return _leadIn; }
    ZTBezierSegment* getLast() const { return _leadOut; }
    ZTBezierSegment* getNext(ZTBezierSegment* segment) const {
        if (segment == _leadIn)
            return _first;
        return segment == _last ? _leadOut.get() : segment->getNextSegment();
    }
    /// The last segment when none has that y.
    ZTBezierSegment* findSegmentForY(double y) const {
        ZTBezierSegment* segment = _leadIn;
        // A y that lies exactly on a joint belongs to the segment that ends there.
        while (segment != _leadOut && !(segment->getStartPoint().y < y && y <= segment->getEndPoint().y))
            segment = getNext(segment);
        return segment;
    }

private:
    static void setPoints(ZTBezierSegment* segment, ZTBezierPoint start, ZTBezierPoint startControl,
                          ZTBezierPoint endControl, ZTBezierPoint end) {
        segment->initWithPoints(start.x, start.y, startControl.x, startControl.y, endControl.x, endControl.y, end.x,
                                end.y);
    }

    ZTBezierSegment* const _first;
    ZTBezierSegment* const _last;
    const ZKRef<ZTBezierSegment> _leadIn = ZKNew<ZTBezierSegment>();
    const ZKRef<ZTBezierSegment> _leadOut = ZKNew<ZTBezierSegment>();
};

/// Fills the entries that lie between points of the curve. Positions are counted in entries.
class TableFilling {
public:
    // The table is held by reference and must outlive this object.
    TableFilling(const SXElements<double>& table, ZTBezierPoint origin, double duration)
        : _table(table), _lastIndex(table.getCount() - 1), _origin(origin), _duration(duration) {}

    /// Begins behind the entry at or before the point, and answers the index of the first one to be filled.
    int32_t beginAt(ZTBezierPoint point) {
        _position = getPosition(point);
        _value = getValue(point);
        // Position 2.4 makes 2 the last entry that is left alone, and filling begins at 3. From
        // far before the origin it begins at 0.
        _filledIndex = std::max(ZKTruncate(_position), -1);
        return _filledIndex + 1;
    }

    void continueTo(ZTBezierPoint point) {
        constexpr double smallestStep = 1e-6;
        const double position = getPosition(point);
        const double value = getValue(point);
        const double step = position - _position;
        // A step that is tiny or goes back fills nothing, which also keeps the division below
        // sound; the point still becomes the new starting point. The limit of _lastIndex keeps
        // writes inside the table.
        const int32_t reached = step > smallestStep ? std::min(ZKTruncate(position), _lastIndex) : _filledIndex;
        while (_filledIndex < reached) {
            ++_filledIndex;
            // Between position 2.4 with value 0.2 and position 4.4 with value 0.4, entry 3 gets
            // 0.2 + 0.2 * 0.6 / 2 = 0.26, and entry 4 gets 0.36.
            _table[_filledIndex] = _value + (value - _value) * (_filledIndex - _position) / step;
        }
        _position = position;
        _value = value;
    }

    int32_t getFilledIndex() const { return _filledIndex; }
    bool isComplete() const { return _filledIndex >= _lastIndex; }

private:
    // With a duration of 4 and a last index of 8, a point 1 second of source time behind the
    // origin has position 2.
    double getPosition(ZTBezierPoint point) const { return (point.y - _origin.y) / _duration * _lastIndex; }
    double getValue(ZTBezierPoint point) const { return (point.x - _origin.x) / _duration; }

    const SXElements<double>& _table;
    const int32_t _lastIndex;
    const ZTBezierPoint _origin;
    const double _duration;
    double _position = 0;
    double _value = 0;
    int32_t _filledIndex = -1;
};

ZTBezierSegment* getTimeSegment(SXMelodyNote* note) { return note->getTimeHandle()->getBezierSegment(); }

} // namespace

void SXBezierTimeModifier::fillSourceToPlayTable(ZKList* notes, int32_t* firstIndex, int32_t* lastIndex) {
    *firstIndex = 0;
    *lastIndex = 0;
    // Without notes or a wave segment the range stays at 0 to 0. When there is no table to lock,
    // it is already set to the whole.
    if (notes->getCount() == 0 || !_waveSegment)
        return;
    *lastIndex = _waveSegment->getFrameCount();
    const SXElements<double> table = _waveSegment->lockSourceToPlayTimeTable();
    if (!table)
        return;
    const int32_t frameCount = table.getCount() - 1;
    SXSourceWave* const sourceWave = _waveSegment->getSourceWave();
    if (!sourceWave || !sourceWave->isDetected()) {
        // Without a detected wave the table is a straight line from 0 to 1: with 4 frames, 0,
        // 0.25, 0.5, 0.75 and 1. The lower bound of 1 covers a table with a single entry.
        for (int32_t index = 0; index <= frameCount; ++index)
            table[index] = index / static_cast<double>(std::max(frameCount, 1));
        return;
    }

    // An edit bends the curve from the note before to the note behind.
    auto* firstNote = notes->getFirstObject<SXMelodyNote>();
    auto* lastNote = notes->getLastObject<SXMelodyNote>();
    if (SXMelodyNote* const previous = firstNote->getPreviousNoteInSegment())
        firstNote = previous;
    if (SXMelodyNote* const next = lastNote->getNextNoteInSegment())
        lastNote = next;
    // A part is refilled when the widened stretch has a further note on both sides; if it touches
    // either end of the wave segment, the whole table is filled.
    const bool isWholeTable = !firstNote->getPreviousNoteInSegment() || !lastNote->getNextNoteInSegment();

    const double duration = _waveSegment->getDuration();
    const ExtendedCurve curve(this, duration);
    constexpr double originTolerance = 1e-9; // in seconds: a part of a sample takes the treble of a recording
    constexpr int32_t originRefinements = 50;
    const double startTime = _waveSegment->getTimeOffsetToSourceWave();
    // The origin is needed for a part as well, because the entries that are kept were counted from
    // it.
    ZTBezierSegment* const originSegment = curve.findSegmentForY(startTime);
    const double originParameter = originSegment->findParameterForY(startTime, originTolerance, originRefinements);
    TableFilling filling(table, {originSegment->getPointAt(originParameter).x, startTime}, duration);

    constexpr double beforeOrigin = 0.001;
    ZTBezierSegment* segment = isWholeTable ? originSegment : getTimeSegment(firstNote);
    ZTBezierSegment* const lastSegment = isWholeTable ? curve.getLast() : getTimeSegment(lastNote);
    // Starting a little before the origin puts entry 0 between two samples where the segment
    // allows it.
    double t = isWholeTable ? std::max(originParameter - beforeOrigin, 0.0) : 0;
    if (!isWholeTable)
        *firstIndex = filling.beginAt(segment->getPointAt(0));

    constexpr double samplesPerFrame = 1.5;
    constexpr int32_t mostSamples = 200'000; // some minutes of a single note
    for (; segment && !filling.isComplete(); segment = segment == lastSegment ? nullptr : curve.getNext(segment)) {
        const double playSpan = segment->getEndPoint().x - segment->getStartPoint().x;
        // A note that plays for half the duration gets 750 samples in a table of 1000 frames. The
        // clamp below gives even the shortest segment one sample and bounds the work for a long
        // one.
        const int32_t sampleCount = ZKTruncate(playSpan / duration * frameCount * samplesPerFrame);
        const double step = 1.0 / std::clamp(sampleCount, 1, mostSamples);
        // The end point at t = 1 is left out; the next segment supplies it with its own start.
        for (; t < 1 && !filling.isComplete(); t += step)
            filling.continueTo(segment->getPointAt(t));
        // The parameter of the origin holds for the first segment alone; those behind it are
        // sampled from their start.
        t = 0;
    }
    // The index actually reached is answered, since the last sample may lie short of the note's
    // end.
    if (!isWholeTable)
        *lastIndex = filling.getFilledIndex();
}
