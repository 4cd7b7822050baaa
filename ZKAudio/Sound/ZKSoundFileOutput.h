#pragma once

#include "Platform/Sound/SoundOutput.h"
#include "ZKAudio/Sound/ZKSoundClock.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <cstdint>
#include <functional>
#include <string>

class ZKFilePath;
class ZKSoundFile;
class ZKString;

/// Loudspeakers for a machine without any: what is played goes into a sound file, at the speed of the clock. Of a
/// longer silence, only the first second is written, and then the file can be listened to.
///
/// Where the file can't be written, time goes on in silence.
class ZKSoundFileOutput : public platform::SoundOutput {
public:
    /// The file is replaced with the first sound.
    ZKSoundFileOutput(ZKFilePath* path, int32_t channelCount, int32_t sampleRate);
    ~ZKSoundFileOutput() override;

    /// Replaces nothing: where the name is taken when the first sound comes, it gets a number. Tells the path then, on
    /// the thread that plays.
    void keepOtherFiles(std::function<void(const std::string&)> tellPath) { _tellPath = std::move(tellPath); }

    bool play(std::span<const float> samples) override;

    /// Posted to all threads, by the path, when the file can't be written, with a "reason".
    static ZKString* getFailureNotificationName();

private:
    template <class Work>
    void tryTo(Work&& work) noexcept;
    void giveUp(ZKString* reason);
    void takeFreeName();
    void write(std::span<const float> samples);

    ZKRef<ZKFilePath> _path;
    std::function<void(const std::string&)> _tellPath; ///< null when the file is to be replaced
    const int32_t _channelCount;
    const int32_t _sampleRate;
    ZKRef<ZKSoundFile> _file; ///< null before the first sound
    bool _hasFailed = false;
    double _silence = 1; ///< seconds since the last sound
    ZKSoundClock _clock;
};
