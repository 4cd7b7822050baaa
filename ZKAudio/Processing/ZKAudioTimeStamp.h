#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// When a buffer sounds: on the system's clock, and in the song as seconds, samples and beats (quarter notes). Not
/// every driver knows all four: ask for a value only when it is valid.
class ZKAudioTimeStamp : public ZKObject {
    ZK_OBJECT(ZKAudioTimeStamp, ZKObject)
public:
    static ZKAudioTimeStamp* createWithSongTime(double seconds);
    /// Null for null.
    static ZKRef<ZKAudioTimeStamp> newCopy(const ZKAudioTimeStamp* timeStamp);

    void invalidate() { _validity = 0; }
    void setFromTimeStamp(const ZKAudioTimeStamp* other);

    void setSystemTime(double seconds) { set(_systemTime, seconds, SystemTime); }
    void setSongTime(double seconds) { set(_songTime, seconds, SongTime); }
    void setSampleIndex(int64_t index) { set(_sampleIndex, index, SampleIndex); }
    void setBeat(double beat) { set(_beat, beat, Beat); }

    bool isSystemTimeValid() const { return _validity & SystemTime; }
    bool isSongTimeValid() const { return _validity & SongTime; }
    bool isSampleIndexValid() const { return _validity & SampleIndex; }
    bool isBeatValid() const { return _validity & Beat; }

    double getSystemTime() const;
    double getSongTime() const;
    int64_t getSampleIndex() const;
    double getBeat() const;

private:
    enum Validity : uint32_t { SystemTime = 1, SongTime = 2, SampleIndex = 4, Beat = 8 };

    template <class Value>
    void set(Value& member, Value value, Validity validity) {
        member = value;
        _validity |= validity;
    }

    double _systemTime = 0;
    double _songTime = 0;
    int64_t _sampleIndex = 0;
    double _beat = 0;
    uint32_t _validity = 0;
};
