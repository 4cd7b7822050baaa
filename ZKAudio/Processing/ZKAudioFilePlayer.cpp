/*
 * Plays sound files without a gap by handing playbacks to the audio thread in a published queue of
 * two: the one that plays and the one that follows. The audio thread never changes the queue; that
 * it has gone on shows in the first playback being at its end while there is a next. A repeating
 * timer follows it on the editing side, moves the next playback to the front, prepares the one
 * after it and collects retired queues. Playbacks are opened only while the player is prepared, so
 * one that is set earlier waits for prepare.
 */
#include "ZKAudio/Processing/ZKAudioFilePlayer.h"

#include "ZKAudio/Processing/ZKAudioFilePlayback.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(ZKAudioFilePlayer);

// -- What it plays

bool ZKAudioFilePlayer::Queue::hasGoneOn() const { return next && first->isAtEnd(); }

void ZKAudioFilePlayer::setSoundFile(ZKSoundFile* soundFile) {
    setSoundFileRange(soundFile, 0, soundFile ? soundFile->getSampleCount() : 0, 0);
}

void ZKAudioFilePlayer::setSoundFileRange(ZKSoundFile* soundFile, int32_t rangeStart, int32_t rangeLength,
                                          int32_t position) {
    play(soundFile ? makePlayback(soundFile, {rangeStart, rangeLength}, position) : nullptr);
    updateTimer();
}

std::shared_ptr<ZKAudioFilePlayback> ZKAudioFilePlayer::makePlayback(ZKSoundFile* soundFile, ZKRange range,
                                                                     int32_t position) {
    auto playback = std::make_shared<ZKAudioFilePlayback>(soundFile, range, position);
    // Until prepare, the channel count and the sample rate may still change, so opening waits for
    // it.
    if (_isPrepared)
        open(*playback);
    return playback;
}

void ZKAudioFilePlayer::open(ZKAudioFilePlayback& playback) {
    playback.open(getOutputChannelCount(), getSampleRate());
    if (_loops)
        playback.setLoopInMemory(true);
}

void ZKAudioFilePlayer::play(std::shared_ptr<ZKAudioFilePlayback> playback) {
    // The successor goes too, and its path with it: otherwise prepareNextSoundFile would take an
    // equal path for one that is already queued.
    _queue.set({std::move(playback), nullptr});
    _nextPath = nullptr;
}

bool ZKAudioFilePlayer::isPlaying() {
    const ZKAudioFilePlayback* current = _queue.get().getCurrent();
    return current && current->isPlaying();
}

ZKSoundFile* ZKAudioFilePlayer::getSoundFile() const {
    const ZKAudioFilePlayback* current = _queue.get().getCurrent();
    return current ? current->getSoundFile() : nullptr;
}

int32_t ZKAudioFilePlayer::getPosition() const {
    const ZKAudioFilePlayback* current = _queue.get().getCurrent();
    return current ? current->getPosition() : -1;
}

void ZKAudioFilePlayer::setLoops(bool loops) {
    if (ZKAudioFilePlayback* current = _queue.get().getCurrent())
        current->setLoopInMemory(loops);
    _loops = loops;
}

void ZKAudioFilePlayer::setSequence(ZKList* paths) {
    _sequence = paths;
    updateTimer();
}

// -- Running

void ZKAudioFilePlayer::prepare() {
    Inherited::prepare();
    _isPrepared = true;
    if (ZKAudioFilePlayback* current = _queue.get().getCurrent())
        open(*current);
    updateTimer();
}

void ZKAudioFilePlayer::unprepare() {
    const Queue& queue = _queue.get();
    // What sounds now becomes the only entry, so a later prepare opens the file that the audio
    // thread had reached, not the one before it.
    play(queue.hasGoneOn() ? queue.next : queue.first);
    if (ZKAudioFilePlayback* current = _queue.get().getCurrent())
        current->close();
    _isPrepared = false;
    updateTimer();
    Inherited::unprepare();
}

void ZKAudioFilePlayer::process(float** in, float** out, int32_t frames) {
    // The reader keeps the playbacks in place for this buffer, even if the editing side publishes
    // another queue meanwhile.
    const auto queue = _queue.read();
    const float gain = _gain.load(std::memory_order_relaxed);
    const bool loops = _loops.load(std::memory_order_relaxed);
    int32_t written = 0;
    // Goes on from playback to playback, until one does not end or has no successor.
    ZKAudioFilePlayback* playback = nullptr;
    // With 512 frames wanted and 200 left in the first file, the first pass writes 200. The first
    // is then at its end, so getCurrent gives the next one, which gets the other 312 from frame
    // 200 on. Without a successor getCurrent stays the same and the loop ends; an empty queue
    // never enters it.
    while (playback != queue->getCurrent()) {
        playback = queue->getCurrent();
        written += playback->render({out, written, frames - written, gain}, loops);
    }
    for (int32_t channel = 0; channel < getOutputChannelCount(); ++channel)
        std::fill(out[channel] + written, out[channel] + frames, 0.0f);
}

// -- What follows

void ZKAudioFilePlayer::updateTimer() {
    constexpr double interval = 0.1;
    // Retired queues alone keep the timer going, so that they are collected even after the player
    // has been stopped or emptied.
    const bool isNeeded = _sequence || (_isPrepared && _queue.get().first) || _queue.hasRetired();
    if (!isNeeded)
        _timer.stop();
    else if (!_timer.isRunning())
        _timer.start(interval, [this] { followAudioThread(); });
}

void ZKAudioFilePlayer::followAudioThread() {
    // The audio thread plays the next one already, so moving it to the front changes nothing for
    // it but makes room for another.
    if (_queue.get().hasGoneOn()) {
        play(_queue.get().next);
        ZKNotificationCenter::getDefaultCenter()->postNotification(
            "ZKAudioFilePlayerDidChooseNextSoundOfSequenceNotification"_zk, this);
    }
    prepareNextSoundFile();
    const Queue& queue = _queue.get();
    // Asked after prepareNextSoundFile, so a successor found in this very call holds the
    // notification back.
    if (_isPrepared && queue.first && !queue.next && queue.first->isAtEnd())
        ZKNotificationCenter::getDistributedCenter()->postNotification("ZKAudioFilePlayerDidPlayRangeNotification"_zk,
                                                                       this);
    _queue.collect();
    updateTimer();
}

void ZKAudioFilePlayer::prepareNextSoundFile() {
    ZKFilePath* path = findNextPath();
    if (path == _nextPath || (path && path->isEqual(_nextPath)))
        return;
    // Kept even if loading fails, so that the same path is not tried again at each tick.
    _nextPath = path;
    ZKSoundFile* soundFile = path ? ZKSoundFile::soundFileWithPath(path) : nullptr;
    if (path && !soundFile)
        ZKLog("ZKAudioFilePlayer cannot load soundfile of sequence");
    _queue.change([&](Queue& queue) {
        queue.next = soundFile ? makePlayback(soundFile, {0, soundFile->getSampleCount()}, 0) : nullptr;
    });
}

// What follows the first file of the queue in the sequence, or null.
ZKFilePath* ZKAudioFilePlayer::findNextPath() const {
    // Not what follows the file that sounds: the audio thread may go on at this very moment, and would lose that file.
    const ZKAudioFilePlayback* first = _queue.get().first.get();
    if (!_isPrepared || !_sequence || !first)
        return nullptr;
    const int32_t index = _sequence->getIndexOfObject(first->getSoundFile()->getFilePath());
    // A file outside the sequence has no successor, nor has the last one: of three paths, index 2
    // fails 3 < 3.
    const bool hasNext = index >= 0 && index + 1 < _sequence->getCount();
    return hasNext ? _sequence->getObjectAtIndex<ZKFilePath>(index + 1) : nullptr;
}
