/*
 * Paints a sound file as a waveform, as notes on a staff, as both, or as a waveform that moves up
 * and down with the notes. The constructor gathers the notes and the key that takes the place of
 * middle C; draw() sets the size, middle line and context that the other methods share, and calls
 * prepareToRead before any of them asks for samples. Each layer covers the one before: waveform,
 * staff and bar lines, then notes. Samples come through readPeak, one pixel column at a time, from
 * a buffer that suits a walk from left to right.
 */
#include "Common/UserInterface/SoundFiles/SXOverviewPainter.h"

#include "Common/Model/SourceWaves/SXBarWalk.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXTempoWalk.h"
#include "Common/UserInterface/Score/SXScoreNoteImages.h"
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace {

constexpr int32_t keysPerOctave = 12;

/// For a sound on which notes are written.
ZKColor* getQuietColor(ZKColor* waveformColor) {
    constexpr float strength = 0.45F;
    return ZKColor::colorByInterpolating(ZKAppearance::getCurrentAppearance()->getWhiteColor(), waveformColor,
                                         strength);
}

/// A whole number of octaves from middle C, so that the notes come to lie about the staff.
int32_t findLowestLineKey(const std::vector<const SXRawNote*>& notes) {
    // minmax needs at least one element.
    if (notes.empty())
        return 0;
    const auto [lowest, highest] = std::ranges::minmax(notes, {}, &SXRawNote::getKey);
    // The middle of the range is rounded to the nearest octave, then one is taken off, since
    // middle C lies below the staff. Keys 60 and 76 give 68, rounded to 72, and so 60.
    return ((lowest->getKey() + highest->getKey()) / 2 + keysPerOctave / 2) / keysPerOctave * keysPerOctave -
           keysPerOctave;
}

/// Several columns of maxima at a time, as processors like it.
float findPeak(std::span<const float> samples) {
    // The peaks start at 0, so negative samples have no effect and silence gives 0. Of 19 samples,
    // 16 go through the lanes and the last 3 into the first lane.
    std::array<float, 8> peaks{};
    size_t index = 0;
    for (; index + peaks.size() <= samples.size(); index += peaks.size())
        for (size_t lane = 0; lane < peaks.size(); ++lane)
            peaks[lane] = samples[index + lane] > peaks[lane] ? samples[index + lane] : peaks[lane];
    for (; index < samples.size(); ++index)
        peaks[0] = std::max(peaks[0], samples[index]);
    return *std::ranges::max_element(peaks);
}

} // namespace

SXOverviewPainter::SXOverviewPainter(const SXOverviewLook& look, ZKSoundFile* soundFile, ZKDictionary* analysis)
    : _look(look), _soundFile(soundFile) {
    // Without notes the later steps do nothing: drawBarLines and drawScoreNotes test _analysis,
    // drawWaveformOfNotes tests _notes.
    if (look.displayMode == SXSoundFileOverView::Waveform || !SXMidiFileFromSxdReader::hasNotes(analysis))
        return;
    _analysis = analysis;
    _timeOffset = SXMidiFileFromSxdReader::getTimeOffset(analysis);
    for (const SXRawNote* note : ZKEach<SXRawNote>(analysis->getObjectForKey<ZKList>("notes"_zk)))
        _notes.push_back(note);
    _lowestLineKey = findLowestLineKey(_notes);
}

void SXOverviewPainter::draw(ZKSize size) {
    _size = size;
    _middle = static_cast<float>(ZKTruncate(size.height) / 2);
    _context = ZKGraphicsContext::getCurrentContext();
    _context->setLineWidth(1);

    // Has to come before the mode is looked at, as the next test depends on _samplesPerColumn.
    prepareToRead();

    const int32_t mode = _look.displayMode;
    if (mode == SXSoundFileOverView::WaveformWithScoreNotes && _samplesPerColumn == 0)
        return; // notes would stand there without their sound
    if (mode == SXSoundFileOverView::Waveform)
        drawWaveform(_look.waveformColor);
    if (mode == SXSoundFileOverView::WaveformWithScoreNotes)
        drawWaveform(getQuietColor(_look.waveformColor));
    // Compares by order, so a mode numbered between these two gets a staff as well.
    if (mode >= SXSoundFileOverView::ScoreNotes && mode <= SXSoundFileOverView::WaveformOfNotes) {
        drawStaff();
        drawBarLines();
    }
    if (mode == SXSoundFileOverView::ScoreNotes || mode == SXSoundFileOverView::WaveformWithScoreNotes)
        drawScoreNotes();
    if (mode == SXSoundFileOverView::WaveformOfNotes)
        drawWaveformOfNotes();
}

// -- The staff

void SXOverviewPainter::drawStaff() {
    _context->setColor(_look.staffColor);
    for (int32_t line = -2; line <= 2; ++line) {
        const float y = _middle + static_cast<float>(line * _look.pixelsPerThird);
        _context->drawLine(0, y, _size.width - 1, y);
    }
}

void SXOverviewPainter::drawBarLines() {
    if (!_analysis)
        return;
    _context->setColor(_look.barlineColor);
    const auto halfHeight = static_cast<float>(2 * _look.pixelsPerThird);
    SXBarWalk bars(_analysis->getObjectForKey<ZKList>("timeSignatures"_zk));
    SXTempoWalk tempo(_analysis->getObjectForKey<ZKList>("tempoChanges"_zk));
    double beat = 0;
    // Bars that are less than a pixel long would fill the staff.
    for (int32_t count = 0; count < ZKTruncate(_size.width); ++count) {
        const float x = std::trunc(static_cast<float>(tempo.getTimeAtBeat(beat)) * _look.pixelsPerSecond);
        if (x > _size.width)
            return;
        _context->drawLine(x, _middle - halfHeight, x, _middle + halfHeight);
        // The bar's length is looked up at its own beginning, so a new time signature counts from
        // there: two bars of 4 beats and one of 3 put lines at 0, 4, 8 and 11.
        bars.goTo(beat);
        beat += bars.getBeatsPerBar();
    }
}

void SXOverviewPainter::drawScoreNotes() {
    constexpr int32_t quantaPerBeat = 3072;
    constexpr float margin = 5; // for what stands before the first note
    if (!_analysis)
        return;
    // Rounded, as beats are seldom exact: 0.3333 * 3072 is 1023.9 and must become 1024 to be taken
    // for a triplet.
    const auto getQuanta = [](double beats) { return ZKTruncate(beats * quantaPerBeat + 0.5); };
    // The bar lines do not have this margin, so a note on the first beat stands about 5 pixels to
    // the right of its line.
    const auto getX = [&](double time) { return static_cast<float>(time) * _look.pixelsPerSecond + margin; };
    _context->setColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
    // Middle C is one line below the lowest of the staff, three line distances under the middle.
    // The fields set here hold for all notes; the loop fills in the others.
    SXScoreNote written{.keySignature = _analysis->getObjectForKey<ZKNumber>("keySignature"_zk)->getIntValue(),
                        .y = _middle + static_cast<float>(3 * _look.pixelsPerThird)};
    SXBarWalk bars(_analysis->getObjectForKey<ZKList>("timeSignatures"_zk));
    for (const SXRawNote* note : _notes) {
        const float x = getX(note->getStartTime());
        // Ends the loop instead of skipping the note, which relies on the notes being in order of
        // their start.
        if (x > _size.width)
            return;
        bars.goTo(note->getStartBeat());
        const double endOfBar = bars.getEndOfBar(note->getStartBeat());
        written.position = getQuanta(note->getStartBeat());
        written.duration = getQuanta(note->getBeatLength());
        // Shifted by whole octaves, so each note keeps its name and still fits the key signature.
        written.pitch = note->getKey() - _lowestLineKey;
        written.nextBarLine = getQuanta(endOfBar);
        written.nextBarX = getX(SXMidiFileFromSxdReader::getTimeAtBeat(_analysis, endOfBar));
        written.x = x;
        SXScoreNoteImages::getSharedImages()->drawScoreNote(written, _look.pixelsPerThird, false, false);
    }
}

// -- The waveform, in whole columns of pixels

void SXOverviewPainter::prepareToRead() {
    constexpr int32_t fewestSamples = 10; // in a column: below, single waves would be seen
    constexpr int32_t samplesPerRead = 65536;
    // At 44100 samples a second and 50 pixels a second a column has 882 samples. One read then
    // covers 65536 / 882 = 74 columns, in a buffer of 74 * 883 samples. A result of 0 means that
    // no waveform can be drawn at this scale.
    const int32_t count =
        std::min(ZKTruncate(_soundFile->getSampleRate() / _look.pixelsPerSecond), _soundFile->getSampleCount());
    _samplesPerColumn = count < fewestSamples ? 0 : count;
    // Several columns, and a sample more for each, as their places are rounded.
    const int32_t columnsPerRead = std::max(samplesPerRead / std::max(_samplesPerColumn, 1), 1);
    _samples.resize(static_cast<size_t>(columnsPerRead * (_samplesPerColumn + 1)));
    // So far below any real place that the first call of readColumn finds its column outside the
    // buffer and reads.
    _firstSample = std::numeric_limits<int64_t>::min() / 2; // nothing is read yet
}

std::optional<float> SXOverviewPainter::readPeak(float x) {
    // The overview's time starts at the offset within the file. Columns outside the file have no
    // peak, which is not the same as a peak of 0: they stay empty.
    const double time = x / _look.pixelsPerSecond + _timeOffset;
    if (_samplesPerColumn == 0 || time < 0 || time > _soundFile->getDuration())
        return {};
    return std::min(findPeak(readColumn(ZKTruncateToInt64(time * _soundFile->getSampleRate()))), 1.0F);
}

std::span<const float> SXOverviewPainter::readColumn(int64_t first) {
    const auto count = static_cast<int64_t>(_samples.size());
    // Reads anew unless the whole column is in the buffer, starting at that column, so the ones to
    // its right are there as well. The span that is returned points into the buffer and holds
    // until the next read.
    if (first < _firstSample || first + _samplesPerColumn > _firstSample + count) {
        _soundFile->getSamplesOfChannelForRange(_samples.data(), 0, first, static_cast<int32_t>(count));
        _firstSample = first;
    }
    return std::span(_samples).subspan(static_cast<size_t>(first - _firstSample),
                                       static_cast<size_t>(_samplesPerColumn));
}

void SXOverviewPainter::drawColumn(float x, float middle, float height, ZKColor* color) {
    _context->setColor(color);
    // The height goes both ways from one middle pixel, so silence still leaves a line one pixel
    // thick.
    _context->fillRect({x, middle - height, 1, 2 * height + 1});
}

void SXOverviewPainter::drawWaveform(ZKColor* color) {
    for (float x = 0; x < _size.width; ++x)
        if (const std::optional<float> peak = readPeak(x))
            drawColumn(x, _middle, std::trunc(*peak * _middle), color);
}

float SXOverviewPainter::getYForKey(int32_t key) const {
    // Seven steps of half a line distance. The twelve keys are spread evenly over them, so a black
    // key lies between its neighbours. An octave above the lowest line key with 6 pixels per third
    // is at 18 - 21 = 3 pixels above the middle.
    constexpr float spacesPerOctave = 3.5F;
    const auto pixelsPerThird = static_cast<float>(_look.pixelsPerThird);
    return std::trunc(_middle + 3 * pixelsPerThird -
                      static_cast<float>(key - _lowestLineKey) * pixelsPerThird * spacesPerOctave / keysPerOctave);
}

// A column's height is seldom whole: its last pixel is as strong as what is left of it.
void SXOverviewPainter::drawWaveformOfNotes() {
    if (_notes.empty())
        return;
    const SXRawNote* last = _notes.back();
    const double end = last->getSourceStartTime() + last->getSourceTimeLength();
    // Moves only forward, along with x. Between two notes the earlier one stays current, so the
    // sound there is drawn at its height.
    auto note = _notes.begin();
    for (float x = 0; x < _size.width; ++x) {
        const double time = x / _look.pixelsPerSecond;
        if (time < _notes.front()->getSourceStartTime() || time > end)
            continue;
        while (std::next(note) != _notes.end() && (*std::next(note))->getSourceStartTime() <= time)
            ++note;
        const std::optional<float> peak = readPeak(x);
        if (!peak)
            continue;
        const float y = getYForKey((*note)->getKey());
        // The power lifts quiet parts: with a middle of 100, a peak of 1 gives 15.5 pixels and one
        // of 0.1 still gives 3.1.
        const float height = std::pow(*peak * _middle * 0.5F, 0.7F);
        const float whole = std::trunc(height);
        const float rest = 1 - (height - whole);
        // The longer column has to come first: the next one covers all but its outermost pixels,
        // which keep the mixed colour. For a height of 15.46, rest is 0.54 and its cube 0.16.
        drawColumn(
            x, y, whole + 1,
            ZKColor::colorByInterpolating(_look.noteWaveformColor, _look.noteWaveformEdgeColor, rest * rest * rest));
        drawColumn(x, y, whole, _look.noteWaveformColor);
    }
}
