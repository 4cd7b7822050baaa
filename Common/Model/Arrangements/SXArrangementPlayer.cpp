/*
 * Plays either a sound file, through the inherited player, or an arrangement, through an
 * SXArrangementPlayback published to the audio thread. Setting one takes the other away. While an
 * arrangement is there, a timer collects retired playbacks, lets the playback follow its position
 * and tells observers of the end.
 */
#include "Common/Model/Arrangements/SXArrangementPlayer.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXArrangementPlayback.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(SXArrangementPlayer);

namespace {

/// Who stops a phrase that loops hears no more than this of its next round.
constexpr double timerInterval = 0.02;
// 25 turns of 0.02 s make an update every 0.5 s.
constexpr int32_t turnsBetweenUpdates = 25;

} // namespace

void SXArrangementPlayer::releaseObjects() {
    // The timer's callback holds a bare this, so it stops before anything is released.
    _timer.stop();
    _playback.set(nullptr);
    Inherited::releaseObjects();
}

void SXArrangementPlayer::setArrangement(SXArrangement* arrangement) {
    // Calls the inherited method, as this class's own setSoundFileRange calls setArrangement and
    // the two would go round without end.
    Inherited::setSoundFileRange(nullptr, 0, 0, 0);
    _playback.set(nullptr);
    if (!arrangement)
        return;
    std::shared_ptr<SXArrangementPlayback> playback = _lastPlayback.lock();
    // The old playback may still be held elsewhere. A second one for the same arrangement would
    // share its mixer and processors, so the old one begins again instead.
    if (playback && playback->getArrangement() == arrangement) {
        playback->restart();
    } else {
        playback = std::make_shared<SXArrangementPlayback>(arrangement);
        if (_isPrepared)
            playback->open(getSampleRate(), getBufferSize());
    }
    _lastPlayback = playback;
    _playback.set(std::move(playback));
    _turnsUntilUpdate = turnsBetweenUpdates;
    _hasToldOfEnd = false;
    if (!_timer.isRunning())
        _timer.start(timerInterval, [this] { followPlayback(); });
}

SXArrangement* SXArrangementPlayer::getArrangement() const {
    return _playback.get() ? _playback.get()->getArrangement() : nullptr;
}

void SXArrangementPlayer::followPlayback() {
    _playback.collect();
    const std::shared_ptr<SXArrangementPlayback> playback = _playback.get();
    if (!playback) {
        // After a stop the timer runs on until no retired playback is left, then ends itself.
        if (!_playback.hasRetired())
            _timer.stop();
        return;
    }
    // The first turn that sees the end tells of it at once. The flag stays set, so the news is
    // repeated with each later update, about every 0.5 s, until setArrangement is called.
    if (playback->hasPassedEnd() && !std::exchange(_hasToldOfEnd, true))
        return tellOfEnd();
    if (--_turnsUntilUpdate > 0)
        return;
    _turnsUntilUpdate = turnsBetweenUpdates;
    playback->followPosition();
    if (_hasToldOfEnd)
        tellOfEnd();
}

void SXArrangementPlayer::tellOfEnd() {
    _turnsUntilUpdate = turnsBetweenUpdates;
    ZKNotificationCenter::getDistributedCenter()->postNotification("ZKAudioFilePlayerDidPlayRangeNotification"_zk,
                                                                   this);
}

void SXArrangementPlayer::setSoundFileRange(ZKSoundFile* soundFile, int32_t rangeStart, int32_t rangeLength,
                                            int32_t position) {
    setArrangement(nullptr);
    _associatedObject = nullptr;
    Inherited::setSoundFileRange(soundFile, rangeStart, rangeLength, position);
}

bool SXArrangementPlayer::isPlaying() { return _playback.get() || Inherited::isPlaying(); }

// -- Running

void SXArrangementPlayer::prepare() {
    Inherited::prepare();
    _isPrepared = true;
    if (const auto& playback = _playback.get())
        playback->open(getSampleRate(), getBufferSize());
}

void SXArrangementPlayer::unprepare() {
    if (const auto& playback = _playback.get())
        playback->close();
    _isPrepared = false;
    Inherited::unprepare();
}

void SXArrangementPlayer::process(float** in, float** out, int32_t frames) {
    const auto playback = _playback.read();
    if (*playback)
        (*playback)->render(in, out, frames);
    else
        Inherited::process(in, out, frames);
}
