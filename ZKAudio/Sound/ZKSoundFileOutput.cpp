/*
 * Turns the buffers of a playing thread into a 16-bit WAVE file, at the pace of the clock. Each
 * call of `play` decides by the length of the silence whether to write, secure the file or do
 * neither, and then waits for as long as the buffer would sound. Work on the file goes through
 * `tryTo`, where the first failure ends all later work on it but not the waiting.
 */
#include "ZKAudio/Sound/ZKSoundFileOutput.h"

#include "Platform/FreePath.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKOwnFilePath.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <filesystem>
#include <utility>

ZKSoundFileOutput::ZKSoundFileOutput(ZKFilePath* path, int32_t channelCount, int32_t sampleRate)
    : _path(path), _channelCount(channelCount), _sampleRate(sampleRate) {}

ZKSoundFileOutput::~ZKSoundFileOutput() {
    const ZKPoolScope pool;
    tryTo([this] {
        if (_file)
            _file->close();
    });
    // Released while the pool is still open, rather than with the other members after this body.
    _file = nullptr;
}

ZKString* ZKSoundFileOutput::getFailureNotificationName() { return "ZKSoundFileOutputDidFailNotification"_zk; }

// Nothing but the clock says when the next samples are due.
bool ZKSoundFileOutput::play(std::span<const float> samples) {
    const double duration = static_cast<double>(samples.size()) / _channelCount / _sampleRate;
    constexpr double longestSilence = 1;
    const bool isSilent = std::all_of(samples.begin(), samples.end(), [](float sample) { return sample == 0; });
    // `_silence` starts at 1, so silence before the first sound opens no file. After a sound,
    // silent buffers of 0.4 seconds bring it to 0.4 and 0.8, which are written, and then to 1.2,
    // which is not: that one buffer crosses the limit and secures the file, and later ones do
    // nothing.
    const double silenceBefore = std::exchange(_silence, isSilent ? _silence + duration : 0);
    if (_silence < longestSilence)
        tryTo([&] { write(samples); });
    else if (silenceBefore < longestSilence)
        tryTo([this] { _file->secure(); });
    _clock.waitForSound(duration);
    return true;
}

void ZKSoundFileOutput::takeFreeName() {
    std::filesystem::path start = _path->getPosixPath()->getUTF8String();
    // Taken before `replace_extension` strips it from `start` below.
    const std::string extension = start.extension();
    const std::string freePath = platform::freePath(start.replace_extension(), extension);
    _path = ZKOwnFilePath::createWithPosixPath(ZKString::createWithUTF8String(freePath));
    _tellPath(freePath);
}

void ZKSoundFileOutput::write(std::span<const float> samples) {
    if (!_file) {
        if (_tellPath)
            takeFreeName();
        _file = ZKNew<ZKSoundFile>();
        _file->openForWriting(_path, ZKSoundFileWAVE, _channelCount, _sampleRate, ZKAudioInt16);
    }
    const int32_t frames = static_cast<int32_t>(samples.size()) / _channelCount;
    const ZKAudioChannels channels = ZKAudioMakeChannels(frames, ZKAudioBus | _channelCount);
    auto sample = samples.begin();
    // The samples come interleaved, while the file takes one array for each channel: L0 R0 L1 R1
    // becomes L0 L1 and R0 R1.
    for (int32_t frame = 0; frame < frames; ++frame)
        for (int32_t channel = 0; channel < _channelCount; ++channel)
            channels[channel][frame] = *sample++;
    _file->appendSamples(channels.get(), frames);
}

// The thread is a device's, which plays on: what fails here is for the user to know, and never the end of the program.
template <class Work>
void ZKSoundFileOutput::tryTo(Work&& work) noexcept {
    if (_hasFailed)
        return;
    const ZKPoolScope pool;
    try {
        work();
    } catch (ZKException* exception) {
        giveUp(exception->getReason() ? exception->getReason() : exception->getName());
    } catch (const std::exception& exception) {
        giveUp(ZKString::createWithCString(exception.what()));
    }
}

void ZKSoundFileOutput::giveUp(ZKString* reason) {
    // Set before anything is told, so that no further work on the file is tried. The path posted
    // is the free one if `takeFreeName` has already replaced it.
    _hasFailed = true;
    ZKLog("%@", reason);
    ZKNotificationCenter::getDistributedCenter()->postNotification(
        getFailureNotificationName(), _path, ZKDictionary::createWithObjectsAndKeys(reason, "reason"_zk));
}
