#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteChange.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/SourceWaves/SXFormerSound.h"
#include "Common/Model/SourceWaves/SXNameOfSoundCopy.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

// The sound file as a file, and the small entries of the analysis file.

bool SXSourceWave::isStereo() { return _soundFile && _soundFile->getChannelCount() == 2; }

// -- Another place for the sound file

namespace {

bool isFree(ZKFilePath* path) { return !path->isFile() && !path->isDirectory(); }

/// One stereo sound may be two mono files, and two mono sounds may be named like them. So where the name tells a side,
/// that of the other side is free, too. Null when there are too many files.
ZKFilePath* findFreePath(ZKFilePath* path) {
    constexpr int32_t reservedLength = 4; // of the name
    constexpr int32_t greatestNumber = 9999;
    ZKFilePath* candidate = path;
    for (int32_t number = 0; candidate && number <= greatestNumber; ++number) {
        ZKFilePath* partner = ZKSoundFile::getPartnerFilePath(candidate, nullptr, false);
        if (isFree(candidate) && (!partner || isFree(partner)))
            return candidate;
        ZKString* suffix = number > 0 ? ZKString::createWithFormat(".%i", number) : nullptr;
        candidate = ZKSoundFile::createUniqueFilePath(path, nullptr, suffix, reservedLength, false);
    }
    return nullptr;
}

} // namespace

ZKFilePath* SXSourceWave::createCopyInDirectory(ZKFilePath* directory) {
    ZKAssert(_soundFile);
    ZKAssert(directory);
    ZKFilePath* oldFilePath = _soundFile->getFilePath();
    ZKAssert(oldFilePath);
    ZKFilePath* copy = directory->getPathToFileWithName(SXGetNameOfSoundCopy(oldFilePath->getLastPathComponent()));
    SXSourceWave* former = SXSourceWavePool::getSharedPool()->findSourceWaveOfFile(copy);
    if (former != this && SXSourceWavePool::isSoundFileMissing(former))
        former->copySoundFileToDirectory(directory, true); // or who plays it would find this one there
    copy = findFreePath(copy);
    return copy && copySoundFileToPath(copy) && openSoundFileAtPath(copy) ? copy : nullptr;
}

/// Whoever plays the old file goes on until it is given the new one.
bool SXSourceWave::moveToSoundFile(ZKFilePath* path) {
    const ZKRef<ZKSoundFile> soundFile = openSoundFileAtPath(path);
    if (!soundFile)
        return false;
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    _soundFile = soundFile;
    _soundFilePath = path;
    _soundFilePosixPath = nullptr;
    _fileArchiveIdentifier = pool->getFileArchiveIdentifierForPath(path);
    pool->sourceWaveDidMove(this);
    return true;
}

bool SXSourceWave::copySoundFileToDirectory(ZKFilePath* directory, bool copiesSXDFile) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    const bool hasOwnSXDFile = !pool->isSXDFileSavedByOthers(this);
    const ZKRef<ZKFilePath> newFilePath = createCopyInDirectory(directory);
    const ZKRef<ZKFilePath> oldFilePath = _soundFile->getFilePath();
    if (!newFilePath || !moveToSoundFile(newFilePath))
        return false;
    ZKFilePath* newSXDFilePath = pool->getSXDFilePath(newFilePath);
    const bool isSXDFileCopied = copiesSXDFile && hasOwnSXDFile && !_needsSXDWrite &&
                                 SXKeepAnalysisOfOtherSound(newSXDFilePath, this) &&
                                 copyFile(pool->getSXDFilePath(oldFilePath), newSXDFilePath);
    if (hasOwnSXDFile || !newFilePath->isEqual(oldFilePath)) // one of a sound that is gone may lie there
        pool->takeSXDFileVersion(this);
    if (copiesSXDFile && !isSXDFileCopied && !pool->writeSXDFile(this))
        ZKLog("SXSourceWave::copySoundFileToDirectory(): Cannot copy SXD.");
    for (SXWaveSegment* segment : _waveSegments)
        segment->_markAsChanged();
    return true;
}

bool SXSourceWave::goOnWithCopy(ZKFilePath* copy) {
    const ZKRef<ZKSoundFile> soundFile = openSoundFileAtPath(copy);
    const bool isFitting = soundFile && (isAsLongAs(soundFile) || SXIsCutBehindNotes(this));
    if (!isFitting || !moveToSoundFile(copy))
        return false;
    SXSourceWavePool::getSharedPool()->takeSXDFile(this);
    for (SXWaveSegment* segment : _waveSegments)
        segment->syncPlaySegment();
    return true;
}

namespace {

/// What is played, also when another program has put another sound at its path.
bool writeSoundToPath(ZKSoundFile* soundFile, ZKFilePath* path) {
    const ZKPoolScope pool; // one that fails takes its room on the disk until it is let go
    try {
        ZKNew<ZKSoundFile>()->writeCopyOfFile(soundFile, path, 0, soundFile->getSampleCount(),
                                              soundFile->getInfoDictionary());
        return true;
    } catch (ZKException* exception) {
        exception->log();
        return false;
    }
}

} // namespace

bool SXSourceWave::copySoundFileToPath(ZKFilePath* path) {
    const ZKRef<ZKSoundFile> present = openSoundFileAtPath(_soundFile->getFilePath());
    const auto hasOtherContent = [&] { // as a take of the same name between the same punch points
        return getSoundChecksum() != 0 &&
               (SXCalcSoundChecksum(present) != getSoundChecksum() || !_soundContent.isThatOf(present));
    };
    if (!present || (isAsLongAs(present) ? hasOtherContent() : !SXIsCutBehindNotes(this)))
        return writeSoundToPath(_soundFile, path);
    if (!_soundFile->getFilePathOfChannel(0)->copyToPath(path))
        return false;
    return !_soundFile->isSplitStereo() ||
           _soundFile->getFilePathOfChannel(1)->copyToPath(ZKSoundFile::getPartnerFilePath(path, nullptr, false));
}

/// Replaces a file, but no folder.
bool SXSourceWave::copyFile(ZKFilePath* source, ZKFilePath* destination) {
    if (!source || !destination || !source->isFile() || destination->isDirectory())
        return false;
    if (source->isEqual(destination)) // of a sound that is written again where it was
        return true;
    return (!destination->isFile() || destination->deleteFile()) && source->copyToPath(destination);
}

bool SXSourceWave::isSoundFileInDefaultRecordingDirectory() {
    ZKAssert(_soundFile);
    ZKAssertNamed(_soundFile->getFilePath(), "filePath");
    ZKFilePath* directory = _soundFile->getFilePath()->getDirectory();
    ZKAssert(directory);
    return directory->isEqual(SXPreferences::getRecordingDirectory());
}

bool SXSourceWave::isRecordingOfNewDocument() {
    return isSoundFileInDefaultRecordingDirectory() ||
           SXSourceWavePool::getSharedPool()->wasRecordingFolder(_soundFile->getFilePath()->getDirectory());
}

// -- Another sound in its place

uint32_t SXSourceWave::getSoundChecksum() {
    if (_soundChecksum == 0 && _soundFile)
        _soundChecksum = SXCalcSoundChecksum(_soundFile);
    return _soundChecksum;
}

namespace {

bool contains(const std::vector<uint32_t>& checksums, uint32_t checksum) {
    return std::ranges::find(checksums, checksum) != checksums.end();
}

} // namespace

bool SXSourceWave::comesFromSound(uint32_t checksum) {
    return checksum == getSoundChecksum() || contains(_formerSoundChecksums, checksum);
}

bool SXSourceWave::mayComeFromSound(uint32_t checksum) { return comesFromSound(checksum) || comesFromSound(0); }

bool SXSourceWave::mayHaveNotesOfSound(const SXSoundIdentity& sound) {
    return sound.mayBe(getSoundIdentity()) ||
           std::ranges::any_of(_formerSoundsOfNotes, [&](const SXSoundIdentity& former) {
               return former.checksum == 0 || sound.mayBe(former);
           });
}

/// The sound may lie where another one did.
void SXSourceWave::takeChecksumsOfSound() {
    const SXSoundIdentity former = getKnownSound();
    _soundChecksum = SXCalcSoundChecksum(_soundFile);
    _soundContent = SXSoundContent::read(_soundFile);
    if (former.checksum == 0 || former.mayBe(getSoundIdentity()))
        return;
    _formerSoundsOfNotes.push_back(former);
    if (former.checksum != _soundChecksum)
        _formerSoundChecksums.push_back(former.checksum);
}

bool SXSourceWave::isAsLongAs(ZKSoundFile* soundFile) const {
    return soundFile->getSampleCount() == _soundFile->getSampleCount() &&
           soundFile->getSampleRate() == _soundFile->getSampleRate();
}

bool SXSourceWave::hasOtherSampleRate(ZKSoundFile* soundFile) const {
    return std::abs(soundFile->getSampleRate() - _sampleRate) > 1;
}

/// As a copy that another program has made of it. What is not counted in samples then fits both.
bool SXSourceWave::isAsLongAtOtherRate(ZKSoundFile* soundFile) const {
    constexpr double tolerance = 1 / analysisFrameRate; // programs round the length in their own ways
    return hasOtherSampleRate(soundFile) && std::abs(soundFile->getDuration() - _sampleCount / _sampleRate) < tolerance;
}

bool SXSourceWave::hadSampleCount(int32_t sampleCount) const {
    return sampleCount == _sampleCount ||
           std::ranges::find(_formerSampleCounts, static_cast<uint32_t>(sampleCount)) != _formerSampleCounts.end();
}

void SXSourceWave::takeSampleRateOfSoundFile() {
    _formerSampleCounts.push_back(static_cast<uint32_t>(std::exchange(_sampleCount, _soundFile->getSampleCount())));
    _sampleRate = _soundFile->getSampleRate();
    _duration = _soundFile->getDuration();
}

/// They alone are counted in samples.
void SXSourceWave::countPeriodsAnew(double formerSampleRate) {
    if (!_periodTable || _sampleRate == formerSampleRate)
        return;
    const Table periods = std::make_shared<std::vector<float>>(*_periodTable);
    for (float& period : *periods)
        period = static_cast<float>(period * (_sampleRate / formerSampleRate));
    _periodTable = periods;
}

uint32_t SXSourceWave::findOtherSoundChecksum() {
    const ZKRef<ZKSoundFile> soundFile = _soundFile ? openSoundFileAtPath(_soundFilePath) : nullptr;
    const bool isSideLeft = soundFile && _soundFile->isDeleted() && !_soundFile->isReplaced() && !isWrittenOver();
    const uint32_t checksum = soundFile && !isSideLeft ? SXCalcSoundChecksum(soundFile) : 0;
    if (checksum == 0)
        return 0;
    // Earlier versions kept no checksum: then only another sample rate tells that it was written anew.
    const bool hasOtherContent = _soundChecksum != 0 ? checksum != _soundChecksum : !_formerSampleCounts.empty();
    return hasOtherContent || !isAsLongAs(soundFile) || !_soundContent.isThatOf(soundFile) ? checksum : 0;
}

uint32_t SXSourceWave::findSoundOfKeptNotes() const {
    std::vector<uint32_t> others;
    for (const SXSoundIdentity& former : _formerSoundsOfNotes)
        if (former.checksum != 0 && former.checksum != _soundChecksum)
            others.push_back(former.checksum);
    const bool areKept = !others.empty() && _soundFile && isAsLongAs(_soundFile);
    const uint32_t checksum = areKept ? SXCalcSoundChecksum(_soundFile) : 0;
    return contains(others, checksum) ? checksum : 0;
}

bool SXSourceWave::hasOtherSoundFile() {
    const uint32_t checksum = findOtherSoundChecksum();
    return checksum != 0 && checksum != _refusedSoundChecksum;
}

bool SXSourceWave::takeSilencing() {
    const uint32_t checksum = _soundFile && _soundFile->hasOtherForm() ? findOtherSoundChecksum() : 0;
    return checksum != 0 && std::exchange(_silencingSoundChecksum, checksum) != checksum;
}

namespace {

/// As an editor leaves it when the disk is full. One in a form that is not read can be converted.
bool hasEmptyFile(ZKSoundFile* soundFile) {
    constexpr int64_t emptySize = 100; // bytes: there may be a header
    return std::ranges::any_of(std::array{0, 1}, [soundFile](int32_t channel) {
        const auto version = ZKGetFileVersion(soundFile->getFilePathOfChannel(channel));
        return version && version->size <= emptySize;
    });
}

} // namespace

bool SXSourceWave::canLookAtSoundFile(platform::Milliseconds longestWait) const {
    return !_soundFilePath || !SXSourceWavePool::isOutsideFileArchive(_soundFilePath) ||
           ZKCanLookInto(_soundFilePath->getDirectory(), longestWait);
}

/// Both sides of it may have become one file, about which the user has still to be asked.
bool SXSourceWave::isSoundGone() {
    if (!_soundFile || !canLookAtSoundFile(platform::shortWait)) // it is asked again soon
        return false;
    if (_soundFile->isDeleted())
        return !hasOtherSoundFile();
    return _soundFile->isReplaced() && (_refusedSoundChecksum != 0 || hasEmptyFile(_soundFile));
}

bool SXSourceWave::fitsNotes(ZKSoundFile* soundFile) const {
    return isAsLongAs(soundFile) || isAsLongAtOtherRate(soundFile);
}

/// The former sound is gone then, also for who still has the file open.
bool SXSourceWave::isWrittenOver() const {
    const uint32_t checksum = SXCalcSoundChecksum(_soundFile); // 0 where samples are missing
    return _soundChecksum != 0 ? checksum != _soundChecksum : checksum == 0;
}

/// As when its song was opened while the file was still being copied.
bool SXSourceWave::isBeginningOf(ZKSoundFile* soundFile) {
    constexpr int32_t length = 1024;
    if (soundFile->getDuration() <= _duration || hasOtherSampleRate(soundFile) || !SXHasNotesBehindEnd(this))
        return false;
    const auto read = [](ZKSoundFile* file, int32_t start) {
        std::vector<float> samples(length);
        return file->readSamplesOfChannel(samples.data(), 0, start, length, true) ? samples : std::vector<float>();
    };
    const int32_t last = std::max(_sampleCount - length, 0);
    return std::ranges::all_of(std::array{last / 3, last / 3 * 2, last},
                               [&](int32_t start) { return read(_soundFile, start) == read(soundFile, start); });
}

void SXSourceWave::takeOtherSoundFile() {
    const ZKRef<ZKSoundFile> soundFile = openSoundFileAtPath(_soundFilePath);
    if (!soundFile)
        return;
    const uint32_t checksum = SXCalcSoundChecksum(soundFile);
    if (!fitsNotes(soundFile)) {
        if (isBeginningOf(soundFile))
            return; // the song will play all of it when it is opened again
        const bool lacksNotes = isWrittenOver() && soundFile->getDuration() < _duration && !SXIsCutBehindNotes(this);
        if (!lacksNotes) // otherwise their sound can't be read, and the user may want others after all
            _refusedSoundChecksum = checksum;
        return;
    }
    _soundFile = soundFile;
    takeChecksumsOfSound();
    if (hasOtherSampleRate(soundFile))
        followSampleRate();
    for (SXWaveSegment* segment : _waveSegments)
        segment->syncPlaySegment();
}

void SXSourceWave::followSampleRate() {
    const double formerSampleRate = _sampleRate;
    takeSampleRateOfSoundFile();
    countPeriodsAnew(formerSampleRate);
    noteChange(nullptr); // what steps would bring back is counted at the former rate
    refreshSavedPitchValues();
    for (SXWaveSegment* segment : _waveSegments) {
        segment->invalidateTablesForChange(SXWholeMelodyChange, segment->getNotes());
        segment->updateTables();
    }
}

// -- Samples beyond full scale

bool SXSourceWave::needsClipCheck() {
    return !_isClipCheckDone && _soundFile && _soundFile->getSampleFormat() == ZKAudioFloat32;
}

void SXSourceWave::checkForClipping() {
    constexpr int32_t blockLength = 32768;
    std::vector<float> samples(blockLength);
    const auto isBeyondFullScale = [](float sample) { return sample > 1 || sample < -1; };
    _isClipCheckDone = true;
    for (int64_t start = 0; start < _sampleCount && !_isClipped; start += blockLength) {
        const auto count = static_cast<int32_t>(std::min<int64_t>(blockLength, _sampleCount - start));
        _soundFile->getSamplesOfChannelForRange(samples.data(), 0, start, count);
        _isClipped = std::any_of(samples.begin(), samples.begin() + count, isBeyondFullScale);
    }
    for (SXWaveSegment* segment : _waveSegments)
        segment->getPlaySegment()->change([this](SXPlaySegment& played) { played.limitsOutput = !_isClipped; });
}

// -- Entries of the analysis file

/// Between two frames the period changes steadily.
float SXSourceWave::getPeriodAtSample(float position) const {
    const std::vector<float>& periods = *_periodTable;
    const auto frame = static_cast<float>(position / _sampleRate * _frameRate);
    const int32_t index = std::min(ZKTruncate(frame), _frameCount - 1);
    const float period = periods[static_cast<size_t>(index)];
    const float nextPeriod = periods[static_cast<size_t>(index) + 1];
    return period + (frame - static_cast<float>(index)) * (nextPeriod - period);
}

ZKData* SXSourceWave::createPeriodMarksData() {
    constexpr float shortestPeriod = 1;
    std::vector<float> marks;
    if (_periodTable && _frameCount > 0) {
        const auto end = static_cast<float>(_sampleCount);
        float position = 0;
        do {
            marks.push_back(position);
            const float period = getPeriodAtSample(position);
            if (!std::isfinite(period))
                break;
            // Late in a long sound a short period is lost in the rounding: marks move on nevertheless.
            position = std::max(position + std::max(period, shortestPeriod), std::nextafter(position, end));
        } while (position < end);
    }
    return ZKData::createWithBytes(marks.data(), static_cast<int32_t>(marks.size() * sizeof(float)));
}

ZKData* SXSourceWave::createNotePitchData() {
    auto* note = _notes.getFirst();
    if (!note)
        return nullptr;
    const auto hertz = static_cast<float>(8.1757989 * std::pow(2.0, note->getOrigPitchCenter() * 0.000833333));
    return ZKData::createWithBytes(&hertz, sizeof hertz);
}
