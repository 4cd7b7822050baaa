/*
 * Plays one arrangement through that arrangement's mixer, with a separate time manager that the
 * constructor hands to the processors of the tracks and the click. The editing side opens,
 * restarts and closes it, while render moves the song time on by one buffer at a time on the audio
 * thread. Both sides share the atomic song time, span, loop flag and end flag.
 */
#include "Common/Model/Arrangements/SXArrangementPlayback.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <cmath>

namespace {

void setTimeManagerOfProcessors(SXArrangement* arrangement, ZKAudioTimeManager* timeManager) {
    for (SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
        track->getProcessor()->setTimeManagerForSegments(timeManager);
    arrangement->getTimeTrack()->getClickProcessor()->setTimeManagerForSegments(timeManager);
}

} // namespace

SXArrangementPlayback::SXArrangementPlayback(SXArrangement* arrangement)
    : _arrangement(arrangement), _mixer(arrangement->getAudioMixer()), _timeManager(ZKNew<ZKAudioTimeManager>()),
      _timeStamp(ZKAudioTimeStamp::createWithSongTime(0)), _parameters(arrangement->getPlayParameters()) {
    _timeManager->setCurrentTimeStamp(_timeStamp);
    _timeManager->setIsPlaying(true);
    setTimeManagerOfProcessors(_arrangement, _timeManager);
    restart();
}

SXArrangementPlayback::~SXArrangementPlayback() {
    // Stops the mixer first; then the processors let go of the time manager that this object
    // keeps.
    close();
    _mixer->setRecordsOnlyWhilePlaying(true);
    setTimeManagerOfProcessors(_arrangement, nullptr);
}

// -- Editing side

void SXArrangementPlayback::restart() {
    _startTime = _arrangement->getFirstNoteStartTime();
    _endTime = _arrangement->getLastNoteEndTime();
    _loops = _arrangement->getArrLoopMode();
    _timeManager->setCycleRange(ZKAudioTimeStamp::createWithSongTime(_startTime),
                                ZKAudioTimeStamp::createWithSongTime(_endTime));
    _timeManager->setCycleMode(_loops ? 1 : 0);
    _songTime = _startTime.load();
    _hasPassedEnd = false;
    _arrangement->resetProcessors();
    followPosition();
}

void SXArrangementPlayback::open(double sampleRate, int32_t bufferSize) {
    _mixer->setRecordsOnlyWhilePlaying(false);
    _mixer->setSampleRate(sampleRate);
    _mixer->setBufferSize(bufferSize);
    _mixer->setInputChannelFormat(ZKAudioStereo);
    _mixer->setOutputChannelFormat(ZKAudioStereo);
    _mixer->attachToDevice();
    _mixer->run();
}

void SXArrangementPlayback::close() { _mixer->stop(); }

void SXArrangementPlayback::followPosition() {
    _arrangement->syncPlaySegments(ZKAudioTimeStamp::createWithSongTime(_songTime));
}

// -- Audio thread

void SXArrangementPlayback::render(float** in, float** out, int32_t frames) noexcept {
    // Song seconds in this buffer: 480 frames at 48000 Hz last 0.01 s, and with a play tempo of 2
    // they cover 0.02 s of the song.
    const double duration = frames / _mixer->getSampleRate() * _parameters->playTempo;
    double songTime = _songTime;
    _timeStamp->setSongTime(songTime);
    _timeManager->setReferenceTime(duration);
    _mixer->process(in, out, frames);
    songTime += duration;
    const double start = _startTime;
    const double end = _endTime;
    // Noted before the loop turns back, since afterwards the song time no longer shows that the
    // end was passed.
    if (songTime >= end)
        _hasPassedEnd = true;
    // With a span from 2 to 10 s, 10.5 becomes 2 + 0.5 = 2.5. The remainder also holds when a
    // buffer is longer than the span, and end > start keeps the divisor from being zero.
    if (_loops && songTime >= end && end > start)
        songTime = start + std::fmod(songTime - end, end - start);
    _songTime = songTime;
}
