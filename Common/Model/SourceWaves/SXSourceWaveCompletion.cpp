/*
 * Makes a usable wave of what was decoded. completeDecoding finds and opens the sound file,
 * detects a wave that has no analysis yet, and otherwise checks the stored numbers, tables and
 * notes against the sound. Only then does it turn the stored data into tables, compute the
 * pitches, enter the wave in the pool and convert what an early version stored. The checks have to
 * come first, because the loops behind them index the tables by the frame count without looking at
 * their sizes.
 */
#include "Common/Model/Curves/ZTBezierSegment.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Detection/SXParameters.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SourceWaves/SXFormerSound.h"
#include "Common/Model/SourceWaves/SXFrameTables.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

// A decoded wave finds its sound file, and an analysis of an early version becomes one of today.

namespace {

constexpr float leastPitchWeight = SXParameters::leastPitchWeight;

// One path for the whole program, made on first use and never destroyed, so it can still be used
// while the program ends.
ZKRef<ZKFilePath>& currentReadPath() {
    static auto* const path = new ZKRef<ZKFilePath>;
    return *path;
}

/// False for what is no number.
bool isNear(double value, double expected, double tolerance) { return std::abs(value - expected) <= tolerance; }

} // namespace

// Has to be set before a wave is completed that names no sound file of its own, since
// findSoundFile has nothing else to go by then.
void SXSourceWave::setCurrentReadPath(ZKFilePath* path) { currentReadPath() = path; }
ZKFilePath* SXSourceWave::getCurrentReadPath() { return currentReadPath(); }

ZKRef<ZKSoundFile> SXSourceWave::openSoundFileAtPath(ZKFilePath* path) {
    ZKRef<ZKSoundFile> soundFile = ZKNew<ZKSoundFile>();
    // A file that does not open is an ordinary case here. Null lets findSoundFile try the next
    // place, and lets detect go back to the file it had.
    try {
        soundFile->openForReading(path);
    } catch (ZKException*) {
        return nullptr;
    }
    return soundFile;
}

void SXSourceWave::completeDecoding(ZKCoder* coder) {
    // A wave with an open file counts as complete, so a second call changes nothing.
    if (_soundFile)
        return;
    // Kept because useSoundFile overwrites the member with the place where the file was found.
    const ZKRef<ZKFilePath> storedPath = _soundFilePath;
    if (!findSoundFile()) {
        if (coder)
            coder->setFailureReason(ZKLocalizedString("Cannot open Sound File", "SourceWave"));
        else
            ZKError("Reading %s failed!", _soundFilePath ? _soundFilePath->getLastPathComponent() : "Soundfile"_zk);
        return;
    }
    // The detection fills the tables and notes itself and enters the wave in the pool, so nothing
    // below applies to such a wave.
    if (!_isDetected) {
        SXSourceWavePool::getSharedPool()->takeSXDFileVersion(this); // somebody else may save his meanwhile
        if (!detect(_soundFilePath, this, nullptr, nullptr) && coder)
            coder->setFailureReason(ZKLocalizedString("Cannot open Sound File", "SourceWave"));
        return;
    }
    // Periods are counted in samples, so they mean nothing without the rate they were counted at.
    // A period of 100 is 441 Hz at 44100, but would read as 480 Hz at 48000. The old rate must
    // therefore be noted before the file's rate replaces it.
    const double formerSampleRate = _sampleRate;
    if (isAsLongAtOtherRate(_soundFile))
        takeSampleRateOfSoundFile();
    if (!fitsSoundFile()) {
        refuseSoundFile(coder);
        return;
    }

    // The order counts: the tables must be there before the periods are converted, and the periods
    // must be final before computePitchTable divides by them.
    takeStoredTables();
    countPeriodsAnew(formerSampleRate);
    for (SXMelodyNote* note : _notes)
        note->setSourceWave(this);
    if (_toneScale->getSuperobject() != this)
        _toneScale->_setSuperobject(this);
    const float meanPitch = computePitchTable();
    // Archives from version 24 on bring their main pitch along. A mean of 0 says that no frame had
    // enough weight, and leaves the member alone.
    if (_analysisVersion < 24 && meanPitch > 0)
        _mainPitch = meanPitch;

    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    pool->addSourceWave(this);
    // The wave was found elsewhere than its archive says. Entered under the stored path as well,
    // it is also found by those who ask for that one.
    if (storedPath && !storedPath->isEqual(_soundFilePath))
        pool->getSourceWaveDictionaryForPath(storedPath)->setObjectForKey(this, storedPath);
    convertOldAnalysis();
}

// -- The sound file

bool SXSourceWave::useSoundFile(ZKFilePath* path) {
    // A failure clears the file but leaves the path as it was, so findSoundFile can still look for
    // the same file in another place.
    _soundFile = path ? openSoundFileAtPath(path) : nullptr;
    if (_soundFile)
        _soundFilePath = path;
    return _soundFile != nullptr;
}

/// It lies where the wave says, or where the file lies that is being read, or beside that one.
bool SXSourceWave::findSoundFile() {
    ZKFilePath* readPath = getCurrentReadPath();
    if (useSoundFile(_soundFilePath) || useSoundFile(readPath))
        return true;
    // By now _soundFile is null. The search beside the read path needs both paths, and once it
    // succeeds _soundFilePath already names the new place, which is what the log shows.
    if (!readPath || !_soundFilePath || !useSoundFile(_soundFilePath->findFileNextTo(readPath)))
        return false;
    ZKLog("Missing Sound File was found at %s.", _soundFilePath->getPosixPath());
    return true;
}

void SXSourceWave::refuseSoundFile(ZKCoder* coder) {
    // The message takes its name from the open file, so it has to be made before the file is
    // closed.
    if (coder)
        coder->setFailureReason(ZKString::createWithFormatString(
            ZKLocalizedString("The melody definition file (.sxd) does not fit the corresponding sound file %@.",
                              "SourceWave"),
            _soundFile->getFilePath()->getLastPathComponent()));
    _soundFile->close();
    _soundFile = nullptr;
}

/// Whether the numbers are those of the sound, so that everything which indexes the tables by them stays inside.
bool SXSourceWave::fitsSoundFile() const {
    // With 441000 samples at 44100 Hz, the stored duration may be 9.99 to 10.01 seconds.
    constexpr double tolerance = 0.01;
    const double duration = _sampleCount / _soundFile->getSampleRate();
    // The stored rate may be off by 1 Hz at most. A value that is no number fails each of these
    // comparisons.
    const bool areRatesUsable = isNear(_sampleRate, _soundFile->getSampleRate(), 1) && _frameRate >= 1;
    // Allows for a frame count that is slightly short: 10 seconds at 100 frames a second need a
    // count of at least 999.
    const bool areFramesThere = _frameCount >= 0 && _duration * _frameRate < _frameCount + 2.0;
    return isSampleCountAccepted() && areRatesUsable && isNear(_duration, duration, tolerance) && areFramesThere &&
           hasSoundTables() && areNotesInSound(tolerance);
}

/// Each once, one after the other, and none beyond the end. Only the last one ends where it says.
bool SXSourceWave::areNotesInSound(double tolerance) const {
    double earliest = 0;
    std::unordered_set<SXMelodyNote*> notes;
    for (SXMelodyNote* note : _notes) {
        // Equal starts are accepted, so 0, 1.5, 1.5 passes and 0, 1.5, 1.2 does not. Written with
        // a negation, the test also turns down a start that is no number.
        if (!(note->getStartInSourceWave() >= earliest) || !notes.insert(note).second)
            return false;
        earliest = note->getStartInSourceWave();
    }
    // A wave without notes passes, as its end is then the duration. Otherwise the last note may
    // not end before it starts.
    const double end = _notes.isEmpty() ? _duration : _notes.getLast()->getOwnEndInSourceWave();
    return end >= earliest && end <= _duration + tolerance;
}

// False once takeStoredTables has emptied the member. The frame count must be known not to be
// negative, which fitsSoundFile checks first.
bool SXSourceWave::hasSoundTables() const {
    if (!_storedTables)
        return false;
    // Frames run from 0 to _frameCount inclusive, hence the one more: 1000 frames need 1001
    // floats, or 4004 bytes. The product is formed in 64 bits, so a large count cannot overflow
    // it.
    const auto hasEntries = [this](ZKData* data, int64_t size) {
        return data && data->getLength() >= size * (int64_t{_frameCount} + 1);
    };
    // Periods, checks and weights are required. The others may be missing, depending on the
    // version, but must be long enough if they are there.
    const StoredTables& tables = *_storedTables;
    return hasEntries(tables.periods, sizeof(float)) && hasEntries(tables.periodChecks, sizeof(float)) &&
           hasEntries(tables.pitchWeights, sizeof(float)) &&
           (!tables.energies || hasEntries(tables.energies, sizeof(float))) &&
           (!tables.voicing || hasEntries(tables.voicing, sizeof(float))) &&
           (!tables.voicedFlags || hasEntries(tables.voicedFlags, 1));
}

bool SXSourceWave::isSampleCountAccepted() const {
    // A difference is only logged here. SXHasSampleCount decides whether the count can be
    // accepted.
    if (_sampleCount != _soundFile->getSampleCount())
        ZKLog("sample count sxd: %d   actual: %d", _sampleCount, _soundFile->getSampleCount());
    return SXHasSampleCount(_soundFile, _sampleCount);
}

// -- The analysis

void SXSourceWave::takeStoredTables() {
    // Empties the member, so the stored data are released when this method ends.
    const std::shared_ptr<StoredTables> stored = std::exchange(_storedTables, nullptr);
    _periodTable = SXCreateTableOfData(stored->periods);
    _periodCheckTable = SXCreateTableOfData(stored->periodChecks);
    _pitchWeightTable = SXCreateTableOfData(stored->pitchWeights);
    _energyTable = SXCreateTableOfData(stored->energies);
    // The stored flag counts only if there is a table to go with it.
    _hasEnergyTable = _hasEnergyTable && _energyTable;
    if (!stored->voicing)
        return;

    // Weights of frames without a pitch are negative today.
    const Table voicing = SXCreateTableOfData(stored->voicing);
    // Something has to be locked even if there are no flags, so the voicing data stand in. They
    // are not read through this lock, because the loop asks for the flags first.
    const ZKLockedBytes voicedFlags(stored->voicedFlags ? stored->voicedFlags.get() : stored->voicing.get());
    for (size_t frame = 0; frame <= static_cast<size_t>(_frameCount); ++frame) {
        const bool isVoiced =
            stored->voicedFlags ? voicedFlags.data()[frame] != 0 : (*voicing)[frame] >= leastPitchWeight;
        // Only the sign is decided here, the size stays: 0.6 in a frame without a pitch becomes
        // -0.6, and a weight that is already negative does not flip back.
        float& weight = (*_pitchWeightTable)[frame];
        weight = isVoiced ? std::abs(weight) : -std::abs(weight);
    }
}

// Fills the pitch table and returns the weighted mean pitch in Hz, or 0 if no frame weighs enough.
float SXSourceWave::computePitchTable() {
    const auto frameCount = static_cast<size_t>(_frameCount) + 1;
    _pitchTable = std::make_shared<std::vector<float>>(frameCount);
    float sumOfPitches = 0;
    float sumOfWeights = 0;
    for (size_t frame = 0; frame < frameCount; ++frame) {
        const float period = (*_periodTable)[frame];
        float& pitch = (*_pitchTable)[frame];
        pitch = SXParameters::getCentsForFrequency(_sampleRate / period); // as they were when they were stored
        // A period of 0, for example, makes the quotient infinite, and one such value would spoil
        // the sum.
        if (!std::isfinite(pitch))
            pitch = 0; // the period of a damaged file
        const float weight = (*_pitchWeightTable)[frame];
        if (weight > leastPitchWeight) {
            sumOfPitches += weight * pitch;
            sumOfWeights += weight;
        }
    }
    // Keeps the division below from a sum of 0, and from one that is no number.
    if (!(sumOfWeights > 0))
        return 0;
    // The inverse of the cents: the factor is 1/1200, so 0 cents give 8.18 Hz, 1200 give twice
    // that, and 6900 give about 440 Hz.
    return static_cast<float>(8.1757989 * std::pow(2.0, sumOfPitches / sumOfWeights * 0.000833333));
}

/// Brings an analysis of an early version up to date.
void SXSourceWave::convertOldAnalysis() {
    auto* firstNote = _notes.getFirst();
    // Concerns a first note that begins with the sound but has its anchor later. The start of its
    // time handle is moved by the negative of its own position, which takes it to the origin. An
    // empty list has no first note and is passed over.
    if (_analysisVersion < 17 && firstNote && !_detectSoundfileParameters->shouldSetMargins() &&
        firstNote->getStartInSourceWave() < 1e-5 && firstNote->getTimeAnchorInSourceWave() > 1e-5) {
        ZTBezierSegment* segment = firstNote->getTimeHandle()->getBezierSegment();
        const ZTBezierPoint start = segment->getStartPoint();
        segment->moveHandle(ZTBezierSegment::StartPoint, -start.x, -start.y);
    }
    if (_analysisVersion < 15) {
        for (int32_t index = _notes->getCount(); index-- > 0;)
            _notes[index]->updateTimeAnchor();
    }
    // Below version 11 all handles are set anew, so they need no check. For the others the check
    // also repairs start points, which makes its call more than a question.
    if (_analysisVersion < 11 || !areTimeHandlesInSound())
        setNoteTimeHandles(0.3f, 0.2f, 0.2f, 0.1f);
    // Archives before version 16 hold no such parameters. The choice is the one that
    // resolveAutomaticParameters makes for a new analysis.
    if (_analysisVersion < 16)
        _playAlgorithmParams = _detectSoundfileParameters->wantsEventBasedPlayAlgorithm()
                                   ? SXPlayAlgorithmParams::createPercussive()
                                   : SXPlayAlgorithmParams::create();
}

/// Detected notes play as they were recorded. Whoever draws or plays one that is laid out far from there would never
/// come to an end.
bool SXSourceWave::areTimeHandlesInSound() {
    // Allows half a duration on either side: in a sound of 10 seconds both coordinates may lie
    // from -5 to 15. A coordinate that is no number fails.
    const auto isInSound = [this](ZTBezierPoint point) {
        return isNear(point.x, _duration / 2, _duration) && isNear(point.y, _duration / 2, _duration);
    };
    // The loop goes on after a bad point, since the starts of the later notes need their repair
    // too. A start that is out of range is put back to the note's own start. The other points are
    // only judged, and one bad one makes convertOldAnalysis lay out all handles anew.
    bool areInSound = true;
    for (SXMelodyNote* note : _notes) {
        ZTBezierSegment* segment = note->getTimeHandle()->getBezierSegment();
        if (!isInSound(segment->getStartPoint()))
            segment->_setStartPoint(note->getStartInSourceWave(), note->getStartInSourceWave());
        areInSound = areInSound && isInSound(segment->getStartControlPoint()) &&
                     isInSound(segment->getEndControlPoint()) && isInSound(segment->getEndPoint());
    }
    return areInSound;
}
