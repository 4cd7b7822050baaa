#pragma once

#include "ZKAudio/Processing/ZKAudioFilePlayer.h"

class SXArrangement;
class SXArrangementPlayback;

/// A file player that can play a whole arrangement, too, with a transport of its own. An arrangement that loops goes
/// round the span of its notes. When the last one has ended, observers hear of it as of the end of a sound file.
class SXArrangementPlayer : public ZKAudioFilePlayer {
    ZK_OBJECT(SXArrangementPlayer, ZKAudioFilePlayer)
public:
    void releaseObjects() override;

    /// Retained. Null stops it; from then on sound files are played again.
    void setArrangement(SXArrangement* arrangement);
    SXArrangement* getArrangement() const;
    /// Something that is kept with what is played. Retained; it goes with the next sound file.
    void setAssociatedObject(ZKObject* object) { _associatedObject = object; }
    ZKObject* getAssociatedObject() const { return _associatedObject; }

    void setSoundFileRange(ZKSoundFile* soundFile, int32_t rangeStart, int32_t rangeLength, int32_t position) override;
    bool isPlaying() override;

    void prepare() override;
    void unprepare() override;
    void process(float** in, float** out, int32_t frames) override;

private:
    void followPlayback();
    void tellOfEnd();

    ZKRef<ZKObject> _associatedObject;
    ZKPublished<std::shared_ptr<SXArrangementPlayback>> _playback;
    /// One that was left, but may sound for another buffer.
    std::weak_ptr<SXArrangementPlayback> _lastPlayback;
    bool _isPrepared = false;
    ZKRepeatingCall _timer;
    int32_t _turnsUntilUpdate = 0; ///< of the timer
    bool _hasToldOfEnd = false;
};
