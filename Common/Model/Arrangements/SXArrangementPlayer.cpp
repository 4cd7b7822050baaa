#include "Common/Model/Arrangements/SXArrangementPlayer.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXArrangementPlayback.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(SXArrangementPlayer);

void SXArrangementPlayer::releaseObjects() {
    _positionTimer.stop();
    _playback.set(nullptr);
    Inherited::releaseObjects();
}

void SXArrangementPlayer::setArrangement(SXArrangement* arrangement) {
    Inherited::setSoundFileRange(nullptr, 0, 0, 0);
    _playback.set(nullptr);
    if (!arrangement)
        return;
    std::shared_ptr<SXArrangementPlayback> playback = _lastPlayback.lock();
    if (playback && playback->getArrangement() == arrangement) {
        playback->restart();
    } else {
        playback = std::make_shared<SXArrangementPlayback>(arrangement);
        if (_isPrepared)
            playback->open(getSampleRate(), getBufferSize());
    }
    _lastPlayback = playback;
    _playback.set(std::move(playback));
    constexpr double interval = 0.5;
    if (!_positionTimer.isRunning())
        _positionTimer.start(interval, [this] { followPosition(); });
}

SXArrangement* SXArrangementPlayer::getArrangement() const {
    return _playback.get() ? _playback.get()->getArrangement() : nullptr;
}

void SXArrangementPlayer::followPosition() {
    _playback.collect();
    const std::shared_ptr<SXArrangementPlayback>& playback = _playback.get();
    if (!playback) {
        if (!_playback.hasRetired())
            _positionTimer.stop();
        return;
    }
    playback->followPosition();
    if (playback->isAtEnd())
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
