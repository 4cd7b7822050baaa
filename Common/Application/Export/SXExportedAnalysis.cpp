/*
 * Records the pitch of a track while it is rendered and writes the resulting analysis as an SXD
 * file. The constructor hangs a recorder on the track's processor, and write takes it off, joins
 * its contents with the melody and saves them. The object must therefore exist before the
 * rendering starts, and write must wait until it has ended.
 */
#include "Common/Application/Export/SXExportedAnalysis.h"

#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/ZKFoundation.h"

bool SXExportedAnalysis::isPossible(SXTrack* track) {
    return track && track->getMelody() && track->getMelody()->areAllSourceWavesDetected();
}

SXExportedAnalysis::SXExportedAnalysis(SXTrack* track, double start, double end)
    : _track(track), _start(start), _end(end), _sourceWave(ZKNew<SXSourceWave>()) {
    // The play tempo turns time in the song into length of the sound: 10 seconds at a tempo of 2
    // last 5.
    _sourceWave->prepareEmptyAnalysis((end - start) / track->getArrangement()->getArrPlayTempo());
    _recorder = std::make_shared<SXPitchRecorder>(_sourceWave->getFrameRate(), _sourceWave->getFrameCount());
    track->getProcessor()->setPitchRecorder(_recorder);
}

SXExportedAnalysis::~SXExportedAnalysis() { stopRecording(); }

// Runs a second time in the destructor after write, which merely sets null again.
void SXExportedAnalysis::stopRecording() { _track->getProcessor()->setPitchRecorder(nullptr); }

ZKString* SXExportedAnalysis::write(ZKFilePath* soundPath) {
    stopRecording();
    _sourceWave->takeRecordedPitch(*_recorder);
    SXArrangement* arrangement = _track->getArrangement();
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    if (!_sourceWave->takeAnalysisFromRenderedMelody(_sourceWave->getFrameCount(), soundPath, _track->getMelody(),
                                                     arrangement->getArrPitch(), _start, _end,
                                                     arrangement->getArrPlayTempo()) ||
        !pool->canWriteSXDFile(_sourceWave))
        return nullptr;
    const ZKRef<ZKFilePath> path = pool->getSXDFilePath(soundPath);
    if (SXSourceWavePool::writeCopyOfSXDFile(_sourceWave, path))
        return nullptr;
    return ZKExplainWritingFailure(
        ZKString::createWithFormatString(ZKLocalizedString("Saving melody definition of %s failed.", "SourceWave"),
                                         soundPath->getLastPathComponent()),
        path);
}
