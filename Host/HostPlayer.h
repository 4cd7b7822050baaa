#pragma once

#include "Platform/Threads.h"

#include <atomic>
#include <string>

class HostInstance;

namespace platform {
class SoundOutput;
}

/// Lets an instance sound while somebody works with its editor, on a thread of its own: through the loudspeakers, or
/// into a sound file on a machine without any.
class HostPlayer {
public:
    /// The file is replaced. Raises HostException when it can't be written.
    HostPlayer(HostInstance& instance, int32_t sampleRate, int32_t bufferSize, const std::string& soundFile);
    ~HostPlayer();
    HostPlayer(const HostPlayer&) = delete;
    HostPlayer& operator=(const HostPlayer&) = delete;

    bool hasLoudspeakers() const { return _hasLoudspeakers; }

private:
    void playUntilEnd(platform::SoundOutput& output);

    HostInstance& _instance;
    int32_t _sampleRate;
    int32_t _bufferSize;
    bool _hasLoudspeakers;
    std::atomic<bool> _isEnding{false};
    platform::Thread _thread;
};
