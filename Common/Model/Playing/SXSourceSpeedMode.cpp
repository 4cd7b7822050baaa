#include "Common/Model/Playing/SXSourceSpeedMode.h"

#include "Common/Model/Playing/SXSegmentCurves.h"

namespace {

// Sample rates that differ by less are the same.
constexpr double rateTolerance = 0.1;
// In seconds: what is left of a move and taken at once, and the part of a longer one that a control period takes.
constexpr double smallJump = 0.002;
constexpr double jumpPart = 0.1;

double findStep(const SXPlayPassage& passage) {
    const bool isSameRate = std::abs(passage.segment.sampleRate - passage.buffer.sampleRate) < rateTolerance;
    return isSameRate ? 1 : passage.getSourceRatio();
}

double findEntry(const SXPlaySegment& segment, double segmentTime) {
    return std::clamp(segmentTime * segment.timeMapRate, 0.0, static_cast<double>(segment.timeMapCount));
}

} // namespace

double SXSourceSpeedMode::findLine(const SXPlayPassage& passage, double songTime) noexcept {
    const SXPlaySegment& segment = passage.segment;
    _activeStart = segment.activeStart;
    _positionJump = 0;
    _segmentTime = songTime - segment.activeStart;

    const double samplesPerSecond = segment.timeMapRate / segment.timeMapCount * segment.sampleCount;
    _line = {_segmentTime * samplesPerSecond + segment.fileStartSample, findStep(passage)};
    if (_line.step == 1) // sample for sample
        _line.position = SXFindWholeSample(_line.position);
    return findEntry(segment, _segmentTime);
}

double SXSourceSpeedMode::followLine(const SXPlayPassage& passage, double songTime, double nextTime) noexcept {
    followMove(passage.segment);
    _line.step = findStep(passage);
    _segmentTime += nextTime - songTime;
    return findEntry(passage.segment, _segmentTime);
}

void SXSourceSpeedMode::followMove(const SXPlaySegment& segment) noexcept {
    _positionJump += _activeStart - segment.activeStart;
    _activeStart = segment.activeStart;
    const double part = std::abs(_positionJump) <= smallJump ? _positionJump : _positionJump * jumpPart;
    _segmentTime += part;
    _positionJump -= part;
}
