/*
 * Answers what can still be had of a sound whose file does not give all its samples, and reports
 * such a file to the user. Two of the checks compare the file with the end of the last sounding
 * note in the segments of a source wave. Raising and recognising the exception are tied by its
 * name alone, so both places must spell it alike.
 */
#include "Common/Model/SourceWaves/SXUnreadableSound.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/Errors.h"
#include "Platform/Files.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <system_error>

bool SXIsOnlyDamaged(ZKSoundFile* soundFile) {
    if (ZKAudioGetBytesPerSample(soundFile->getSampleFormat()) > 0)
        return false;
    // Opens the path of the first channel anew: a missing file or another length is more than
    // damage.
    const ZKSoundFile* present = ZKSoundFile::soundFileWithPath(soundFile->getFilePathOfChannel(0));
    return present && present->getSampleCount() == soundFile->getSampleCount();
}

namespace {

double findEndOfSoundingNotes(SXSourceWave* sourceWave) {
    // Without sounding notes the end stays 0.
    double end = 0;
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(sourceWave->getWaveSegments()))
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(segment->getNotes()))
            if (!note->isSilence())
                end = std::max(end, note->getEndInSourceWave());
    return end;
}

bool canReadSample(ZKSoundFile* soundFile, int64_t index) {
    float sample = 0;
    // One sample of each channel is enough; the first failing channel decides.
    for (int32_t channel = 0; channel < soundFile->getChannelCount(); ++channel)
        if (!soundFile->getSamplesOfChannelForRange(&sample, channel, index, 1))
            return false;
    return true;
}

} // namespace

// Of a disk that was away for a while, the last sample can be read again.
bool SXIsCutBehindNotes(SXSourceWave* sourceWave) {
    ZKSoundFile* soundFile = sourceWave->getSoundFile();
    const int64_t last = soundFile->getSampleCount() - 1;
    const auto lastPlayed = ZKTruncate<int64_t>(findEndOfSoundingNotes(sourceWave) * soundFile->getSampleRate());
    // With 1000 samples and notes up to sample 600, sample 999 must fail and sample 600 succeed.
    // Notes that run past the end are checked at the last sample instead.
    return !canReadSample(soundFile, last) && canReadSample(soundFile, std::min(lastPlayed, last));
}

bool SXHasNotesBehindEnd(SXSourceWave* sourceWave) {
    constexpr double tolerance = 0.01; // as an analysis may have them, too
    // For a sound of 10 seconds, a note ending at 10.005 is accepted and one at 10.02 is not.
    return findEndOfSoundingNotes(sourceWave) > sourceWave->getDuration() + tolerance;
}

void SXRaiseUnreadableSound(ZKFilePath* soundFilePath) {
    ZKRaiseException("ZKUnreadableFileException", "%@",
                     ZKString::createWithFormatString(ZKLocalizedString("Sound file %@ cannot be read.", "SourceWave"),
                                                      soundFilePath->getLastPathComponent()));
}

bool SXIsUnreadableSound(ZKException* exception) { return exception->hasName("ZKUnreadableFileException"); }

bool SXIsAnalysisThere(ZKFilePath* sxdFilePath) {
    if (!sxdFilePath || !sxdFilePath->isFile())
        return false;
    // The order matters: only a file outside the archive is opened, and the error is asked for
    // right after that failed. Failures other than a denied permission still count as there.
    return !SXSourceWavePool::isOutsideFileArchive(sxdFilePath) ||
           platform::File::open(sxdFilePath->getPosixPath()->getUTF8String()) ||
           static_cast<std::errc>(platform::lastError()) != std::errc::permission_denied;
}
