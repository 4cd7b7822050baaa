#include "ZKAudio/Mixer/ZKAudioMixerRecording.h"

#include "Platform/FreePath.h"
#include "Platform/OpenFiles.h"
#include "Platform/Shell.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixing.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKTakeInfo.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <filesystem>

namespace {

std::optional<platform::FileIdentity> identify(ZKFilePath* path) {
    return platform::fileIdentity(path->getPosixPath()->getUTF8String());
}

bool isDeleted(const platform::File& file) {
    return platform::isNameless(file.handle()) || platform::isInTrash(file.handle());
}

} // namespace

ZKAudioMixerRecording::ZKAudioMixerRecording(ZKAudioMixer* mixer, ZKFilePath* path, int32_t channelFormat,
                                             bool isOfInput)
    : _soundFile(ZKNew<ZKSoundFile>()), _channelCount(ZKAudioGetChannelCount(channelFormat)),
      _isWrittenAtOnce(!isOfInput && mixer->getDevice()->isOffline()), _start(ZKNew<ZKAudioTimeStamp>()) {
    constexpr double queuedSeconds = 10;
    ZKAudioDevice* device = mixer->getDevice();
    _soundFile->setCanRepeat(!isOfInput);
    _soundFile->openForWriting(path, mixer->getRecordingFileFormat(), channelFormat, device->getSampleRate(),
                               mixer->getRecordingSampleFormat(), mixer->getRecordingFileMode() == 1,
                               ZKNew<ZKDictionary>());
    const int32_t fileCount = _soundFile->isSplitStereo() ? 2 : 1;
    for (int32_t side = 0; isOfInput && side < fileCount; ++side) { // what can be played again is written aside
        ZKFilePath* sidePath = _soundFile->getFilePathOfChannel(side);
        _inputFiles.push_back(
            {sidePath, identify(sidePath), platform::File::open(sidePath->getPosixPath()->getUTF8String())});
    }
    if (!_isWrittenAtOnce)
        _soundFile->openWriteBuffers(device->getDeviceBufferSize(), queuedSeconds);
    if (isOfInput && ZKAudioTimeManager::getDefaultTimeManager()->getSyncMode() == ZKAudioTimeManager::Synchronous)
        _beats = std::make_unique<ZKAudioRecordedBeats>();
}

template <class Step>
void ZKAudioMixerRecording::attempt(Step&& step) {
    try {
        step();
    } catch (ZKException* exception) {
        _soundFile->reportRecordingFailure(exception);
    }
}

// -- Audio thread

void ZKAudioMixerRecording::write(float* const* channels, int32_t frames) {
    for (int32_t channel = 0; channel < _channelCount; ++channel)
        _meter.raisePeak(ZKAudioGetPeakLevel(channels[channel], frames));
    if (!_isWrittenAtOnce)
        _soundFile->recordSamples(channels, frames);
    else if (!_soundFile->getRecordingFailure())
        attempt([&] { _soundFile->appendSamples(channels, frames); });
}

void ZKAudioMixerRecording::begin(const ZKAudioTimeStamp* timeStamp) noexcept {
    if (_hasBegun.load(std::memory_order_relaxed) || !timeStamp)
        return;
    _start->setFromTimeStamp(timeStamp);
    _hasBegun.store(true, std::memory_order_release);
}

void ZKAudioMixerRecording::beginNow(double duration) noexcept {
    if (_hasBegun.load(std::memory_order_relaxed))
        return;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKAudioTimeStamp* buffer = timeManager->getTimeStamp();
    const ZKAudioTimeStamp* source = timeManager->getStartReferenceSource();
    if (!source) {
        _isStartEstimated.store(true, std::memory_order_relaxed);
        return begin(buffer);
    }
    // What has just come in was played to what was heard then, not to what this buffer plays. The place in the song is
    // taken now, since the clocks of card and machine drift apart.
    _start->setFromTimeStamp(source);
    if (source->isSystemTimeValid() && !source->isSongTimeValid() && buffer && buffer->isSystemTimeValid() &&
        buffer->isSongTimeValid()) {
        const double speed = timeManager->getReferenceTime() / duration;
        const double delay = buffer->getSystemTime() - source->getSystemTime();
        _start->setSongTime(buffer->getSongTime() - delay * speed);
        const ZKAudioTimeStamp* first = timeManager->getPlayRangeStart();
        if (first && first->isSongTimeValid() && speed > 0)
            _leadIn = std::clamp((first->getSongTime() - _start->getSongTime()) / speed, 0.0, std::max(delay, 0.0));
    }
    _hasBegun.store(true, std::memory_order_release);
}

void ZKAudioMixerRecording::noteBeat(double duration) noexcept {
    if (_beats)
        _beats->note(duration);
}

// -- Editing side

bool ZKAudioMixerRecording::isWrittenTo(ZKFilePath* path) const {
    const std::optional<platform::FileIdentity> identity = identify(path);
    const auto isThere = [&](const WrittenFile& file) { return identity && identity == file.identity; };
    return std::ranges::any_of(_inputFiles, isThere) || ZKIsSameFile(_soundFile->getFilePath(), path);
}

/// Some volumes give a file a new number whenever they like. What has come into it tells then that it is the same one.
bool ZKAudioMixerRecording::isAtItsPlace(const WrittenFile& file) {
    const std::optional<platform::FileVersion> version = ZKGetFileVersion(file.path);
    return identify(file.path) == file.identity ||
           (version && version == platform::fileVersion(file.openFile.handle()));
}

/// Programs that keep folders alike rename a file when another one with its name arrives. While it is open, nothing
/// else can be taken for it.
ZKFilePath* ZKAudioMixerRecording::find(const WrittenFile& file) {
    if (!file.identity || isAtItsPlace(file))
        return file.path;
    ZKFilePath* folder = file.path->getDirectory();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(folder ? folder->getDirectoryContent() : nullptr))
        if (identify(path) == file.identity)
            return path;
    return nullptr;
}

/// The system keeps what was deleted while it is open. Its folder may have gone with it, and its name to another file.
ZKFilePath* ZKAudioMixerRecording::restore(const WrittenFile& file) {
    _soundFile->secure();
    ZKFilePath::createDirectoryPathForString(file.path->getDirectory()->getPosixPath());
    const std::string formerPath = file.path->getPosixPath()->getUTF8String();
    std::filesystem::path start = formerPath;
    const std::string extension = start.extension();
    const std::string path = platform::freePath(start.replace_extension(), extension);
    if (!platform::copyOpenFile(file.openFile.handle(), path))
        return nullptr;
    return path == formerPath ? file.path.get() : ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
}

void ZKAudioMixerRecording::lookForFiles() {
    for (WrittenFile& file : _inputFiles) {
        const bool isGone = isDeleted(file.openFile); // some disks keep it meanwhile, under a name that goes with it
        ZKFilePath* path = isGone ? restore(file) : find(file);
        _isLost = _isLost || (isGone && !path);
        file.openFile.close();
        if (path == file.path)
            continue;
        if (!_soundFile->isSplitStereo()) // whose names tell the sides
            _newPath = path;
        _isReplaced = _isReplaced || (!_newPath && identify(file.path));
        file.path = path;
    }
}

void ZKAudioMixerRecording::close() {
    lookForFiles();
    if (_soundFile->getSampleCount() == 0 || ZKAudioTimeManager::getDefaultTimeManager()->isUnderrun())
        _soundFile->keepFormerFile(); // there is no sound, or no end of it
    attempt([this] { _soundFile->close(); });
}

void ZKAudioMixerRecording::deleteFiles() {
    if (_soundFile->hasKeptFormerFile())
        return;
    if (_inputFiles.empty())
        _soundFile->deleteFiles();
    for (const WrittenFile& file : _inputFiles)
        if (file.path)
            file.path->deleteFile();
}

void ZKAudioMixerRecording::finish() {
    if (_beats) // of which the buffer in progress may still note one
        ZKAudioTimeManager::getDefaultTimeManager()->waitForBufferEnd();
    if (_isWrittenAtOnce) {
        // The buffer in progress may still write. None is when a change section begins.
        ZKAudioDevice::beginChangeSection();
        ZKAudioDevice::endChangeSection();
    } else {
        attempt([this] { _soundFile->closeWriteBuffers(); });
    }
    ZKAudioDevice* device = ZKAudioDevice::getCurrentDefaultDevice();
    if (_isStartEstimated)
        ZKLog("No recording time stamp set. Using current time stamp. Hardware was (%s)",
              device ? device->getObjectDescription() : ZKString::getEmptyString());
    if (_missedSongTime)
        ZKLog("ZKAudioMixerTrack misses song time. PunchIn/Out ignored.");
}

ZKTakeInfo ZKAudioMixerRecording::getTakeInfo() const {
    ZKTakeInfo take{
        .path = _newPath ? _newPath.get() : _soundFile->getFilePath(), .isLost = _isLost, .isReplaced = _isReplaced};
    if (_hasBegun.load(std::memory_order_acquire)) {
        take.start = _start;
        take.leadIn = _leadIn;
        take.beats = _beats ? _beats->makeTimeStamps() : nullptr;
    }
    return take;
}
